-- The game as it was installed. It starts once, and never again like this.
wait("zq.loginAsked", 60)

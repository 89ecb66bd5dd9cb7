-- The game runs once: it brings the bundles.
wait("zq.loginAsked", 60)

zq.news = "fresh"

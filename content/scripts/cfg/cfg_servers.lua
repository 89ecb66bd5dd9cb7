-- The towns to choose from. The sample server is all of them, and speaks in three ways: TCP, reliable UDP, and its mode for
-- little delay. A real game has an address for each town.
return {
    { name = "Lantern Bay", about = "by the water", options = {} },
    { name = "Star Harbour", about = "ships come and go", options = { udp = true } },
    { name = "Windy Vale", about = "always a breeze", options = { udp = true, kcp = true } },
    { name = "Old Tower", about = "being repaired", closed = true },
}

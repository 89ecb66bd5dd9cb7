-- The towns to choose from. The sample server speaks in three ways; a real game has an address for each town.
return {
    { name = "Lantern Bay", about = "TCP", options = {} },
    { name = "Star Harbour", about = "reliable UDP", options = { udp = true } },
    { name = "Windy Vale", about = "UDP, little delay", options = { udp = true, kcp = true } },
    { name = "Old Tower", about = "being repaired", closed = true },
}

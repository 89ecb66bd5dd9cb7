-- What the world's inhabitants are made of: the name that CreateEntity gets → the client's class.
-- Features add their own names before the first entity is made.

EntityConfig = {
    entityTypes = {
        MainPlayer = "ZQ.Entites.EntityMainPlayer",
        Player = "ZQ.Entites.EntityPlayer",
        Monster = "ZQ.Entites.EntityMonster",
    },
}

-- Shoals of fish ask how they swim; an empty table leaves everything at 0.
zq.ClientAnimalsManager = { fish = {} }
function zq.ClientAnimalsManager.getFishConfig(fishType) return zq.ClientAnimalsManager.fish[fishType] or {} end

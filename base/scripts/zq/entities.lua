-- What the world's inhabitants are made of: the name that CreateEntity gets → the client's class.
-- Each has a template adapter/actors/NAME.prefab. Features add their own names before the first entity is made.

local function class(name) return "ZQ.Entites.Entity" .. name end

EntityConfig = {
    entityTypes = {
        MainPlayer = class "MainPlayer",        -- "Player" with isMainPlayer
        Player = class "Player",
        Monster = class "Monster",
        MonsterLeader = class "MonsterLeader",  -- where a pack is going: only developers see it
        Mount = class "Mount",
        Portal = class "Portal",
        Door = class "Door",
        AirDoor = class "AirDoor",
        GuidePost = class "GuidePost",
        RangeWall = class "RangeWall",
        Flag = class "Flag",
        ClientEntity = class "ClientEntity",
        Creation = class "Creation",            -- what a skill leaves behind
        CreationColl = class "CreationColl",    -- the same, with a body
        Terrace = class "Terrace",
        TerraceItem = class "TerraceItem",
    },
}

-- Shoals of fish ask how they swim; an empty table leaves everything at 0.
zq.ClientAnimalsManager = { fish = {} }
function zq.ClientAnimalsManager.getFishConfig(fishType) return zq.ClientAnimalsManager.fish[fishType] or {} end

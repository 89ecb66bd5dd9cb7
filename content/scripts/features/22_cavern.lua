-- The cavern below the valley: its rooms lie elsewhere each time. The server's seed lets all who are in there see the same.
-- What it is built of comes from content/generate/dungeon.py.

local seed
zq.server.on("MAP", function(map) seed = map.seed end)

function zq.maps.ways.cavern()
    return ZQ.AppFacade.resManager:LoadProceduralLevel("cavern",
        { sceneName = "cavern", tileSize = 4, width = 60, height = 60, roomNum = 4, prefabRoomNum = 4, seed = seed }, false)
end

--- No sun shines there: a shadow of its own keeps the player on the floor.
zq.listen("OWN_PLAYER", function(body)
    if zq.maps.name ~= "cavern" then return end
    local shadow = Framework.ResourceManager.Instantiate("adapter/actors/GroundShadow.prefab")
    if shadow then shadow:SetParent(body, false) end
end)

-- Its moss glows where the own player's figure touches it: not below who flies.
zq.listen("OWN_PLAYER", function()
    local light = ToonManager.Instance
    if light and zq.me then light.playerPos = zq.me.eModel.modelView.transform end
end)

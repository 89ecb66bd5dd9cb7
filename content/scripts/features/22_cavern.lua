-- The cavern below the valley: its rooms lie elsewhere each time. The server's seed lets all who are in there see the same.
-- What it is built of comes from content/generate/dungeon.py.

local seed
zq.server.on("MAP", function(map) seed = map.seed end)

function zq.maps.ways.cavern()
    return ZQ.AppFacade.resManager:LoadProceduralLevel("cavern",
        { sceneName = "cavern", tileSize = 4, width = 60, height = 60, roomNum = 4, prefabRoomNum = 4, seed = seed }, false)
end

-- Its moss glows for a moment where the own player has walked.
zq.listen("MAIN_PLAYER_CREATE", function()
    local light = ToonManager.Instance
    if light and zq.me then light.playerPos = zq.me.eModel.model.transform end
end)

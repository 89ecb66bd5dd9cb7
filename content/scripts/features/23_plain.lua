-- The wide plain: its ground is loaded round the player, who therefore comes first and is set down when it is there.
-- What it is built of comes from content/generate/plain.py.

function zq.maps.ways.plain()
    local load = ZQ.AppFacade.resManager:StreamLoadLevel("plain", false)
    engine.start(function()
        while not load.isDone and not engine.SceneObject.FindActive("Tiles") do engine.wait() end
        if zq.maps.load == load and not load.isError then zq.comeIn() end
    end)
    return load
end
zq.listen("ENTERED", function(name)
    local me = name == "plain" and zq.me and zq.me.eModel
    if not me then return end
    local at = me:GetClientPos()
    me:ForceSyncPosition2(at.x, ZQ.GlobalGenerator.mapCfgMgr:GetHeight(at.x, 20, at.z), at.z, 0)   -- the hills are lower than 20 m
end)

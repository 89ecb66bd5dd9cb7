-- The wide plain: its ground is loaded round the player. Who is there comes before it, therefore, and is set down on it.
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
    for _, actor in pairs(name == "plain" and zq.actors or {}) do
        local place = actor.eModel and actor.eModel.positionAgent.transform
        local at = place and place.position
        if at then place.position = { x = at.x, y = ZQ.GlobalGenerator.mapCfgMgr:GetHeight(at.x, 20, at.z), z = at.z } end   -- the hills are lower than 20 m
    end
end)

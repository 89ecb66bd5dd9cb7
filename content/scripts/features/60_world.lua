-- What the server says of the world becomes actors (zq/actors.lua): who comes, where they go, who leaves.
-- The kinds of actors have files of their own; they answer to :moveTo(position, speed), :remove(died) and the like.

local coming = nil   -- spawns and moves that the server sent while the map was on its way

--- Whether the server has sent the player to a map that isn't there yet.
function zq.travels() return coming ~= nil end

--- Now, or when the map is there.
local function whenThere(f, ...)
    if not coming then return f(...) end
    coming[#coming + 1] = { f, ... }
end

local function leaveAll()
    for id in pairs(zq.actors) do zq.despawn(id) end
end

zq.server.on("MAP", function(map)
    local mine = {}
    coming = mine
    if not zq.panels.scenery.view then ui.open("scenery", ui.BESIDE, "Scenery") end
    engine.start(function()
        while not zq.panels.scenery.view and coming == mine do engine.wait() end   -- it hides how the old map goes
        if coming ~= mine then return end
        leaveAll()
        zq.send("CHANGE_SCENE", map.name)
    end)
end)
--- A map whose ground comes round the player calls it as soon as it can take them in.
function zq.comeIn()
    local due = zq.server.state == "playing" and coming or {}   -- else it has been left meanwhile
    coming = nil
    for _, call in ipairs(due) do
        local good, problem = xpcall(call[1], debug.traceback, unpack(call, 2))
        if not good then engine.error(tostring(problem)) end
    end
end
zq.listen("ENTERED", zq.comeIn)
zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then return end
    leaveAll()
    coming = nil
end)

zq.server.on("SPAWN", function(spawn) whenThere(zq.spawn, spawn) end)
zq.server.on("DESPAWN", function(gone) whenThere(zq.despawn, gone.id, gone.died) end)
zq.server.on("MOVE", function(move)
    whenThere(function()
        local actor = zq.actors[move.id]
        if actor and actor.moveTo then actor:moveTo(move.position, move.speed) end
    end)
end)

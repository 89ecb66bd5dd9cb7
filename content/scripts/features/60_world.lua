-- What the server says of the world becomes actors (zq/actors.lua): who comes, where they go, who leaves.
-- The kinds of actors have files of their own; they answer to :moveTo(position, speed), :remove(died) and the like.

local coming = nil   -- who is on the map that is on its way, as the server told: { spawn = , move = }, in order

--- Whether the server has sent the player to a map that isn't there yet.
function zq.travels() return coming ~= nil end

--- Who waits for the map, and the place in the list.
local function waiting(id)
    for i, one in ipairs(coming or {}) do if one.spawn.id == id then return one, i end end
end

local function move(to)
    local actor = zq.actors[to.id]
    if actor and actor.moveTo then actor:moveTo(to.position, to.speed) end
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
    for _, one in ipairs(due) do
        local good, problem = xpcall(function()
            zq.spawn(one.spawn)
            if one.move then move(one.move) end
        end, debug.traceback)
        if not good then engine.error(tostring(problem)) end
    end
end
zq.listen("ENTERED", zq.comeIn)
zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then return end
    leaveAll()
    coming = nil
end)

zq.server.on("SPAWN", function(spawn)
    if coming then coming[#coming + 1] = { spawn = spawn } return end
    zq.afterBlows(spawn.from, function() zq.spawn(spawn) end)   -- nobody lets things drop before the last blow has landed
end)
zq.server.on("DESPAWN", function(gone)
    local _, place = waiting(gone.id)
    if place then return table.remove(coming, place) end
    if not coming then zq.afterBlows(gone.died and gone.id, function() zq.despawn(gone.id, gone.died) end) end
end)
zq.server.on("MOVE", function(to)
    local one = waiting(to.id)
    if not one then return coming or move(to) end
    if one.move then one.spawn.position = one.move.position end   -- it has got there by now
    one.move = to
end)
-- What else happens to them meanwhile shows when they appear.
zq.server.on("RIDE", function(ride)
    local one = waiting(ride.id)
    if one then one.spawn.mount = ride.mount end
end)
zq.server.on("HIT", function(hit)
    local one = waiting(hit.target)
    if one then one.spawn.health = hit.health end
end)

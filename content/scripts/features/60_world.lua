-- What the server says of the world becomes actors (zq/actors.lua): who comes, where they go, who leaves.
-- The kinds of actors have files of their own; they answer to :moveTo(position, speed), :remove(died) and the like.

local models = require "cfg.cfg_models"
local known = {}     -- by id: the spawn of everybody on the map, with what the server has said since
local coming = nil   -- who is on the map that is on its way: { spawn = , move = }, in order

--- Whether the server has sent the player to a map that isn't there yet.
function zq.travels() return coming ~= nil end

--- Whether that is one of the map's people, who may not stand there yet.
function zq.isNpc(id)
    local one = zq.actors[id] or known[id]
    return one ~= nil and models[one.model] ~= nil and models[one.model].isNpc or false
end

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

-- After a cut line the server tells everything again. Whoever is still on the map stays as they are seen, and what happened
-- to them meanwhile happens now.
local here = nil     -- the map's message
local missed = nil   -- by id: who hasn't been told of yet

local function meetAgain(spawn)
    local before = known[spawn.id]
    known[spawn.id], missed[spawn.id] = spawn, nil
    local function tell(what, message)
        message.id = spawn.id
        zq.server.tell(what, message)
    end
    if zq.actors[spawn.id] ~= zq.me and spawn.position then move { id = spawn.id, position = spawn.position, speed = 0 } end
    if spawn.mount ~= before.mount then tell("RIDE", { mount = spawn.mount }) end
    if spawn.health ~= before.health then
        tell("HIT", { attacker = spawn.id, target = spawn.id, damage = 0, health = spawn.health, skill = 0 })
    end
    tell("BUFFS", { buffs = {} })   -- those that still work are told next
    if spawn.kind == "PLAYER" then tell("LOOK", { look = spawn.look }) end
end
zq.server.on("BAG", function()   -- after all who are there
    for id in pairs(missed or {}) do zq.despawn(id) end
    missed = nil
end)

zq.server.on("MAP", function(map)
    local same = here and here.name == map.name and here.seed == map.seed and not coming
    here, missed = map, nil
    if same and zq.me and zq.me.id == zq.server.id then
        missed = {}
        for id in pairs(zq.actors) do missed[id] = known[id] and true end
        return
    end
    local mine = {}
    coming, known = mine, {}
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
    if missed and missed[spawn.id] then return meetAgain(spawn) end
    known[spawn.id] = spawn
    if coming then coming[#coming + 1] = { spawn = spawn } return end
    zq.afterBlows(spawn.from, function()   -- nobody lets things drop before the last blow has landed
        if known[spawn.id] == spawn then zq.spawn(spawn) end   -- and somebody may have taken it by then
    end)
end)
zq.server.on("DESPAWN", function(gone)
    known[gone.id] = nil
    if zq.actors[gone.id] then zq.actors[gone.id].taker = gone.taker end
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
-- What else happens to them shows when they appear, if they are still waiting for the map.
zq.server.on("RIDE", function(ride)
    if known[ride.id] then known[ride.id].mount = ride.mount end
end)
zq.server.on("HIT", function(hit)
    local one = known[hit.target]
    if one then one.health, one.mount = hit.health, hit.health > 0 and one.mount or 0 end   -- who falls is off his mount
end)
zq.server.on("LOOK", function(look)
    if known[look.id] then known[look.id].look = look.look end
end)

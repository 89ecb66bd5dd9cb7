-- Who and what stands in the world. The server's messages make one table for each, an actor; the client makes an entity
-- of it, calls the actor's functions (docs/scripting.md, ZQ.Entites) and reads its fields.
--
--     zq.actors[id]                 -- by the server's id
--     zq.me                         -- the own player's
--     actor.eModel:SetMoveSpeed(4)  -- the entity
--
-- A kind of actor is a class, entered under the server's name for the kind:
--     local Golem = zq.kind("MONSTER", { entity = "Monster" }, 30002)     -- with a model: only those of that model
--     function Golem:onHit(hit) ... end

zq.actors = {}
local kinds, places = {}, {}   -- by the names of kinds; where each was made

local Actor = {}
Actor.__index = Actor
zq.Actor = Actor

--- The client hands over the entity that it has made.
function Actor:registerActor(entity) self.eModel = entity end

--- What the server's message says of it, in the words of the client.
function Actor:describe(spawn)
    local at = assert(spawn.position, "it has no position")
    self.id, self.name, self.model, self.health, self.maxHealth = spawn.id, spawn.name, spawn.model, spawn.health, spawn.max_health
    self.position = { x = at.x, y = at.y, z = at.z, w = at.yaw }
end

--- The client makes its entity; it calls `registerActor` meanwhile.
function Actor:create(spawn)
    ZQ.AppFacade.entityManager:CreateEntity(assert(self.entity, "its class names no `entity`"), self)
end
function Actor:remove(died)
    if self.trigger then zq.send("TRIGGER_DISABLED", self.trigger) end   -- who stands in it hears that it is gone
    self.eModel:OnDestroyEntity()
end

--- Metres to another one.
function Actor:distance(other)
    local a, b = self.eModel:GetClientPos(), other.eModel:GetClientPos()
    return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2)
end

--- A class for one kind of actor, or for one model of it: what it doesn't have comes from `base`.
function zq.kind(kind, class, model, base)
    local name, caller = model and kind .. model or kind, debug.getinfo(2, "Sl")
    local place = ("%s:%d"):format(caller.short_src, caller.currentline)
    if kinds[name] then engine.error(("%s is the second to make a kind %s: that of %s is lost"):format(place, name, places[name])) end
    places[name] = place
    class.__index = class
    setmetatable(class, base or kinds[kind] or Actor)
    kinds[name] = class
    return class
end

--- One warning for each kind, with what there is: the name may be mistyped there.
local told = {}
local function unknown(spawn)
    local kind, known = tostring(spawn.kind), {}
    if told[kind] then return end
    told[kind] = true
    for name, place in pairs(places) do known[#known + 1] = ("%s (%s)"):format(name, place) end
    table.sort(known)
    engine.warn(('the server sends a %s, "%s", and no script calls zq.kind("%s", ...); there are %s'):format(
        kind, tostring(spawn.name), kind, table.concat(known, ", ")))
end

--- Makes the actor of a Spawn. One that is there already stays as it is.
function zq.spawn(spawn)
    if zq.actors[spawn.id] then return engine.warn("the server sends " .. tostring(spawn.id) .. " twice") end
    local class = kinds[tostring(spawn.kind) .. tostring(spawn.model)] or kinds[spawn.kind]
    if not class then return unknown(spawn) end
    local actor = setmetatable({}, class)
    local good, problem = xpcall(function()
        actor:describe(spawn)
        zq.actors[spawn.id] = actor
        actor:create(spawn)
    end, debug.traceback)
    if good then return actor end
    zq.actors[spawn.id] = nil
    if zq.me == actor then zq.me = nil end
    engine.error(("%s (%s) can't be made: %s"):format(tostring(spawn.name), tostring(spawn.id), tostring(problem)))
end

function zq.despawn(id, died)
    local actor = zq.actors[id]
    if not actor then return end
    zq.actors[id] = nil
    if zq.me == actor then zq.me = nil end
    actor:remove(died)
end

-- A horde: hundreds of slimes that are no actors but a crowd, see src/crowd/messager.h. For the server it is one monster, whose
-- health is how many are left; each client moves slimes of its own. They come out when the player sets foot in the horde's ring,
-- and are as many round each player in it; but only the own player feels their bites.
--
--     zq.horde.come(200)      zq.horde.go()      -- so many more round the own player; none

local horde = { count = 0, alive = {} }   -- id → its object
local preys = {}                           -- the other players in the ring, and the own one: in the order of their ids
zq.horde = horde

-- The clips hop as far as these speeds say, at 30 frames a second.
local manners = {
    modelId = 35102, speed = 30, warngDis = 28, fightDisMin = 24, fightDisMax = 32, nokSpeed = 3, forwardSpeed = 3,
    backTimeMin = 4, backTimeMax = 9, backSpeedMin = 2, backSpeedMax = 3, wmoveSpeedMin = 12, wmoveSpeedMax = 12,
    moveTimeMin = 5, moveTimeMax = 15, colliderRatio = 9, blockAngle = 60,
}
local bites, melts = 0.35, 1.1   -- seconds after which a bite meets; after which nothing is left of the dead but a shadow
local most = 300               -- of a larger horde others come out as the first ones fall

Messager.AddLuaMowData(36, function(slime) if horde.alive[slime.id] then horde.alive[slime.id] = slime.obj end end)

--- Whom one of them goes for.
local function preyOf(id) return preys[id % math.max(#preys, 1) + 1] or zq.me end

--- So many more round a point, in metres, or round the players; without any, at the gate.
function horde.come(count, x, z)
    MeshAnimatorManager.Instance:Init()
    local me = zq.me and zq.me.eModel
    for _ = 1, count do
        horde.count = horde.count + 1
        local id, turn, away = 9000000 + horde.count, math.random() * 2 * math.pi, 6 + 8 * math.sqrt(math.random())
        local prey = preyOf(id)
        local at = prey and prey.eModel and prey.eModel:GetClientPos() or { x = 0, z = -11 }
        local atX, atZ = (x or at.x) + away * math.sin(turn), (z or at.z) + away * math.cos(turn)
        local slime = { id = id, x = atX * 100, y = (me and me:GetMapHeight(atX, 0, atZ) or 0) * 100 + 5, z = atZ * 100, w = math.random(0, 359) }
        for key, value in pairs(manners) do slime[key] = value end
        horde.alive[id] = true
        Messager.BroadcastLuaTable(35, slime)
    end
end

function horde.go()
    for id in pairs(horde.alive) do Messager.BroadcastLuaTable(39, { id = id }) end
    horde.alive = {}
end

local function fall(id)
    horde.alive[id] = nil
    Messager.BroadcastLuaTable(38, { id = id, skillId = math.random(0, 9) })
    engine.start(function()
        engine.wait(melts)
        Messager.BroadcastLuaTable(39, { id = id })
    end)
end

local function places()
    local list = {}
    for id, object in pairs(horde.alive) do
        if object ~= true and not engine.gone(object) then
            local at = object.transform.position
            list[#list + 1] = { id = id, x = at.x, y = at.y, z = at.z }
        end
    end
    return list
end

--- How many a skill of the own player touches that is aimed at a place.
function horde.touched(skill, at)
    return next(horde.alive) and #zq.skills.touched(skill, zq.me.eModel:GetClientPos(), at, places()) or 0
end

-- --- what the server knows of it: one monster, which others mean when they mean the nearest slime --------------------------

local Horde = zq.kind("MONSTER", { plate = false, portrait = "tide", isOut = false }, 35102)

function Horde:lives() return self.isOut and zq.Monster.lives(self) end
function Horde:onStrike() end
function Horde:moveTo() end
--- Where its nearest slime is to somebody; nowhere if it has none.
local function nearest(from, all)
    local found, least = nil, 1e9
    for _, slime in ipairs(all) do
        local far = (slime.x - from.x) ^ 2 + (slime.z - from.z) ^ 2
        if far < least then found, least = slime, far end
    end
    return found
end
--- What other players are seen to aim at: the horde itself stands where the own player can reach it.
function Horde:standIn(at)
    if not self.other then
        self.other = setmetatable({ id = 0, modelId = self.modelId, position = at }, Horde)
        ZQ.AppFacade.entityManager:CreateEntity("Monster", self.other)
    end
    self.other.eModel:ForceSyncPosition2(at.x, at.y, at.z, 0)
    return self.other
end
-- Who strikes it means the slime nearest to him; by the time the blow lands another one is.
zq.extend(zq.Player, "onStrike", function(before, self, target, blow)
    blow.aim = getmetatable(target) == Horde and nearest(self.eModel:GetClientPos(), places())
    before(self, blow.aim and self ~= zq.me and target:standIn(blow.aim) or target, blow)
end)

--- Those fall whom the blow meets, and then the nearest to who struck, until as many are left as the server says.
function Horde:onHit(blow)
    if not self.isOut then return end
    local there = blow.attacker and not engine.gone(blow.attacker.eModel)   -- his line may be cut
    local from, all = (there and blow.attacker or self).eModel:GetClientPos(), places()
    local gone = #all - self.health
    if gone <= 0 then return end
    local touched = blow.aim and zq.skills.touched(blow.number, from, blow.aim, all) or {}
    table.sort(all, function(a, b) return (a.x - from.x) ^ 2 + (a.z - from.z) ^ 2 < (b.x - from.x) ^ 2 + (b.z - from.z) ^ 2 end)
    for _, list in ipairs { touched, all } do
        for _, slime in ipairs(list) do
            if gone > 0 and horde.alive[slime.id] then
                fall(slime.id)
                gone = gone - 1
            end
        end
    end
end

function Horde:remove(died)
    if self.isOut and not died then horde.go() end
    if self.isOut and died then for id in pairs(horde.alive) do fall(id) end end
    self.isOut = false
    for _, body in ipairs { self, self.other } do body.eModel:OnDestroyEntity() end
end

--- Notes who is in the ring, and sends each slime after its prey.
local function hunt(self)
    preys = { zq.me }
    for _, actor in pairs(zq.actors) do
        local at = getmetatable(actor) == zq.Player and not actor.isNpc and actor.eModel and actor.eModel:GetClientPos()
        if at and (at.x - self.position.x) ^ 2 + (at.z - self.position.z) ^ 2 <= self.ring ^ 2 then preys[#preys + 1] = actor end
    end
    table.sort(preys, function(a, b) return a.id < b.id end)
    for id, object in pairs(horde.alive) do
        if object ~= true and not engine.gone(object) then
            local prey = preyOf(id)
            object:GetComponent(MAnimator).prey = prey ~= zq.me and prey.eModel.positionAgent.transform or nil
        end
    end
end

--- They come out in the ring and go when the player is far; what can be aimed at is always the nearest.
local function live(self)
    local me, home = zq.me.eModel:GetClientPos(), self.position
    local away = math.sqrt((me.x - home.x) ^ 2 + (me.z - home.z) ^ 2)
    if self.isOut and away > self.ring + 25 then
        self.isOut = false
        return horde.go()
    end
    self.isOut = self.isOut or away <= self.ring
    if not self.isOut then return end
    hunt(self)
    local all = places()
    local missing = math.min(self.health, most) - #all
    if missing > 0 then horde.come(math.min(missing, 12)) end   -- not all in one frame
    local aim = nearest(me, all)
    if aim then self.eModel:ForceSyncPosition2(aim.x, aim.y, aim.z, 0) end
end

local function mine()
    for _, actor in pairs(zq.actors) do if getmetatable(actor) == Horde and actor.isOut then return actor end end
end

local due = 0
engine.onFrame:Add(function()
    if engine.Time.time < due or not zq.me or not zq.me.eModel then return end
    due = engine.Time.time + 0.1
    for _, actor in pairs(zq.actors) do if getmetatable(actor) == Horde and actor.eModel then live(actor) end end
end)

zq.extend(zq.Actor, "describe", function(before, self, spawn)
    before(self, spawn)
    self.ring = spawn.ring or 0
end)

-- A slime strikes: the server says what it costs.
Messager.AddMeshAnimator(42, function(id)
    engine.start(function()
        engine.wait(bites)
        local all = mine()
        if all and horde.alive[id] and preyOf(id) == zq.me and not zq.me.fallen and zq.me:lives() then zq.server.send("BITTEN", { horde = all.id }) end
    end)
end)

-- A tap on one is a fight with them. Those who came without a server fall at once.
Messager.AddMeshAnimator(41, function(id)
    local all = mine()
    if all then zq.me.target = all else fall(id) end
end)

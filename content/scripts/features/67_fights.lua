-- A plain fight: a tap on a monster, and the own player runs up to it and strikes until one of them has had enough.
-- What it looks like is told in 67_blows.lua and 68_skills.lua.

local reach, beside, between = 2.6, 1.9, 0.9   -- metres; seconds
local apart = 0.4   -- seconds from a plain blow to a skill: the server refuses what comes within 0.3

--- Whom a tap can mean: not the own player, nor friends.
local function meant(id)
    for _, actor in pairs(zq.actors) do
        if tostring(actor.id) == id and actor ~= zq.me and (getmetatable(actor) ~= zq.Player or actor.isNpc) then return actor end
    end
end
--- Of several who stand behind each other the nearest to the eye; `ids` come in any order.
function zq.Me:clickMutiple(ids)
    local eye, best, least = engine.Camera.main.transform.position, nil, 1e9
    for _, id in ipairs(ids) do
        local actor = meant(id)
        local at = actor and (actor.eModel and actor.eModel:GetClientPos() or actor.position)
        local away = at and (at.x - eye.x) ^ 2 + (at.y - eye.y) ^ 2 + (at.z - eye.z) ^ 2
        if at and away < least then best, least = actor, away end
    end
    if best then self:tapOn(best) end
end
function zq.Me:clickLockTarget(id) self:clickMutiple { id } end
--- Other features add what a tap on theirs does.
function zq.Me:tapOn(actor)
    if actor.touched then return self:walkUpTo(actor) end
    self.target, self.wanted = actor, nil
end
--- To a thing on the ground, a portal, or whatever has a `position`.
function zq.Me:walkUpTo(thing)
    self.target, self.wanted = nil, thing
    self:goTo(thing.position)
end
function zq.Me:clickMove() self.target, self.wanted = nil, nil end   -- who taps the ground wants to get away
function zq.Me:resetNearRangeChase() self.target = nil end

--- Turns to somebody and strikes.
function zq.Me:strike(target, skill)
    local at = target.eModel:GetClientPos()
    self.eModel:FaceToTarget { at.x, at.y, at.z }
    zq.server.send("ATTACK", { target = target.id, skill = skill, touched = zq.horde.touched(skill, at) })
end

--- Runs up to somebody until a skill reaches him, and then uses it.
function zq.Me:runUp(target, use, skill)
    self.target, self.planned = target, { target = target, use = use, reach = zq.skills.reach(skill) - 0.2 }
end

zq.nextBlow = 0   -- when the own player may strike again
engine.onFrame:Add(function()
    local me = zq.me
    local target = me and me.target
    if not target or zq.panels.fight.charging then return end
    if zq.actors[target.id] ~= target or not target:lives() then me.target = nil return end
    local away = me:distance(target)
    local planned, girth = me.planned, target.girth or 0
    if planned and planned.target ~= target then planned, me.planned = nil, nil end
    if away > (planned and planned.reach or reach) + girth then
        if me.chased ~= target then me:stand() end   -- on the way to another one
        me.chased = target
        if not me.eModel:Chasing() then me:goBefore(target, beside + girth) end   -- up to it, not into it
    elseif planned then
        me:stand()
        me.planned = nil
        planned.use()
    elseif engine.Time.time >= zq.nextBlow then
        zq.nextBlow = engine.Time.time + between
        local fight = zq.panels.fight
        fight.free = math.max(fight.free, ZQ.AppFacade.gameManager:GameTime() + apart)
        me:stand()
        me.struckWith = zq.skills.next(me)
        me:strike(target, me.struckWith)
    end
end)

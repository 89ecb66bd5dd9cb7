-- Blows. The server tells of each in one message, HIT; here it gets its clock: it begins, and lands some tenths of a second
-- later, when its skill is seen to (cfg/cfg_skills.lua). Figures have functions for both, everybody else listens:
--
--     function Golem:onStrike(target, blow) ... end         function Golem:onHit(blow) ... end
--     zq.listen("BLOW_STRIKES", function(blow) ... end)     zq.listen("BLOW_LANDS", function(blow) ... end)
--
-- `blow.attacker` and `blow.target` are actors; the one who strikes may be out of sight, or gone when it lands. `blow.damage` is
-- below 0 for what heals. `blow.skill` is the look that it has, `blow.number` that look's number; what heals or burns only lands,
-- and has none. One that touches several is seen to strike once, and lands on each; on all but the first with `blow.beside`.

zq.Actor.losing = 0   -- health that blows on their way will take; `told` is what the server says is left then

--- Who is dead for the server already can't be struck again, though he still stands.
function zq.Actor:lives() return (self.told or self.health or 0) > 0 end

local function waitUntil(time)
    repeat engine.wait() until engine.Time.time >= time
end

--- Calls `f` when the blows have landed that are on their way to an actor now: what the server says of him comes after them.
--- Not at all if he is gone by then.
function zq.afterBlows(id, f)
    local actor = zq.actors[id]
    local till = actor and actor.hitUntil or 0
    if till <= engine.Time.time then return f() end
    engine.start(function()
        waitUntil(till)
        if zq.actors[id] == actor then f() end
    end)
end

local function land(blow)
    local target = blow.target
    if zq.actors[target.id] ~= target or engine.gone(target.eModel) then return end
    target.losing = target.losing - blow.loss
    target.health = math.min(target.told + target.losing, target.maxHealth)
    if target.onHit then target:onHit(blow) end
    zq.send("BLOW_LANDS", blow)
end

zq.server.on("HIT", function(hit)
    local attacker, target = zq.actors[hit.attacker], zq.actors[hit.target]
    if target and not (target.eModel and target.health) then return end   -- a thing
    local blow = { attacker = attacker, target = target, damage = hit.damage }
    if target then
        blow.loss = (target.told or target.health) - hit.health
        target.told, target.losing = hit.health, target.losing + blow.loss
    end
    local delay = 0
    if attacker and attacker ~= target and attacker.onStrike and hit.damage >= 0 then
        local first = hit.beside and attacker.blow
        blow.beside = first and true or false
        blow.number = first and first.number or hit.skill ~= 0 and hit.skill or zq.skills.next(attacker)
        blow.skill = zq.skills.look(blow.number)
        delay = blow.skill.hit or 0.4
        if first then
            delay = delay + zq.skills.leap(first, target)
        else
            attacker.blow = blow
            attacker:onStrike(target, blow)
            zq.send("BLOW_STRIKES", blow)
        end
    end
    if not target then return end
    local time = engine.Time.time + delay
    target.hitUntil = math.max(target.hitUntil or 0, time)
    if delay == 0 then return land(blow) end
    engine.start(function()
        waitUntil(time)
        land(blow)
    end)
end)

--- What a blow looks like: at who strikes, and at who is hit.
function zq.Walker:onStrike(target, blow)
    if target then
        local at = target.eModel:GetClientPos()
        self.eModel:FaceToTarget { at.x, at.y, at.z }
    end
    zq.skills.play(self, blow.number, target)
end
function zq.Walker:onHit(blow)
    if blow.damage > 0 and self.health > 0 then self.eModel:SetAnimatorTrigger("hit", true) end
end

-- Who fights draws what they carry, and puts it away some seconds after the last blow. The clips say when it is in the hand.

local rest = 6   -- seconds

function zq.Player:fights()
    self.foughtAt = engine.Time.time
    if self.armed or self.fallen then return end
    self.armed = true
    self.eModel:OnEnterCombat()
    self.eModel:SetAnimatorTrigger("draw", true)
end

local strike, hit = zq.Player.onStrike, zq.Player.onHit
function zq.Player:onStrike(target, blow)
    self:fights()
    strike(self, target, blow)
end
function zq.Player:onHit(blow)
    hit(self, blow)
    self:fights()
end

engine.onFrame:Add(function()
    local me, now = zq.me, engine.Time.time
    if me and me.target and me.target.maxHealth and me:distance(me.target) < 8 then me:fights() end
    for _, actor in pairs(zq.actors) do
        if actor.armed and now > actor.foughtAt + rest then
            actor.armed = false
            actor.eModel:OnLeaveCombat()
            actor.eModel:SetAnimatorTrigger("sheathe", true)
        end
    end
end)

-- Who fights draws what they carry, and puts it away some seconds after the last blow. The clips say when it is in the hand.

local rest = 6   -- seconds

--- From the belt, or over the shoulder.
local function reach(actor, clip)
    local first = actor.weaponsInfo and actor.weaponsInfo[1]
    local back = first and first.hangData and first.hangData.hangHp == "HP_back_weapon"
    actor.eModel:SetAnimatorTrigger(back and clip .. "_back" or clip, true)
end

function zq.Player:fights()
    self.foughtAt = engine.Time.time
    if self.armed or self.fallen then return end
    self.armed = true
    self.eModel:OnEnterCombat()
    reach(self, "draw")
end

zq.extend(zq.Player, "onStrike", function(before, self, target, blow)
    self:fights()
    before(self, target, blow)
end)
zq.extend(zq.Player, "onHit", function(before, self, blow)
    before(self, blow)
    self:fights()
end)

-- Who came in the middle of a fight had nothing to draw yet.
zq.extend(zq.Player, "onModelLoaded", function(before, self)
    before(self)
    if not self.armed then return end
    self.armed = false
    self:fights()
end)

engine.onFrame:Add(function()
    local me, now = zq.me, engine.Time.time
    if me and me.target and me.target.maxHealth and me:distance(me.target) < 8 then me:fights() end
    for _, actor in pairs(zq.actors) do
        if actor.armed and not actor.fallen and now > actor.foughtAt + rest then   -- who lies there has it in the hand
            actor.armed = false
            actor.eModel:OnLeaveCombat()
            reach(actor, "sheathe")
        end
    end
end)

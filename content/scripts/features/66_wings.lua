-- Flight: who wears wings takes off where others call their mount. The server tells everybody, as it does of mounts.

local carry = require "cfg.cfg_weapons"
local wings, height = carry.wings.modelId, 1.7   -- metres between feet and ground

--- Whether the own player wears wings, by what the wardrobe says.
local function worn()
    local things = zq.me.weaponsInfo or {}
    return things[3] ~= nil and things[3].modelId == wings
end

--- Who flies has wings, whatever the wardrobe says.
local function wear(flier)
    local old, none = flier.weaponsInfo or {}, { modelId = 0 }
    if old[3] and old[3].modelId == wings then return end
    flier.weaponsInfo = { isEquip = true, needEquipModel = true, old[1] or none, old[2] or none, carry.wings }
    flier.eModel:ChangeEquips(flier.weaponsInfo)
end

-- The own player's place is where he flies: he passes above what he sees below him. Of others only the figure is lifted.
engine.onFrame:Add(function(seconds)
    local me = zq.me
    if not me or not me.flies or engine.gone(me.eModel) then return end
    local at = me.eModel:GetClientPos()
    local below = engine.Physics.Raycast({ x = at.x, y = at.y + 0.5, z = at.z }, { x = 0, y = -1, z = 0 }, 0.5 + height, me.eModel:GetMapHeightColliderLayer())
    if not below then return end
    local missing = below.point.y + height - at.y
    me.eModel.positionAgent.transform.position = { x = at.x, y = at.y + missing * (1 - math.exp(-5 * seconds)), z = at.z }
end)

local function takeOff(flier, seen)
    flier.flies = true
    wear(flier)
    flier:stand()
    flier.eModel:ChangeFlyState(true)
    flier.eModel:SetAnimatorTrigger(seen and "flyStart" or "noFlyStart", true)
    if flier == zq.me then flier.eModel:SetMoveSpeed(9) else flier:lift(height, 0.9) end
end
local function land(flier)
    flier.flies = false
    flier.eModel:ChangeFlyState(false)
    if flier == zq.me then flier.eModel:SetMoveSpeed(6) end
    -- Down to the ground or the water below, from where the figure is; or onto the rock there.
    local from = flier.eModel:GetClientPos().y
    flier.eModel:ClientCheckHeight()
    local at = flier.eModel:GetClientPos()
    local rock = flier == zq.me and engine.Physics.Raycast({ x = at.x, y = from + 0.1, z = at.z }, { x = 0, y = -1, z = 0 }, from - at.y, flier.eModel:GetMapHeightColliderLayer())
    if rock and rock.point.y > math.max(at.y, 0) + 0.1 then   -- what lies at 0 is water
        at.y = rock.point.y
        flier.eModel.positionAgent.transform.position = at
    end
    flier:swimOn()
    flier.lifted = (flier.lifted or 0) + from - at.y
    flier:lift(0, 0.55)
end

zq.extend(zq.Player, "carriedBy", function(before, self, mount, seen)
    if self.flies and mount ~= wings then land(self) end
    if mount ~= wings then return before(self, mount, seen) end
    if self.mount then before(self, 0, seen) end
    if not self.flies then takeOff(self, seen) end
end)
zq.extend(zq.Player, "fallDown", function(before, self)
    before(self)
    if self.flies then land(self) end
end)
function zq.Me:canStickFly() return not self.fallen end

zq.extend(zq, "ride", function(before)
    if zq.me.flies then zq.server.send("RIDE", { mount = 0 })
    elseif worn() and not zq.me.mount then zq.server.send("RIDE", { mount = wings })
    else before() end
end)

--- Who has just put them on reads what they are good for.
local wardrobe = zq.panels.wardrobe
zq.extend(wardrobe, "onDestroy", function(before, self)
    local had = zq.me and worn()
    before(self)
    if had or not zq.me or not worn() then return end
    engine.start(function()
        engine.wait()   -- the panel is gone
        if not ui.covered() then zq.panels.fight.say("Ride now spreads your wings.") end
    end)
end)

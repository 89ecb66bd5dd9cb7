-- Who is in the water lies in it, not on it. Water lies at height 0 of every map; under it the ground goes down by 20 cm and
-- is level then. Figures sink with it, a mount takes its rider along, and on the beach they have come out.

local bottom = 0.18                  -- metres
local swimmer, drifter = 0.65, 0.2   -- how far figures are under water; `wades` in cfg/cfg_models.lua says otherwise

--- Shows the figure as high as flight and water have it.
function zq.Walker:float()
    self.eModel.modelView.transform.localPosition = { x = 0, y = (self.lifted or 0) - (self.sunk or 0), z = 0 }
end

--- After a flight or a ride, and where somebody appears: who is over water swims. The client looks when they move.
function zq.Walker:swimOn()
    local at = self.eModel:GetClientPos()
    if self.eModel.isSwimming then self.eModel:SetAnimatorTrigger("swim", true) else self.eModel:CheckSwim(at.x, at.y, at.z) end
end
zq.extend(zq.Walker, "onModelLoaded", function(before, self)   -- and once more with new clothes
    before(self)
    local carried = self.flies or self.mount or (self.rides or 0) ~= 0
    if not carried and ((self.maxHealth or 0) == 0 or self.health > 0) then self:swimOn() end
end)

local function sink(actor, seconds)
    local view = actor.eModel and not engine.gone(actor.eModel) and actor.eModel.modelView
    if not view or engine.gone(view) then return end
    local deep = actor.flies and 0 or math.max(0, math.min(1, (-0.02 - actor.eModel:GetClientPos().y) / bottom))
    local wanted = deep * ((actor.mount or actor).wades or actor.fallen and drifter or swimmer)
    local sunk, step = actor.sunk or 0, 3 * seconds
    if sunk == wanted then return end
    actor.sunk = math.max(sunk - step, math.min(sunk + step, wanted))
    actor:float()
end

engine.onFrame:Add(function(seconds)
    for _, actor in pairs(zq.actors) do if actor.moveTo then sink(actor, seconds) end end
end)

-- Portals to other maps. Who walks into one goes there: the server says MAP, and 60_world.lua does the rest.

local Portal = zq.kind("PORTAL", { entity = "Portal", modelId = 40001, topLogoOffset = 3.3 })
zq.Portal = Portal

--- The server knows no heights.
function Portal:describe(spawn)
    zq.Actor.describe(self, spawn)
    local at = self.position
    at.y = ZQ.GlobalGenerator.mapCfgMgr:GetHeight(at.x, at.y, at.z)
end

function Portal:registerActor(entity)
    zq.Actor.registerActor(self, entity)
    self.trigger = entity:CreateTriggerView(0)
    self.trigger:CreateSphereTrigger(1.6, 1)   -- radius, height
    -- A tap on what shimmers means the portal.
    local shimmer = entity:CreateTriggerView(1)
    shimmer:CreateCapsuleTrigger(1.3, 3.4, 1.6)   -- radius, height, middle
    shimmer.object.layer = 22
end
function Portal:touched(triggerType)
    if triggerType ~= 0 or engine.Time.time < (self.asked or -1) + 1 then return end   -- body and feet touch it
    -- Whose way to something else leads through it walks on.
    local aim, here = zq.me:goes() and zq.me.wanted, self.position
    if aim and aim ~= self and (aim.position.x - here.x) ^ 2 + (aim.position.z - here.z) ^ 2 > 9 then return end
    self.asked = engine.Time.time
    zq.server.send("GO", { portal = self.id })
end

--- So does one on its name.
function Portal:create(spawn)
    zq.Actor.create(self, spawn)
    local name = self.logo and ui.part(self.logo, "Scaler/Name")
    if not name then return end
    local sheet = name:AddComponent(engine.BoxCollider)
    sheet.size, sheet.isTrigger = { x = self.logo.stackWidth, y = 40, z = 1 }, true
    name.tag = "OfflineBoothUI"   -- what the client calls names that can be tapped
    self.sign = name
end
function zq.Me:clickTopLogo(object)
    for _, actor in pairs(zq.actors) do
        if actor.sign == object then return self:walkUpTo(actor) end
    end
end

--- Who arrives reads where that is.
local names = { town = "Lanternholm", valley = "The valley", cove = "The cove", cavern = "The cavern", plain = "The wide plain" }
zq.maps.titles = names
zq.listen("OWN_PLAYER", function()
    local me, name = zq.me, names[zq.maps.name]
    engine.start(function()
        while zq.panels.scenery.view or not zq.panels.fight.view do engine.wait() end   -- the picture of the way
        if name and zq.me == me and not ui.covered() then zq.panels.fight.say(name) end
    end)
end)

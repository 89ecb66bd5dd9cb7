-- Portals to other maps. Who walks into one goes there: the server says MAP, and 60_world.lua does the rest.

local Portal = zq.kind("PORTAL", { entity = "Portal", modelId = 40001 })

function Portal:registerActor(entity)
    zq.Actor.registerActor(self, entity)
    self.trigger = entity:CreateTriggerView(0)
    self.trigger:CreateSphereTrigger(1.6, 1)   -- radius, height
end
function Portal:touched() zq.server.send("GO", { portal = self.id }) end

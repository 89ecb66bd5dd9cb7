-- Mounts: an entity of their own below the rider. The server tells everybody who rides what.

local models = require "cfg.cfg_models"
local stag = 20001

local function hang(rider, model)
    if rider.mount then
        rider.eModel:StopMount()
        rider.eModel:UnHangMount(rider.mount)
        rider.mount.eModel:OnDestroyEntity()
        rider.mount, rider.isRide = nil, false
    end
    if model == 0 then return end
    local mount = setmetatable({ id = 0, position = rider.eModel:GetCurrentPosition() }, zq.Walker)
    for field, value in pairs(models[model]) do mount[field] = value end
    rider.mount, rider.isRide = mount, true
    ZQ.AppFacade.entityManager:CreateEntity("Mount", mount)
    mount.onModelLoaded = function()
        if rider.mount ~= mount then return end
        rider.eModel:HangMount(mount)
        rider.eModel:StartMount()
    end
end

function zq.Player:onModelChangeLoaded()   -- who rode when we came
    if self.rides then hang(self, self.rides) end
    self.rides = nil
end

zq.server.on("RIDE", function(ride)
    local rider = zq.actors[ride.id]
    if not rider then return end
    hang(rider, ride.mount)
    if rider == zq.me then rider.eModel:SetMoveSpeed(ride.mount == 0 and 6 or 11) end
end)

--- The own player gets on the stag, or off it.
function zq.ride() zq.server.send("RIDE", { mount = zq.me.mount and 0 or stag }) end

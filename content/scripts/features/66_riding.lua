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
    zq.plates.raise(rider, model == 0 and 1.8 or 2.9)
    if rider == zq.me then rider.eModel:SetMoveSpeed(model == 0 and 6 or 11) end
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

-- Who rides already when we meet them gets the mount as soon as there is somebody to sit on it.
local describe = zq.Player.describe
function zq.Player:describe(spawn)
    describe(self, spawn)
    self.rides = spawn.mount
end
function zq.Player:onModelChangeLoaded()
    if self.rides ~= 0 then hang(self, self.rides) end
    self.rides = 0
end
function zq.Player:remove()
    if self.mount then hang(self, 0) end
    self.eModel:OnDestroyEntity()
end

zq.server.on("RIDE", function(ride)
    local rider = zq.actors[ride.id]
    if rider then hang(rider, ride.mount) end
end)

--- The own player gets on the stag, or off it.
function zq.ride() zq.server.send("RIDE", { mount = zq.me.mount and 0 or stag }) end

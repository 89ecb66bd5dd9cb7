-- Mounts: an entity of their own below the rider. The server tells everybody who rides what.

local models = require "cfg.cfg_models"
local stag = 20001

--- Who gets on or off stays where he is meanwhile: he hangs on the mount by a bone that these clips move.
local function keepStill(rider, seconds)
    local due = {}
    rider.keepsStill = due
    rider:stand()
    engine.start(function()
        engine.wait(seconds)
        if rider.keepsStill ~= due then return end
        rider.keepsStill = nil
        if due[1] and zq.actors[rider.id] == rider then rider:moveTo(unpack(due)) end
    end)
end
zq.extend(zq.Player, "moveTo", function(before, self, to, speed)
    if self.keepsStill then self.keepsStill[1], self.keepsStill[2] = to, speed else before(self, to, speed) end
end)
for _, question in ipairs { "canStickMove", "checkMoveState" } do
    zq.extend(zq.Me, question, function(before, self, ...) return not self.keepsStill and before(self, ...) end)
end

--- The clips for getting on and off begin and end so far left of the mount, in metres.
local beside = 0.58
local function step(rider, way)
    local entity = rider.eModel
    local at, yaw = entity:GetClientPos(), entity:GetCurrentPosition()[4]
    local x, z = at.x + way * math.cos(math.rad(yaw)), at.z - way * math.sin(math.rad(yaw))
    local to = entity:GetMoveSkillPos({ at.x, at.y, at.z }, { x, at.y, z, yaw })
    entity:ForceSyncPosition2(to[1], entity:GetMapHeight(to[1], at.y, to[3]), to[3], yaw)
end

local function sit(rider, mounted)
    zq.plates.raise(rider, mounted and 2.9 or 1.8)
    if rider == zq.me then rider.eModel:SetMoveSpeed(mounted and 11 or 6) end
end

--- The own player's camera follows to and from the saddle without a jump.
local function softly(rider, change)
    if rider == zq.me then zq.camera.glide(change) else change() end
end

--- Off at once, and the mount is gone.
local function leave(rider)
    local mount = rider.mount
    if not mount then return end
    rider.mount, rider.isRide, rider.getsOff = nil, false, nil
    rider.eModel:StopMount()
    if not engine.gone(mount.eModel) then   -- it may have ended under its rider
        rider.eModel:UnHangMount(mount)
        mount.eModel:OnDestroyEntity()
    end
    sit(rider, false)
end

--- Down at once, from whatever carries them.
function zq.Player:fallDown()
    if self.mount then softly(self, function() leave(self) end) end
end

--- The clip says when both feet are on the ground.
function zq.Player:OnStopMountAnimEnd()
    if not self.getsOff then return end
    softly(self, function()
        leave(self)
        self.eModel:PlayState("idle")
        self:swimOn()
        step(self, -beside)
    end)
end
local function getOff(rider)
    local mount = rider.mount
    if not mount or rider.getsOff then return end
    rider.getsOff = true
    keepStill(rider, 0.85)
    rider.eModel:PlayStopMountAnim()
    engine.start(function()   -- whatever else it does meanwhile
        engine.wait(1.2)
        if rider.mount == mount and rider.getsOff then leave(rider) end
    end)
end

local function getOn(rider, model, leaps)
    if not models[model] or not models[model].hangHp then return engine.warn("nobody knows the mount " .. model) end
    if leaps then rider.eModel:PlaySpecifiedAudio("event:/Fx/Character/Jump") end
    leave(rider)
    sit(rider, true)
    local mount = setmetatable({ id = 0, position = rider.eModel:GetCurrentPosition() }, zq.Walker)
    for field, value in pairs(models[model]) do mount[field] = value end
    rider.mount, rider.isRide = mount, true
    ZQ.AppFacade.entityManager:CreateEntity("Mount", mount)
    local function up()
        if rider.mount ~= mount then return end
        mount.eModel:SetModelVisible(true)
        mount.eModel:SetRunAnimSpeed(mount.runSpeed, mount.runSpeed, 1)
        softly(rider, function()
            if leaps then
                keepStill(rider, 0.95)
                step(rider, beside)
            end
            rider.eModel:HangMount(mount)
            rider.eModel:StartMount()
        end)
        if leaps then rider.eModel:PlayState("mount") end
    end
    mount.onModelLoaded = function()
        mount.eModel:SetModelVisible(false)   -- until the rider moves with it: figures take their next pose in the next frame
        local swims = rider.eModel.isSwimming
        if swims then rider.eModel:SetAnimatorTrigger("swim_end", true) end   -- upright first: the clips for riding leave the back as it is
        engine.start(function()
            engine.wait(swims and 0.4 or 0)
            up()
        end)
    end
end

-- Who rides already when we meet them gets the mount as soon as there is somebody to sit on it.
zq.extend(zq.Player, "describe", function(before, self, spawn)
    before(self, spawn)
    self.rides = spawn.mount
end)
function zq.Player:onModelChangeLoaded()
    local mount = self.rides or 0
    self.rides = 0
    if mount ~= 0 then self:carriedBy(mount, false) end
end
zq.extend(zq.Player, "remove", function(before, self, died)
    leave(self)
    before(self, died)
end)

--- The number of what carries somebody from now on, 0 for their own feet. `seen`: before our eyes.
function zq.Player:carriedBy(mount, seen)
    if mount == 0 then getOff(self) else getOn(self, mount, seen) end
end
zq.server.on("RIDE", function(ride)
    local rider, patience = zq.actors[ride.id], engine.Time.time + 1
    if not rider then return end
    engine.start(function()
        repeat
            if zq.actors[ride.id] ~= rider or rider.fallen then return end
            -- Others are still on their way to where they do it.
            local comes = rider ~= zq.me and rider.eModel:getIsRunning() and engine.Time.time < patience
            if comes then engine.wait() end
        until not comes
        rider:carriedBy(ride.mount, true)
    end)
end)

--- The own player gets on the stag, or off it.
function zq.ride() zq.server.send("RIDE", { mount = zq.me.mount and 0 or stag }) end

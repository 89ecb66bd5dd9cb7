-- The camera: its settings for the client's rig, which follows the player at first; and from six seconds on, when the rig
-- has come to rest on the player, our own turns and zooms.

local modes = require "cfg.cfg_camera"
local prefs, input = ZQ.Utility.PrefsUtil, ZQ.FrameworkFacade.inputManager

if prefs.GetInt("cameraMode", 0) == 0 then prefs.SetInt("cameraMode", 2) end   -- the free view

local camera = {}
zq.camera = camera

--- The map's own camera has shown it until now.
function camera.only(entity)
    for _, other in ipairs(engine.Camera.All()) do
        local object = other.transform.object
        if object.tag == "MainCamera" and not other.transform:IsChildOf(entity.transform) then other.enabled = false end
    end
end

-- The rig comes with the own player, and knows no distance before it has these.
zq.extend(zq.Me, "registerActor", function(before, self, entity)
    before(self, entity)
    camera.eye = nil
    engine.start(function()
        engine.wait()
        if engine.gone(entity) then return end   -- the server left at once
        local function begins(at, yaw)
            for _, mode in ipairs(modes) do mode.immediate, mode.cameraData.changeAngle.y = at, yaw end
        end
        begins(true, self.position.w or 0)   -- at once, and behind the player
        zq.send("CAMERA_MODE_DATA_SET", modes)
        begins(nil, 0)
        camera.only(entity)
    end)
end)

-- --- our own, on the resting rig -------------------------------------------------------------------------------------

local layers = ZQ.Const.LayerDefine
local walls = 2 ^ layers.LAYER_GROUND + 2 ^ layers.LAYER_WATER   -- houses belong to the ground

--- The angles and the distance that the player wants, and those that are shown.
local function begin(entity)
    local now = entity.cameraView:GetCameraTargetPosition()
    local pitch = now.x > 180 and now.x - 360 or now.x
    return { pitch = pitch, yaw = now.y, distance = now.w, rise = 0, shown = { pitch, now.y, now.w } }
end

local function limit(value, low, high) return math.max(low, math.min(value, high)) end

input.eventInGameCameraDrag:Add(function(way)
    local eye, data = camera.eye, modes[2].cameraData
    if not eye then return end
    eye.dragged = engine.Time.time
    eye.yaw = eye.yaw + way.x * data.yawSensitivity
    eye.pitch = limit(eye.pitch + way.y * data.pitchSensitivity, data.minPitch, data.maxPitch)
end)
input.eventInGameCameraZoom:Add(function(amount)
    local eye, data = camera.eye, modes[2].cameraData
    if eye then eye.distance = limit(eye.distance * 1.003 ^ amount, data.minDistance, data.maxDistance) end
end)

--- How far back the view is free: a wall brings the camera near at once, and lets it go back gently.
local function free(entity, pitch, yaw, distance)
    local target = entity.cameraView.lookAtTransform
    if not target then return distance end
    local p, y = math.rad(pitch), math.rad(yaw)
    local back = { x = -math.sin(y) * math.cos(p), y = math.sin(p), z = -math.cos(y) * math.cos(p) }
    local hit = engine.Physics.SphereCast(target.position, 0.2, back, distance, walls)
    return hit and hit.distance or distance
end

--- Whether so much of the way ahead is in the picture, in metres: who looks straight down on a hat sees nothing of it.
local ahead, aim = 8, 1.5   -- metres; of what the eye looks at, above the ground
local function showsWay(pitch, distance)
    local camera = engine.Camera.main
    local upper = camera and pitch - camera.fieldOfView / 2 or 0   -- where the picture's upper edge looks
    if upper <= 0 then return true end
    local p = math.rad(pitch)
    return (aim + distance * math.sin(p)) / math.tan(math.rad(upper)) - distance * math.cos(p) >= ahead
end

--- How much higher the eye has to be to see the player from some way off: with the back to a house it looks down along its wall,
--- rather not so steeply that nothing of the way is in the picture.
local function risen(entity, pitch, yaw, distance)
    local best, farthest, steep = 0, 0, nil
    for more = 0, 87 - pitch, 5 do
        local room = free(entity, pitch + more, yaw, distance)
        if room >= math.min(distance, 2.8) then
            if more == 0 or showsWay(pitch + more, room) then return more end
            steep = steep or more
        end
        if room > farthest + 0.1 then best, farthest = more, room end
    end
    return steep or best
end

--- How far back the view is free now. A low wall doesn't bring the eye near that is about to look over it.
local function room(entity, eye, distance)
    local shown, soon = eye.shown, eye.soon or eye.rise
    local now = free(entity, shown[1] + eye.rise, shown[2], distance)
    if now == distance or math.abs(soon - eye.rise) > 10 then return now end
    local far = free(entity, shown[1] + soon, shown[2], distance)
    local at, p, y = entity.cameraView.lookAtTransform.position, math.rad(shown[1] + eye.rise), math.rad(shown[2])
    local there = { x = at.x - math.sin(y) * math.cos(p) * far, y = at.y + math.sin(p) * far, z = at.z - math.cos(y) * math.cos(p) * far }
    return far > now and #engine.Physics.OverlapSphere(there, 0.2, walls) == 0 and far or now
end

--- The own player, once its rig has come to rest, unless a cutscene or the death of a boss holds it.
local function resting()
    local entity = zq.me and zq.me.eModel
    local view = entity and not engine.gone(entity) and entity.cameraView
    return view and view.isStopCal and view.enabled and not camera.held and entity
end
local gliding = nil
local function place(entity)
    local shown = camera.eye.shown
    entity:SetCameraPosition({ x = shown[1] + camera.eye.rise, y = shown[2], z = 0, w = shown[3] }, true)
    local part = gliding and (engine.Time.time - gliding.begun) / 0.4
    if not part or part >= 1 then gliding = nil return end
    local eye, way, left = entity.cameraView.transform, gliding.way, 1 - part * part * (3 - 2 * part)
    local at = eye.position
    eye.position = { x = at.x + way.x * left, y = at.y + way.y * left, z = at.z + way.z * left }
end

--- Calls `change`, which puts the own player elsewhere in one step, as onto a mount; the camera follows softly.
function camera.glide(change)
    local entity = resting()
    local target = entity and entity.cameraView.lookAtTransform
    local from = target and target.position
    change()
    if not from or engine.gone(target) then return end
    local to = target.position
    gliding = { begun = engine.Time.time, way = { x = from.x - to.x, y = from.y - to.y, z = from.z - to.z } }
end

--- "Camera turns with me": it comes round behind a player who walks, unless he has just looked round himself. Who comes
--- towards it turns it little: the stick's own directions turn with it.
local function follow(eye, at, seconds)
    local x, z = at.x - (eye.at or at).x, at.z - (eye.at or at).z
    local way = math.sqrt(x * x + z * z)
    eye.at = at
    if not zq.settings.cameraAutoRotate or way < seconds or way > 30 * seconds then return end   -- stands, or was put there
    if engine.Time.time < (eye.dragged or -9) + 1.5 then return end
    eye.yaw = eye.yaw + 50 * seconds * math.sin(math.atan2(x, z) - math.rad(eye.yaw))
end

engine.onFrame:Add(function(seconds)
    local entity = resting()
    if not entity then return end
    camera.eye = camera.eye or begin(entity)
    local eye = camera.eye
    follow(eye, entity:GetClientPos(), seconds)
    local shown, part = eye.shown, 1 - math.exp(-14 * seconds)
    shown[1] = shown[1] + (eye.pitch - shown[1]) * part
    shown[2] = shown[2] + (eye.yaw - shown[2]) * part
    local step = 60 * seconds
    eye.soon = risen(entity, shown[1], shown[2], eye.distance)
    eye.rise = math.max(eye.rise - step, math.min(eye.rise + step, eye.soon))
    local distance = room(entity, eye, eye.distance)
    shown[3] = math.min(distance, shown[3] + (distance - shown[3]) * part)
    place(entity)
end)

-- The player has moved since, perhaps backwards to a wall, or onto a mount.
engine.onLateFrame:Add(function()
    local entity, shown = resting(), camera.eye and camera.eye.shown
    if not entity or not shown then return end
    shown[3] = math.min(shown[3], room(entity, camera.eye, shown[3]))
    place(entity)
end)

--- With the back to a wall the eye comes so near that it would look into the player's own head: `camera.hides` is their entity.
engine.onLateFrame:Add(function()
    local entity = zq.me and zq.me.eModel
    local view = entity and not engine.gone(entity) and entity.cameraView
    local target = view and view.lookAtTransform
    if not target then camera.hides = nil return end
    local eye, at = view.transform.position, target.position
    local near = (eye.x - at.x) ^ 2 + (eye.y - at.y) ^ 2 + (eye.z - at.z) ^ 2 < 0.8 ^ 2
    if near == (camera.hides == entity) then return end
    camera.hides = near and entity or nil
    entity.modelView:SetModelVisible(not near)
end)

-- The old warden in the ring of stones at the valley's end. He wakes when the player sets foot in it; and when he falls, time
-- almost stands, and the camera looks at nothing else.

local Warden = zq.kind("MONSTER", { delayDie = 6000, dissolveDuration = 2 }, 30004)

--- Where nothing stands between the camera and a place: the angle nearest to that from which the player looks.
local function freeView(place, yaw, far)
    local best, most = yaw, 0
    for _, turn in ipairs { 0, 35, -35, 70, -70, 110, -110, 150, -150, 180 } do
        local y = math.rad(yaw + turn)
        local hit = engine.Physics.SphereCast(place, 0.5, { x = -math.sin(y), y = 0.2, z = -math.cos(y) }, far)
        local free = hit and hit.distance or far
        if free > most + 0.1 then best, most = yaw + turn, free end
    end
    return best, most
end

function Warden:remove(died)
    zq.Monster.remove(self, died)
    local me = zq.me and zq.me.eModel
    if not died or not me or engine.gone(me) or zq.cutscene.run or zq.me:distance(self) > 30 then return end
    local at, eye = self.eModel:GetClientPos(), me.cameraView.transform
    local yaw, far = freeView({ x = at.x, y = at.y + 2.2, z = at.z }, eye.eulerAngles.y, 8)
    local y = math.rad(yaw)
    me:SetCameraShow(self.eModel, { x = -math.sin(y) * far, y = 2.2 + 0.2 * far, z = -math.cos(y) * far,
        anim = "adapter/ani/camerashake/tremble.anim", timeScale = 0.6, darkValue = 0.45, darkTime1 = 0.4, darkTime2 = 2.4, darkTime3 = 0.6 })
    eye.eulerAngles = { x = 12, y = yaw, z = 0 }
end

--- Stretches and growls, and the ground shakes.
function Warden:wake()
    self.eModel:PlaySkillAnim("skill2", 0.1, 1, true)
    self.eModel:PlaySpecifiedAudio("event:/Fx/Monster/Golem/Attack")
    zq.send("CAMERA_SHAKE", "heavy")
end

local due = 0
engine.onFrame:Add(function()
    if engine.Time.time < due or not zq.me or not zq.me.eModel then return end
    due = engine.Time.time + 0.2
    for _, actor in pairs(zq.actors) do
        if getmetatable(actor) == Warden and actor.eModel then
            local me, home = zq.me.eModel:GetClientPos(), actor.position
            local away = math.sqrt((me.x - home.x) ^ 2 + (me.z - home.z) ^ 2)
            if away < actor.ring and not actor.awake then
                actor.awake = true
                actor:wake()
            elseif away > actor.ring + 20 then
                actor.awake = false
            end
        end
    end
end)

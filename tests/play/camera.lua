-- The rig follows the player through the town, as nothing lets it come to rest: he walks, the view turns, zooms to the face and
-- back, goes below a roof, into a corner and off on wings. He is in the picture all the time, and the camera never turns with a
-- jerk or stands in a wall, which brings it near at once. Then the same tour as the scripts' camera shows it.
dofile "tests/play/support/steps.lua"
step(0.1)
resize(667, 375)
enter "Anna"
wait("zq.me and zq.me.eModel", 120)
game "zq.me.eModel:CancelCalls()"
wait("not zq.panels.scenery.view", 60)
seconds(1.5)

game [[
    zq.look = function()
        local me, rig = zq.me.eModel, zq.me.eModel.cameraView
        local eye, at = rig.transform.position, rig.lookAtTransform.position
        local on = engine.Camera.main:WorldToViewport(at)
        local inside = engine.Physics.OverlapSphere(eye, 0.1, 1040)
        return on.x, on.y, on.z, eye.x - at.x, eye.y - at.y, eye.z - at.z, #inside
    end
    zq.listen("MAINPLAYER_ISIN_OCCLUDER", function(below) belowRoof = below end)
    function near(x, z) local at = zq.me.eModel:GetClientPos() return math.abs(at.x - x) + math.abs(at.z - z) < 1 end
]]
local last, out = nil, os.getenv("RUN_DATA")
local function watch(what, most)
    local x, y, z, dx, dy, dz, inside = game "return zq.look()"
    check(x > 0.2 and x < 0.8 and y > 0.1 and y < 0.9 and z > 0, ("%s: the player is at %.2f, %.2f, %.1f m ahead"):format(what, x, y, z))
    check(inside == 0, what .. ": the camera stands in a wall")
    local far = math.sqrt(dx ^ 2 + dy ^ 2 + dz ^ 2)
    check(far > 0.3 and far < 9, ("%s: the camera is %.1f m away"):format(what, far))
    dx, dy, dz = dx / far, dy / far, dz / far
    local turned = last and math.deg(math.acos(math.min(1, dx * last[1] + dy * last[2] + dz * last[3]))) or 0
    check(turned < most, ("%s: the camera turned by %.1f degrees"):format(what, turned))
    last = { dx, dy, dz }
end
local function walk(what, x, z, most)
    game("local x, z = ... zq.me.eModel:NaviTo { x, 0, z, 0 }", x, z)
    for _ = 1, 80 do
        frames(1) watch(what, most)
        if game("return near(...)", x, z) then break end
    end
    check(game("return near(...)", x, z), what .. ": didn't get there")
end
--- The right thumb looks round.
local function turn(what, by, most)
    press(450, 200, 1)
    for i = 1, 12 do move(450 + i * by, 200, 1) frames(1) watch(what, most) end
    release(1)
    frames(2)
    watch("lifted", most)
end

--- The tour. `most` degrees may the camera turn round the player from one frame to the next.
local function tour(name, most)
    press(95, 85, 0)
    for i = 1, 25 do
        move(95 + i / 2, 85 + i * 1.5, 0) frames(1)
        watch("walking", 5)
    end
    -- The other thumb looks round meanwhile, and once more after it was lifted.
    for _ = 1, 2 do turn("turning", 6, most) end
    game "turnedAt = zq.me.eModel:GetClientPos()"
    move(95, 45, 0)   -- back, away from what the player may have run into
    for _ = 1, 5 do frames(1) watch("walking back", most) end
    local moved = game "local at = zq.me.eModel:GetClientPos() return math.abs(at.x - turnedAt.x) + math.abs(at.z - turnedAt.z)"
    check(moved > 0.2, "the left thumb doesn't walk any more")
    release(0)
    frames(3)   -- the stick tells once that it was let go
    picture(out .. "/" .. name .. "_walked.png")

    walk("to the roof", 5.4, -14.8, most)
    for _ = 1, 12 do frames(1) watch("behind the roof", most) end
    check(game "return belowRoof", "nothing knows that there is a roof")
    picture(out .. "/" .. name .. "_roof.png")
    walk("below it", 5.6, -17.6, most)
    walk("away from it", 4, -8, most)
    for _ = 1, 12 do frames(1) watch("outside", most) end
    check(not game "return belowRoof", "the roof is still away")

    walk("into the corner", 11.5, -3, most)
    turn("in the corner", -14, most) turn("in the corner", -14, most)
    picture(out .. "/" .. name .. "_corner.png")
end
tour("rig", 10)

game "zq.send('CAMERA_CHANGE_MODE', 0)"
for _ = 1, 25 do frames(1) watch("to the face", 60) end
picture(out .. "/face.png")
game "zq.send('OUT_NEAR_MODE')"
for _ = 1, 25 do frames(1) watch("back", 60) end

--- Metres between the feet and the ground.
local function height()
    return game "local me = zq.me.eModel local at = me:GetClientPos() return me.modelView.transform.position.y - me:GetMapHeight(at.x, at.y, at.z)"
end
game "zq.server.send('RIDE', { mount = 501 })"
wait("zq.me.flies", 5)
for _ = 1, 15 do frames(1) watch("taking off", 10) end
check(height() > 1.5, "it didn't take off")
press(95, 85, 0)
for i = 1, 20 do move(95, 85 + i * 2, 0) frames(1) watch("on wings", 10) end
release(0)
picture(out .. "/wings.png")
game "zq.ride()"
wait("not zq.me.flies", 5)
for _ = 1, 15 do frames(1) watch("landing", 10) end
check(height() < 0.01, "it didn't land")
check(not game "return zq.me.eModel.cameraView.isStopCal", "the rig came to rest")

-- Another body takes some frames to come. The camera stays with the player meanwhile, and not with the bones of the old one.
local function away()
    return game [[
        local eye, me = engine.Camera.main.transform.position, zq.me.eModel:GetClientPos()
        return math.sqrt((eye.x - me.x) ^ 2 + (eye.z - me.z) ^ 2)
    ]]
end
local wanted = away()
for _, body in ipairs { "{ modelId = 30001 }", "zq.me" } do
    game("zq.me.eModel:ChangeModel(" .. body .. ")")
    local farthest = 0
    repeat frames(1) farthest = math.max(farthest, math.abs(away() - wanted)) until game "return zq.me.eModel.modelView:IsAllTaskFinished()"
    check(farthest < 1, ("the camera went %.1f m off while %s came"):format(farthest, body))
    frames(2)
    check(game "return math.abs(zq.me.eModel:GetHitHeight(true) - zq.me.eModel:GetBoneOffset('HP_head1')[2]) < 0.01", "whose head is it?")
end

-- Once more, without holding the rig back: it comes to rest, and the scripts turn it.
game "zq.logOut()"
wait("zq.panels.login.view", 20)
seconds(1)
tap "Enter the town"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1 and not zq.panels.scenery.view", 60)
wait("zq.me.eModel.cameraView.isStopCal", 15)
seconds(0.5)
last = nil
tour("scripts", 10)

-- Onto the stag and off it again the camera goes softly: the player is somewhere else in one step.
local at
for _, seat in ipairs { true, false } do
    game "zq.ride()"
    for i = 1, 30 do
        frames(1)
        local x, y, z = game "local eye = zq.me.eModel.cameraView.transform.position return eye.x, eye.y, eye.z"
        local way = at and math.sqrt((x - at[1]) ^ 2 + (y - at[2]) ^ 2 + (z - at[3]) ^ 2) or 0
        check(way < 0.7, ("the camera jumps by %.2f m"):format(way))
        at = { x, y, z }
    end
    check(game "return zq.me.mount ~= nil" == seat, "it isn't " .. (seat and "on" or "off") .. " the stag")
end

-- With the back to a house the eye rises until he is seen.
for _, it in ipairs { { 10.8, 14.7, 90 }, { -20.8, 3.6, 270 } } do
    leap(it[1], it[2])
    game("local eye, yaw = zq.camera.eye, ... eye.pitch, eye.yaw, eye.shown[2] = 22, yaw, yaw", it[3])
    seconds(2)
    local _, _, _, x, y, z = game "return zq.look()"
    local far = math.sqrt(x ^ 2 + y ^ 2 + z ^ 2)
    check(far > 1.5 and not game "return zq.camera.hides", ("with the back to a house the eye is %.1f m away"):format(far))
end

-- It comes round behind who wishes so.
game "zq.settings.cameraAutoRotate = true"
leap(0, -10)
local yaw = game "return zq.camera.eye.yaw"
press(95, 85, 0) frames(1) move(135, 85, 0)
seconds(1.5)
release(0)
yaw = game "return zq.camera.eye.yaw" - yaw
check(yaw > 30 and yaw < 90, ("the camera turned by %.0f degrees with the player"):format(yaw))
for _, line in ipairs(log("exception")) do check(false, line.text) end

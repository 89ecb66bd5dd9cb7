-- The rig follows the player through the town, as nobody lets it come to rest: he walks, the view turns, zooms to the face
-- and back, and comes close to a wall. He is in the picture all the time, and the camera never jumps or stands in a wall.
step(0.1)
wait("zq.loginAsked", 60)
seconds(1)
tap("Your name") write("Anna") frames(2)
tap("Enter the town")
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
    end ]]
local last
local function watch(what, most)
    local x, y, z, dx, dy, dz, inside = game "return zq.look()"
    check(x > 0.2 and x < 0.8 and y > 0.1 and y < 0.9 and z > 0, ("%s: the player is at %.2f, %.2f, %.1f m ahead"):format(what, x, y, z))
    check(inside == 0, what .. ": the camera stands in a wall")
    local way = last and math.sqrt((dx - last[1]) ^ 2 + (dy - last[2]) ^ 2 + (dz - last[3]) ^ 2) or 0
    check(way < most, ("%s: the camera jumped by %.2f m"):format(what, way))
    last = { dx, dy, dz }
end

press(190, 170, 0)
for i = 1, 25 do
    move(190 + i, 170 + i * 3, 0) frames(1)
    watch("walking", 1)
end
-- The other thumb looks round meanwhile, and once more after it was lifted.
for turn = 1, 2 do
    press(900, 400, 1)
    for i = 1, 12 do move(900 + i * 12, 400, 1) frames(1) watch("turning", 3) end
    release(1)
    frames(2)
    watch("lifted", 3)
end
local before = game "return zq.me.eModel:GetClientPos().x"
frames(5)
check(math.abs(game "return zq.me.eModel:GetClientPos().x" - before) > 0.2, "the left thumb doesn't walk any more")
release(0)
picture(os.getenv("RUN_DATA") .. "/walked.png")

game "zq.send('CAMERA_CHANGE_MODE', 0)"
for i = 1, 25 do frames(1) watch("to the face", 6.5) end
picture(os.getenv("RUN_DATA") .. "/face.png")
game "zq.send('OUT_NEAR_MODE')"
for i = 1, 25 do frames(1) watch("back", 6.5) end
check(not game "return zq.me.eModel.cameraView.isStopCal", "the rig came to rest")
check(#log("exception") == 0, "a script failed")

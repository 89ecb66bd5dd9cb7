-- A tap on somebody of the town: the player walks up, they talk with the speaker in focus, and afterwards the picture is
-- plain again and she goes her way.
dofile "tests/play/support/steps.lua"
resize(320, 180)
step(0.2)
enter "Hugo"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)
wait("zq.me.eModel.cameraView.isStopCal", 10)
game [[
    for _, actor in pairs(zq.actors) do if actor.name == "Mira" then mira = actor end end
    zq.me.eModel:ForceSyncPosition2(1.5, 0, -12, 0)
    function seen(actor) return actor.eModel.modelView.object:GetComponentBelow(engine.SkinnedMeshRenderer) ~= nil end
    function blurred() return engine.Camera.main.object:GetComponent(DepthOfFieldSimple) ~= nil end
]]
seconds(1)
local x, y = game [[
    local at = mira.eModel:GetClientPos()
    local on = engine.Camera.main:WorldToScreen({ x = at.x, y = at.y + 0.8, z = at.z })
    return on.x, on.y ]]
game "mira:moveTo({ x = -9, y = 0, z = -8.6, yaw = 0 }, 1.4)"
tap(x, y)
game [[cara = zq.spawn { id = 7, kind = "PLAYER", name = "Cara", model = 101, position = { x = 0.4, y = 0, z = -10.4, yaw = 0 }, health = 100, max_health = 100, mount = 0 }]]
wait("zq.cutscene.run", 15)
seconds(1)
check(game "return blurred()", "all of it is sharp")
check(game "return zq.me:distance(mira) < 2.6", "they shout at each other")
check(not game "return seen(cara)", "a friend stands before the camera")
check(game "return zq.me:distance(cara) > 0.7", "a friend stands in the player")
picture(os.getenv("RUN_DATA") .. "/talk.png")
local said = game "return zq.cutscene.said"
tap(160, 12)   -- on the words
frames(2)
check(game "return zq.cutscene.said" ~= said, "who has read it waits for the next line")
game "mira:moveTo({ x = 9, y = 0, z = -8, yaw = 0 }, 2.5)"
seconds(1)
check(game "return zq.me:distance(mira) < 2.6", "she walks off while she speaks")
tap "Skip"
seconds(1)
check(not game "return blurred()", "it stays blurred")
check(game "return seen(cara)", "a friend is gone")
wait("zq.me:distance(mira) > 2.6", 10)
check(#log("exception") == 0, "a script failed")

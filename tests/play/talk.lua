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
    -- Beside the fountain's bench, with a free view.
    zq.me.eModel:ForceSyncPosition2(1.5, 0, -12, 0)
    mira.eModel:ForceSyncPosition2(0.2, 0, -8.6, 0)
    function blurred() return engine.Camera.main.object:GetComponent(DepthOfFieldSimple) ~= nil end
]]
seconds(1)
local x, y = game [[
    local at = mira.eModel:GetClientPos()
    local on = engine.Camera.main:WorldToScreen({ x = at.x, y = at.y + 0.8, z = at.z })
    return on.x, on.y ]]
game "mira:moveTo({ x = -9, y = 0, z = -8.6, yaw = 0 }, 1.4)"
tap(x, y)
wait("zq.cutscene.run", 15)
seconds(1)
check(game "return blurred()", "all of it is sharp")
check(game "return zq.me:distance(mira) < 2.6", "they shout at each other")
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
wait("zq.me:distance(mira) > 2.6", 10)
check(#log("exception") == 0, "a script failed")

-- The camera shows how a boss dies: the interface goes, time almost stands. All is as before afterwards, whoever has left the
-- world meanwhile.
dofile "tests/play/support/steps.lua"
step(0.1)
resize(64, 40)
enter "Anna"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)
wait("zq.me.eModel.cameraView.isStopCal", 15)   -- it rests on the player, and its clips with it
game [[
    function show()
        boss = setmetatable({ id = 7000, entity = "Monster", modelId = 30002, position = { x = 6, y = 0, z = 2, w = 200 } }, zq.Monster)
        zq.actors[boss.id] = boss
        boss:create {}
        zq.me.eModel:SetCameraShow(boss.eModel, { x = 0, y = 1.5, z = -5, anim = "adapter/ani/camerashake/tremble.anim",
            timeScale = 0.05, darkValue = 0.4, darkTime1 = 0.5, darkTime2 = 0.5, darkTime3 = 0.5 })
    end
    function state()
        local eye, place = engine.Camera.main.transform, zq.me.eModel.cameraView.transform
        local list = { eye.localPosition.x, eye.localPosition.y, place.localPosition.x, place.localPosition.y, place.localPosition.z }
        for i, number in ipairs(list) do list[i] = ("%.3f"):format(number) end
        return table.concat(list, " ")
    end
    function normal() return engine.Time.scale == 1 and engine.SceneObject.FindActive("UICanvas") ~= nil end
]]
local before = game "return state()"
game "show()"
frames(5)
check(not game "return normal()" and not log("exception")[1], "the boss isn't shown")
local trembles = game "return state()"
frames(1)
check(trembles ~= game "return state()", "its clip doesn't move the camera")
game "zq.despawn(7000, true)"
wait("normal()", 5)
check(game "return state()" == before, "the camera came back as " .. game "return state()" .. ", not " .. before)

-- Who is dead for a moment only doesn't dissolve.
game "show()"
wait("normal()", 5)
game [[
    skin = boss.eModel.modelView.object:GetComponentBelow(engine.SkinnedMeshRenderer)
    material = skin.sharedMaterial
    boss.eModel:UpdateEntityDeadState(true)
    boss.eModel:UpdateEntityDeadState(false)]]
seconds(2)
check(game "return skin.sharedMaterial == material", "it dissolves alive")
game "boss.eModel:UpdateEntityDeadState(true)"
seconds(2)
check(game "return skin.sharedMaterial ~= material", "it doesn't dissolve")
game "zq.despawn(7000)"

-- The warden wakes when somebody is near, and falls before the camera.
game [[
    warden = zq.spawn { id = 7001, kind = "MONSTER", name = "The warden", model = 30004, health = 9, max_health = 9, ring = 20,
        position = { x = 6, y = 0, z = 2, yaw = 200 } }]]
wait("warden.awake", 5)
game "zq.despawn(7001, true)"
frames(5)
check(not game "return normal()", "the warden's fall isn't shown")
wait("normal()", 10)

game "show()"
frames(5)
check(not game "return normal()", "the next boss isn't shown")
game "zq.despawn(zq.me.id)"
frames(2)
check(game "return normal()", "time and interface stay away with the player")
for _, line in ipairs(log "exception") do check(false, line.text) end

-- Who does what the button at the screen's edge says, and is led there by it, comes from the town to the chest in the cavern, and home again.
dofile "tests/play/support/steps.lua"
resize(480, 270)
enter "Nina"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)
seconds(0.5)
draw(false)
step(1 / 15)
local function lead(done)
    tap "UICanvas/Hud/menu/Errand"
    for _ = 1, 120 do
        if game "return zq.errands.done" == done then return end
        if game "return zq.cutscene.run ~= nil" then seconds(0.5) pcall(tap, "Skip") end
        if game "return zq.panels.lesson.view ~= nil" then tap(240, 100) end
        if done > 2 and not game "return zq.errands.leads()" then tap "UICanvas/Hud/fight/Slot5" end
        seconds(0.5)
    end
    check(false, "nothing comes of errand " .. done)
end
tap "UICanvas/Hud/menu/Errand"
wait("zq.cutscene.run", 30)   -- Mira speaks, and the line is cut meanwhile: it counts all the same
game "zq.server.send('LEAVE', { reset = true })"
wait("zq.server.state == 'none'", 10)
seconds(0.1)
tap "Skip"
wait("zq.errands.done == 1", 20)
lead(2)   -- through the portal, and Tobin stands again
wait("zq.cutscene.run", 10)
check(game "return zq.talk.speaker.name" == "Tobin", "Tobin has nothing to say")
seconds(0.5)
tap "Skip"
seconds(0.5)
lead(3)
lead(4)
wait("engine.Time.scale == 1 and engine.SceneObject.FindActive('UICanvas')", 20)   -- the warden falls before the camera
seconds(0.5)

-- The list: a tap on the one that is chosen already leads there, too; those after it can't be chosen yet.
tap "UICanvas/Hud/menu/Errand/All"
wait("zq.panels.errands.view", 10)
seconds(0.5)
shot "list"
tap "Open the chest"
wait("zq.errands.done == 5", 90)
shot "chest"
check(game [[
    local middle = engine.SceneObject.FindActive("DungeonLoader"):GetComponent(ZQ.Mgr.DungeonLoader):RoomPlace(3)
    local at = zq.me.eModel:GetClientPos()
    return math.max(math.abs(at.x - middle.x), math.abs(at.z - middle.z)) < 4 ]], "the chest isn't in the last room")
seconds(0.5)

-- Who has done all is led home. There he reads what else there is; a tap shows the list.
shot "home"
tap "Back to Mira"
wait("zq.cutscene.run", 120)
check(game "return zq.talk.speaker.name" == "Mira", "the way home doesn't lead to Mira")
seconds(0.5)
tap "Skip"
seconds(1)
shot "left"
tap "More to find"
wait("zq.panels.errands.view", 10)
for _, line in ipairs(log "exception") do check(false, line.text) end

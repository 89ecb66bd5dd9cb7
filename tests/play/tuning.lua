-- A game maker asks the running town why it stalls, what grows, and how the camera feels with a longer arm.
dofile "tests/play/support/steps.lua"
step(0.1)
enter "Anna"
wait("zq.me and zq.me.eModel", 120)
wait("not zq.panels.scenery.view", 60)
seconds(1)
local out = os.getenv("RUN_DATA")
local function shot(name) frames(1) picture(out .. "/" .. name .. ".png") end

-- The window's panels.
game "DebugTool.visible = true"
frames(2)
press(85, 750 - 55) frames(1) release() frames(2)
panels "Profiler"
panels "Collection"
panels "Refresh Collections"
game "for i = 1, 2500 do zq.ui.kept = engine.SceneObject.New('kept') end"
check(panels():find("| 25%d%d |"), "the growth finder doesn't see 2,500 new objects:\n" .. panels())
shot("collections")
check(panels("Function"):find("CallLua"), "no function times")
panels "CallLua"
shot("functions")
panels "Counter"
shot("counters")
check(panels("Hierarchy"):find("UICanvas"), "the tree has no interface")
panels "+"
shot("hierarchy")
panels "Infomation"
for _, name in ipairs { "Environment", "Graphics", "Quality" } do panels(name) shot(name:lower()) end
panels "Input"
for _, name in ipairs { "Location", "Gyroscope" } do panels(name) shot(name:lower()) end
panels "Other"
panels "Path"
shot("path")
panels "Close"
game "DebugTool.visible = false"

-- A script that stalls, found in the samples.
game "zq.listen('DREAM', function() local till = os.clock() + 0.4 while os.clock() < till do end end)"
measure()
frames(5)
game "engine.start(function() engine.wait() zq.send('DREAM') end)"
frames(5)
check(measured(out .. "/samples.json"), "no samples")

-- The camera's arm.
game "ui.open('adjust_camera')"
wait("zq.panels.adjust_camera.view", 10)
seconds(0.5)
shot("adjust_camera")
game [[
    local panel = zq.panels.adjust_camera.view.transform.object
    local row = panel:Find("Grid").children[15]
    assert(row:Find("ParameterText"):GetComponent(engine.Text).text == "FOV")
    row:Find("InputField"):GetComponent(engine.InputField).text = "30"
]]
tap("OK")
frames(2)
check(math.abs(game "return engine.Camera.main.fieldOfView" - 30) < 0.01, "the camera doesn't follow the panel")
tap("Close")
seconds(0.3)
shot("closer")

game "ui.open('hierarchy_panel')"
wait("HierarchyPanel.instance", 10)
seconds(0.3)
shot("browser")

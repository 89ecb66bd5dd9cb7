-- A game maker opens the window over the running town: the log, a line of Lua, what the loader holds, what a script forgot.
dofile "tests/play/support/steps.lua"
step(0.1)
enter "Anna"
wait("zq.me and zq.me.eModel", 120)
wait("not zq.panels.scenery.view", 60)
seconds(1)

game "DebugTool.visible = true"
seconds(2)
check(panels():find("FPS:%d%d"), "the icon tells the frame rate")
picture(os.getenv("RUN_DATA") .. "/debug_icon.png")
local x, y = 85, 750 - 55
press(x, y) frames(1) release() frames(2)
check(game "return DebugTool.isOpen", "a finger opens it")

game "engine.error('the lamp is broken')"
check(panels():find("the lamp is broken"), "the console shows errors")
panels { "DebugConsolePanel.Input", "zq.typed = 6 * 7" }
panels "Enter"
check(game "return zq.typed" == 42, "the console runs Lua")
picture(os.getenv("RUN_DATA") .. "/debug_console.png")

panels "Profiler"
check(panels("Bundle"):find("%.bundle"), "the loader's bundles are listed")
picture(os.getenv("RUN_DATA") .. "/debug_bundles.png")
check(panels("Asset"):find("Assets%(%d"), "its assets are listed")
picture(os.getenv("RUN_DATA") .. "/debug_assets.png")
panels "Memory"
panels "Texture"
check(panels("Take Sample for Texture"):find("Textures %("), "textures have sizes")
picture(os.getenv("RUN_DATA") .. "/debug_memory.png")

panels "Object"
panels "Take Sample"
game "local lamp = engine.SceneObject.New('Forgotten lamp') zq.forgotten = lamp"
check(panels("Take Sample"):find("Forgotten lamp"), "what came since is named")
picture(os.getenv("RUN_DATA") .. "/debug_objects.png")
panels "ObjectTransfer"
picture(os.getenv("RUN_DATA") .. "/debug_transfer.png")
panels "Pool"
picture(os.getenv("RUN_DATA") .. "/debug_pools.png")
panels "Summary"
picture(os.getenv("RUN_DATA") .. "/debug_summary.png")
panels "Infomation"
check(panels("System"):find("Processor Count: | %d"), "the device's facts are there")
picture(os.getenv("RUN_DATA") .. "/debug_system.png")

panels "Close"
check(not game "return DebugTool.isOpen", "it closes to its icon")
game "DebugTool.visible = false"
check(panels() == "", "nothing is shown any more")

-- A star mage comes up to the newcomer and tells of the lanterns.

local stage = ZQ.AppFacade.cutsceneManager
local models = require "cfg.cfg_models"

return function(scene)
    local place = scene.place
    local mage = { cutsceneName = "arrival", id = 1, scale = { x = 1, y = 1, z = 1 } }
    for field, value in pairs(models[102]) do mage[field] = value end
    local from = place(1.2, 0, 9)
    mage.pos = { x = from[1], y = from[2], z = from[3] }
    local loaded = stage:LoadAvatarAsync(mage)

    scene.say("Lanternholm, at last.")
    local me = place(0, 1.3, 0)
    scene.glide(place(-4, 5, -7), place(-2, 2.2, -3.2), place(0, 1, 6), me, 2.5)
    engine.wait(loaded)

    scene.say("A traveller! You come just in time.")
    scene.walk(1, place(0.4, 0, 1.8), 2.6)
    scene.glide(place(-1.8, 1.7, -1.6), place(-1.4, 1.6, -1.1), place(1, 1.2, 7), place(0.4, 1.25, 1.8), 3, 42)

    scene.say("Tonight the lanterns must burn, or the golems wake.")
    stage:ModelPlayAnim(1, "idle_p")
    scene.glide(place(1.5, 1.5, 0.3), place(1.2, 1.45, 0.5), place(0.4, 1.35, 1.8), place(0.4, 1.35, 1.8), 2.5, 34)
    stage:ShakeCamera(true, "tremble")
    scene.say("Did you feel that?")
    scene.glide(place(1.2, 1.45, 0.5), place(2.5, 2.4, -3), place(0.4, 1.35, 1.8), place(0, 1, 3), 1.6, 40)
    stage:ShakeCamera(false, "tremble")
    stage:ScreenFlash(2, 0.8)
    engine.wait(0.4)
end

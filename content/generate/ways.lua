-- Takes the pictures that players see on the way to a map, content/pictures/MAP.png:
--     tools/play content/generate/ways.lua release
-- The town has the title's picture, which is painted.
dofile "tests/play/support/steps.lua"
dofile "tests/play/support/walls.lua"
wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)
for _, it in ipairs {   -- map, from x, height above the ground, z, to x, height, z
    { "valley", 117, 4.5, 82, 126, 1, 112 }, { "cove", 137, 5, 116, 133, 0, 60 }, { "cavern", 28, 3.4, 2.4, 28, 1.2, 14 }, { "plain", 245, 2.6, 258, 259, 2.8, 284 } } do
    walls.enter(it[1], true)
    game([[
        local _, x, y, z, toX, toY, toZ = ...
        put(x, z)
        zq.quality.set "highest"
        me.modelView:SetModelVisible(false)
        me.cameraView.enabled = false
        for _, canvas in ipairs { ZQ.AppFacade.uiManager.uiRootCanvas, ZQ.AppFacade.uiManager.ui3DRoot } do canvas.object:SetActive(false) end
        local eye = engine.Camera.main.transform
        eye.position = { x = x, y = ground(x, z) + y, z = z }
        eye:LookAt { x = toX, y = ground(toX, toZ) + toY, z = toZ }
    ]], unpack(it))
    seconds(1)
    resize(1000, 562)
    frames(3)
    picture("content/pictures/" .. it[1] .. ".png")
    resize(64, 36)
    game "for _, canvas in ipairs { ZQ.AppFacade.uiManager.uiRootCanvas, ZQ.AppFacade.uiManager.ui3DRoot } do canvas.object:SetActive(true) end"
end

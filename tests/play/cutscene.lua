-- A cutscene is watched to its end, then skipped at five moments: each time camera, interface, time and player are as before.
dofile "tests/play/support/steps.lua"
step(0.2)
enter "Anna"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)
wait("zq.me.eModel.cameraView.isStopCal", 10)
seconds(1)

--- Where the camera stands seen from the player, and what else may be left over.
local function state()
    return game [[
        local rig, hud = zq.me.eModel.cameraView.transform, zq.panels.controls.view.transform
        local p, a, me = rig.position, rig.eulerAngles, zq.me.eModel:GetClientPos()
        return ("%.2f %.2f %.2f, turned %.1f %.1f %.1f, plates %s, stick %g, time %g, actors %s, bars %s"):format(
            p.x - me.x, p.y - me.y, p.z - me.z, a.x, a.y, a.z, tostring(ZQ.AppFacade.uiManager.ui3DRoot.object.active),
            hud.localScale.x, engine.Time.scale, tostring(engine.SceneObject.FindActive("CutsceneRoot")),
            tostring(zq.panels.cutscene.view)) ]]
end
local before = state()
game "zq.cutscene.play('arrival')"
seconds(4)
check(state() ~= before and game "return zq.cutscene.run ~= nil", "nothing happens in the cutscene")
picture(os.getenv("RUN_DATA") .. "/cutscene.png")
wait("not zq.cutscene.run", 30)
seconds(1)
check(state() == before, "after the end: " .. state() .. "\nbefore: " .. before)
for i = 0, 4 do
    game "zq.cutscene.play('arrival')"
    if i > 0 then seconds(i * 1.2) tap("Skip") else game "zq.cutscene.skip()" end
    seconds(1)
    check(state() == before, "skipped at moment " .. i .. ": " .. state() .. "\nbefore: " .. before)
end

-- A thumb that holds the stick when it begins steers no more.
local x, y = place "UICanvas/Hud/controls/JoyStick/Home/Knob"
press(x, y) frames(1) move(x + 40, y) frames(3)
check(game "return zq.me.eModel:Moving()", "the stick moves nobody")
game "zq.cutscene.play('arrival')"
frames(2)
check(not game "return zq.me.eModel:Moving()", "the player runs through the cutscene")
game "zq.cutscene.skip()"
release()

-- Places come in either form.
local at = game [[
    local stage = ZQ.AppFacade.cutsceneManager
    stage.cameraMode = 2
    stage:StartCutscene("forms")
    stage:MoveCamera({ x = 1, y = 20, z = 3 }, { 0, 90, 0 }, 40)
    local at = zq.me.eModel.cameraView.transform.position
    stage:EndCutscene("forms")
    stage.cameraMode = 1
    return at.x + at.y + at.z]]
check(math.abs(at - 24) < 0.01, "the camera was put elsewhere: " .. at)
check(#log("exception") == 0, "a script failed")

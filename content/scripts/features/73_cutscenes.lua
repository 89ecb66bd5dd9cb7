-- Cutscenes: short scenes in the running world. Each is a file scripts/cutscenes/NAME.lua that returns a function; it runs
-- as a coroutine and directs with the calls below. However it ends, all is as before.
--
--     zq.cutscene.play("arrival")
--     zq.cutscene.skip()             -- what the button and the back key do

local stage = ZQ.AppFacade.cutsceneManager
local cutscene = {}
zq.cutscene = cutscene

local function panel(f) if zq.panels.cutscene.view then f(zq.panels.cutscene.view) end end

--- Stick and buttons: out of sight they can't be pressed either. What a thumb holds just then is let go.
local function showHud(shown)
    if not shown then zq.send("ENTER_CUTSCENE") end   -- an aimed skill
    local size = shown and 1 or 0
    for _, name in ipairs { "controls", "menu", "fight" } do
        local view = zq.panels[name].view
        if view and not engine.gone(view) then
            view.transform.localScale = { x = size, y = size, z = size }
            if name == "controls" then view.object:SetActive(shown) end
        end
    end
end

--- Ends the one that runs, at any moment.
function cutscene.skip()
    local run, name = cutscene.run, cutscene.name
    if not run then return end
    cutscene.run, zq.camera.held = nil, false
    stage:EndCutscene(name)
    stage:EndPreLoad(name)
    ZQ.AppFacade.uiManager:RestoreTopLogo()
    showHud(true)
    panel(ui.close)
    run:Stop()   -- last: the scene's own end comes here, too
end

function cutscene.play(name)
    if cutscene.run or not zq.me then return end
    local scene = require("cutscenes." .. name)
    cutscene.name, zq.camera.held = name, true
    stage.cameraMode = 2
    stage:StartCutscene(name)
    ZQ.AppFacade.uiManager:HideTopLogo()
    showHud(false)
    ui.open("cutscene", ui.BESIDE, "Main")
    cutscene.run = engine.start(function()
        engine.wait()
        local good, problem = xpcall(scene, debug.traceback, cutscene)
        if not good then engine.error(("cutscene %s: %s"):format(name, tostring(problem))) end
        cutscene.skip()
    end)
end

zq.panels.cutscene = {
    onCreate = function(self, view)
        if not cutscene.run then   -- skipped before the bars came
            return engine.start(function() engine.wait() panel(ui.close) end)
        end
        ui.onClick(view, "Skip", cutscene.skip)
        ui.part(view, "Screen", UIButton).actionClick = function() cutscene.heard = true end
        ui.part(view, "Bottom/Caption", engine.Text).text = cutscene.said or ""
    end,
    onEscape = function() cutscene.skip() end,
}
zq.listen("CHANGE_SCENE", cutscene.skip)

-- --- directing -------------------------------------------------------------------------------------------------------

--- A point seen from the own player: to the right, up, ahead. `ahead` is where it looked when the scene began.
function cutscene.place(right, up, ahead)
    local at, forward = zq.me.eModel:GetClientPos(), zq.me.eModel:GetClientForward()
    return { at.x + forward.z * right + forward.x * ahead, at.y + up, at.z - forward.x * right + forward.z * ahead }
end

function cutscene.say(text)
    cutscene.said, cutscene.heard = text, false
    panel(function(view) ui.part(view, "Bottom/Caption", engine.Text).text = text end)
end

local function mix(a, b, t) return { a[1] + (b[1] - a[1]) * t, a[2] + (b[2] - a[2]) * t, a[3] + (b[3] - a[3]) * t } end
local function towards(from, to)
    local x, y, z = to[1] - from[1], to[2] - from[2], to[3] - from[3]
    return { -math.deg(math.atan2(y, math.sqrt(x * x + z * z))), math.deg(math.atan2(x, z)), 0 }
end

--- Glides from one place to another within the seconds, and looks at a point that may move, too. `tapEnds`: a tap on the
--- screen says that the words are read.
function cutscene.glide(from, to, lookFrom, lookTo, seconds, fov, tapEnds)
    local time = 0
    while true do
        local t = seconds > 0 and math.min(time / seconds, 1) or 1
        t = t * t * (3 - 2 * t)
        local eye = mix(from, to, t)
        stage:MoveCamera(eye, towards(eye, mix(lookFrom, lookTo, t)), fov or 45)
        if time >= seconds or tapEnds and cutscene.heard then return end
        engine.wait()
        time = time + engine.Time.delta
    end
end

--- Begins beside the scene: the actor walks to a place, so many metres a second.
function cutscene.walk(id, to, speed)
    return engine.start(function()
        local from = stage:MoveModelStart(id, to)
        stage:ModelPlayAnim(id, "run")
        local length = math.sqrt((to[1] - from[1]) ^ 2 + (to[3] - from[3]) ^ 2)
        local time, seconds = 0, length / math.max(speed, 0.1)
        while time < seconds do
            engine.wait()
            time = time + engine.Time.delta
            stage:MoveModelLoop(id, mix(from, to, math.min(time / seconds, 1)))
        end
        stage:ModelPlayAnim(id, "idle")
    end)
end

-- What many plays do: dofile "tests/play/support/steps.lua".

local function programs()
    local all = {}
    for _, it in ipairs(shaders()) do
        all[("%s, pass %d, kind %d: %s"):format(it.shader, it.pass, it.kind, table.concat(it.keywords, " "))] = true
    end
    return all
end
local compiled
--- Nothing halted since `enter`: all programs of the shaders were compiled behind the launcher's screen.
function smooth()
    for program in pairs(programs()) do
        check(compiled[program], "compiled in the middle of the game (tools/shaders lists it): " .. program)
    end
end

--- A player types a name and enters the town; the play itself waits for what it needs there.
function enter(name)
    wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)
    compiled = programs()
    tap("Your name") write(name) frames(2)
    tap("Enter the town")
end

--- To x, z on this map without walking, if the server has the option --leaps.
function leap(x, z)
    game("local x, z = ... local me = zq.me.eModel me:ForceSyncPosition2(x, me:GetMapHeight(x, 20, z), z, 0)", x, z)
    seconds(0.3)
end

local mask
--- Most of the time goes into drawing: a long play does it for its pictures only.
function draw(on)
    local now = game "return engine.Camera.main.cullingMask"
    if now ~= 0 then mask = now end
    game("engine.Camera.main.cullingMask = ...", on and mask or 0)
end
--- A picture beside the log, of a play that doesn't draw otherwise.
function shot(name)
    draw(true) frames(2)
    picture(("%s/%s.png"):format(os.getenv("RUN_DATA"), name))
    draw(false)
end

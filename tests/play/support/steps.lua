-- What many plays do: dofile "tests/play/support/steps.lua".

--- A player types a name and enters the town; the play itself waits for what it needs there.
function enter(name)
    wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)
    tap("Your name") write(name) frames(2)
    tap("Enter the town")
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

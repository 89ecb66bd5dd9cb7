-- Three hundred townsfolk who run on the square, from right before the camera to its far side.
dofile "bench/frames/shared.lua"
game [[
    zq.me.eModel:ForceSyncPosition2(0, 0, -9, 0)
    zq.camera.held, zq.me.eModel.cameraView.enabled = true, false
    local eye = engine.Camera.main.transform
    eye.position, eye.eulerAngles = { 0, 4.5, -20 }, { 12, 0, 0 }
    seen, engine.Camera.main.cullingMask = engine.Camera.main.cullingMask, 0   -- nothing is drawn until all are there
    people = {}
    for i = 0, 299 do
        local worn = 101 + i % 3
        people[i + 1] = figures.show({ modelInfo = { physique = 1, eyeball = 1, body = worn, head = worn, arm = worn, leg = worn, foot = worn } },
            { (i % 20 - 9.5) * 1.6, 0, math.floor(i / 20) * 1.8 - 11 }, i * 77 % 360)
    end
    function ready()
        for _, one in ipairs(people) do if not one.view:IsAllTaskFinished() then return false end end
        return true
    end
]]
wait("ready()", 120)
game "for _, one in ipairs(people) do figures.play(one, 'run') end engine.Camera.main.cullingMask = seen"
begin()
cost "people"

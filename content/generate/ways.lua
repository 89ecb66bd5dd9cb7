-- Makes the pictures that are seen on the way to a map, pictures/ways/NAME.jpg:
--     tools/build release all && tools/play content/generate/ways.lua release
dofile "tests/play/support/steps.lua"
local data = os.getenv("RUN_DATA")
resize(1334, 750)
enter "Anna"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)

--- Through the portal of this name, which stands at x, z.
local function go(name, map, x, z)
    draw(false)
    leap(x, z)
    seconds(0.5)
    game("local name = ... for id, actor in pairs(zq.actors) do if actor.name == name then zq.server.send('GO', { portal = actor.id }) end end", name)
    wait(("zq.maps.name == '%s' and zq.me and zq.me.eModel and not zq.panels.scenery.view"):format(map), 120)
end
--- The land alone, from so high above a place towards another one.
local function take(name, x, up, z, toX, toUp, toZ)
    game([[local x, up, z, toX, toUp, toZ = ...
        zq.send("CAMERA_FREEZE")
        ZQ.AppFacade.uiManager.uiRootCanvas.object:SetActive(false)
        ZQ.AppFacade.uiManager.ui3DRoot.object:SetActive(false)
        zq.me.eModel:SetModelVisible(false)
        local eye, me = engine.Camera.main, zq.me.eModel
        eye.transform.position = { x = x, y = me:GetMapHeight(x, 20, z) + up, z = z }
        eye.transform:LookAt { x = toX, y = me:GetMapHeight(toX, 20, toZ) + toUp, z = toZ }]], x, up, z, toX, toUp, toZ)
    draw(true)
    seconds(1)
    picture(("%s/%s.png"):format(data, name))
    game [[ZQ.AppFacade.uiManager.uiRootCanvas.object:SetActive(true)]]
end
go("The valley", "valley", 0, -22)
take("valley", 128, 5, 24, 121, 1, 60)
go("The cove", "cove", 200, 59)
take("cove", 136, 7, 116, 130, 1, 90)
go("The valley", "valley", 136, 118)
go("The cavern", "cavern", 79, 230)
take("cavern", 28, 3.4, 0.6, 28, 0.6, 9)
go("The valley", "valley", 28, 3)
go("The wide plain", "plain", 119, 17)
take("plain", 240, 5, 240, 240, 2, 280)
check(os.execute("cd content/generate && python3 ways.py ../../" .. data) == 0, "the pictures weren't written")

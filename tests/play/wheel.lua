-- A wheel turns behind its doors, which open for it and close again; a creature goes round on its loop.
wait("zq.loginAsked and zq.panels.login.view", 60)
step(0.1)
resize(480, 270)
game [[
    ZQ.AppFacade.uiManager:HideAllUI()
    local load = Framework.ResourceManager
    local function thing(name, parent, x, y, z)
        local object = engine.SceneObject.New(name)
        if parent then object:SetParent(parent, false) end
        object.transform.localPosition = { x = x, y = y, z = z }
        return object
    end
    local wheel = thing("Wheel", nil, 0, 100, 0)
    disc = thing("Disc", wheel, 0, 1.5, 0)
    for i = 0, 7 do
        local slot = load.Instantiate("models/gear/sword.glb", disc.transform, false).transform
        slot.localEulerAngles = { x = 0, y = 0, z = i * 45 }
        slot.localScale = { x = 1, y = i == 0 and 2 or 1, z = 1 }
    end
    local doors = thing("Doors", wheel, 0, 0, -1)
    for _, x in ipairs { -0.4, 1.1 } do
        local door = thing("Door", doors, x, 0, 0)
        leaf = load.Instantiate("level/town/door.prefab", thing("Agent", door, 0, 0, 0).transform, false):Find("Leaf").transform
        local clips = door:AddComponent(engine.ClipPlayer)
        for _, way in ipairs { "open", "close" } do
            clips:AddClip(load.LoadAsset("adapter/ani/door/door_" .. way .. ".anim", engine.ClipAsset).res, way .. "_door")
        end
    end
    local view = wheel:AddComponent(ZQ.FwGame.BossLotteryView)
    view.rotateRoot, view.doorRoot = disc, doors

    creature = load.Instantiate("models/gear/wing.glb").transform
    local loop = creature.object:AddComponent(ZQ.FwGame.TweenPathView)
    loop.pathNodes = { { x = -3, y = 103, z = 0 }, { x = -3, y = 103, z = 5 }, { x = 3, y = 103, z = 5 }, { x = 3, y = 103, z = 0 } }

    local eye = thing("Eye", nil, 0, 102, -7)
    eye:AddComponent(engine.Camera).depth = 50
    function state()
        local at = creature.position
        return math.abs((leaf.localEulerAngles.y + 180) % 360 - 180), disc.transform.localEulerAngles.z, at.x, at.z
    end
]]
local pictures = 0
local function look()
    pictures = pictures + 1
    picture(("%s/%d.png"):format(os.getenv("RUN_DATA"), pictures))
    return game "return state()"
end
frames(3)
local door, _, x, z = look()
check(door < 1, "the doors are open before it turns")
game "zq.send('BOSS_LOTTERY_ROTATE', 3)"
seconds(2.5)
local opened, turned, x2, z2 = look()
check(opened > 60, "the doors stay closed")
check(math.abs(x2 - x) + math.abs(z2 - z) > 0.5, "the creature stands")
seconds(4.5)
local closed, rests = look()
check(closed < 1, "the doors stay open")
check(math.abs(rests - 225) < 0.1, "it rests at " .. rests .. " degrees")   -- from slot 0 back to slot 3, which is five steps on

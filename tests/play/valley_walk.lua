-- The valley is walked by path, by tap and by stick, at 5, 15 and 60 frames a second: over the bridge, up the ramp that
-- can be climbed and not up the other one, and into corners. Who walks there stands on what is seen.
dofile "tests/play/support/steps.lua"
resize(480, 270)
enter "Rowan"
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
frames(3)
draw(false)   -- no picture is needed of the way there
game "zq.me.eModel:ForceSyncPosition2(0, 0, -22, 0)"   -- beside the portal
seconds(1)
game [[for id, actor in pairs(zq.actors) do if actor.name == "The valley" then zq.server.send("GO", { portal = actor.id }) end end]]
wait("zq.maps.name == 'valley' and zq.maps.progress == 1 and zq.me and zq.me.eModel", 60)
frames(5)
game [[
    ZQ.Utility.PrefsUtil.SetInt("lessonFight", 1)   -- else the first monster takes every tap
    me, eye = zq.me.eModel, engine.Camera.main
    function at() local p = me:GetClientPos() return p.x, p.y, p.z end
    function off(x, z) local a, _, b = at() return math.sqrt((a - x) ^ 2 + (b - z) ^ 2) end
    -- Above what is seen, which is what casts hit.
    function ground() local x, y, z = at() return y - engine.Physics.Raycast({ x = x, y = y + 1, z = z }, { x = 0, y = -1, z = 0 }, 3, 2 ^ 10).point.y end
    function look(yaw) zq.camera.eye.yaw = yaw end
    -- Two walls that meet in the north-east of a place, at a right angle or a sharper one.
    function corner(x, z, turn)
        if walls then engine.SceneObject.Destroy(walls) end
        walls = engine.SceneObject.New("Corner")
        walls.transform.position = { x = x, y = me:GetMapHeight(x, 0, z), z = z }
        for i, side in ipairs { { x = 0, z = 1.5, w = 9, yaw = 0 }, { x = 1.5, z = 0, w = 9, yaw = 90 + turn } } do
            local wall = engine.SceneObject.New("Wall")
            wall.layer = 16
            wall.transform:SetParent(walls.transform, false)
            wall.transform.localPosition = { x = side.x, y = 1, z = side.z }
            wall.transform.localEulerAngles = { x = 0, y = side.yaw, z = 0 }
            wall:AddComponent(engine.BoxCollider).size = { x = side.w, y = 6, z = 0.4 }
        end
    end
]]
draw(false)
local rate
local floating = 0
local function walk(time)
    seconds(time)
    floating = math.max(floating, math.abs(game("return ground()")))
end
local function arrive(how, x, z, time)
    for _ = 1, time * 2 do
        walk(0.5)
        if game("return not me:NaviAgentActive() and off(...) < 1", x, z) then break end
    end
    local off = game("return off(...)", x, z)
    print(("%2d frames a second, %s to %.1f, %.1f: %.3f m off"):format(rate, how, x, z, off))
    check(off < 0.05, "it didn't end there")
end
local function path(x, z, time)
    check(game("local x, z = ... return me:NaviTo({ x, me:GetMapHeight(x, 20, z), z, 0 })", x, z), "no way to " .. x .. ", " .. z)
    arrive("path", x, z, time)
end
local function push(yaw, time)
    game("look(...)", yaw)
    seconds(0.5)
    press(68, 62) move(68, 89)
    walk(time)
end

local function ramps()
    path(148, 176, 30)
    push(0, 2.5)
    release() frames(2)
    local _, climbed = game "return at()"
    shot("ramp_" .. rate)
    path(160, 177, 12)
    push(0, 2.5)
    release() frames(2)
    local _, stayed = game "return at()"
    print(("%2d frames a second, the ramps: up to %.1f m and %.1f m"):format(rate, climbed, stayed))
    check(climbed > 8.5, "it can't climb 55 degrees")
    check(stayed < 5, "it climbs 65 degrees")
end
local function corners()
    for _, turn in ipairs { 0, -35 } do
        path(150, 168, 12)
        game("corner(150, 168, ...)", turn)
        push(40, 2)
        local x, _, z = game "return at()"
        local moved = 0
        for _ = 1, 15 do
            frames(1)
            moved = math.max(moved, game("return off(...)", x, z))
        end
        release() frames(2)
        print(("%2d frames a second, in a corner: moves by %.4f m"):format(rate, moved))
        check(moved < 0.002, "it trembles")
        check(game "return off(150, 168)" > 0.3, "it didn't walk")
    end
    game "engine.SceneObject.Destroy(walls) walls = nil"
end
local function touch(x, z)
    game("look(...)", 180)
    seconds(0.7)
    local px, py = game([[
        local x, z = ...
        local p = eye:WorldToScreen { x = x, y = me:GetMapHeight(x, 0, z), z = z }
        return p.x, p.y]], x, z)
    tap(px, py)
    frames(2)
    local goal = { game "local to = me.motorView.navDest return to.x, to.z" }
    check(math.abs(goal[1] - x) + math.abs(goal[2] - z) < 0.5, "the tap chose another place")
    arrive("tap", goal[1], goal[2], 6)
end

rate = 15 step(1 / 15)
seconds(6)   -- until the camera rests
shot("gate_" .. rate)
path(124, 106, 30)
shot("bridge_" .. rate)
ramps() corners() touch(150, 162)
rate = 5 step(1 / 5)   -- long frames miss no cliff
path(106, 179.4, 30)
push(0, 3)
release() frames(2)
check(select(2, game "return at()") < 4, "it climbs a cliff")
rate = 60 step(1 / 60)
ramps() corners() touch(150, 162)
path(170.88, 195.28, 30)   -- the mesh lies above the ground there
path(124, 92, 30)   -- back over the bridge
shot("brook_" .. rate)
print(("feet off the ground: %.3f m at most"):format(floating))
check(floating < 0.1, "it floats or sinks in")

-- Who swims lies in the water, and stands up out of it.
local function lifted() return game "return zq.me.eModel.modelView.transform.localPosition.y" end
step(1 / 15)
path(190, 92, 30)
push(90, 4)
release()
check(game "return me.isSwimming", "the lake is dry")
check(lifted() < -0.5, "swims on the water, not in it")
shot "lake"
game [[
    local at, wings = me:GetClientPos(), (require "cfg.cfg_weapons").wings.modelId
    local function appears(id, name, aside, health, mount)
        return zq.spawn { id = id, kind = "PLAYER", name = name, model = 101, position = { x = at.x, y = 0, z = at.z + aside, yaw = 90 }, health = health, max_health = 100, mount = mount }
    end
    cara, dora, emil = appears(7, "Cara", 2, 100, 0), appears(8, "Dora", 4, 0, 0), appears(9, "Emil", 6, 100, wings)
    zq.me:carriedBy(wings, true)]]
seconds(2)
check(game "return cara.eModel.isSwimming", "who appears in the lake stands in it")
check(not game "return dora.eModel.isSwimming or emil.eModel.isSwimming", "who lies there or flies over it swims")
game "zq.me:carriedBy(0, true)"
seconds(2)
check(game "return me.isSwimming" and lifted() < -0.5, "lies on the water after a flight")
push(270, 5)
release()
seconds(0.5)
check(not game "return me.isSwimming" and math.abs(lifted()) < 0.01, "doesn't stand up")

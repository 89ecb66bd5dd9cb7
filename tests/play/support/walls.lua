-- Somebody is pushed about at walls: dofile "tests/play/support/walls.lua", after steps.lua.
walls = {}

--- To a map at once, before anybody has logged in: without a server, time flies. `drawn`: for pictures.
function walls.enter(map, drawn)
    game([[
        local map = ...
        if not pushed then
            pushed, sent = true, {}
            ui.close(zq.panels.login.view)
            zq.quality.set("lowest")
            zq.server.state, zq.server.id = "playing", 1
            function zq.server.send(what) sent[what] = true if what == "HEARTBEAT" then zq.server.tell("HEARTBEAT", { time = 0 }) end return true end
        end
        for _, camera in ipairs(blind or {}) do if not engine.gone(camera) then camera.enabled = true end end
        zq.server.tell("MAP", { name = map, seed = 7 })
        local starts = { town = { 0, -9 }, valley = { 128, 23 }, cove = { 136, 114 }, cavern = { 28, 8.2 }, plain = { 240, 240 } }
        zq.server.tell("SPAWN", { id = 1, kind = "PLAYER", name = "Rowan", model = 101, health = 100, max_health = 100, mount = 0,
            position = { x = starts[map][1], y = 0, z = starts[map][2], yaw = 0 } })
    ]], map)
    wait(("zq.maps.name == '%s' and zq.maps.progress == 1 and zq.me and zq.me.eModel and not zq.panels.scenery.view"):format(map), 60)
    game [[
        me, random = zq.me.eModel, 7
        function chance(from, to) random = random * 16807 % 2147483647 return from + (to - from) * random / 2147483647 end
        function at() local p = me:GetClientPos() return p.x, p.y, p.z end
        function ground(x, z) return me:GetMapHeight(x, zq.maps.name == "plain" and 20 or 0, z) end
        function put(x, z) me:ForceSyncPosition2(x, ground(x, z), z, 0) end
        function look(yaw)
            local eye = zq.camera.eye
            eye.yaw, eye.shown[2], eye.dragged = yaw, yaw, engine.Time.time
        end
        --- Whether there is room for a body.
        function room(x, y, z)
            for _, it in ipairs(engine.Physics.OverlapSphere({ x = x, y = y + 0.9, z = z }, 0.6, me:GetMoveColliderLayer() - 2 ^ 10 - 2 ^ 4)) do
                if not it.isTrigger then return false end
            end
            return true
        end
    ]]
    wait("zq.camera.eye", 20)
    game "zq.panels.controls.stick.actionNavigateChange = nil"   -- nobody touches it
    if not drawn then game [[
        blind = engine.Camera.All()   -- nor looks
        for _, camera in ipairs(blind) do camera.enabled = false end
        local wind = engine.SceneObject.FindActive "Wind"
        if wind then wind:SetActive(false) end
    ]] end
end

--- Places where one stands, with a wall or a cliff within two metres.
function walls.places(map, count)
    local list = {}
    while #list < count do
        list[#list + 1] = { game [[
            local size = ({ town = { -28, 28 }, cavern = { 2, 56 }, plain = { 110, 370 } })[zq.maps.name] or { 6, 250 }
            --- The land has cliffs, the other maps have walls.
            local function barred(x, y, z, yaw)
                local way = { x = math.sin(math.rad(yaw)), y = 0, z = math.cos(math.rad(yaw)) }
                if size[1] == 6 then return ground(x + way.x * 2, z + way.z * 2) - ground(x + way.x, z + way.z) > 2 end
                return engine.Physics.SphereCast({ x = x, y = y + 0.8, z = z }, 0.3, way, 1.7, 2 ^ 0 + 2 ^ 10 + 2 ^ 16)
            end
            while true do
                local x, z = chance(size[1], size[2]), chance(size[1], size[2])
                local y = ground(x, z)
                if y > -0.1 and barred(x, y, z, math.floor(chance(0, 8)) * 45) and room(x, y, z)
                    and (zq.maps.name == "plain" or engine.Navigation.NearestPoint({ x = x, y = y, z = z }, 0.5).hit) then return x, z end
            end
        ]] }
    end
    return list
end

local function metres(x, z, x2, z2) return math.sqrt((x - x2) ^ 2 + (z - z2) ^ 2) end

--- Pushes from where he is, as the stick does; the answer says how far he got, and how long he stood at the end.
function walls.go(yaw, time)
    game("look(...) zq.steer.push(0, 1)", yaw)
    local x, _, z = game "return at()"
    local fromX, fromZ, stood = x, z, 0
    for _ = 1, time * 10 do
        frames(3)
        local nowX, _, nowZ = game "return at()"
        stood = metres(nowX, nowZ, x, z) < 0.03 and stood + 0.1 or 0
        x, z = nowX, nowZ
        if stood > 1 then break end
    end
    game "zq.steer.push(0, 0)"
    frames(1)
    return metres(x, z, fromX, fromZ), stood
end

--- By how many degrees he would have to push aside to get on. None: all ways lead 80 degrees aside or farther; he is in a
--- corner, or pushes straight at a wall.
local function aside(x, y, z, yaw)
    for turn = 10, 70, 10 do
        for side = -1, 1, 2 do
            game("local x, y, z, yaw = ... me:ForceSyncPosition2(x, y, z, 0) look(yaw) ZQ.FrameworkFacade.inputManager:InGameNaviMove { x = 0, y = 1 }", x, y, z, yaw + turn * side)
            frames(6)
            local toX, _, toZ = game "return at()"
            game "ZQ.FrameworkFacade.inputManager:InGameNaviMove { x = 0, y = 0 }"
            local far = metres(x, z, toX, toZ)
            local ahead = (toX - x) * math.sin(math.rad(yaw)) + (toZ - z) * math.cos(math.rad(yaw))
            if far > 0.4 and ahead > far * math.cos(math.rad(78)) then return turn end
        end
    end
end

--- Puts the player there and pushes him. The answer says what is wrong: he stands though a way leads on, or can't get away.
function walls.push(x, z, yaw, time)
    game("put(...)", x, z)
    frames(1)
    local _, stood = walls.go(yaw, time)
    if stood <= 1 then return end
    local endX, y, endZ = game "return at()"
    local turn = aside(endX, y, endZ, yaw)
    if turn then return ("stands at %.2f, %.2f, %.2f, though a way leads on %d degrees aside"):format(endX, y, endZ, turn) end
    game("local x, y, z = ... me:ForceSyncPosition2(x, y, z, 0)", endX, y, endZ)
    return walls.leave(yaw)
end

--- Whether he gets away from where he is, best the way that he came. The answer says where he doesn't.
function walls.leave(yaw)
    local x, y, z = game "return at()"
    for _, turn in ipairs { 180, 135, 225, 90, 270, 45, 315, 0 } do
        game("local x, y, z = ... me:ForceSyncPosition2(x, y, z, 0)", x, y, z)
        if walls.go(yaw + turn, 0.7) > 1.5 then return end
    end
    return ("never gets away from %.2f, %.2f, %.2f"):format(x, y, z)
end

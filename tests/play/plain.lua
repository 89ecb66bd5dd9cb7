-- The wide plain: its tiles come and go round somebody who is five times as quick as a walker. There is always ground
-- below and ahead, what lies behind goes, and no frame is much longer than the others.
dofile "tests/play/support/steps.lua"
resize(480, 270)
enter "Rowan"
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
resize(64, 36)
seconds(0.5)
game [[
    function at() local p = zq.me.eModel:GetClientPos() return p.x, p.y, p.z end
    function put(x, z) zq.me.eModel:ForceSyncPosition2(x, ZQ.GlobalGenerator.mapCfgMgr:GetHeight(x, 20, z), z, 0) end
    function go(name) for id, actor in pairs(zq.actors) do
        if actor.name == name then zq.server.send("GO", { portal = actor.id }) end end end
    function tiles()
        local count = 0
        for i = 0, 7 do for k = 0, 7 do
            if engine.SceneObject.FindActive(("plain#%d_%d"):format(i, k)) then count = count + 1 end
        end end
        return count
    end
    -- Above 15 m there is none.
    function ground(x, z) return ZQ.GlobalGenerator.mapCfgMgr:GetHeight(x, 20, z) end
]]
game "put(0, -22)" seconds(1)
game "go('The valley')"
wait("zq.maps.name == 'valley' and zq.maps.progress == 1 and zq.me and zq.me.eModel", 60)
seconds(0.5)
game "put(119, 17)" seconds(1)
game "go('The wide plain')"
wait("zq.maps.name == 'plain' and zq.maps.progress == 1 and zq.me and zq.me.eModel", 60)
seconds(0.5)
local x, y, z = game "return at()"
print(("arrived at %.0f, %.2f, %.0f among %d tiles"):format(x, y, z, game "return tiles()"))
check(math.abs(y - game("return ground(...)", x, z)) < 0.1, "it doesn't stand on the ground")
check(not game("local x, z = ... return zq.me.eModel:NaviTo({ x + 5, 0, z, 0 })", x, z), "it says that it walks, without a navigation mesh")

-- Others walk there, too, as smoothly as elsewhere.
game("local x, z = ... " .. [[
    local function at(x) return { x = x, y = 0, z = z, yaw = 90 } end
    cara = zq.spawn { id = 7, kind = "PLAYER", name = "Cara", model = 101, position = at(x), health = 100, max_health = 100, mount = 0 }
    cara:moveTo(at(x + 5), 6)
    last, longest = x, 0
    engine.onFrame:Add(function()
        if engine.gone(cara.eModel) then return end
        local now = cara.eModel:GetClientPos().x
        last, longest = now, math.max(longest, now - last)
    end)
]], x, z)
seconds(2)
print(("Cara came %.2f m far, in steps of up to %.2f m"):format(game("return last - ...", x), game "return longest"))
check(math.abs(game("return last - ...", x) - 5) < 0.1 and game "return longest" < 1, "others jump")
game "zq.despawn(7)"

local out = os.getenv("RUN_DATA")
resize(480, 270) frames(3) picture(out .. "/plain.png") resize(64, 36) frames(3)

game [[   -- the server lets nobody be that quick
    local send = zq.server.send
    function zq.server.send(what, message) if what ~= "MOVE" then send(what, message) end end
]]
local way = { { 240, 400 }, { 400, 400 }, { 400, 240 }, { 240, 240 } }
--- Times are the processor's, of all threads: other programs don't disturb them.
local function round()
    local times, most, least, pace = {}, 0, 99, 25 / 30
    for _, goal in ipairs(way) do
        repeat
            local dx, dz = goal[1] - x, goal[2] - z
            local far = math.sqrt(dx * dx + dz * dz)
            local t = math.min(1, pace / far)
            x, z = x + dx * t, z + dz * t
            game("put(...)", x, z)
            local begun = os.clock()
            frames(1)
            times[#times + 1] = os.clock() - begun
            for _, ahead in ipairs { 0, 40 } do
                local px, pz = x + dx / far * ahead, z + dz / far * ahead
                if t < 1 then check(game("return ground(...)", px, pz) < 15, ("a hole at %.0f, %.0f"):format(px, pz)) end
            end
            if #times % 30 == 0 then
                local count = game "return tiles()"
                most, least = math.max(most, count), math.min(least, count)
            end
        until t == 1
    end
    table.sort(times)
    local median, longest = times[math.ceil(#times / 2)], times[#times]
    print(("%d frames: median %.1f ms, 99 of 100 below %.1f ms, longest %.1f ms (%.1f times); %d to %d tiles, %.0f objects"):format(
        #times, median * 1e3, times[math.ceil(#times * 0.99)] * 1e3, longest * 1e3, longest / median, least, most, loads(true).objects))
    return most
end
check(round() < 40, "tiles don't go")
local before = loads(true).objects
round()
check(math.abs(loads(true).objects - before) < before * 0.1, "what was loaded stays")

-- Sent far away, one is there before the ground, and is set down when it comes.
game("local x, z = ... zq.me.eModel:ForceSyncPosition2(x, 20, z, 0)", 30, 30)
seconds(2)
x, y, z = game "return at()"
check(math.abs(y - game("return ground(...)", x, z)) < 0.1, "it hangs in the air or sits in the ground")

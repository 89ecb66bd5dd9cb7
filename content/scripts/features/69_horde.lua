-- A horde at the town's gate: hundreds of slimes that are no actors, see src/crowd/messager.h. They come for the player,
-- who taps them away.
--
--     zq.horde.come(200)      zq.horde.go()

local horde = { count = 0, alive = {} }
zq.horde = horde

-- The clips hop as far as these speeds say, at 30 frames a second.
local manners = {
    modelId = 35102, speed = 30, warngDis = 60, fightDisMin = 18, fightDisMax = 24, nokSpeed = 3, forwardSpeed = 3,
    backTimeMin = 4, backTimeMax = 9, backSpeedMin = 2, backSpeedMax = 3, wmoveSpeedMin = 12, wmoveSpeedMax = 12,
    moveTimeMin = 10, moveTimeMax = 30, colliderRatio = 9, blockAngle = 60,
}

--- So many more round a point, in metres: the own player or the gate.
function horde.come(count, x, z)
    MeshAnimatorManager.Instance:Init()
    if not x then
        local at = zq.me and zq.me.eModel:GetCurrentPosition() or { 0, 0, -11 }
        x, z = at[1], at[3]
    end
    for _ = 1, count do
        horde.count = horde.count + 1
        local id, turn, away = 9000000 + horde.count, math.random() * 2 * math.pi, 6 + 8 * math.sqrt(math.random())
        local monster = { id = id, x = (x + away * math.sin(turn)) * 100, y = 5, z = (z + away * math.cos(turn)) * 100, w = math.random(0, 359) }
        for key, value in pairs(manners) do monster[key] = value end
        horde.alive[id] = true
        Messager.BroadcastLuaTable(35, monster)
    end
end

function horde.go()
    for id in pairs(horde.alive) do Messager.BroadcastLuaTable(39, { id = id }) end
    horde.alive = {}
end

--- A tap hurts; the third one kills.
local blows = {}
Messager.AddMeshAnimator(41, function(id)
    blows[id] = (blows[id] or 0) + 1
    if blows[id] < 3 then return Messager.BroadcastLuaTable(37, { id = id, skillId = blows[id] * 7 }) end
    Messager.BroadcastLuaTable(38, { id = id, skillId = math.random(0, 9) })
    engine.start(function()
        engine.wait(3)
        horde.alive[id], blows[id] = nil, nil
        Messager.BroadcastLuaTable(39, { id = id })
    end)
end)

-- The cavern below the valley: another one each time, all its rooms joined, and one can walk through the whole of it.
dofile "tests/play/support/steps.lua"
resize(480, 270)
enter "Rowan"
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
seconds(0.5)
game [[
    function at() local p = zq.me.eModel:GetClientPos() return p.x, p.y, p.z end
    function off(x, z) local a, _, b = at() return math.sqrt((a - x) ^ 2 + (b - z) ^ 2) end
    -- Beside a room's middle, which may hold a basin.
    function room(i)
        local dungeon = engine.SceneObject.FindActive("DungeonLoader"):GetComponent(ZQ.Mgr.DungeonLoader)
        local middle = dungeon:RoomPlace(i)
        return middle.x - 2.5, middle.z
    end
    -- Whether the server has put it into the last room, and what it has to know of this cavern: seed and place.
    zq.server.on("MAP", function(map) seed = map.seed end)
    function chest()
        local x, z = room(3)
        x = x + 2.5
        for _, actor in pairs(zq.actors) do
            local at = actor.name == "The warden's chest" and actor.position
            if at then return math.abs(at.x - x) < 4 and math.abs(at.z - z) < 4, ("[%d, %g, %g]"):format(seed, x, z) end
        end
    end
]]
--- To x, z and through the portal of this name there.
local function go(name, map, x, z)
    draw(false)
    step(1 / 15)
    leap(x, z)
    seconds(0.8)
    repeat   -- a server that lags behind hasn't seen the player arrive yet
        game([[local name = ... for id, actor in pairs(zq.actors) do
            if actor.name == name then zq.server.send("GO", { portal = actor.id }) end end]], name)
        seconds(2)
    until game("return zq.maps.name == ...", map)
    wait(("zq.maps.name == '%s' and zq.maps.progress == 1 and zq.me and zq.me.eModel"):format(map), 20)
    draw(false)
    seconds(1)
end
go("The valley", "valley", 0, -22)
local seen = {}
for visit = 1, 2 do
    go("The cavern", "cavern", 79, 230)
    local plan = {}
    for i = 0, 3 do plan[#plan + 1] = ("%.0f, %.0f"):format(game("return room(...)", i)) end
    plan = table.concat(plan, "; ")
    local there, entry = game "return chest()"
    check(there, "the chest isn't in the last room: world.json needs " .. entry)
    print("rooms at " .. plan)
    check(not seen[plan], "the same rooms again")
    seen[plan] = true
    shot("hall" .. visit)
    for i = 1, visit == 1 and 4 or 0 do   -- the last way leads back
        local x, z = game("return room(...)", i % 4)
        check(game("local x, z = ... return zq.me.eModel:NaviTo({ x, 0, z, 0 })", x, z), "no way to room " .. i % 4)
        for half = 1, 120 do
            seconds(0.5)
            if visit == 1 and i == 1 and half == 5 then shot "way" end
            if game("return off(...)", x, z) < 0.3 then break end
        end
        seconds(0.5)
        local _, y = game "return at()"
        print(("room %d: %.2f m off, %.2f m high"):format(i % 4, game("return off(...)", x, z), y))
        check(game("return off(...)", x, z) < 0.3, "didn't arrive")
        check(math.abs(y) < 0.1, "not on the floor")
        if visit == 1 then shot("room" .. i % 4) end
    end
    if visit < 2 then go("The valley", "valley", 28, 3) end
end
smooth()

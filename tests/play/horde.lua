-- A horde comes to the town and is hit, killed, removed and made anew at random, with numbers that are gone, tables without
-- fields and the map left in the middle. In the end nothing is left but the model that waits for the next one.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
game "zq.maps.enter('town')"
wait("zq.maps.progress == 1", 120)
game "for _, name in ipairs { 'People', 'Town' } do engine.SceneObject.FindActive(name):SetActive(false) end"
resize(400, 300)
game "zq.horde.come(30, 0, -6)"
seconds(1.5)
picture(os.getenv("RUN_DATA") .. "/horde.png")
game "engine.Camera.main.enabled = false"   -- drawing takes most of the time
game [[
    made, gone = 0, 0
    Messager.AddLuaMowData(36, function(monster) made = made + 1 end)
    Messager.AddMeshAnimator(40, function(id) gone = gone + 1 end)
    function stir(count)
        for _ = 1, count do
            local id, what = math.random(1, 40), math.random(1, 10)
            if what <= 3 then Messager.BroadcastLuaTable(35, { id = id, modelId = 35102, x = math.random(-900, 900), z = math.random(-900, 900),
                speed = 24, backSpeedMin = 5, backSpeedMax = 1, fightDisMin = 40, fightDisMax = 10 })
            elseif what <= 5 then Messager.BroadcastLuaTable(37, { id = id, skillId = math.random(-20, 20) })
            elseif what <= 6 then Messager.BroadcastLuaTable(38, { id = id })
            elseif what <= 9 then Messager.BroadcastLuaTable(39, { id = id })
            else Messager.BroadcastLuaTable(37 + math.random(0, 2), {}) end
        end
    end
]]
for _ = 1, 30 do
    game "stir(100)"
    frames(1)
end
check(game("return made") > 500, "only " .. game("return made") .. " came")
game "Messager.BroadcastLuaTable(9527, {})"
frames(2)
check(game("return gone - made") == 30, "some are left behind")
local left = game [[
    local names = {}
    for _, child in ipairs(engine.SceneObject.FindActive("mowingma").children) do names[#names + 1] = child.name .. #child.children end
    return table.concat(names, " ")
]]
check(left == "temp_351022 entity0", "left: " .. left)
check(#log("exception") == 0, "a script failed")

-- Another player as the server tells of her, five times a second: she runs without a halt, gets to where she is though no
-- path leads there, stands where she is put, and sits well on her mount even if her last step is told when she gets on. What she
-- takes is gone, though it hasn't been seen to fall yet, and she doesn't stand before the own mirror.
dofile "tests/play/support/steps.lua"
resize(320, 180)
enter "Rowan"
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
frames(3)
draw(false)
game [[
    function at(x, z, yaw) return { x = x, y = 0, z = z, yaw = yaw or 0 } end
    cara = zq.spawn { id = 7, kind = "PLAYER", name = "Cara", model = 101, position = at(0, 0), health = 100, max_health = 100, mount = 0 }
    function off(x, z) local p = cara.eModel:GetClientPos() return math.sqrt((p.x - x) ^ 2 + (p.z - z) ^ 2) end
    function seat(entity) local p = entity:GetBonePos("HP_mount_sit") return p[1], p[2], p[3] end
]]
wait("cara.eModel.animator", 10)

--- To the right, and round a corner; answers how often she halted.
local function run(x, z)
    game("cara:moveTo(at(...), 0)", x, z)
    frames(2)
    local longest, halts = 0, 0
    for told = 1, 10 do
        local right = told <= 6
        if right then x = x + 1.2 else z = z - 1.2 end
        game("cara:moveTo(at(...), 6)", x, z, right and 90 or 180)
        for _ = 1, 6 do
            local fromX, fromZ = game "local p = cara.eModel:GetClientPos() return p.x, p.z"
            frames(1)
            local step = game("return off(...)", fromX, fromZ)
            longest = math.max(longest, step)
            if told > 2 and step < 0.05 then halts = halts + 1 end
        end
    end
    seconds(0.5)
    local off = game("return off(...)", x, z)
    print(("She ran in steps of up to %.2f m, halted %d times, and ended %.2f m off"):format(longest, halts, off))
    check(longest < 0.5, "she jumps")
    check(off < 0.1, "she isn't where she should be")
    check(not game "return cara.eModel:getIsRunning()", "she runs on the spot")
    return halts
end
check(run(-3, -9.5) == 0, "she halts")
run(-4, -13)   -- from a market table, from which no path leads down

-- She jumps on her way, over the mesh and where no path leads, and comes down where she runs.
for _, waits in ipairs { 2, 0 } do
    game "cara:moveTo(at(-4, -9.5), 0) cara:moveTo(at(-3, -9.5), 4)"
    frames(waits)
    local highest = 0
    for told = 1, 8 do
        game("cara:moveTo(at(...), 4)", -3 + told * 0.8, -9.5)
        if told == 3 then game "cara.eModel:PlayJump(4, 10)" end
        for _ = 1, 6 do
            frames(1)
            highest = math.max(highest, game "return cara.eModel:GetClientPos().y")
        end
    end
    seconds(0.5)
    print(("She jumped %.2f m high"):format(highest))
    check(highest > 0.6, "she stays on the ground")
    local x, y = game "local p = cara.eModel:GetClientPos() return p.x, p.y"
    check(math.abs(x - 3.4) < 0.1 and math.abs(y) < 0.1, ("she landed at %.2f, %.2f"):format(x, y))
end

-- Her flames and her badge come, go and hide with her.
game [[
    clothes = { modelInfo = { physique = 1, eyeball = 1, body = 101, head = 101, arm = 101, leg = 101, foot = 101, hasGuild = true,
        effectEquipNow = { body = "ModEff_fire", arm = "ModEff_fire" } } }
    function lit()
        local count = 0
        local function look(object)
            if object.active and (object.name:find "^ModEff_" or object.name == "unionObj") then count = count + 1 end
            for _, child in ipairs(object.children) do look(child) end
        end
        look(cara.eModel.object)
        return count
    end
    function wear(description)
        cara.eModel:ChangeModel(description)
    end
    wear(clothes)
]]
local function worn(count, text)
    wait("cara.eModel.modelView:IsAllTaskFinished()", 10)
    frames(2)
    local now = game "return lit()"
    check(now == count, text .. ": " .. now)
end
worn(4, "she came without flames or badge")
game "cara.eModel:SetModelVisible(false) cara.eModel:ShowUnionIdentification()"
worn(0, "they stay in the air")
game "wear { hideModel = true }"
worn(0, "what is hidden burns")
game "wear(clothes)"
worn(0, "they came before her")
game "cara.eModel:SetModelVisible(true)"
worn(4, "they are lost")
game "wear { modelId = 30001 }"
worn(0, "a wolf burns")
game "wear(clothes)"
worn(4, "they are lost with the wolf")

game "cara:moveTo(at(0, -13), 6)"
seconds(0.2)
game "cara:moveTo(at(3, -13), 0)"
seconds(1)
check(game "return off(3, -13)" < 0.1, "she went on from where she was put")

game "cara:carriedBy(20001, true)"
wait("cara.mount.eModel and cara.mount.eModel.animator", 10)
frames(3)
game "cara:moveTo(at(4, -13), 5)"
seconds(2.5)
local x, y, z = game "return seat(cara.eModel)"
local mountX, mountY, mountZ = game "return seat(cara.mount.eModel)"
print(("She sits %.2f m over the saddle"):format(y - mountY))
check(math.abs(x - mountX) + math.abs(y - mountY) + math.abs(z - mountZ) < 0.1, "she hangs beside her mount")
check(game "return off(4, -13)" < 0.1, "her last step was forgotten")
shot "rider"

game [[
    slime = zq.spawn { id = 8, kind = "MONSTER", name = "Slime", model = 30003, position = at(3, -12), health = 9, max_health = 9, mount = 0 }
    zq.server.tell("HIT", { attacker = 7, target = 8, damage = 9, health = 0, skill = 1 })
    zq.server.tell("SPAWN", { id = 9, kind = "ITEM", name = "Silver coin", model = 3, position = at(3, -12), from = 8 })
    zq.server.tell("SPAWN", { id = 10, kind = "ITEM", name = "Honey cake", model = 1, position = at(2, -12), from = 8 })
    zq.server.tell("DESPAWN", { id = 9, taker = 7 })
    zq.server.tell("SPAWN", { id = 11, kind = "PLAYER", name = "Odo", model = 10002, position = at(1, -12), from = 8 })
    zq.server.tell("SAY", { id = 11, name = "Odo", text = "Hm." })
    ui.open "chat"
]]
wait("zq.panels.chat.view", 10)
check(not game "return zq.panels.chat.text.text:find 'Odo'", "players read what the people say who don't stand there yet")
game "ui.close(zq.panels.chat.view)"
wait("zq.actors[10]", 5)
check(not game "return zq.actors[9]", "a coin lies there that she has taken")

-- They talk beside each other: neither covers what the other says.
game [[
    for id, actor in pairs(zq.actors) do if actor.isNpc then zq.despawn(id) end end   -- they talk, too
    zq.me.eModel:ForceSyncPosition2(3, 0, -13, 0)
]]
seconds(4)   -- until their last words are gone
game [[
    zq.server.tell("SAY", { id = 7, name = "Cara", text = "Good morning!" })
    zq.server.tell("SAY", { id = zq.me.id, name = "Rowan", text = "Hello Cara!" })
]]
seconds(0.5)
local one, other = game [[
    local places = {}
    for _, logo in ipairs(engine.SceneObject.FindActive("UI3DCanvas").children) do
        if logo.name == "remark" then places[#places + 1] = engine.Camera.main:WorldToScreen(logo:Find("Scaler/Box").transform.position).x / engine.Screen.width * 1334 end
    end
    return unpack(places) ]]
shot "talk"
print(one, other)
check(math.abs(one - other) > 299, "one covers what the other says")

-- Who chooses his "Own" hair after another gets the colour that it was made with.
for head = 1, 3 do
    check(game([[
        local head = ...
        local made = Framework.ResourceManager.LoadAsset(("character/1/%d/materials/1_%d_hair_0.mat"):format(100 + head, 100 + head)).res:GetColor "_Color"
        local own = zq.panels.wardrobe.description({ head = head, hair = 1 }).modelInfo.hairColor.hairColor
        return math.abs(made.r - own[1]) + math.abs(made.g - own[2]) + math.abs(made.b - own[3]) < 0.02 ]], head), "the hair of head " .. head .. " isn't its own")
end

-- Who is held on his way doesn't run on the spot for ever.
game "zq.me.eModel:SetMoveSpeed(0) zq.me:goTo { x = 0, y = 0, z = -16 }"
seconds(0.5)
check(game "return zq.me.eModel:getIsRunning()", "he doesn't set out")
seconds(1.5)
check(not game "return zq.me:goes() or zq.me.eModel:getIsRunning()", "he runs on the spot")
game "zq.me.eModel:SetMoveSpeed(6)"

game "cara:carriedBy(101, true)"
seconds(0.5)
check(game "return cara.mount.modelId == 20001", "she rides on somebody")

game [[
    function seen(entity) return entity.modelView.object:GetComponentBelow(engine.SkinnedMeshRenderer) ~= nil end
    ui.open "wardrobe"
]]
wait("zq.panels.wardrobe.view", 10)
frames(2)
check(not game "return seen(cara.eModel) or seen(cara.mount.eModel)", "she stands before the mirror")
game "ui.close(zq.panels.wardrobe.view)"
frames(2)
check(game "return seen(cara.eModel) and seen(cara.mount.eModel)", "she is gone")
for _, line in ipairs(log "exception") do check(false, line.text) end

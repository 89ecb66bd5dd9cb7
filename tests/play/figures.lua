-- Figures come, are hurt, burn away and go, a hundred times: each is like new, and nothing of them stays behind. Clothes
-- change while the old ones are still on their way.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
game "zq.maps.enter('town')"
wait("zq.maps.progress == 1", 120)
game [[
    for _, name in ipairs { "People", "Town" } do engine.SceneObject.FindActive(name):SetActive(false) end
    local camera = engine.Camera.main
    camera.transform.position, camera.transform.eulerAngles, camera.fieldOfView = { 0, 1.1, -15 }, { 2, 0, 0 }, 40
]]
resize(400, 300)
local function ready() wait("figure.view:IsAllTaskFinished()", 20) frames(2) end
local function look()
    local points = {}
    for x = 100, 300, 10 do
        for y = 40, 260, 10 do points[#points + 1] = { pixel(x, y) } end
    end
    return points
end
local function differing(a, b)
    local count = 0
    for i, point in ipairs(a) do
        for c = 1, 3 do
            if math.abs(point[c] - b[i][c]) > 3 then count = count + 1 break end
        end
    end
    return count
end
--- Stands still at one moment of its clip.
local function hold()
    game "local animator = figures.animator(figure) animator:Play('idle', 0, 0.3) animator:Update(0) animator.speed = 0"
    frames(2)
end
local function come() game "figure = figures.show({ modelId = 30001, hasShadow = true }, { 0, 0, -11.5 }, 140)" ready() hold() end
local function go() game "figures.remove(figure)" frames(2) end
--- What nothing uses any more stays loaded for some seconds, the login's pictures as well as the wolf's.
local function settle() seconds(12) end

frames(2)
local empty = look()
come()
local fresh, held = look(), nil
check(differing(fresh, empty) > 20, "the wolf can't be seen")
picture(os.getenv("RUN_DATA") .. "/wolf.png")
for i = 1, 100 do
    game "zq.send('HIGHLIGHT_MODEL', { id = 0, duration = 0.2 }) figure.view:ChangeModelColor(1, 0.3, 0.3, 1)"
    frames(1)
    game "figure.view:ShowMonsterDeadEffect()"
    frames(3)
    if i == 1 then
        seconds(0.4)
        check(differing(look(), fresh) > 5, "it doesn't burn")
        picture(os.getenv("RUN_DATA") .. "/burns.png")
    end
    go()
    if i == 1 then settle() held = loads(true) end
    come()
    game "figures.animator(figure).speed = 0"
end
check(differing(look(), fresh) == 0, "the last wolf looks different from the first one")
go()
settle()
local now = loads(true)
check(now.objects <= held.objects, ("%d objects live, %d after the first one"):format(now.objects, held.objects))
check(differing(look(), empty) == 0, "something stays in the picture")

-- Dressed anew in each frame, in the end it wears what was asked for last.
game [[
    figure = figures.show({ modelInfo = { physique = 1, eyeball = 1, body = 101, head = 101, arm = 101, leg = 101, foot = 101 } },
        { 0, 0, -11.5 }, 180)
]]
for i = 1, 12 do
    game("local a, b = ... figure.view:ChangeModel({ modelInfo = { physique = 1, eyeball = 1, body = a, head = b, arm = a, leg = b, foot = a } })",
        101 + i % 3, 101 + (i + 1) % 3)
    frames(1)
end
ready()
local worn = game [[
    local names = {}
    for _, child in ipairs(figure.root.children) do names[#names + 1] = child.name end
    table.sort(names)
    return table.concat(names, " ")
]]
check(worn == "1_101_foot 1_101_hand 1_101_trunk 1_102_head 1_102_leg 1_shadow 1_skeleton", "it wears " .. worn)
check(#log("exception") == 0, "an exception")

-- A sword that was put away while its figure was hidden shows again with it.
game [[
    figure.view:ChangeEquipsModel { isEquip = true, needEquipModel = true, unpack(require("cfg.cfg_weapons").sword) }
]]
ready()
local function drawn()
    return game "local part = figure.view:GetEquipWeaponObj(0):GetComponentBelow(engine.Renderer, true) return part.enabled and part.object.active"
end
check(drawn(), "no sword")
game "figure.view:SetModelVisible(false) figure.view:SetEquipVisible(0, false)"
check(not drawn(), "the sword of who is hidden")
game "figure.view:SetModelVisible(true) figure.view:SetEquipVisible(0, true)"
check(drawn(), "the sword stays hidden")

-- What isn't there is told once, with the figure's name, and the figure goes on without it.
local function warned(text)
    local count = 0
    for _, line in ipairs(log("warning")) do if line.text:find(text, 1, true) then count = count + 1 end end
    return count
end
game [[
    figure.view:ChangeModel({ modelInfo = { physique = 1, eyeball = 1, body = 999, head = 101, arm = 101, leg = 101, foot = 101 } })
    for _ = 1, 3 do
        figures.animator(figure):SetTrigger("skil1")
        figures.animator(figure):Play("idel")
    end
]]
ready()
check(warned('1_999_trunk.prefab" can\'t be had') == 1, "a missing part")
check(warned('no parameter "skil1" (did you mean "skill1"?)') == 1, "a missing parameter")
check(warned('no state "idel" (did you mean "idle"?)') == 1, "a missing state")
check(warned("bones for the") == 0, "parts without bones")
check(#log("exception") == 0, "an exception")

-- Who dissolved and came back is slowed, and flashes, in its own look.
game [[
    local function monster(id, model, x)
        return zq.spawn { id = id, kind = "MONSTER", name = "Beast", model = model, position = { x = x, y = 0, z = -11.5, yaw = 140 }, health = 1, max_health = 1 }.eModel
    end
    wolf, slime = monster(7, 30001, 0), monster(8, 30003, 1)
    function worn(beast)
        for _, body in ipairs(beast.modelView.object:GetComponentsBelow(engine.Renderer)) do
            if body.sharedMaterial then return body.sharedMaterial end
        end
    end
]]
wait("worn(wolf) and worn(slime)", 20) frames(2)
game "wolf:PlayDissolveInvisible() slime:PlayDissolveInvisible()" seconds(1.2)
game "wolf:RevertDissolveInvisible() slime:RevertDissolveInvisible()" seconds(1.2)
game "for id = 7, 8 do zq.send('SLOWDOWN_MODEL', { id = id, duration = 0.2 }) end"
check(game "return worn(wolf).name == 'SpecialStateMat' and worn(wolf) ~= worn(slime)", "the slime is slowed as a wolf")
seconds(0.4)
game "zq.send('HIGHLIGHT_MODEL', { id = 7, duration = 0.1 })"
local shader = game "return worn(wolf).shader"
check(shader == "SRP/Charactor/PBR", "it flashes as " .. shader)
game "zq.despawn(7) zq.despawn(8)"

-- The next dropped item gets the object of the last one, but nobody who listened to that.
game [[
    heard = ""
    function drop(id)
        local drops = ZQ.AppFacade.dropItemManager
        local item = drops:CreateDropItem { gbId = id }
        assert(item:GetComponent(ZQ.FwGame.DropItemView).model, "an item without a model of its own can't be seen")
        drops:PickUpDropItem(item)
        return item
    end
    first = drop "1"
    first:GetComponent(ZQ.FwGame.DropItemView).OnAcquire:Add(function(item) heard = heard .. item.gbId end)
]]
seconds(0.5)
check(game "return drop '2' == first", "the pool keeps the object")
seconds(0.5)
check(game "return heard" == "1", "heard of " .. game "return heard")

-- So does one whose predecessor the scripts gave back themselves. All that falls lands.
game [[
    landed, count = {}, 0
    local drops = ZQ.AppFacade.dropItemManager
    drops.OnItemPickAvailable:Add(function(id) if not landed[id] then landed[id], count = true, count + 1 end end)
    local function fall(id)
        return drops:CreateDropItem { gbId = tostring(id), showType = 2, isFixedEnd = true,
            endPosition = { x = id % 5 * 0.7 - 1.4, y = 0.5, z = math.floor(id / 5) % 5 * 0.7 - 12 } }
    end
    local given = fall(99)
    given:GetComponent(ZQ.FwGame.DropItemView).OnStayGround:Add(function(item) heard = heard .. " " .. item.gbId end)
    Framework.ResourceManager.Recycle(given)
    for id = 100, 124 do
        local item = fall(id)
        if id == 100 then assert(item == given, "the pool keeps the object") end
    end
]]
seconds(3)
check(game "return count" == 25, game "return count" .. " of 25 items landed")
check(game "return heard" == "1", "heard of " .. game "return heard")
check(#log("exception") == 0, "an exception")

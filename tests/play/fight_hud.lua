-- A fight under two thumbs: the first lesson, skills that are tapped, held, aimed and called off, a quick follow-up caught and
-- missed, items, targets; somebody who has fallen is helped up, and the own player falls and wakes.
dofile "tests/play/support/steps.lua"
step(0.1)
resize(480, 270)
enter "Ann"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)

local out, hud = os.getenv("RUN_DATA"), "UICanvas/Hud/fight/"
game [[
    hits, sent = {}, {}
    zq.server.on("HIT", function(hit) if hit.attacker == zq.me.id then hits[hit.skill] = (hits[hit.skill] or 0) + 1 end end)
    function slot(i) return zq.panels.fight.buttons[i].slot end
    function struck(skill) return hits[skill] or 0 end
]]

-- Wherever the first tap lands, it is the attack.
wait("zq.panels.lesson.view", 20)
seconds(0.3)
picture(out .. "/lesson.png")
game "chosen, zq.targets.chosen = zq.targets.chosen, function() end"   -- the monster is gone, and comes back
wait("not zq.panels.lesson.view", 2)
game "zq.targets.chosen = chosen"
wait("zq.panels.lesson.view", 10)
seconds(0.3)
tap(180, 126)
wait("not zq.panels.lesson.view and zq.me.target", 5)
wait("slot(5).inCd", 10)

-- A tap right after a plain blow, which the server would take for the same one, and the time until the next.
game "last = zq.nextBlow"
wait("zq.nextBlow > last", 5)
tap(hud .. "Slot2")
wait("struck(3) == 1 and slot(2).inCd", 5)
game "zq.me.target = nil"
tap(hud .. "Slot2")
seconds(0.8)
check(game "return struck(3)" == 1, "a skill was used while it cooled down")

-- The follow-up, caught.
tap(hud .. "Slot1")
wait("slot(1).inQte", 5)
seconds(0.6)
picture(out .. "/follow_up.png")
tap(hud .. "Slot1")
wait("struck(8) == 1", 5)
check(not game "return slot(1).inQte", "the window is still open")
wait("slot(1).inCd", 2)

-- Aimed, and called off by leaving the button; then aimed and used.
local x, y = place(hud .. "Slot3")
press(x, y)
seconds(0.5)
check(game "return zq.panels.fight.area ~= nil", "nobody sees where it will strike")
picture(out .. "/aimed.png")
move(x - 72, y + 54) seconds(0.3)
picture(out .. "/called_off.png")
release() seconds(0.8)
check(game "return struck(11)" == 0, "it was used though the thumb had left")
check(game "return zq.panels.fight.area == nil", "the area is still there")
press(x, y) seconds(0.4) move(x + 4, y + 3) frames(2) release()
wait("struck(11) == 1", 5)

-- Charged while one stands; a step breaks it off.
seconds(0.6)
tap(hud .. "Slot4")
seconds(0.4)
check(game "return zq.panels.fight.charging", "nothing is being charged")
press(68, 61, 1) for i = 1, 8 do move(68 - i * 3, 61, 1) frames(1) end release(1)
wait("not zq.panels.fight.charging", 2)
seconds(0.5)
check(game "return struck(5)" == 0, "it went on while the player walked")
tap(hud .. "Slot4")
wait("struck(5) == 1", 5)

-- The left thumb walks, the right one looks, and a third finger presses a skill meanwhile.
wait("not slot(2).inCd", 8)
local from, turned = game "local p = zq.me.eModel:GetClientPos() return p.x + p.z", game "return zq.me.eModel.cameraView.transform.eulerAngles.y"
press(68, 61, 0) press(240, 200, 1)
for i = 1, 5 do move(68, 61 - i * 3, 0) move(240 + i * 8, 200, 1) frames(1) end
local skillX, skillY = place(hud .. "Slot2")
press(skillX, skillY, 2) frames(1) release(2)
local looked = game "return zq.me.eModel.cameraView.transform.eulerAngles.y"   -- before the camera comes back behind the player
release(0) release(1)
wait("struck(3) == 2", 5)
check(math.abs(game "local p = zq.me.eModel:GetClientPos() return p.x + p.z" - from) > 0.2, "the left thumb didn't walk")
check(math.abs(looked - turned) > 2, "the right thumb didn't look")

-- The follow-up, missed: the rest of the cool-down is shown again.
wait("not slot(1).inCd", 8)
tap(hud .. "Slot1")
wait("slot(1).inQte", 5)
wait("not slot(1).inQte", 5)
wait("slot(1).inCd", 1)
check(game "return struck(8)" == 1, "nobody caught it")

-- What one eats works for a while, and keeps the other item waiting.
check(game "return zq.me.health < zq.me.maxHealth", "the golem sleeps")
tap(hud .. "Item1")
wait("zq.me.buffs and #zq.me.buffs > 0", 5)
check(game [[return ui.part(zq.panels.fight.view, "Item2", Orvane.Panel.ItemSlot).showCD]], "the other item is ready")
seconds(0.3)
picture(out .. "/eaten.png")

-- A tap on the switch takes the next one, holding it locks.
game "zq.me.eModel:ForceSyncPosition2(1, 0, -11, 0)"   -- both are in sight from here
local before = game "return zq.targets.chosen().id"
for _ = 1, 5 do   -- a blow that lands meanwhile takes the choice back to who struck
    tap(hud .. "Switch") seconds(0.2)
    if game "return zq.targets.chosen().id" ~= before then break end
end
check(game "return zq.targets.chosen().id" ~= before, "still the same target")
x, y = place(hud .. "Switch")
press(x, y) seconds(0.8) release()
check(game "return zq.targets.locked", "not locked")

-- Tobin has fallen; a tap on his mark brings him to his feet, though he lies behind the skills.
game "for _, actor in pairs(zq.actors) do if actor.name == 'Tobin' then tobin = actor end end zq.me.eModel:ForceSyncPosition2(-5.7, 0, -9.8, 0)"
wait("tobin.fallen", 5)
seconds(0.5)
picture(out .. "/fallen.png")
local mark = hud .. "Fallen/" .. game "return tostring(tobin.id)" .. "/Button"
check(game("return engine.SceneObject.FindActive(...).rectangle.anchoredPosition.x", mark) < -10, "he lies elsewhere")
tap(mark)
wait("not tobin.fallen", 15)

-- The brute needs one bite, wherever it has gone meanwhile.
for _ = 1, 5 do
    game [[
        for _, actor in pairs(zq.actors) do
            if actor.name == "Brute" and actor.eModel then
                local at = actor.eModel:GetClientPos()
                zq.me.eModel:ForceSyncPosition2(at.x - 1.5, 0, at.z, 90)
                brute = actor.id
            end
        end
    ]]
    seconds(0.5)   -- the server knows where the player is
    game "zq.server.send('ATTACK', { target = brute, skill = 1 })"
    for _ = 1, 10 do
        if game "return zq.me.fallen" then break end
        seconds(0.5)
    end
    if game "return zq.me.fallen" then break end
end
check(game "return zq.me.fallen", "the brute doesn't bite")
wait("tobin.fallen", 5)
frames(2)
check(not game("return engine.SceneObject.FindActive(...)", mark), "who lies there himself is asked to help")
seconds(2.5)
picture(out .. "/down.png")
tap "Wake at the gate"
wait("not zq.me.fallen and zq.me.health == zq.me.maxHealth", 5)
seconds(1)
local x, _, z = game "local p = zq.me.eModel:GetClientPos() return p.x, p.y, p.z"
check(math.abs(x) < 1 and math.abs(z + 9) < 1, "it woke somewhere else")

-- Numbers that nobody expects, and a slot that goes away under the thumb.
game [[
    for _, kind in ipairs { "heavy", "no such style" } do
        for _, amount in ipairs { 2 ^ 60, -5, 0 / 0, "" } do
            zq.numbers.show(zq.me, amount, kind)
            zq.numbers.show(tobin, amount, kind)
        end
    end
]]
frames(2)
local shown = " " .. table.concat(texts(), " ") .. " "
for _, text in ipairs { "1152921504606846976!", "-5!", "-5" } do
    check(shown:find(" " .. text .. " ", 1, true), "nowhere stands " .. text)
end
picture(out .. "/numbers.png")
x, y = place(hud .. "Slot3")
press(x, y) seconds(0.4)
game "ui.close(zq.panels.fight.view)"
seconds(0.3)
release() seconds(1.5)
check(game "return Orvane.Panel.SkillSlot.prevPressSlotId" == 0, "nobody lets go of the slot")
for _, line in ipairs(log("exception")) do check(false, line.text) end

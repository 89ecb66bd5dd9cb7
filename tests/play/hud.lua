-- The buttons in the world can be pressed though stick and view came after them, labels stay on their buttons, and at the
-- gate nothing of all that is left.
resize(480, 270)
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
tap "Settings"
wait "zq.panels.settings.view"
seconds(0.5)
key "escape"
seconds(0.5)
local off = game [[
    local button = ui.part(zq.panels.login.view, "Settings")
    local a, b = button.transform.position, button:Find("Label").transform.position
    return math.sqrt((a.x - b.x) ^ 2 + (a.y - b.y) ^ 2) / button.transform.worldScale.x
]]
check(off < 10, "the label left its button: " .. off)

tap("Your name") write("Hilda") frames(2)
tap "Enter the town"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1 and zq.panels.menu.view and zq.panels.controls.view", 120)
wait("not zq.panels.scenery.view", 10)
game "ui.close(zq.panels.controls.view)"
wait "not zq.panels.controls.view"
game "ui.open('controls', ui.BESIDE, 'Hud')"
wait "zq.panels.controls.view"
frames(2)

-- Between the buttons is ground, and where a thumb may call the stick. Who of the town's people stands there would be spoken to.
game "for id, actor in pairs(zq.actors) do if actor.isNpc then zq.despawn(id) end end"
game "meant = 0 ZQ.AppFacade.inputManager.eventInGameNaviClick:Add(function() meant = meant + 1 end)"
for i, at in ipairs { { 323, 104 }, { 130, 20 } } do
    tap(unpack(at))
    frames(3)
    check(game "return meant" == i, ("a tap at %d, %d is swallowed"):format(unpack(at)))
    game "zq.me:stand()"
end

-- Keys lead as far when frames are few. What is typed after a tap on "Chat" is for the chat, and nothing of it is left when
-- the chat is closed.
local function at() return game "local p = zq.me.eModel:GetClientPos() return p.x, p.z" end
local function way(f)
    local x, z = at()
    f()
    local toX, toZ = at()
    return math.sqrt((toX - x) ^ 2 + (toZ - z) ^ 2)
end
local function type(text) for letter in text:gmatch "." do feedKey(letter, true) feedText(letter) feedKey(letter, false) end end
local function hold(name)
    feedKey(name, true) seconds(1.2)
    feedKey(name, false) frames(2)
end
local many = way(function() hold "s" end)
step(0.2)
local few = way(function() hold "w" end)
check(many > 5 and math.abs(many - few) < 0.7, ("%.1f m with many frames, %.1f m with few"):format(many, few))
local moved = way(function()
    tap "Chat"
    type "wade" frames(1) type "d1"
    wait("zq.panels.chat.view", 10)
    frames(2)
    type "awwwww"
    feedKey("escape", true) feedKey("escape", false)
    frames(1)
    check(game "return zq.panels.chat.field.text" == "waded1awwwww", game "return zq.panels.chat.field.text")
    key "escape"
    frames(8)
    check(not game "return zq.panels.chat.view", "the chat is still open")
end)
check(moved < 0.01, "who wrote walks")

-- Taps keep up, too: six a second, five frames a second.
game [[
    local bag = ui.part(zq.panels.menu.view, "Row/Bag", UIButton)
    opens, taps, bag.actionClick = bag.actionClick, 0, function() taps = taps + 1 end
]]
local bagX, bagY = place "Bag"
for i = 1, 24 do
    press(bagX, bagY) release()
    if i % 6 > 0 then frames(1) end
end
frames(2)
check(game "return taps" == 24, "taps that were told within half a second: " .. game "return taps")
game "ui.part(zq.panels.menu.view, 'Row/Bag', UIButton).actionClick = opens"
step(1 / 30)

-- Who talks goes on talking, and one escape closes an empty field's panel.
tap "Chat"
wait("zq.panels.chat.view", 10)
seconds(0.5)
type "hello" key "return" type "two"
frames(1)
check(game "return zq.panels.chat.field.text" == "two", "the field has lost the keyboard")
tap "UICanvas/Main/chat/Window/Face" frames(3)
tap "UICanvas/Main/chat/Window/Faces/face"
type "!" frames(1)
check(game "return zq.panels.chat.field.text" == "two(smile)!", game "return zq.panels.chat.field.text")
game "zq.panels.chat.field.text = ''"

-- Of emojis, which the field doesn't take, it keeps invisible joiners: nothing is said. And others are heard without bad words.
write "👨‍👩‍👧❤️" key "return"
game "zq.server.tell('SAY', { id = 1, name = 'Otto', text = 'I wish it, IDIOT. <#smile>' })"
seconds(1)
local lines = game "return zq.panels.chat.text.text"
check(select(2, lines:gsub(">Hilda<", "")) == 1, "somebody has said nothing: " .. lines)
check(lines:find("I wish it, *****. <#smile>", 1, true), "she reads: " .. lines)
key "escape"
frames(3)
check(not game "return zq.panels.chat.view", "escape doesn't close the chat")
check(table.concat(texts(), "\n"):find "hello", "nobody sees what was said")

-- What she says herself is no news.
game "zq.server.send('SAY', { text = 'hm' })"
seconds(1)
check(not game "return ui.part(zq.panels.menu.view, 'Row/Chat/News').activeSelf", "the own words are news")

-- Who taps herself fights nobody, and may dress. The second of two quick taps on a window's cross isn't for the button below it.
tap(game [[
    local at = zq.me.eModel:GetClientPos()
    local on = engine.Camera.main:WorldToScreen { x = at.x, y = at.y + 0.9, z = at.z }
    return on.x, on.y ]])
frames(3)
check(not game "return zq.me:goes()", "she isn't where she was tapped")
tap "Wardrobe"
wait("zq.panels.wardrobe.view", 10)
seconds(0.5)
tap "UICanvas/Main/wardrobe/Window/Rows/row/Next"
game "ui.part(ui.part(zq.panels.wardrobe.view, 'Window/Rows').children[7], 'Back', UIButton).actionClick()"
frames(2)
check(table.concat(texts(), "\n"):find "Of fire: locked", "it isn't said what an errand gives")
local x, y = place "UICanvas/Main/wardrobe/Window/Close"
for _ = 1, 2 do tap(x, y) frames(2) end
seconds(0.5)
check(not game "return ui.covered()", "two taps on the cross have opened something else")
check(game "return zq.server.look().shine" == 1, "Hilda wears what she hasn't earned")

tap "Bag"
wait("zq.panels.bag.view", 10)
seconds(0.5)

game "zq.logOut()"
wait("zq.panels.login.view", 20)
seconds(0.5)
check(game "return zq.panels.wardrobe.used()", "what Hilda wears is forgotten")
game "zq.server.connect('Otto')"
check(not game "return zq.panels.wardrobe.used()", "Otto wears Hilda's clothes")
for _, name in ipairs { "controls", "menu", "bag", "fight" } do
    check(game("return zq.panels[...].view == nil", name), name .. " is still there")
end

-- A player without patience: double taps, the back key while a panel is on its way, several fingers, a page pasted into a
-- field, and the phone turned while a list flies.
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
local function panels() return game("return #ZQ.AppFacade.uiManager.normalPanelList") end

game("ui.open('menu', ui.BESIDE, 'Hud')")
wait("zq.panels.menu.view", 10)
frames(2)
local x, y = place("Bag")
for _ = 1, 3 do press(x, y) release() frames(1) end
wait("zq.panels.bag.view", 10)
seconds(0.5)
check(panels() == 2, "three quick taps open one bag, not " .. panels() - 1)
game("ui.close(zq.panels.bag.view) ui.close(zq.panels.menu.view)")
frames(3)
game("ui.open('bag')")   -- and it opens again at once
wait("zq.panels.bag.view", 3)
game("ui.close(zq.panels.bag.view)")
frames(3)

tap("Settings")
key("escape")   -- the login is covered already, and the settings aren't there yet
wait("zq.panels.settings.view", 10)
seconds(0.5)
check(game("return #ZQ.AppFacade.uiManager.fixedPanelList") == 1, "the covered login asks whether to leave")
key("escape")
seconds(0.3)
check(panels() == 1, "the back key closes the settings")

press("Settings")   -- dragged off the button
move(20, 300)
frames(2)
release()
seconds(0.5)
check(panels() == 1, "a finger that left the button opened the settings")

x, y = place("Enter the town")   -- without a name
for _ = 1, 4 do press(x, y) frames(1) release() frames(1) end
frames(10)
check(table.concat(texts(), "|"):find("What shall the others call you?", 1, true), "the message was gone unread")
tap("OK")
frames(2)
check(game("return #ZQ.AppFacade.uiManager.fixedPanelList") == 1, "four quick taps bring one message")
tap("Enter the town")
frames(10)
tap("OK")   -- it comes again
frames(2)

tap("Your name")
write(("你好 a😀\n"):rep(20000))
frames(2)
check(game("return zq.panels.login.name.text") == ("你好 a"):rep(4), game("return zq.panels.login.name.text"))

key("escape")   -- ends the writing; only the next one asks whether to leave
frames(10)
check(game("return #ZQ.AppFacade.uiManager.fixedPanelList") == 1, "the back key did two things")

-- Lists: the second finger takes over, and the first may go; then the phone is turned while the list flies.
game([[
    ui.open("chat")
    function at() return ui.part(zq.panels.chat.view, "Window/Lines/View/Text").rectangle.anchoredPosition.y end
    function up() return ui.part(zq.panels.chat.view, "Window/Lines", engine.ScrollView).verticalNormalizedPosition end]])
wait("zq.panels.chat.view", 10)
seconds(0.5)
game("zq.panels.chat.text.text = ('Some words that need two lines on a tall screen, and one on a wide one <#smile>\\n'):rep(100)")
frames(2)
x, y = place("UICanvas/Main/chat/Window/Lines")
press(x, y, 0)
for i = 1, 5 do move(x, y + i * 10, 0) frames(1) end
press(x, y - 100, 1)
for i = 1, 5 do move(x, y - 100 + i * 10, 1) frames(1) end
release(0)
frames(1)
local before = game("return at()")
for i = 6, 10 do move(x, y - 100 + i * 10, 1) frames(1) end
local moved = game("return at()") - before
check(moved > 45 and moved < 55, "the list follows the finger that is still there: " .. moved)
for i = 11, 15 do move(x, y - 100 + i * 20, 1) frames(1) end
release(1)
resize(750, 1334)
seconds(3)
local rest = game("return up()")
check(rest > 0 and rest < 1, "the list lies beside its text: " .. rest)
for _, line in ipairs(log("exception")) do check(false, line.text) end

-- A long text is dragged, flung, stopped with a finger, and pulled beyond its end. Odd texts in it do no harm.
wait("zq.loginAsked and zq.panels.login.view", 60)
game("ui.open('chat')")
wait("zq.panels.chat.view", 10)
seconds(0.5)
game([[
    local lines = { "\255\254 broken \195( bytes", "<color=red>never closed", "<b", "<size=9999999>x</size>", ("<b>"):rep(500), "<#nothing^9999999>" }
    for i = 1, 200 do lines[#lines + 1] = "Line " .. i .. " 你好" end
    zq.panels.chat.text.text = table.concat(lines, "\n")
]])
frames(2)

local list = "UICanvas/Main/chat/Window/Lines"
local function at()   -- how far the text has moved up, in units of the canvas
    return game("return ui.part(zq.panels.chat.view, 'Window/Lines/View/Text').rectangle.anchoredPosition.y")
end
local x, y = place(list)
local start = at()

press(x, y - 100)
for i = 1, 10 do move(x, y - 100 + i * 10) frames(1) end
local dragged = at() - start
check(dragged > 60 and dragged < 101, "the text follows the finger: " .. dragged)
release()
frames(1)
local loose = at()
frames(5)
check(at() > loose + 10, "it runs on when it is let go")

press(x, y)   -- a finger stops it
frames(2)
local held = at()
frames(5)
check(math.abs(at() - held) < 0.5, "it runs under the finger")
release()
frames(10)
check(math.abs(at() - held) < 0.5, "it runs again after a tap")

seconds(1)
press(x, y + 100)   -- beyond its beginning it springs back
for i = 1, 4 do
    for step = 1, 10 do move(x, y + 100 - step * 20) frames(1) end
    release()
    press(x, y + 100)
end
release()
seconds(3)
check(math.abs(at()) < 1, "it doesn't lie at its beginning: " .. at())
for _, line in ipairs(log("exception")) do check(false, line.text) end

-- A monkey at the panels: fingers, keys, texts and turns of the screen at random, the same in each run. No script fails, and
-- the back key leads home from wherever it got.
wait("zq.loginAsked and zq.panels.login.view", 60)
game("zq.server.connect, zq.server.send, ZQ.Utility.PUtil.QuitGame = function() end, function() end, function() end")
game("ui.open('menu', ui.BESIDE, 'Hud')")
wait("zq.panels.menu.view", 10)
math.randomseed(7)

local width, height = 1334, 750
local function any(list) return list[math.random(#list)] end
local acts = {
    function() pcall(tap, any { "Settings", "Change", "Bag", "Chat", "Enter the town", "OK", "Cancel", "Game", "Send", "Star Harbour" }) end,
    function() pcall(tap, ("UICanvas/Main/%s/Window/Close"):format(any { "bag", "chat", "settings", "server_list" })) end,
    function()
        local x, y, finger = math.random(width), math.random(height), math.random(0, 2)
        press(x, y, finger)
        for _ = 1, math.random(0, 6) do
            x, y = x + math.random(-60, 60), y + math.random(-60, 60)
            move(x, y, finger)
            frames(1)
        end
        if math.random(4) > 1 then release(finger) end   -- or it stays
    end,
    function() key(any { "escape", "escape", "return", "backspace", "left", "up", "home", "delete" }) end,
    function() write(any { "a", "你好", "<b>", "😀", "hello world ", "<#smile>" }) end,
    function()
        width, height = unpack(any { { 1334, 750 }, { 1334, 750 }, { 750, 1334 }, { 960, 640 }, { 320, 900 } })
        resize(width, height)
    end,
    function() frames(math.random(10)) end,
}
for _ = 1, 400 do any(acts)() end

for finger = 0, 2 do release(finger) end
for _ = 1, 10 do
    if game("return #ZQ.AppFacade.uiManager.normalPanelList == 1 and #ZQ.AppFacade.uiManager.fixedPanelList == 2") then break end
    key("escape")
    seconds(0.5)
end
check(game("return zq.panels.login.view.transform.localScale.x") == 1, "the login is hidden")
check(game("return #ZQ.AppFacade.uiManager.normalPanelList") == 1, "a panel can't be closed")
for _, level in ipairs { "exception", "error" } do
    for _, line in ipairs(log(level)) do check(line.text:find("GameLog.enabled", 1, true), line.text) end
end

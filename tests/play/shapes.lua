-- The screen changes its shape while panels are open: all that can be pressed stays on it, and the world is drawn at once.
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
local function inside(what, width, height)
    local x, y = place(what)
    check(x > 0 and x < width and y > 0 and y < height, ("%s lies at %d, %d of %d x %d"):format(what, x, y, width, height))
end
local close = { server_list = "Star Harbour", settings = "Sound", bag = "UICanvas/Main/bag/Window/Items", chat = "Send" }
for _, size in ipairs { { 750, 1334 }, { 900, 900 }, { 1600, 400 }, { 320, 900 } } do
    local width, height = size[1], size[2]
    resize(width, height)
    frames(3)
    for _, what in ipairs { "Enter the town", "Change", "Settings", "UICanvas/Main/login/Form/Player" } do inside(what, width, height) end
    for name, part in pairs(close) do
        game("ui.open(...)", name)
        wait("zq.panels." .. name .. ".view", 10)
        resize(height, width)   -- and turned while it is open
        frames(2)
        resize(width, height)
        seconds(0.4)
        inside("UICanvas/Main/" .. name .. "/Window/Close", width, height)
        inside(part, width, height)
        tap("UICanvas/Main/" .. name .. "/Window/Close")
        frames(3)
        check(not game("return zq.panels[...].view", name), name .. " is still open")
    end
    local r, g, b = pixel(width - 1, height - 1)
    check(r + g + b > 0, "nothing is drawn in the corner")
end
for _, line in ipairs(log("exception")) do check(false, line.text) end

-- The launcher while the server is slow: a film with sound, and pictures to leaf through.
local data = os.getenv("RUN_DATA")
local switches = io.open(data .. "/switches.json", "w")
switches:write('[{"path": "/cfg/**", "delay": 3}]')
switches:close()
local panels = "InitUI/PanelGroup/"
local function shown(text) return table.concat(texts(), "\n"):find(text, 1, true) end
for _ = 1, 300 do
    if shown("A walk through") then break end
    frames(1)
end
frames(2)
local x, y = place(panels .. "VideoPanel/PlayButton")
local function look()
    local sum = 0
    for i = -250, 250, 10 do
        local r, g, b = pixel(x + i, y + 20)
        sum = sum + (i + 300) * (r + 2 * g + 3 * b)
    end
    return sum
end
local before = look()
record()
tap(panels .. "VideoPanel/PlayButton")
seconds(1)
check(look() ~= before, "the film stands still")
check(recorded() > -50, "the film is silent")
tap("Pictures")
frames(2)
check(not shown("A walk through") and shown("Lanternholm lies"), "the pictures don't come")
tap(panels .. "ImagePanel/DirectionBtn/RightBtn")
frames(2)
check(shown("Wanderers"), "the next picture doesn't come")
wait("zq.loginAsked", 60)

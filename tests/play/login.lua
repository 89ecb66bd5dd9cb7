-- From the first frame to the login scene, on a device that holds nothing yet.
wait("zq.loginAsked", 60)

local function place(text)
    for i, line in ipairs(log()) do
        if line.text:find(text, 1, true) then return i end
    end
    error("not logged: " .. text)
end
local before = 0
for _, text in ipairs { "结束等待", "START_UP: LuaResManager", "START_UP: LuaManager", "StartAfterSDKInit---", "切换场景" } do
    local now = place(text)
    check(now > before, text .. " came too early")
    before = now
end
check(#log("exception") == 0, "a script or a component failed")
check(game("return ...", 7) == 7)

-- The update server is gone when the game starts: the player is asked, and goes on as soon as it is back.
local data, build = os.getenv("RUN_DATA"), os.getenv("BUILD_FOLDER")
os.execute("kill -9 " .. os.getenv("UPDATE_SERVER_PID"))
local function shown(text) return table.concat(texts(), "\n"):find(text, 1, true) ~= nil end
local function waitFor(text)
    for _ = 1, 600 do
        if shown(text) then return end
        frames(1)
    end
    error("nobody says " .. text, 2)
end
waitFor("重新链接")
frames(3)
picture(data .. "/question.png")
tap("重新链接")   -- still nobody there
frames(3)
waitFor("重新链接")
os.execute(("%s/updateserver %s/server --port %s >/dev/null 2>&1 & echo $! >%s/updates.pid"):format(
    build, data, os.getenv("UPDATE_SERVER_PORT"), data))
os.execute("sleep 0.3")
tap("重新链接")
wait("zq.loginAsked", 60)
os.execute(("kill $(cat %s/updates.pid)"):format(data))

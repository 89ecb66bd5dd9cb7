-- The update server is gone when the game starts, then a page of the network's own answers in its place, and then it is in
-- trouble: the player reads what is wrong, is asked, and goes on as soon as the server is back. It has a newer client, which
-- he is asked to install.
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
--- One plain sentence, and the log has the details.
local function asks(sentence, detail)
    waitFor("Reconnect")
    frames(3)
    check(shown(sentence), "the launcher doesn't say what is wrong: " .. table.concat(texts(), "|"))
    check(not shown(detail), "the launcher speaks like the log")
    local told
    for _, line in ipairs(log "error") do told = told or line.text:find(detail, 1, true) end
    check(told, "the log doesn't say what is wrong")
end
phone.facts { installs = true }
asks("The network doesn't answer", "WebRequestError")
picture(data .. "/question.png")
tap("Reconnect")   -- still nobody there
frames(3)
waitFor("Reconnect")
os.execute(([[rm -f %s/updates.port
    %s/updateserver %s/server --port %s --port-file %s/updates.port --switches %s/switches.json >/dev/null 2>&1 & echo $! >%s/updates.pid
    while [ ! -s %s/updates.port ]; do sleep 0.05; done]]):format(
    data, build, data, os.getenv("UPDATE_SERVER_PORT"), data, data, data, data))
local configuration = data .. "/server/cfg/update_android/stab.json"
assert(os.rename(configuration, configuration .. ".good"))
local page = io.open(configuration, "w")
page:write("<html>Please log in to this network</html>")
page:close()
tap("Reconnect")
frames(3)
asks("Perhaps this network wants a login first", "ParseException")
picture(data .. "/page.png")
local good = io.open(configuration .. ".good"):read("*a")
local newest = io.open(configuration, "w")
newest:write((good:gsub("{", '{"apkVersion": "1.0.1", "apkDownloadUrl": "{server}/switch.txt",', 1)))
newest:close()
local switches = io.open(data .. "/switches.json", "w")
switches:write('[{"path": "/cfg/**", "status": 500, "times": 1}]')
switches:close()
tap("Reconnect")
frames(3)
asks("The game's server is in trouble", "500 Internal Server Error")
tap("Reconnect")
frames(1)
check(shown("Starting..."), "the launcher doesn't begin anew: " .. table.concat(texts(), "|"))
waitFor("There is a new version")
frames(3)
check(not game("return zq.loginAsked"), "an old client goes in")
picture(data .. "/newer.png")
tap("Download")
waitFor("has arrived")
check(phone.calls()[#phone.calls()].name == "InstallApk")
os.execute(("kill $(cat %s/updates.pid)"):format(data))

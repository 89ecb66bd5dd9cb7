-- Clients are killed while they write: what the next start finds is whole.
local folder, build = os.getenv("RUN_DATA"), os.getenv("BUILD_FOLDER")
local victim = assert(io.open(folder .. "/victim.lua", "w"))
victim:write(([[
local prefs, files, folder = ZQ.Utility.PrefsUtil, ZQ.Utility.PUtil, "%s"
local number = prefs.GetInt("first")
check(prefs.GetInt("last") == number, "the preferences are torn")
local saved = files.LoadStringFromFile(folder .. "/list") or "0 0"
check(saved:match("^%%d+") == saved:match("%%d+$"), "a file is torn")
local till = os.time() + 120   -- in case nobody comes to kill it
while os.time() < till do
    number = number + 1
    prefs.SetInt("first", number)
    for i = 1, 100 do prefs.SetString("text" .. i, ("x"):rep(number %% 997)) end
    prefs.SetInt("last", number)
    files.SaveStringToFile(folder .. "/list", number .. (" "):rep(number %% 7 * 20000 + 1) .. number)
    frames(1)
end]]):format(folder))
victim:close()
local start = ('env -u PLAY_CLOCK "%s/client" --package "%s/package" --data "%s/victim" --headless --play "%s/victim.lua" >"%s/victim.log" 2>&1')
    :format(build, folder, folder, folder, folder)
local function reached()
    local file = io.open(folder .. "/victim/preferences.json")
    local text = file and file:read("*a") or ""
    if file then file:close() end
    return tonumber(text:match('"last": (%d+)') or 0)
end

local last = 0
for round = 1, 8 do
    -- It is killed a moment after it has written something, or ends by itself when it finds damage.
    local code = os.execute(([[
        before=$(stat -c %%i "%s/victim/preferences.json" 2>/dev/null)
        %s & client=$!
        for _ in $(seq 1200); do
            now=$(stat -c %%i "%s/victim/preferences.json" 2>/dev/null)
            [ -n "$now" ] && [ "$now" != "$before" ] && break
            kill -0 $client 2>/dev/null || exit 1
            sleep 0.05
        done
        sleep 0.%02d
        kill -9 $client]]):format(folder, start, folder, round * 7))
    check(code == 0, "the client ended by itself, see " .. folder .. "/victim.log")
    check(not io.open(folder .. "/victim/preferences.json.damaged"), "the preferences were damaged")
    local now = reached()
    check(now > last, "nothing was written, or less is there than before")
    last = now
end

-- And the run's log has all that was said until the moment it was killed.
local talker = assert(io.open(folder .. "/victim.lua", "w"))
talker:write(([[
wait("zq and zq.loginAsked", 60)
local till, number = os.time() + 60, 0
while os.time() < till do
    number = number + 1
    game("print('word ' .. ...)", number)
    local file = io.open("%s/said", "w")
    file:write(number)
    file:close()
    frames(1)
end]]):format(folder))
talker:close()
os.execute(([[%s & client=$!; for _ in $(seq 600); do [ -s "%s/said" ] && break; sleep 0.1; done; sleep 0.5; kill -9 $client]]):format(start, folder))
local said = tonumber(assert(io.open(folder .. "/said"), "it never spoke"):read("*a"))   -- none when killed right then
local kept = assert(io.open(folder .. "/victim/log/outLog_" .. os.date("%Y%m%d") .. ".log")):read("*a")
local last
for number in kept:gmatch("word (%d+)\n") do last = tonumber(number) end
check(last and (not said or last >= said and last <= said + 1), ("it said %s, the log ends with %s"):format(said, last))

-- An update brings patches of the client's spare methods while people play, and the game asks to be started again.
local data, build = os.getenv("RUN_DATA"), os.getenv("BUILD_FOLDER")
local function run(command) check(os.execute(command) == 0, command) end
local function write(name, text)
    local file = assert(io.open(data .. "/" .. name, "w"))
    file:write(text)
    file:close()
end
run("mkdir -p " .. data .. "/changes/menda")
write("changes/menda/Patches.txt", "core\ndamaged\n")
write("patch.json", [[{"ZQ.Utility.PUtil.SpareFuncB": "local text, number = ... patched = text .. number"}]])
run(("%s/patchmake %s/keys.json %s/patch.json %s/changes/menda/core.patch.bytes >/dev/null"):format(build, data, data, data))
run(("sed 's/patched =/stolen =/' %s/changes/menda/core.patch.bytes >%s/changes/menda/damaged.patch.bytes"):format(data, data))
local key = io.open(data .. "/keys.json"):read("*a"):match('"open": "([^"]+)"')
write("package/settings.json", (io.open(data .. "/package/settings.json"):read("*a"):gsub("{", '{"patchKey": "' .. key .. '",', 1)))

wait("zq.loginAsked", 60)
game "ZQ.Utility.PUtil.SpareFuncB('early', 1)"
check(game "return patched == nil", "a spare method does something")
run(("tools/changed_content %s %s/changes %s"):format(build, data, data))
game "zq.panels.updates.update()"
local function shown(text) return table.concat(texts(), "\n"):find(text, 1, true) end
for _ = 1, 1500 do
    if shown("An important update") then break end
    frames(1)
end
check(shown("An important update"), "nobody asks for a restart")
check(game "return patched == nil", "it counts before the restart")
frames(2)

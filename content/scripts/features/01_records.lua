-- What a run leaves for those who look after the game: its log file, and a console into it while it runs.

zq.send("enableLogUpload", true)

-- The console: `nc 127.0.0.1 8890` when the preference "debugSocket" is 1 (src/diagnostics/socket_manager.h). Each line
-- is run as Lua; its results, or what went wrong, come back.
local typed = ""
local function answer(text) ZQ.AppFacade.socketManager:SendString(text .. "\r\n>") end

local function run(line)
    MainThreadDeadDetector.OnMethod("console: " .. line)   -- named, should it never end
    local chunk, problem = loadstring("return " .. line)
    if not chunk then chunk, problem = loadstring(line) end
    if not chunk then return answer(problem) end
    local results = { pcall(chunk) }
    local texts = {}
    for i = 2, table.maxn(results) do texts[#texts + 1] = tostring(results[i]) end
    answer(table.concat(texts, "  "))
end

zq.listen("SOCKET_CONNECT", function() typed = "" end)
zq.listen("SOCKET_DATA", function(text)
    typed = typed .. text
    while typed:find("\n", 1, true) do
        local line, rest = typed:match("^(.-)\r?\n(.*)$")
        typed = rest
        if line:find("%S") then run(line) else answer("") end
    end
end)

-- Named messages between the client and its scripts, and the packets of the game server.

zq = zq or {}
local facade = ZQ.AppFacade.instance
local listeners = {}   -- message name → functions, in order of adding
zq.commands = {}       -- command number of the server → function(address, size, command)

-- A mistyped name would be waited for in vain, without a word: two that differ by one letter are reported.
local known = {}   -- message name → who named it first
for _, name in ipairs { "CHANGE_SCENE", "SET_LOADING_PROGTESS", "NET_CONNECTED", "NET_DISCONNECTED", "NET_SERVER_DATA" } do
    known[name] = "the client"
end

function zq.oneLetterOff(a, b)
    if math.abs(#a - #b) > 1 then return false end
    local i = 1
    while a:byte(i) == b:byte(i) do i = i + 1 end
    if (a:sub(i, i) .. b:sub(i, i)):find("%d") then return false end   -- one of a row: ITEM_1, ITEM_2
    local restA, restB = a:sub(i + 1), b:sub(i + 1)
    return restA == restB or a:sub(i) == restB or restA == b:sub(i)
        or a:sub(i, i + 1):reverse() == b:sub(i, i + 1) and a:sub(i + 2) == b:sub(i + 2)
end
local function note(name)
    if known[name] or type(name) ~= "string" then return end
    local caller = debug.getinfo(3, "Sl")
    local place = caller and ("%s:%d"):format(caller.short_src, caller.currentline) or "the client"
    for other, otherPlace in pairs(known) do
        if zq.oneLetterOff(name, other) then
            engine.warn(otherPlace == "the client" and ("%s: the client knows no message %s, but %s"):format(place, name, other)
                or ("%s names a message %s, %s one %s: is one of them mistyped?"):format(place, name, otherPlace, other))
        end
    end
    known[name] = place
end

--- Calls `f(body)` for every message of this name. From the first call on, the name reaches the scripts only.
function zq.listen(name, f)
    if type(f) ~= "function" then error(("zq.listen(%q) wants a function, not %s"):format(tostring(name), type(f)), 2) end
    note(name)
    if not listeners[name] then
        listeners[name] = {}
        facade:RegisterLuaCommand({ name })
    end
    table.insert(listeners[name], f)
end

function zq.unlisten(name, f)
    for i, known in ipairs(listeners[name] or {}) do
        if known == f then return table.remove(listeners[name], i) end
    end
end

--- Sends to components and scripts alike. True when one of them got it.
function zq.send(name, body)
    note(name)
    return facade:SendMessageCommand(name, body)
end

-- The client calls this for every message with an ordinary body.
function zq.onMessageOld(name, body)
    local now = {}   -- a listener may add and remove others
    for i, f in ipairs(listeners[name] or {}) do now[i] = f end
    for _, f in ipairs(now) do
        local good, problem = xpcall(function() f(body) end, debug.traceback)
        if not good then engine.error(name .. ": " .. tostring(problem)) end
    end
end

-- And this for every packet: `size` bytes at `address`, which can be read only until this function returns:
--     zq.commands[10] = function(address, size)
--         local spawn = require("pb.unsafe").decode("world.Spawn", address, size)
--     end
function zq.onMessageNew(name, address, size, command)
    local handler = zq.commands[command]
    if handler then handler(address, size, command)
    else engine.warn(name .. ": nobody handles command " .. command) end
end

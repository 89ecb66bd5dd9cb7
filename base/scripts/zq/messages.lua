-- Named messages between the client and its scripts, and the packets of the game server.

zq = zq or {}
local facade = ZQ.AppFacade.instance
local listeners = {}   -- message name → functions, in order of adding
zq.commands = {}       -- command number of the server → function(address, size, command)

--- Calls `f(body)` for every message of this name. From the first call on, the name reaches the scripts only.
function zq.listen(name, f)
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
function zq.send(name, body) return facade:SendMessageCommand(name, body) end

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

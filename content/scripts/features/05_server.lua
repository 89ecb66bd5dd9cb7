-- The conversation with the game server: docs/server-protocol.md, and proto/world.proto for the messages.
--
--     zq.server.connect("Anna")                                          -- says hello and logs in
--     zq.server.on("SAY", function(say) print(say.name, say.text) end)   -- by the names in world.Code
--     zq.server.on("connected", ...)  zq.server.on("lost", function(code) end)   -- code: nil when nobody answered
--     zq.server.send("SAY", { text = "hello" })
--     zq.server.close()

local pb, unsafe = require "pb", require "pb.unsafe"
assert(pb.load(require "proto.world"))

local net = ZQ.FrameworkFacade.netManager
local server = { state = "none", roundTrip = 0 }   -- none, connecting, greeting, playing
zq.server = server

local beatEvery, patience = 5, 10   -- seconds
local listeners, sequence, attempt = {}, 0, 0

local function tell(what, ...)
    for _, f in ipairs(listeners[what] or {}) do
        local good, problem = xpcall(f, debug.traceback, ...)
        if not good then engine.error("server message " .. what .. ": " .. tostring(problem)) end
    end
end

function server.on(what, f)
    listeners[what] = listeners[what] or {}
    table.insert(listeners[what], f)
end

--- Two bytes that count, the code, and the message.
function server.send(name, message)
    local code = pb.enum("world.Code", name)
    if type(code) ~= "number" then error("world.proto has no message " .. tostring(name), 2) end
    sequence = (sequence + 1) % 65536
    local head = string.char(math.floor(sequence / 256), sequence % 256, 0, 0, math.floor(code / 256), code % 256)
    net:SendPackedDataReliable(head .. pb.encode(server.typeOf(name), message or {}))
end

--- PICK_UP is a world.PickUp.
function server.typeOf(name)
    return "world." .. name:gsub("(%a)(%a*)_?", function(first, rest) return first .. rest:lower() end)
end

--- The sample server's port comes from the start script. `options`: host, port, udp, kcp.
function server.connect(name, options)
    options = options or {}
    attempt = attempt + 1
    local mine = attempt
    server.name, server.state, server.id = name, "connecting", nil
    net:SetKcpEnable(options.kcp or false)
    net:ConnectServer(options.host or "127.0.0.1", options.port or tonumber(os.getenv("GAME_SERVER_PORT")) or 9000, not options.udp)
    engine.start(function()
        engine.wait(patience)   -- a connect that fails says nothing
        if mine ~= attempt or server.state == "playing" or server.state == "none" then return end
        server.close()
        tell("lost")
    end)
end

function server.close()
    attempt = attempt + 1
    server.state = "none"
    net:ClosePeer()
end

zq.listen("NET_CONNECTED", function()
    server.state = "greeting"
    server.send("HELLO", { version = "1" })
end)

zq.listen("NET_DISCONNECTED", function(code)
    attempt = attempt + 1
    server.state = "none"
    tell("lost", code)
end)

ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_SERVER_DATA" })

for _, name in ipairs { "SESSION_KEY", "WELCOME", "REFUSED", "HEARTBEAT", "SPAWN", "MOVE", "DESPAWN", "SAY", "BAG", "HIT" } do
    local messageType = server.typeOf(name)
    zq.commands[pb.enum("world.Code", name)] = function(address, size)
        tell(name, unsafe.decode(messageType, address, size))
    end
end

server.on("SESSION_KEY", function(message)
    net:SetAesPriviteKey(message.key)
    server.send("LOGIN", { name = server.name })
end)

server.on("WELCOME", function(message)
    server.state, server.id = "playing", message.id
    tell("connected", message)
    local mine = attempt
    engine.start(function()
        while mine == attempt do
            server.send("HEARTBEAT", { time = math.floor(os.clock() * 1000) })
            engine.wait(beatEvery)
        end
    end)
end)

server.on("HEARTBEAT", function(message) server.roundTrip = math.floor(os.clock() * 1000) - message.time end)

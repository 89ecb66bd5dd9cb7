-- The conversation with the game server: docs/server-protocol.md, and proto/world.proto for the messages.
--
--     zq.server.connect("Anna")                                          -- says hello and logs in
--     zq.server.on("SAY", function(say) print(say.name, say.text) end)   -- by the names in world.Code
--     zq.server.on("connected", ...)  zq.server.on("lost", function(code) end)   -- code: nil when nobody was there
--     zq.server.send("SAY", { text = "hello" })                          -- false: the line is cut, nobody hears it
--     zq.server.on("quiet", function(quiet) ... end)                     -- it has left a heartbeat unanswered for some seconds
--     zq.server.again()                                                  -- the same player, after a lost connection
--     zq.server.close()

local pb, unsafe = require "pb", require "pb.unsafe"
assert(pb.load(require "proto.world"))

local net, prefs = ZQ.FrameworkFacade.netManager, ZQ.Utility.PrefsUtil
local server = { state = "none", roundTrip = 0, quiet = false }   -- none, connecting, greeting, login, playing; milliseconds
zq.server = server

local beatEvery, patience = 5, 10   -- seconds
local usual = 3                     -- seconds in which every answer comes
local timedOut = 10060              -- what NET_DISCONNECTED says then
local listeners, sequence = {}, 0
local due, unanswered = 0, 0        -- when to look again; heartbeats
local askedAt = nil                 -- the first of them
local lastFrame = 0

function server.tell(what, ...)
    for _, f in ipairs(listeners[what] or {}) do
        local good, problem = xpcall(f, debug.traceback, ...)
        if not good then engine.error("server message " .. what .. ": " .. tostring(problem)) end
    end
end

--- From its first listener on, a message of the server is read.
function server.on(what, f)
    if not listeners[what] and what == what:upper() then
        local code, messageType = pb.enum("world.Code", what), server.typeOf(what)
        if type(code) ~= "number" then error("world.proto has no message " .. what, 2) end
        zq.commands[code] = function(address, size)
            if server.state == "none" then return end   -- the rest from a connection that was given up
            server.tell(what, unsafe.decode(messageType, address, size))
        end
    end
    listeners[what] = listeners[what] or {}
    table.insert(listeners[what], f)
end

local always = { HELLO = true, LOGIN = true, HEARTBEAT = true, LEAVE = true }   -- the others are for who plays

--- Two bytes that count, the code, and the message.
function server.send(name, message)
    local code = pb.enum("world.Code", name)
    if type(code) ~= "number" then error("world.proto has no message " .. tostring(name), 2) end
    if server.state ~= "playing" and not always[name] then return false end
    sequence = (sequence + 1) % 65536
    local head = string.char(math.floor(sequence / 256), sequence % 256, 0, 0, math.floor(code / 256), code % 256)
    net:SendPackedDataReliable(head .. pb.encode(server.typeOf(name), message or {}))
    return true
end

--- PICK_UP is a world.PickUp.
function server.typeOf(name)
    return "world." .. name:gsub("(%a)(%a*)_?", function(first, rest) return first .. rest:lower() end)
end

--- The sample server's port comes from the start script. `options`: host, port, udp, kcp.
function server.connect(name, options)
    options = options or {}
    server.name, server.options, server.returns = name, options, false
    server.state, server.id = "connecting", nil
    due = engine.Time.realTime + patience
    net:SetKcpEnable(options.kcp or false)
    net:ConnectServer(options.host or "127.0.0.1", options.port or tonumber(os.getenv("GAME_SERVER_PORT")) or 9000, not options.udp)
end

--- The same player, after a lost connection, for which the server keeps him for a minute; or out of another window.
function server.again()
    server.connect(server.name, server.options)
    server.returns = true
end

--- The key of his last WELCOME proves who a player is, and that name and things are his. The device keeps one for each name and
--- server. For the server "anna" is "Anna".
local function keyName(name)
    local options = server.options
    return ("key of %s %s %s"):format(name, options.host or "", options.port or "")
end
local function ownKey()
    return prefs.GetString(keyName(server.name:lower()), prefs.GetString(keyName(server.name), ""))   -- once kept as it was written
end
-- Names were free to all once. Whose name is somebody else's by now finds his bag again under the next one that he tries.
local nameless = {}   -- keys, by server
server.on("REFUSED", function(refused)
    if server.state == "login" and not refused.yours and ownKey() ~= "" then nameless[keyName("")] = ownKey() end
end)

function server.close()
    server.state, askedAt = "none", nil
    net:ClosePeer()
end

-- In real time: slow motion must not keep the heartbeat waiting.
engine.onFrame:Add(function()
    local now = engine.Time.realTime
    local waits = server.state == "connecting" or server.state == "greeting"
    if now - lastFrame > 2 then   -- the app was away: what the server has said meanwhile is heard after this frame
        unanswered, askedAt = 0, nil
        if waits then due = now + patience end
    end
    lastFrame = now
    local quiet = askedAt ~= nil and now > askedAt + usual
    if quiet ~= server.quiet then
        server.quiet = quiet
        server.tell("quiet", quiet)
    end
    if server.state == "none" or now < due then return end
    if waits then   -- a connect that fails says nothing
        server.close()
        server.tell("lost")
    elseif unanswered == 2 then   -- nor does a server that has fallen silent
        server.close()
        zq.send("NET_DISCONNECTED", timedOut)
    else
        unanswered, due, askedAt = unanswered + 1, now + beatEvery, askedAt or now
        server.send("HEARTBEAT", { time = math.floor(now * 1000) })
    end
end)

zq.listen("NET_CONNECTED", function()
    server.state = "greeting"
    server.send("HELLO", { version = "1" })
end)

zq.listen("NET_DISCONNECTED", function(code)
    server.close()
    server.tell("lost", code)
end)

ZQ.AppFacade.instance:RegisterLuaCommand({ "NET_SERVER_DATA" })

server.on("SESSION_KEY", function(message)
    net:SetAesPriviteKey(message.key)
    server.state, due, unanswered, askedAt = "login", engine.Time.realTime + beatEvery, 0, nil
    local key = ownKey()
    if key == "" then key = nameless[keyName("")] end
    server.send("LOGIN", { name = server.name, key = key, again = server.returns, look = server.look and server.look() })
end)

server.on("WELCOME", function(message)
    server.state, server.id = "playing", message.id
    local isNew = message.key ~= ownKey()
    prefs.SetString(keyName(server.name:lower()), message.key)
    nameless[keyName("")] = nil
    local kept = rawget(engine, "Preferences")   -- an installed client may be older than these scripts
    if isNew and kept and not kept.Save() then ui.tell("This device has no room for the key to your bag. Make some, or your things are lost when you close the game.") end
    server.tell("connected", message)
end)

server.on("HEARTBEAT", function(message)
    unanswered, askedAt = 0, nil
    server.roundTrip = math.floor(engine.Time.realTime * 1000) - message.time
end)

-- The server falls silent without closing anything. The scripts hear of it, and the same player comes back.
-- Over UDP a tenth of the datagrams gets lost all the time, in both directions.
resize(64, 40)   -- small pictures are soon drawn
step(0.1)
wait("zq.loginAsked and zq.panels.login.view", 60)
local function signal(name) check(os.execute("kill -" .. name .. " " .. os.getenv("GAME_SERVER_PID")) == 0) end

game([[
    heard = {}
    local function note(what) return function(message) heard[what] = (heard[what] or 0) + 1 heard.last = message end end
    for _, name in ipairs { "SPAWN", "MOVE", "BAG" } do zq.server.on(name, note(name)) end
    zq.listen("NET_DISCONNECTED", function(code) lost = code end)
]])

--- For the server a lost player can still be there for some seconds: he comes again.
local function enter(options)
    for _ = 1, 20 do
        game("heard = {} zq.server.connect('Anna', " .. options .. ") zq.server.returns = true")
        wait("zq.server.state == 'playing' or zq.server.state == 'none'", 60)
        if game("return zq.server.state") == "playing" then break end
        seconds(1)
    end
    wait("heard.BAG and heard.MOVE and heard.SPAWN > 5", 20)   -- the whole square
end

for _, options in ipairs { "{}", "{ udp = true }", "{ udp = true, kcp = true }" } do
    enter(options)
    signal("STOP")
    game("lost = nil")
    if options == "{}" then wait("zq.server.quiet", 15) end   -- players hear of it long before
    wait("lost", 45)
    local code = game("return lost")   -- reliable UDP may notice first
    check(code == 10060 or options ~= "{}" and code == 2, "another reason: " .. tostring(code))
    check(game("return zq.server.state") == "none")
    signal("CONT")
    enter(options)
    game("zq.server.close()")
end
check(#log("exception") == 0, "a script failed")

-- Servers that accept and never answer, players who change their mind, and an app that is away while it connects.
wait("zq.server", 60)
local function signal(name) check(os.execute("kill -" .. name .. " " .. os.getenv("GAME_SERVER_PID")) == 0) end
game([[
    lost, connected = {}, 0
    zq.server.on("lost", function(code) lost[#lost + 1] = tostring(code) end)
    zq.server.on("connected", function() connected = connected + 1 end)
]])

signal("STOP")   -- its system still accepts
game("zq.server.connect('Anna')")
wait("zq.server.state == 'greeting'", 5)
wait("lost[1]", 15)
check(game("return lost[1] .. zq.server.state") == "nilnone", "it was given up otherwise")
signal("CONT")

game("for i = 1, 20 do zq.server.connect('Anna') if i % 2 == 0 then zq.server.close() end end")
seconds(1)
check(game("return zq.server.state") == "none", "a closed connection came back")

game("zq.server.connect('Anna')")
step(12) frames(1) step(1 / 30)
wait("zq.server.state == 'playing'", 20)
seconds(1)
check(game("return #lost .. connected") == "11", game("return table.concat(lost, ' ')"))
check(#log("exception") == 0, "a script failed")

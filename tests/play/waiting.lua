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

-- Players who look at the list of towns while they are let in: it goes with the login.
wait("not zq.maps.load and not zq.panels.scenery.view", 120)
game("zq.server.close() zq.send('CHANGE_SCENE', 'login') ZQ.AppFacade.resManager:UnloadLevel('town')")
wait("zq.panels.login.view and zq.panels.scenery.view", 10)
seconds(3.5)   -- nothing of the town is kept: it will take its time
signal("STOP")
game("zq.server.connect('Anna') ui.open('server_list')")
wait("zq.panels.server_list.view", 5)
local choose = "zq.panels.login:choose(require('cfg.cfg_servers')[2])"
game(choose)
signal("CONT")
wait("zq.server.state == 'playing'", 20)
frames(2)
check(not game("return zq.panels.server_list.view or zq.panels.login.view"), "a panel of the login hangs over the town")
game(choose)   -- the last tap in the list came late

-- The connection breaks while the town is on its way: she gets there all the same.
game("zq.server.close() zq.send('CHANGE_SCENE', 'login')")
wait("zq.panels.login.view", 10)
game("zq.server.connect('Anna')")
wait("zq.maps.load", 20)
game("zq.send('NET_DISCONNECTED', 1)")
wait("zq.me and zq.maps.progress == 1 and not zq.panels.scenery.view", 120)
check(not game("return zq.panels.login.view"), "the login hangs over the town")
check(#log("exception") == 0, "a script failed")

-- The scripts meet the sample server: over TCP, reliable UDP, and its mode for little delay.
wait("zq.server", 60)
game([[
    seen, said, lost = {}, {}, {}
    zq.server.on("SPAWN", function(spawn) seen[spawn.id] = spawn end)
    zq.server.on("SAY", function(say) said[#said + 1] = say.name .. ": " .. say.text end)
    zq.server.on("lost", function(code) lost[#lost + 1] = code or "no answer" end)
]])
for i, way in ipairs { "{}", "{ udp = true }", "{ udp = true, kcp = true }" } do
    game("seen, said = {}, {} zq.server.connect('Anna', " .. way .. ")")
    wait("zq.server.state == 'playing' and seen[zq.server.id]", 20)
    check(game("return seen[zq.server.id].name") == "Anna", "she is somebody else")
    seconds(0.6)   -- the same player may not talk faster
    game("zq.server.send('SAY', { text = 'hello' })")
    wait("table.concat(said, '\\n'):find('Anna: hello', 1, true)", 10)
    check(game("return ZQ.FrameworkFacade.netManager:GetNetworkDelay()") < 9999)
    game("zq.server.send('LEAVE', { reset = true })")
    wait("#lost == " .. i, 10)
    check(game("return lost[#lost]") == (i == 1 and 10054 or 2), "another reason: " .. tostring(game("return lost[#lost]")))
end

-- Who can't come back to his bag reads it in time.
os.execute("mkdir " .. os.getenv "RUN_DATA" .. "/device/preferences.json.unfinished")   -- as if the disk were full
game "zq.server.connect('Bert')"
wait("zq.server.state == 'playing'", 20)
seconds(1)
check(table.concat(texts(), "\n"):find "no room for the key to your bag", "nobody says that the key isn't kept")
check(#log("exception") == 0, "a script failed")

-- Bert answers Anna and goes.
wait("zq.server", 60)
game([[
    names, said = {}, {}
    zq.server.on("SPAWN", function(spawn) names[spawn.id] = spawn.name end)
    zq.server.on("SAY", function(say)   -- the people of the town talk, too
        local name = names[say.id]
        if name == "Anna" or name == "Bert" then said[#said + 1] = name .. ": " .. say.text end
    end)
    zq.server.connect("Bert", { udp = true })
]])
wait("said[1]", 120)
game("zq.server.send('SAY', { text = 'hello Anna' })")
wait("said[2]", 20)
check(game("return table.concat(said, ' / ')") == "Anna: hello Bert / Bert: hello Anna", game("return table.concat(said, ' / ')"))
game("zq.server.close()")

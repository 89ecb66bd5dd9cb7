-- Two players on one server talk; chat.second.lua is the other one, who goes on as this one in the end.
resize(400, 225)
wait("zq.server", 60)
game([[
    names, said = {}, {}
    zq.server.on("SPAWN", function(spawn) names[spawn.id] = spawn.name here = here or spawn.name == "Bert" end)
    zq.server.on("DESPAWN", function(gone) if names[gone.id] == "Bert" then here = false end end)
    zq.server.on("SAY", function(say)   -- the people of the town talk, too
        local name = names[say.id]
        if name == "Anna" or name == "Bert" then said[#said + 1] = name .. ": " .. say.text end
    end)
    zq.server.connect("Anna")
]])
wait("here", 120)
game("zq.server.send('SAY', { text = 'hello Bert' })")
wait("said[2]", 20)
check(game("return table.concat(said, ' / ')") == "Anna: hello Bert / Bert: hello Anna", game("return table.concat(said, ' / ')"))
wait("here == false", 20)   -- he has heard enough
wait("zq.loginAsked and zq.panels.login.view and zq.server.state == 'none'", 300)
seconds(0.5)
check(table.concat(texts(), "\n"):find "You are playing in another window now.", "nobody says why she is at the gate")

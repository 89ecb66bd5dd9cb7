-- Bert answers Anna and goes. He can't come back under her name, but she can, in another window of her device.
resize(400, 225)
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
game "zq.logOut()"
wait("zq.panels.login.view", 20)
local function enterAs(name)
    seconds(1)
    game("zq.panels.login.name.text = ...", name)
    tap "Enter the town"
    wait("zq.server.state == 'none'", 20)
    seconds(0.5)
    return table.concat(texts(), "\n")
end
check(enterAs "Anna":find "Another one is free.", "he takes her name")
tap "OK"
local kept = assert(io.open(os.getenv "RUN_DATA" .. "/device/preferences.json")):read "*a"
local name, key = kept:match '"(key of anna[^"]*)": "(%x+)"'
game("ZQ.Utility.PrefsUtil.SetString(...)", (name:gsub("anna", "Anna")), key)   -- as earlier clients kept it
check(enterAs "Anna":find "You are playing already. Go on here?", "she isn't asked")
picture(os.getenv "RUN_DATA" .. "/asked.png")
tap "Go on"
wait("zq.server.state == 'playing' and not zq.panels.login.view", 60)
seconds(1)

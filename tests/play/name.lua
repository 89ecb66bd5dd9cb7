-- A player writes a name with Chinese characters and emoji, chooses a town, and enters it.
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
tap("Your name")
write("小明")
write("😀 Anna")            -- the field takes no emoji
key("backspace")
check(game("return zq.panels.login.name.text") == "小明 Ann", game("return zq.panels.login.name.text"))
key("escape")                 -- ends the writing, and is no back key for the panel
check(game("return zq.panels.login.name.text") == "小明 Ann", "escape took the name back")
seconds(0.4)
check(not table.concat(texts(), "|"):find("Cancel", 1, true), "ending the writing asked whether to close the game")

tap("Change")
wait("zq.panels.server_list.view", 10)
seconds(0.4)
tap("Star Harbour")
seconds(0.3)
check(table.concat(texts(), "|"):find("Star Harbour", 1, true), "the town wasn't taken over")

-- The field takes no more than the server does. Who has no name is told; return ends that, and the name can be written.
tap("UICanvas/Main/login/Form/Player")
write(" of the seven lanterns")
check(game("return zq.panels.login.name.text") == "小明 Ann of the se", game("return zq.panels.login.name.text"))
game("zq.panels.login.name.text = ''")
key("return")
wait("ZQ.AppFacade.uiManager.name2FixedPanel[ZQ.Mgr.UIManager.msgBoxPanel]", 5)
seconds(0.4)
key("return")
frames(3)
write("小明 Ann")
check(game("return zq.panels.login.name.text") == "小明 Ann", "the message is still there, or the field is deaf")

-- Somebody else has the name "Mira" by now: the bag that this device has under it goes with the next name.
game [[
    local server = zq.panels.login.server.options or {}
    ZQ.Utility.PrefsUtil.SetString(("key of Mira %s %s"):format(server.host or "", server.port or ""), "an old key")
    local send = zq.server.send
    function zq.server.send(what, message)
        if what == "LOGIN" then sentKey = message.key end
        return send(what, message)
    end
    zq.panels.login.name.text = "Mira"
]]
tap("Enter the town")
wait("ZQ.AppFacade.uiManager.name2FixedPanel[ZQ.Mgr.UIManager.msgBoxPanel]", 10)
seconds(0.4)
tap("OK")
seconds(0.4)
game "sentKey = nil zq.panels.login.name.text = '小明 Ann'"
tap("Enter the town")
wait("zq.server.state == 'playing' and zq.panels.menu.view and not zq.panels.scenery.view", 60)
check(game("return zq.server.name") == "小明 Ann")
check(game("return sentKey") == "an old key", "the old bag stays behind")
seconds(0.5)

-- The bag shows what the server gave; who is well keeps it.
tap("Bag")
wait("zq.panels.bag.view", 10)
seconds(0.4)
check(table.concat(texts(), "|"):find("Honey cake", 1, true), "no honey cake in the bag")
tap("Use")
seconds(0.5)
check(table.concat(texts(), "|"):find("You feel fine already.", 1, true), "food was eaten for nothing")
tap("OK")
seconds(0.3)
key("escape")
seconds(0.3)

-- Talk: the own words come back from the server, with a face.
tap("Chat")
wait("zq.panels.chat.view", 10)
seconds(0.4)
tap("Say something nice")
write("你好，大家！")
tap("UICanvas/Main/chat/Window/Face")
frames(3)
tap("UICanvas/Main/chat/Window/Faces/face")
check(game("return zq.panels.chat.field.text") == "你好，大家！(smile)", game("return zq.panels.chat.field.text"))
tap("Send")
wait("zq.panels.chat.text.text:find('你好，大家！<#smile>', 1, true)", 10)
for _, level in ipairs { "exception", "error" } do
    for _, line in ipairs(log(level)) do check(line.text:find("GameLog.enabled", 1, true), line.text) end
end

-- A server that has lost its mind: beings that come twice or never came, deaths before births, places that are none, messages
-- cut off, other maps. Each is dropped or named, the client goes on, and another server is as good as ever.
dofile "tests/play/support/steps.lua"
resize(64, 40)
enter "Ines"
wait("zq.server.state == 'playing'", 60)
step(0.1)
game [[
    heard = 0
    local tell = zq.server.tell
    function zq.server.tell(...) heard = heard + 1 tell(...) end]]
seconds(20)
local heard = game "return heard"
check(heard > 1000, "only " .. heard .. " messages came")
for _, line in ipairs(log("assert")) do error(line.text) end

game "zq.server.close() zq.send('CHANGE_SCENE', 'login')"
wait("zq.panels.login.view", 60)
seconds(3)
check(game "return next(zq.actors) == nil", "somebody stays behind")
print(("%d messages, %d objects"):format(heard, loads(true).objects))

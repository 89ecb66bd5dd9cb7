-- What tools/shaders plays: all that lights up on the way through the game, at the level of quality LEVEL.
local level = os.getenv "LEVEL"
resize(320, 180)
wait("zq.loginAsked", 60)
if level ~= "high" then game("zq.quality.set(...)", level) end
seconds(0.5)
tap("Your name") write("Ann") frames(2)
tap("Enter the town")
wait("zq.me and zq.me.eModel and zq.me.eModel.modelView:IsAllTaskFinished()", 120)
seconds(1)
game "require 'cfg.cfg_skills'"
for skill = 1, game "return #require 'cfg.cfg_skills'" do
    game("zq.skills.play(zq.me, ..., zq.me)", skill)
    seconds(0.7)
end
game "zq.night.set(true, 0)"
seconds(0.5)
game "zq.night.set(false, 0) zq.ride()"
seconds(2)
for _, panel in ipairs { "Bag", "Wardrobe", "Chat", "Settings" } do
    game("ui.open(...)", panel:lower())
    seconds(0.5)
    key "escape"
    seconds(0.3)
end
--- Sees what is in each direction.
local function lookRound()
    for turn = 0, 3 do
        game("engine.Camera.main.transform.eulerAngles = { 8, ..., 0 }", turn * 90)
        frames(6)
    end
end
--- From x, z through the portal of this name: the plain comes only round a player.
local function go(portal, map, x, z)
    game("local x, z = ... zq.me.eModel:ForceSyncPosition2(x, zq.me.eModel:GetMapHeight(x, 20, z), z, 0)", x, z)
    seconds(1)
    game("for id, actor in pairs(zq.actors) do if actor.name == ... then zq.server.send('GO', { portal = id }) end end", portal)
    wait(("zq.maps.name == '%s' and zq.maps.progress == 1 and zq.me and zq.me.eModel"):format(map), 200)
    seconds(0.5)
end
game "zq.ride()"   -- on foot again
seconds(2)
go("The valley", "valley", 0, -22)
lookRound()
go("The endless plain", "plain", 119, 17)
for step = 1, 3 do   -- trees fade where they hide the player
    lookRound()
    game("local x, z = ... zq.me.eModel:ForceSyncPosition2(x, zq.me.eModel:GetMapHeight(x, 20, z), z, 0)", 240 + step * 15, 240)
    seconds(0.5)
end
for _, map in ipairs { "valley", "cove", "cavern" } do
    game("zq.maps.enter(...)", map)
    wait("zq.maps.progress == 1", 200)
    lookRound()
end

local lines = {}
for _, program in ipairs(shaders()) do
    local words = {}
    for i, keyword in ipairs(program.keywords) do words[i] = ('"%s"'):format(keyword) end
    lines[#lines + 1] = ('    {"shader": "%s", "pass": %d, "kind": %d, "keywords": [%s]}')
        :format(program.shader, program.pass, program.kind, table.concat(words, ", "))
end
table.sort(lines)
local file = assert(io.open("content/shader/lib/" .. level .. ".svc", "w"))
file:write("{\n  // What is drawn with at this level of quality, written by tools/shaders.\n  \"level\": ",
    game("return zq.quality.number(...)", level), ",\n  \"variants\": [\n", table.concat(lines, ",\n"), "\n  ]\n}\n")
file:close()

-- Two players on one server; world.second.lua is the other one. Anna walks, leaves the town by its gate, fights, picks up
-- what falls, rides, and goes on to another map. Bert sees all of it and what she wears, and says so before she
-- goes on. Pictures of both lie beside their logs.
dofile "tests/play/support/steps.lua"
resize(320, 180)
step(0.1)
wait("zq.panels.login.view", 60)
game [[
    zq.quality.set("low")
    ZQ.Utility.PrefsUtil.SetInt("lessonFight", 1)   -- else the first monster takes every tap
    function find(name) for _, actor in pairs(zq.actors) do if actor.name == name and actor.eModel then return actor end end end
    function here(map) return zq.maps.name == map and zq.maps.progress == 1 and zq.me and zq.me.eModel end
    zq.server.on("BAG", function(bag)
        carried = 0
        for _, item in ipairs(bag.items or {}) do carried = carried + item.count end
    end)
    seen = 0
    zq.server.on("SAY", function(say) if say.name == "Bert" then seen = seen + 1 end end)
    ZQ.Utility.PrefsUtil.SetInt("wardrobe of Anna: used", 1)
    zq.server.connect("Anna")
    zq.panels.wardrobe.chosen.weapon, zq.panels.wardrobe.chosen.hair = 3, 4   -- a shield, too, and copper
]]
local function arrive(map)
    wait(("here '%s' and not zq.panels.scenery.view"):format(map), 120)
    draw(false)
    frames(2)   -- the stick's first word, that nobody holds it, ends a fight
    print("Anna is in the " .. map)
end
local function goTo(x, z)
    check(game("local x, z = ... local me = zq.me.eModel return me:NaviTo { x, me:GetMapHeight(x, 0, z), z, 0 }", x, z), "there is no way")
end

arrive "town"
goTo(-2.5, -9)   -- so that the way to the other side is long enough to be watched
wait("zq.me.eModel:GetClientPos().x < -2.4", 20)
wait("find 'Bert'", 120)
wait("find('Bert').eModel:GetClientPos().z < -11", 60)   -- he walks
goTo(4, -10)
wait("seen == 1", 60)
shot "anna1"
goTo(0, -25)   -- the portal outside the gate
wait("zq.panels.scenery.view", 60)
check(not pcall(tap, "Bag"), "buttons lie over the picture of the way")
arrive "valley"
wait("find 'Bert'", 120)
game "zq.ride()"   -- he is on his way here, and sees it all the same
wait("seen == 2", 60)
game "zq.ride()"
wait("not zq.me.mount", 10)

-- The nearest slime: a tap on it is a fight to its end.
game [[
    for _, actor in pairs(zq.actors) do
        if actor.model == 30003 and (not slime or zq.me:distance(actor) < zq.me:distance(slime)) then slime = actor end
    end
    zq.me:clickLockTarget(tostring(slime.id))
]]
wait("slime.health < slime.maxHealth", 60)
shot "anna2"
wait("seen == 3", 60)
wait("not zq.actors[slime.id]", 60)
local before = game "return carried"
game "for _, actor in pairs(zq.actors) do if actor.object then drop = actor end end"
check(game "return drop ~= nil", "it left nothing")
shot "anna3"
goTo(game "return drop.position.x, drop.position.z")
wait("not zq.actors[drop.id]", 30)
wait("carried > " .. before, 10)   -- it may have left two things
print "Anna has fought, and has what it left"

tap "Ride"
wait("zq.me.mount and seen == 4", 60)
goTo(200, 62)
seconds(2)
shot "anna4"
arrive "cove"
check(game "return not find 'Bert'", "Bert is here, too")
wait("seen == 5", 60)   -- but he is heard
game "ui.open('chat')"
wait("zq.panels.chat.view", 10)
frames(2)
check(game "return zq.panels.chat.text.text:find 'Bert has come to the valley.'", "nobody tells where he went")
game "zq.server.tell('SAY', { id = 1, name = 'Somebody', text = 'hi\\nBert  bye <#nothing>' })"
check(game "return zq.panels.chat.text.text:find 'hi Bert  bye <\226\128\139#nothing>'", "what somebody says can pass for another's line")
game "zq.server.tell('SAY', { id = 1, name = 'Somebody', text = ('你'):rep(60000) })"
check(game "return select(2, zq.panels.chat.text.text:gsub('你', ''))" == 300, "a line without end is laid out")
shot "anna5"
check(#log("exception") == 0, "a script failed")

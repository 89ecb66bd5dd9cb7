-- A golem waits on the square. Player and golem strike each other, each blow shows its skill, and the golem falls.
dofile "tests/play/support/steps.lua"
resize(320, 180)
enter "Ann"
wait("zq.me and zq.me.eModel", 120)
game [[
    blows = {}
    zq.server.on("HIT", function(hit) blows[hit.attacker == zq.me.id and "mine" or "its"] = true end)
    function golem() for _, actor in pairs(zq.actors) do if actor.model == 30002 and actor.eModel then return actor end end end
]]
wait("golem()", 30)
seconds(0.5)   -- the stick says that nobody holds it
game "foe = golem() zq.me:clickLockTarget(tostring(foe.id))"
wait("blows.mine and blows.its", 60)
wait("zq.skills.played >= 2", 10)
picture(os.getenv("RUN_DATA") .. "/fight.png")
wait("zq.actors[foe.id] == nil", 60)
seconds(3)
check(not game "return zq.me.target", "the player still fights")
check(#log("exception") == 0, "something is wrong with the fight")
smooth()

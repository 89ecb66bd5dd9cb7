-- Golems wait on the square. Player and golem strike each other, each blow shows its skill, and the golem falls when the last
-- one lands. The next tap on the attack leads to the next golem.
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
game "zq.server.on('DESPAWN', function(gone) if gone.id == foe.id then early = foe.health > 0 and zq.actors[foe.id] == foe end end)"
wait("zq.actors[foe.id] == nil", 60)
check(game "return early and foe.health == 0", "it fell before the last blow had landed")
game "zq.panels.fight.buttons[5]:use() foe = zq.me.target"
wait("foe.health < foe.maxHealth", 20)
wait("zq.actors[foe.id] == nil", 60)
seconds(3)
check(not game "return zq.me.target", "the player still fights")
check(#log("exception") == 0, "something is wrong with the fight")
smooth()

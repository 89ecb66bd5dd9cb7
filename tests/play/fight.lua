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

-- A horde comes out round who comes near: as many go for a friend, until he is gone. Whirls sweep it away, several at a time,
-- and who has struck it is paid.
game [[
    for _, actor in pairs(zq.actors) do if actor.name == "Tide" then tide = actor end end
    most, paid = 0, 0
    zq.server.on("HIT", function(hit) if hit.target == tide.id then most = math.max(most, hit.damage) end end)
    zq.server.on("SHARE", function(share) for _, item in ipairs(share.items) do paid = paid + item.count end end)
    friend = zq.spawn { id = 7, kind = "PLAYER", name = "Cara", model = 101, position = { x = 14.5, y = 0, z = -20, yaw = 0 }, health = 100, max_health = 100, mount = 0 }
    function near(actor)
        local count, at = 0, actor.eModel:GetClientPos()
        for _, slime in pairs(zq.horde.alive) do
            local there = slime ~= true and slime.transform.position
            if there and (there.x - at.x) ^ 2 + (there.z - at.z) ^ 2 < 3 ^ 2 then count = count + 1 end
        end
        return count
    end
    zq.me.eModel:ForceSyncPosition2(14, 0, -14, 0)]]
wait("tide:lives() and zq.me:distance(tide) < 3", 20)
step(0.1)
draw(false)
wait("near(friend) > 3 and near(zq.me) > 3", 30)
game [[   -- her line is cut before her blow lands
    zq.server.tell("HIT", { attacker = 7, target = tide.id, damage = 1, health = tide.health - 1, skill = 8 })
    zq.despawn(7)]]
for _ = 1, 150 do
    if game "return zq.actors[tide.id] == nil" then break end
    game "if tide:lives() then zq.me.target = tide zq.me:strike(tide, 8) end"   -- and runs after the others
    seconds(1)
end
check(game "return zq.actors[tide.id] == nil and next(zq.horde.alive) == nil", "the horde doesn't end")
check(game "return most > 1", "a whirl touches only one")
check(game "return paid == 3", "nobody is paid")

-- A thunder cloud darkens the sun.
game [[
    sun = engine.SceneObject.FindActive("root/light/mainlight/Directional light"):GetComponent(engine.Light)
    day = sun.intensity
    zq.skills.play(zq.me, 21, zq.me)]]
wait("sun.intensity < day / 2", 2)
check(#log("exception") == 0, "something is wrong with the fight")
smooth()

-- Twenty wolves and golems round the player on the town's square, all of them striking. Their blows come from here, by the
-- played clock: servers of older commits go by the real one.
dofile "bench/frames/shared.lua"
game [[
    zq.me.eModel:ForceSyncPosition2(0, 0, -9, 0)
    zq.camera.held, zq.me.eModel.cameraView.enabled = true, false
    local eye = engine.Camera.main.transform
    eye.position, eye.eulerAngles = { 0, 4.5, -17 }, { 22, 0, 0 }

    local function strike(attacker, target, skill, damage)
        attacker:onStrike(target, { skill = skill, damage = damage, health = target.health })
        target:onHit { skill = skill, damage = damage, health = target.health }
        zq.numbers.show(target, damage, target == zq.me and "wound" or "blow", attacker)
    end
    local me, foes, skills = zq.me, {}, { 1, 2, 3, 11 }
    for _, actor in pairs(zq.actors) do if actor.name == "Wolf" or actor.name == "Golem" then foes[#foes + 1] = actor end end
    table.sort(foes, function(a, b) return tostring(a.id) < tostring(b.id) end)
    assert(#foes == 20)
    local frame = 0
    engine.onFrame:Add(function()
        local foe = foes[frame / 2 % 23 + 1]   -- each strikes every one and a half seconds
        if foe then strike(foe, me, 0, 1 + frame % 3) end
        if frame % 30 == 0 then strike(me, foes[frame / 30 % 20 + 1], skills[frame / 30 % 4 + 1], 12) end
        frame = frame + 1
    end)
]]
seconds(2)
begin()
cost "fight"

-- Who is badly hurt sees the world darker and with less warmth, and blood at its edge, until he feels better.

local weak = 35   -- of a hundred
local pain = { r = 0.92, g = 0.68, b = 0.66, a = 1 }
local tint, strength, bleeding = nil, 0, false
local paint

engine.onFrame:Add(function(seconds)
    local me, camera = zq.me, engine.Camera.main
    local wanted = me and me.health and me.health > 0 and me.health < weak and 1 - 0.5 * me.health / weak or 0
    if bleeding ~= (wanted > 0) then
        bleeding = not bleeding
        zq.send(bleeding and "ENTER_BLEED_MODE" or "EXIT_BLEED_MODE", { duration = 3600 })
    end
    strength = strength + (wanted - strength) * (1 - math.exp(-4 * seconds))
    if tint and (engine.gone(tint) or tint.object ~= (camera and camera.object) or strength < 0.01) then
        if not engine.gone(tint) then engine.SceneObject.Destroy(tint) end
        tint = nil
    end
    if strength < 0.01 or not camera then return end
    if not tint then
        tint = camera.object:AddComponent(ScreenEffectDarken)
        paint = paint or engine.Material.Make("Hidden/ScreenTint")
        tint.material = paint
    end
    local beat = strength * (0.85 + 0.15 * math.sin(engine.Time.time * 5))
    tint.color = { r = 1 - (1 - pain.r) * beat, g = 1 - (1 - pain.g) * beat, b = 1 - (1 - pain.b) * beat, a = 1 }
end)

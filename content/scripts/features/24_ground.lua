-- A map's ground is fine near the player and coarse far away, and small things stand only round the player: the map hears
-- where that is, after each metre.

local at, map = nil, nil

engine.onFrame:Add(function()
    local me, now = zq.me and zq.me.eModel, ZQ.GlobalGenerator.mapCfgMgr
    if not me or engine.gone(me) or not now or engine.gone(now) or not now.isInit then at = nil return end
    local place = me:GetCurrentPosition()
    if at and map == now and math.abs(place[1] - at[1]) + math.abs(place[3] - at[3]) < 1 then return end
    at, map = place, now
    zq.send("UPDATE_CAMERA_POS", { pos = { x = place[1], y = place[2], z = place[3], w = 0 } })
end)

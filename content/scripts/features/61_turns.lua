-- Figures turn softly. Whoever walks looks a new way at once, and blows and effects go by that; what is seen catches up.

local function turn(actor, seconds)
    local view = actor.eModel and not engine.gone(actor.eModel) and actor.eModel.modelView
    if not view or engine.gone(view) then actor.seenYaw = nil return end
    local figure = view.transform
    local yaw = figure.parent.eulerAngles.y
    if actor.seenYaw == yaw then return end   -- as in the last frame
    local left = ((actor.seenYaw or yaw) - yaw + 180) % 360 - 180
    local step = math.max(math.abs(left) * 14, 300) * seconds   -- a large turn is hardly slower than a small one
    left = left > 0 and math.max(left - step, 0) or math.min(left + step, 0)
    actor.seenYaw = (yaw + left) % 360
    figure.localEulerAngles = { x = 0, y = left, z = 0 }
end

engine.onLateFrame:Add(function(seconds)
    for _, actor in pairs(zq.actors) do
        if actor.moveTo then turn(actor, seconds) end
    end
end)

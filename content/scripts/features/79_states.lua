-- Who burns or freezes shows it: flames and frost come out of the figure's own surface, for as long as the server says so.

local looks = { Burning = "burning", Chilled = "chilled" }

--- Figures put together from parts have a surface for each.
local function parts(actor) return actor.modelInfo and { "body", "leg" } or { "smdimport" } end

local function show(actor, look)
    for _, part in ipairs(parts(actor)) do
        actor.eModel:PlayEffect(look, { effect = look, path = "state/" .. look .. "_" .. part, mountType = 2 })
    end
end

local function refresh(message)
    local actor = zq.actors[message.id]
    if not actor or not actor.eModel then return end
    local before, now = actor.looks or {}, {}
    for _, buff in ipairs(message.buffs or {}) do
        local look = looks[buff.name]
        if look then now[look] = true end
    end
    for look in pairs(now) do if not before[look] then show(actor, look) end end
    for look in pairs(before) do if not now[look] then actor.eModel:StopEffect(look) end end
    actor.looks = now
end
zq.server.on("BUFFS", function(message) zq.afterBlows(message.id, function() refresh(message) end) end)

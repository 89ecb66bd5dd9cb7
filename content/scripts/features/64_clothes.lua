-- Players wear in the world what they chose in the wardrobe; until then what the server gives. The server tells the others.

local wardrobe = zq.panels.wardrobe

--- For the server: the wardrobe's choices by their keys. None before the first one.
function zq.server.look()
    local look = {}
    if not wardrobe.used() then return look end
    for key, choice in pairs(wardrobe.chosen) do look[key] = choice end
    look.pose, look.drawn = nil, nil   -- the mirror's alone
    return look
end

--- True when it is something else than before.
local function wear(player, look)
    local other = false
    for key, choice in pairs(look) do other = other or not player.look or player.look[key] ~= choice end
    if not other then return false end
    player.look = look
    for key, value in pairs(wardrobe.description(look)) do player[key] = value end
    return true
end

zq.extend(zq.Player, "describe", function(before, self, spawn)
    before(self, spawn)
    wear(self, spawn.look or {})
end)
zq.server.on("LOOK", function(look)
    local player = zq.actors[look.id]
    if player and wear(player, look.look or {}) then player.eModel:ChangeModel(player) end
end)

zq.extend(wardrobe, "onDestroy", function(before, self)
    before(self)
    local me = zq.me
    if not me or not me.eModel or engine.gone(me.eModel) or not wear(me, zq.server.look()) then return end
    me.eModel:ChangeModel(me)
    zq.server.send("LOOK", { look = me.look })
end)

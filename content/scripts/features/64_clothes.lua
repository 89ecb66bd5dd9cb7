-- The own player wears in the world what was chosen in the wardrobe; until then what the server gave.

local wardrobe, prefs = zq.panels.wardrobe, ZQ.Utility.PrefsUtil

local function wear(me)
    for key, value in pairs(wardrobe.description()) do me[key] = value end
end

zq.extend(zq.Player, "describe", function(before, self, spawn)
    before(self, spawn)
    if self == zq.me and prefs.GetInt("wardrobe_used", 0) == 1 then wear(self) end
end)

zq.extend(wardrobe, "onDestroy", function(before, self)
    before(self)
    local me = zq.me
    if not me or not me.eModel or engine.gone(me.eModel) or prefs.GetInt("wardrobe_used", 0) == 0 then return end
    wear(me)
    me.eModel:ChangeModel(me)
end)

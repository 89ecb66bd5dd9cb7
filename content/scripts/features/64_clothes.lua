-- The own player wears in the world what was chosen in the wardrobe; until then what the server gave.

local wardrobe, prefs = zq.panels.wardrobe, ZQ.Utility.PrefsUtil

local function wear(me)
    for key, value in pairs(wardrobe.description()) do me[key] = value end
end

local describe = zq.Player.describe
function zq.Player:describe(spawn)
    describe(self, spawn)
    if self == zq.me and prefs.GetInt("wardrobe_used", 0) == 1 then wear(self) end
end

local closed = wardrobe.onDestroy
function wardrobe:onDestroy()
    closed(self)
    local me = zq.me
    if not me or not me.eModel or engine.gone(me.eModel) or prefs.GetInt("wardrobe_used", 0) == 0 then return end
    wear(me)
    me.eModel:ChangeModel(me)
end

-- What figures carry, as the client reads it (docs/scripting.md, ChangeEquipsModel): where it is held, and where it is stowed.
local right, left = "HP_hand_right_item1", "HP_hand_left_item1"

--- A second one of a pair goes to the places with a 1.
local function held(id, place, stowed, more)
    local hang = { type = more and 1 or 0 }
    for _, key in ipairs { "attachHp", "attachMountHp", "attachHp2", "attachHp1", "attachMountHp1" } do hang[key] = place end
    for _, key in ipairs { "hangHp", "hangMountHp", "hangHp2", "hangHp1", "hangMountHp1" } do hang[key] = stowed end
    for key, value in pairs(more or {}) do hang[key] = value end
    return { modelId = id, primary = true, hangData = hang }
end

return {
    none = {},
    sword = { held(2001, right, "HP_waist_left") },
    sword_and_shield = { held(2001, right, "HP_waist_left"), held(2004, left, "HP_back") },
    great_sword = { held(2002, right, "HP_back_weapon") },
    staff = { held(2003, right, "HP_back_weapon") },
    two_swords = { held(2005, right, "HP_waist_left", { attachHp1 = left, hangHp1 = "HP_waist_right", attachMountHp1 = left, hangMountHp1 = "HP_waist_right" }) },
    wings = { modelId = 501, isWing = true, hangData = { attachHp = "HP_back", hangHp = "HP_back" } },
}

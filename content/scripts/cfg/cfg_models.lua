-- What the server's numbers of models look like: the fields that the client reads (docs/things.md).
-- Numbers that aren't here are models of their own: character/NUMBER.

local weapons = require "cfg.cfg_weapons"

--- A person put together from parts; each part is the number of a wardrobe.
local function person(clothes, weapon)
    return { modelInfo = { physique = 1, body = clothes, head = clothes, arm = clothes, leg = clothes, foot = clothes, eyeball = 1,
        hasGuild = clothes == 102 },   -- the star mages' rune floats over them
        weaponsInfo = weapon }
end

return {
    [101] = person(101, weapons.sword),   -- wanderer
    [102] = person(102, weapons.staff),   -- star mage
    [10001] = { modelId = 10001, isNpc = true, walkSpeed = 1.4 },
    [10002] = { modelId = 10002, isNpc = true, walkSpeed = 1.4 },
    [20001] = { modelId = 20001, hangHp = "HP_mount_sit", runHangHp = "HP_mount_run_sit", runSpeed = 8.6, wades = 0.7 },
    -- How high their names float, metres a second that their clips show, how far they are under water, and the milliseconds
    -- after which nothing is left of the dead.
    [30001] = { modelId = 30001, topLogoOffset = 1.45, runSpeed = 6, walkSpeed = 1.1, wades = 0.35 },   -- wolf
    [30002] = { modelId = 30002, topLogoOffset = 3.3, runSpeed = 1.8, girth = 0.75, wades = 0.8 },     -- golem
    [30003] = { modelId = 30003, topLogoOffset = 1.1, runSpeed = 2, wades = 0.25, delayDie = 1100 },   -- slime
    [30004] = { modelId = 30002, topLogoOffset = 5, runSpeed = 2.7, girth = 1.1, modelScale = 1.5, portrait = "golem", wades = 1.2 },   -- the warden
}

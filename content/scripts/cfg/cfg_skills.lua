-- What skills look like, by the number that the server tells. See docs/effects.md for the keys of an effect.
--   clip      of who uses it; a state of the figure's controller
--   effects   what is played, each with its `delay` after the beginning. `on`: "caster" (as without it) or "target".
--             `to` tells the effect whom it is for: "arc" flies in an arc to the feet, "chest" higher, "bolt" joins the two, "home" finds its way,
--             "soul" circles the target, "back" runs from the target to the caster, "blade" copies the caster's weapon
--   hit       when it lands; then `stop` holds both for so many seconds, `shake` shakes the camera, and `screen` lies over
--             the own player's picture when he is the one who is hit
--   glow      over the picture of the own player who uses it
--   images    seconds in which the caster leaves afterimages; `through`: runs through the target in so many seconds
--   light     a clip of the map's light, and how long it lasts
--   area      a warning on the ground: `type` 1 circle, 2 box ahead, 3 sector; `size` in metres, `width` in metres or degrees
--   sound     when it lands, instead of the blow's own
--   link      the effect by which it leaps from one to the next
-- Whom a skill touches is the server's matter: "skills" in its world.json.
local hand = "HP_hand_right_item1"

return {
    [1] = { name = "Slash", clip = "skill1", hit = 0.4, stop = 0.06, effects = { { path = "skill/slash", mountType = 3, duration = 1.1 } } },
    [2] = { name = "Fire ball", clip = "skill4", hit = 0.8, shake = "hit", screen = "screen/hurt", effects = {
        { path = "skill/fire_ball_cast", mountType = 1, bone = hand, duration = 0.5 },
        { path = "skill/fire_ball", to = "arc", delay = 0.4, duration = 2.4 },
    } },
    [3] = { name = "Lightning", clip = "skill4", hit = 0.32, stop = 0.05, shake = "hit", light = { "thunder", 1 }, effects = {
        { path = "skill/lightning_cast", mountType = 1, bone = hand, duration = 0.5 },
        { path = "skill/lightning", to = "bolt", delay = 0.3, duration = 0.45 },
    }, link = { path = "skill/lightning_link", to = "bolt", delay = 0.3, duration = 0.4 } },
    [4] = { name = "Volley", clip = "skill2", effects = { { path = "skill/arrow_volley", delay = 0.3, duration = 1.3 } } },
    [5] = { name = "Meteors", clip = "skill4", hit = 0.75, shake = "heavy", screen = "screen/hurt", effects = { { path = "skill/meteors", on = "target", mountType = 4, duration = 3.4 } } },
    [6] = { name = "Healing", clip = "skill4", glow = "screen/blessed", effects = { { path = "skill/heal", mountType = 2, duration = 1.8 } } },
    [7] = { name = "Shield", clip = "skill4", effects = { { path = "skill/shield", mountType = 2, duration = 2.5 } } },
    [8] = { name = "Whirl", clip = "skill3", hit = 0.45, stop = 0.05, effects = { { path = "skill/whirl", to = "blade", mountType = 2, duration = 1.5 } } },
    [9] = { name = "Harvest of souls", clip = "skill4", effects = { { path = "skill/souls", on = "target", to = "back", duration = 2.2 } } },
    [10] = { name = "Soul strike", clip = "skill4", effects = { { path = "skill/soul_strike", to = "soul", delay = 0.2, duration = 1.2 } } },
    [11] = { name = "Frost fan", clip = "skill4", hit = 0.4, area = { type = 3, size = 4.2, width = 76, seconds = 0.34, color = { r = 0.3, g = 0.6, b = 1, a = 0.8 } }, shake = "hit", screen = "screen/frozen", effects = { { path = "skill/frost_fan", mountType = 0, duration = 2.4 } } },
    [12] = { name = "Needles of ice", clip = "skill4", effects = { { path = "skill/frost_needles", mountType = 0, delay = 0.2, duration = 1.8 } } },
    [13] = { name = "Fan of knives", clip = "skill2", area = { type = 2, size = 5, width = 1.6, seconds = 0.3, color = { r = 0.35, g = 0.45, b = 1, a = 0.7 } }, effects = { { path = "skill/knife_fan", mountType = 0, delay = 0.2, duration = 1.4 } } },
    [14] = { name = "Poison", clip = "skill4", hit = 0.4, screen = "screen/cursed", effects = { { path = "skill/poison_cloud", on = "target", mountType = 4, duration = 5.2 } } },
    [15] = { name = "Ground slam", clip = "skill3", hit = 0.8, sound = "event:/Fx/World/Rocks", stop = 0.08, shake = "heavy", effects = { { path = "skill/ground_slam", mountType = 0, duration = 2.8 } } },
    [16] = { name = "Lunge", clip = "skill2", images = 0.3, through = 0.22, hit = 0.18, stop = 0.04, effects = { { path = "skill/lunge", mountType = 0, delay = 0.03, duration = 1 } } },
    [17] = { name = "Life drain", clip = "skill4", hit = 0.4, effects = { { path = "skill/life_drain", to = "bolt", delay = 0.25, duration = 1.25 } } },
    [18] = { name = "Serpents of shadow", clip = "skill4", hit = 0.9, stop = 0.05, shake = "hit", effects = { { path = "skill/serpents", on = "target", mountType = 4, duration = 2 } } },
    [19] = { name = "Spirit blade", clip = "skill2", hit = 0.72, stop = 0.05, shake = "hit", effects = { { path = "skill/spirit_blade", to = "home", duration = 1.6 } } },
    [20] = { name = "Judgement", clip = "skill3", hit = 0.6, stop = 0.08, shake = "heavy", effects = { { path = "skill/judgement", on = "target", to = "home", mountType = 4, duration = 2.2 } } },
    [21] = { name = "Thunder cloud", clip = "skill4", hit = 0.4, shake = "hit", light = { "thunder", 1 }, effects = { { path = "skill/thunder_cloud", on = "target", mountType = 4, delay = 0.2, duration = 2.2 } } },
    [101] = { name = "Bite", clip = "skill1", hit = 0.32, screen = "screen/hurt", effects = { { path = "monster/wolf_bite", on = "target", mountType = 2, duration = 0.8 } } },
    [102] = { name = "Spit", clip = "skill1", effects = { { path = "monster/slime_spit", to = "home", duration = 2.2 } } },
    [103] = { name = "Hail of stones", clip = "skill1", hit = 0.8, sound = "event:/Fx/World/Rocks", area = { on = "target", type = 1, size = 1.8, seconds = 0.8 }, shake = "hit", screen = "screen/hurt", effects = { { path = "monster/stone_hail", to = "home", duration = 3, isNoNeedNewCreate = true } } },
    [104] = { name = "Lash", clip = "skill1", hit = 0.4, effects = { { path = "monster/lash", to = "chest", delay = 0.22, duration = 1 } } },
    [105] = { name = "Swarm", hit = 0, effects = {} },
    [106] = { name = "Quake", clip = "skill2", hit = 0.8, sound = "event:/Fx/World/Rocks", stop = 0.06, area = { type = 1, size = 4, seconds = 0.8 }, shake = "heavy", screen = "screen/hurt", effects = { { path = "skill/ground_slam", mountType = 0, duration = 2.8, scale = { 1.5, 1.5, 1.5 } } } },
    -- What a model strikes with, in turn.
    blows = {
        [101] = { 1, 1, 16, 15, 1, 8, 19, 13, 20 },   -- wanderer
        [102] = { 2, 12, 3, 17, 11, 5, 18, 21 },   -- star mage
        [30001] = { 101 }, [30002] = { 103 }, [30003] = { 102 }, [30004] = { 103 }, [35102] = { 105 },
    },
}

-- Skills: whoever strikes shows the effects of cfg/cfg_skills.lua.
--
--     zq.skills.play(caster, 2, target)     -- actors, as in features/67_fights.lua; the target may be missing

local cfg = require "cfg/cfg_skills"
local skills = { played = 0 }
zq.skills = skills

--- What an effect wants to know of the two, under the names that its view reads.
local aims = {
    arc = function(_, target) return { bezierPathInfo = { target = target } } end,
    bolt = function(caster, target) return { zhangxinleiInfo = { start = caster, target = target } } end,
    home = function(_, target) return { EffectSelfMoveBaseTarget = target, EffectSelfMoveBase = true } end,
    soul = function(_, target) return { youhunInfo = { target = target } } end,
    back = function(caster) return { flyTarget = caster:GetBone("HP_body_hit"), flySpeed = 9, flyDelay = 0.35 } end,
    blade = function() return { pilihuixuanzhanInfo = { modelId = 2002, path = "models/gear/great_sword.glb" } } end,
}

--- The number of somebody's next blow.
function skills.next(actor)
    local blows = cfg.blows[actor.model] or { 1 }
    actor.blows = (actor.blows or 0) + 1
    return blows[(actor.blows - 1) % #blows + 1]
end

function skills.play(caster, number, target)
    local skill = cfg[number] or cfg[1]
    local from, to = caster.eModel, target and target.eModel
    if skill.clip then from:PlaySkillAnim(skill.clip, 0.05, 1, true) end
    for _, effect in ipairs(skill.effects) do
        local owner = effect.on == "target" and to or from
        if to or not effect.to or effect.to == "blade" then
            skills.played = skills.played + 1
            local description = effect.to and aims[effect.to](from, to) or {}
            for key, value in pairs(effect) do description[key] = value end
            description.effect = effect.path
            description.instanceId = skills.played
            owner:PlayEffect(skill.name, description)
        end
    end
    if skill.screen and target and target == zq.me then
        to:PlayScreenEffect("struck", { effect = skill.screen, path = skill.screen, mountType = 5, priority = 1, fadeinTime = 0.05, fadeoutTime = 0.4, lastTime = 0.15 })
    end
end

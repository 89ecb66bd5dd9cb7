-- Skills: the entity that strikes shows the effects of cfg/cfg_skills.lua.
--
--     zq.skills.play(caster, 2, target)     -- actors, as in features/67_fights.lua; the target may be missing

local cfg = require "cfg/cfg_skills"
local skills = { played = 0 }
zq.skills = skills

--- What an effect wants to know of the two, under the names that its view reads.
local aims = {
    arc = function(_, target) return { bezierPathInfo = { target = target } } end,
    chest = function(_, target)
        local at = target:GetClientPos()
        return { bezierPathInfo = { targetPos = { x = at.x, y = at.y + 0.9, z = at.z } } }
    end,
    bolt = function(caster, target) return { zhangxinleiInfo = { start = caster, target = target } } end,
    home = function(_, target) return { EffectSelfMoveBaseTarget = target, EffectSelfMoveBase = true } end,
    soul = function(_, target) return { youhunInfo = { target = target } } end,
    back = function(caster) return { flyTarget = caster:GetBone("HP_body_hit"), flySpeed = 9, flyDelay = 0.35 } end,
    blade = function() return { pilihuixuanzhanInfo = { modelId = 2002, path = "models/gear/great_sword.glb" } } end,
}

function skills.look(number) return cfg[number] or cfg[1] end

-- --- how far they reach, as the server says ---

local rules = {}
zq.server.on("SKILLS", function(message)
    rules = {}
    for _, rule in ipairs(message.skills or {}) do rules[rule.number] = rule end
end)

--- Metres between who strikes and the target.
function skills.reach(number) return rules[number] and rules[number].reach or 6 end

--- Which of many places a skill touches that goes from one place to another, the nearest to who strikes first. The places have
--- x and z.
function skills.touched(number, from, to, places)
    local rule, yaw, found = rules[number] or {}, math.atan2(to.x - from.x, to.z - from.z), {}
    local size, width, most = (rule.size or 0) + 0.5, rule.width or 0, rule.shape == "leaps" and 1 + rule.width or 1e9
    if (rule.shape or "") == "" then size, most = 1, 1 end
    for _, place in ipairs(places) do
        local x, z = place.x - from.x, place.z - from.z
        local away, ahead, aside = math.sqrt(x * x + z * z), x * math.sin(yaw) + z * math.cos(yaw), math.abs(x * math.cos(yaw) - z * math.sin(yaw))
        local meets
        if rule.shape == "ring" then meets = away <= size
        elseif rule.shape == "fan" then meets = away <= size and math.deg(math.atan2(aside, ahead)) <= width / 2
        elseif rule.shape == "line" then meets = ahead > 0 and ahead <= size and aside <= width / 2 + 0.5
        else meets = math.sqrt((place.x - to.x) ^ 2 + (place.z - to.z) ^ 2) <= size end
        if meets then found[#found + 1] = { place = place, away = away } end
    end
    table.sort(found, function(a, b) return a.away < b.away end)
    for i, one in ipairs(found) do found[i] = i <= most and one.place or nil end
    return found
end

--- The number of an entity's next blow.
function skills.next(actor)
    local blows = cfg.blows[actor.model] or { 1 }
    actor.blows = (actor.blows or 0) + 1
    return blows[(actor.blows - 1) % #blows + 1]
end

--- Afterimages of a figure for so many seconds. They are as it looks now: a new component for each time.
local function leaveImages(entity, seconds)
    local ghost = entity.model:AddComponent(GhostShadow)
    ghost.isEveryNewMesh, ghost.nextCreateIntervalTime, ghost.lifeTime = true, 0.05, 0.32
    ghost.isAddCharacterAlphaCtrl, ghost.shaderName, ghost.mainColorName = true, "SRP/Effect/Afterimage", "_TintColor"
    ghost:Open()
    engine.start(function()
        engine.wait(seconds)
        if engine.gone(ghost) then return end
        ghost:Close()
        engine.wait(ghost.lifeTime)
        if not engine.gone(ghost) then engine.SceneObject.Destroy(ghost) end
    end)
end

--- The own player runs through its target and turns round behind it, as far as the way is free. The server hears of it as
--- of any other step.
local function runThrough(me, target, seconds)
    local from, at = me:GetClientPos(), target:GetClientPos()
    local x, z = at.x - from.x, at.z - from.z
    local away = math.max(math.sqrt(x * x + z * z), 0.1)
    local part = math.min(away + 2.1, 6) / away
    local yaw = math.deg(math.atan2(-x, -z))
    local to = me:GetMoveSkillPos({ from.x, from.y, from.z }, { from.x + x * part, at.y, from.z + z * part, yaw })
    engine.start(function()
        local begun = engine.Time.time
        repeat
            engine.wait()
            if engine.gone(me) then return end
            local t = math.min((engine.Time.time - begun) / seconds, 1)
            local now = t < 1 and yaw + 180 or yaw
            local px, pz = from.x + (to[1] - from.x) * t, from.z + (to[3] - from.z) * t
            me:ForceSyncPosition2(px, me:GetMapHeight(px, from.y, pz), pz, now)
        until t == 1
    end)
end

--- The sky darkens and flashes with the skill, on maps that have such a light; their "root" has its clips.
local lightEnds = 0
local function changeLight(clip, seconds)
    local root = engine.SceneObject.FindActive("root")
    local view = root and root:GetComponent(ZQ.FwGame.SceneEffectView)
    if not view then return end
    view:PlayEffect(zq.night.on and clip .. "_night" or clip, zq.night.on and 1 or 0)
    lightEnds = engine.Time.time + seconds
    engine.start(function()
        engine.wait(seconds)
        if engine.Time.time >= lightEnds - 0.01 and not engine.gone(view) then view:StopEffect() end
    end)
end

--- Shows on the ground where it will strike, for as long as that is to come.
local red = { r = 0.94, g = 0.25, b = 0.16, a = 0.8 }
local function warn(area, owner)
    local shown = SkillUtility.GetAreaObject { type = area.type, arg1 = area.size, arg2 = area.width or 0, parent = owner.model.transform, color = area.color or red }
    engine.start(function()
        engine.wait(area.seconds)
        if not engine.gone(shown) then engine.SceneObject.Destroy(shown) end
    end)
end

--- How an effect that lies on the ground has to lean on a slope, for who looks to `yaw`.
local function lean(entity, yaw)
    local at = entity:GetClientPos()
    local function height(x, z) return entity:GetMapHeight(at.x + x, at.y, at.z + z) end
    local x, z = (height(-1, 0) - height(1, 0)) / 2, (height(0, -1) - height(0, 1)) / 2   -- the ground's normal, with y = 1
    if x * x + z * z < 0.0001 or x * x + z * z > 0.5 then return end   -- flat, or a ledge
    local s, c, long = math.sin(math.rad(yaw)), math.cos(math.rad(yaw)), math.sqrt(1 + x * x + z * z)
    return { x = math.deg(math.atan2(x * s + z * c, 1)), y = yaw, z = -math.deg(math.asin((x * c - z * s) / long)) }
end

--- Lights cost more than all the rest of an effect: the own player's skills have theirs, and of the others' two at a time.
local lit, shining = {}, {}
function zq.Actor:onLoadedEffect(_, id)
    local own = lit[id]
    lit[id] = nil
    if own == nil then return end
    local now, place = engine.Time.time, self.eModel:GetEffect(id)
    for i = #shining, 1, -1 do if shining[i] <= now then table.remove(shining, i) end end
    local on = own or #shining < 2
    if on and not own then shining[#shining + 1] = now + 1 end
    for _, light in ipairs(place and place.object:GetComponentsBelow(engine.Light, true) or {}) do light.enabled = on end
end

local function playEffect(skill, effect, from, to, delay)
    local owner = effect.on == "target" and to or from
    if not to and effect.to and effect.to ~= "blade" then return end
    skills.played = skills.played + 1
    lit[skills.played] = zq.me ~= nil and (from == zq.me.eModel or to == zq.me.eModel)
    local description = effect.to and aims[effect.to](from, to) or {}
    for key, value in pairs(effect) do description[key] = value end
    description.effect, description.instanceId, description.delay = effect.path, skills.played, (effect.delay or 0) + (delay or 0)
    local figure = owner.modelView
    local up = figure and figure.transform.localPosition.y or 0
    if up ~= 0 and (effect.mountType == 2 or effect.mountType == 3) then description.position = { x = 0, y = up, z = 0 } end   -- who flies
    if not effect.to and not effect.rotation and not effect.bone then
        local turns = effect.mountType ~= 2 and effect.mountType ~= 4   -- as its owner does
        description.rotation = lean(owner, turns and owner:GetCurrentPosition()[4] or 0)
        if description.rotation and effect.mountType == 3 then description.rotation.y = 0 end   -- it hangs on its owner
    end
    owner:PlayEffect(skill.name, description)
end

-- The moment when it hits: both stand still for an instant, and the picture shakes.
zq.listen("BLOW_LANDS", function(blow)
    local skill, attacker, target = blow.skill, blow.attacker, blow.target
    if not skill then return end
    for _, actor in ipairs { attacker, target } do
        if skill.stop and not engine.gone(actor.eModel) then actor.eModel:FrameFreeze(skill.stop) end
    end
    if blow.beside and target ~= zq.me then return end   -- one shake is enough
    if skill.shake and (attacker == zq.me or target == zq.me) then zq.send("CAMERA_SHAKE", skill.shake) end
    if skill.screen and target == zq.me then
        target.eModel:PlayScreenEffect("struck", { effect = skill.screen, path = skill.screen, mountType = 5, priority = 1, fadeinTime = 0.05, fadeoutTime = 0.4, lastTime = 0.15 })
    end
end)

--- A blow goes on from whom it met last to the next one. Answers the seconds that this takes.
function skills.leap(blow, target)
    local from = blow.last or blow.target
    if not blow.skill.link or not target or not from or engine.gone(from.eModel) then return 0 end
    blow.leaps, blow.last = (blow.leaps or 0) + 1, target
    playEffect(blow.skill, blow.skill.link, from.eModel, target.eModel, 0.1 * blow.leaps)
    return 0.1 * blow.leaps
end

function skills.play(caster, number, target)
    local skill = skills.look(number)
    local from, to = caster.eModel, target and target.eModel
    if skill.clip then from:PlaySkillAnim(skill.clip, 0.05, 1, true) end
    if skill.images then leaveImages(from, skill.images) end
    if skill.through and to and caster == zq.me then runThrough(from, to, skill.through) end
    if skill.area and (to or skill.area.on ~= "target") then warn(skill.area, skill.area.on == "target" and to or from) end
    if skill.light and (caster == zq.me or target == zq.me) then changeLight(unpack(skill.light)) end
    for _, effect in ipairs(skill.effects) do playEffect(skill, effect, from, to) end
    if skill.glow and caster == zq.me then
        from:PlayScreenEffect("glow", { effect = skill.glow, path = skill.glow, mountType = 5, priority = 0, fadeinTime = 0.3, fadeoutTime = 0.6, lastTime = 0.5 })
    end
end

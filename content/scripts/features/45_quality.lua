-- How finely the game is drawn, from the best to the cheapest level. Each is an asset: content/quality/NAME.asset.
--
--     zq.quality.set("middle")          -- kept on the device
--     zq.quality.level                  -- nil: resources/Data/pipeline.asset holds, as at the first start

local quality = { levels = { "highest", "high", "middle", "low", "lowest" }, first = 2 }
zq.quality = quality
local prefs = ZQ.Utility.PrefsUtil
local swinging = { 160, 80, 40, 16, 0 }   -- bones of capes, scarves and braids that swing at once

--- Its place in the list; nil: the level of the first start.
function quality.number(level)
    for number, name in ipairs(quality.levels) do
        if name == level then return number end
    end
    return quality.first
end

--- Where nothing throws a shadow, a dark spot keeps figures on the ground.
function quality.ground(actor)
    local entity = actor.eModel
    if not entity or engine.gone(entity) then return end
    entity:StopEffect("spot")
    if quality.level == "lowest" then entity:PlayEffect("spot", { effect = "spot", path = "ambient/spot", mountType = 2 }) end
end

function quality.set(level)
    local request = Framework.ResourceManager.LoadAsset("quality/" .. level .. ".asset")
    if not request or not request.res then return engine.error("no quality level " .. tostring(level)) end
    engine.Rendering.SetPipelineAsset(request.res)
    quality.held, quality.level = request, level   -- the one before goes with its request
    for _, actor in pairs(zq.actors) do if actor.pace then quality.ground(actor) end end   -- who walks
    prefs.SetString("Quality", level)
    local number = quality.number(level)
    ZQ.Utility.RenderQuality.GlobalQualityLevel = number   -- what the client's own passes and screen effects go by
    SpringBoneContainer.maxBoneCount = swinging[number]
    prefs.SetInt("performanceLevel", number)   -- what scenes leave out, see GraphicQualityAdapter
    prefs.SetInt("qualityEffect", number <= 3 and 1 or 0)   -- whether fast movements blur the picture
    GraphicQualityAdapter.RefreshAllImmediatelyAdapter()
end

SpringBoneContainer.maxBoneCount = swinging[quality.first]
zq.listen("CHANGE_SCENE", function(scene)   -- before the first one no asset can be read
    local kept = prefs.GetString("Quality", "")
    if scene == "login" and kept ~= "" and kept ~= quality.level then quality.set(kept) end
end)

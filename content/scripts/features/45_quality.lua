-- How finely the game is drawn. The levels are assets: content/quality/NAME.asset.
--
--     zq.quality.set("middle")          -- high, middle, low; kept on the device
--     zq.quality.level                  -- nil: resources/Data/pipeline.asset holds, as at the first start

local quality = { levels = { "high", "middle", "low" } }
zq.quality = quality
local prefs = ZQ.Utility.PrefsUtil
local decoration = { high = 1, middle = 3, low = 4 }   -- what scenes leave out, see GraphicQualityAdapter

function quality.set(level)
    local request = Framework.ResourceManager.LoadAsset("quality/" .. level .. ".asset")
    if not request or not request.res then return engine.error("no quality level " .. tostring(level)) end
    engine.Rendering.SetPipelineAsset(request.res)
    quality.held, quality.level = request, level   -- the one before goes with its request
    prefs.SetString("Quality", level)
    prefs.SetInt("performanceLevel", decoration[level] or 1)
    GraphicQualityAdapter.RefreshAllImmediatelyAdapter()
end

local kept = prefs.GetString("Quality", "")
if kept ~= "" then quality.set(kept) end

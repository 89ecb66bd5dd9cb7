-- Night falls over a map: the sun becomes the moon, lamps and windows glow.
--
--     zq.night.set(true)                -- over three seconds; a second argument says over how many
--     zq.send("NIGHT", true)            -- the same
--     zq.night.on                       -- whether it is, or is becoming, night

local night = { on = false }
zq.night = night
local path = "level/town/night.mat"

local looks = {
    [true] = {
        moon = { r = 0.62, g = 0.74, b = 1, a = 1 }, intensity = 0.5, turn = { x = 38, y = 205, z = 0 },
        ambientSky = { r = 0.27, g = 0.33, b = 0.55, a = 1 }, ambientEquator = { r = 0.22, g = 0.24, b = 0.38, a = 1 },
        ambientGround = { r = 0.15, g = 0.14, b = 0.2, a = 1 }, fogColor = { r = 0.13, g = 0.17, b = 0.31, a = 1 },
        emissionIntensity = 1, lamps = 11, reach = 10,
    },
}
--- Maps with baked light: the ground round lamps and windows shines by night. content/generate/valley.py bakes it.
local baked = { valley = { [false] = "valley", [true] = "valley_night" } }
local names = { "ambientSky", "ambientEquator", "ambientGround", "fogColor", "emissionIntensity" }

local function between(a, b, t)
    if type(a) == "number" then return a + (b - a) * t end
    return { r = a.r + (b.r - a.r) * t, g = a.g + (b.g - a.g) * t, b = a.b + (b.b - a.b) * t, a = 1 }
end

local function lamps()
    local all, lights = {}, engine.SceneObject.FindActive("Light")
    for _, light in ipairs(lights and lights:GetComponentsBelow(engine.Light) or {}) do
        if light.object.name == "Lamp" then all[#all + 1] = light end
    end
    return all
end
--- By day a scene may have mist and a light of its own around figures; the night has its own.
local function noteScene(day)
    local scene = GlobalSceneData.Instance
    if scene then day.scene, day.mist, day.figures = scene, scene.useHeightFog, scene.useCharactorLight end
end
local function showScene(day, on)
    if not day.scene or engine.gone(day.scene) then return end
    day.scene.useHeightFog, day.scene.useCharactorLight = day.mist and not on, day.figures and not on
end

--- The day is what the level came with.
local function noteDay(settings)
    local sun, first = settings.sun, lamps()[1]
    local day = { moon = sun.color, intensity = sun.intensity, turn = sun.transform.eulerAngles, sky = settings.skybox,
        lamps = first and first.intensity or 1, reach = first and first.range or 6 }
    for _, name in ipairs(names) do day[name] = settings[name] end
    noteScene(day)
    return day
end

function night.set(on, seconds)
    local settings = engine.RenderSettings
    if not settings.sun or night.on == on or zq.maps.name == "cavern" then return end   -- down there it is always dark
    night.on = on
    local clouds = SkyboxHelper.instance and SkyboxHelper.instance.transform.object   -- of a map whose sky is layers
    local places = engine.SceneObject.FindActive("Places") or night.places   -- a map's areas bring the light of day
    if on and places then
        night.places = places
        places:SetActive(false)
    end
    night.sky = night.sky or Framework.ResourceManager.LoadAsset(path)
    local from, to, sun, all = looks[not on], looks[on], settings.sun, lamps()
    local maps, shines = baked[zq.maps.name], not on
    local function show(t)
        for _, name in ipairs(names) do settings[name] = between(from[name], to[name], t) end
        -- The one light goes down before the other rises.
        local late = t > 0.5
        local now = late and to or from
        if maps and shines ~= (late == on) then
            shines = late == on
            ZQ.AppFacade.gameManager:SetLightMap(maps[shines])
        end
        sun.color, sun.transform.eulerAngles = now.moon, now.turn
        sun.intensity = now.intensity * math.abs(2 * t - 1)
        settings.skybox = late == on and night.sky.res or looks[false].sky
        showScene(looks[false], late == on)
        if clouds then clouds:SetActive(late ~= on) end
        for _, lamp in ipairs(all) do
            lamp.intensity, lamp.range = between(from.lamps, to.lamps, t), between(from.reach, to.reach, t)
            local beam = lamp.transform:Find("Beam")
            if beam then beam.object:SetActive(late == on) end
        end
    end
    engine.start(function()
        local begun, length, day = engine.Time.time, seconds or 3, looks[false]
        while night.on == on and day == looks[false] do
            local t = length > 0 and math.min((engine.Time.time - begun) / length, 1) or 1
            show(t)
            if t == 1 and engine.Time.time - begun > 5 then break end   -- areas that were left fade for a while
            engine.wait()
        end
        if not on and night.on == on and night.places and not engine.gone(night.places) then night.places:SetActive(true) end
    end)
end

zq.listen("NIGHT", function(on) night.set(on and true or false) end)
-- Each map begins by day.
zq.listen("CHANGE_SCENE", function() night.on, night.places, looks[false] = false, nil, nil end)
zq.listen("ENTERED", function() if engine.RenderSettings.sun then looks[false] = noteDay(engine.RenderSettings) end end)

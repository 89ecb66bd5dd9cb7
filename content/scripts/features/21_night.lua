-- Night falls over the town: the sun becomes the moon, lamps and windows glow.
--
--     zq.town.setNight(true)            -- over three seconds; a second argument says over how many
--     zq.send("NIGHT", true)            -- the same
--     zq.town.night                     -- whether it is, or is becoming, night

local town = zq.town
local path = "level/town/night.mat"

local looks = {
    [true] = {
        moon = { r = 0.62, g = 0.74, b = 1, a = 1 }, intensity = 0.5, turn = { x = 38, y = 205, z = 0 },
        ambientSky = { r = 0.27, g = 0.33, b = 0.55, a = 1 }, ambientEquator = { r = 0.22, g = 0.24, b = 0.38, a = 1 },
        ambientGround = { r = 0.15, g = 0.14, b = 0.2, a = 1 }, fogColor = { r = 0.13, g = 0.17, b = 0.31, a = 1 },
        emissionIntensity = 1, lamps = 11, reach = 10,
    },
}
local names = { "ambientSky", "ambientEquator", "ambientGround", "fogColor", "emissionIntensity" }

local function between(a, b, t)
    if type(a) == "number" then return a + (b - a) * t end
    return { r = a.r + (b.r - a.r) * t, g = a.g + (b.g - a.g) * t, b = a.b + (b.b - a.b) * t, a = 1 }
end

--- The day is what the level came with.
local function lamps()
    local all, lights = {}, engine.SceneObject.FindActive("Light").transform
    for i = 0, lights.childCount - 1 do
        local light = lights:GetChild(i):GetComponent(engine.Light)
        if light and lights:GetChild(i).name == "Lamp" then all[#all + 1] = light end
    end
    return all
end
local function noteDay(settings)
    local sun, first = settings.sun, lamps()[1]
    local day = { moon = sun.color, intensity = sun.intensity, turn = sun.transform.eulerAngles, sky = settings.skybox,
        lamps = first and first.intensity or 1, reach = first and first.range or 6 }
    for _, name in ipairs(names) do day[name] = settings[name] end
    return day
end

function town.setNight(night, seconds)
    local settings = engine.RenderSettings
    if not settings.sun or (town.night or false) == night then return end
    town.night = night
    looks[false] = looks[false] or noteDay(settings)
    town.nightSky = town.nightSky or Framework.ResourceManager.LoadAsset(path)
    local from, to, sun, all = looks[not night], looks[night], settings.sun, lamps()
    local function show(t)
        for _, name in ipairs(names) do settings[name] = between(from[name], to[name], t) end
        -- The one light goes down before the other rises.
        local late = t > 0.5
        local now = late and to or from
        sun.color, sun.transform.eulerAngles = now.moon, now.turn
        sun.intensity = now.intensity * math.abs(2 * t - 1)
        settings.skybox = late == night and town.nightSky.res or looks[false].sky
        for _, lamp in ipairs(all) do
            lamp.intensity, lamp.range = between(from.lamps, to.lamps, t), between(from.reach, to.reach, t)
        end
    end
    engine.start(function()
        local begun, length = engine.Time.time, seconds or 3
        while town.night == night and not town.left do
            local t = length > 0 and math.min((engine.Time.time - begun) / length, 1) or 1
            show(t)
            if t == 1 then break end
            engine.wait()
        end
    end)
end

zq.listen("NIGHT", function(night) town.setNight(night and true or false) end)
zq.listen("ENTERED", function() town.night, looks[false] = nil, nil end)   -- a town that was loaded anew begins by day

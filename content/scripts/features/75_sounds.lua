-- What the player hears: music, steps, the interface. The events are described in content/sounds/game.bank.
--
--     zq.sounds.play("event:/UI/ui_coin")                          -- at the ear
--     zq.sounds.music("event:/Music/Fight")                        -- in place of what plays; nil ends it

local sounds = {}
zq.sounds = sounds

local buses = { Music = "bus:/Music", Effects = "bus:/Effects", Voices = "bus:/Voices" }
local function mixer() return ZQ.AppFacade.audioManager end

function sounds.play(event)
    local good, problem = pcall(function() mixer():PlayOneShot(event) end)
    if not good then engine.warn(tostring(problem)) end
end

-- --- volumes, as the settings keep them ---

local function setVolume(name, value) mixer():SetAudioVolume(value, buses[name]) end
zq.listen("VOLUME_CHANGED", function(changed) setVolume(changed.name, changed.value) end)
zq.listen("CHANGE_SCENE", function(scene)   -- by the first of them the sounds are there
    for name in pairs(buses) do setVolume(name, zq.volume(name)) end
end)

-- --- music, by place; the player carries it ---

local tunes = {}   -- by map, where it isn't the town's
local place, fighting

function sounds.music(event)
    local player = ZQ.Entites.EntityMainPlayer.p
    if not player or engine.gone(player) then return end
    if event then player:PlayBGM(event, {}) else player:StopBGM() end
end
local function choose()
    sounds.music(fighting and "event:/Music/Fight" or tunes[place] or "event:/Music/Town")
end
zq.listen("MAIN_PLAYER_CREATE", choose)

local calm = 0   -- when the last blow is forgotten
zq.server.on("HIT", function(hit)
    if not zq.me or (hit.attacker ~= zq.me.id and hit.target ~= zq.me.id) then return end
    calm = engine.Time.time + 12
    if not fighting then fighting = true choose() end
end)
engine.onFrame:Add(function()
    if fighting and engine.Time.time > calm then fighting = false choose() end
end)

-- --- steps: what the ground is made of, by the picture that the maps bring ---

local ground = ZQ.AppFacade.footstepsManager
ground:InitFootstepsInfo({
    { surfaceMaterial = "null", soundEffect = 0 }, { surfaceMaterial = "grass", soundEffect = 0 },
    { surfaceMaterial = "stone", soundEffect = 1 }, { surfaceMaterial = "slate", soundEffect = 1 },
    { surfaceMaterial = "sand", soundEffect = 2 }, { surfaceMaterial = "snow", soundEffect = 2 },
    { surfaceMaterial = "wood", soundEffect = 3 },
}, "Boots")

zq.listen("ENTERED", function(name)
    place = name
    local picture = Framework.ResourceManager.LoadAsset("level/" .. name .. "/surfaces.png", engine.Texture).res
    ground:InitSceneInfo(picture and { min = { 0, 0, 0 }, max = { 256, 0, 256 } } or nil, picture)
    choose()
end)

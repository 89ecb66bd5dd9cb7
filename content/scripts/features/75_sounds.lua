-- What the player hears: music, steps, blows. The events are described in content/sounds/game.bank.
--
--     zq.sounds.music("event:/Music/Fight")                        -- in place of what plays; nil ends it

local sounds = zq.sounds

local buses = { Music = "bus:/Music", Effects = "bus:/Effects", Voices = "bus:/Voices" }
local function mixer() return ZQ.AppFacade.audioManager end

-- --- volumes, as the settings keep them ---

local function setVolume(name, value) mixer():SetAudioVolume(value, buses[name]) end
zq.listen("VOLUME_CHANGED", function(changed) setVolume(changed.name, changed.value) end)
zq.listen("CHANGE_SCENE", function(scene)   -- by the first of them the sounds are there
    for name in pairs(buses) do setVolume(name, zq.volume(name)) end
end)

-- --- music, by place; the player carries it ---

local tunes = {}   -- by map, where it isn't the town's
local inns = { town = { x = 0, y = 1.5, z = 18.5 } }   -- the middle of a room where somebody plays; there the map's own tune is silent
local place, fighting, listening

function sounds.music(event)
    local player = ZQ.Entites.EntityMainPlayer.p
    if not player or engine.gone(player) then return end
    if event then player:PlayBGM(event, {}) else player:StopBGM() end
end
local function choose()
    sounds.music(fighting and "event:/Music/Fight" or tunes[place] or "event:/Music/Town")
end

--- At a place of the world, for what no figure does.
function sounds.at(event, place)
    local object = engine.SceneObject.New(event)
    object.transform.position = place
    local emitter = object:AddComponent(engine.AudioEmitter)
    emitter.event = event
    emitter:Play()
    engine.start(function()
        engine.wait(5)
        if not engine.gone(object) then engine.SceneObject.Destroy(object) end
    end)
end

-- The music fills the room, and is heard before its door; while it plays the player hears nothing else that plays for him.
local tavern = 1   -- the trigger's number, for the client
local function listen()
    local player, room = ZQ.Entites.EntityMainPlayer.p, inns[place]
    if not player or engine.gone(player) then return end
    local at, near = player:GetClientPos(), false
    if room and not fighting then near = (at.x - room.x) ^ 2 + (at.z - room.z) ^ 2 < (listening and 9.5 or 8) ^ 2 end
    if near == listening then return end
    listening = near
    if near then
        sounds.music(nil)
        player:PlayAudioAt("event:/Music/Tavern", room, {}, true, 0, tavern, 2)
    else
        player:StopAudioById(tavern)
        choose()
    end
end
engine.onFrame:Add(listen)

local calm = 0   -- when the last blow is forgotten
zq.listen("BLOW_STRIKES", function(blow)
    if blow.attacker ~= zq.me and blow.target ~= zq.me then return end
    calm = engine.Time.time + 12
    if not fighting then fighting = true choose() end
end)

-- --- blows: heard when they begin, and when they land; a monster has a voice of its own ---

local voices = { [30001] = "Wolf", [30002] = "Golem", [30003] = "Slime", [35102] = "Slime" }   -- by model
local function from(actor, event) if actor.eModel and not engine.gone(actor.eModel) then actor.eModel:PlaySpecifiedAudio(event) end end
local function say(actor, what, otherwise)
    local voice = voices[actor.modelId]
    from(actor, voice and ("event:/Fx/Monster/%s/%s"):format(voice, what) or "event:/Fx/Character/" .. otherwise)
end
local function isSpell(skill) return skill.clip == "skill4" end
zq.listen("BLOW_STRIKES", function(blow) say(blow.attacker, "Attack", isSpell(blow.skill) and "Magic" or "Swing") end)
zq.listen("BLOW_LANDS", function(blow)
    local skill, target = blow.skill, blow.target
    if not skill or blow.damage <= 0 then return end
    if blow.beside and not skill.link and target ~= zq.me then return end   -- one that meets many at once is heard once
    local blunt = isSpell(skill) or voices[blow.attacker.modelId]
    from(target, skill.sound or "event:/Fx/Character/" .. (blunt and "Hit" or "Sword"))
    say(target, "Hurt", "Hurt")
end)
engine.onFrame:Add(function()
    if fighting and engine.Time.time > calm then fighting = false choose() end
end)

zq.extend(zq.Player, "setSwim", function(before, self, swims)
    before(self, swims)
    if swims then from(self, "event:/Fx/Character/Splash") end
end)

-- --- the wind: it grows with the height ---

local windy = { valley = 2, cove = 0, plain = 0 }   -- maps under the open sky: the height at which it is a breeze
local function blow()
    local player = ZQ.Entites.EntityMainPlayer.p
    if not windy[place] or not player or engine.gone(player) then return end
    player:SetAudioBoundHeight(player:PlayAudioBind("event:/Fx/Weather/Wind", {}, true), windy[place])
end

zq.listen("OWN_PLAYER", function()
    place, listening = zq.maps.name, false
    choose()
    blow()
end)

-- --- steps: what the ground is made of ---

local ground = ZQ.AppFacade.footstepsManager
local records = {
    grass = 0, stone = 1, slate = 1, sand = 2, snow = 2, wood = 3, ocean = 2,   -- the event's parameter "Surface"
}
local pictured = {   -- maps with a picture of their surfaces, and the corners that it lies between; the others are all of stone
    valley = { 0, 256 }, cove = { 0, 256 }, town = { -30, 30 },
}
local picture   -- lives as long as somebody holds what asked for it

zq.listen("OWN_PLAYER", function()
    if not ground then return end   -- the sandbox has none
    local corners = pictured[zq.maps.name]
    local list = { { surfaceMaterial = "null", soundEffect = corners and records.grass or records.stone } }
    for surface, sound in pairs(records) do list[#list + 1] = { surfaceMaterial = surface, soundEffect = sound } end
    ground:InitFootstepsInfo(list, "Boots")
    picture = corners and Framework.ResourceManager.LoadAsset("level/" .. zq.maps.name .. "/surfaces.png", engine.Texture)
    if not corners then return ground:InitSceneInfo(nil, nil) end
    ground:InitSceneInfo({ min = { corners[1], 0, corners[1] }, max = { corners[2], 0, corners[2] } }, picture.res)
end)

zq.listen("ENTERED", function(name)
    place = name
    local fountain = engine.SceneObject.FindActive("fountain")
    if fountain then
        local water = fountain:AddComponent(engine.AudioEmitter)
        water.event = "event:/Fx/World/Fountain"
        water:Play()
    end
    choose()
end)

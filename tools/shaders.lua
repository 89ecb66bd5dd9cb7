-- What tools/shaders plays: a short way through the game, at the level of quality LEVEL. What was drawn with on it is kept,
-- and beside it general programs for these materials in each light that the game has: a tour can't meet all of them.
dofile "tests/play/support/steps.lua"
local level = os.getenv "LEVEL"
resize(320, 180)
step(0.1)
wait("zq.loginAsked", 60)
if level ~= "high" then game("zq.quality.set(...)", level) end
enter "Ann"
resize(160, 90)
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel.modelView:IsAllTaskFinished()", 120)
seconds(1)

--- Through the portal of this name at x, z.
local function through(portal, map, x, z)
    draw(false)
    leap(x, z)
    seconds(0.3)
    game("for id, actor in pairs(zq.actors) do if actor.name == ... then zq.server.send('GO', { portal = id }) end end", portal)
    wait(("zq.maps.name == '%s' and zq.maps.progress == 1 and zq.me and zq.me.eModel"):format(map), 60)
    draw(true)
    seconds(0.5)
end
--- Sees what is in each direction.
local function lookRound()
    for turn = 0, 3 do
        game("engine.Camera.main.transform.eulerAngles = { 8, ..., 0 }", turn * 90)
        frames(3)
    end
end
--- The looks that a fight gives to figures, and how they fall.
local function fight()
    game [[for id, actor in pairs(zq.actors) do
        if actor.eModel and not actor.object then
            zq.send("HIGHLIGHT_MODEL", { id = id, duration = 0.3 })
            zq.send("SLOWDOWN_MODEL", { id = id, duration = 0.6 })
        end
    end]]
    seconds(1)
    game [[for id, actor in pairs(zq.actors) do
        if getmetatable(actor) == zq.Monster and actor.eModel then actor:remove(true) zq.actors[id] = nil end
    end]]
    seconds(3)
end

game "require 'cfg.cfg_skills'"
for skill = 1, game "return #require 'cfg.cfg_skills'" do
    game("zq.skills.play(zq.me, ..., zq.me)", skill)
    seconds(0.3)
end
game "zq.night.set(true, 0)"
lookRound()
game "zq.night.set(false, 0)"
for name in pairs { sword_and_shield = 1, great_sword = 1, staff = 1, two_swords = 1 } do
    game("zq.me.eModel:ChangeEquips { isEquip = true, needEquipModel = true, unpack(require('cfg.cfg_weapons')[...]) }", name)
    seconds(0.5)
end
for _, panel in ipairs { "bag", "wardrobe", "chat", "settings" } do
    game("ui.open(...)", panel)
    seconds(0.5)
    key "escape"
    seconds(0.3)
end
game "zq.horde.come(20)"
seconds(1)
game "zq.horde.go() zq.cutscene.play 'arrival'"
seconds(4)
game "zq.cutscene.skip() zq.ride()"
seconds(2)
game "zq.ride()"
seconds(1)
leap(0, 11)
game "zq.me.eModel:NaviTo { 0, 0, 17, 0 }"   -- into the tavern
seconds(2.5)
lookRound()
through("The valley", "valley", 0, -22)
lookRound()
leap(140, 42)
fight()
leap(190, 92)   -- a lake
seconds(0.5)
through("The cove", "cove", 200, 60)
lookRound()
through("The valley", "valley", 136, 119)
through("The cavern", "cavern", 79, 230)
for room = 0, 3 do
    game([[local at = engine.SceneObject.FindActive("DungeonLoader"):GetComponent(ZQ.Mgr.DungeonLoader):RoomPlace(...)
        zq.me.eModel:ForceSyncPosition2(at.x - 2.5, 0, at.z, 0)]], room)
    lookRound()
end
through("The valley", "valley", 28, 3)
through("The wide plain", "plain", 119, 17)
for place = 1, 3 do   -- trees fade where they hide the player
    lookRound()
    leap(240 + place * 15, 240)
end

-- --- the list ----------------------------------------------------------------------------------------------------------

local function set(words)
    local all = {}
    for _, word in ipairs(words) do all[word] = true end
    return all
end
local shadows = set { "_MAIN_LIGHT_SHADOWS", "_MAIN_LIGHT_SHADOWS_CASCADE", "_SHADOWS_SOFT", "SHADOW_SPLITS", "MOVING_SHADOWS" }
local lamps = set { "_ADDITIONAL_LIGHTS", "_ADDITIONAL_LIGHTS_VERTEX" }
local places = set { "MAIN_LAMP", "BAKED_SUN", "POINT_LIGHT_ON", "LIGHT_VIEW", "TOON_LIGHT", "FIGURE_SHADOWS",
    "_MIXED_LIGHTING_SHADOWMASK", "SHADOWS_SHADOWMASK" }
local anyLights = 5 * 16   -- in a kind, as src/engine/graphics/device/program.h has it

local lines, listed = {}, {}
local function list(program, kind, words)
    table.sort(words)
    local line = ('    {"shader": "%s", "pass": %d, "kind": %d, "keywords": [%s]}')
        :format(program.shader, program.pass, kind, #words > 0 and '"' .. table.concat(words, '", "') .. '"' or "")
    if not listed[line] then lines[#lines + 1] = line end
    listed[line] = true
end
--- The program's keywords that `which` holds, or that no set of light holds.
local function only(program, which)
    local words = {}
    for _, word in ipairs(program.keywords) do
        if which and which[word] or not which and not (shadows[word] or lamps[word] or places[word]) then words[#words + 1] = word end
    end
    return words
end
local function join(...)
    local all = {}
    for _, words in ipairs { ... } do for _, word in ipairs(words) do all[#all + 1] = word end end
    return all
end

local programs = shaders()
local shadow, lamp, light, lit, instanced = {}, {}, {}, {}, {}
for _, program in ipairs(programs) do
    local cast, around = only(program, shadows), only(program, lamps)
    if #cast > #shadow then shadow = cast end
    if program.kind >= 16 then lamp = around end
    if #cast + #around > 0 then lit[program.shader .. program.pass] = true end
    if program.kind % 2 == 1 then instanced[program.shader] = true end
    local place = only(program, places)
    light[table.concat(place, " ")] = place
end
for _, program in ipairs(programs) do
    if program.kind < 16 then list(program, program.kind, program.keywords) end   -- for lamps general ones are as fast
    local kind, material = program.kind % 16, only(program)
    local kinds = { kind }
    if instanced[program.shader] and kind < 4 then kinds = { kind - kind % 2, kind - kind % 2 + 1 } end
    for _, kind in ipairs(kinds) do
        if not lit[program.shader .. program.pass] then list(program, kind, material) end
        if program.shader == "SRP/Effect/Dissolve" and #lamp > 0 then   -- on this way nobody falls beside a lamp
            list(program, kind + anyLights, join(material, lamp))
        end
        for _, place in pairs(lit[program.shader .. program.pass] and light or {}) do
            for _, cast in ipairs { {}, shadow } do
                list(program, kind + (#lamp > 0 and anyLights or 0), join(material, place, cast, lamp))
            end
        end
    end
end
table.sort(lines)
local file = assert(io.open("build/shaders/" .. level .. ".svc", "w"))
file:write("{\n  // What is drawn with at this level of quality, written by tools/shaders.\n  \"level\": ",
    game("return zq.quality.number(...)", level), ",\n  \"variants\": [\n", table.concat(lines, ",\n"), "\n  ]\n}\n")
file:close()

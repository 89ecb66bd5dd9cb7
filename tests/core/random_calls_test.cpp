#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>

#include "assets/resource_manager.h"
#include "engine/content/bundle_builder.h"
#include "engine/script/callback.h"
#include "engine/script/interpreter.h"
#include "engine/script/type.h"
#include "support/game_test.h"

/// Scripts call everything that is there, with whatever comes to mind: the client answers or raises an error, and goes
/// on. It runs in a process of its own: the client's settings are not the same afterwards. RANDOM_CALLS=NUMBER and
/// RANDOM_SEED=NUMBER try more, RANDOM_ONLY=PATTERN some classes; build/random_calls.log names the calls, the last one
/// at its end.
namespace ZQ {

static const char* const caller = R"(
local seed, surface, enumerations, note, only = ...
math.randomseed(seed)
local skipped = { QuitGame = true, Quit = true, GameRestart = true, RestartApp = true }   -- they end the run
local function one(list) return list[math.random(#list)] end

local classes, byName = {}, {}
for name, class in pairs(surface) do
    class.name, class.table = name, _G
    for part in name:gmatch('[^.]+') do class.table = rawget(class.table, part) end
    classes[#classes + 1], byName[name] = class, class
end
table.sort(classes, function(a, b) return a.name < b.name end)

-- What calls gave back, by class and by the classes above it.
local things = {}
local function keep(thing)
    if type(thing) ~= 'userdata' or engine.gone(thing) then return end
    local name = getmetatable(thing)
    while byName[name] do
        things[name] = things[name] or {}
        things[name][#things[name] % 30 + 1] = thing
        name = byName[name].base
    end
end

local loop = {}
loop.self = loop
local gone = engine.SceneObject.New('gone')
engine.SceneObject.DestroyNow(gone)
local texts = { '', 'a', 'GameManager', 'thing3', 'ui/none.png', '9007199254740993', '{0} {1}', 'data/a.txt', 'data/a.txt', 'ui/a.prefab', 'ui/b/b.prefab:B', 'data.bundle', 'a/b:c', '{"a": 1}', '<a=1>b</a>' }
local numbers = { 0, 1, 2, 3, 7, -1, 0.5, 60, 100 }
local odd = { 1e300, 0/0, 1/0, 2^53, 2^31 }
local functions = { function() end, function() return 1 end, function(x) return x end, function() error('on purpose') end }
local tables = { {}, { 1, 2, 3 }, { 'a', 'b' }, { x = 1, y = 2, z = 3, w = 1 }, { r = 1, g = 0, b = 0 }, { x = 0, y = 0, width = 5, height = 5 }, loop }
local function fitting(kind)
    kind = kind:gsub('%?$', '')
    if kind:find('^list of ') then return math.random(3) == 1 and {} or { fitting(kind:sub(9)), fitting(kind:sub(9)) } end
    if kind == 'text' then return one(texts) end
    if kind == 'boolean' then return math.random(2) == 1 end
    if kind == 'number' or kind == 'integer' or kind == 'id' then return one(math.random(12) == 1 and odd or numbers) end
    if enumerations[kind] then return math.random(0, enumerations[kind]) end
    if kind == 'function' then return one(functions) end
    if kind == 'class' then return one(classes).table end
    if byName[kind] then return things[kind] and one(things[kind]) end
    return one(tables)
end
local function any()
    local kind = math.random(8)
    if kind == 1 then return one(texts) elseif kind == 2 then return one(numbers) elseif kind == 3 then return one(functions) end
    if kind == 4 then return one(tables) elseif kind == 5 then return one(classes).table elseif kind == 6 then return gone end
    local class = one(classes).name
    return things[class] and one(things[class])
end

local all = { unpack(classes) }
local function furnish()
    for i = 1, 5 do keep(engine.SceneObject.New('thing' .. i)) end
    local canvas = engine.SceneObject.New('canvas', nil, true)
    canvas:AddComponent(engine.Canvas)
    for _, class in ipairs(all) do
        local good, made = pcall(function() return engine.SceneObject.New(class.name, canvas, true):AddComponent(class.table) end)
        if good then keep(made) end
    end
end

for i = #classes, 1, -1 do if not classes[i].name:find(only) then table.remove(classes, i) end end

local i = 0
local function call()
    i = i + 1
    local class = one(classes)
    local target = things[class.name] and math.random(5) > 1 and one(things[class.name]) or class.table
    if #class.members == 0 then return end
    local member, kinds = one(class.members):match('^([^|]+)|?(.*)$')
    if skipped[member] then return end
    local arguments, count, shown = {}, 0, {}
    for kind in kinds:gmatch('[^,]+') do
        count = count + 1
        arguments[count] = math.random(12) == 1 and any() or fitting(kind:match('^%s*(.-)%s*$'))
        shown[count] = type(arguments[count]) == 'string' and ('%q'):format(arguments[count]) or tostring(arguments[count])
    end
    if math.random(20) == 1 then count = math.random(0, 6) end
    note:Call(i .. ' ' .. tostring(target) .. ' ' .. member .. '(' .. table.concat(shown, ', ') .. ')')
    local good, result = pcall(function()
        if member == '()' then return class.table(unpack(arguments, 1, count)) end
        local value = target[member]
        if type(value) == 'function' and kinds ~= 'field' then
            if class.statics[member] then return value(unpack(arguments, 1, count)) end
            return value(target, unpack(arguments, 1, count))
        end
        if math.random(2) == 1 then target[member] = fitting(class.fields[member] or 'text') end
        return value
    end)
    if good then keep(result) else note:Call('    ' .. tostring(result)) end
end
return function(count)
    if i % 2000 == 0 then furnish() end
    for n = 1, count do call() end
end
)";

static void CallAnything(int seed, int calls, const char* only) {
    alarm(300);
    GameTest game;
    std::ofstream log("build/random_calls.log");
    // Files named "a" belong there, and what the tools write beside their project stays in the folder, too.
    const std::string place = game.folder.path + "/one/two/three";
    std::filesystem::create_directories(place);
    std::filesystem::current_path(place);
    engine::WriteFile(game.folder.path + "/content/data/a.txt", "hello");
    engine::WriteFile(game.folder.path + "/content/ui/a.prefab",
                      R"({"name": "A", "children": [{"name": "B", "template": "ui/b/b.prefab"}]})");
    engine::WriteFile(game.folder.path + "/content/ui/b/b.prefab", R"({"name": "B"})");
    engine::TheFolders().package = game.folder.path + "/package";
    engine::BuildPackage(game.folder.path + "/content", engine::TheFolders().package);
    game.StartScripts();
    for (const char* manager :
         {"ZQ.Mgr.AsyncRequestManager", "ZQ.Mgr.ResourcesManager", "ZQ.Mgr.UIManager", "ZQ.Network.NetworkManager"})
        game.Add(manager);
    game.Lua().DoString("ZQ.AppFacade.resManager:InitResourcesManager()");
    if (Framework::ResourceManager::LoadAsset("data/a.txt")->isError()) std::exit(3);
    engine::Interpreter lua;  // the game's own may be closed by a call
    const engine::LuaTable surface = lua.NewTable();
    const engine::LuaTable enumerations = lua.NewTable();
    for (const engine::Type* type : engine::AllTypes()) {
        if (type->isEnum) enumerations.Set(type->name, int(type->values.size()));
        if (type->isEnum || type->isRecord) continue;
        std::vector<std::string> members;  // "Say|text, number"
        std::map<std::string, std::string> fields;
        std::map<std::string, bool> statics;
        auto kinds = [](const engine::Method& method) {
            std::string text = method.signature();
            return text.substr(1, text.find(')') - 1);
        };
        for (auto& field : type->fields) {
            members.push_back(field->name + "|field");
            fields[field->name] = field->kind->name();
        }
        for (auto& method : type->methods) {
            for (int often = 0; often < 3; ++often) members.push_back(method->name + "|" + kinds(*method));
            if (method->isStatic) statics[method->name] = true;
        }
        for (auto& method : type->constructors) members.push_back("()|" + kinds(*method));
        const engine::LuaTable one = lua.NewTable();
        one.Set("members", members);
        one.Set("fields", fields);
        one.Set("statics", statics);
        if (type->base) one.Set("base", type->base->name);
        surface.Set(type->name, one);
    }
    engine::Event<std::string> note;
    note.Add([&](const std::string& line) { log << line << std::endl; });
    auto maker = lua.DoString("return function(...) " + std::string(caller) + " end")[0].Function();
    auto call = maker.Call<engine::LuaFunction>(seed, surface, enumerations, note.Shared(), only);
    for (int left = calls; left > 0; left -= 20) {
        call.Call(20);
        log << "frame" << std::endl;
        game.Frames(1);
        game.Logged();
        if ((calls - left) % 2000 != 1980) continue;  // copies of copies would fill the memory
        const engine::Ref<engine::Scene> scene = &game.world.ActiveScene();
        while (scene && !scene->Roots().empty()) DestroyNow(scene->Roots().back());
    }
    if (lua_gettop(lua.State()) != 1) std::exit(2);
    engine::Delete(game.folder.path);
    std::_Exit(0);
}

TEST(Scripts, MayCallAnythingWithAnything) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto number = [](const char* name, int fallback) {
        return std::getenv(name) ? std::atoi(std::getenv(name)) : fallback;
    };
    const char* only = std::getenv("RANDOM_ONLY") ? std::getenv("RANDOM_ONLY") : ".";
    EXPECT_EXIT(CallAnything(number("RANDOM_SEED", 1), number("RANDOM_CALLS", 4000), only), testing::ExitedWithCode(0),
                "");
}
}  // namespace ZQ

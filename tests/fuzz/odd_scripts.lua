-- Scripts that make no sense: objects of any class come and go, get odd values and have their functions called, also in
-- an odd order. Errors are all right; the client goes on, answers each of them soon and takes no gigabytes.
-- `tools/fuzz scripts` plays it for as long as one likes, each time with the next SEED; tests/play/odd_scripts.lua is its
-- short form. Further variables: STEPS, its length; CLASSES, the only ones that are to be tried; AT_LOGIN, for a quicker
-- start. What was done stands in odd.txt of the run's folder, a line for each step; REPLAY names such a file, of which
-- lines may be taken out.
local function given(name) return _G[name] or os.getenv(name) end
local seed, steps = tonumber(given "SEED" or os.date "%Y%m%d"), tonumber(given "STEPS" or 1500)
local any, chance = math.random, function(part) return math.random() < part end
print("SEED=" .. seed)

-- What ends the program or its scripts by design: another facade knows no managers, and so no scripts.
local left_out = { Quit = true, QuitGame = true, ToSdkQuitGame = true, GameRestart = true, RestartApp = true, HotfixRestart = true,
                   ["ZQ.Mgr.LuaManager.Close"] = true, ["ZQ.Core.Facade.instance"] = true, ["ZQ.AppFacade.instance"] = true }

-- --- the classes, from the manual ------------------------------------------------------------------------------------

local classes, names = {}, {}
for line in io.lines "docs/scripting.md" do
    local class = classes[names[#names]]
    local name = line:match "^### (%S+)"
    local field, kind = line:match "^%- `([%w_]+)` (.+)"
    local mark, method, arguments = line:match "^%- `([:.])([%w_]+)%((.-)%)"
    local constructor = line:match "^%- `[%w_.]+%((.-)%)"
    if name then
        names[#names + 1] = name
        classes[name] = { name = name, members = {}, kin = {} }
    elseif line:find "^Has all that " then
        class.base = line:match "^Has all that (%S+) has"
    elseif line == "A plain table." then
        class.record = true
    elseif field then
        class.enum = class.enum or tonumber(kind) ~= nil
        class.members[#class.members + 1] = {
            name = field, kind = kind:match "^[^,]+", static = kind:find "of the class",
            read_only = kind:find "read only" or left_out[class.name .. "." .. field] }
    elseif method and not left_out[method] and not left_out[class.name .. "." .. method] then
        class.members[#class.members + 1] = { name = method, arguments = arguments, static = mark == "." }
    elseif constructor then
        class.members[#class.members + 1] = { arguments = constructor, static = true }
    end
end
local function members(class)   -- the inherited ones, too
    if not class.all then
        class.all = {}
        for _, member in ipairs(class.members) do table.insert(class.all, member) end
        local base = classes[class.base]
        if base then for _, member in ipairs(members(base)) do if not member.static then table.insert(class.all, member) end end end
    end
    return class.all
end
for name, class in pairs(classes) do
    local up = class
    while up do up.kin[name], up = true, classes[up.base] end
end

-- --- odd values, as Lua text -----------------------------------------------------------------------------------------

local function one(list) return list[any(#list)] end
local numbers = { "0", "1", "-1", "2", "3", "0.5", "-0.1", "100", "65536", "1e8", "2147483647", "-2147483648", "1e-30",
                  "1e30", "0/0", "1/0", "-1/0" }
local texts = { "''", "'x'", "'0'", "'-1'", "'1,2,3'", "'{}'", "'[1]'", "'%s%n'", "'\\0\\255'", "'Bip01'", "'GameManager'",
                "'UICanvas/Main'", "'<b><color=#'", "('x'):rep(5000)" }
local value
local function list(kind, depth)
    local all = {}
    for i = 1, one { 0, 1, 1, 2, 3, 10 } do all[i] = value(kind, depth + 1) end
    return "{" .. table.concat(all, ",") .. "}"
end
local function parts(names, depth)
    local all = {}
    for name in names:gmatch "%w+" do if chance(0.95) then all[#all + 1] = name .. "=" .. one(numbers) end end
    return "{" .. table.concat(all, ",") .. "}"
end
local made = {
    number = function() return one(numbers) end,
    integer = function() return one(numbers) end,
    id = function() return one { "0", "1", "-1", "'9007199254740993'", "2^53", "7" } end,
    boolean = function() return one { "true", "false" } end,
    text = function() return one(texts) end,
    vector2 = function() return parts "x y" end,
    vector3 = function() return parts "x y z" end,
    vector4 = function() return parts "x y z w" end,
    rotation = function() return parts "x y z w" end,
    colour = function() return parts "r g b a" end,
    rectangle = function() return parts "x y width height" end,
    class = function() return one(names) end,
    table = function(depth) return one { "{}", "{1,2}", "{x=1}", "_G", "{{}}", list("any value", depth) } end,
    ["function"] = function()
        return one { "function() end", "function(...) return ... end", "function() error 'odd' end", "function() return 1 end",
                     "function() return true end", "function() return odd.forget() end" }
    end,
}
function value(kind, depth)
    depth = depth or 0
    kind = kind:gsub("%?$", "")
    if depth > 3 or chance(0.07) then return "nil" end
    if kind == "any value" or kind == "..." or kind == "address" then
        return value(one { "number", "text", "boolean", "table", "function", one(names) }, depth + 1)
    end
    if kind:find "^list of " then return list(kind:sub(9), depth) end
    if made[kind] then return made[kind](depth) end
    local class = classes[kind]
    if not class or class.enum then return one(numbers) end
    if not class.record then return ("odd(%q,%d)"):format(kind, any(0, 99)) end
    local all = {}
    for _, member in ipairs(members(class)) do
        if not member.arguments and not member.static and chance(0.9) then
            all[#all + 1] = member.name .. "=" .. value(member.kind, depth + 1)
        end
    end
    return "{" .. table.concat(all, ",") .. "}"
end
local function call(member)
    local all = {}
    for argument in member.arguments:gmatch "[^,]+" do
        local kind = argument:match ":%s*(.-)%s*$" or argument:match "^%s*(.-)%s*$"
        if kind:find "%?$" and chance(0.3) then break end
        all[#all + 1] = value(kind)
    end
    return "(" .. table.concat(all, ",") .. ")"
end

-- On a circle, each at a place that comes from its name: a new class takes a few steps of one seed, and leaves the others
-- as they were.
local circle, tried = 1000003, {}
for name in (given "CLASSES" or table.concat(names, " ")):gmatch "%S+" do
    local class, place = classes[name], seed
    for i = 1, #name do place = (place * 31 + name:byte(i)) % circle end
    if #members(class) > 0 and not class.enum and not class.record then tried[#tried + 1] = { class = class, place = place } end
end
table.sort(tried, function(a, b) return a.place < b.place end)
local function any_class()
    local place = any(0, circle)
    for _, it in ipairs(tried) do if it.place >= place then return it.class end end
    return tried[1].class
end
--- One to eight things done to one object.
local function deed()
    local class = any_class()
    local all = members(class)
    local lines = { ("local it=odd(%q,%d)"):format(class.name, any(0, 99)) }
    for _ = 1, one { 1, 2, 4, 8 } do
        local member = one(all)
        local owner = member.static and class.name or "it"
        if member.arguments then
            local name = member.name and (member.static and "." or ":") .. member.name or ""
            lines[#lines + 1] = ("try(function() return %s%s%s end)"):format(owner, name, call(member))
        elseif member.read_only or chance(0.2) then
            lines[#lines + 1] = ("try(function() return %s.%s end)"):format(owner, member.name)
        else
            lines[#lines + 1] = ("try(function() %s.%s=%s end)"):format(owner, member.name, value(member.kind))
        end
    end
    if chance(0.1) then lines[#lines + 1] = "try(function() return odd.copy(it.object) end)" end
    if chance(0.1) then lines[#lines + 1] = "odd.forget()" end
    return (table.concat(lines, " "):gsub("RemoveManager%(ZQ%.Mgr%.LuaManager%)", "RemoveManager()"))   -- the scripts' own end
end

-- --- on the scripts' side --------------------------------------------------------------------------------------------

dofile "tests/play/support/steps.lua"
if given "AT_LOGIN" then   -- quicker
    wait("zq.loginAsked and zq.panels.login.view", 60)
else
    enter "Rowan"
    wait("zq.me and zq.me.eModel and zq.me.eModel.animator and zq.maps.progress == 1", 120)
end
resize(96, 64)
local kin = {}
for name, class in pairs(classes) do kin[name] = class.kin end
game([[
    local kin = ...
    local kept, made, roots = {}, {}, { "UICanvas", "GameManager", "GameWorld" }
    local companions = { engine.LineRenderer, engine.MeshRenderer, engine.ParticleSystem, engine.Image, engine.Camera }
    local game = ZQ.AppFacade.gameManager.object   -- some classes destroy what they are given, and it would end the scripts
    local function keep(thing)
        if type(thing) ~= "userdata" or thing == game or thing == game.transform then return end
        if #kept >= 500 then table.remove(kept, 1) end
        kept[#kept + 1] = thing
    end
    function try(deed)
        local good, thing = pcall(deed)
        if not good then return end
        keep(thing)
        if kin["engine.Steppable"][getmetatable(thing)] then   -- nothing happens before somebody waits for it
            engine.start(function() engine.wait(thing) end)
        end
        if type(thing) == "table" then for i = 1, math.min(#thing, 3) do keep(thing[i]) end end
        return thing
    end
    local function class(name) return loadstring("return " .. name)() end
    local function component(name, n)
        local top = engine.SceneObject.FindActive(roots[n % #roots + 1])
        if n % 4 > 0 then
            local all = {}
            for _, root in ipairs(roots) do
                root = engine.SceneObject.FindActive(root)
                for _, it in ipairs(root and root:GetComponentsBelow(class(name), true) or {}) do
                    if it ~= game.transform then all[#all + 1] = it end
                end
            end
            if #all > 0 then return all[n % #all + 1] end
        end
        local object = engine.SceneObject.New("odd", n % 3 > 0 and top or nil)
        made[#made + 1] = object
        if n % 2 > 0 then   -- many want one of these beside them
            local beside = object:AddComponent(companions[n % #companions + 1])
            if n % #companions == 0 then beside.points = { {}, { x = 1 }, { y = 1 } } end
        end
        return object:AddComponent(class(name))
    end
    odd = setmetatable({}, { __call = function(_, name, n)
        if kin["engine.Component"][name] then return try(function() return component(name, n) end) end
        local all = {}
        for _, it in ipairs(kept) do
            if kin[name][getmetatable(it)] and not engine.gone(it) then all[#all + 1] = it end
        end
        if #all > 0 and n % 4 > 0 then return all[n % #all + 1] end
        return try(function() return class(name)() end) or try(function() return class(name).instance end) or
            try(function() return class(name).Instance() end) or all[1]
    end })
    function odd.copy(object)
        made[#made + 1] = engine.SceneObject.Instantiate(object, object.parent)
        return made[#made]
    end
    function odd.forget()
        kept = {}
        for _, it in ipairs(made) do if not engine.gone(it) then engine.SceneObject.Destroy(it) end end
        made = {}
        collectgarbage()
    end
]], kin)

-- --- and off we go ---------------------------------------------------------------------------------------------------

local done = io.open(os.getenv "RUN_DATA" .. "/odd.txt", "w")
local again = os.getenv "REPLAY" and io.lines(os.getenv "REPLAY")
local function megabytes()
    return tonumber(io.open "/proc/self/statm":read "*a":match "%d+ (%d+)") * 4096 / 1e6
end
for i = 1, again and math.huge or steps do
    local line
    math.randomseed(seed * 65537 + i)
    if again then line = again() else line = chance(0.4) and "frames " .. one { 1, 1, 1, 2, 10 } or deed() end
    if not line then break end
    done:write(line, "\n")
    done:flush()
    local began = os.clock()
    local count = line:match "^frames (%d+)$"
    if count then frames(tonumber(count)) else game("pcall(function() " .. line .. " end)") end
    check(os.clock() - began < 20, "it halts for long: " .. line)
    check(i % 10 > 0 or megabytes() < 4000, "it takes gigabytes: " .. line)
end

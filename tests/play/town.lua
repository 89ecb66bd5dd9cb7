-- The square loads as a level from its bundle, beside the game. Loaded again it is made anew; unloaded, it takes all of
-- its bundles along.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
local complaints = #log("warning") + #log("error")

--- Enters, and gives the steps that the progress took.
local function enter()
    game "steps = {} zq.maps.enter('town', function(progress) steps[#steps + 1] = progress end)"
    wait("zq.maps.progress == 1", 120)
    check(game("return zq.maps.problem") == nil, "it failed")
    local steps = {}
    for i = 1, game("return #steps") do steps[i] = game("return steps[...]", i) end
    return steps
end
--- The screen as points that lie a little apart from all edges: sky, roof, wall, water, face, grass, paving.
local function look()
    frames(2)
    local points = {}
    for i, at in ipairs { { 250, 40 }, { 760, 235 }, { 330, 320 }, { 690, 440 }, { 760, 500 }, { 460, 630 }, { 400, 380 }, { 900, 700 } } do
        points[i] = { pixel(at[1], 749 - at[2]) }
    end
    return points
end
local function alike(a, b)
    for i, point in ipairs(a) do
        for c = 1, 3 do
            if math.abs(point[c] - b[i][c]) > 6 then return false end
        end
    end
    return true
end
--- What is held of the town and by how many, one bundle a line. The interface comes and goes by itself.
local function held()
    local lines = {}
    for name, bundle in pairs(loads(true).bundles) do
        if name:find("^level/") or name:find("^models/") then lines[#lines + 1] = name .. " " .. bundle.count end
    end
    table.sort(lines)
    return table.concat(lines, "\n"), #lines
end

local between, steps = 0, enter()
for i, progress in ipairs(steps) do
    check(progress >= (steps[i - 1] or 0), "the progress went back")
    if progress > 0 and progress < 1 then between = between + 1 end
end
check(between >= 2, "it came at once: " .. table.concat(steps, " "))
local dry = game [[
    local path, nearest = engine.Navigation.FindPath({ x = -5.5, y = 0, z = -8 }, { x = -5.5, y = 0, z = -17 }), 99
    for _, corner in ipairs(path.corners) do nearest = math.min(nearest, math.sqrt((corner.x + 5.5) ^ 2 + (corner.z + 12.9) ^ 2)) end
    return nearest
]]
check(dry > 2, "people walk through the pond, " .. dry .. " m from its middle")
local first = look()
picture(os.getenv("RUN_DATA") .. "/town.png")
local sky, roof = first[1], first[2]
check(sky[3] > sky[1] + 20 and roof[1] > roof[3] + 60, "there is no sky over the roofs")
seconds(1.1)   -- what only the loading held is let go
local once, bundles = held()
check(once:find("level/town/town.lvl.bundle", 1, true) and bundles > 20, "the town doesn't hold its bundles:\n" .. once)

-- Again, from within: new objects, and not one hold more than the first time.
game [[
    fountain = engine.SceneObject.FindActive("fountain")
    fountain.name = "old one"
]]
enter()
check(not game("return pcall(function() return fountain.name end)"), "an old object lives on")
check(game("return engine.SceneObject.FindActive('old one')") == nil, "it is shown, too")
check(alike(look(), first), "it looks different")
seconds(1.1)
check(held() == once, "the old level still holds something:\n" .. held())

-- Unloaded, nothing of it stays; after that all of it is read anew.
game "ZQ.AppFacade.resManager:UnloadLevel('town')"
seconds(3.5)
check(held() == "", "left over:\n" .. held())
enter()
check(alike(look(), first), "read anew it looks different")
check(#log("exception") == 0 and #log("warning") + #log("error") == complaints, "something is wrong with the town")

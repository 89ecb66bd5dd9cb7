-- Where players get stuck: `tools/play tools/stuck.lua release`. From places at the cliffs and walls of every map somebody
-- is pushed in 16 directions. Nobody stands still for longer than a second while a way leads on, unless he pushes within
-- 10 degrees of straight at a wall or into a corner; and everybody gets away again.
--
--     MAPS="valley cove" PLACES=10 tools/play tools/stuck.lua release     only these maps, so many places on each
dofile "tests/play/support/steps.lua"
dofile "tests/play/support/walls.lua"
wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)
local count = tonumber(os.getenv("PLACES"))
local told, all, began = 0, 0, os.clock()
for map in (os.getenv("MAPS") or "valley cove town cavern plain"):gmatch "%S+" do
    walls.enter(map)
    local places = walls.places(map, count or (map == "valley" or map == "cove") and 20 or 5)
    for _, place in ipairs(places) do
        for turn = 0, 15 do
            all = all + 1
            local problem = walls.push(place[1], place[2], turn * 22.5, 3)
            if problem then
                told = told + 1
                print(("%s, from %.1f, %.1f to %.1f degrees: %s"):format(map, place[1], place[2], turn * 22.5, problem))
            end
        end
    end
    print(("%s: %d places, %.0f s"):format(map, #places, os.clock() - began))
end
print(("%d of %d ways end where they shouldn't"):format(told, all))
check(told == 0, "somebody gets stuck")

-- Scene free_walk
-- The sandbox, without a server: one walks, flies by stick and keys, and falls to the ground where the flight ends.
step(1 / 15)
wait("zq.panels.controls.view and ZQ.GlobalGenerator.mapCfgMgr and zq.me.eModel.animator", 60)
game "engine.Camera.main.cullingMask = 0"
seconds(0.5)

local function at()   -- the way north, and the height above the ground
    return game [[
        local at = zq.me.eModel:GetCurrentPosition()
        return at[3], at[2] - zq.me.eModel:GetMapHeight(at[1], at[2], at[3])
    ]]
end
local function push(n) press(190, 170) frames(1) move(190, 240) frames(n) release() frames(2) end

local from = at()
push(10)
local walked, height = at()
check(walked > from + 2 and math.abs(height) < 0.1, ("walks from %f to %f, %f above the ground"):format(from, walked, height))

key "space"
key("q", 15)
check(game "return engine.SceneObject.FindActive('FreeWalkWing').transform.parent", "nobody wears the wings")
local _, high = at()
check(high > 4, "Q doesn't rise: " .. high)
push(10)
local flown, level = at()
check(flown > walked + 2 and level > 3, ("flies from %f to %f at %f"):format(walked, flown, level))
key "space"
frames(5)
local _, falling = at()
check(falling > 0.5 and falling < level, "falls: " .. falling)
seconds(1.5)
local _, down = at()
check(math.abs(down) < 0.1, "comes down: " .. down)

tap "Begin"
seconds(1.2)
check(table.concat(texts(), " "):find("00:00:01", 1, true), "the stopwatch runs")
for _, level in ipairs { "error", "exception" } do
    for _, line in ipairs(log(level)) do check(false, line.text) end
end

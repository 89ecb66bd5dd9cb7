-- Nobody gets stuck: at cliffs and in corners the stick leads along, fliers pass above rocks and get away from where they land, and
-- a tap leads there where no path does: in the air, and on the wide plain. tools/stuck.lua looks at many more places.
dofile "tests/play/support/steps.lua"
dofile "tests/play/support/walls.lua"
wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)

local ways = {   -- map, x, z, degrees
    valley = { { 79, 222, 180 }, { 144.5, 182.1, 22.5 }, { 59, 218, 270 }, { 121.9, 184.8, 45 }, { 79.9, 179.5, 90 }, { 58.2, 219.2, 180 } },
    town = { { -9.4, -19.5, 0 }, { 0.8, -18.7, 247.5 } },
}
for map, places in pairs(ways) do
    walls.enter(map)
    game [[   -- by how many degrees he turns from one frame to the next on his way
        turned, faced = 0, nil
        watching = watching or engine.onLateFrame:Add(function()
            local now = zq.steer.y == 1 and not engine.gone(me) and me:GetFaceTo()
            if now and faced then turned = math.max(turned, math.abs((now - faced + 180) % 360 - 180)) end
            faced = now
        end) or true
    ]]
    for _, it in ipairs(places) do
        local problem = walls.push(it[1], it[2], it[3], 3)
        check(not problem, ("%s, from %g, %g to %g degrees: %s"):format(map, it[1], it[2], it[3], problem or ""))
    end
    local turned = game "return turned"
    check(turned < 25, ("%s: he turns by %.0f degrees at once"):format(map, turned))
end

-- Up the ramp on wings and a little to the right, over the cliff's edge: one lands there, and gets away again.
walls.enter "valley"
game "put(148, 172) zq.me:carriedBy(501, false)"
seconds(1)
walls.go(0, 1.5)
walls.go(30, 1)
game "zq.me:carriedBy(0, true)"
seconds(1)
local problem = walls.leave(30)
check(not problem, "after a flight one " .. (problem or ""))

--- A tap on the ground, or on what is `high` metres above it.
local function touch(x, z, high)
    resize(480, 270)
    frames(2)
    local px, py = game([[
        local x, z, high = ...
        local p = engine.Camera.main:WorldToScreen { x = x, y = ground(x, z) + high, z = z }
        return p.x, p.y]], x, z, high)
    tap(px, py)
    resize(64, 36)   -- the way there needs no picture
end
local function arrive(what, x, z)
    seconds(2.5)
    local toX, _, toZ = game "return at()"
    local off = math.sqrt((toX - x) ^ 2 + (toZ - z) ^ 2)
    check(off < 1, ("%s ends %.1f m off"):format(what, off))
end
walls.enter("plain", true)
game "look(20)"   -- not through the player himself
seconds(0.5)
touch(247, 245, 0)
arrive("a tap on the plain", 247, 245)

-- A rock as high as a man's hips bars the way of who walks, and not of who flies.
game [[
    rock = engine.SceneObject.New("Rock")
    rock.transform.position = { x = 247, y = ground(247, 249) + 0.5, z = 249 }
    rock:AddComponent(engine.BoxCollider).size = { x = 6, y = 1.2, z = 1 }
    zq.me:carriedBy(501, false)
    look(-30)
]]
seconds(1)
touch(247, 253, 0)
arrive("a tap in the air", 247, 253)
game "zq.me:carriedBy(0, true)"
seconds(1)

-- A tap on a portal's shimmer means it, and so does one on its name.
game [[
    portal = zq.spawn { id = 9, kind = "PORTAL", name = "The valley", model = 40001, position = { x = 247, y = ground(247, 262), z = 262, yaw = 180 }, health = 0, max_health = 0 }
]]
seconds(1)
for what, high in pairs { shimmer = 1.4, name = 3.6 } do
    game "put(247, 250) look(-30) sent = {} zq.camera.eye.pitch, zq.camera.eye.shown[1] = 0, 0"
    seconds(0.5)
    touch(247, 262, high)
    seconds(2.5)
    check(game "return sent.GO", "a tap on a portal's " .. what .. " doesn't lead there")
end
for _, line in ipairs(log("exception")) do check(false, line.text) end

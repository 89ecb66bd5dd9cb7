-- The way of the stick. Where a cliff or a corner stops the player he is led along it, as walls do on their own. And where no
-- path leads, as in the air and on the wide plain, the scripts steer as the stick does.
--
--     zq.steer.push(x, y)                -- what the stick says: right and ahead, as the camera looks; 0, 0 when it is let go
--     zq.me:goTo { x = 3, y = 0, z = 5 } -- by a path or without one; until the player wants something else
--     zq.me:goes()                       -- whether he is still on his way

local input = ZQ.FrameworkFacade.inputManager
local widest = 80                -- degrees that he is led aside
local patience, apart = 0.13, 0.3   -- seconds; metres after which all is tried again
-- `goal`: where to; `turn`: degrees aside; `stood`: seconds without getting on; `failed`: turns that didn't help at `spot`
local steer = { x = 0, y = 0, stood = 0, failed = {} }
zq.steer = steer

local function say(x, y) input:InGameNaviMove { x = x, y = y } end

function steer.push(x, y)
    if x ~= 0 or y ~= 0 then steer.goal = nil
    elseif steer.goal then return end
    steer.x, steer.y = x, y
    if x == 0 and y == 0 then steer.turn = nil end
    if not steer.turn then say(x, y) end
end

--- Whether the client's motor gets on in this direction for some metres: it keeps 60 cm away from walls, and what is steeper
--- than 60 degrees is one.
local function open(me, at, yaw, sight)
    local way = { x = math.sin(math.rad(yaw)), y = 0, z = math.cos(math.rad(yaw)) }
    local wall = engine.Physics.SphereCast({ x = at.x, y = at.y + 0.8, z = at.z }, 0.6, way, sight, me:GetMoveColliderLayer())
    if wall and wall.normal.y < 0.5 then return false end
    local cliff = engine.Physics.Raycast({ x = at.x, y = at.y + 0.4, z = at.z }, way, 0.6 + sight / 8, me:GetMapHeightColliderLayer())
    return not cliff or cliff.normal.y >= 0.5
end

--- Whether the motor, though a wall bars this direction, leads along it to where he wants to go.
local function slides(me, at, yaw, wanted)
    local from, layers = { x = at.x, y = at.y + 0.8, z = at.z }, me:GetMoveColliderLayer()
    local x, z = math.sin(math.rad(yaw)), math.cos(math.rad(yaw))
    local wall = engine.Physics.SphereCast(from, 0.6, { x = x, y = 0, z = z }, 0.15, layers)
    if not wall or wall.normal.y >= 0.5 or wall.distance < 0.01 then return false end
    local along = { x = wall.normal.z, y = 0, z = -wall.normal.x }
    if along.x * x + along.z * z < 0 then along = { x = -along.x, y = 0, z = -along.z } end
    local up = math.max(0, wall.distance - 0.02)   -- it goes up to the wall first
    from.x, from.z = from.x + x * up, from.z + z * up
    return along.x * math.sin(math.rad(wanted)) + along.z * math.cos(math.rad(wanted)) > 0.2
        and not engine.Physics.SphereCast(from, 0.6, along, 0.15, layers)
end

--- The least turn that leads on, on the side that was chosen before if there is a way; where it is narrow, a short one. What he
--- has tried here in vain is left out.
local function aside(me, at, yaw)
    local failed, side = steer.failed, steer.turn and steer.turn < 0 and -1 or 1
    if not failed[0] and open(me, at, yaw, 0.35) then return 0 end
    for _, sight in ipairs { 0.35, 0.1 } do
        for turn = 10, widest, sight == 0.1 and 5 or 10 do
            for _, turn in ipairs { turn * side, -turn * side } do
                if not failed[turn] and open(me, at, yaw + turn, sight) then return turn end
            end
        end
    end
    for turn = 15, 75, 15 do
        for _, turn in ipairs { turn * side, -turn * side } do
            if not failed[turn] and slides(me, at, yaw + turn, yaw) then return turn end
        end
    end
end

local function stop()
    steer.goal, steer.turn = nil, nil
    steer.x, steer.y = 0, 0
    say(0, 0)
end

local function metres(a, b) return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) end

--- Whether the last step led on: less than 80 degrees aside.
local function getsOn(at, last, yaw, seconds)
    local way = metres(at, last)
    local ahead = (at.x - last.x) * math.sin(math.rad(yaw)) + (at.z - last.z) * math.cos(math.rad(yaw))
    return way > 0.6 * seconds and ahead > 0.17 * way
end

engine.onFrame:Add(function(seconds)
    local me = zq.me and zq.me.eModel
    if not me or engine.gone(me) or not me.cameraView or seconds == 0 then return end
    local at, goal = me:GetClientPos(), steer.goal
    local last = steer.at or at
    steer.at = at
    if goal then
        if metres(at, goal) < math.max(0.3, metres(at, last)) then return stop() end
    elseif steer.x == 0 and steer.y == 0 then
        steer.stood, steer.spot = 0, nil
        return
    end
    local ahead = me.cameraView.transform.forward
    local eye = math.deg(math.atan2(ahead.x, ahead.z))
    if goal then
        local yaw = math.atan2(goal.x - at.x, goal.z - at.z) - math.rad(eye)
        steer.x, steer.y = math.sin(yaw), math.cos(yaw)
    end
    local yaw = eye + math.deg(math.atan2(steer.x, steer.y))
    if not steer.spot or metres(at, steer.spot) > apart or math.cos(math.rad(yaw - steer.yaw)) < 0.98 then
        steer.spot, steer.yaw, steer.failed = at, yaw, {}
    end
    steer.stood = getsOn(at, last, yaw, seconds) and 0 or steer.stood + seconds
    if steer.stood > patience then
        steer.failed[steer.turn or 0], steer.stood = true, 0
        steer.turn = steer.turn or 0
    end
    if steer.turn then
        local turn = aside(me, at, yaw)
        if goal and not turn then return stop() end
        steer.turn = turn or 0
    end
    if goal or steer.turn then
        local turn = math.rad(steer.turn or 0)
        say(steer.x * math.cos(turn) + steer.y * math.sin(turn), steer.y * math.cos(turn) - steer.x * math.sin(turn))
    end
    if steer.turn == 0 and not steer.failed[0] then steer.turn = nil end
end)

-- --- without paths ---------------------------------------------------------------------------------------------------

--- Paths lie on the ground, and some maps have none.
local function hasPaths(me)
    return not me.flies and engine.Navigation.NearestPoint(me.eModel:GetClientPos(), 3).hit
end
function zq.Me:goTo(to)
    if hasPaths(self) then
        self.eModel:NaviTo { to.x, self.eModel:GetMapHeight(to.x, to.y, to.z), to.z, self.eModel:GetFaceTo() }
    else
        steer.goal = { x = to.x, z = to.z }
    end
end
function zq.Me:goes() return steer.goal ~= nil or self.eModel:NaviAgentActive() end

--- A tap on the ground.
zq.extend(zq.Me, "checkMoveState", function(before, self, tapped, point)
    if not before(self, tapped, point) then return false end
    if not tapped or not point or hasPaths(self) then return true end
    self:goTo(point)
    return false
end)
zq.extend(zq.Me, "stand", function(before, self)
    if steer.goal then stop() end
    before(self)
end)

-- --- where a land ends -----------------------------------------------------------------------------------------------

local border, told = 2 ^ 16, -99   -- the layer of walls that nobody sees; when it was said
local again = 8                    -- seconds
engine.onFrame:Add(function()
    local me = zq.me and zq.me.eModel
    if not me or engine.gone(me) or steer.x == 0 and steer.y == 0 or engine.Time.time < told + again then return end
    local at, yaw = me:GetClientPos(), math.rad(steer.yaw or 0)
    local wall = engine.Physics.Raycast({ x = at.x, y = at.y + 1, z = at.z }, { x = math.sin(yaw), y = 0, z = math.cos(yaw) }, 2, border)
    if not wall or wall.collider.object.name ~= "Edge" then return end
    told = engine.Time.time
    zq.panels.fight.say("The land ends here.")
end)

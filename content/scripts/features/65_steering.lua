-- The way of the stick. Where a cliff or a corner stops the player he is led along it, as walls do on their own. And where no
-- path leads, as in the air and on the wide plain, the scripts steer as the stick does.
--
--     zq.steer.push(x, y)                -- what the stick says: right and ahead, as the camera looks; 0, 0 when it is let go
--     zq.me:goTo { x = 3, y = 0, z = 5 } -- by a path or without one; until the player wants something else
--     zq.me:goes()                       -- whether he is still on his way

local input = ZQ.FrameworkFacade.inputManager
local patience = 0.13            -- seconds
local swing = 360                -- degrees a second that he turns when he is led
-- `goal`: where to; `stood`: seconds without getting on; `led`: whether he is led along something; `side`: on which, 1: to the
-- right; `turn`: how many degrees aside he goes now
local steer = { x = 0, y = 0, stood = 0, side = 1, turn = 0 }
zq.steer = steer

local function say(x, y) input:InGameNaviMove { x = x, y = y } end

function steer.push(x, y)
    if x ~= 0 or y ~= 0 then steer.goal = nil
    elseif steer.goal then return end
    steer.x, steer.y = x, y
    if x == 0 and y == 0 then steer.led, steer.turn = false, 0 end
    if steer.turn == 0 then say(x, y) end
end

local function metres(a, b) return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) end

--- Whether a way leads on: less than 80 degrees aside.
local function leadsOn(from, to, yaw, least)
    local way = metres(from, to)
    return way > least and (to.x - from.x) * math.sin(math.rad(yaw)) + (to.z - from.z) * math.cos(math.rad(yaw)) > 0.17 * way
end

function zq.Me:checkSkillAnimMoveDistance(_, distance) return distance end   -- else AnimPositionChange does nothing

--- A step of 20 cm, exactly as the client's motor makes it: it keeps off walls and cliffs first, then the body slides. The
--- answer says whether the motor makes it at all.
local function step(me, body, x, z)
    local place, from = body.transform, body.transform.position
    me:AnimPositionChange { x = x * 0.2, y = 0, z = z * 0.2 }
    local to = place.position
    if metres(from, to) == 0 then return false end
    place.position = from
    body:Move { x = to.x - from.x, y = me.isFly and 0 or to.y - from.y, z = to.z - from.z }
    to = place.position
    if not me.isFly then body:Move { x = 0, y = me:GetPositionHeight(to.x, to.y, to.z) - to.y, z = 0 } end
    return true
end

--- By how many degrees he has to turn aside to get on: the least, and on the side where he is led already unless the other one
--- is much shorter: else he would turn to and fro in a corner. None: he pushes straight at a wall, or into a corner. He tries it
--- himself, and is back before anybody sees it.
local function aside(me, yaw)
    local body, swims = me.positionAgent:GetComponent(engine.CharacterController), me.isSwimming
    local at, found = body.transform.position, nil
    me.isSwimming = true   -- no splash where he only tries to go
    local function leads(turn)
        local way = math.rad(yaw + turn)
        for _ = 1, 6 do
            if not step(me, body, math.sin(way), math.cos(way)) then break end
        end
        local on = leadsOn(at, body.transform.position, yaw, 0.35)
        body.transform.position = at
        return on
    end
    local later = steer.turn == 0 and 0 or 30
    for turn = 0, 80 + later, 10 do
        if turn <= 80 and leads(turn * steer.side) then found = turn * steer.side
        elseif turn > later and leads((later - turn) * steer.side) then found = (later - turn) * steer.side end
        if found then break end
    end
    me.isSwimming = swims
    return found
end

local function stop()
    steer.goal, steer.led, steer.turn = nil, false, 0
    steer.x, steer.y = 0, 0
    say(0, 0)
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
        steer.stood = 0
        return
    end
    local ahead = me.cameraView.transform.forward
    local eye = math.deg(math.atan2(ahead.x, ahead.z))
    if goal then
        local yaw = math.atan2(goal.x - at.x, goal.z - at.z) - math.rad(eye)
        steer.x, steer.y = math.sin(yaw), math.cos(yaw)
    end
    local yaw = eye + math.deg(math.atan2(steer.x, steer.y))
    steer.yaw = yaw
    steer.stood = leadsOn(last, at, yaw, 0.6 * seconds) and 0 or steer.stood + seconds
    steer.led = steer.led or steer.stood > patience
    if not steer.led and not goal and steer.turn == 0 then return end
    local turn = 0
    if steer.led then
        turn = aside(me, yaw)
        if goal and not turn then return stop() end
        if not turn then turn, steer.stood = 0, 0 end   -- he tries again in a while
        steer.led = turn ~= 0
        if steer.led then steer.side = turn < 0 and -1 or 1 end
    end
    local most = swing * seconds
    steer.turn = steer.turn + math.max(-most, math.min(most, turn - steer.turn))
    turn = math.rad(steer.turn)
    say(steer.x * math.cos(turn) + steer.y * math.sin(turn), steer.y * math.cos(turn) - steer.x * math.sin(turn))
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

-- Somebody or something may hold him on his way: who runs on the spot for a second stops.
local held, since = nil, 0
engine.onFrame:Add(function()
    local me = zq.me
    if not me or not me.eModel or engine.gone(me.eModel) or not me:goes() then held = nil return end
    local at, now = me.eModel:GetClientPos(), engine.Time.time
    if not held or metres(at, held) > 0.1 then held, since = at, now
    elseif now > since + 1 then me:stand() end
end)

-- --- where a land ends -----------------------------------------------------------------------------------------------

local border, told = 2 ^ ZQ.Const.LayerDefine.LAYER_AIR_WALL, -99   -- when it was said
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

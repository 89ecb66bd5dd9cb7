-- Players: the own one, which stick and taps move, and the others, whom the server moves.

local Player = zq.kind("PLAYER", { entity = "Player" }, nil, zq.Walker)
zq.Player = Player

local function metres(a, b) return math.sqrt((a.x - b.x) ^ 2 + (a.z - b.z) ^ 2) end

--- Another player's place comes five times a second. Who went there as quickly as he can would stand and wait for the
--- next one each time; so it takes him a little longer, and he hurries when he has fallen behind.
function Player:moveTo(to, speed)
    if self.isNpc then return zq.Walker.moveTo(self, to, speed) end
    local at, last = self.eModel:GetClientPos(), self.lastMove
    local behind = metres(at, to)
    if speed <= 0 or self.fallen or behind < 0.1 or behind > 20 then
        self.lastMove = nil
        return self:standAt(to)
    end
    -- Sticks lead to places that paths don't.
    local glides = last and (last.glides or last.behind > 0.5 and metres(at, last.at) < 0.05)
    if glides and not last.glides then self.eModel:StopMove() end
    self.lastMove = { at = at, behind = behind, glides = glides }
    local go = glides and zq.Walker.glideTo or zq.Walker.moveTo
    go(self, to, behind / 0.3)
end

--- Others are where the server says, though somebody else stands there.
function Player:create(spawn)
    zq.Walker.create(self, spawn)
    local agent = self ~= zq.me and not self.isNpc and self.eModel.positionAgent:GetComponent(engine.NavMeshAgent)
    if agent then agent.avoidance = false end
end

--- Its plate and the camera's aim go with the figure.
function Player:float()
    zq.Walker.float(self)
    zq.plates.raise(self, (self.mount and 2.9 or 1.8) + ((self.lifted or 0) - (self.sunk or 0)) * 1.15)
end

--- The figure moves softly to so many metres above its place.
function Player:lift(to, lasts)
    local from, begun = self.lifted or 0, engine.Time.time
    self.liftsTo = to
    engine.start(function()
        repeat
            if self.liftsTo ~= to or engine.gone(self.eModel) then return end
            local t = math.min(1, (engine.Time.time - begun) / lasts)
            self.lifted = from + (to - from) * t * t * (3 - 2 * t)
            self:float()
            engine.wait()
        until t == 1
    end)
end

-- --- the own one ----------------------------------------------------------------------------------------------------

local Me = setmetatable({ isMainPlayer = true, entity = "Player" }, Player)
Me.__index = Me
zq.Me = Me   -- other features add what their parts of the client ask for: canStickFly, getSkillId ...

function Player:describe(spawn)
    zq.Walker.describe(self, spawn)
    if spawn.id ~= zq.server.id then return end
    setmetatable(self, Me)
    zq.me = self
end

--- The client's own parts wait for MAIN_PLAYER_CREATE, which scripts would take from them: they listen to OWN_PLAYER.
function Me:create(spawn)
    zq.Player.create(self, spawn)
    self:announce()
end
function Me:announce() zq.send("OWN_PLAYER", self.eModel.model) end

function Me:registerActor(entity)
    zq.Player.registerActor(self, entity)
    entity:SetMoveSpeed(6)
end
--- Not before the picture of the way is gone, nor where the server doesn't hear it.
function Me:canStickMove() return not zq.panels.scenery.view and not zq.panels.cut.view end
function Me:checkMoveState(tapped, point) return not zq.panels.cut.view end

--- The place so many metres before somebody or something, on the own side: friends who come the same way stand beside each
--- other there.
function Me:placeBefore(actor, away)
    local at, from = actor.eModel and actor.eModel:GetClientPos() or actor.position, self.eModel:GetClientPos()
    local yaw, apart = math.atan2(from.x - at.x, from.z - at.z), 0.9 / away
    for _, other in pairs(zq.actors) do
        if getmetatable(other) == Player and not other.isNpc and other ~= actor and other.eModel then
            local there = other.eModel:GetClientPos()
            local turn = yaw - math.atan2(there.x - at.x, there.z - at.z)
            turn = math.atan2(math.sin(turn), math.cos(turn))
            -- Each sees the other where he was a moment ago: sides by that would often be the same one.
            if math.abs(turn) < apart then yaw = yaw - turn + (self.id > other.id and apart or -apart) end
        end
    end
    return { x = at.x + away * math.sin(yaw), y = at.y, z = at.z + away * math.cos(yaw) }
end
function Me:goBefore(actor, away)
    local to = self:placeBefore(actor, away)
    self.eModel:ChaseTo(to.x, to.y, to.z, self.eModel:GetFaceTo())
end

--- It walks into the trigger of something that wants to know: drops, portals.
function Me:onTriggerEnter(id, triggerType)
    local actor = zq.actors[id]
    if actor and actor.touched then actor:touched(triggerType) end
end

--- The server knows better where the own player can't be.
function Me:moveTo(to)
    self.eModel:ForceSyncPosition2(to.x, self.eModel:GetMapHeight(to.x, to.y, to.z), to.z, to.yaw)
end

-- The server hears where the own player is: five times a second while it moves.
local told, due = {}, 0
zq.server.on("connected", function() told = {} end)
engine.onFrame:Add(function()
    local me = zq.me
    if not me or not me.eModel or zq.server.state ~= "playing" or zq.travels() or engine.Time.realTime < due then return end
    local at = me.eModel:GetCurrentPosition()
    local moved = false
    for i = 1, 4 do moved = moved or math.abs(at[i] - (told[i] or 1e9)) > 0.05 end
    if not moved then return end
    told, due = at, engine.Time.realTime + 0.2
    zq.server.send("MOVE", { position = { x = at[1], y = at[2], z = at[3], yaw = at[4] } })
end)

-- Everybody who walks because the server says so: other players, the people of the town, monsters.

local models = require "cfg.cfg_models"

local Walker = setmetatable({}, zq.Actor)
Walker.__index = Walker
zq.Walker = Walker

function Walker:describe(spawn)
    zq.Actor.describe(self, spawn)
    for field, value in pairs(models[spawn.model] or { modelId = spawn.model }) do self[field] = value end
end

--- The client puts newcomers on top of whatever is there. Who isn't up there for the server stands where ways lead.
function Walker:create(spawn)
    zq.Actor.create(self, spawn)
    if self.eModel:GetClientPos().y > self.position.y + 0.5 then self.eModel:AdsorbToNavMesh() end
    zq.quality.ground(self)
end

--- Slow ones walk. The speeds are those that the clips show, in metres a second: feet stay where they touch the ground.
function Walker:pace(speed)
    local run, walk = self.runSpeed or 4.5, self.walkSpeed
    local walks = walk ~= nil and speed * speed < walk * run
    self.eModel:SetRunAnimSpeed(run, walk or run, 1)
    self.eModel.PlayerWalk = walks
    self.eModel:SetAnimatorBool("walking", walks)
end
function Walker:onModelLoaded() self:pace(self.toldSpeed or 6) end

--- Whether it is seen, with what it rides.
function Walker:show(shown)
    if self.eModel and not engine.gone(self.eModel) then self.eModel:SetModelVisible(shown) end
    if self.mount then self.mount:show(shown) end
end

--- It stops on its way. After `StopMove` alone the client would count it as still on the way: `Chasing` stays true.
function Walker:stand()
    self.eModel:StopMove()
    if self.eModel:NaviAgentActive() then self.eModel:ChangeState(ZQ.Entites.ENTITY_STATE.IDLE) end
end

--- It stands there at once, wherever it was going.
function Walker:standAt(to)
    local entity = self.eModel
    self.goal = nil
    entity:StopMove()
    entity:ForceSyncPosition2(to.x, entity:GetMapHeight(to.x, to.y, to.z), to.z, to.yaw)
end

--- Straight over the ground, where there is no navigation mesh.
function Walker:glideTo(to, speed)
    self.goal = to
    engine.start(function()
        while true do
            engine.wait()
            local entity = self.eModel
            if self.goal ~= to or engine.gone(entity) then return end
            local at = entity:GetClientPos()
            local x, z = to.x - at.x, to.z - at.z
            local left, step = math.sqrt(x * x + z * z), speed * engine.Time.delta
            if left <= step then return self:standAt(to) end
            entity:ServerMoveTo(at.x + x / left * step, at.y, at.z + z / left * step, math.deg(math.atan2(x, z)))
        end
    end)
end

--- Players see somebody walk: over the navigation mesh, if there is one.
function Walker:moveTo(to, speed)
    local entity = self.eModel
    if speed <= 0 then return self:standAt(to) end
    self.goal, self.toldSpeed = nil, speed
    entity:SetMoveSpeed(speed)
    self:pace(speed)
    local y = entity:GetMapHeight(to.x, to.y, to.z)
    if not entity:NaviTo { to.x, y, to.z, to.yaw } then self:glideTo(to, speed) end
end

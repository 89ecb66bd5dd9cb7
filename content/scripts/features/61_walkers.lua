-- Everybody who walks because the server says so: other players, the people of the town, monsters.

local models = require "cfg.cfg_models"

local Walker = setmetatable({}, zq.Actor)
Walker.__index = Walker
zq.Walker = Walker

function Walker:describe(spawn)
    zq.Actor.describe(self, spawn)
    for field, value in pairs(models[spawn.model] or { modelId = spawn.model }) do self[field] = value end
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

--- Players see somebody walk: the way goes over the navigation mesh, and ends there in any case.
function Walker:moveTo(to, speed)
    local entity = self.eModel
    if speed <= 0 then return entity:ForceSyncPosition2(to.x, entity:GetMapHeight(to.x, to.y, to.z), to.z, to.yaw) end
    self.toldSpeed = speed
    entity:SetMoveSpeed(speed)
    self:pace(speed)
    local y = entity:GetMapHeight(to.x, to.y, to.z)
    if not entity:NaviTo { to.x, y, to.z, to.yaw } then entity:ServerMoveTo(to.x, y, to.z, to.yaw) end
end

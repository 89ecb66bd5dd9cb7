-- Doors swing open for who comes near, and creak. They are entities that only this client knows.

local doors = {   -- by map: the hinge, where it looks when it is closed, the middle of the way through, and what else hangs on the wall
    town = { { x = -0.67, z = 14.95, yaw = 180, middle = 0, modelPath = "level/town/door.prefab", beams = "Tavern/Lamp/Beam/Windows" } },
}
local here = {}   -- on the present map

local Door = setmetatable({}, zq.Actor)
Door.__index = Door

function Door:isNear(actor, reach)
    if not actor.eModel or engine.gone(actor.eModel) then return false end
    local at = actor.eModel:GetClientPos()
    return (at.x - self.middle) ^ 2 + (at.z - self.z) ^ 2 < reach ^ 2
end

function Door:look()
    local open = false
    for _, actor in pairs(zq.actors) do open = open or self:isNear(actor, self.open and 2.9 or 2.3) end
    if open == self.open then return end
    self.open = open
    self.swing:Play(open and "door_open" or "door_close")
    zq.sounds.at(open and "event:/Fx/World/DoorOpen" or "event:/Fx/World/DoorClose", { x = self.middle, y = 1.2, z = self.z })
end

--- With the wall that it hangs in, when that would hide the own player.
local wallsFade = false
zq.listen("MAINPLAYER_ISIN_OCCLUDER", function(hidden) wallsFade = hidden end)
function Door:fade(seconds)
    local shown = wallsFade and zq.me and self:isNear(zq.me, 9) and 0 or 1
    if self.shown == shown then return end
    self.shown = self.shown + math.max(-seconds, math.min(seconds, shown - self.shown))
    for _, part in ipairs(self.swing.transform.object:GetComponentsBelow(engine.MeshRenderer)) do
        part.ownMaterial:SetColor("_Color", { r = 1, g = 1, b = 1, a = self.shown })
    end
    local lights = engine.SceneObject.FindActive("Light")   -- the map may be on its way out
    local beams = lights and lights:Find(self.beams)
    if beams then beams:SetActive(self.shown == 1) end
end

local function leave()
    for _, door in ipairs(here) do door.eModel:OnDestroyEntity() end
    here = {}
end
zq.listen("CHANGE_SCENE", leave)
zq.listen("OWN_PLAYER", function()
    leave()
    for _, data in ipairs(doors[zq.maps.name] or {}) do
        local door = setmetatable({ id = 0, open = false, shown = 1, position = { x = data.x, y = 0, z = data.z, w = data.yaw } }, Door)
        for key, value in pairs(data) do door[key] = value end
        ZQ.AppFacade.entityManager:CreateEntity("Door", door)
        door.swing = door.eModel.transform.object:GetComponent(engine.ClipPlayer)
        here[#here + 1] = door
    end
end)
engine.onFrame:Add(function(seconds)
    for _, door in ipairs(here) do
        door:look()
        door:fade(seconds)
    end
end)

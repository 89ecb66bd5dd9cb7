-- Things on the ground. They fall from who dropped them, and fly to the player who walks up to them.

local drops = ZQ.AppFacade.dropItemManager
local looks = { [1] = "3001", [2] = "3002", [3] = "3003", [4] = "3004" }   -- the server's items as models: Item/3001

local Drop = zq.kind("ITEM", {})
zq.Drop = Drop

--- No entity: the client has a manager of its own for dropped items.
function Drop:create(spawn)
    local from, at = zq.actors[spawn.from], self.position
    at.y = zq.me.eModel:GetMapHeight(at.x, at.y, at.z)
    self.object = drops:CreateDropItem {
        gbId = tostring(self.id), modelRoute = 2, modelId = looks[spawn.model], quality = spawn.model,
        startPosition = from and from.eModel:GetClientPos() or self.position, endPosition = self.position,
        isFixedEnd = true, showType = from and 1 or 0, radius = 1.5, height = 1,
    }
    local light = drops:InitDropPart("flying_light", "effect/scene/flying_light.prefab", self.object, false)
    self.object:GetComponent(ZQ.FwGame.DropItemView).followFx = light   -- without one it is gone at once
    zq.plates.add(self, self.object.transform)
end

--- The own player has walked up to it: zq.Me:onTriggerEnter. Friends who want the same chest stand round it.
local wanted
function Drop:touched()
    wanted = self
    zq.server.send("PICK_UP", { id = self.id })
    local me, at = zq.me, self.position
    if me.wanted ~= self or not me:goes() then return end
    me:goTo(me:placeBefore(self, 1))
    engine.start(function()
        repeat engine.wait() until zq.me ~= me or not me:goes()
        if zq.me == me and me.wanted == self then me.eModel:FaceToTarget { at.x, at.y, at.z } end
    end)
end
zq.server.on("REFUSED", function(refused)
    if refused.code ~= "PICK_UP" or not wanted or zq.actors[wanted.id] ~= wanted then return end   -- a friend was quicker
    zq.panels.fight.say(("%s: %s"):format(wanted.name, refused.reason))
end)

function Drop:remove()
    -- The client clears away what has lain there for 50 minutes; by now its object may be another's.
    if engine.gone(self.object) or self.object:GetComponent(ZQ.FwGame.DropItemView).gbId ~= tostring(self.id) then return end
    self.object:SetActive(true)   -- the wardrobe may hide it, and the next thing would get it hidden
    if self.taker ~= zq.server.id then return drops:DestroyDropItem(self.object) end
    zq.sounds.play("event:/UI/ui_coin")
    drops:PickUpDropItem(self.object)
end

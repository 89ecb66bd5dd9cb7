-- Players without health lie on the ground until somebody helps them up: a tap on the mark over them does. The own player
-- may also wake where the map begins.

local reach = 3.5   -- metres
local marks = {}    -- by actor

local function mark(actor, shown)
    local fight = zq.panels.fight.view
    if marks[actor] and not engine.gone(marks[actor]) then engine.SceneObject.Destroy(marks[actor]) end
    marks[actor] = nil
    if not shown or not fight or engine.gone(fight) or actor == zq.me then return end
    local object = Framework.ResourceManager.Instantiate("gui/fight/revive.prefab", ui.part(fight, "Fallen").transform, false)
    marks[actor] = object
    object:GetComponent(ZQ.Panel.ReviveTargetItem):Init(actor.eModel)
    ui.part(object, "Button", UIButton).actionClick = function() zq.me:help(actor) end
end

--- Where a mark can be tapped: to the left of the buttons that it would lie under, below the bars and the errand. Above the
--- stick, whose thumb it would take.
local buttons = { "Slot1", "Slot2", "Slot3", "Slot4", "Slot5", "Switch", "Item1", "Item2" }
local half = 48
local function reachable(fight, x, y)
    local width, height = ZQ.Utility.RectTransformEx.GetRectSize(ui.part(fight, "Fallen").rectangle)
    y = math.min(y, height / 2 - zq.panels.fight.bars - half)
    repeat
        local free = true
        for _, name in ipairs(buttons) do
            local button = ui.part(fight, name).rectangle
            local at, size = button.anchoredPosition, button.sizeDelta   -- from the lower right corner
            local left = width / 2 + at.x - size.x / 2 - half
            if x > left and x < left + size.x + 2 * half and math.abs(at.y - height / 2 - y) < size.y / 2 + half then x, free = left, false end
        end
    until free
    local controls, ring = zq.panels.controls.view, 110
    local home = controls and ui.part(fight, "Fallen").transform:PointToLocal(ui.part(controls, "JoyStick/Home").transform.position)
    if home and math.max(math.abs(x - home.x), math.abs(y - home.y)) < ring + half then y = home.y + ring + half end
    local errand = zq.panels.menu.view and ui.part(zq.panels.menu.view, "Errand")
    if errand and errand.activeSelf then
        local at, size = errand.rectangle.anchoredPosition, errand.rectangle.sizeDelta   -- from the upper left corner
        if x - half < at.x + size.x - width / 2 then y = math.min(y, height / 2 + at.y - size.y - half) end
    end
    return x, y
end
engine.onLateFrame:Add(function()
    local fight = zq.panels.fight.view
    for _, object in pairs(marks) do
        if not engine.gone(object) then object:SetActive(zq.me ~= nil and not zq.me.fallen) end   -- who lies there helps nobody
        if fight and not engine.gone(fight) and not engine.gone(object) and object.activeSelf then
            object:GetComponent(ZQ.Panel.ReviveTargetItem):UpdatePosition()
            local at = object.transform.localPosition
            local x, y = reachable(fight, at.x, at.y)
            ui.part(object, "Button").rectangle.anchoredPosition = { x = x - at.x, y = y - at.y }
        end
    end
end)

--- Walks up to somebody who has fallen, and helps.
function zq.Me:help(actor)
    self.target, self.helps = nil, actor
    engine.start(function()
        for _ = 1, 100 do
            if zq.me ~= self or self.fallen or not actor.fallen or zq.actors[actor.id] ~= actor then break end
            local away, me = self:distance(actor), self.eModel
            if away < reach then
                self:stand()
                zq.server.send("REVIVE", { id = actor.id })
                engine.wait(0.5)
            elseif not me:Chasing() then   -- up to them, not onto them
                self:goBefore(actor, 2)
            end
            engine.wait(0.1)
        end
        if self.helps == actor then self.helps = nil end
    end)
end

local function fall(actor, fallen)
    if (actor.fallen or false) == fallen or not actor.eModel then return end
    actor.fallen = fallen
    if fallen then actor:fallDown() end   -- the server says no more than that they fell
    actor.eModel:StopMove()
    actor.eModel:SetAnimatorTrigger(fallen and "die" or "revive", true)
    actor.eModel:UpdateEntityDeadState(fallen)
    mark(actor, fallen)
    if actor ~= zq.me then return end
    actor.target = nil
    engine.start(function()
        if fallen then engine.wait(1.8) end   -- the fall is seen first
        if zq.me == actor and actor.fallen == fallen then zq.panels.fight:fallen(fallen) end
    end)
end

-- Who lies there when we come.
zq.extend(zq.Player, "onModelLoaded", function(before, self)
    before(self)
    fall(self, (self.maxHealth or 0) > 0 and self.health <= 0)
end)
zq.extend(zq.Player, "onHit", function(before, self, hit)
    before(self, hit)
    fall(self, self.health <= 0)
end)
for _, question in ipairs { "canStickMove", "checkMoveState" } do
    zq.extend(zq.Me, question, function(before, self, ...) return not self.fallen and before(self, ...) end)
end

zq.extend(zq, "despawn", function(before, id, died)
    if zq.actors[id] then mark(zq.actors[id], false) end
    before(id, died)
end)

-- The marks go with the panel that they are on, and come again with the next one.
function zq.markFallen()
    marks = {}
    for _, actor in pairs(zq.actors) do if actor.fallen then mark(actor, true) end end
end

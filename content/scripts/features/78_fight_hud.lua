-- What a fight needs under the thumbs and before the eyes: the attack and four skills, two items, the switch for targets;
-- how the player and the target are, and what works on them. With a keyboard: space, 1 to 4, and tab.

local targets = zq.targets
local reach = 6          -- metres: farther away a skill isn't begun
local between = 0.5      -- seconds from one skill to the next

-- `skill` is one of cfg/cfg_skills.lua, `cd` the seconds between two uses. More: `follow` may be used at once after a hit,
-- for `window` seconds; `aims` are metres and degrees of a skill that is aimed: it goes when the thumb is lifted, and is
-- called off when the thumb has left the button; `charge` are seconds that it takes, standing still.
local skills = {
    { skill = 2, cd = 4, icon = "fire", follow = 8, window = 2.5 },
    { skill = 3, cd = 6, icon = "thunder" },
    { skill = 11, cd = 8, icon = "frost", aims = { 4.2, 76 } },
    { skill = 5, cd = 12, icon = "stars", charge = 1.2 },
    { skill = 1, cd = 0.9, icon = "slash", attack = true },   -- the client knows slot 5 as the basic attack
}
local items = { { type = 1, cd = 8 }, { type = 2, cd = 15 } }
local shared = 3         -- seconds that an item keeps the other one waiting

local function now() return ZQ.AppFacade.gameManager:GameTime() end

-- `free`: when the next skill may begin; `bars`: how far down the screen's upper edge is covered
local fight = { onEscape = ui.passBackKey, free = 0, saidAt = -9, bars = 108 }
zq.panels.fight = fight

local function there() return fight.view and not engine.gone(fight.view) end

-- --- skills ----------------------------------------------------------------------------------------------------------

local function strike(target, skill)
    if zq.me:distance(target) > zq.skills.reach(skill) + (target.girth or 0) then
        return zq.me:runUp(target, function() strike(target, skill) end, skill)
    end
    zq.me:strike(target, skill)
    fight.free, zq.nextBlow, zq.me.struckWith = now() + between, engine.Time.time + between, nil
    zq.send("PLAYER_UPDATE_SKILL_GCD", fight.free)
end

local function inReach()
    local target, away = targets.chosen()
    return target and away < reach and not zq.me.fallen and target
end

--- Stands still and gathers strength; a step, a fall or a cutscene breaks it off.
local function charge(button)
    local me = zq.me
    local from, ends = me.eModel:GetClientPos(), now() + button.charge
    me:stand()
    fight.charging = true
    ui.part(fight.view, "Spell/Name", engine.Text).text = me:getSkillData(button.skill, "name", "")
    zq.send("PLAYER_START_SPELL", { startTime = math.floor(now() * 1000), spellTime = button.charge })
    engine.start(function()
        local target
        repeat
            engine.wait()
            target = zq.me == me and not zq.cutscene.run and inReach()
            local at = target and me.eModel:GetClientPos()
            if not at or math.abs(at.x - from.x) + math.abs(at.z - from.z) > 0.4 then target = nil end
        until not target or now() >= ends
        fight.charging = false
        zq.send("PLAYER_STOP_SPELL")
        if not target then return end
        button:rest(button.cd)
        strike(target, button.skill)
    end)
end

local Button = {}
Button.__index = Button

function Button:rest(seconds)
    self.ready = now() + seconds
    self.slot:SetSkillNt(self.ready)
end

--- Something by the way: the line above the buttons jumps and says it for a moment, and no box stands before the fight. Over
--- a panel it is a box.
local jumps, lasts = 0.9, 2.5   -- seconds
local function line(text)
    ui.part(fight.view, "Why", engine.Text).text = text
    fight.saidAt = engine.Time.realTime
end
function fight.say(text, title)
    if ui.covered() or not there() then return ui.tell(text, title) end
    line(text)
end

--- Why nothing happens.
local function refuse()
    local target = targets.chosen()
    if fight.target ~= target then return end   -- the last blow is still seen: who comes next isn't meant
    line(target and "Too far for skills" or "Nobody to fight")
    zq.sounds.play("event:/UI/ui_error")
end

function Button:use()
    if not there() or zq.me.fallen or zq.cutscene.run then return end
    local target = self.attack and targets.chosen() or inReach()
    if not target then
        refuse()
    elseif self.attack then   -- runs up to them and goes on striking
        zq.me.target = target
    elseif fight.charging then
        return
    elseif now() < fight.free then   -- a quick thumb isn't punished
        fight.next = self
    elseif self.slot.inQte then
        self.slot:SetQteInfo(false, 0, 0)
        strike(target, self.follow)
    elseif now() >= self.ready then
        if self.charge then return charge(self) end
        self:rest(self.cd)
        strike(target, self.skill)
    end
end

--- Grey when it can't be used now: a tap tells why. A window that closed unused leaves the rest of the cool-down.
function Button:refresh(able)
    if self.able ~= able then
        self.able = able
        local light = able and 1 or 0.42
        self.slot.object:Find("Icon"):GetComponent(engine.Image).color = { r = light, g = light, b = light, a = 1 }
    end
    if not self.slot.inQte and self.slot.skillNt < self.ready and now() < self.ready then self.slot:SetSkillNt(self.ready) end
end

zq.server.on("HIT", function(hit)
    if not there() or not zq.me or hit.attacker ~= zq.me.id or hit.health <= 0 then return end
    for _, button in ipairs(fight.buttons) do
        if button.follow and button.skill == hit.skill and hit.skill ~= zq.me.struckWith then
            button.slot:SetQteInfo(true, button.window, now() + button.window)
        elseif button.attack and hit.skill == zq.me.struckWith then
            button:rest(button.cd)
        end
    end
end)

-- What the client asks the own player's table.
local function buttonOf(skill)
    for _, button in ipairs(fight.buttons or {}) do if button.skill == skill then return button end end
end
function zq.Me:getSkillId(slot) return skills[slot] and skills[slot].skill or 0 end
function zq.Me:getSkillNt() return 0 end   -- the button itself counts: below it stands the name only
function zq.Me:getSkillData(skill, key, default)
    local value = (require "cfg.cfg_skills")[skill]
    return value and value[key] or default
end

--- The part of the ground that an aimed skill will meet: blue, and red while the thumb is off the button.
local function showArea(skill, inside)
    if fight.area and not engine.gone(fight.area) then engine.SceneObject.Destroy(fight.area) end
    fight.area, fight.aimed = nil, skill
    local button = skill and buttonOf(skill)
    local target = button and button.aims and inReach()
    if not target then return end
    local at = target.eModel:GetClientPos()
    zq.me.eModel:FaceToTarget { at.x, at.y, at.z }
    fight.area = SkillUtility.GetAreaObject { type = 3, arg1 = button.aims[1], arg2 = button.aims[2], parent = zq.me.eModel.positionAgent.transform,
        color = inside and { r = 0.35, g = 0.8, b = 1, a = 0.75 } or { r = 1, g = 0.25, b = 0.15, a = 0.6 } }
end
function zq.Me:showSkillCircle(skill) showArea(skill, true) end
function zq.Me:changeSkillCircle(inside) if fight.aimed then showArea(fight.aimed, inside) end end
function zq.Me:hideSkillCircle() showArea(nil) end

-- --- items -----------------------------------------------------------------------------------------------------------

local carried = {}
local function showItems()
    if not there() then return end
    for i, item in ipairs(items) do
        local count = carried[item.type] or 0
        ui.part(fight.view, "Item" .. i .. "/Count", engine.Text).text = tostring(count)
        ui.part(fight.view, "Item" .. i .. "/Icon", engine.Image).color = { r = 1, g = 1, b = 1, a = count > 0 and 1 or 0.35 }
    end
end
zq.server.on("BAG", function(bag)
    carried = {}
    for _, item in ipairs(bag.items or {}) do carried[item.type] = item.count end
    showItems()
end)

local function eat(item)
    if zq.me.fallen then return end
    if not carried[item.type] then return fight.say(("No %s left: buy one in your bag"):format(zq.panels.bag.nameOf(item.type):lower())) end
    if not zq.panels.bag.use(item.type) then return end
    local time = math.floor(now() * 1000)
    zq.send("ITEM_CD_UPDATED", { groupId = 1, itemId = item.type, itemNt = time + item.cd * 1000, itemCD = item.cd * 1000,
        groupNt = time + shared * 1000, groupCD = shared * 1000 })
end

-- --- how everybody is ------------------------------------------------------------------------------------------------

zq.server.on("BUFFS", function(message)
    local actor = zq.actors[message.id]
    if not actor then return end
    actor.buffs = {}
    for i, buff in ipairs(message.buffs or {}) do actor.buffs[i] = { name = buff.name, time = now(), lastTime = buff.seconds } end
    if actor == zq.me then actor:refreshBuffsInfo() end
    if actor == fight.target then zq.send("UPDATE_TARGET_BUFFS", actor.buffs) end
end)
function zq.Me:refreshBuffsInfo() zq.send("UPDATE_PLAYER_BUFFS", self.buffs or {}) end

local faces = { [101] = "wanderer", [102] = "star_mage", [30001] = "wolf", [30002] = "golem", [30003] = "slime" }
local function card(path, actor)
    ui.part(fight.view, path .. "/Name", engine.Text).text = actor.name
    ui.show(fight.view, path .. "/Face/Picture", "icons/portraits", actor.portrait or faces[actor.model] or "golem")
end
local function health(path, actor)
    ui.part(fight.view, path .. "/Bar/Fill", engine.Image).fillAmount = actor.health / math.max(actor.maxHealth, 1)
    ui.part(fight.view, path .. "/Bar/Health", engine.Text).text = ("%d / %d"):format(actor.health, actor.maxHealth)
end

--- The client counts "Burning<3> Chilled<0> ".
local function buffs(path)
    local counted = ui.part(fight.view, path .. "/Buffs", engine.Text).text
    ui.part(fight.view, path .. "/Buffs/Shown", engine.Text).text = counted:gsub("<0>", ""):gsub("<(%d+)>", " %1 s  ")
end

function fight:refresh()
    local me, target, away = zq.me, targets.chosen()
    if not me or not me.eModel then return end
    if self.me ~= me then
        self.me = me
        card("Me", me)
        zq.send("PLAYER_UPDATE_SKILL_QTE")   -- the attack's name
    end
    health("Me", me)
    buffs("Me")
    local shown, last = target, self.target
    local seen = away and away < reach and 0.6 or 2   -- seconds for which the last blow is looked at: longer when nobody else is near
    if last and not last:lives() and engine.Time.time < (last.hitUntil or 0) + seen then shown = last end
    if last ~= shown then
        self.target = shown
        ui.part(self.view, "Target"):SetActive(shown ~= nil)
        if shown then card("Target", shown) end
        zq.send("UPDATE_TARGET_BUFFS", shown and shown.buffs or {})
    end
    if shown then
        health("Target", shown)
        buffs("Target")
        ui.part(self.view, "Target/Lock"):SetActive(targets.locked or false)
    end
    if me.fallen and self.area then showArea(nil) end
    local able = target ~= nil and not me.fallen
    for _, button in ipairs(self.buttons) do button:refresh(able and (button.attack or away < reach)) end
end

--- The own player has fallen, or stands again.
function fight:fallen(fallen)
    if there() then ui.part(self.view, "Down"):SetActive(fallen) end
end

-- --- the panel -------------------------------------------------------------------------------------------------------

function fight:onCreate(view)
    self.buttons, self.me, self.target, self.charging, self.next = {}, nil, nil, false, nil
    for i, skill in ipairs(skills) do
        local slot = ui.part(view, "Slot" .. i, Orvane.Panel.SkillSlot)
        local button = setmetatable({ slot = slot, ready = 0 }, { __index = function(_, key) return Button[key] or skill[key] end })
        slot:SetSlotInfo(i, true, skill.aims ~= nil)
        slot:SetSkillInfo(skill.skill, skill.cd)
        slot.object:GetComponent(UIButton).longPressTime = 0.2
        slot.actionUseSkill = function() button:use() end
        ui.show(view, "Slot" .. i .. "/Icon", "icons/skills", skill.icon)
        self.buttons[i] = button
    end
    for i, item in ipairs(items) do
        ui.part(view, "Item" .. i, Orvane.Panel.ItemSlot):InitItemInfo(1, item.type, true)
        ui.show(view, "Item" .. i .. "/Icon", "icons/items", (require "cfg.cfg_items")[item.type].icon)
        ui.onClick(view, "Item" .. i, function() eat(item) end)
    end
    ui.onClick(view, "Down/Wake", function() zq.server.send("REVIVE", { id = zq.me.id }) end)
    showItems()
    zq.markFallen()
    self:fallen(zq.me and zq.me.fallen or false)
end

--- Tall screens have no room beside the skills, nor between the player and the menu. On others both cards just fit beside it.
function fight:onShape(tall)
    self.bars = tall and 204 or 108
    ui.keepFree(self.view, tall)
    local function move(path, x, y) ui.part(self.view, path).rectangle.anchoredPosition = { x = x, y = y } end
    move("Item1", tall and -172 or -446, tall and 412 or 62)
    move("Item2", tall and -268 or -542, tall and 412 or 62)
    move("Why", tall and -60 or -112, tall and 482 or 390)
    move("Me", tall and 10 or 16, tall and -112 or -16)
    move("Target", tall and 428 or 328, tall and -112 or -16)
end

zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then ui.open("fight", ui.BESIDE, "Hud") end
end)

local due = 0
zq.listen("BLOW_LANDS", function() due = 0 end)
local keys = { "space", "1", "2", "3", "4" }
engine.onFrame:Add(function()
    if not there() or not zq.me then return end
    if not ui.covered() then   -- else they may be typed into a panel
        for i, key in ipairs(keys) do
            if engine.Input.GetKeyDown(key) then fight.buttons[(i + 3) % 5 + 1]:use() end
        end
        if engine.Input.GetKeyDown("tab") and zq.me.eModel then zq.me:nextEnemy() end
    end
    if fight.next and now() >= fight.free then
        local button = fight.next
        fight.next = nil
        if inReach() then button:use() end   -- else the blow before was enough
    end
    local since = engine.Time.realTime - fight.saidAt
    local size = since < lasts and 1 + 0.4 * (1 - math.min(since / jumps, 1) ^ 4) or 0
    ui.part(fight.view, "Why").transform.localScale = { x = size, y = size, z = 1 }
    if engine.Time.realTime < due then return end
    due = engine.Time.realTime + 0.1
    fight:refresh()
end)

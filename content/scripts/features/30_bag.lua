-- The bag: what the server says the player carries, and what can be done with it. What he has none of and can be bought lies
-- there, too, in grey.

local kinds = require "cfg.cfg_items"
local told = {}   -- by number: what the server says there is, { type = , name = , price = }
local unknown = { icon = "chest", frame = "slot_white", about = "Nobody knows what it is for." }
local places = 25   -- that are there at least
local items, silver = {}, 3

--- How many of a kind the player carries.
local function count(kind)
    local all = 0
    for _, item in ipairs(items) do if item.type == kind then all = all + item.count end end
    return all
end
--- What he carries, then what is for sale besides.
local function wares()
    local all, sold = {}, {}
    for i, item in ipairs(items) do all[i] = item end
    for kind, item in pairs(told) do
        if item.price > 0 and count(kind) == 0 then sold[#sold + 1] = item end
    end
    table.sort(sold, function(a, b) return a.type < b.type end)
    for _, item in ipairs(sold) do all[#all + 1] = item end
    return all
end

local bag = {}
zq.panels.bag = bag

zq.server.on("ITEMS", function(message)
    told = {}
    for _, item in ipairs(message.items or {}) do told[item.type] = item end
end)
function bag.nameOf(kind) return told[kind] and told[kind].name or "such thing" end

zq.server.on("BAG", function(message)
    items = message.items or {}
    if bag.view then bag:fill() end
end)

-- Who has helped to beat somebody great is paid. The line comes when the fall has been seen, whose camera hides the interface.
zq.server.on("SHARE", function(share)
    local things = {}
    for i, item in ipairs(share.items or {}) do things[i] = ("%d × %s"):format(item.count, item.name) end
    zq.afterBlows(share.from, function()
        engine.start(function()
            repeat engine.wait(0.3) until engine.SceneObject.FindActive("UICanvas")
            zq.sounds.play("event:/UI/ui_coin")
            zq.panels.fight.say("Your share: " .. table.concat(things, ", "))
        end)
    end)
end)

--- Who is well keeps it for later.
function bag.use(kind)
    if zq.me.health >= zq.me.maxHealth then return zq.panels.fight.say("You feel fine already.") end
    return zq.server.send("USE_ITEM", { type = kind })
end

function bag:onCreate(view)
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    ui.onClick(view, "Window/Detail/Use", function() bag.use(self.chosen.type) end)
    ui.onClick(view, "Window/Detail/Silver", function() zq.buy(self.chosen.type, false) end)
    ui.onClick(view, "Window/Detail/Money", function() zq.buy(self.chosen.type, true) end)
    self.chosen = nil
    self:fill()
end

function bag:onShape(tall, width, height)
    local window, list = ui.part(self.view, "Window").rectangle, ui.part(self.view, "Window/Items").rectangle
    local function button(name, x, y, wide) ui.place(ui.part(self.view, "Window/Detail/" .. name).rectangle, x, y, wide, 76) end
    button("Use", 0, tall and 0 or 88, tall and 192 or 356)
    button("Silver", tall and 204 or 0, 0, tall and 192 or 172)
    button("Money", tall and 408 or 184, 0, tall and 192 or 172)
    if tall then
        local high = math.min(1000, height - 100)
        window.sizeDelta = { x = 680, y = high }
        ui.place(list, 40, -72, 600, high - 472)
        ui.place(ui.part(self.view, "Window/Detail").rectangle, -40, 32, 600, 344)
    else
        window.sizeDelta = { x = 1040, y = 640 }
        ui.place(list, 40, -72, 580, 528)
        ui.place(ui.part(self.view, "Window/Detail").rectangle, -40, 40, 356, 528)
    end
end

local function frame(slot, name) ZQ.AppFacade.uiManager:LoadSprite(slot:GetComponent(engine.Image), "pictures/ui", name, 60) end

function bag:fill()
    ui.clear(self.view, "Window/Items/View/Grid")
    self.slot = nil
    local choice, chosenSlot
    local all = wares()
    for i = 1, math.max(places, #all) do
        local slot, item = ui.add(self.view, "bag/slot", "Window/Items/View/Grid"), all[i]
        slot:Find("Icon"):SetActive(item ~= nil)
        slot:GetComponent(UIButton).interactable = item ~= nil
        if item then
            local kind = kinds[item.type] or unknown
            frame(slot, kind.frame)
            local icon = slot:Find("Icon"):GetComponent(engine.Image)
            ZQ.AppFacade.uiManager:LoadSprite(icon, "icons/items", kind.icon, 60)
            icon.color = { r = 1, g = 1, b = 1, a = item.count > 0 and 1 or 0.35 }
            slot:Find("Count"):GetComponent(engine.Text).text = item.count ~= 1 and tostring(item.count) or ""
            slot:GetComponent(UIButton).actionClick = function()
                zq.sounds.play("event:/UI/ui_item")
                self:choose(item, slot)
            end
            if not choice or (self.chosen and self.chosen.type == item.type) then choice, chosenSlot = item, slot end
        end
    end
    ui.part(self.view, "Window/Items/Bar"):SetActive(#all > places)
    for _, part in ipairs { "Slot", "Use", "Silver", "Money" } do ui.part(self.view, "Window/Detail/" .. part):SetActive(choice ~= nil) end
    if choice then return self:choose(choice, chosenSlot) end
    self:describe("Your bag is empty", "What you find in the town comes here.")
end

function bag:describe(name, about)
    ui.part(self.view, "Window/Detail/Name", engine.Text).text = name
    ui.part(self.view, "Window/Detail/About", engine.Text).text = about
end

function bag:choose(item, slot)
    local kind = kinds[item.type] or unknown
    if self.slot then frame(self.slot, (kinds[self.chosen.type] or unknown).frame) end
    self.chosen, self.slot = item, slot
    frame(slot, "slot_selected")
    ui.show(self.view, "Window/Detail/Slot", "pictures/ui", kind.frame)
    ui.show(self.view, "Window/Detail/Slot/Icon", "icons/items", kind.icon)
    self:describe(item.name, kind.about)
    ui.part(self.view, "Window/Detail/Use", UIButton):SetState(not kind.useless and item.count > 0)
    local price = told[item.type] and told[item.type].price or 0
    for name, pay in pairs { Silver = "silver", Money = "money" } do
        ui.part(self.view, "Window/Detail/" .. name, UIButton):SetState(price > 0 and (name == "Money" or count(silver) >= price))
        ui.part(self.view, "Window/Detail/" .. name .. "/Label", engine.Text).text = price > 0 and ("Buy one\n%d in %s"):format(price, pay) or "Not for sale"
    end
end

-- The bag: what the server says the player carries, and what can be done with it.

local kinds = require "cfg.cfg_items"
local unknown = { icon = "chest", frame = "slot_white", about = "Nobody knows what it is for." }
local places = 25   -- that are there at least
local items, silver = {}, 3

local bag = {}
zq.panels.bag = bag

zq.server.on("BAG", function(message)
    items = message.items or {}
    if bag.view then bag:fill() end
end)

--- Who is well keeps it for later.
function bag.use(kind)
    if zq.me.health >= zq.me.maxHealth then return zq.panels.fight.say("You feel fine already.") end
    return zq.server.send("USE_ITEM", { type = kind })
end

function bag:onCreate(view)
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    ui.onClick(view, "Window/Detail/Use", function() bag.use(self.chosen.type) end)
    ui.onClick(view, "Window/Detail/Buy", function() zq.buy(self.chosen.type) end)
    self.chosen = nil
    self:fill()
end

function bag:onShape(tall, width, height)
    local window, list = ui.part(self.view, "Window").rectangle, ui.part(self.view, "Window/Items").rectangle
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
    for i = 1, math.max(places, #items) do
        local slot, item = ui.add(self.view, "bag/slot", "Window/Items/View/Grid"), items[i]
        slot:Find("Icon"):SetActive(item ~= nil)
        slot:GetComponent(UIButton).interactable = item ~= nil
        if item then
            local kind = kinds[item.type] or unknown
            frame(slot, kind.frame)
            ZQ.AppFacade.uiManager:LoadSprite(slot:Find("Icon"):GetComponent(engine.Image), "icons/items", kind.icon, 60)
            slot:Find("Count"):GetComponent(engine.Text).text = item.count > 1 and tostring(item.count) or ""
            slot:GetComponent(UIButton).actionClick = function()
                zq.sounds.play("event:/UI/ui_item")
                self:choose(item, slot)
            end
            if not choice or (self.chosen and self.chosen.type == item.type) then choice, chosenSlot = item, slot end
        end
    end
    ui.part(self.view, "Window/Items/Bar"):SetActive(#items > places)
    for _, part in ipairs { "Slot", "Use", "Buy" } do ui.part(self.view, "Window/Detail/" .. part):SetActive(choice ~= nil) end
    if choice then return self:choose(choice, chosenSlot) end
    self:describe("Your bag is empty", "What you find in the town comes here.")
end

function bag:describe(name, about)
    ui.part(self.view, "Window/Detail/Name", engine.Text).text = name
    ui.part(self.view, "Window/Detail/About", engine.Text).text = about
end

--- The shop takes silver from who has enough, else the phone's money.
local function priceOf(kind)
    local coins = 0
    for _, item in ipairs(items) do if item.type == silver then coins = coins + item.count end end
    return ("%d in %s"):format(kind.price, coins >= kind.price and "silver" or "money")
end

function bag:choose(item, slot)
    local kind = kinds[item.type] or unknown
    if self.slot then frame(self.slot, (kinds[self.chosen.type] or unknown).frame) end
    self.chosen, self.slot = item, slot
    frame(slot, "slot_selected")
    ui.show(self.view, "Window/Detail/Slot", "pictures/ui", kind.frame)
    ui.show(self.view, "Window/Detail/Slot/Icon", "icons/items", kind.icon)
    self:describe(item.name, kind.about)
    ui.part(self.view, "Window/Detail/Use", UIButton):SetState(not kind.useless)
    ui.part(self.view, "Window/Detail/Buy", UIButton):SetState(kind.price ~= nil)
    ui.part(self.view, "Window/Detail/Buy/Label", engine.Text).text = "Buy one" .. (kind.price and "\n" .. priceOf(kind) or "")
end

-- The bag: what the server says the player carries, and what can be done with it.

local kinds = require "cfg.cfg_items"
local unknown = { icon = "chest", frame = "slot_white", about = "Nobody knows what it is for." }
local items = {}

local bag = {}
zq.panels.bag = bag

zq.server.on("BAG", function(message)
    items = message.items or {}
    if bag.view then bag:fill() end
end)

function bag:onCreate(view)
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    ui.onClick(view, "Window/Detail/Use", function() zq.server.send("USE_ITEM", { type = self.chosen.type }) end)
    self.chosen = nil
    self:fill()
end

function bag:onShape(tall, width, height)
    local window = ui.part(self.view, "Window").rectangle
    if tall then
        window.sizeDelta = { x = 680, y = math.min(1120, height - 120) }
        ui.place(ui.part(self.view, "Window/Items").rectangle, 40, -72, 600, window.sizeDelta.y - 480)
        ui.place(ui.part(self.view, "Window/Detail").rectangle, -40, 40, 600, 344)
    else
        window.sizeDelta = { x = 1040, y = 640 }
        ui.place(ui.part(self.view, "Window/Items").rectangle, 40, -72, 580, 528)
        ui.place(ui.part(self.view, "Window/Detail").rectangle, -40, 40, 356, 528)
    end
end

function bag:fill()
    ui.clear(self.view, "Window/Items/View/Grid")
    local again
    for _, item in ipairs(items) do
        local slot = ui.add(self.view, "bag/slot", "Window/Items/View/Grid")
        local kind = kinds[item.type] or unknown
        local manager = ZQ.AppFacade.uiManager
        manager:LoadSprite(slot:GetComponent(engine.Image), "pictures/ui", kind.frame, 60)
        manager:LoadSprite(slot:Find("Icon"):GetComponent(engine.Image), "icons/items", kind.icon, 60)
        slot:Find("Count"):GetComponent(engine.Text).text = item.count > 1 and tostring(item.count) or ""
        slot:GetComponent(UIButton).actionClick = function() self:choose(item, slot) end
        if not again or (self.chosen and self.chosen.type == item.type) then again = { item, slot } end
    end
    ui.part(self.view, "Window/Empty"):SetActive(#items == 0)
    ui.part(self.view, "Window/Detail"):SetActive(#items > 0)
    self.mark = nil
    if again then self:choose(again[1], again[2]) end
end

function bag:choose(item, slot)
    local kind = kinds[item.type] or unknown
    if self.mark then self.mark:SetActive(false) end
    self.chosen, self.mark = item, slot:Find("Chosen")
    self.mark:SetActive(true)
    ui.show(self.view, "Window/Detail/Slot", "pictures/ui", kind.frame)
    ui.show(self.view, "Window/Detail/Slot/Icon", "icons/items", kind.icon)
    ui.part(self.view, "Window/Detail/Name", engine.Text).text = item.name
    ui.part(self.view, "Window/Detail/About", engine.Text).text = kind.about
    ui.part(self.view, "Window/Detail/Use", UIButton):SetState(not kind.useless)
end

-- Panels of the interface. Each has a table under the name of its object, and gets what it cares about:
--
--     zq.panels.bag = {
--         onCreate = function(self, view) ui.onClick(view, "Close", function() ui.close(view) end) end,
--         onShape = function(self, tall, width, height) end,   -- after onCreate, and when the screen changes
--         onShow = function(self) end,
--         onHide = function(self, destroy) end,
--         onDestroy = function(self, force) end,
--         onEscape = function(self) end,                       -- the back key; without it the panel closes
--     }
--
-- `self.view` is the panel's view while it is open. Short ways to its parts: ui/kit.lua.

require "zq.sounds"

zq.panels, zq.ui = {}, zq.ui or {}

local function tell(view, method, ...)
    local panel = zq.panels[view.object.name]
    if panel and panel[method] then return panel[method](panel, ...) end
end

zq.UIAdapter = {
    onCreate = function(view)
        local panel = zq.panels[view.object.name]
        if not panel then return end
        panel.view = view
        zq.ui.came(view.object.name)
        tell(view, "onCreate", view)
        zq.ui.shape(panel)
    end,
    onShow = function(view)
        view.transform.localScale = { x = 1, y = 1, z = 1 }
        zq.sounds.trigger(view.object, UIFmodEmitter.TriggerType.enable)
        tell(view, "onShow")
    end,
    onHide = function(view, destroy)
        tell(view, "onHide", destroy)
        view.transform.localScale = { x = 0, y = 0, z = 0 }   -- out of sight; it stays loaded
    end,
    onDestroy = function(view, force)
        if not force then zq.sounds.trigger(view.object, UIFmodEmitter.TriggerType.disable) end
        tell(view, "onDestroy", force)
        local panel = zq.panels[view.object.name]
        if panel and panel.view == view then panel.view = nil end
        local ui = ZQ.AppFacade.uiManager
        if not ui then return end
        ui:DestroyUIView(view)
        if not force then ui:ShowLastUIPanel() end   -- one that several panels covered
    end,
    onEscape = function(view)
        -- Who covers it is still on the way, or stands beside it soon.
        if view.transform.localScale.x == 0 or zq.ui.awaits and zq.ui.awaits() then return end
        local panel = zq.panels[view.object.name]
        if panel and panel.onEscape then return panel:onEscape() end
        ZQ.AppFacade.uiManager:CloseUIPanel(view, false)
    end,
}

-- Panels of the interface. Each has a table under the name of its object, and gets what it cares about:
--
--     zq.panels.bag = {
--         onCreate = function(self, view) self.view = view end,
--         onShow = function(self) end,
--         onHide = function(self, destroy) end,
--         onDestroy = function(self, force) end,
--         onEscape = function(self) return true end,     -- the back key; true: handled
--     }

zq.panels = {}

local function tell(view, method, ...)
    local panel = zq.panels[view.object.name]
    if panel and panel[method] then return panel[method](panel, ...) end
end

zq.UIAdapter = {
    onCreate = function(view) tell(view, "onCreate", view) end,
    onShow = function(view) tell(view, "onShow") end,
    onHide = function(view, destroy)
        tell(view, "onHide", destroy)
        view.transform.localScale = { x = 0, y = 0, z = 0 }   -- out of sight; it stays loaded
    end,
    onDestroy = function(view, force)
        tell(view, "onDestroy", force)
        local ui = ZQ.AppFacade.uiManager
        if ui then ui:DestroyUIView(view) end
    end,
    onEscape = function(view) return tell(view, "onEscape") or false end,
}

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

local calls = { "onCreate", "onShape", "onShow", "onHide", "onDestroy", "onEscape" }
local checked = {}   -- by the names of panels

--- "features/30_bag.lua:12": where a function is written.
local function place(f)
    local about = debug.getinfo(f, "S")
    return ("%s:%d"):format(about.short_src, about.linedefined)
end

--- The name of a panel's table, or of one of its functions, may be mistyped: the panel would be dead without a word.
local function check(view)
    local name = view.object.name
    local panel = zq.panels[name]
    if checked[name] then return end
    checked[name] = true
    if not panel then
        if #view.object:GetComponentsBelow(ZQ.Core.UIView) > 1 then return end   -- a class of the client's own drives it
        local near = ""
        for other, its in pairs(zq.panels) do
            if zq.oneLetterOff(name, other) then
                local _, f = next(its)
                near = (" (did you mean zq.panels.%s%s?)"):format(other, type(f) == "function" and ", " .. place(f) or "")
            end
        end
        return engine.warn(("the panel %s has no script: there is no zq.panels.%s%s"):format(name, name, near))
    end
    for key, f in pairs(panel) do
        for _, call in ipairs(calls) do
            local a, b = tostring(key):lower(), call:lower()
            if not panel[call] and type(f) == "function" and (a == b or zq.oneLetterOff(a, b)) then
                engine.warn(("%s: nobody calls zq.panels.%s.%s (did you mean %s?)"):format(place(f), name, key, call))
            end
        end
    end
end

local function tell(view, method, ...)
    local panel = zq.panels[view.object.name]
    if panel and panel[method] then return panel[method](panel, ...) end
end

zq.UIAdapter = {
    onCreate = function(view)
        check(view)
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

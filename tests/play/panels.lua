-- Panels of every open type come and go; afterwards every layer is as it was. The back key reaches the right one.
wait("zq.loginAsked and zq.panels.login.view", 60)
frames(5)

local function state()   -- what lies in the layers, and the manager's lists
    return game([[
        local ui, text = ZQ.AppFacade.uiManager, {}
        for _, layer in ipairs(UIConst.UI_LAYERS) do
            local names = {}
            for _, panel in ipairs(ui:GetLayerParent(layer[1]).object.children) do
                names[#names + 1] = panel.name .. (panel.transform.localScale.x == 0 and "(hidden)" or "")
            end
            text[#text + 1] = layer[1] .. ": " .. table.concat(names, " ")
        end
        return table.concat(text, "; ") .. "; " .. #ui.normalPanelList .. " normal, " .. #ui.fixedPanelList .. " fixed"
    ]])
end
local before = state()
check(before == "Scenery: scenery; Hud: ; Main: login; Common: ; Loading: ; 1 normal, 1 fixed", before)

-- Twenty, one after another, by every open and load type, closed by script, button or back key.
local names = { "bag", "chat", "settings", "server_list" }
for i = 1, 20 do
    local name, how, load = names[i % 4 + 1], ({ 1, 3, 4 })[i % 3 + 1], i % 2 + 1
    game("ZQ.AppFacade.uiManager:OpenUIPanel(...)", name, how, load, "Main")
    wait("zq.panels." .. name .. ".view", 10)
    seconds(0.3)
    check(state():find(name, 1, true), name .. " isn't there")
    check(state():find("login(hidden)", 1, true) ~= nil == (how == 3), "the login is hidden by type 3 only, not by " .. how)
    if i % 4 == 0 then key("escape")
    elseif i % 4 == 1 then game("ui.close(zq.panels[...].view)", name)
    else tap("UICanvas/Main/" .. name .. "/Window/Close") end
    frames(3)
    check(state() == before, ("%d. %s, type %d: %s"):format(i, name, how, state()))
end

-- Two at once cover one another, and the login comes back in the end; so it does when a panel can't be opened.
game("ui.open('server_list') ui.open('settings')")
wait("zq.panels.server_list.view and zq.panels.settings.view", 10)
seconds(0.3)
check(state():find("login(hidden) server_list(hidden) settings;", 1, true), state())
key("escape")
frames(3)
check(state():find("login(hidden) server_list;", 1, true), state())
key("escape")
frames(3)
check(state() == before, state())
game("ui.open('nowhere')")
seconds(0.5)
check(state() == before, state())

-- From the gate to the settings, from there to the news, and back.
tap "Settings"
wait("zq.panels.settings.view", 10)
seconds(0.3)
tap "News"
wait("zq.panels.updates.view", 10)
seconds(0.3)
for _ = 1, 2 do key("escape") frames(3) end
check(state() == before, state())

-- All open at once, then everything goes; the login can be opened again.
for _, name in ipairs(names) do game("ui.open(..., ui.STAY)", name) end
wait("#ZQ.AppFacade.uiManager.normalPanelList == 5", 10)
game("ZQ.AppFacade.uiManager:CloseAllUIPanel()")
frames(3)
check(state():find("0 normal, 0 fixed", 1, true), state())
game("zq.send('CHANGE_SCENE', 'login')")
wait("zq.panels.login.view", 10)
frames(5)
check(state() == before, state())

-- A panel destroyed in its own event gives back what it covered.
game("ui.open('settings')")
wait("zq.panels.settings.view", 10)
seconds(0.3)
game("ui.onClick(zq.panels.settings.view, 'Window/Close', function() engine.SceneObject.DestroyNow(zq.panels.settings.view.object) end)")
tap("UICanvas/Main/settings/Window/Close")
frames(3)
check(state() == before, state())

-- A question takes the back key; a destroyed panel in its own click harms nobody.
key("escape")
wait("#ZQ.AppFacade.uiManager.fixedPanelList == 2", 10)
seconds(0.3)
key("escape")
check(state() == before, state())
game("ui.onClick(zq.panels.login.view, 'Settings', function() engine.SceneObject.DestroyNow(zq.panels.login.view.object) end)")
tap("Settings")
frames(3)
check(state():find("Main: ;", 1, true), state())
for _, level in ipairs { "exception", "error" } do
    for _, line in ipairs(log(level)) do
        check(line.text:find("GameLog.enabled", 1, true) or line.text:find("nowhere.prefab", 1, true), line.text)
    end
end

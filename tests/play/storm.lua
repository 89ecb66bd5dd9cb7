-- A player without sense or patience, and a phone, a server and scripts that are no better: at random, from a seed. After
-- each storm the client is as usable as before, and holds no more. STORM_SEED and STORM_ROUNDS play other and longer ones.
math.randomseed(tonumber(os.getenv("STORM_SEED") or 3))
local chance = math.random
local function pick(list) return list[chance(#list)] end

local width, height
local function shape(w, h) width, height = w, h resize(w, h) end
shape(534, 300)   -- small pictures are soon drawn
wait("zq.loginAsked and zq.panels.login.view", 60)
game [[
    local ask = ui.ask   -- nobody leaves
    function ui.ask(title, text, yes, f) ask(title, text, yes, (yes == "Close" or yes == "Log out") and function() end or f) end

    --- Something below an object of this name: the share says how far down the list.
    function below(root, share)
        root = engine.SceneObject.FindActive(root)
        local all = root and root:GetComponentsBelow(engine.Transform) or {}
        return #all > 1 and all[2 + math.floor(share * (#all - 1))].object
    end]]

local function signal(name) check(os.execute("kill -" .. name .. " " .. os.getenv("GAME_SERVER_PID")) == 0) end
local scraps = { "", " ", "a", "安娜", "😀", "\n", "\0", "\27[31m", "<#smile>", "<#", "<b>", "</color>", "<size=9999999>", "%s%n", "مرحبا", "नमस्ते",
    "e\204\129\204\130", "\255\254", "\237\160\128", "\226\128\174abc", "👨‍👩‍👧", "'\"\\", "{}", "[1,", "-1", "1e999", "nan", "a|b" }
local function text()
    local all = ""
    for _ = 1, chance(6) do all = all .. pick(scraps) end
    return chance(20) == 1 and all:rep(chance(5000)) or all
end
local function spot()
    local shown = texts()
    if chance(3) > 1 and #shown > 0 then
        local good, x, y = pcall(place, pick(shown))
        if good then return x, y end
    end
    return chance(-20, width + 20), chance(-20, height + 20)
end
local layers = { "UICanvas/Main", "UICanvas/Main", "UICanvas/Common", "UICanvas/Hud", "UICanvas/Scenery", "town" }
local panels = { "bag", "chat", "settings", "server_list", "menu", "login", "scenery", "nowhere" }
local numbers = { 0, -1, 3, 1e9, 1e30, -1e30, 0 / 0, 1 / 0 }

-- What can happen, and how often.
local things = {
    { 12, function() press(spot()) frames(chance(0, 2)) release() end },
    { 5, function()   -- several fingers; some stay
        local finger, x, y = chance(0, 11), spot()
        press(x, y, finger)
        for _ = 1, chance(0, 6) do
            x, y = x + chance(-60, 60), y + chance(-60, 60)
            move(x, y, finger)
            frames(chance(0, 1))
        end
        if chance(3) > 1 then release(finger) end
    end },
    { 5, function() key(pick { "escape", "escape", "escape", "return", "backspace", "left", "home", "tab", "nothing" }) end },
    { 5, function() write(text()) end },
    { 2, function() shape(pick { 1, 17, 240, 534, 900 }, pick { 1, 20, 240, 300, 700 }) end },
    { 3, function() phone.call(pick { "loginSuccess", "iosLoginSuccess", "loginFail", "OnSDKLogout", "OnSDKBack", "ScreenChange", "InitIosSDKChannelID",
        "OnLocationChanged", "AddObserverNetWorkChangeCallBack", "AndroidNotifyStartWait", "AndroidNotifyEndWait", "OnPrivacy", "" }, pick { text(), nil }) end },
    { 2, function() phone.pause(chance(2) == 1) end },
    { 2, function() step(pick { 0, 0.001, 0.3, 1 }) frames(1) step(1 / 30) end },
    { 8, function() game("ZQ.AppFacade.uiManager:OpenUIPanel(...)", pick(panels), chance(4), chance(2), pick { "Main", "Main", "Common", "Hud" }) end },
    { 2, function() pcall(game, "ui.close(zq.panels[...].view)", pick(panels)) end },
    { 3, function() game("zq.send('CHANGE_SCENE', ...)", pick { "login", "login", "login", "town", "nowhere" }) end },
    { 1, function() game("ZQ.AppFacade.resManager:UnloadLevel('town')") end },
    { 2, function() game("zq.server.connect(...)", text(), { udp = chance(2) == 1 }) end },
    { 1, function() game("zq.server.close()") end },
    { 2, function() signal(pick { "STOP", "CONT" }) end },
    { 2, function() game("collectgarbage()") end },
    { 1, function() game("local f f = function() engine.onFrame:Remove(f) error('storm') end engine.onFrame:Add(f)") end },
    { 4, function() pcall(game, "engine.SceneObject[select(3, ...)](below(...))", pick(layers), chance(), pick { "Destroy", "DestroyNow" }) end },
    { 4, function() pcall(game, "local root, share, what, x, y = ... below(root, share).rectangle[what] = { x = x, y = y, z = x }", pick(layers), chance(),
        pick { "sizeDelta", "anchoredPosition", "anchorMin", "pivot", "localScale", "eulerAngles" }, pick(numbers), pick(numbers)) end },
    { 4, function() pcall(game, "local root, share, text = ... below(root, share):GetComponentBelow(engine.Text).text = text", pick(layers), chance(), text()) end },
}
local bag = {}
for _, thing in ipairs(things) do
    for _ = 1, thing[1] do bag[#bag + 1] = thing[2] end
end

--- The storm is over; the player stands before the login, which works.
local function calm()
    for finger = 0, 11 do release(finger) end
    phone.pause(false)
    signal("CONT")
    shape(534, 300)
    game("zq.server.close()")
    step(0.2)
    wait("not zq.maps.load", 120)
    seconds(6)   -- panels that were on their way are there, or given up
    game("ZQ.AppFacade.uiManager:CloseAllUIPanel() ZQ.AppFacade.resManager:UnloadLevel('town')")
    frames(3)
    game("zq.send('CHANGE_SCENE', 'login')")
    wait("zq.panels.login.view and zq.panels.scenery.view", 20)
    seconds(1)
    step(1 / 30)
    tap("Settings")
    wait("zq.panels.settings.view", 10)
    seconds(0.3)
    key("escape")
    frames(3)
    check(not game("return zq.panels.settings.view"), "the settings stay")
    tap("UICanvas/Main/login/Form/Player")
end

for round = 1, tonumber(os.getenv("STORM_ROUNDS") or 2) do
    if round % 2 == 0 then
        game("zq.panels.login.name.text = 'Anna'")
        tap("Enter the town")
        wait("zq.maps.progress == 1 and zq.panels.menu.view and not zq.panels.scenery.view", 120)
    end
    for _ = 1, 30 do
        pick(bag)()
        frames(chance(0, 2))
    end
    calm()
    step(0.2) seconds(4) step(1 / 30)
    local held = loads(true)
    print(("storm %d: %d bundles, %d assets, %d objects, %d kB"):format(round, held.bundleCount, held.assetCount, held.objects,
        game("collectgarbage() collectgarbage() return collectgarbage('count')")))
    -- The panels' pictures and the templates of figures are kept; no map and nobody on it is.
    check(held.objects < 4000 and held.bundleCount < 60 and held.assetCount < 70, "something is held after the storm")
end
for _, line in ipairs(log("error")) do check(not line.text:find("^graphics"), line.text) end   -- no script can cause that

-- The way into the game: the client asks for the scene "login" once everything is loaded.

local prefs = ZQ.Utility.PrefsUtil
local servers = require "cfg.cfg_servers"
local open, closed = { r = 0.45, g = 0.85, b = 0.45, a = 1 }, { r = 0.6, g = 0.55, b = 0.55, a = 1 }

zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then return end
    zq.panels.scenery.map = nil
    ui.open("scenery", ui.BESIDE, "Scenery")
    ui.open("login", ui.INSTEAD)
    engine.start(function()
        while not (zq.panels.login.view and zq.panels.scenery.view or zq.maps.load) do engine.wait() end
        engine.wait()   -- they are drawn: the launcher's screen goes, and they can be touched
        local entry = ZQ.AppFacade.gameManager.initSceneEntry
        if entry then entry:HideLoading() end
        zq.loginAsked = true
    end)
end)

local ownPicture = { valley = true, cove = true, cavern = true, plain = true }   -- content/generate/ways.lua takes them
zq.panels.scenery = {   -- `map`: where the player is on the way to
    onShape = function(self, tall, width, height)
        local wide = width / height > 1.8
        local own = ownPicture[self.map] and self.map
        ui.show(self.view, "Picture", "pictures", own or wide and "login_wide" or "login")
        ui.cover(ui.part(self.view, "Picture").rectangle, own and 1000 or wide and 2668 or 1334, own and 562 or 750)
    end,
    onEscape = ui.passBackKey,
}
zq.server.on("MAP", function(map)
    local scenery = zq.panels.scenery
    scenery.map = map.name
    if scenery.view and not engine.gone(scenery.view) then ui.shape(scenery) end
end)
local leaving = false   -- on the way back to the gate
local cutAt = nil       -- since when the line is cut
--- What is seen between the gate and the town, or between two maps, says how far it is.
local function tellTheWay(view)
    local onTheWay = (zq.server.state == "playing" or cutAt) and not zq.panels.login.view
    ZQ.AppFacade.uiManager:SetFixedPanelDepth("scenery", onTheWay and 4500 or 100)   -- before stick and buttons, or behind the login
    local begun = zq.maps.load or not zq.travels()   -- else the progress is that of the last map
    ui.part(view, "Way", engine.Text).text = onTheWay and ("On the way ...  %d %%"):format(begun and (zq.maps.progress or 0) * 100 or 0) or ""
end
function zq.panels.scenery:onCreate(view) tellTheWay(view) end   -- from its first frame on

--- The own player stands on the map in full; or loading has stuck, and the map is shown without.
local cameIn = nil
local function arrived()
    local me = zq.me and zq.me.eModel
    if not me or leaving or zq.maps.load or zq.travels() then cameIn = nil return false end
    cameIn = cameIn or engine.Time.realTime
    return engine.Time.realTime > cameIn + 20 or engine.gone(me) or not me.modelView or me.modelView:IsAllTaskFinished()
end
engine.onFrame:Add(function()
    local view = zq.panels.scenery.view
    if not view or engine.gone(view) then return end
    if arrived() then ui.close(view) else tellTheWay(view) end
end)

local login = {}
zq.panels.login = login

function login:onCreate(view)
    self.name = ui.part(view, "Form/Player", UIInputField)
    self.name.text = prefs.GetString("playerName", "")
    self.name.onSubmit:Add(function() self:enter() end)
    ui.onClick(view, "Form/Enter", function() self:enter() end)
    ui.onClick(view, "Form/Server", function() ui.open("server_list") end)
    ui.onClick(view, "Settings", function() ui.open("settings", ui.STAY) end)   -- the news, opened there, would close it
    ui.part(view, "Version", engine.Text).text = "Version " .. ZQ.Utility.PUtil.myApkVersion
    self:choose(servers[prefs.GetInt("server", 1)] or servers[1])
end

function login:onShape(tall, width, height)
    local form = ui.part(self.view, "Form")
    form:GetComponent(engine.GridLayoutGroup).constraintCount = tall and 3 or 1
    form:GetComponent(engine.GridLayoutGroup).cellSize = { x = tall and 440 or 330, y = 76 }
    ui.place(ui.part(self.view, "Logo").rectangle, 0, tall and -130 or -8, 600, 250)
    ui.part(self.view, "Shade").rectangle.sizeDelta = { x = 0, y = tall and 560 or 300 }
end

function login:choose(server)
    self.server = server
    for i, known in ipairs(servers) do
        if known == server then prefs.SetInt("server", i) end
    end
    if not self.view then return end   -- let in meanwhile
    ui.part(self.view, "Form/Server/Name", engine.Text).text = server.name
    ui.part(self.view, "Form/Server/State", engine.Image).color = server.closed and closed or open
end

--- What is wrong with the name, which can be mended at once.
function login:askAgain(text)
    ui.tell(text, nil, function() if self.view then self.name:ActivateInputField() end end)
end

function login:enter()
    local name = self.name.text:match("^%s*(.-)%s*$")
    if not zq.isSeen(name) then
        self.name.text = ""
        return self:askAgain("What shall the others call you?")
    end
    prefs.SetString("playerName", name)
    self:wait(true)
    zq.server.connect(name, self.server.options)
end

--- While the server thinks about it, nothing else can be pressed.
function login:wait(waiting)
    ui.part(self.view, "Form/Enter", UIButton):SetState(not waiting)
    ui.part(self.view, "Form/Enter/Label", engine.Text).text = waiting and "Just a moment" or "Enter the town"
end

function zq.quit() ui.ask("Leave", "Close the game?", "Close", function() ZQ.Utility.PUtil.QuitGame() end) end
login.onEscape = zq.quit

-- A cut line doesn't end the game: for half a minute the same player looks for the way back, and his world stays as it is.
local function comeBack()
    if cutAt then return end
    cutAt = engine.Time.realTime
    local mine, tried = cutAt, 0
    engine.start(function()
        engine.wait(0.3)
        while cutAt == mine do
            local now, state = engine.Time.realTime, zq.server.state
            if now > mine + 30 then
                zq.logOut()
                return ui.tell("The connection is lost.")
            end
            if now > mine + 1.5 and not zq.panels.cut.view then ui.open("cut", ui.BESIDE, "Common") end   -- most are back by then
            if now > tried + (state == "none" and 1 or state == "connecting" and 4 or 30) then
                tried = now
                zq.server.again()
            end
            engine.wait()
        end
    end)
end
local function found()
    cutAt = nil
    if zq.panels.cut.view then ui.close(zq.panels.cut.view) end
end
zq.panels.cut = {
    onCreate = function()
        if not cutAt and not zq.server.quiet then engine.start(function() engine.wait() found() end) end
    end,
    onShow = function() if zq.me and zq.me.eModel then zq.me.eModel:StopMove() end end,   -- the server hears no step
    onEscape = ui.passBackKey,
}

zq.server.on("quiet", function(quiet)
    if quiet then ui.open("cut", ui.BESIDE, "Common") elseif not cutAt then found() end
end)

zq.server.on("connected", function()
    ZQ.AppFacade.gameManager:RegisterPlayerInfo(zq.server.name)   -- reports of errors say whose they are
    found()
    if not login.view then return end   -- the same player is back after a lost connection
    if zq.panels.server_list.view then ui.close(zq.panels.server_list.view) end
    ui.close(login.view)
end)
zq.listen("ENTERED", function()
    if login.view then ui.close(login.view) end
    local scenery = zq.panels.scenery.view
    if scenery and zq.server.state ~= "playing" and not cutAt then ui.close(scenery) end   -- nobody comes
end)
local function closeWorld()
    for _, name in ipairs { "menu", "controls", "fight", "lesson", "wish" } do
        if zq.panels[name].view then ui.close(zq.panels[name].view) end
    end
end
local left = false   -- who leaves as soon as he comes is at the gate before these panels are there
engine.onFrame:Add(function() if left and login.view and zq.server.state == "none" then closeWorld() end end)
local function backToTheGate()
    if leaving then return end
    leaving, left = true, true
    closeWorld()
    if zq.panels.settings.view then ui.close(zq.panels.settings.view) end
    if not zq.panels.scenery.view then ui.open("scenery", ui.BESIDE, "Scenery") end
    engine.start(function()
        while not zq.panels.scenery.view do engine.wait() end   -- it hides how the world goes
        engine.wait()
        leaving = false
        zq.send("CHANGE_SCENE", "login")
    end)
end

function zq.logOut()
    zq.server.send("LEAVE")
    zq.server.close()
    found()
    backToTheGate()
end
function zq.leave() ui.ask("Log out", "Say goodbye for now?", "Log out", zq.logOut) end
zq.server.on("lost", function(code)
    if not login.view and (cutAt or zq.server.id) then return comeBack() end
    if not login.view then
        backToTheGate()
        return ui.tell("The connection is lost.")
    end
    login:wait(false)
    ui.tell(code and "The server has ended the connection." or "The server doesn't answer. Is it running?")
end)
zq.server.on("REFUSED", function(refused)
    if refused.yours and zq.server.state == "playing" then   -- he goes on in another window
        zq.logOut()
        return ui.tell("You are playing in another window now.")
    end
    if cutAt and zq.server.state == "login" then   -- somebody has taken the name meanwhile
        zq.logOut()
        return ui.tell("The server says: " .. refused.reason .. ".")
    end
    if not login.view then return end
    zq.server.close()
    login:wait(false)
    if refused.yours then   -- in another window, or one that was closed just now
        return ui.ask("Welcome back", "You are playing already. Go on here?", "Go on", function()
            login:wait(true)
            zq.server.again()
        end)
    end
    login:askAgain("The server says: " .. refused.reason .. ".")
end)

-- --- the towns to choose from --------------------------------------------------------------------------------------

zq.panels.server_list = {
    onCreate = function(self, view)
        ui.onClick(view, "Window/Close", function() ui.close(view) end)
        for _, server in ipairs(servers) do
            local row = ui.add(view, "server_list/row", "Window/List/View/Rows")
            ui.part(row, "Name", engine.Text).text = server.name
            ui.part(row, "About", engine.Text).text = server.about
            ui.part(row, "State", engine.Image).color = server.closed and closed or open
            local button = row:GetComponent(UIButton)
            button:SetState(not server.closed)
            button.actionClick = function()
                ui.close(view)
                login:choose(server)
            end
        end
    end,
}

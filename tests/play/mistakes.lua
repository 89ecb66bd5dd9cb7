-- Scripts that fail wherever the client calls them: each time one line in the log says where, and the game goes on.
wait("zq.loginAsked and zq.panels.login.view", 60)
frames(5)

local seen = #log()
--- What was logged as an error since the last look.
local function errors()
    local found, all = {}, log()
    for i = seen + 1, #all do
        if all[i].level == "error" or all[i].level == "exception" then found[#found + 1] = all[i].text end
    end
    seen = #all
    return found
end
local function one(what, part)
    local found = errors()
    check(#found == 1 and found[1]:find(part, 1, true), what .. ": " .. #found .. " errors, " .. tostring(found[1]))
end

game([[
    calls = 0
    engine.onFrame:Add(function() calls = calls + 1 end)
    bad = function() local door door.open = true end
    engine.onFrame:Add(bad)
    engine.onFrame:Add(function() calls = calls + 1 end)
]])
frames(1)
one("a frame's function", "attempt to index local 'door'")
game("engine.onFrame:Remove(bad)")
check(game("return calls") == 2, "the functions beside it ran")

-- A feature that silences others.
game([[
    zq.extend(zq.Player, "setSwim", function(before, ...) return before(...) end)
    local was = zq.Monster.remove
    function zq.Monster:remove() end
    zq.review("a newcomer")
    zq.Monster.remove = was
    zq.review("a newcomer")]])
one("a feature", "a newcomer replaces zq.Monster.remove of features/62_monsters")

-- A panel whose script fails while it opens; its button fails, too.
game([[
    kept, zq.panels.settings.onCreate = zq.panels.settings.onCreate, function(self, view)
        ui.onClick(view, "Window/Close", function() view:OnClosee() end)
        error("no settings today")
    end
    ui.open("settings")]])
wait("zq.panels.settings.view", 10)
seconds(0.3)
one("a panel", "no settings today")
tap("UICanvas/Main/settings/Window/Close")
frames(2)
one("a button", 'has no member "OnClosee" (did you mean "OnClose"?)')
game("ui.close(zq.panels.settings.view) zq.panels.settings.onCreate = kept")
frames(3)

-- A panel that doesn't get along with a new shape of the screen, and one that was destroyed: the others hear of it.
game([[
    shaped = 0
    for i = 1, 9 do
        zq.panels["bad" .. i] = { view = zq.panels.login.view, onShape = function() if i == 5 then error("no such shape") end shaped = shaped + 1 end }
    end
    lost = { view = engine.SceneObject.New("Lost").transform, onShape = function(self) return self.view.position end }
    zq.panels.lost = lost
    engine.SceneObject.DestroyNow(lost.view.object)]])
resize(800, 700)
frames(1)
one("a shape", "no such shape")
check(game("return shaped") == 8 and not game("return lost.view"), "the other panels keep their old shape")
game("for i = 1, 9 do zq.panels['bad' .. i] = nil end zq.panels.lost = nil")
resize(1334, 750)
frames(3)

-- What would only look dead, or otherwise than it was meant, is told at once: in one line, with the place and the cure.
game([[
    local panels = zq.panels
    panels.updats, panels.updates = panels.updates, nil
    panels.wardrobe = { onCreat = function() end }]])
for text, parts in pairs {
    ["\nui.open('setings')"] = { "setings.prefab", 'did you mean "gui/prefabs/settings.prefab"?', "game:2" },
    ["ui.open('updates', ui.STAY)"] = { "no zq.panels.updates (did you mean zq.panels.updats" },
    ["ui.open('wardrobe', ui.STAY)"] = { "game:3: nobody calls zq.panels.wardrobe.onCreat (did you mean onCreate?)" },
    ["\nui.onClick(zq.panels.login.view, 'Settings', missing)"] = { "game:2: the button Settings gets nil" },
    ["\nzq.send('SET_LOADING_PROGRESS')"] = { "game:2: ", "SET_LOADING_PROGTESS" },
    ["\nengine.Input.GetKeyDown('spce')"] = { 'game:2: there is no key "spce" (did you mean "space"?)' },
    ["\nengine.SceneObject.New('Lamp').transform.position = { x = 1, y = 2 }"] = { 'game:2: ', 'has no "z"' },
    ["\nui.part(zq.panels.login.view, 'Settings', engine.Image).color = { r = 255, g = 90, b = 0 }"] = { "game:2: a colour goes from 0 to 1" },
    ["engine.SceneObject.New('Fox'):AddComponent(engine.Animator):SetTrigger('jump')"] = { "Fox", "no controller", '"jump"' },
} do
    local before, found = #log(), {}
    for _ = 1, 2 do game(text) end
    seconds(0.5)
    for i, line in ipairs(log()) do
        if i > before and line.level ~= "info" and line.text ~= found[1] then found[#found + 1] = line.text end
    end
    check(#found == 1, ("%s: %d lines, %s"):format(text, #found, table.concat(found, "; ")))
    for _, part in ipairs(parts) do check(found[1]:find(part, 1, true), text .. ": " .. found[1]) end
end
game "ZQ.AppFacade.resManager:LoadAsset('models/creatures/wolf.glb:rn')"
frames(2)
local last = log()
check(last[#last].text:find('did you mean "models/creatures/wolf.glb:run"?', 1, true), last[#last].text)
for text, part in pairs {
    ["ui.add(zq.panels.login.view, 'server_list/rwo', 'Form')"] = 'game:2: there is no template "server_list/rwo"',
    ["ui.part(zq.panels.login.view, 'Setings')"] = 'game:2: login has no part "Setings"; login has ',
    ["ui.part('Settings', zq.panels.login.view)"] = "game:2: first comes the view",
    ["ZQ.AppFacade.audioManager:PlayOneShot('event:/UI/ui_panel_opne')"] = 'did you mean "event:/UI/ui_panel_open"?',
} do
    local done, fault = pcall(game, "\n" .. text)
    check(not done and fault:find(part, 1, true), text .. ": " .. tostring(fault))
end
game([[
    local client = ZQ.AppFacade.uiManager
    for _, name in ipairs { "updates", "wardrobe" } do client:CloseUIPanel(client.name2NormalPanel[name], false) end]])
errors()

-- In a coroutine, and through the client back into the scripts.
game("engine.start(function() engine.wait() engine.wait(nothing) end)")
frames(2)
one("a coroutine", "engine.wait got nil")
game([[zq.listen("MISTAKE", function() error("deep down") end) zq.send("MISTAKE")]])
one("a message", "deep down")
game("ui.open('settings')")
wait("zq.panels.settings.view", 10)
check(#errors() == 0, "and all is well")

-- A second manager comes and goes, and the scripts stay.
game([[
    local more = engine.SceneObject.New("More")
    for _, class in ipairs { ZQ.Mgr.GameManager, ZQ.Mgr.LuaManager } do more:AddComponent(class) end
    engine.SceneObject.DestroyNow(more)]])
frames(2)
check(game("return ZQ.AppFacade.luaManager:GetFunction('print') ~= nil"), "the scripts still run")

-- Files outside of the game's folders are nothing for scripts, whichever function they ask.
game [[files, folder, address = ZQ.Utility.PUtil, ZQ.Const.LuaConst.scriptFolder, "http://127.0.0.1/"]]
for _, path in ipairs { "", "/etc/hostname" } do
    check(game("return files.LoadStringFromFile(...)", path) == nil, "a script reads " .. path)
end
check(game "return files.CheckDirectory('/tmp/odd', true)" == false)
check(#errors() == 0)
game "files.SaveStringToFile('/tmp/odd', 'x')"
one("a file to save", "Save file /tmp/odd Error!")
for _, request in ipairs {
    [[ZQ.Mgr.WebRequest("file:///etc/hostname", 5)]],
    [[ZQ.Mgr.BuildInFileLoader("/etc/hostname")]],
    [[ZQ.Mgr.BuildInFileLoader("/%65tc/hostname")]],
    [[ZQ.Mgr.BuildInFileLoader("")]],
    [[ZQ.Mgr.WebClientReRequest(address, "/tmp/odd")]],
} do
    game("asked = " .. request .. " ended = false asked:AddAction(function() ended = true end)")
    game "ZQ.FrameworkFacade.asyncManager:StartRequest(asked)"
    frames(3)
    check(game "return ended and asked.state" == 4, request .. " doesn't end in an error")
    check(game("return asked.error"):find("data folder only", 1, true), request .. " doesn't say why")
end
check(not io.open("/tmp/odd"), "a script wrote outside of its folder")
-- Nor what the client fetches when no script runs any more: the second of two pictures, and what waits in a queue.
game([[
    local updater, data = ZQ.Mgr.TargetResourcesUpdater.Instance, engine.Application.dataFolder
    updater:SavaHeadLocalInfo({ "own", "stolen" }, { ..., "file:///etc/hostname" })
    local job = ZQ.Mgr.ThreadEvent()
    job.fileUrl, job.filePath, job.downloadMaxCount = "file:///etc/hostname", data .. "/stolen", 0
    job.fileKVP = { "stolen", { md5 = "", size = 0 } }
    ZQ.Utility.PUtil.downloadCheckMD5 = false
    updater:AddEvent(job)
    updater:StartSmallBundlesDownload()]], "http://127.0.0.1:" .. os.getenv "UPDATE_SERVER_PORT" .. "/switch.txt")
wait("ZQ.Mgr.TargetResourcesUpdater.Instance:IsFileDownload('stolen')", 20)
local device = os.getenv "RUN_DATA" .. "/device/"
check(io.open(device .. "Common/HeadPicture/own.png"), "the first picture is missing")
for _, name in ipairs { "Common/HeadPicture/stolen.png", "stolen" } do
    check(not io.open(device .. name), "a script gets the client to read any file: " .. name)
end
errors()
for _, call in ipairs {
    [[ZQ.Mgr.TargetResourcesUpdater.Instance:GetImageByte("/etc/hostname")]],
    [[ZQ.Mgr.ResourcesUpdater.instance:ExtractZipMemory("", "/tmp")]],
    [[ZQ.Mgr.ResourcesUpdater.instance:ApplyDiffFiles(folder, folder, { ["../../odd"] = { md5 = "" } })]],
    [[ZQ.Utility.Utils.GetFileMD5("/etc/hostname")]],
} do
    check(not pcall(game, call), call)
end

-- What a script puts in the place of the client's own, and lets go of, stays until the client has ended.
game [[ZQ.AppFacade.gameManager.tarResUpdater = nil]]
phone.pause(true) frames(2) phone.pause(false) frames(2)
game [[ZQ.AppFacade.gameManager.tarResUpdater = ZQ.Mgr.TargetResourcesUpdater()]]
game "collectgarbage()"
phone.pause(true) frames(2) phone.pause(false) frames(2)
check(game "return ZQ.AppFacade.gameManager.tarResUpdater.downloadStage" == 1, "it is gone")

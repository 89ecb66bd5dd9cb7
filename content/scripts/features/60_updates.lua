-- What changes while people play: updates of the game, and the sub-packages, which arrive in the background.

local state, Stage = ZQ.Utility.PUtil, ZQ.Mgr.DownloadStage
local function downloads() return ZQ.Mgr.TargetResourcesUpdater.Instance end
local function entry() return ZQ.AppFacade.gameManager.initSceneEntry end

local news = {}
zq.panels.updates = news

function news:onCreate(view)
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    ui.onClick(view, "Window/Look", function()
        ui.close(view)
        news.update()
    end)
    local switched = 0
    ui.onClick(view, "Window/Load", function()
        if engine.Time.realTime < switched + 0.6 then return end   -- the second of two quick taps would undo the first
        switched = engine.Time.realTime
        if downloads().downloadStage == Stage.Downloading then
            downloads():StopSmallBundleDownload()
        else
            downloads():StartSmallBundlesDownload()
        end
        self:show()
    end)
    local version = ZQ.Utility.PVersion
    ui.part(view, "Window/Version", engine.Text).text =
        ("Version %s (%d.%d)"):format(state.myApkVersion, version.luaVer, version.resVer)
    self.cards = {}
    self:show()
end

--- Brings the running game up to date; scripts count from the next start on.
function news.update(done)
    ZQ.AppFacade.gameManager:CheckUpdateRes("STAB", function()
        entry():HideLoading()
        zq.panels.fight.say("The game is up to date.")
        if done then done() end
    end)
end

function news:show()
    local loader, total = downloads(), downloads():GetTargetTotalSize()
    local loading, complete = loader.downloadStage == Stage.Downloading, state.targetABDownloadIndex > state.smallPkgCount
    local part = total > 0 and loader:GetTargetDownloadSize() / total or 0
    ui.part(self.view, "Window/Bar", engine.Slider).value = complete and 1 or part
    ui.part(self.view, "Window/State", engine.Text).text =
        complete and "Everything has arrived."
        or loading and ("Parcel %d of %d: %.1f of %.1f MB"):format(state.targetABDownloadIndex, state.smallPkgCount,
                                                                  part * total, total)
        or "Two postcards for this page, and a visitor for the town's square."
    ui.part(self.view, "Window/Load/Label", engine.Text).text = loading and "Pause" or "Fetch"
    ui.part(self.view, "Window/Load", UIButton):SetState(not complete)
    for _, card in ipairs { "lake", "mountains" } do
        if not self.cards[card] and (complete or state.targetABDownloadIndex > 1) then
            self.cards[card] = true
            ui.part(self.view, "Window/Cards/" .. card, engine.Image).color = { r = 1, g = 1, b = 1, a = 1 }
            ui.show(self.view, "Window/Cards/" .. card, "pictures/postcards", card)
        end
    end
end

-- A visitor comes to the town as soon as it has arrived on the device.
local visitor, missing
local function welcome()
    if missing or visitor and not engine.gone(visitor) then return end
    if state.targetABDownloadIndex <= state.smallPkgCount or zq.maps.name ~= "town" or zq.maps.progress ~= 1 then return end
    visitor = Framework.ResourceManager.Instantiate("models/visitors/ember_slime.glb")
    missing = not visitor
    if visitor then visitor.transform.position = { x = -3, y = 0, z = -8 } end
end

local due = 0
engine.onFrame:Add(function()
    if engine.Time.realTime < due then return end
    due = engine.Time.realTime + 0.1   -- a tap shows at once
    welcome()
    if news.view then news:show() end
end)

-- The way there: a line in the settings.
zq.extend(zq.panels.settings, "onCreate", function(before, self, view)
    before(self, view)
    local button = ui.add(view, "settings/news", "Window")
    button:GetComponent(UIButton).actionClick = function() ui.open("updates") end
end)

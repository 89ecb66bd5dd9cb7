-- What the player likes. Kept on the device, and read again at the next start.

local prefs = ZQ.Utility.PrefsUtil

local volumes = { Music = 1, Effects = 1, Voices = 1 }   -- as they were mixed
function zq.volume(name) return prefs.GetFloat(name, volumes[name]) end
local switches = {
    TapToMove = { setting = "playerMoveByClick", start = true },
    CameraTurns = { setting = "cameraAutoRotate", start = false },
    FrameRate = { start = false, change = function(on) zq.send("showFPS", on and 1 or 0) end },
}

for name, switch in pairs(switches) do
    function switch.set(on)
        if switch.setting then zq.settings[switch.setting] = on end
        if switch.change then switch.change(on) end
    end
    if prefs.GetBool(name, switch.start) ~= switch.start then switch.set(not switch.start) end
end

zq.panels.settings = {
    onCreate = function(self, view)
        ui.onClick(view, "Window/Close", function() ui.close(view) end)
        local shown = false   -- the first tab is turned on with the panel
        for _, tab in ipairs(ui.part(view, "Window/Tabs").children) do
            tab:GetComponent(UITab).actionClick = function()
                if shown then zq.sounds.play("event:/UI/ui_page") end
                shown = true
            end
        end
        ui.onClick(view, "Window/Leave/LogOut", zq.leave)
        ui.onClick(view, "Window/Leave/Quit", zq.quit)
        for name in pairs(volumes) do
            local row = "Window/Sound/" .. name
            local slider, number = ui.part(view, row .. "/Slider", engine.Slider), ui.part(view, row .. "/Value", engine.Text)
            local function show(value) number.text = ("%d"):format(value * 100 + 0.5) end
            slider.value = zq.volume(name)
            show(slider.value)
            slider.onValueChanged:Add(function(value)
                show(value)
                prefs.SetFloat(name, value)
                zq.send("VOLUME_CHANGED", { name = name, value = value })
            end)
        end
        local picture = ui.part(view, "Window/Game/Picture/Slider", engine.Slider)
        local finest, number = #zq.quality.levels, ui.part(view, "Window/Game/Picture/Value", engine.Text)
        picture.minValue, picture.maxValue, picture.wholeNumbers = 1, finest, true
        picture.value = finest + 1 - zq.quality.number(zq.quality.level)
        number.text = ("%d"):format(picture.value)
        picture.onValueChanged:Add(function(value)
            number.text = ("%d"):format(value)
            zq.quality.set(zq.quality.levels[finest + 1 - value])
        end)
        for name, switch in pairs(switches) do
            local toggle = ui.part(view, "Window/Game/" .. name .. "/Switch", UIToggle)
            toggle.isOn = prefs.GetBool(name, switch.start)
            toggle.actionChange = function(on)
                zq.sounds.play("event:/UI/ui_button_confirm")
                prefs.SetBool(name, on)
                switch.set(on)
            end
        end
    end,
    onShow = function(self)
        ui.part(self.view, "Window/Leave/LogOut"):SetActive(zq.server.state == "playing")
    end,
}

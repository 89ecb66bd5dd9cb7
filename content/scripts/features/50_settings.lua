-- What the player likes. Kept on the device, and read again at the next start.

local prefs = ZQ.Utility.PrefsUtil

local volumes = { Music = 0.7, Effects = 0.8 }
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
        for name, start in pairs(volumes) do
            local slider = ui.part(view, "Window/Sound/" .. name .. "/Slider", engine.Slider)
            slider.value = prefs.GetFloat(name, start)
            slider.onValueChanged:Add(function(value)
                prefs.SetFloat(name, value)
                zq.send("VOLUME_CHANGED", { name = name, value = value })
            end)
        end
        for name, switch in pairs(switches) do
            local toggle = ui.part(view, "Window/Game/" .. name .. "/Switch", UIToggle)
            toggle.isOn = prefs.GetBool(name, switch.start)
            toggle.actionChange = function(on)
                prefs.SetBool(name, on)
                switch.set(on)
            end
        end
    end,
}

-- The stick and the view under the player's thumbs: what they do goes to the client's input hub, which moves the player.
-- With a mouse: drag to look, the wheel to zoom; W, A, S, D to walk.

local input = ZQ.FrameworkFacade.inputManager

zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then ui.open("controls", ui.BESIDE, "Hud") end
end)

zq.panels.controls = {
    onEscape = ui.passBackKey,
    --- The view is under the whole screen; the stick keeps away from the notch.
    onShape = function(self, tall)
        local stick = ui.part(self.view, "JoyStick")
        ui.keepFree(stick, tall)
        stick:GetComponent(Glimora.Panel.JoyStick):ResetHotArea()
    end,
    onCreate = function(self, view)
        view.transform:SetSiblingIndex(0)   -- behind all that can be pressed
        local stick = ui.part(view, "JoyStick", Glimora.Panel.JoyStick)
        stick.actionNavigateChange = function(x, y) input:InGameNaviMove({ x = x, y = y }) end
        self.stick = stick

        local look = ui.part(view, "TouchPan", Glimora.Panel.TouchPan)
        look.actionDragBegin = function() input:InGameCameraDragStart() end
        look.actionDrag = function(way) input:InGameCameraDrag(way) end
        look.actionDragEnd = function() input:InGameCameraDragEnd() end
        look.actionZoom = function(amount) input:InGameCameraZoom(amount) end
        look.actionClick = function()
            if zq.settings.playerMoveByClick then input:InGameNaviClick(look.pos) end
        end
    end,
}

-- Who writes in a panel doesn't walk.
engine.onFrame:Add(function()
    local controls = zq.panels.controls
    if controls.view and not engine.gone(controls.view) then controls.stick.ignoreProcessKey = ui.covered() end
end)

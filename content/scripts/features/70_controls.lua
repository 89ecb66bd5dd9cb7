-- The stick and the view under the player's thumbs: what they do goes to the client's input hub, which moves the player.
-- With a mouse: drag to look, the wheel to zoom; W, A, S, D to walk.

local input = ZQ.FrameworkFacade.inputManager

local function tapGround(at)
    if zq.settings.playerMoveByClick then input:InGameNaviClick(at) end
end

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
        local ring, steered = ui.part(view, "JoyStick/Home/Ring").rectangle, nil   -- since when
        stick.actionNavigateChange = function(x, y)
            steered = (x ~= 0 or y ~= 0) and (steered or engine.Time.realTime) or nil
            zq.steer.push(x, y)
        end
        -- Where a thumb may call the stick, but none is seen, a tap means the ground.
        stick.onClickHandler = function(at)
            local short = not steered or engine.Time.realTime < steered + 0.15
            if short and not ZQ.AppFacade.uiManager:CheckScreenPointInRectangle(ring, at.x, at.y) then tapGround(at) end
        end
        self.stick = stick

        local look = ui.part(view, "TouchPan", Glimora.Panel.TouchPan)
        look.actionDragBegin = function() input:InGameCameraDragStart() end
        look.actionDrag = function(way) input:InGameCameraDrag(way) end
        look.actionDragEnd = function() input:InGameCameraDragEnd() end
        look.actionZoom = function(amount) input:InGameCameraZoom(amount) end
        look.actionClick = function() tapGround(look.pos) end
    end,
}

-- Who writes in a panel doesn't walk.
engine.onFrame:Add(function()
    local controls = zq.panels.controls
    if controls.view and not engine.gone(controls.view) then controls.stick.ignoreProcessKey = ui.covered() end
end)

-- What the people of the town say by the way floats above them for some seconds. The chat is for players.
--
--     zq.remark(actor.eModel.positionAgent.transform, "A fine day for a walk.")

local words = require "cfg.cfg_people"
local lasts, reach = 4, 0.45   -- seconds; metres beside somebody where a tap still means them
local above, usual = 2, 88     -- metres from somebody's feet to the bubble's place; how high the bubble is above that
local tail = 116               -- how far its tail is from its middle
local shown = {}               -- by whose place it is
local sides = {}               -- 1 when it is to the right of who speaks, or -1

--- The bubbles stay below the bars at the screen's upper edge, wherever the camera has turned.
engine.onLateFrame:Add(function()
    local camera = engine.Camera.main
    if not camera or not next(shown) then return end
    local _, height = ZQ.Utility.RectTransformEx.GetRectSize(ZQ.AppFacade.uiManager.uiRootCanvas.object.rectangle)
    for place, logo in pairs(shown) do
        if not engine.gone(place) and not engine.gone(logo) then
            local at = place.position
            local low = camera:WorldToScreen { x = at.x, y = at.y + above, z = at.z }.y * height / engine.Screen.height
            local over = math.max(0, low + usual + 46 + zq.panels.fight.bars - height)
            ui.part(logo, "Scaler/Box").rectangle.anchoredPosition = { x = tail * sides[place], y = usual - over }
        end
    end
end)

function zq.remark(place, text)
    local logo = shown[place]
    if logo and not engine.gone(logo) then engine.SceneObject.Destroy(logo.object) end
    local root = ZQ.AppFacade.uiManager.ui3DRoot
    local object = Framework.ResourceManager.Instantiate("gui/plates/remark.prefab", root.transform, false)
    if not object then return end
    logo = object:AddComponent(DropItemTopLogo)
    logo:Init(nil, false)
    logo:SetLuaProperty { trans = place, topLogoOffset = above }
    ui.part(logo, "Scaler/Box/Text", engine.Text).text = text
    zq.plates.hideBehindHouses(logo)
    -- It leans towards the middle of the screen.
    local camera, side = engine.Camera.main, 1
    if camera and camera:WorldToScreen(place.position).x > camera.pixelRect.width / 2 then side = -1 end
    shown[place], sides[place] = logo, side
    for _, part in ipairs { "Scaler/Box", "Scaler/Box/Text" } do   -- the picture is turned round, its text is not
        ui.part(logo, part).transform.localScale = { x = side, y = 1, z = 1 }
    end
    engine.start(function()
        engine.wait(lasts)
        if not engine.gone(logo) then engine.SceneObject.Destroy(object) end
        if shown[place] == logo then shown[place], sides[place] = nil, nil end
    end)
end

-- --- who only stands about answers a tap, too ---

--- Whom the view from the eye to a point on the ground meets first.
local function between(eye, point)
    local people = engine.SceneObject.FindActive("People")
    local x, y, z = point.x - eye.x, point.y - eye.y, point.z - eye.z
    local found, first = nil, 1
    for _, person in ipairs(people and people.children or {}) do
        local at = person.transform.position
        local t = ((at.x - eye.x) * x + (at.z - eye.z) * z) / math.max(x * x + z * z, 0.01)
        local off = math.sqrt((eye.x + t * x - at.x) ^ 2 + (eye.z + t * z - at.z) ^ 2)
        local high = eye.y + t * y - at.y
        if words[person.name] and t > 0 and t < first and off < reach and high < 1.8 then found, first = person, t end
    end
    return found
end

local asked = 0
zq.extend(zq.Me, "checkMoveState", function(before, self, tapped, point)
    local camera = tapped and point and engine.Camera.main
    local person = camera and between(camera.transform.position, point)
    if not person then return before(self, tapped, point) end
    asked = asked + 1
    local lines = words[person.name]
    zq.remark(person.transform, lines[asked % #lines + 1])
    return false
end)

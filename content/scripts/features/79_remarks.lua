-- What the people of the town say by the way floats above them for some seconds. The chat is for players.
--
--     zq.remark(actor.eModel.positionAgent.transform, "A fine day for a walk.")

local words = require "cfg.cfg_people"
local lasts, reach = 4, 0.45   -- seconds; metres beside somebody where a tap still means them
local usual, bars = 88, 0.14   -- how high the bubble is above its place; how much of the screen the bars take
local tail = 116               -- how far its tail is from its middle
local shown = {}               -- by whose place it is

--- The bubble stays below the bars at the screen's upper edge. `side`: 1 when it is to the right of who speaks, or -1.
local function keepInSight(logo, side)
    local camera, at = engine.Camera.main, logo.transform.position
    if not camera then return end
    local hundred = 100 * logo.transform.worldScale.y   -- of the canvas's units, in metres
    local low = camera:WorldToScreen(at).y
    local unit = (camera:WorldToScreen { x = at.x, y = at.y + hundred, z = at.z }.y - low) / 100
    local over = low + (usual + 46) * unit - camera.pixelRect.height * (1 - bars)
    ui.part(logo, "Scaler/Box").rectangle.anchoredPosition = { x = tail * side, y = usual - math.max(0, over) / math.max(unit, 0.01) }
end

function zq.remark(place, text)
    local logo = shown[place]
    if logo and not engine.gone(logo) then engine.SceneObject.Destroy(logo.object) end
    local root = ZQ.AppFacade.uiManager.ui3DRoot
    local object = Framework.ResourceManager.Instantiate("gui/plates/remark.prefab", root.transform, false)
    if not object then return end
    logo = object:AddComponent(DropItemTopLogo)
    logo:Init(nil, false)
    logo:SetLuaProperty { trans = place, topLogoOffset = 2 }
    ui.part(logo, "Scaler/Box/Text", engine.Text).text = text
    shown[place] = logo
    zq.plates.hideBehindHouses(logo)
    -- It leans towards the middle of the screen.
    local camera, side = engine.Camera.main, 1
    if camera and camera:WorldToScreen(place.position).x > camera.pixelRect.width / 2 then side = -1 end
    for _, part in ipairs { "Scaler/Box", "Scaler/Box/Text" } do   -- the picture is turned round, its text is not
        ui.part(logo, part).transform.localScale = { x = side, y = 1, z = 1 }
    end
    engine.start(function()
        local ends = engine.Time.time + lasts
        while engine.Time.time < ends and not engine.gone(logo) do
            keepInSight(logo, side)
            engine.wait()
        end
        if not engine.gone(logo) then engine.SceneObject.Destroy(object) end
        if shown[place] == logo then shown[place] = nil end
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

-- What the people of the town say by the way floats above them for some seconds. The chat is for players.
--
--     zq.remark(actor.eModel.positionAgent.transform, "A fine day for a walk.")

local words = require "cfg.cfg_people"
local lasts, reach = 4, 0.45   -- seconds; metres beside somebody where a tap still means them
local shown = {}               -- by whose place it is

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
    engine.start(function()
        engine.wait(lasts)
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

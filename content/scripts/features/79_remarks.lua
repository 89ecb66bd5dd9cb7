-- What somebody says floats above them for some seconds: the people of the town, and players, whose lines the chat keeps.
--
--     zq.remark(actor.eModel.positionAgent.transform, "A fine day for a walk.", actor)   -- without an actor: who only stands about

local words = require "cfg.cfg_people"
local lasts, reach = 4, 0.45   -- seconds; metres beside somebody where a tap still means them
local usual, row = 88, 24      -- how high the bubble is above its place; what a third row of text adds to it
local wide, high = 300, 92     -- how large it is
local tail = 116               -- how far its tail is from its middle
local shown = {}               -- by whose place it is: its logo, its actor, `more` height than usual, and `side`: 1 when it is to the right of who speaks, or -1

--- Metres from somebody's feet to the bubble's place, clear of their name.
local function above(remark) return (remark.actor and remark.actor.topLogoOffset or 1.8) + 0.2 end

--- The bubbles go with who speaks, the nearest before the others, and stay below the bars at the screen's upper edge, wherever
--- the camera has turned.
engine.onLateFrame:Add(function()
    local camera = engine.Camera.main
    if not camera or not next(shown) then return end
    local _, height = ZQ.Utility.RectTransformEx.GetRectSize(ZQ.AppFacade.uiManager.uiRootCanvas.object.rectangle)
    for place, remark in pairs(shown) do
        local logo = remark.logo
        if engine.gone(place) or engine.gone(logo) then
            if not engine.gone(logo) then engine.SceneObject.Destroy(logo.object) end
            shown[place] = nil
        else
            local at, more = place.position, remark.more
            logo.offset = { x = 0, y = above(remark), z = 0 }
            local seen = camera:WorldToScreen { x = at.x, y = at.y + above(remark), z = at.z }   -- its z: metres before the camera
            logo.object:GetComponent(engine.Canvas).sortingOrder = 99 - math.min(98, math.floor(math.max(seen.z, 0) * 2))
            local low = seen.y * height / engine.Screen.height
            local over = math.max(0, low + usual + 46 + more + zq.panels.fight.bars - height)
            ui.part(logo, "Scaler/Box").rectangle.anchoredPosition = { x = tail * remark.side, y = usual + more / 2 - over }
        end
    end
end)

--- As much of a text as three rows hold. Answers what the bubble grows by.
local function write(label, text)
    local function fits(part)
        label.text = part
        return label.preferredHeight < 3.5 * row
    end
    if not fits(text) then
        local ends = {}   -- of its letters
        for place in text:gmatch "[^\128-\191][\128-\191]*()" do ends[#ends + 1] = place - 1 end
        local least, most = 0, #ends - 1   -- that fit: halved each time, as it takes long to lay out a text
        while least < most do
            local middle = math.ceil((least + most) / 2)
            if fits(text:sub(1, ends[middle]) .. " ...") then least = middle else most = middle - 1 end
        end
        local part = text:sub(1, ends[least] or 0)
        local words = part:match "^(.*%S)%s+%S*$"
        fits((words and #words > #part / 2 and words or part) .. " ...")
    end
    return label.preferredHeight > 2.5 * row and row or 0
end

--- Where a place is seen, in the units of the interface from the screen's middle. The last: half its width.
local function seen(camera, place)
    local width, height = ZQ.Utility.RectTransformEx.GetRectSize(ZQ.AppFacade.uiManager.uiRootCanvas.object.rectangle)
    local at = camera:WorldToScreen(place.position)
    return (at.x / engine.Screen.width - 0.5) * width, at.y / engine.Screen.height * height, width / 2
end
local function lean(remark, side)
    remark.side = side
    for _, part in ipairs { "Scaler/Box", "Scaler/Box/Text" } do   -- the picture is turned round, its text is not
        ui.part(remark.logo, part).transform.localScale = { x = side, y = 1, z = 1 }
    end
end
--- It leans towards the middle of the screen; who stands together and talks leans apart, as far as there is room.
local function leanAside(camera, remark, place)
    local x, y, half = seen(camera, place)
    lean(remark, x > 1 and -1 or 1)
    local function outwards(x, side) return math.abs(x + side * tail) + wide / 2 < half and side or -side end
    for other, said in pairs(shown) do
        if other ~= place and not engine.gone(other) and not engine.gone(said.logo) then
            local otherX, otherY = seen(camera, other)
            local side = x < otherX and -1 or 1
            if math.abs(x - otherX) < wide and math.abs(y - otherY) < high then
                lean(remark, outwards(x, side))
                lean(said, outwards(otherX, -side))
            end
        end
    end
end

function zq.remark(place, text, actor)
    text = zq.brief(text)
    local last = shown[place]
    if last and not engine.gone(last.logo) then engine.SceneObject.Destroy(last.logo.object) end
    local root = ZQ.AppFacade.uiManager.ui3DRoot
    local object = Framework.ResourceManager.Instantiate("gui/plates/remark.prefab", root.transform, false)
    if not object then return end
    local logo, remark = object:AddComponent(DropItemTopLogo), { actor = actor, side = 1 }
    logo:Init(nil, false)
    logo:SetLuaProperty { trans = place, topLogoOffset = above(remark) }
    remark.logo, remark.more = logo, write(ui.part(logo, "Scaler/Box/Text", engine.Text), text)
    local box = ui.part(logo, "Scaler/Box").rectangle
    box.sizeDelta = { x = box.sizeDelta.x, y = box.sizeDelta.y + remark.more }
    zq.plates.hideBehindHouses(logo)
    local camera = engine.Camera.main
    if camera then leanAside(camera, remark, place) end
    shown[place] = remark
    engine.start(function()
        engine.wait(lasts)
        if not engine.gone(logo) then engine.SceneObject.Destroy(object) end
        if shown[place] == remark then shown[place] = nil end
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

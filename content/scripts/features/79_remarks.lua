-- What somebody says floats above them for some seconds: the people of the town, and players, whose lines the chat keeps.
--
--     zq.remark(actor.eModel.positionAgent.transform, "A fine day for a walk.", actor)   -- without an actor: who only stands about

local words = require "cfg.cfg_people"
local lasts, reach = 4, 0.45   -- seconds; metres beside somebody where a tap still means them
local usual, row = 88, 24      -- how high the bubble is above its place; what a third row of text adds to it
local wide, high = 300, 92     -- how large it is
local tail = 116               -- how far its tail is from its middle
local shown = {}               -- by whose place it is: its logo, its actor, `more` height than usual, its number, `way` and box;
                               -- it glides there: `aside` and `row` are what is seen of the way now

-- Where a bubble can be: on one side of who speaks or the other, a little further out, and in a second row above. What each
-- costs is in the same units as what it covers.
local ways = {}
for _, up in ipairs { 0, 1 } do
    for _, out in ipairs { 0, 34, 68 } do
        for _, side in ipairs { 1, -1 } do ways[#ways + 1] = { side = side, out = out, up = up, costs = 3000 * up + 10 * out } end
    end
end

--- Metres from somebody's feet to the bubble's place, clear of their name.
local function above(remark) return (remark.actor and remark.actor.topLogoOffset or 1.8) + 0.2 end

local function lean(remark, side)
    for _, part in ipairs { "Scaler/Box", "Scaler/Box/Text" } do   -- the picture is turned round, its text is not
        ui.part(remark.logo, part).transform.localScale = { x = side, y = 1, z = 1 }
    end
end

local function glide(now, to, seconds) return now and now + (to - now) * (1 - math.exp(-10 * seconds)) or to end

--- What two boxes share; x and y are their middles, from that of the screen's lower edge.
local function shared(a, b)
    local x = (a.wide + b.wide) / 2 - math.abs(a.x - b.x)
    local y = (a.high + b.high) / 2 - math.abs(a.y - b.y)
    return math.max(0, x) * math.max(0, y)
end

--- The bubbles go with who speaks, the nearest before the others, and stay below the bars at the screen's upper edge, wherever
--- the camera has turned. Each finds the place where the least of it is covered: by the others, the errand, the screen's edges.
local function arrange(seconds)
    local camera = engine.Camera.main
    if not camera or not next(shown) then return end
    local width, height = ZQ.Utility.RectTransformEx.GetRectSize(ZQ.AppFacade.uiManager.uiRootCanvas.object.rectangle)
    local list, task = {}, nil
    for place, remark in pairs(shown) do
        if not engine.gone(place) and not engine.gone(remark.logo) then list[#list + 1] = { place = place, remark = remark }
        else
            if not engine.gone(remark.logo) then engine.SceneObject.Destroy(remark.logo.object) end
            shown[place] = nil
        end
    end
    table.sort(list, function(a, b) return a.remark.number < b.remark.number end)
    local menu = zq.panels.menu.view
    local errand = menu and not engine.gone(menu) and ui.part(menu, "Errand")
    if errand and errand.activeSelf then
        local at, size = errand.rectangle.anchoredPosition, errand.rectangle.sizeDelta   -- from the upper left corner
        task = { x = at.x + (size.x - width) / 2, y = height + at.y - size.y / 2, wide = size.x, high = size.y }
    end
    for _, one in ipairs(list) do
        local remark, at = one.remark, one.place.position
        local logo, tall = remark.logo, high + remark.more
        logo.offset = { x = 0, y = above(remark), z = 0 }
        local seen = camera:WorldToScreen { x = at.x, y = at.y + above(remark), z = at.z }   -- its z: metres before the camera
        logo.object:GetComponent(engine.Canvas).sortingOrder = 99 - math.min(98, math.floor(math.max(seen.z, 0) * 2))
        local x, low = (seen.x / engine.Screen.width - 0.5) * width, seen.y * height / engine.Screen.height
        local function middle(row) return math.min(low + usual + high / 2 + remark.more + row * (tall + 8), height - zq.panels.fight.bars) - tall / 2 end
        local best, least
        for _, way in ipairs(ways) do
            local box = { x = x + way.side * (tail + way.out), y = middle(way.up), wide = wide, high = tall }
            local costs = way.costs + math.max(0, math.abs(box.x) + wide / 2 - width / 2) * tall + (task and shared(box, task) or 0)
            for _, other in ipairs(list) do
                if other ~= one and other.remark.box then costs = costs + shared(box, other.remark.box) end
            end
            if remark.way then costs = costs - (way == remark.way and 3000 or 0)   -- it doesn't jump to and fro
            elseif x * way.side > 1 then costs = costs + 400 end                  -- rather towards the middle
            if not least or costs < least then best, least, box.way = box, costs, way end
        end
        local way, last = best.way, remark.aside
        remark.way = way
        remark.aside, remark.row = glide(last, way.side * (tail + way.out), seconds), glide(remark.row, way.up, seconds)
        if not last or last * remark.aside <= 0 then lean(remark, remark.aside < 0 and -1 or 1) end
        ui.part(logo, "Scaler/Box").rectangle.anchoredPosition = { x = remark.aside, y = middle(remark.row) - low }
        remark.box = seen.z > 0 and logo.scalerTransform.object.activeSelf and best or nil
    end
end
engine.onLateFrame:Add(arrange)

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

local said = 0
function zq.remark(place, text, actor)
    text, said = zq.brief(text), said + 1
    local last = shown[place]
    if last and not engine.gone(last.logo) then engine.SceneObject.Destroy(last.logo.object) end
    local root = ZQ.AppFacade.uiManager.ui3DRoot
    local object = Framework.ResourceManager.Instantiate("gui/plates/remark.prefab", root.transform, false)
    if not object then return end
    local logo, remark = object:AddComponent(DropItemTopLogo), { actor = actor, number = said }
    logo:Init(nil, false)
    logo:SetLuaProperty { trans = place, topLogoOffset = above(remark) }
    remark.logo, remark.more = logo, write(ui.part(logo, "Scaler/Box/Text", engine.Text), text)
    local box = ui.part(logo, "Scaler/Box").rectangle
    box.sizeDelta = { x = box.sizeDelta.x, y = box.sizeDelta.y + remark.more }
    zq.plates.hideBehindHouses(logo)
    shown[place] = remark
    arrange(0)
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

-- Short ways for panels:
--
--     ui.open("bag")                                  -- over the last panel, which comes back afterwards
--     ui.open("menu", ui.BESIDE, "Hud")
--     ui.close(self.view)
--     ui.part(view, "Window/Title", engine.Text).text = "Bag"
--     ui.onClick(view, "Window/Close", function() ... end)
--     ui.ask("Sell it?", "You can't buy it back.", "Sell", function() ... end, function() ... end)   -- the second: "Cancel"
--     ui.tell("Somebody else has this name.", "Sorry", function() ... end)   -- title, and what follows; both may be left out
--     ui.onTap(lamp, function(part, place) ... end)   -- a thing of the world, which needs a collider
--
-- Panels: templates gui/prefabs/NAME.prefab, their scripts zq.panels.NAME (see zq/panels.lua).

local ui = zq.ui
ui.title = ""   -- of messages that have none
ui.ok, ui.cancel = "OK", "Cancel"   -- on their buttons; a game in another language sets its own

-- What becomes of the last panel when one opens.
ui.STAY, ui.INSTEAD, ui.OVER, ui.BESIDE = 1, 2, 3, 4

-- From the back to the front: name, number, order of drawing. The client needs "Common" and "Loading".
UIConst = {
    UI_LAYERS = {
        { "Scenery", "1", "100" },
        { "Hud", "2", "1000" },
        { "Main", "3", "5000" },
        { "Common", "4", "16000" },   -- questions; above all panels, whose depths end at 15000
        { "Loading", "5", "20000" },
    },
}

local function manager() return ZQ.AppFacade.uiManager end
manager().bundlePath = ""   -- atlases are named by their whole path

-- Panels that were asked for and are not there yet, with the time until which another call for them is a second tap.
local coming = {}

--- False for a file that the game doesn't have: the client tells so, with the line that asked for it.
local function has(file) return Framework.BundleManager.FindBundle(file) ~= file:lower() end

--- Where the panel's script called into this file: its level for the function that asks, and "quests.lua:12".
local function caller()
    local level, here = 3, debug.getinfo(1, "S").source
    while (debug.getinfo(level, "S") or {}).source == here do level = level + 1 end
    local about = debug.getinfo(level, "Sl")
    return level - 1, about and ("%s:%d"):format(about.short_src, about.currentline)
end
--- An error there.
local function fail(text) error(text, (caller())) end

function ui.open(name, how, layer)
    if type(name) ~= "string" then fail(("ui.open wants the name of a panel, not %s: is it written in quotes?"):format(type(name))) end
    if not has(manager():GetUIPanelAssetBundleName(name)) then return end
    local now, panel = engine.Time.realTime, zq.panels[name]
    if now < (coming[name] or 0) then return end
    if panel and not panel.view then coming[name] = now + 5 end
    manager():OpenUIPanel(name, how or ui.OVER, 2, layer or "Main")
end
function ui.came(name) coming[name] = nil end
--- A panel is on its way: the back key is not for what it will cover.
function ui.awaits()
    for _, due in pairs(coming) do if engine.Time.realTime < due then return true end end
    return false
end

--- The second tap of a double tap on a panel's button isn't for what lay under the panel.
local function shield()
    local input, screen = engine.Input, engine.Screen
    local at = input.touchCount > 0 and input.GetTouch(0).position or input.GetButtonUp(0) and input.mousePosition
    if not at then return end
    local object = engine.SceneObject.New("Last tap", manager().uiRootCanvas.object)
    local canvas = object:AddComponent(engine.Canvas)
    canvas.overrideSorting, canvas.sortingOrder = true, 30000
    object:AddComponent(engine.GraphicRaycaster)
    object:AddComponent(engine.Image).color = { r = 1, g = 1, b = 1, a = 0 }
    local place = { x = at.x / screen.width, y = at.y / screen.height }
    object.rectangle.anchorMin, object.rectangle.anchorMax = place, place
    ui.place(object.rectangle, 0, 0, 80, 80)
    engine.start(function()
        engine.wait(0.3)
        engine.SceneObject.Destroy(object)
    end)
end
function ui.close(view)
    shield()
    manager():CloseUIPanel(view, false)
end

--- For a path that leads nowhere: what lies where it goes wrong.
local function beside(root, path)
    local at, names = root, {}
    for name in path:gmatch("[^/]+") do
        local below = at:Find(name)
        if not below then break end
        at = below
    end
    for _, child in ipairs(at.children) do
        if child.name ~= "" and #names < 12 then names[#names + 1] = child.name end
    end
    return ("; %s has %s"):format(at.name, #names > 0 and table.concat(names, ", ") or "no parts")
end

--- The object at a path below a panel or below an item of it, or its component of a class.
function ui.part(view, path, class)
    if type(view) == "string" or type(path) ~= "string" then fail("first comes the view, then a part's path in it") end
    if type(view) == "table" and not view.transform then fail("a panel's table is no view: its functions are given (self, view)") end
    local root = (view or fail(("nil has no part %q"):format(path))).transform.object
    local object = root:Find(path) or fail(("%s has no part %q%s"):format(root.name, path, beside(root, path)))
    if not class then return object end
    return object:GetComponent(class) or fail(("%s in %s has no %s"):format(path, root.name, tostring(class)))
end

--- It sounds as its UIFmodEmitters say, or like any button.
function ui.onClick(view, path, f)
    if type(f) ~= "function" then
        local _, place = caller()
        engine.error(("%s: the button %s gets %s in place of a function: is it defined further down, or called here with \"()\"?")
            :format(place, path, type(f)))
        f = function() end
    end
    local button, when = ui.part(view, path, UIButton), UIFmodEmitter.TriggerType
    local sounds = {}   -- by what happens
    for _, emitter in ipairs(button.object:GetComponentsBelow(UIFmodEmitter)) do sounds[emitter.trigger] = emitter.Event end
    if not next(sounds) then sounds[when.click] = "event:/UI/ui_button_confirm" end
    local function sound(what) return sounds[what] and function() zq.sounds.play(sounds[what]) end end
    button.actionPress, button.actionRelease = sound(when.down), sound(when.up)
    button.actionClick = function()
        if sounds[when.click] then zq.sounds.play(sounds[when.click]) end
        f()
    end
end

--- A picture of an atlas, which is a folder of the content: ui.show(view, "Icon", "icons/items", "bread")
function ui.show(view, path, atlas, sprite) manager():LoadSprite(ui.part(view, path, engine.Image), atlas, sprite, 60) end

--- A copy of an item template of this panel, below one of its parts:
---     local row = ui.add(view, "quests/row", "Window/List/View/Rows")  ui.part(row, "Name", engine.Text).text = "Find the cat"
function ui.add(view, template, path)
    if not has(("gui/prefabs/%s.prefab"):format(template)) then fail(("there is no template %q"):format(template)) end
    local original = manager():LoadUIItem(view, template)
    return original and engine.SceneObject.Instantiate(original, ui.part(view, path))
end

--- Takes away what `ui.add` put there.
function ui.clear(view, path)
    for _, child in ipairs(ui.part(view, path).children) do engine.SceneObject.Destroy(child) end
end

-- Quick taps on one button bring one message, and the last of them, beside its box, doesn't send it away unread.
local said, saidAt = nil, -1
local function isNew(text)
    local now = engine.Time.realTime
    if text == said and now < saidAt + 1 then return false end
    said, saidAt = text, now
    return true
end
local function close(box)
    said = nil
    ui.close(box)
end
--- Closes the box, and goes on with `f`, if there is one. The second: of a tap beside the box, and of the back key.
local function closing(f)
    local function now(box)
        close(box)
        if f then f() end
    end
    return now, function(box) if engine.Time.realTime > saidAt + 0.3 then now(box) end end
end

--- `f` is called for yes, and `no`, if there is one, for any other way out.
function ui.ask(title, text, yes, f, no)
    if not isNew(text) then return end
    local cancel, away = closing(no)
    manager():ShowMessageBox(title, text, ui.cancel, cancel, yes, closing(f), away)
end
function ui.tell(text, title, f)
    if not isNew(text) then return end
    local ok, away = closing(f)
    manager():ShowMessageBox(title or ui.title, text, ui.ok, ok, away)
end

--- Return presses the right button of the question, once it can have been read.
engine.onFrame:Add(function()
    local box = engine.Input.GetKeyDown("return") and manager().name2FixedPanel[ZQ.Mgr.UIManager.msgBoxPanel]
    if box and engine.Time.realTime > saidAt + 0.3 then box.btnR.actionClick() end
end)

--- A panel or a question lies over the world, or is on its way: keys are for it, and nothing begins behind it.
function ui.covered()
    return ui.awaits() or manager():GetNormalListLast() ~= nil or manager().name2FixedPanel[ZQ.Mgr.UIManager.msgBoxPanel] ~= nil
end

--- The back key goes to what stands beside the panels first. Scenery and menus hand it on: onEscape = ui.passBackKey
--- With no panel open it leads out of the world.
function ui.passBackKey()
    local top = manager():GetNormalListLast()
    if top then top:OnEscape() elseif zq.leave and zq.panels.menu.view then zq.leave() end
end

-- --- taps on things of the world ------------------------------------------------------------------------------------

local tapped, presses = {}, {}   -- functions by object; fingers that went down beside the interface, the mouse as -1

--- `f` hears the object that was hit, this one or one below it, and the place in the world. Nothing tells what lies behind
--- another collider or behind the interface. `ui.onTap(object)` ends it.
function ui.onTap(object, ...)
    local f = ...
    if type(object) == "string" or engine.gone(object) then fail("ui.onTap wants an object of the world") end
    if type(f) ~= "function" and (select("#", ...) > 0 or not tapped[object]) then
        fail(("ui.onTap gets %s in place of a function: is it defined further down, or called here with \"()\"?"):format(type(f)))
    end
    if f and not object:GetComponentBelow(engine.Collider, true) then
        local _, place = caller()
        engine.warn(("%s: no tap hits %s before it has a collider"):format(place, object.name))
    end
    tapped[object] = f
end

--- The interface takes what lies under a finger. The stick leaves all but its ring to the world.
local function taken(at)
    local events = engine.EventSystem.current
    if not events then return false end
    local finger = events:NewEvent()
    finger.position = at
    local top = events:RaycastAll(finger)[1]
    local taker = top and engine.EventSystem.HandlerOf(top.object, engine.UiEvent.PointerClick)
    local stick = taker and taker:GetComponent(Glimora.Panel.JoyStick)
    if not stick then return top ~= nil end
    return stick.defaultShowJoyStick and manager():CheckScreenPointInRectangle(stick.background.object.rectangle, at.x, at.y)
end
local function tap(at)
    local camera = engine.Camera.main
    if not camera then engine.warn("ui.onTap hears nothing: no camera has the tag \"MainCamera\"") end
    local ray = camera and camera:ScreenRay(at)
    local hit = ray and engine.Physics.Raycast(ray.origin, ray.direction, camera.farPlane)
    local part = hit and hit.collider.object
    local object = part
    while object and not tapped[object] do object = object.parent end
    if object then tapped[object](part, hit.point) end
end
local function press(finger, at) presses[finger] = not taken(at) and { at = at, time = engine.Time.realTime } or nil end
--- Who holds or drags doesn't tap.
local function release(finger, at)
    local down = presses[finger]
    presses[finger] = nil
    if not down or engine.Time.realTime > down.time + 0.5 then return end
    local x, y, slack = at.x - down.at.x, at.y - down.at.y, engine.Screen.height / 40
    if x * x + y * y < slack * slack then tap(at) end
end
engine.onFrame:Add(function()
    for object in pairs(tapped) do if engine.gone(object) then tapped[object] = nil end end
    if not next(tapped) then return end
    local input, phase = engine.Input, engine.TouchPhase
    for i = 0, input.touchCount - 1 do
        local touch = input.GetTouch(i)
        if touch.phase == phase.Began then press(touch.fingerId, touch.position)
        elseif touch.phase == phase.Ended then release(touch.fingerId, touch.position)
        elseif touch.phase == phase.Canceled then presses[touch.fingerId] = nil end
    end
    if input.touchCount > 0 then return end
    if input.GetButtonDown(0) then press(-1, input.mousePosition)
    elseif input.GetButtonUp(0) then release(-1, input.mousePosition) end
end)

-- --- screens of all shapes -----------------------------------------------------------------------------------------

-- Open panels with a function onShape(tall, width, height) hear it when they open and whenever the screen changes.
-- Sizes are those of the canvas: the short side measures about 750.
local width, height = 0, 0

function ui.shape(panel)
    if panel.onShape then panel:onShape(height > width, width, height) end
end

local sizeOf = ZQ.Utility.RectTransformEx.GetRectSize

function ui.watchScreen()
    local client, screen = manager(), engine.Screen
    local tall = screen.height > screen.width
    -- Windows and tablets come in any shape: the design follows.
    if tall ~= (client.desiredOrientation == engine.ScreenOrientation.Portrait) then
        client:SetScreenOrientation(tall and engine.ScreenOrientation.Portrait or engine.ScreenOrientation.AutoRotation)
    end
    local canvas = client.uiRootCanvas.object.rectangle
    local w, h = sizeOf(canvas)
    if w == width and h == height then return end
    client:InitScaler()   -- may change the size once more: that is seen in the next frame
    width, height = w, h
    for name, panel in pairs(zq.panels) do
        if panel.view and engine.gone(panel.view) then panel.view = nil end   -- destroyed without being closed
        if panel.view then
            local good, problem = xpcall(ui.shape, debug.traceback, panel)
            if not good then engine.error(("the shape of %s: %s"):format(name, problem)) end   -- the others still hear it
        end
    end
end

--- Keeps a panel that fills the screen away from the phone's notch: at both sides, or at the top of a tall screen.
function ui.keepFree(view, tall)
    local notch = ZQ.AppFacade.gameManager.notchSize * (tall and height / engine.Screen.height or width / engine.Screen.width)
    ui.place(view.transform.object.rectangle, 0, tall and -notch / 2 or 0, tall and 0 or -2 * notch, tall and -notch or 0)
    return notch
end

--- Makes a picture of this size fill the whole screen, cut at two sides.
function ui.cover(rectangle, pictureWidth, pictureHeight)
    local scale = math.max(width / pictureWidth, height / pictureHeight)
    rectangle.sizeDelta = { x = pictureWidth * scale, y = pictureHeight * scale }
end

--- Sets a rectangle's place from its anchor, and its size.
function ui.place(rectangle, x, y, w, h)
    rectangle.anchoredPosition = { x = x, y = y }
    rectangle.sizeDelta = { x = w, y = h }
end

return ui

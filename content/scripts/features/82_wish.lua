-- Paint a wish and let it fly: the picture is kept as a file, and a paper lantern carries it up, before the eyes of all who are
-- near.

local wish = {}
zq.panels.wish = wish

function wish:onCreate(view)
    local board = ui.part(view, "Window/Sheet", PaintBoard)
    self.painted = false
    board.actionRelease = function() self.painted = true end
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    ui.onClick(view, "Window/Clear", function()
        board:ClearBoard()
        self.painted = false
    end)
    local colours = ui.part(view, "Window/Colours").children
    local function choose(chosen)
        board.paintColor = chosen:GetComponent(engine.Image).color
        for _, colour in ipairs(colours) do   -- the chosen one is the largest
            local size = colour.name == chosen.name and 1 or 0.72
            colour.transform.localScale = { x = size, y = size, z = 1 }
        end
    end
    for _, colour in ipairs(colours) do ui.onClick(view, "Window/Colours/" .. colour.name, function() choose(colour) end) end
    choose(colours[1])
    ui.onClick(view, "Window/Fly", function()
        if not self.painted then return ui.tell("Paint something first.") end
        self.file = board:GetPaintPicToPNG()
        zq.server.send("WISH", { picture = wish.pack(ui.part(view, "Window/Sheet/PaintBoard", engine.Image).mainTexture) })
        self:fly()
    end)
end

-- On its way to others a picture is small. First come the colours: how many, and three bytes for each. Then, row after row, runs
-- of one colour: 32 times its number, 0 for bare paper, and how long they are, 1 to 32, less 1.
local wide, high = 145, 95

function wish.pack(picture)
    local colours, numbers, runs = {}, {}, {}
    local last, length = 0, 0
    local function close() if length > 0 then runs[#runs + 1] = string.char(last * 32 + length - 1) end end
    for place = 0, wide * high - 1 do
        local pixel = picture:GetPixel((place % wide + 0.5) * picture.width / wide, (math.floor(place / wide) + 0.5) * picture.height / high)
        local number = 0
        if pixel.a > 0.5 then
            local colour = string.char(pixel.r * 255 + 0.5, pixel.g * 255 + 0.5, pixel.b * 255 + 0.5)
            if not numbers[colour] and #colours < 7 then
                colours[#colours + 1] = colour
                numbers[colour] = #colours
            end
            number = numbers[colour] or 1
        end
        if number ~= last or length == 32 then
            close()
            last, length = number, 0
        end
        length = length + 1
    end
    close()
    return string.char(#colours) .. table.concat(colours) .. table.concat(runs)
end

function wish.unpack(packed)
    local picture, colours, place = engine.Texture.Make(wide, high), {}, 0
    local count = math.min(packed:byte() or 0, 7)
    for i = 1, count do
        local r, g, b = packed:byte(3 * i - 1, 3 * i + 1)
        colours[i] = { r = (r or 0) / 255, g = (g or 0) / 255, b = (b or 0) / 255, a = 1 }
    end
    for i = 3 * count + 2, #packed do
        if place >= wide * high then break end
        local run = packed:byte(i)
        local colour = colours[math.floor(run / 32)]
        for _ = 0, run % 32 do
            if colour then picture:SetPixel(place % wide, math.floor(place / wide), colour) end
            place = place + 1
        end
    end
    picture:Apply()
    return picture
end

--- Answers the lantern, and the paint on it, which has to go with it.
local function make(picture)
    local lantern, painted = Framework.ResourceManager.Instantiate("models/things/lantern.glb"), engine.Material.Make("SRP/Effect/Standard")
    painted:SetTexture("_MainTex", picture)
    painted:SetFloat("_DstBlend", 10)   -- over the paper, not added to its light
    lantern:Find("wish"):GetComponent(engine.MeshRenderer).sharedMaterial = painted
    return lantern, painted
end

-- Another player's: it rises before him, and whoever looks sees the picture.
zq.server.on("WISH", function(message)
    local painter = zq.actors[message.id]
    if not painter or not painter.eModel then return end
    local at, yaw = painter.eModel:GetClientPos(), math.rad(painter.eModel:GetCurrentPosition()[4])
    local picture = wish.unpack(message.picture)
    local lantern, painted = make(picture)
    lantern.transform.localScale = { x = 1.8, y = 1.8, z = 1.8 }   -- it is farther away than the own one
    engine.start(function()
        local time = 0
        while time < 16 and not engine.gone(lantern) do
            local eye = engine.Camera.main
            lantern.transform.position = { x = at.x + 1.2 * math.sin(yaw) + 0.15 * math.sin(time * 1.7), y = at.y + 1.6 + 0.12 * time ^ 1.7, z = at.z + 1.2 * math.cos(yaw) }
            local from = eye and eye.transform.position or at
            local place = lantern.transform.position
            local turn = math.deg(math.atan2(from.x - place.x, from.z - place.z)) + 14 * math.sin(time * 0.9)
            lantern.transform.eulerAngles = { x = 3 * math.sin(time * 1.3), y = turn, z = 4 * math.sin(time * 1.7) }
            engine.wait()
            time = time + engine.Time.delta
        end
        for _, made in ipairs { lantern, painted, picture } do engine.SceneObject.Destroy(made) end
    end)
end)

--- The lantern rises before the player and goes over the roofs, and the panel with it.
function wish:fly()
    local view, eye = self.view, engine.Camera.main.transform
    for _, part in ipairs(view.transform.object.children) do part:SetActive(false) end
    local lantern, painted = make(ui.part(view, "Window/Sheet/PaintBoard", engine.Image).mainTexture)
    local from, ahead, up, aside, yaw = eye.position, eye.forward, eye.up, eye.right, eye.eulerAngles.y
    engine.start(function()
        local time = 0
        while time < 7 and not engine.gone(view) do
            local far = 2.8 + 0.13 * time ^ 2
            local high, sway = far * (0.045 * time ^ 1.35 - 0.24), 0.1 * math.sin(time * 1.7)
            local function at(axis) return from[axis] + ahead[axis] * far + up[axis] * high + aside[axis] * sway end
            lantern.transform.position = { x = at "x", y = at "y", z = at "z" }
            lantern.transform.eulerAngles = { x = 3 * math.sin(time * 1.3), y = yaw + 180 + 14 * math.sin(time * 0.9), z = 4 * math.sin(time * 1.7) }
            engine.wait()
            time = time + engine.Time.delta
        end
        for _, made in ipairs { lantern, painted } do engine.SceneObject.Destroy(made) end
        if not engine.gone(view) then ui.close(view) end
    end)
end

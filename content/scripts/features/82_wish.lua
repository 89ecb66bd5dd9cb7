-- Paint a wish and let it fly: the picture is kept as a file, and a paper lantern carries it up.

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
        self:fly()
    end)
end

--- The lantern rises before the player and goes over the roofs, and the panel with it.
function wish:fly()
    local view, eye = self.view, engine.Camera.main.transform
    for _, part in ipairs(view.transform.object.children) do part:SetActive(false) end
    local lantern, painted = Framework.ResourceManager.Instantiate("models/things/lantern.glb"), engine.Material.Make("SRP/Effect/Standard")
    painted:SetTexture("_MainTex", ui.part(view, "Window/Sheet/PaintBoard", engine.Image).mainTexture)
    painted:SetFloat("_DstBlend", 10)   -- over the paper, not added to its light
    lantern:Find("wish"):GetComponent(engine.MeshRenderer).sharedMaterial = painted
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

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
    for _, colour in ipairs(ui.part(view, "Window/Colours").children) do
        ui.onClick(view, "Window/Colours/" .. colour.name, function() board.paintColor = colour:GetComponent(engine.Image).color end)
    end
    ui.onClick(view, "Window/Fly", function()
        if not self.painted then return ui.tell("Paint something first.") end
        self.file = board:GetPaintPicToPNG()
        board:SetShowPic()
        self:fly()
    end)
end

--- It rises over the roofs, and takes the panel along.
function wish:fly()
    local view = self.view
    ui.part(view, "Window"):SetActive(false)
    local lantern = ui.part(view, "Lantern")
    lantern:SetActive(true)
    engine.start(function()
        local time = 0
        while time < 4 and not engine.gone(view) do
            local t = time / 4
            lantern.rectangle.anchoredPosition = { x = 30 * math.sin(time * 2), y = 620 * t * t }
            local size = 1 - 0.55 * t
            lantern.transform.localScale = { x = size, y = size, z = 1 }
            engine.wait()
            time = time + engine.Time.delta
        end
        if not engine.gone(view) then ui.close(view) end
    end)
end

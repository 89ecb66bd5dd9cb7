-- The buttons in the corner while the player is in the world.

zq.listen("CHANGE_SCENE", function(scene)
    if scene ~= "login" then ui.open("menu", ui.BESIDE, "Hud") end
end)

zq.panels.menu = {
    onEscape = ui.passBackKey,
    onShape = function(self, tall) ui.keepFree(self.view, tall) end,
    onCreate = function(self, view)
        ui.onClick(view, "Row/Bag", function() ui.open("bag") end)
        ui.onClick(view, "Row/Ride", function() if zq.me and zq.me.eModel then zq.ride() end end)
        ui.onClick(view, "Row/Wardrobe", function() zq.panels.wardrobe.visit() end)
        ui.onClick(view, "Row/Chat", function() ui.open("chat") end)
        ui.onClick(view, "Row/Wish", function() ui.open("wish") end)
        ui.onClick(view, "Row/Settings", function() ui.open("settings") end)
    end,
    --- A light on the button while somebody said something unread.
    news = function(self, there)
        if self.view then ui.part(self.view, "Row/Chat/News"):SetActive(there) end
    end,
}

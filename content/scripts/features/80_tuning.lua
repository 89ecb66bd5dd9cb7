-- Panels for developers, which tune the camera, the stick and the flight while playing, and browse the scene.
--
--     ui.open("adjust_camera")     ui.open("adjust_fly")     ui.open("hierarchy_panel")

for _, name in ipairs { "adjust_camera", "adjust_fly" } do
    zq.panels[name] = {
        onCreate = function(self, view) ui.onClick(view, "Close", function() ui.close(view) end) end,
    }
end

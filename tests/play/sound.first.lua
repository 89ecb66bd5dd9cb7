-- The player silences the music in the settings, and wants the cheapest pictures.
resize(480, 270)
wait("zq.loginAsked and zq.panels.login.view and not engine.SceneObject.FindActive('InitUI')", 60)
tap "Settings"
wait "zq.panels.settings.view"
seconds(0.5)
local slider = "UICanvas/Main/settings/Window/Sound/Music/Slider"
local x, y = place(slider)
press(slider) move(x - 200, y) release()
frames(2)
check(game "return zq.volume 'Music'" == 0, "the slider didn't move")
game "zq.quality.set('lowest')"

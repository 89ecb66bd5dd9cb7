-- The buttons in the world can be pressed though stick and view came after them, labels stay on their buttons, and at the
-- gate nothing of all that is left.
resize(480, 270)
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
tap "Settings"
wait "zq.panels.settings.view"
seconds(0.5)
key "escape"
seconds(0.5)
local off = game [[
    local button = ui.part(zq.panels.login.view, "Settings")
    local a, b = button.transform.position, button:Find("Label").transform.position
    return math.sqrt((a.x - b.x) ^ 2 + (a.y - b.y) ^ 2) / button.transform.worldScale.x
]]
check(off < 10, "the label left its button: " .. off)

tap("Your name") write("Hilda") frames(2)
tap "Enter the town"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1 and zq.panels.menu.view and zq.panels.controls.view", 120)
wait("not zq.panels.scenery.view", 10)
game "ui.close(zq.panels.controls.view)"
wait "not zq.panels.controls.view"
game "ui.open('controls', ui.BESIDE, 'Hud')"
wait "zq.panels.controls.view"
frames(2)
tap "Bag"
wait("zq.panels.bag.view", 10)
seconds(0.5)

game "zq.logOut()"
wait("zq.panels.login.view", 20)
seconds(0.5)
for _, name in ipairs { "controls", "menu", "bag", "fight" } do
    check(game("return zq.panels[...].view == nil", name), name .. " is still there")
end

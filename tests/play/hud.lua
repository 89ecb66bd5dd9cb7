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

-- On tablets and phones, one with a notch, the target's card leaves the menu free, and each of its buttons works.
local row = "UICanvas/Hud/menu/Row/"
game "ui.part(zq.panels.fight.view, 'Target'):SetActive(true)"
for _, screen in ipairs { { 480, 360, 0 }, { 600, 270, 20 }, { 480, 270, 0 } } do
    game("ZQ.AppFacade.gameManager.notchSize = ...", screen[3])
    resize(screen[1], screen[2])
    frames(3)
    local gap = game [[
        local card, bag = ui.part(zq.panels.fight.view, "Target").transform, ui.part(zq.panels.menu.view, "Row/Bag").transform
        return (bag.position.x - card.position.x) / card.worldScale.x - 306 - 42
    ]]
    check(gap > 0 and gap < 800, ("%d x %d: the target's card is %.0f before the menu"):format(screen[1], screen[2], gap))
    for _, name in ipairs { "bag", "wardrobe", "chat", "wish", "settings" } do
        tap(row .. name:gsub("^%l", string.upper))
        wait("zq.panels." .. name .. ".view", 10)
        seconds(0.5)
        game("ui.close(zq.panels[...].view)", name)
        wait("not zq.panels." .. name .. ".view", 5)
        seconds(0.5)
    end
    local rode = game "return zq.me.isRide or false"
    tap(row .. "Ride")
    wait("(zq.me.isRide or false) ~= " .. tostring(rode), 20)
end
tap "Bag"
wait("zq.panels.bag.view", 10)
seconds(0.5)

game "zq.logOut()"
wait("zq.panels.login.view", 20)
seconds(0.5)
for _, name in ipairs { "controls", "menu", "bag", "fight" } do
    check(game("return zq.panels[...].view == nil", name), name .. " is still there")
end

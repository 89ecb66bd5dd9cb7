-- Game docs/new-game
-- The small game that docs/new-game.md begins with, as it stands there: it starts without a complaint, and can be won.
dofile "tests/play/support/steps.lua"
local data = os.getenv("RUN_DATA")
local launcher = "ZQ.AppFacade.gameManager.initSceneEntry.initUI"
wait(launcher, 60)
frames(3)
picture(data .. "/launcher.png")
wait("not " .. launcher .. ".object.activeSelf", 60)
seconds(0.5)
picture(data .. "/meadow.png")
for _, level in ipairs { "warning", "error", "exception" } do
    for _, line in ipairs(log(level)) do check(false, level .. ": " .. line.text) end
end

-- The stick leads the fox to one coin after the other.
draw(false)
step(1 / 15)
press(190, 170)
for _ = 1, 300 do
    local x, y = game [[
        local coin = engine.SceneObject.FindActive("coin")
        if not coin then return end
        local to, from = coin.transform.position, engine.SceneObject.FindActive("fox").transform.position
        local far = math.sqrt((to.x - from.x) ^ 2 + (to.z - from.z) ^ 2)
        return (to.x - from.x) / far, (to.z - from.z) / far]]
    if not x then break end
    move(190 + 60 * x, 170 + 60 * y)
    frames(2)
end
release()
draw(true)
frames(2)
local shown = table.concat(texts(), "\n")
check(shown:find("10 / 10", 1, true) and shown:find("You won!", 1, true), shown)
picture(data .. "/won.png")
tap("Play again")
frames(2)
check(table.concat(texts(), "\n"):find("0 / 10", 1, true), "it doesn't begin again")

-- What ./run --content shows where there is no display: the launcher, and the game's first two seconds.
local folder = os.getenv("PICTURES")
local launcher = "ZQ.AppFacade.gameManager.initSceneEntry.initUI"
wait(launcher, 60)
frames(3)
picture(folder .. "/1-launcher.png")
wait("not " .. launcher .. ".object.activeSelf", 60)
for i = 2, 3 do
    seconds(1)
    picture(("%s/%d-game.png"):format(folder, i))
end

-- Makes the launcher's film, a walk through the town, and the picture that introduces it:
--     tools/build release all && tools/play content/generate/film.lua release
local data, build = os.getenv("RUN_DATA"), os.getenv("BUILD_FOLDER")
os.execute("mkdir -p " .. data .. "/film")
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
tap("Your name") write("Anna") frames(2)
tap("Enter the town")
wait("zq.maps.progress == 1", 120)
wait("not zq.panels.scenery.view", 5)
resize(512, 224)
seconds(2)
game [[
    zq.send("CAMERA_FREEZE")
    ZQ.AppFacade.uiManager.uiRootCanvas.object:SetActive(false)
    local plates = engine.SceneObject.FindActive("UI3DCanvas")
    if plates then plates:SetActive(false) end
    eye = engine.Camera.main
]]
step(1 / 15)
local number = 0
local function shot(length, from, to, at, atEnd)
    atEnd = atEnd or at
    for i = 0, length * 15 - 1 do
        local t = i / (length * 15 - 1)
        local p, l = {}, {}
        for k = 1, 3 do p[k] = from[k] + (to[k] - from[k]) * t; l[k] = at[k] + (atEnd[k] - at[k]) * t end
        game([[local a, b, c, d, e, f = ...
            eye.transform.position = { x = a, y = b, z = c }
            eye.transform:LookAt({ x = d, y = e, z = f })]], p[1], p[2], p[3], l[1], l[2], l[3])
        frames(1)
        number = number + 1
        picture(("%s/film/%03d.png"):format(data, number))
    end
end
shot(3, { -16, 8, -19 }, { -2, 5, -17 }, { 0, 2.5, 0 })
resize(620, 270)
frames(2)
picture("content/resources/InitScene/Sprites/film.png")
resize(512, 224)
frames(2)
shot(3, { 3, 1.6, -12 }, { -2, 2.2, -6 }, { 0, 2, 2 })
shot(3, { 10, 3, -4 }, { 6, 12, -22 }, { 0, 4, 6 }, { 0, 5, 10 })
check(os.execute(("%s/filmmake content/package/videos/town.ogv 15 %s/film"):format(build, data)) == 0, "no film was made")

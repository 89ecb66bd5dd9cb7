-- People play while the game changes: an update brings a new picture and a new level into the running game, and the
-- sub-packages arrive in the background, with a rest, and a visitor in the end.
dofile "tests/play/support/steps.lua"
local data, build = os.getenv("RUN_DATA"), os.getenv("BUILD_FOLDER")
local function run(command) check(os.execute(command) == 0, command) end
local function width(path)
    return game([[local load = ZQ.AppFacade.resManager:LoadAsset(..., engine.Texture, 0)
        local width = load.asset.width
        load:Dispose()   -- who still holds an old picture keeps it
        return width]], path)
end

enter "Anna"
wait("zq.maps.progress == 1 and not zq.panels.scenery.view", 120)
check(width("icons/faces/smile.png") == 128)
game "eye = engine.Camera.main eye.enabled = false"   -- drawing takes most of the time; it is on for the pictures
local function look(name)
    game "eye.enabled = true"
    frames(1)
    picture(data .. "/" .. name .. ".png")
    game "eye.enabled = false"
end

-- On the server: another picture, and a level that nobody knew.
run("mkdir -p " .. data .. "/changes/icons/faces " .. data .. "/changes/level/meadow")
run("cp base/pictures/ui/white.png " .. data .. "/changes/icons/faces/smile.png")
local level = io.open(data .. "/changes/level/meadow/meadow.lvl", "w")
level:write('{"name": "meadow", "objects": [{"name": "Meadow", "components": [{"type": "ZQ.Utility.Init"}]}]}')
level:close()
run(("tools/changed_content %s %s/changes %s"):format(build, data, data))

-- A wolf walks through all of it.
game [[
    wolf = Framework.ResourceManager.Instantiate("models/creatures/wolf.glb")
    walked = 0
    engine.onFrame:Add(function(seconds) wolf.transform:Translate({ x = 0, y = 0, z = seconds }) walked = walked + 1 end)
    zq.panels.updates.update(function() updated = true end)
]]
local shots = 0
for _ = 1, 900 do
    frames(1)
    shots = shots + 1
    if shots == 12 then look "update" end
    local told = table.concat(texts(), "|")
    check(not told:find "[\228-\233][\128-\191][\128-\191]", "the launcher doesn't speak the game's language: " .. told)
    if game "return updated" then break end
end
check(game "return updated", "the update did not end")
seconds(0.2)
check(table.concat(texts(), "|"):find("The game is up to date.", 1, true), "nobody is told of the update")
check(game "return walked" >= shots - 2, "the wolf stood still")
seconds(2.5)
check(width("icons/faces/smile.png") == 8, "the picture is still the old one")
check(game "return ZQ.Utility.PVersion.resVer == 2", "the version was not saved")

game "zq.ui.open('updates')"
wait("zq.panels.updates.view", 10)
seconds(0.5)
-- So slow that a part of it can be seen, however long a frame takes here.
game "downloads = ZQ.Mgr.TargetResourcesUpdater.Instance downloads.needSpeed = 40"
local x, y = place "Fetch"
tap(x, y) tap(x, y)   -- an impatient thumb doesn't stop it again
seconds(0.7)
local function parcel() return tonumber(table.concat(texts(), "\n"):match("Parcel 1 of 2: ([%d.]+) of")) or 0 end
for _ = 1, 900 do
    if parcel() >= 0.1 then break end
    frames(1)
end
check(parcel() >= 0.1 and parcel() < 0.7, "nobody sees the first parcel come: " .. parcel())
look "half"
tap("Pause")
local function package() return game "return ZQ.Utility.PUtil.targetABDownloadIndex" end
local resting = package()   -- a slow machine may be at the second one
game "downloads.needSpeed = 5000"
seconds(3)   -- the file that is on its way arrives, and no other is begun
check(package() == resting, "it goes on while it rests")
look "resting"
tap("Fetch")
wait("ZQ.Utility.PUtil.isSmallABDownloadFinished", 60)
seconds(1)
look "arrived"
check(width("pictures/postcards/lake.png") == 1100)
game "zq.ui.close(zq.panels.updates.view)"
seconds(1)
look "visitor"

game "ZQ.AppFacade.resManager:LoadLevel('meadow', false)"
wait("engine.SceneObject.FindActive('Meadow')", 30)

-- An earlier run has downloaded new pictures: they count when the record of the downloads lists their bundle. A file that
-- merely lies there counts for nothing. There is no update server here, and the game starts all the same.
local device, build = os.getenv("RUN_DATA") .. "/device", os.getenv("RUN_DATA") .. "/update"
local function run(command) check(os.execute(command) == 0, command) end
local function copy(from, to) run(("mkdir -p $(dirname %s) && cp %s %s"):format(to, from, to)) end

for _, folder in ipairs { "faces", "items" } do
    local picture = folder == "faces" and "smile" or "apple"
    copy("base/pictures/ui/white.png", build .. "/content/icons/" .. folder .. "/" .. picture .. ".png")   -- 8 wide, not 128
end
run(os.getenv("BUILD_FOLDER") .. "/contentbuild " .. build .. "/content " .. build .. "/package >/dev/null")
copy(build .. "/package/bundles/icons/faces.bundle", device .. "/STAB/bundles/icons/faces.bundle")
copy(build .. "/package/bundles/icons/items.bundle", device .. "/STAB/bundles/icons/items.bundle")
local bundle = io.open(device .. "/STAB/bundles/icons/faces.bundle")
local record = io.open(device .. "/STAB/downloadResFile.json", "w")
record:write(('{"icons/faces.bundle":{"md5":"","size":%d}}'):format(bundle:seek("end")))
record:close()
bundle:close()
os.remove(os.getenv("RUN_DATA") .. "/package/update.txt")
ZQ.Utility.PrefsUtil.SetString("store_apkVersion", "1.0.0")   -- not the first start: that one begins without downloads

wait("zq.loginAsked", 60)
local function width(path)
    return game("local load = ZQ.AppFacade.resManager:LoadAsset(..., engine.Texture, 0) return load.asset.width", path)
end
check(width("icons/faces/smile.png") == 8, "the updated bundle wasn't read")
check(width("icons/items/apple.png") == 128, "a stray file was read")

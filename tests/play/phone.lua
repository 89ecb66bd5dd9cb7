-- What the scripts learn from the phone: its usual answers, those of this file, and calls from its side.
phone.answer("initSDK", function() error("no such SDK") end)   -- the game starts all the same
wait("zq and zq.loginAsked", 60)
local function asked(what) return game("return ZQ.Utility.DeviceInfo." .. what) end
check(asked "GetBatteryLife()" > 0.56 and asked "GetBatteryLife()" < 0.58)
check(game "return ZQ.AppFacade.gameManager:getScreenWidth()" == 1334)
resize(800, 600)
check(game "return ZQ.AppFacade.gameManager:getScreenWidth()" == 800, "the phone's screen is the window")

phone.answer("getBatteryLevel", 12)
check(asked "GetBatteryLife()" < 0.13)
phone.answer("getWifiLevel", function(levels) return levels * 10 end)
check(asked "GetWifiLevel(4)" == 40)
phone.answer("getOperatorName", function() error("no signal") end)
local good, message = pcall(game, "return ZQ.Utility.DeviceInfo.GetNewWorkName()")
check(not good and message:find("no signal", 1, true), "the phone's failure did not reach the script: " .. tostring(message))

game [[heard = {} zq.listen("SDK_RETURN_BACK", function(body) heard[#heard + 1] = body end)]]
phone.call("OnSDKBack", "back")
phone.call("OnPrivacy", "")   -- a member of the game manager that the phone may not call
check(game "return #heard" == 0, "the call came at once")
frames(1)
check(game "return heard[1]" == "back")
check(phone.calls()[#phone.calls()].name ~= "SDKPrivacy")
local refused = 0
for _, line in ipairs(log("warning")) do refused = refused + (line.text:find("which it may not", 1, true) and 1 or 0) end
check(refused == 1)

-- Another state of the phone, which the game looks at every few seconds; scripts hear of each.
game [[told = 0 zq.listen("REFRASH_INTERNET_STATE", function() told = told + 1 end)]]
phone.facts { reachability = "none" }
wait("told == 1", 10)
check(game "return ZQ.AppFacade.gameManager.networkReachability" == 0)
phone.facts { reachability = "local" }
wait("told == 2", 10)
check(game "return ZQ.AppFacade.gameManager.networkReachability" == 2)

-- A new package of the client, on mobile data: its questions and its way are told in the game's language.
local data = os.getenv "RUN_DATA"
local package = assert(io.open(data .. "/server/new.apk", "wb"))
package:write(("x"):rep(3000000))
package:close()
phone.answer("getNetWorkType", 0)
game([[
    local state = ZQ.Utility.PUtil
    state.enableUpdater, state.apkVersion, state.apkSize, state.apkDownloadUrl = true, "99.0.0", 3, ...
    ZQ.AppFacade.gameManager:OnLoginByPlatform("Auto")]], "http://127.0.0.1:" .. os.getenv "UPDATE_SERVER_PORT" .. "/new.apk")
local told
local function tells(text)
    for _ = 1, 600 do
        frames(1)
        told = table.concat(texts(), "|")
        check(not told:find "[\228-\233][\128-\191][\128-\191]", "the launcher doesn't speak the game's language: " .. told)
        if told:find(text, 1, true) then return end
    end
    error("nobody says " .. text .. ": " .. told)
end
tells "There is a new version"
tap "Download"
tells "takes 3 MB of your mobile data"
tap "Download"
tells "has arrived"
check(phone.calls()[#phone.calls()].name == "InstallApk")

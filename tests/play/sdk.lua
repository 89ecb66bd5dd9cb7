-- The phone's SDK: the launch waits for it, and the scripts log in, pay and log out through it.
seconds(1)
for _, line in ipairs(log()) do check(not line.text:find("StartAfterSDKInit", 1, true), "the launch did not wait for the SDK") end
wait("zq and zq.loginAsked", 60)

game [[
    heard = {}
    for _, name in ipairs { "SDK_LOGIN_SUCCESS", "SDK_LOGIN_FAIL", "SDK_LOGOUT_SUCCESS", "APPLICATION_QUIT" } do
        zq.listen(name, function(body) heard[name] = body or true end)
    end
    ZQ.AppFacade.gameManager:OnLoginByPlatform("Auto")
]]
check(not game("return heard.SDK_LOGIN_SUCCESS"), "the answer came inside the call")
wait("heard.SDK_LOGIN_SUCCESS")
check(game("return heard.SDK_LOGIN_SUCCESS") == "user=7;token=hidden")
for _, line in ipairs(log()) do check(not line.text:find("hidden", 1, true), "a login token was logged") end

game [[ZQ.AppFacade.gameManager:OnPayByPlatform("6", "item", "Sword", "", "order", "role", "Hero", "11", "Town", "user", "2", "30",
    "", "", "url", "", "", "", "")]]
local calls = phone.calls()
check(calls[#calls].name == "SDKPay" and #calls[#calls].arguments == 10)

phone.call("OnSDKLogout", "")
wait("heard.SDK_LOGOUT_SUCCESS")

-- Somebody sits at the phone: a login is refused, then granted, and a payment shows what it is for.
wait("zq and zq.loginAsked", 60)
phone.person(true)
game [[
    heard = {}
    for _, name in ipairs { "SDK_LOGIN_SUCCESS", "SDK_LOGIN_FAIL" } do
        zq.listen(name, function(body) heard[name] = body or true end)
    end
    ZQ.AppFacade.gameManager:OnLoginByPlatform("Auto")
]]
local function shown(part)
    for _, text in ipairs(texts()) do if text:find(part, 1, true) then return true end end
end
seconds(1)
check(shown "Log in?", "the phone asks nothing")
if os.getenv "PICTURES" then picture(os.getenv "PICTURES" .. "/phone_login.png") end
tap "No"
wait "heard.SDK_LOGIN_FAIL"
check(not game "return heard.SDK_LOGIN_SUCCESS")
game [[ZQ.AppFacade.gameManager:OnLoginByPlatform("Auto")]]
seconds(1)
tap "Yes"
wait "heard.SDK_LOGIN_SUCCESS"

game [[ZQ.AppFacade.gameManager:OnPayByPlatform("6", "item", "Sword", "", "order", "role", "Hero", "11", "Town", "user", "2", "30",
    "", "", "url", "", "", "", "")]]
seconds(1)
check(shown "item\nPay 6 in money for it?", "the payment isn't shown")
if os.getenv "PICTURES" then picture(os.getenv "PICTURES" .. "/phone_payment.png") end
tap "Yes"

-- What the bag buys: the server's order goes over the phone, and the server tells how the payment ended.
game [[
    zq.server.on("PAID", function(result) ended = result.paid end)
    zq.server.on("BAG", function(bag) herbs = 0 for _, item in ipairs(bag.items or {}) do herbs = herbs + (item.type == 2 and item.count or 0) end end)
    zq.server.connect("Anna")
]]
wait("herbs == 0", 30)
game "ui.open('bag')"
wait("zq.panels.bag.view", 10)
for _, answer in ipairs { "No", "escape", "Yes" } do   -- the back key says no, too, and reaches nothing below
    game "ended = nil zq.buy(2, true) zq.buy(2, true)"
    seconds(1)
    check(shown "Pay 12 in money for it?", "the order isn't shown")
    if answer == "escape" then key(answer) else tap(answer) end
    wait(answer == "Yes" and "ended == true and herbs == 1" or "ended == false and herbs == 0", 20)
    seconds(1)
    check(not shown "Pay 12 in money for it?", "two quick taps buy two")
    tap "OK"
    seconds(1)
end

-- The run's log file has it all.
game "print('the shop closes')"
local file = io.open(os.getenv("RUN_DATA") .. "/device/log/outLog_" .. os.date("%Y%m%d") .. ".log")
check(file and file:read("*a"):find("the shop closes", 1, true), "no log file of the day")

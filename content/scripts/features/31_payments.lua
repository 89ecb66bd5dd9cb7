-- Buying: the server makes out an order, the phone takes the payment, and the server tells how it ended.
--
--     zq.buy(2, true)    -- a healing herb, for the phone's money
--     zq.buy(2, false)   -- for silver coins: they are paid at once

local free = 0   -- when the next one may be bought: two quick taps buy one
function zq.buy(kind, money)
    local now = engine.Time.realTime
    if now >= free and zq.server.send("BUY", { type = kind, money = money }) then free = now + 5 end
end
zq.server.on("REFUSED", function(refused)
    if refused.code ~= "BUY" then return end
    free = 0
    zq.panels.fight.say("The server says: " .. refused.reason .. ".")
end)

zq.server.on("ORDER", function(order)
    free = engine.Time.realTime + 1
    local player = tostring(zq.server.id)
    ZQ.AppFacade.gameManager:OnPayByPlatform(tostring(order.price), order.name, order.name, "", order.id, player,
        zq.server.name, "1", "Lanternholm", player, "0", "1", "", "", "", "", "", "", "")
end)

zq.server.on("PAID", function(result)
    free = math.min(free, engine.Time.realTime + 1)
    local say = zq.panels.fight.say
    if result.paid then return say(result.name .. ": one more is in your bag.", "Thank you!") end
    say(result.name .. ": the payment was refused.")
end)

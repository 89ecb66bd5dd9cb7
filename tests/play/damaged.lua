-- A package whose splash picture, configuration, first scenes and town are damaged: the player reads what is wrong, and
-- gets as far as there is something to play.
frames(2)
local function told(what) return table.concat(texts(), "\n"):find(what, 1, true) ~= nil end
check(told("splash.scene"), "nobody tells that the splash scene is damaged")
wait("zq and zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
check(told("splash.scene") and told("Init.scene:2"), "nobody tells what is damaged")
tap("Notice/Strip")
frames(2)
check(not told("Init.scene"), "the notice stayed")
tap("Your name")
write("Anna")
frames(2)
tap("Enter the town")
wait("zq.maps.problem", 20)
seconds(1)
check(told("This place can't be shown"), "nobody tells why the town doesn't come")

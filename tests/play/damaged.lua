-- A package whose splash picture, configuration and first scenes are damaged: the player reads what is wrong, and gets in.
frames(2)
local function told(what) return table.concat({ texts() }, "\n"):find(what, 1, true) ~= nil end
check(told("splash.scene"), "nobody tells that the splash scene is damaged")
wait("zq and zq.loginAsked and zq.panels.login.view", 60)
seconds(0.5)
check(told("splash.scene") and told("Init.scene:2"), "nobody tells what is damaged")
tap("Notice/Strip")
frames(2)
check(not told("Init.scene"), "the notice stayed")
tap("Your name")

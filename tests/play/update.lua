-- Since the last start the server has another script, another picture, and a bundle less. This start ends at the login
-- with all three, and fetches nothing else.
wait("zq.loginAsked", 60)
check(game "return zq.news == 'fresh'", "the changed script did not run")
local width = game [[return ZQ.AppFacade.resManager:LoadAsset("icons/faces/smile.png", engine.Texture, 0).asset.width]]
check(width == 8, "the changed picture was not read: it is " .. width .. " wide")
check(game [[return ZQ.AppFacade.resManager:LoadAsset("icons/portraits/golem.png", engine.Texture, 0).asset == nil]],
      "a bundle that the server has no more was read")

local fetched = {}
for line in io.lines(os.getenv("RUN_DATA") .. "/updates.log") do
    local name = line:match("SmallBundles/(%S+)") or line:match("lua64patch/(%S+)")
    if name then table.insert(fetched, name) end
end
table.sort(fetched)
local wanted = "bundles features/99_news.lua icons/faces.bundle"
check(table.concat(fetched, " ") == wanted, "it fetched " .. table.concat(fetched, " "))

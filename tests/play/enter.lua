-- A player types a name and enters the town. Cut lines don't send her away; logged out she stands before the login again, and keeps her things.
wait("zq.loginAsked", 60)
seconds(1)
tap("Your name") write("安娜") frames(2)
tap("Enter the town")
wait("zq.maps.progress == 1", 120)
wait("not zq.panels.scenery.view", 5)
check(game "return zq.me.eModel.modelView:IsAllTaskFinished()", "the town is shown without its player")
frames(2)
picture(os.getenv("RUN_DATA") .. "/town.png")
check(game("return engine.SceneObject.FindTagged('MainCamera') ~= nil"), "no camera in the town")

-- Frozen she keeps her face: the coarse body that throws her shadow stays out of sight.
local function material(part)   -- whatever she wears
    return game([[
        for _, shown in ipairs(zq.me.eModel.modelView.object:GetComponentsBelow(engine.Renderer)) do
            if shown.object.name:find(...) then return shown.sharedMaterial.name end
        end
    ]], part)
end
game "zq.send('SLOWDOWN_MODEL', { id = zq.me.id, duration = 1 })"
frames(1)
picture(os.getenv("RUN_DATA") .. "/frozen.png")
check(material "_trunk$" == "SpecialStateMat", "she isn't frozen: " .. tostring(material "_trunk$"))
check(material "_shadow$" == "Def_Shadow", "her shadow's body shows " .. tostring(material "_shadow$"))

-- What the client's own parts wait for, no script takes from them.
game [[
    host = engine.SceneObject.New("host"):AddComponent(DynamicScene.Example)
    zq.send("MAIN_PLAYER_CREATE", zq.me.eModel.model)
    followed = host.mainPlayerTrans ~= nil
    engine.SceneObject.DestroyNow(host.object)
]]
check(game "return followed", "a streaming host doesn't hear of the player")

-- Ten times the line is cut: she sits on her stag, everybody is there, and the town isn't loaded again.
game [[
    back, scenes = 0, 0
    zq.server.on("connected", function() back = back + 1 end)
    zq.listen("CHANGE_SCENE", function() scenes = scenes + 1 end)
    function people() local list = {} for id in pairs(zq.actors) do list[#list + 1] = tostring(id) end table.sort(list) return table.concat(list, " ") end
    zq.ride()
]]
wait("zq.me.mount", 10)
local people = game "me = zq.me return people()"
for cut = 1, 10 do
    game "zq.server.send('LEAVE', { reset = true })"
    wait("back == " .. cut, 20)
    frames(5)
    check(game "return scenes == 0 and zq.me == me and zq.me.mount ~= nil", "the game began anew")
    check(game "return people()" == people, "others are there than before")
end

-- What she has found is hers after the next login, too.
game [[
    carried = 0
    zq.server.on("BAG", function(bag) carried = 0 for _, item in ipairs(bag.items) do carried = carried + item.count end end)
]]
game "for _, actor in pairs(zq.actors) do if actor.object then zq.me:walkUpTo(actor) break end end"
wait("carried > 2", 10)
game "zq.me:stand()"
seconds(1)   -- another thing may have lain there, which the server hasn't answered yet
local carried = game "return carried"
game "zq.logOut() carried = 0"
wait("zq.panels.login.view", 20)
seconds(1)
picture(os.getenv("RUN_DATA") .. "/login.png")
tap("Enter the town")
wait("carried == " .. carried, 20)
check(#log("exception") == 0, "a script failed")

-- Fifty lamps come over five frames out of a pool, go back, and in the end nothing of them is left.
wait("zq.loginAsked", 60)

game [[
    lamps, home = {}, engine.SceneObject.New("Lamps")
    local load = Framework.ResourceManager.LoadAsset("models/town/lamp.glb", engine.SceneObject)
    assert(not load.isError, load.error)
    template = load
]]
frames(1)
game [[
    for i = 1, 50 do
        lamps[i] = Framework.ResourceManager.InstantiateAsync("models/town/lamp.glb", home.transform, false)
    end
]]
local counts = {}
for i = 1, 5 do
    counts[i] = game("return #home.children")
    frames(1)
end
check(table.concat(counts, " ") == "10 20 30 40 50", "they came as " .. table.concat(counts, " "))
check(loads().bundles["models/town/lamp.glb.bundle"].count >= 2)

game "for i = 1, 50 do Framework.ResourceManager.Recycle(lamps[i].sceneObject) end"
check(loads(true).pools.DefaultPool == 50)
check(game("return #home.children") == 0)
check(game [[ return Framework.ResourceManager.InstantiateAsync("models/town/lamp.glb", home.transform, false) == lamps[50] ]])

game "template:Dispose() engine.SceneObject.Destroy(home) Framework.ResourceManager.ClearPools()"
frames(1)
check(loads(true).bundles["models/town/lamp.glb.bundle"], "the bundle goes after its last asset")
seconds(1.1)
check(not loads().assets["models/town/lamp.glb"], "the template stayed")
seconds(1.1)
check(not loads().bundles["models/town/lamp.glb.bundle"], "its bundle stayed")
check(#log("exception") == 0, "a script or a component failed")

-- Torches burn on stone pillars before the ways out of the open lands.

local places = {   -- x, z
    valley = { { 76.4, 230.2 }, { 81.6, 230.2 }, { 124.6, 10.6 }, { 131.4, 10.6 }, { 196.8, 60.4 }, { 203.2, 60.4 } },
    cove = { { 132.6, 120 }, { 139.4, 120 } },
}

zq.listen("ENTERED", function(name)
    local map, root = ZQ.GlobalGenerator.mapCfgMgr, engine.SceneObject.FindActive("root")   -- goes with its map
    for _, at in ipairs(places[name] or {}) do
        local pillar = Framework.ResourceManager.Instantiate("models/town/wall_pillar.glb", root.transform, false)
        pillar.name = "Torch"
        pillar.transform.position = { x = at[1], y = map:GetHeight(at[1], 0, at[2]) - 0.1, z = at[2] }
        local solid = pillar:AddComponent(engine.BoxCollider)
        solid.size, solid.center = { x = 0.9, y = 2.4, z = 0.9 }, { x = 0, y = 1.2, z = 0 }
        local torch = Framework.ResourceManager.Instantiate("effect/prefabs/ambient/torch.prefab", pillar.transform, false)
        torch.transform.localPosition = { x = 0, y = 2.45, z = 0 }
    end
end)

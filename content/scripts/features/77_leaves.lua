-- Autumn trees of the open lands lose their leaves.

local function dress(place)
    if place.object.name == "tree_autumn" then
        local leaves = Framework.ResourceManager.Instantiate("effect/prefabs/ambient/leaves.prefab", place, false)
        leaves.name = "leaves"
        return
    end
    for i = 0, place.childCount - 1 do dress(place:GetChild(i)) end
end

zq.listen("ENTERED", function(map)
    local scenery = map ~= "town" and engine.SceneObject.FindActive("Scenery")
    if scenery then dress(scenery.transform) end
end)

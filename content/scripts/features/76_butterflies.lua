-- Butterflies of the valley, on ways that were drawn in content/generate/paths/butterflies.prefab: see docs/tools.md.

local ways = require "data.animalsPath.animals_butterfly_path"

--- Heights of a way count from the ground.
local function place(point)
    return { x = point[1], y = ZQ.GlobalGenerator.mapCfgMgr:GetHeight(point[1], 0, point[3]) + point[2], z = point[3] }
end

zq.listen("ENTERED", function(map)
    if map ~= "valley" then return end
    for _, way in ipairs(ways) do
        local butterfly = Framework.ResourceManager.Instantiate("models/land/butterfly.glb")
        butterfly.name = "butterfly " .. way.id
        local points = {}
        for i, point in ipairs(way.wayPoints) do points[i] = place(point) end
        butterfly.transform.position = points[#points]
        local wings = butterfly:AddComponent(engine.ClipPlayer)
        wings:AddClip(Framework.ResourceManager.LoadAsset("models/land/butterfly.glb", engine.ClipAsset).res, "fly")
        wings:Play("fly")
        local path = butterfly:AddComponent(engine.TweenPath)
        for _, name in ipairs { "duration", "delay", "ease", "loops", "loopType", "pathType", "pathResolution", "orientation", "lookAhead" } do
            path[name] = way[name]
        end
        path.closePath, path.wayPoints = way.closePath == 1, points
    end
end)

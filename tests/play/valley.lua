-- The valley is one ground: what is drawn, what casts hit and what GetHeight says agree wherever one can walk.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
game 'load = ZQ.AppFacade.resManager:LoadLevel("valley", false)'
wait("load.isDone", 120)
frames(3)
game [[
    map = ZQ.GlobalGenerator.mapCfgMgr
    ground = 2 ^ 0 + 2 ^ 10 + 2 ^ 16
    eye = engine.Camera.main
    engine.SceneObject.FindActive("Scenery"):SetActive(false)   -- leaves hide the ground
    for _, name in ipairs { "Props", "Grass", "Copies", "Flowers" } do engine.SceneObject.FindActive(name):SetActive(false) end
    -- Marks as small as a hand, five centimetres above (red) and below (green) the height of a place.
    local mesh = Framework.ResourceManager.LoadAsset("models/effects/quad.glb:quad", engine.Mesh).res
    marks = {}
    for side, color in ipairs { { r = 1, g = 0, b = 0, a = 1 }, { r = 0, g = 1, b = 0, a = 1 } } do
        local paint = engine.Material.Make("Kalvo/Standard/Unlit")
        paint:SetColor("_Color", color)
        paint:SetFloat("_Cull", 0)
        marks[side] = {}
        for i = 1, 25 do
            local mark = engine.SceneObject.New("Mark")
            mark.transform.localScale = { x = 0.077, y = 1, z = 0.077 }
            local shown = mark:AddComponent(engine.MeshRenderer)
            shown.mesh, shown.sharedMaterial, shown.castShadows = mesh, paint, false
            marks[side][i] = mark.transform
        end
    end
    -- Up to 25 places within a few metres of a spot: their points on the screen.
    function spread(x0, z0, random)
        local places = {}
        eye.orthographic, eye.orthographicSize = true, 4
        eye.transform.eulerAngles = { x = 90, y = 0, z = 0 }
        eye.transform.position = { x = x0, y = map:GetHeight(x0, 0, z0) + 9, z = z0 }
        zq.send("UPDATE_CAMERA_POS", { pos = { x = x0, y = 0, z = z0, w = 0 } })
        worst, meshWorst = worst or 0, meshWorst or 0
        for i = 1, 25 do
            local x, z = x0 + (random[2 * i - 1] - 0.5) * 12, z0 + (random[2 * i] - 0.5) * 6.4
            local height = map:GetHeight(x, 0, z)
            local hit = engine.Physics.Raycast({ x = x, y = height + 2, z = z }, { x = 0, y = -1, z = 0 }, 5, 2 ^ 10)
            local near = engine.Navigation.NearestPoint({ x = x, y = height, z = z }, 0.45)
            local walkable = near.hit and hit and hit.normal.y > 0.72 and height > 0.05
            if walkable then
                worst = math.max(worst, math.abs(hit.point.y - height))
                local across = math.sqrt((near.position.x - x) ^ 2 + (near.position.z - z) ^ 2)
                if across < 0.02 then meshWorst = math.max(meshWorst, math.abs(near.position.y - height)) end
                marks[1][i].position = { x = x - 0.06, y = map:GetHeight(x - 0.06, 0, z) + 0.05, z = z }
                marks[2][i].position = { x = x + 0.06, y = map:GetHeight(x + 0.06, 0, z) - 0.05, z = z }
                local a, b = eye:WorldToScreen(marks[1][i].position), eye:WorldToScreen(marks[2][i].position)
                places[#places + 1] = a.x places[#places + 1] = a.y places[#places + 1] = b.x places[#places + 1] = b.y
            else
                marks[1][i].position, marks[2][i].position = { x = 0, y = -50, z = 0 }, { x = 0, y = -50, z = 0 }
            end
        end
        return #places, places
    end
]]
local seed = 7
local function random() seed = (seed * 16807) % 2147483647 return seed / 2147483647 end
local asked, wrong = 0, {}
while asked < 1000 do
    local x, z, numbers = 24 + random() * 208, 24 + random() * 208, {}
    for i = 1, 50 do numbers[i] = random() end
    game("numbers = {...}", unpack(numbers))
    local count = game("count, places = spread(select(1, ...), select(2, ...), numbers) return count", x, z)
    if count > 0 then
        frames(1)
        for i = 1, count, 4 do
            local ax, ay, bx, by = game("local i = ... return places[i], places[i + 1], places[i + 2], places[i + 3]", i)
            local r, g = pixel(math.floor(ax), math.floor(ay))
            local r2, g2 = pixel(math.floor(bx), math.floor(by))
            asked = asked + 1
            if r < 180 or g > 90 or (g2 > 180 and r2 < 90) then wrong[#wrong + 1] = string.format("%.1f, %.1f: %d %d, %d %d", x, z, r, g, r2, g2) end
        end
    end
end
picture(os.getenv("RUN_DATA") .. "/marks.png")
local worst, meshWorst = game("return worst, meshWorst")
print(string.format("%d places: picture wrong at %d, collider off by %.3f m at most, navigation mesh by %.3f m", asked, #wrong, worst, meshWorst))
check(worst < 0.05, "collider and height differ")
check(meshWorst < 0.4, "the navigation mesh lies off")
check(#wrong == 0, "the picture shows other heights at " .. table.concat(wrong, "; "))

-- Baked light: by night the ground below a lamp shines, by day it doesn't.
game [[
    function over(x, z)
        eye.transform.position = { x = x, y = map:GetHeight(x, 0, z) + 9, z = z }
        zq.send("UPDATE_CAMERA_POS", { pos = { x = x, y = 0, z = z, w = 0 } })
        return math.floor(engine.Screen.width / 2), math.floor(engine.Screen.height / 2)
    end
]]
local function brightness(x, z)
    local column, row = game("return over(...)", x, z)
    frames(1)
    return (pixel(column, row))
end
for _, map in ipairs { "valley_night", "valley" } do
    game("ZQ.AppFacade.gameManager:SetLightMap(...)", map)
    local lamp, meadow = brightness(174, 47.5), brightness(160, 70)
    print(("%s: %d below the lamp, %d on the meadow"):format(map, lamp, meadow))
    check((lamp > meadow * 1.5) == (map == "valley_night"), "the lamp's light is wrong in " .. map)
end

-- The town lives while players are in it: its people move, chimneys smoke, the fountain sprays, and by night there are fireflies.

local chimneys = {   -- their tops, in the house's own space
    house_wide = { x = 2.2, y = 9.3, z = -0.9 }, tavern = { x = 2.2, y = 9.3, z = -0.9 }, house_tall = { x = -1.35, y = 8.9, z = -1.2 },
}
local meadows = { { x = -13, z = -19 }, { x = 13, z = -19 }, { x = 0, z = -24 }, { x = -5.5, z = -13 } }
-- The one who runs, round the back of the fountain and home before the houses.
local lap = {}
for i, at in ipairs {
    { 8.2, 1.8 }, { 5.6, 7 }, { 0, 8.4 }, { -5.6, 7 }, { -8.2, 1.8 }, { -9.3, 4 }, { -4.5, 9.4 }, { 0, 10 }, { 4.5, 9.4 }, { 9.3, 4 },
} do
    lap[i] = { x = at[1], y = 0, z = at[2] }
end

local fireflies

local function effect(name, parent)
    local object = Framework.ResourceManager.Instantiate("effect/prefabs/ambient/" .. name .. ".prefab", parent, false)
    object.name = name
    return object
end

--- From the moment of the clip that the level shows.
local function wake(person)
    local pose = person:GetComponent(engine.Pose)
    if not pose or not pose.clip then return end
    local player = person:AddComponent(engine.ClipPlayer)
    player:AddClip(pose.clip, "now")
    player:Play("now")
    player.time = pose.time
    if person.name ~= "Runner" then return end
    local path = person:AddComponent(engine.TweenPath)
    path.duration, path.loops, path.orientation = 11, -1, 1   -- for ever, looking ahead
    path.closePath, path.wayPoints = true, lap
end

local function live()
    local town, people = engine.SceneObject.FindActive("Town"), engine.SceneObject.FindActive("People")
    if not town or not people or not zq.me or town:Find("fireflies") then return end
    for _, thing in ipairs(town.children) do
        local top = chimneys[thing.name]
        if top then effect("chimney", thing.transform).transform.localPosition = top end
        if thing.name == "fountain" then
            local spray = effect("fountain", thing.transform).transform   -- where its water falls
            spray.localPosition, spray.localScale = { x = 0, y = -0.15, z = 0 }, { x = 1.5, y = 1.5, z = 1.5 }
        end
    end
    for _, person in ipairs(people.children) do wake(person) end
    fireflies = engine.SceneObject.New("fireflies")
    fireflies:SetParent(town, false)
    for _, at in ipairs(meadows) do effect("fireflies", fireflies.transform).transform.position = { x = at.x, y = 0, z = at.z } end
    fireflies:SetActive(zq.night.on)
end

zq.listen("ENTERED", function(map) if map == "town" then live() end end)
zq.listen("OWN_PLAYER", function() if zq.maps.name == "town" and not zq.maps.load then live() end end)

zq.extend(zq.night, "set", function(before, on, seconds)
    before(on, seconds)
    if fireflies and not engine.gone(fireflies) then fireflies:SetActive(on) end
end)

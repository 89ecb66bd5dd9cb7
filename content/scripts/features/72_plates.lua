-- Names above heads, and bars for who can be hurt: ZQ.Panel.TopLogo keeps them over their entity, as large at any distance.
--
--     zq.plates.refresh(actor)                       -- after its name or health changed
--     zq.plates.raise(actor, 2.9)                    -- metres above its feet, from now on
--     zq.Actor.plate = { class = ..., color = ... }  -- a kind without `plate` has none; `far`: metres from which it is hidden

local plates = { template = "gui/plates/figure.prefab" }
zq.plates = plates

local function look(kind, class, color, bar)
    kind.plate = { class = class, color = color, bar = bar }
end
look(zq.Player, ZQ.Panel.AvatarTopLogo, { r = 0.75, g = 0.93, b = 1, a = 1 }, { r = 0.42, g = 0.85, b = 0.5, a = 1 })
if zq.Monster then look(zq.Monster, ZQ.Panel.MonsterTopLogo, { r = 1, g = 0.85, b = 0.75, a = 1 }, { r = 0.95, g = 0.35, b = 0.3, a = 1 }) zq.Monster.plate.far = 24 end
look(zq.Drop, DropItemTopLogo, { r = 1, g = 0.93, b = 0.6, a = 1 })
look(zq.Portal, ZQ.Panel.TopLogo, { r = 0.62, g = 0.96, b = 0.88, a = 1 })   -- where it leads
zq.Drop.plate.far, zq.Drop.topLogoOffset = 10, 0.6

function plates.refresh(actor)
    local logo, look = actor.logo, actor.plate
    if not logo or engine.gone(logo) then return end
    for _, text in ipairs { "Shade", "Name" } do ui.part(logo, "Scaler/" .. text, engine.Text).text = actor.name or "" end
    local name = ui.part(logo, "Scaler/Name", engine.Text)
    name.color = look.color
    logo.stackWidth = math.max(name.preferredWidth, 100) + 16   -- none covers another
    local health = look.bar and actor.maxHealth and actor.maxHealth > 0
    ui.part(logo, "Scaler/Bar"):SetActive(health or false)
    if not health then return end
    local fill = ui.part(logo, "Scaler/Bar/Fill", engine.Image)
    fill.color, fill.fillAmount = look.bar, actor.health / actor.maxHealth
end

function plates.raise(actor, height)
    actor.topLogoOffset = height
    if actor.logo and not engine.gone(actor.logo) then actor.logo:SetLuaToplogoHeight(actor) end
end

-- What stands before a plate never cuts it in two: behind a house it is hidden as a whole.
local houses = 1024
local shown = {}   -- the plates of others
function plates.hideBehindHouses(logo) shown[logo] = true end

local due = 0
engine.onLateFrame:Add(function()
    local camera, now = engine.Camera.main, engine.Time.time
    if not camera or now < due then return end
    due = now + 0.1
    local eye = camera.transform.position
    for logo in pairs(shown) do
        if engine.gone(logo) then shown[logo] = nil
        elseif logo.object.activeSelf then
            local at = logo.transform.position
            local way = { x = at.x - eye.x, y = at.y - eye.y, z = at.z - eye.z }
            local far = math.sqrt(way.x ^ 2 + way.y ^ 2 + way.z ^ 2)
            logo.scalerTransform.object:SetActive(not engine.Physics.Raycast(eye, way, far, houses))
        end
    end
end)

--- `thing`: the transform of what is no entity, such as an item on the ground.
function plates.add(actor, thing)
    if not actor.plate then return end
    local root = ZQ.AppFacade.uiManager.ui3DRoot
    local object = Framework.ResourceManager.Instantiate(plates.template, root.transform, false)
    if not object then return end
    actor.topLogoOffset = actor.topLogoOffset or 1.8
    actor.logo = object:AddComponent(actor.plate.class)
    if actor.plate.far then actor.logo.visibleInFar, actor.logo.visibleFar = false, actor.plate.far end
    actor.logo:Init(actor.eModel, false)
    if thing then actor.logo:SetLuaProperty { trans = thing, topLogoOffset = actor.topLogoOffset } end
    if actor ~= zq.me then plates.hideBehindHouses(actor.logo) end
    plates.refresh(actor)
end
function plates.remove(actor)
    if actor.logo and not engine.gone(actor.logo) then engine.SceneObject.Destroy(actor.logo.object) end
    actor.logo = nil
end

zq.listen("BLOW_LANDS", function(blow) plates.refresh(blow.target) end)

-- Everybody who comes gets one, and takes it along.
zq.extend(zq.Actor, "create", function(before, self, spawn)
    before(self, spawn)
    plates.add(self)
end)
zq.extend(zq, "despawn", function(before, id, died)
    if zq.actors[id] then plates.remove(zq.actors[id]) end
    before(id, died)
end)

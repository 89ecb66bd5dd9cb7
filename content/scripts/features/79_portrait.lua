-- The card with the own health shows the face that one wears: a photo, taken anew whenever the figure has changed.

local fight, photo = zq.panels.fight, nil

local function show()
    if not photo or not fight.view or engine.gone(fight.view) then return end
    ui.part(fight.view, "Me/Face/Photo/Shown", engine.RawImage).texture = photo
    ui.part(fight.view, "Me/Face/Photo"):SetActive(true)
end

local function take(entity)
    local head = entity:GetBone("Bip001 Head")   -- not that of what carries it
    if not head then return end
    photo = photo or engine.Texture.Make(128, 128)
    local at, yaw = head.position, entity.positionAgent.transform.eulerAngles.y + 18
    local object = engine.SceneObject.New("Photographer")
    object.transform.position = { x = at.x + 1.5 * math.sin(math.rad(yaw)), y = at.y + 0.25, z = at.z + 1.5 * math.cos(math.rad(yaw)) }
    object.transform.eulerAngles = { 4, yaw + 180, 0 }
    local camera = object:AddComponent(engine.Camera)
    camera.fieldOfView, camera.target = 26, photo
    camera.nearPlane, camera.farPlane = 1.1, 2.2   -- without what is before the head, as a mount's, and behind it
    camera.clear, camera.background = 2, { r = 0.86, g = 0.62, b = 0.42, a = 1 }
    local lamp = object:AddComponent(engine.Light)
    lamp.type, lamp.range, lamp.intensity = 2, 4, 1.6
    camera:Render()
    engine.SceneObject.Destroy(object)
end

zq.extend(zq.Me, "onModelLoaded", function(before, self)
    before(self)
    local entity = self.eModel
    engine.start(function()
        repeat   -- nobody is to be seen while parts are on their way, before the wardrobe's mirror, and with the back to a wall
            engine.wait(0.5)   -- it stands as it stands
            if engine.gone(entity) then return end
        until entity.modelView:IsAllTaskFinished() and not zq.panels.wardrobe.figure and zq.camera.hides ~= entity
        take(entity)
        show()
    end)
end)
zq.extend(fight, "onCreate", function(before, self, view)
    before(self, view)
    show()
end)

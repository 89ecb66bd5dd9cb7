-- The wardrobe: what the player's figure wears, its hair, what it carries, and how it stands. Kept on the device.

local prefs, carry = ZQ.Utility.PrefsUtil, require "cfg.cfg_weapons"
local outfits = { { "Wanderer", 101 }, { "Star mage", 102 }, { "Guard", 103 } }

local weapons = {
    { "None", carry.none }, { "Sword", carry.sword }, { "Sword, shield", carry.sword_and_shield }, { "Great sword", carry.great_sword, errand = 3 },
    { "Staff", carry.staff }, { "Two swords", carry.two_swords },
}
-- How far its things are refined, and flames round wrists, belt and ankles.
local shine = { { "Plain", 0 }, { "Fine", 1 }, { "Royal", 2 }, { "Of the stars", 3, errand = 5 }, { "Of fire", 2, "ModEff_fire", errand = 6 } }
local hair = {
    { "Own", false }, { "Chestnut", { 0.45, 0.22, 0.12, 1 } }, { "Gold", { 0.95, 0.74, 0.34, 1 } }, { "Copper", { 0.82, 0.36, 0.16, 1 } },
    { "Night", { 0.13, 0.12, 0.2, 1 } }, { "Sea", { 0.2, 0.55, 0.62, 1 } }, { "Rose", { 0.9, 0.45, 0.58, 1 } },
}
local ownHair = { [101] = { 0.56, 0.31, 0.17, 1 }, [102] = { 0.94, 0.76, 0.39, 1 }, [103] = { 0.42, 0.29, 0.24, 1 } }   -- by head
local poses = {
    { "Stands", "idle" }, { "On guard", "fight_idle" }, { "Greets", "idle_p" }, { "Walks", "walk" }, { "Runs", "run" }, { "Strikes", "skill1" },
    { "Casts", "skill4" }, { "Flies", "fly_idle" }, { "Swims", "swim" },
}
-- What can be chosen: name on the panel, key in what is kept, choices. Some are to be earned by an errand: by so many of them.
local rows = {
    { "Head", "head", outfits }, { "Body", "body", outfits }, { "Arms", "arm", outfits }, { "Legs", "leg", outfits }, { "Feet", "foot", outfits },
    { "Hair", "hair", hair }, { "Shine", "shine", shine }, { "Weapon", "weapon", weapons },
    { "In hand", "drawn", { { "No", false }, { "Yes", true } } }, { "Wings", "back", { { "No", false }, { "Yes", true } } }, { "Pose", "pose", poses },
}

local wardrobe = { chosen = {}, earned = {} }   -- `earned`: errand → what it gives, as one finds it here
zq.panels.wardrobe = wardrobe
for _, row in ipairs(rows) do
    for _, choice in ipairs(row[3]) do if choice.errand then wardrobe.earned[choice.errand] = ("%s \"%s\""):format(row[1], choice[1]) end end
end

--- Where a choice is kept: each of the players on this device has his own.
local function kept(key) return ("wardrobe of %s: %s"):format(tostring(zq.server.name), key) end
function wardrobe.used() return prefs.GetInt(kept "used", 0) == 1 end
local function recall()
    for _, row in ipairs(rows) do
        wardrobe.chosen[row[2]] = math.min(prefs.GetInt(kept(row[2]), row[2] == "weapon" and 2 or 1), #row[3])
    end
end
recall()
zq.extend(zq.server, "connect", function(before, ...)
    before(...)
    recall()
end)

function wardrobe.value(key, chosen)
    for _, row in ipairs(rows) do
        if row[2] == key then return unpack(row[3][(chosen or wardrobe.chosen)[key]] or row[3][1], 2) end
    end
end

--- As scripts describe a figure; the world shows players by it, too. `chosen`: another player's choices.
function wardrobe.description(chosen)
    local function value(key) return wardrobe.value(key, chosen) end
    local level, effect = value("shine")
    local model = { physique = 1, eyeball = 1, intensifyLvList = {}, addCountList = {}, effectEquipNow = {} }
    for _, key in ipairs { "head", "body", "arm", "leg", "foot" } do
        model[key] = value(key)
        if key ~= "head" then model.intensifyLvList[key], model.addCountList[key] = level, level > 0 and 1 or 0 end
    end
    for _, key in ipairs { "body", "arm", "foot" } do model.effectEquipNow[key] = effect end
    model.hasGuild = model.head == 102   -- in the world the star mages' rune floats over who wears their hat
    local color = value("hair") or ownHair[model.head]   -- without one a figure keeps the last
    local function lit(amount, more) return { color[1] * amount + more, color[2] * amount + more, color[3] * amount + more, 1 } end
    model.hairColor = { hairColor = color, hairColor2 = lit(0.25, 0.75), hairSpecColor = lit(0.3, 0.12), hairSpecColor2 = lit(0.1, 0.04) }
    local held, nothing = value("weapon"), { modelId = 0 }
    local carried = { isEquip = true, needEquipModel = true, held[1] or nothing, held[2] or nothing, value("back") and carry.wings or nothing }
    return { modelInfo = model, weaponsInfo = carried }
end

--- Until something is chosen it shows what the own player came with.
function wardrobe:begin()
    if not zq.me or wardrobe.used() then return end
    for _, key in ipairs { "head", "body", "arm", "leg", "foot" } do self.chosen[key] = zq.me.model - 100 end
    self.chosen.weapon = zq.me.model == 102 and 5 or 2
    for key, choice in pairs(zq.me.look or {}) do self.chosen[key] = choice end
end

local peace = 0   -- when the last fight is over
zq.server.on("HIT", function(hit)
    local me = zq.me and zq.me.id
    if hit.damage > 0 and (hit.attacker == me or hit.target == me) then peace = engine.Time.time + 6 end
end)
--- Nobody dresses in a fight.
function wardrobe.visit()
    if zq.me and zq.me.target or engine.Time.time < peace then return zq.panels.fight.say("Not in the middle of a fight.") end
    ui.open("wardrobe")
end

function wardrobe:onCreate(view)
    self:begin()
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    for _, row in ipairs(rows) do
        local line = ui.add(view, "wardrobe/row", "Window/Rows")
        ui.part(line, "Name", engine.Text).text = row[1]
        local function step(by)
            local key, count = row[2], #row[3]
            self.chosen[key] = (self.chosen[key] - 1 + by) % count + 1
            local choice = row[3][self.chosen[key]]
            local missing = choice.errand and not zq.errands.earned(choice.errand) and zq.errands.list[choice.errand].title
            if not missing then prefs.SetInt(kept(key), self.chosen[key]) end   -- else only the mirror shows it
            ui.part(line, "Value", engine.Text).text = missing and ("<color=#A08070>%s: locked</color>\n<size=15>%s</size>"):format(choice[1], missing) or choice[1]
            if by == 0 then return end
            prefs.SetInt(kept "used", 1)
            self:dress(key == "pose")
        end
        ui.onClick(line, "Back", function() step(-1) end)
        ui.onClick(line, "Next", function() step(1) end)
        step(0)
    end
    self:enter(view)
end

--- Whoever is near would stand before the mirror, and so would things that lie about. The own player is there as a figure.
local function showWorld(shown)
    for _, actor in pairs(zq.actors) do
        if actor.object and not engine.gone(actor.object) then actor.object:SetActive(shown) end
        if actor.show then actor:show(shown) end
    end
end

--- Where the figure stands: in the town before its finest houses, elsewhere near the player, on level ground and with nothing
--- before or behind it.
local function stand()
    if zq.maps.name == "town" or not zq.me then return { x = -2, y = 0, z = -12.6 } end
    local me, best, least = zq.me.eModel, nil, 1e9
    local from = me:GetClientPos()
    for i = 0, 80 do   -- a spiral
        local away, turn = 0.8 * math.sqrt(i), 2.4 * i
        local x, z = from.x + away * math.sin(turn), from.z + away * math.cos(turn)
        local low = me:GetMapHeight(x + 0.85, from.y, z - 3.8)   -- the camera's
        local y = low
        for side = 0, 360, 45 do   -- round the mirror
            local height = me:GetMapHeight(x + 1.4 * math.sin(math.rad(side)), from.y, z + 1.4 * math.cos(math.rad(side)))
            low, y = math.min(low, height), math.max(y, height)
        end
        local rough = y - low
        for ahead = -3.8, 2.2, 1.5 do   -- no casts: they don't meet what they begin in
            local place = { x = x + 0.85, y = y + 1.5, z = z + ahead }
            if #engine.Physics.OverlapSphere(place, 1, me.cameraView:GetCameraColliderLayer()) > 0 then rough = rough + 1 end
        end
        rough = rough + math.max(0, math.abs(y - from.y) - 3)   -- on no roof
        rough = rough + away * 0.03   -- rather near
        if rough < least then best, least = { x = x, y = y, z = z }, rough end
    end
    return best
end

--- The figure has a camera of its own.
function wardrobe:enter(view)
    self.stand = engine.SceneObject.New("Wardrobe")   -- all but the figure stand on it
    self.stand.transform.position = stand()
    self.figure = figures.show(self.description(), self.stand.transform.position, 180)
    self:dress(true)
    local figure = self.figure
    engine.start(function()   -- others may come at any time
        while self.figure == figure do
            showWorld(false)
            engine.wait()
        end
    end)
    local eye = engine.SceneObject.New("Wardrobe camera")
    eye:SetParent(self.stand, false)
    eye.transform.localPosition, eye.transform.localEulerAngles = { x = 0.85, y = 1.2, z = -3.8 }, { x = 6, y = 0, z = 0 }
    local camera = eye:AddComponent(engine.Camera)
    camera.fieldOfView, camera.cullingMask, camera.enabled = 32, -33, false
    eye.tag = "MainCamera"
    local display = eye:AddComponent(DisplayController)
    display.minFov, display.maxFov = 14, 40
    display:AddAvatarTransform({ index = 0, transform = self.figure.object.transform })
    self.camera, self.made = camera, {}
    local pan, input = ui.part(view, "Turn", Glimora.Panel.TouchPan), ZQ.AppFacade.inputManager
    pan.actionDrag = function(delta) input:InGameAvaterDrag(delta) end
    pan.actionZoom = function(amount) input:InGameCameraZoom(amount * -40) end
    self:unveil(view)
end

--- A curtain hides the world until figure and mirrors are there; then the world's camera rests.
function wardrobe:unveil(view)
    local picture, figure, patience = ui.part(view, "Glow", engine.RawImage), self.figure, engine.Time.time + 3
    engine.start(function()
        while figure.object and not figure.view:IsAllTaskFinished() and engine.Time.time < patience do engine.wait() end
        if not figure.object then return end
        self.worldCamera = engine.Camera.main
        if self.worldCamera then self.worldCamera.enabled = false end
        self.camera.enabled = true
        self:polish()
        for _ = 1, 3 do engine.wait() end   -- the mirrors get their pictures, and the glow its own
        if not figure.object or engine.gone(view) then return end
        picture.texture, picture.color = self.glow.secRT, { r = 1, g = 1, b = 1, a = 1 }
        ui.part(view, "Wait"):SetActive(false)
    end)
end

--- A mirror under its feet, and a glow around what shines: the picture with it lies behind the panel.
function wardrobe:polish()
    local plain, camera = Framework.ResourceManager.LoadAsset("level/town/plain.asset"), self.camera
    local floor = Framework.ResourceManager.Instantiate("models/town/pond_water.glb", self.stand.transform, false)
    local place = floor.transform
    place.localPosition, place.localScale = { x = 0, y = 0.02, z = 0 }, { x = 0.62, y = 1, z = 0.62 }
    local shown = floor:GetComponentBelow(engine.MeshRenderer)
    self.made = { engine.Material.Make("UI/MirrorFloor") }   -- goes with the mirrors
    shown.sharedMaterial, shown.castShadows = self.made[1], false
    local eye = engine.SceneObject.New("Wardrobe mirror")
    eye:SetParent(self.stand, false)
    local below = eye:AddComponent(engine.Camera)
    below.cullingMask, below.farPlane = -33, 40
    eye:AddComponent(CameraPostProcess).profile = plain.res
    local mirror = floor:AddComponent(UIInverted)
    mirror.mainCamera, mirror.reflectCamera, mirror.waterPoint, mirror.clipPlaneOffset = camera, below, place, 0
    below.enabled = false   -- it would draw its first frame on the screen: the mirror has no picture for it yet
    engine.start(function()
        engine.wait()
        if not engine.gone(below) then below.enabled = true end
    end)
    local behind = self:hang()
    self.glow = camera.object:AddComponent(UIBloom)
    self.glow.threshold, self.glow.intensity = 0.9, 1.6
    engine.start(function()
        while not engine.gone(camera) do
            below.fieldOfView, behind.fieldOfView = camera.fieldOfView, camera.fieldOfView
            engine.wait()
        end
    end)
end

--- A mirror behind the figure shows its back: the picture of a camera on the other side of the glass, which it answers.
function wardrobe:hang()
    local camera, frame = self.camera, Framework.ResourceManager.Instantiate("models/town/mirror_frame.glb", self.stand.transform, false)
    frame.transform.localPosition, frame.transform.localEulerAngles = { x = -1.1, y = 0, z = 0.9 }, { x = 0, y = 144, z = 0 }
    local glass = engine.SceneObject.New("Glass")
    glass:SetParent(frame, false)
    local plane = glass.transform   -- its upright axis looks out of the mirror
    plane.localPosition, plane.localEulerAngles = { x = 0, y = 1.1, z = 0.01 }, { x = 90, y = 0, z = 0 }
    local pane = engine.SceneObject.New("Pane")
    pane:SetParent(glass, false)
    pane.transform.localScale = { x = 0.9, y = 1, z = 1.8 }
    local shown, paint = pane:AddComponent(engine.MeshRenderer), engine.Material.Make("KTVM/Scene/Mirror")
    shown.mesh = Framework.ResourceManager.LoadAsset("models/effects/quad.glb:quad", engine.Mesh).res
    shown.sharedMaterial, shown.castShadows = paint, false
    local eye = engine.SceneObject.New("Behind the glass")
    eye:SetParent(glass, false)
    local behind, area = eye:AddComponent(engine.Camera), camera.pixelRect
    behind.target = engine.Texture.Make(math.ceil(area.width / 2), math.ceil(area.height / 2))
    self.made[2], self.made[3] = paint, behind.target
    behind.cullingMask, behind.fieldOfView, behind.farPlane = -49, camera.fieldOfView, 40
    eye:AddComponent(CameraPostProcess).profile = Framework.ResourceManager.LoadAsset("level/town/plain.asset").res
    paint:SetTexture("_MainTex", behind.target)
    local flip = eye:AddComponent(MirrorFlipCamera)
    camera.object:SetParent(glass, true)   -- both are turned within the mirror's space
    flip.mainCamera, flip.plane, flip.flipVertical = camera, plane, true
    behind.nearPlane = 4.5   -- nothing behind the glass, nor the frame
    for _, part in ipairs(frame:GetComponentsBelow(engine.MeshRenderer)) do part.object.layer = ZQ.Const.LayerDefine.LAYER_WATER end
    return behind
end

function wardrobe:dress(onlyPose)
    if not self.figure then return end
    local pose, drawn = wardrobe.value("pose"), wardrobe.value("drawn")
    self.figure.pose = pose == "run" and drawn and "fight_run" or pose
    if onlyPose then return figures.play(self.figure, self.figure.pose) end
    figures.change(self.figure, self.description())
    for slot = 0, 1 do self.figure.view:ChangeEquipState(slot, drawn) end
end

function wardrobe:onDestroy()
    recall()
    if self.figure then figures.remove(self.figure) end
    for _, made in ipairs { self.stand, unpack(self.made) } do engine.SceneObject.Destroy(made) end
    if self.worldCamera then self.worldCamera.enabled = true end
    showWorld(true)
    self.figure, self.stand, self.camera, self.glow, self.worldCamera = nil, nil, nil, nil, nil
end

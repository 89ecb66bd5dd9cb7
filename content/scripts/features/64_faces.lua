-- Faces. In the wardrobe a tap on the figure's brows, eyes, nose, cheeks, mouth or chin lights them up and changes them; the
-- own player wears that face in the world. Heads and eyes follow: into a near camera, and whom the player fights.

local wardrobe, prefs = zq.panels.wardrobe, ZQ.Utility.PrefsUtil
local parts = { "brows", "eyes", "nose", "cheeks", "smile", "chin" }

local faces = {}
zq.faces = faces

--- As the client reads it: how far each part is changed, in percent. Who smiles blushes.
function faces.own()
    local face = { morphs = {}, eyeColor = { 0.36, 0.62, 0.52, 1 }, mask0 = "pictures/face/make_up.png" }
    for _, part in ipairs(parts) do face.morphs[part] = prefs.GetInt("face_" .. part, 0) end
    face.mask0RColor = { 0.9, 0.5, 0.5, 0.6 }                              -- lips
    face.mask0BColor = { 1, 0.55, 0.5, face.morphs.smile / 100 * 0.6 }     -- cheeks
    return face
end

--- A figure's head and eyes follow from now on; what they follow, the view is told.
function faces.follow(model)
    if not model.lookAtView then
        local view = model.object:AddComponent(ZQ.FwGame.LookAtView)
        view.eyeballYaw, view.eyeballPitch = 4, 4   -- degrees; the irises have no more room
        model.lookAtView = view
    end
    return model.lookAtView
end

-- --- the wardrobe ---------------------------------------------------------------------------------------------------

zq.extend(wardrobe, "enter", function(before, self, view)
    before(self, view)
    local figure = self.figure
    local look = faces.follow(figure.view)
    look.inCameraCloseShot = true
    look:SetLookAtCamera(self.camera, 100, 0)
    figure.view:CreateFacialView():SetFacialInfo(faces.own())
    engine.start(function()
        while figure.object and not figure.view:IsAllTaskFinished() do engine.wait() end
        if figure.object then self:touchFace(ui.part(view, "Turn", Glimora.Panel.TouchPan)) end
    end)
end)

function wardrobe:touchFace(pan)
    local model, taps = self.figure.view, 0
    local object = Framework.ResourceManager.Instantiate("character/1/prefabs/1_touch.prefab")
    object.transform:SetParent(ZQ.Utility.TransformEx.FindRecursive(self.figure.root.transform, "Bip001 Head"), false)
    local touch = object:GetComponent(ZQ.FwGame.FacialTouch)
    model:BindFacialTouch(touch)
    self.touch = object
    touch.enabled = false
    pan.actionClick = function()
        local at = engine.Input.touchCount > 0 and engine.Input.GetTouch(0).position or engine.Input.mousePosition
        local region = touch:RayCast(at.x, at.y)
        local part = region and region:match("#(.+)")
        if not part then return end
        prefs.SetInt("face_" .. part, (prefs.GetInt("face_" .. part, 0) + 50) % 150)
        model:GetFacialView():SetFacialInfo(faces.own())
        if zq.me then zq.me.eModel:SetFacialInfo(faces.own()) end
        touch.enabled = true
        touch:SelectPart(region)
        taps = taps + 1
        local mine = taps
        engine.start(function()
            engine.wait(1.5)
            if taps == mine and not engine.gone(touch) then touch.enabled = false end
        end)
    end
end

--- The head that it hangs on is kept for the next figure.
zq.extend(wardrobe, "onDestroy", function(before, self)
    if self.touch then engine.SceneObject.Destroy(self.touch) end
    self.touch = nil
    before(self)
end)

-- --- the own player -------------------------------------------------------------------------------------------------

zq.extend(zq.Me, "onModelLoaded", function(before, self)
    before(self)
    self.eModel:SetFacialInfo(faces.own())
    faces.follow(self.eModel.modelView)
    self.eModel:SetLookAtCamera(true, 100, 0)
end)

engine.onFrame:Add(function()
    local me = zq.me
    if not me or me.target == me.watched then return end
    me.watched = me.target
    me.eModel:SetLookAtTarget(me.target and me.target.eModel.positionAgent.transform, 120, 15)
end)

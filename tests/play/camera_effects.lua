-- Shakes, waves, flashes, blur and temporal smoothing over the picture: each is seen, and is gone without a trace.
dofile "tests/play/support/steps.lua"
step(0.05)
resize(480, 270)
enter "Anna"
wait("zq.me and zq.me.eModel and not zq.panels.scenery.view", 120)
wait("zq.me.eModel.cameraView.isStopCal", 15)

-- Before the eye hangs a picture that doesn't move: what differs is the effect.
game [[
    zq.camera.held = true
    ZQ.AppFacade.uiManager.ui3DRoot.object:SetActive(false)   -- what people say is seen through it
    local card = engine.SceneObject.New("Card")
    local face = card:AddComponent(engine.MeshRenderer)
    face.mesh = Framework.ResourceManager.LoadAsset("models/effects/quad.glb:quad", engine.Mesh).res
    local paint = engine.Material.Make("Kalvo/Standard/Unlit")
    paint:SetTexture("_MainTex", Framework.ResourceManager.LoadAsset("pictures/login.png", engine.Texture).res)
    paint:SetFloat("_Cull", 0)
    face.sharedMaterial = paint
    card.transform.position, card.transform.localScale = { x = 0, y = 300, z = 0 }, { x = 8, y = 8, z = 8 }
    eye = engine.Camera.main
    view = zq.me.eModel.cameraView.transform
    view.position, view.eulerAngles = { x = 0, y = 303, z = 0 }, { x = 90, y = 0, z = 0 }
    on = eye.object
    effects = view.object:GetComponent(ZQ.FwGame.CameraEffectView)
]]
seconds(3)   -- until the place's name has been told
local function look()
    local seen = {}
    for x = 110, 330, 37 do for y = 70, 200, 31 do
        local r, g, b = pixel(x, y)
        seen[#seen + 1] = r + g + b
    end end
    return seen
end
local function off(a, b)
    local sum = 0
    for i = 1, #a do sum = sum + math.abs(a[i] - b[i]) end
    return sum / #a
end
local before, out = look(), os.getenv("RUN_DATA")
frames(10)
picture(out .. "/still.png")
check(off(before, look()) < 0.5, "the picture moves by itself")

for _, effect in ipairs {
    { "wave", "zq.send('SHOW_SCREEN_EFF_WAVE')", 2 },
    { "shake", "zq.send('CAMERA_SHAKE', 'hit')", 1 },
    { "flash", "ZQ.AppFacade.cutsceneManager:ScreenFlash(0, 0.6)", 1.5 },
    { "dark", "ZQ.AppFacade.cutsceneManager:ScreenFlash(1, 0.6)", 1.5 },
    { "blur", "effects:PlayRadialBlurLoop('rush')", 0.5, "effects:KillRadialBlurLoop()" },
    { "smoothing", "on:GetComponent(TAA).enabled = true", 0.5, "on:GetComponent(TAA).enabled = false" },
} do
    local name, begin, lasts, finish = unpack(effect)
    local most = 0
    game(begin)
    for i = 1, lasts / 0.05 do
        frames(1)
        local now = off(before, look())
        if now > most then most = now picture(out .. "/" .. name .. ".png") end
    end
    if finish then game(finish) end
    seconds(0.2)
    local left = off(before, look())
    print(("%s: %.1f while it lasts, %.2f afterwards"):format(name, most, left))
    check(most > 1, "nobody sees the " .. name)
    check(left < 0.5, "something is left of the " .. name)
end
for _, line in ipairs(log("exception")) do check(false, line.text) end

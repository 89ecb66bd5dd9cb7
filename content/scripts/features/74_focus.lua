-- In a conversation the speaker is sharp and all behind is blurred.
--
--     zq.focus.on(speaker)              -- a scene object
--     zq.focus.off()
--     zq.send("FOCUS", speaker)         -- the same; with nil it ends

local focus = {}
zq.focus = focus

function focus.on(speaker)
    local camera = engine.Camera.main
    if not camera then return end
    focus.off()
    local effect = camera.object:AddComponent(DepthOfFieldSimple)
    focus.blur = focus.blur or engine.Material.Make("Hidden/DepthOfField")
    effect.Mat = focus.blur
    effect.target, effect.range = speaker.transform, 0
    focus.effect = effect
end

function focus.off()
    if focus.effect then engine.SceneObject.Destroy(focus.effect) end
    focus.effect = nil
end

zq.listen("FOCUS", function(speaker)
    if speaker then focus.on(speaker) else focus.off() end
end)

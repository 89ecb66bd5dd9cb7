-- A word with somebody: over the own player's shoulder, the speaker sharp and all behind blurred.

return function(scene)
    local speaker = zq.talk.speaker
    local me, other = zq.me.eModel, speaker.eModel
    local function face(one, to)
        local at = to:GetClientPos()
        one:FaceToTarget { at.x, at.y, at.z }
    end
    other:StopMove()
    face(other, me)
    face(me, other)
    engine.wait(0.25)
    zq.focus.on(other.model)
    local away = zq.me:distance(speaker)
    local head = scene.place(0.05, 1.3, away)
    for i, text in ipairs(zq.talk.words(speaker.name)) do
        scene.say(speaker.name .. ": " .. text)
        local from, to = 0.62 - 0.08 * i, 0.54 - 0.08 * i
        scene.glide(scene.place(from, 1.62, -0.75 + 0.2 * i), scene.place(to, 1.58, -0.6 + 0.2 * i), head, head, 1.5 + #text / 18, 34, true)   -- time to read it
    end
end

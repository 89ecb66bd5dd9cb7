-- Sounds of the interface; their events are described in sounds/game.bank.
--
--     zq.sounds.play("event:/UI/ui_button_confirm")   -- at the ear

local sounds = {}
zq.sounds = sounds

function sounds.play(event)
    local good, problem = pcall(function() ZQ.AppFacade.audioManager:PlayOneShot(event) end)
    if not good then engine.warn(tostring(problem)) end
end

--- What the UIFmodEmitters of a panel name for something that happens to it.
function sounds.trigger(object, what)
    for _, emitter in ipairs(object:GetComponentsBelow(UIFmodEmitter)) do
        if emitter.trigger == what then sounds.play(emitter.Event) end
    end
end

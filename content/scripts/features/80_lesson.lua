-- The first lesson, when the first monster is near: every tap on the screen goes to the attack's button, and ends it.

local prefs = ZQ.Utility.PrefsUtil
local lesson = {}
zq.panels.lesson = lesson

local function done()
    prefs.SetInt("lessonFight", 1)
    if lesson.view and not engine.gone(lesson.view) then ui.close(lesson.view) end
end

function lesson:onCreate(view)
    local button = zq.panels.fight.view and ui.part(zq.panels.fight.view, "Slot5")
    if not button then return engine.start(function() engine.wait() done() end) end
    local filter = view.object:GetComponent(GuideEventFilter)
    filter:SetGuideTarget(button)
    filter.actionClick = function() engine.start(function() engine.wait() done() end) end   -- this tap ends first
end
function lesson:onShape()
    local function put(part, panel, there)
        local view = zq.panels[panel].view
        if view then ui.part(self.view, part).transform.position = ui.part(view, there).transform.position end
    end
    put("Shown", "fight", "Slot5")
    put("Says", "controls", "JoyStick/Home")
end
lesson.onEscape = done

--- Without a monster, or on the ground, there is nothing to learn: it waits for the next one, perhaps on another map.
local function putOff()
    local _, away = zq.targets.chosen()
    if away and not zq.me.fallen or engine.gone(lesson.view) then return end
    ui.close(lesson.view)
    lesson.asked = false
end

-- Who strikes by himself knows how.
zq.listen("BLOW_STRIKES", function(blow) if blow.attacker == zq.me then done() end end)

engine.onFrame:Add(function()
    if lesson.view then return putOff() end
    local target, away = zq.panels.fight.target, nil
    if not target or not zq.panels.fight.view or lesson.asked or prefs.GetInt("lessonFight", 0) == 1 then return end
    target, away = zq.targets.chosen()
    if not target or away > 9 or zq.me.target or zq.panels.scenery.view or zq.cutscene.run or zq.talk.busy() or zq.me.fallen or zq.errands.leads() or ui.covered() then return end
    lesson.asked = true
    ui.open("lesson", ui.BESIDE, "Common")
end)

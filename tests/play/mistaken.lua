-- Scripts describe entities wrongly, send them nowhere and end them at the worst moment: one error names the entity and
-- what is wrong, all others go on, and nothing half made stays.
dofile "tests/play/support/steps.lua"
resize(64, 40)
enter "Rowan"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
draw(false)
game [[
    Made = { modelId = 30001, registerActor = function(self, entity) self.eModel = entity end }
    Made.__index = Made
    function make(kind, actor)
        actor.position = actor.position or { x = 2, y = 0, z = -4 }
        ZQ.AppFacade.entityManager:CreateEntity(kind, setmetatable(actor, Made))
        return actor
    end
    wolf = make("Monster", { id = "9007199254740993" })
    function place() return ("%.1f %.1f"):format(wolf.eModel:GetClientPos().x, wolf.eModel:GetClientPos().z) end
]]
wait("wolf.eModel.animator", 20)

local seen = #log("error")
--- What a script does brings one error with these words, and the wolf is where it was.
local function mistake(text, ...)
    local good, problem = pcall(game, text)
    frames(3)
    local errors = log("error")
    local told = good and errors[#errors].text or problem
    check(#errors - seen == (good and 1 or 0), ("%s: %d errors"):format(text, #errors - seen))
    seen = #errors
    for _, word in ipairs { ... } do check(told:find(word, 1, true), ("%s: %s"):format(text, told)) end
    check(game "return place()" == "2.0 -4.0", text .. ": the wolf is at " .. game "return place()")
end
mistake("make('Wulf', { id = 6 })", 'no entity "Wulf"')
mistake("make('Monster', { id = 7, position = { x = 'far' } })", "id 7", '"position"', '"x"')
mistake("make('Monster', { id = 8, modelId = 'wolf' })", "id 8", '"modelId"', "wolf")
mistake("wolf.eModel:NaviTo { 0 / 0, 0, 0, 0 }", "9007199254740993", "no place")
mistake("wolf.eModel:ServerMoveTo(1 / 0, 0, 0, 0)", "9007199254740993", "no place")
mistake("wolf.eModel:NaviTo {}", "NaviTo", '"x"')
check(not game "return wolf.eModel:Moving()", "it moves to nowhere")
mistake("wolf.eModel:SetLayer(-1)", "-1")
mistake("zq.spawn { id = 10, name = 'Gate', kind = 'MONSTER', model = 30003 }", "Gate (10)", "no position")
mistake("zq.kind('GATE', {}) zq.spawn { id = 10, name = 'Gate', kind = 'GATE', position = {} }", "Gate (10)", "no `entity`")
mistake("zq.kind('MONSTER', {}, 1) zq.kind('MONSTER', {}, 1)", "second", "MONSTER1")
-- A speed that is no number, and a place beyond all maps: nothing hangs, nothing breaks.
game "wolf.eModel:SetMoveSpeed(0 / 0) wolf.eModel:StartMoveAnim() wolf.eModel:GetInstantMoveSkillPos({ 2, 0, -4 }, { 1e9, 0, 0, 0 }, 1)"
frames(3)

-- In each of their own calls.
game "ended = 0"
for _, call in ipairs { "registerActor", "onModelLoaded", "onModelChangeLoaded", "onSkillEnd", "MonsterMovingEff" } do
    game([[
        victim = make("Monster", { id = 9, [...] = function(self, entity)
            self.eModel = self.eModel or entity
            if not engine.gone(self.eModel) then ended = ended + 1 self.eModel:OnDestroyEntity() end
        end })]], call)
    wait("engine.gone(victim.eModel) or victim.eModel.animator", 20)
    game "if not engine.gone(victim.eModel) then victim.eModel:EnterSkillState() victim.eModel:ChangeState(1) end"
    game "if not engine.gone(victim.eModel) then victim.eModel:StartMoveAnim() end"
    frames(2)
    check(game "return engine.gone(victim.eModel)", call .. " doesn't end it")
end
check(game "return ended" == 5, "somebody ended twice")

-- A mount under its rider: he stands on his own feet, and may ride again.
for _ = 1, 2 do
    game "zq.ride()"
    wait("tostring(zq.me.eModel.skeletonView.skeletonRoot):find('HP_mount')", 20)   -- he sits
    game "zq.me.mount.eModel:OnDestroyEntity()"
    frames(3)
    check(game "return not engine.gone(zq.me.eModel.skeletonView.skeletonRoot)", "the rider's figure went with the mount")
    game "zq.ride()"
    wait("not zq.me.mount", 10)
end
check(#log("exception") == 0 and #log("error") == seen, "the others heard of it")

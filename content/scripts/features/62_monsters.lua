-- Monsters. One that is made like this needs nothing else; docs/new-monster.md makes another.

local Monster = zq.kind("MONSTER", { entity = "Monster", delayDie = 2500, dissolveDuration = 1 }, nil, zq.Walker)
zq.Monster = Monster

--- It falls, dissolves, and is gone.
function Monster:remove(died)
    if not died then return self.eModel:OnDestroyEntity() end
    local entity = self.eModel
    entity:StopMove()
    entity:SetAnimatorTrigger("die", true)
    entity:UpdateEntityDeadState(true)
    engine.start(function()
        engine.wait(self.delayDie / 1000)
        if not engine.gone(entity) then entity:OnDestroyEntity() end
    end)
end

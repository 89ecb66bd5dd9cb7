-- Whom the own player means: who was tapped, else who was chosen with the switch button, else the nearest who can be hurt.
--
--     local actor, away = zq.targets.chosen()     -- none: nobody is near; `away` in metres

local sight = 16   -- metres
local targets = {}
zq.targets = targets

local function canBeHurt(actor)
    return getmetatable(actor) ~= zq.Player and actor ~= zq.me and zq.actors[actor.id] == actor and actor.eModel and actor:lives()
end

--- Everybody who can be hurt and is near, the nearest first.
local function around()
    local list = {}
    for _, actor in pairs(zq.actors) do
        local away = canBeHurt(actor) and zq.me:distance(actor)
        if away and away < sight then list[#list + 1] = { actor = actor, away = away } end
    end
    table.sort(list, function(a, b) return a.away < b.away end)
    return list
end

function targets.chosen()
    local me = zq.me
    if not me or not me.eModel or engine.gone(me.eModel) then return end
    for _, wanted in ipairs { me.target or false, targets.aim or false } do
        if wanted and canBeHurt(wanted) then
            local away = me:distance(wanted)
            if away < sight or targets.locked then return wanted, away end
        end
    end
    targets.aim, targets.locked = nil, false
    local nearest = around()[1]
    if nearest then return nearest.actor, nearest.away end
end

--- The client's switch button was tapped.
function zq.Me:nextEnemy()
    local now, list, place = targets.chosen(), around(), 0
    for i, one in ipairs(list) do if one.actor == now then place = i end end
    if #list == 0 then return end
    targets.aim, targets.locked = list[place % #list + 1].actor, false
    if self.target then self.target = targets.aim end
end

--- What the client asks of a server, by name. Holding the switch button keeps the target, however near others come.
zq.Me.server = {
    lockTarget = function()
        targets.aim = targets.chosen()
        targets.locked = targets.aim ~= nil
    end,
}

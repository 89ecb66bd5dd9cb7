-- Who taps one of the town's people walks up to him and hears what he has to say (cfg/cfg_people.lua).
--
--     zq.talk.to(actor)

local words = require "cfg.cfg_people"
local near = 2.2   -- metres
local talk = {}
zq.talk = talk

--- Nose to nose, one would hide the other from the camera: a step back, as far as the way is free; and aside, if a friend
--- stands there, too.
local function makeRoom(me, actor)
    local from, away = me:GetClientPos(), zq.me:distance(actor)
    if away < 0.05 then return end
    local to = zq.me:placeBefore(actor, away > near - 0.5 and away or near)
    if math.abs(to.x - from.x) + math.abs(to.z - from.z) < 0.1 then return end
    to = me:GetMoveSkillPos({ from.x, from.y, from.z }, { to.x, from.y, to.z, me:GetFaceTo() })
    me:ForceSyncPosition2(to[1], to[2], to[3], to[4])
end

--- Friends who stand about would stand before the camera.
local function showFriends(shown)
    for _, actor in pairs(zq.actors) do
        if getmetatable(actor) == zq.Player and not actor.isNpc then actor:show(shown) end
    end
end

--- The server hears whom the player has heard out, though the line was cut meanwhile: until it has answered a heartbeat that
--- went after the word, he says it again when he is back.
local heardOut = nil   -- { id = , by = the own player's id, at = milliseconds }
local function tellServer() zq.server.send("TALK", { id = heardOut.id }) end
zq.server.on("HEARTBEAT", function(beat) if heardOut and beat.time > heardOut.at then heardOut = nil end end)
zq.server.on("connected", function(me) if heardOut and heardOut.by == me.id then tellServer() end end)
zq.server.on("REFUSED", function(refused)
    if refused.code == "TALK" then zq.panels.fight.say("The server says: " .. refused.reason .. ".") end
end)

function talk.to(actor)
    if zq.cutscene.run or talk.speaker then return end
    actor.later = actor.way
    actor:stand()
    talk.speaker, actor.goal = actor, nil
    engine.start(function()
        local own, me, patience = zq.me.id, zq.me.eModel, engine.Time.time + 8
        -- Who opens a panel meanwhile wants no talk.
        local function still()
            return zq.actors[actor.id] == actor and not actor.fallen and not engine.gone(me) and zq.me and not zq.me.fallen and not ui.covered()
        end
        while still() and zq.me:distance(actor) > near and engine.Time.time < patience do
            zq.me:goBefore(actor, near - 0.3)
            engine.wait(0.3)
        end
        if still() and zq.me:distance(actor) <= near + 0.3 then
            zq.me:stand()
            makeRoom(me, actor)
            showFriends(false)
            zq.cutscene.play("talk")
            while zq.cutscene.run do engine.wait() end
            showFriends(true)
            zq.focus.off()
            heardOut = { id = actor.id, by = own, at = engine.Time.realTime * 1000 }
            tellServer()
            zq.errands.spoken(actor.name)
        end
        talk.speaker = nil
        if actor.later then actor:moveTo(unpack(actor.later)) end
        actor.later = nil
    end)
end

--- Somebody speaks, or will in a moment: who has been helped up gives thanks.
function talk.busy() return talk.speaker ~= nil or talk.due ~= nil or zq.me ~= nil and zq.me.helps ~= nil end

--- What somebody says now: cfg/cfg_people.lua.
function talk.words(name)
    local texts = {}
    for _, line in ipairs(words[name] or { "..." }) do
        if type(line) == "string" then texts[#texts + 1] = line
        elseif zq.errands.done >= (line.from or 0) and zq.errands.done <= (line.to or 1e9) then texts[#texts + 1] = line[1] end
    end
    return texts
end

--- Who has been helped up has something to say, once he stands.
zq.server.on("HIT", function(hit)
    local actor = zq.actors[hit.target]
    if hit.attacker ~= zq.server.id or hit.damage >= 0 or not actor or not actor.isNpc then return end
    talk.due = actor
    engine.start(function()
        engine.wait(1.5)
        local me = zq.me
        while ui.covered() and zq.me == me and zq.actors[actor.id] == actor do engine.wait(0.3) end   -- he waits for a panel
        -- Who runs on or fights has no ear for him.
        if me and not me.fallen and not me.target and zq.actors[actor.id] == actor and me:distance(actor) < 5 and not ui.covered() then talk.to(actor) end
        talk.due = nil
    end)
end)

--- Who is spoken to waits, and goes on where the server wants him afterwards.
zq.extend(zq.Walker, "moveTo", function(before, self, to, speed)
    if self == talk.speaker then self.later = { to, speed } return end
    self.way = { to, speed }
    before(self, to, speed)
end)

zq.extend(zq.Me, "tapOn", function(before, self, actor)
    if not actor.isNpc then before(self, actor)
    elseif actor.fallen then self:help(actor)
    else talk.to(actor) end
end)

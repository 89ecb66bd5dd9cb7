-- Bert watches Anna, and follows her out of the town.
dofile "tests/play/support/steps.lua"
resize(320, 180)
step(0.1)
wait("zq.panels.login.view", 60)
game [[
    zq.quality.set("low")
    ZQ.Utility.PrefsUtil.SetInt("lessonFight", 1)   -- else the first monster takes every tap
    function anna() for _, actor in pairs(zq.actors) do if actor.name == "Anna" and actor.eModel then return actor end end end
    function here(map) return zq.maps.name == map and zq.maps.progress == 1 and zq.me and zq.me.eModel end
    struck, steps, longest = 0, 0, 0
    local onStrike = zq.Player.onStrike
    function zq.Player:onStrike(target, hit)
        if self == anna() then struck = struck + 1 end
        onStrike(self, target, hit)
    end
    -- How she moves on his screen: in steps, or does she jump?
    engine.onFrame:Add(function()
        local her = anna()
        local at = her and her.eModel:GetClientPos()
        if at and last and her == whose then
            local way = math.sqrt((at.x - last.x) ^ 2 + (at.z - last.z) ^ 2)
            if way > 0.01 then steps, longest = steps + 1, math.max(longest, way) end
        end
        last, whose = at and { x = at.x, z = at.z }, her
    end)
    zq.server.connect("Bert")
]]
local function arrive(map)
    wait(("here '%s' and not zq.panels.scenery.view"):format(map), 120)
    draw(false)
    frames(2)   -- a way that begins with the map would end at once
end
local function say(text) game("zq.server.send('SAY', { text = ... })", text) end

arrive "town"
wait("anna()", 120)
game "zq.me.eModel:NaviTo { 1, 0, -13, 0 }"   -- she waits for this
wait("anna().eModel:GetClientPos().x > 2", 60)
print(("Anna walked in %d steps, the longest %.1f m"):format(game "return steps, longest"))
check(game "return steps > 3 and longest < 2", "she jumps")
check(game "return anna().weaponsInfo[2].modelId == 2004 and anna().modelInfo.hairColor.hairColor[1] == 0.82", "she wears something else")
shot "bert1"
say "You walk"
wait("not anna()", 60)
game "zq.me.eModel:NaviTo { 0, 0, -25, 180 }"
arrive "valley"
wait("anna() and anna().mount", 60)
check(game "return zq.me:distance(anna())" > 0.5, "he stands in her")
say "You ride already"
game "zq.me.eModel:NaviTo { 136, 0, 34, 20 }"
wait("struck > 0", 60)
shot "bert2"
say "You fight"
wait("anna().mount and anna().mount.eModel", 60)
seconds(1)
shot "bert3"
say "You ride"
wait("not anna()", 60)
shot "bert4"
say "You are far away"
seconds(1)
print("Anna struck " .. game "return struck" .. " times, rode, and is gone")
check(#log("exception") == 0, "a script failed")

-- One walks into the town's tavern: its door creaks, music fills the room and is quieter outside, steps sound of wood, the
-- roof lets the camera see, and the town's own tune comes back.
dofile "tests/play/support/steps.lua"
resize(480, 270) step(0.1)
enter "Guest"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1 and not zq.panels.scenery.view", 120)
draw(false)
game [[
    me = zq.me.eModel
    zq.listen("MAINPLAYER_ISIN_OCCLUDER", function(below) belowRoof = below end)
    function there(z) return math.abs(me:GetClientPos().z - z) < 0.6 end
    function mute(bus, on) ZQ.AppFacade.audioManager:MuteAudio(on, "bus:/" .. bus) end
    engine.SceneObject.FindActive("fountain"):GetComponent(engine.AudioEmitter):Stop()
]]
local function stand(z)
    game("me:ForceSyncPosition2(0, 0, ..., 0)", z)
    seconds(2)
end
local function heard(length)
    record() seconds(length)
    return (recorded())
end

-- The door by itself: nobody walks, nothing plays.
game "mute('Music', true)"
stand(11.5)
local silence = heard(1)
game "me:ForceSyncPosition2(0, 0, 13.2, 0)"
local creak = heard(1.2)
check(creak > silence + 12, ("no door is heard: %.1f dB, silence has %.1f"):format(creak, silence))
game "mute('Music', false) mute('Effects', true)"

stand(11)
local outside = heard(3)
game "me:NaviTo { 0, 0, 17, 0 }"
wait("there(17)", 10)
seconds(1.5)
check(game "return belowRoof", "the roof hides who is in there")
local inside = heard(3)
check(inside > outside + 5, ("the music doesn't fill the room: %.1f dB, before the house %.1f"):format(inside, outside))
check(game "return ZQ.AppFacade.footstepsManager:getFootstepInfo(0, 17).material" == "wood", "the floor isn't of wood")
shot "inside"

game "me:NaviTo { 0, 0, 5, 0 }"
wait("there(5)", 10)
seconds(1.5)
check(not game "return belowRoof", "the roof stays away")
local town = heard(3)
check(town > outside, ("the town's tune doesn't come back: %.1f dB"):format(town))
smooth()

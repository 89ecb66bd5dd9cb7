-- Twice: who walks through an empty town and into the tavern hears the same each time, to the last sample.
dofile "tests/play/support/steps.lua"
resize(64, 40) step(1 / 32)   -- it is about sound; and so many frames make whole samples
enter "Listener"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
seconds(3)   -- its camera is there
game [[
    me = zq.me.eModel
    for _, camera in ipairs(engine.Camera.All()) do camera.cullingMask = 0 end
    fountain = engine.SceneObject.FindActive("fountain"):GetComponent(engine.AudioEmitter)
    fountain:Stop()
    zq.sounds.music(nil)
]]
game 'me:ForceSyncPosition2(0, 0, -9, 0)'
seconds(4)
game 'fountain:Play() zq.sounds.music("event:/Music/Town")'   -- both from their beginning
record()
for _, to in ipairs { { 0, -3 }, { 6, -6 }, { 10, 2 }, { 7, 8 }, { 1, 9 }, { 0, 12 }, { -6, 9 }, { -10, 0 }, { -5, -6 }, { 0, 11.5 }, { 0, 16 }, { 0, 19 }, { -1, 17.5 } } do
    game("local x, z = ... me:NaviTo { x, 0, z, 0 }", to[1], to[2])
    frames(5)
    while game "return me:NaviAgentActive()" do frames(1) end
end
seconds(5)
local file = os.getenv("RUN_DATA") .. "/walk.wav"
local loudness, peak = recorded(file)
local sum = io.popen("md5sum < " .. file)
print(("%.3f dB, %.3f dB at most, %s"):format(loudness, peak, sum:read()))
sum:close()
check(peak < -0.1, "it is cut off")

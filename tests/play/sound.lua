-- The town has music and steps, and its volumes count, also those of the last start.

dofile "tests/play/support/steps.lua"
resize(64, 40) step(0.1)   -- it is about sound: the picture is small, and comes seldom
enter "Listener"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
game [[ZQ.AppFacade.audioManager:MuteAudio(true, "bus:/Effects")]]   -- the fountain
check(game "return zq.quality.level" == "lowest", "the chosen quality of pictures is forgotten")
seconds(1)
record() seconds(2)
local kept = recorded()
game [[ZQ.AppFacade.audioManager:MuteAudio(false, "bus:/Effects")]]
game [[ZQ.Utility.PrefsUtil.SetFloat("Music", 1) zq.send("VOLUME_CHANGED", { name = "Music", value = 1 })]]
seconds(1)
record() seconds(4)
local music = recorded(os.getenv("PICTURES") and os.getenv("PICTURES") .. "/town.wav")
check(music > -40, "no music in the town: " .. music)
check(kept < music - 30, "the music that was silenced plays after a restart: " .. kept)

game [[ZQ.AppFacade.audioManager:MuteAudio(true, "bus:/Music")]]
seconds(1)
record() seconds(1)
local silence = recorded()
check(silence < music - 12, "the music goes on: " .. silence)

record()
game [[zq.me.eModel:PlayFootsteps("left")]]
seconds(0.3)   -- a single one may be the softest of them
game [[zq.me.eModel:PlayFootsteps("right")]]
seconds(0.3)
game [[zq.me.eModel:PlayFootsteps("left")]]
seconds(0.4)
check(recorded() > silence + 2, "no step is heard")

-- A thousand at once, and an event that isn't there: the game goes on, and nothing is louder than a speaker can be.
record()
game [[for i = 1, 1000 do zq.sounds.play("event:/UI/ui_coin") end zq.sounds.play("event:/Nothing")]]
seconds(1)
local _, peak = recorded()
check(peak <= 0.01, "it clips: " .. peak)

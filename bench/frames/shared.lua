-- What the plays of tools/frames begin with: dofile "bench/frames/shared.lua". Clients of older commits play them, too, so
-- they keep to what clients have had for long.

--- What a frame costs the processor, all threads together: the best of three rounds. Leaves a picture beside the log.
function cost(name)
    local function spent()
        local file = io.open "/proc/self/stat"
        local user, system = file:read "*a":match("^%d+ %b() " .. ("%S+ "):rep(11) .. "(%d+) (%d+)")
        file:close()
        return (user + system) * 10   -- milliseconds
    end
    local best = math.huge
    for _ = 1, 3 do
        local before = spent()
        frames(20)
        best = math.min(best, (spent() - before) / 20)
    end
    print(("FRAME %-16s %.1f"):format(name, best))
    picture(("%s/%s.png"):format(os.getenv("RUN_DATA"), name))
end

--- The screen that is measured; small and fast until then.
function begin()
    resize(1334, 750)
    seconds(0.5)
end
--- Lets the player run to a place nearby.
function run(x, z)
    check(game("local x, z = ... return zq.me.eModel:NaviTo { x, zq.me.eModel:GetMapHeight(x, 0, z), z, 0 }", x, z), "there is no way")
    seconds(0.5)
end

resize(320, 180)
wait("zq.loginAsked and zq.panels.login.view", 60)
game 'ZQ.Utility.PrefsUtil.SetInt("lessonFight", 1)'
seconds(0.5)
tap "Your name" write "Rowan" frames(2)
tap "Enter the town"
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
seconds(2)

-- A server that has gone mad sends as fast as the line takes it, again and again. The game goes on, and holds no more than
-- before. FLOOD_SECONDS plays it for longer.
dofile "tests/play/support/steps.lua"
resize(64, 40)
enter "Noah"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
game [[beats = 0 zq.server.on("HEARTBEAT", function() beats = beats + 1 end)]]

local function megabytes()
    for line in io.lines("/proc/self/status") do
        local size = line:match("VmRSS:%s*(%d+)")
        if size then return size / 1024 end
    end
end
-- The flood keeps to the clock on the wall.
local before, most, till = megabytes(), 0, os.time() + tonumber(os.getenv("FLOOD_SECONDS") or 30)
repeat
    seconds(1)
    most = math.max(most, megabytes())
until os.time() > till
local beats = game("return beats")
check(beats > 100000, "only " .. beats .. " messages came")
check(most < before + 250, ("the flood took %d MB"):format(most - before))

-- Still playing: words reach the others, and come back.
game [[zq.server.on("SAY", function(say) if say.text == "still here" then answered = true end end)]]
game [[zq.server.send("SAY", { text = "still here" })]]
wait("answered", 60)
print(("%d messages, %d MB more"):format(beats, most - before))

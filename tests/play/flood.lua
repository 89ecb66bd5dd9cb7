-- A server that has gone mad sends as fast as the line takes it, again and again, with ids that no number holds. They
-- arrive digit by digit, the game goes on, and holds no more than before. FLOOD_SECONDS plays it for longer.
dofile "tests/play/support/steps.lua"
resize(64, 40)
enter "Noah"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
game [[
    beats, ids, wrong = 0, 0, nil
    zq.server.on("HEARTBEAT", function() beats = beats + 1 end)
    local last, number
    zq.server.on("BUFFS", function(buffs)
        local id = buffs.id
        if zq.actors[id] then return end
        local text = tostring(id)   -- the server counts up from 4611686020000000000
        number = number and number + 1 or tonumber(text:sub(-8))
        if not wrong and (text ~= ("46116860200%08d"):format(number) or last and not (last < id)) then wrong = text .. " after " .. tostring(last) end
        last, ids = id, ids + 1
    end)
]]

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
local beats, ids, wrong = game("return beats, ids, wrong")
check(beats + ids > 100000, "only " .. beats + ids .. " messages came")
check(ids > 1000 and not wrong, ("of %d ids one arrived as %s"):format(ids, tostring(wrong)))
check(most < before + 250, ("the flood took %d MB"):format(most - before))

-- Still playing: words reach the others, and come back.
game [[zq.server.on("SAY", function(say) if say.text == "still here" then answered = true end end)]]
game [[zq.server.send("SAY", { text = "still here" })]]
wait("answered", 60)
print(("%d messages, %d ids beyond 2^62, %d MB more"):format(beats + ids, ids, most - before))

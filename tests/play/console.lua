-- A developer's terminal: what is typed runs in the game, and the answer comes back.
wait("zq and zq.loginAsked", 60)
local port
for _, line in ipairs(log()) do port = port or line.text:match("Debug Socket connected.- : (%d+)") end
check(port, "there is no console")
local function typed(text)
    local answer = os.getenv("RUN_DATA") .. "/answer"
    os.remove(answer)
    os.execute(("bash -c 'exec 3<>/dev/tcp/127.0.0.1/%s; echo \"%s\" >&3; timeout 20 sed \"/^>./q\" <&3 >%s.new; mv %s.new %s' &")
        :format(port, text, answer, answer, answer))
    for _ = 1, 2000 do
        local file = io.open(answer)
        if file then return file:read("*a") end
        os.execute "sleep 0.01"
        frames(1)
    end
end
check(typed("6 * 7") == "Glimora debug socket\r\n>42\r\n")
check(typed("zq.nothing.more"):find("attempt to index", 1, true))

-- The main loop stands still: the watchdog says where, and the console greets all the same.
local greeted = os.getenv("RUN_DATA") .. "/greeted"
game [[MainThreadDeadDetector.OnMethod("bag.sort")]]
frames(1)
os.execute(("bash -c 'sleep 3; exec 3<>/dev/tcp/127.0.0.1/%s; timeout 3 head -c 23 <&3 >%s' & sleep 7"):format(port, greeted))
check(io.open(greeted):read("*a") == "Glimora debug socket\r\n>")
check(io.open(os.getenv("RUN_DATA") .. "/device/MainThreadDeadDetector.txt"):read("*l") == "bag.sort")

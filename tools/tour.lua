-- What ./run shows where there is no display: from the splash into the town, a picture of each step.
local count = 0
local function show(name)
    frames(2)
    count = count + 1
    picture(("%s/%d-%s.png"):format(os.getenv("PICTURES"), count, name))
end
seconds(0.5)
show("splash")
wait("zq.loginAsked and zq.panels.login.view", 60)
seconds(1)
show("login")
for _, text in ipairs(texts()) do   -- a device that was here before knows its player
    if text == "Your name" then tap("Your name") write("Anna") frames(2) end
end
tap("Enter the town")
wait("zq.maps.progress == 1", 120)
wait("not zq.panels.scenery.view", 5)
seconds(1)
show("town")

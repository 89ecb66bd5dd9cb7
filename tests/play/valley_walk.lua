-- One can walk through the valley, by path over the bridge and by stick, and stands on what is seen.
resize(480, 270)
wait("zq.loginAsked", 60)
seconds(1)
tap("Your name") write("Rowan") frames(2)
tap("Enter the town")
wait("zq.maps.progress == 1 and zq.me and zq.me.eModel", 120)
seconds(0.5)
game "zq.me.eModel:ForceSyncPosition2(0, 0, -22, 0)"   -- beside the portal
seconds(1)
game [[for id, actor in pairs(zq.actors) do if actor.name == "The valley" then zq.server.send("GO", { portal = actor.id }) end end]]
wait("zq.maps.name == 'valley' and zq.maps.progress == 1 and zq.me and zq.me.eModel", 60)
frames(5)
game [[
    me, eye = zq.me.eModel, engine.Camera.main
    seen = eye.cullingMask
    function at() local p = me:GetClientPos() return p.x, p.y, p.z end
    function draw(on) eye.cullingMask = on and seen or 0 end
    function off(x, z) local a, _, b = at() return math.sqrt((a - x) ^ 2 + (b - z) ^ 2) end
    function ground() local x, y, z = at() return y - ZQ.GlobalGenerator.mapCfgMgr:GetHeight(x, 0, z) end
]]
local out = os.getenv("RUN_DATA")
local function shot(name)
    game "draw(true)" frames(2) picture(out .. "/" .. name .. ".png") game "draw(false)"
end
local floating = 0
local function walk(time)
    seconds(time)
    floating = math.max(floating, math.abs(game("return ground()")))
end
local function path(x, z, time)
    check(game("local x, z = ... return me:NaviTo({ x, 0, z, 0 })", x, z), "no way to " .. x .. ", " .. z)
    for i = 1, time * 2 do
        walk(0.5)
        if game("return off(...)", x, z) < 0.3 then break end
    end
    seconds(0.5)
    local off = game("return off(...)", x, z)
    print(("path to %g, %g: %.2f m off"):format(x, z, off))
    check(off < 0.3, "didn't arrive")
end
game "draw(false)"
step(1 / 15)
shot("gate")
path(124, 122, 30)
shot("bridge")
path(148, 176, 20)
press(68, 62) move(68, 35)   -- towards the camera
walk(1) walk(1)
release() frames(2)
local walked = game("return off(148, 176)")
print(("by stick: %.1f m"):format(walked))
check(walked > 5, "the stick doesn't move it")
print(("feet off the ground: %.3f m"):format(floating))
check(floating < 0.1, "it floats or sinks in")

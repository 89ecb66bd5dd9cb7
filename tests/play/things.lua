-- The examples of docs/things.md, as game makers copy them: the gate bars the way until somebody comes to the lever, the raft
-- carries, the friend follows, and all go with the map.
dofile "tests/play/support/steps.lua"
resize(64, 40)
wait("zq.loginAsked and zq.panels.login.view", 60)
local page = assert(io.open "docs/things.md"):read "*a"
local examples = 0
for example in page:gmatch "```lua\n(.-)```" do
    game(example)
    examples = examples + 1
end
check(examples == 4, examples .. " examples")
enter "Rowan"
wait("zq.me and zq.me.eModel and zq.actors[4] and zq.maps.progress == 1", 120)
check(table.concat(texts(), "\n"):find "To the mill", "the sign is empty")
draw(false)
game [[
    function put(x, z)
        local me = zq.me.eModel
        me:StopMove()
        me:ForceSyncPosition2(x, me:GetMapHeight(x, 5, z), z, 0)
    end
    function place(id) return (id and zq.actors[id] or zq.me).eModel:GetClientPos() end
]]
--- How far to the side the own player goes on its way to x, z.
local function aside(x, z)
    check(game("return zq.me.eModel:NaviTo { ..., 0, select(2, ...), 0 }", x, z), "no way")
    local most = 0
    for _ = 1, 90 do
        frames(1)
        most = math.max(most, math.abs(game "return place().x"))
        if not game "return zq.me.eModel:Moving()" then break end
    end
    return most
end

game "put(0, -12)"
frames(3)
check(aside(0, -5) > 1.5, "it walks through the gate")
game "put(0, -12)"
aside(6, -10)
check(not game "return zq.actors[1]", "the lever opens nothing")
game "put(0, -12)"
frames(3)
check(aside(0, -5) < 0.5, "the open gate is in the way")
seconds(1)
check(game "return zq.actors[4]:distance(zq.me)" < 4, "the friend stays behind")

game "put(zq.actors[3].eModel.transform.position.x, -16)"
frames(2)
local before = game "return place().x"
seconds(1)
local x, y, raft = game "local at = place() return at.x, at.y, zq.actors[3].eModel.transform.position.x"
check(math.abs(x - before) > 0.3 and math.abs(x - raft) < 0.3 and y > 0.1, ("the raft is at %.1f, the player at %.1f"):format(raft, x))

game "zq.send('CHANGE_SCENE', 'login')"
frames(5)
check(not game "return zq.actors[2] or zq.actors[3] or zq.actors[4]", "they stay when the map goes")
for _, level in ipairs { "error", "exception" } do for _, line in ipairs(log(level)) do check(false, line.text) end end

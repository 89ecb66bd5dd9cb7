-- Scripts hear whose triggers the player walks into and out of: also when a trigger goes, and when the player dies inside.
resize(64, 40)
wait("zq.loginAsked", 60)
wait("zq.panels.login.view")
game [[zq.panels.login.name.text = "Rowan"]]
tap "Enter the town"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
frames(3)   -- its camera is there
game [[
    for _, camera in ipairs(engine.Camera.All()) do camera.cullingMask = 0 end
    said = ""
    function zq.Me:onTriggerEnter(id, kind) if id > 100000 then said = said .. " +" .. id % 100 .. "/" .. kind end end
    function zq.Me:onTriggerExit(id, kind) if id > 100000 then said = said .. " -" .. id % 100 .. "/" .. kind end end
    function heard() local text = said said = "" return text end
    -- Two regions, one round the other.
    regions = {}
    for i, radius in ipairs { 2.5, 1.2 } do
        local object = engine.SceneObject.New("Region")
        object.layer = 23
        object.transform.position = { x = 0, y = 0, z = -4 }
        regions[i] = object:AddComponent(ZQ.FwGame.TriggerView)
        regions[i]:SetTrigger(100000 + i, 10 * i)
        regions[i]:CreateSphereTrigger(radius, 1)
    end
]]
local function go(z, expected)
    check(game("return zq.me.eModel:NaviTo({ 0, 0, ..., 0 })", z), "no way")
    frames(5)
    wait("not zq.me.eModel:NaviAgentActive()", 10)
    local text = game "return heard()"
    check(text == expected, ("at %g it heard '%s', not '%s'"):format(z, text, expected))
end
go(-4, " +1/10 +2/20")
go(-6, " -2/20")
go(-8, " -1/10")
go(-4, " +1/10 +2/20")
game [[zq.send("TRIGGER_DISABLED", regions[2]) engine.SceneObject.Destroy(regions[2].object)]]
frames(3)
check(game "return heard()" == " -2/20", "nobody heard that a region went")
game [[zq.despawn(zq.me.id, true)]]
frames(3)
check(game "return heard()" == " -1/10", "who dies inside leaves it")

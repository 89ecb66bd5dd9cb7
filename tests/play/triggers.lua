-- Scripts hear whose triggers the player walks into and out of: also when a trigger goes, and when the player dies inside.
dofile "tests/play/support/steps.lua"
resize(64, 40)
enter "Rowan"
wait("zq.me and zq.me.eModel and zq.maps.progress == 1", 120)
frames(3)   -- its camera is there
game [[
    for _, camera in ipairs(engine.Camera.All()) do camera.cullingMask = 0 end
    said = ""
    function zq.Me:onTriggerEnter(id, kind) if kind > 1000 then said = said .. " +" .. id .. "/" .. kind end end
    function zq.Me:onTriggerExit(id, kind)
        if kind > 1000 then said = said .. " -" .. id .. "/" .. kind end
        if dying then error "a mistake in a script" end
    end
    function heard() local text = said said = "" return text end
    regions = {}
    function region(i, radius)
        local object = engine.SceneObject.New("Region")
        object.layer = 23
        object.transform.position = { x = 0, y = 0, z = -4 }
        regions[i] = object:AddComponent(ZQ.FwGame.TriggerView)
        regions[i]:SetTrigger(i, 1000 + i)
        regions[i]:CreateSphereTrigger(radius, 1)
    end
    region(1, 2.5) region(2, 1.2)   -- one round the other
]]
local function go(z, expected)
    check(game("return zq.me.eModel:NaviTo({ 0, 0, ..., 0 })", z), "no way")
    frames(5)
    wait("not zq.me.eModel:NaviAgentActive()", 10)
    local text = game "return heard()"
    check(text == expected, ("at %g it heard '%s', not '%s'"):format(z, text, expected))
end
go(-4, " +1/1001 +2/1002")
go(-6, " -2/1002")
go(-8, " -1/1001")
go(-4, " +1/1001 +2/1002")
game [[zq.send("TRIGGER_DISABLED", regions[2]) engine.SceneObject.Destroy(regions[2].object)]]
frames(3)
check(game "return heard()" == " -2/1002", "nobody heard that a region went")
game "region(3, 2)"
frames(3)
check(game "return heard()" == " +3/1003", "a region came over the player unheard")
game "dying = true zq.despawn(zq.me.id, true)"
frames(3)
local text = game "return heard()"
check(text == " -1/1001 -3/1003", "who dies inside leaves all, whatever a script does; it heard '" .. text .. "'")

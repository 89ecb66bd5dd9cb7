-- Feet stay where they touch the ground, at any speed: of the player, and of the stag under them.
dofile "tests/play/support/steps.lua"
resize(160, 90)
enter "Ann"
wait("zq.me and zq.me.eModel and zq.me.eModel.modelView:IsAllTaskFinished()", 120)
seconds(0.5)
step(1 / 60)
game [[
    engine.Camera.main.enabled = false   -- drawing takes most of the time; nobody's bones rest all the same
    function watch(entity) entity.model:GetComponentBelow(engine.Animator).culling = engine.AnimatorCulling.AlwaysAnimate end
    function place(entity, bone)
        local at = ZQ.Utility.TransformEx.FindRecursive(entity.positionAgent.transform, bone).position
        return at.x, at.y - entity:GetClientPos().y, at.z
    end
]]
--- How fast a bone slides while it is within a centimetre of its lowest place, in parts of the speed.
local function slip(entity, bone, speed)
    local track, low, slid, count = {}, 1e9, 0, 0
    for i = 1, 60 do
        track[i] = { game("return place(" .. entity .. ", ...)", bone) }
        low = math.min(low, track[i][2])
        frames(1)
    end
    for i = 2, #track do
        local a, b = track[i - 1], track[i]
        if math.max(a[2], b[2]) < low + 0.01 then
            slid, count = slid + math.sqrt((a[1] - b[1]) ^ 2 + (a[3] - b[3]) ^ 2) * 60, count + 1
        end
    end
    check(count > 2, bone .. " never touches the ground")
    return slid / count / speed
end
local function go(entity, bone, speed, x)
    game("watch(" .. entity .. ")")
    game("local speed, x = ... zq.me.eModel:SetMoveSpeed(speed) zq.me.eModel:NaviTo { x, 0, -12, 0 }", speed, x)
    frames(30)
    local part = slip(entity, bone, speed)
    print(("%s at %g m/s slides %.0f %%"):format(bone, speed, part * 100))
    check(part < 0.15, ("%s slides %.2f times as fast as the ground at %g m/s"):format(bone, part, speed))
end
go("zq.me.eModel", "Bip001 R Toe0", 3, 12)
go("zq.me.eModel", "Bip001 L Toe0", 6, -12)
game "zq.ride()"
wait("zq.me.mount and zq.me.mount.eModel and zq.me.mount.eModel.modelView:IsAllTaskFinished()", 30)
seconds(1.5)
go("zq.me.mount.eModel", "Bip001 L Hand", 9, 12)

-- New clothes don't make the rider stand up, and who was a wolf for a moment sits there again.
for _, body in ipairs { "zq.me", "{ modelId = 30001 }", "zq.me" } do
    game("zq.me.eModel:ChangeModel(" .. body .. ")")
    wait("zq.me.eModel.modelView:IsAllTaskFinished()", 20)
    if body == "zq.me" then
        check(game "return zq.me.eModel.animator:GetBool('isMount')", "the rider stands")
        check(game "return zq.me.eModel.skeletonView.skeletonRoot.parent.name ~= 'ModelRoot'", "the rider is off the stag")
    end
end
check(#log("exception") == 0, "an exception")

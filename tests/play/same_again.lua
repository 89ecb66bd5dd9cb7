-- Twice: from the first frame on, frames, routines, delayed calls and chance run alike each time.
wait("zq.loginAsked", 60)
game([[
    local object = engine.SceneObject.New("Walker")
    local start = engine.Time.time
    engine.start(function()
        for i = 1, 40 do
            engine.wait(math.random() * 0.2)
            object.transform:Translate({ x = math.random(), y = 0, z = 1 })
            object.transform:Rotate({ x = 0, y = math.random(90), z = 0 })
            local p = object.transform.position
            print(("%d %.4f %.4f %.4f"):format(i, engine.Time.time - start, p.x, p.z))
        end
        walked = true
    end)
]])
wait("walked", 30)
-- The calendar is that of the run, not the machine's.
game [[ZQ.AppFacade.gameManager:OnCreateRoleByPlatForm("Town", "Hero", "1", "role", "1", "0")]]
local calls = phone.calls()
check(math.abs(tonumber(calls[#calls].arguments[12]) - 1700000000) < 100000)

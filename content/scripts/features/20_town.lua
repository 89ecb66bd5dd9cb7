-- The town square, where players arrive: content/level/town/town.lvl.
--
--     zq.town.enter(function(progress) bar:Show(progress) end)   -- 0 to 1, every frame; 1 once the town is on screen
--     zq.send("CHANGE_SCENE", "town")                            -- the same, for who needs no progress
--     zq.town.progress                                           -- the same, for who comes late; nil before the first enter
--     zq.listen("ENTERED", function(level) end)                  -- what stood before it can go
--     zq.town.problem                                            -- why it didn't come, or nil

local town = {}
zq.town = town

--- The scene that was there goes when the town comes. While it is on its way a second call joins the first.
function town.enter(onProgress)
    town.left = false
    town.listeners = town.listeners or {}
    if onProgress then table.insert(town.listeners, onProgress) end
    if town.load then return end
    local load = ZQ.AppFacade.resManager:LoadLevel("town", false)   -- the manager keeps it until the next level
    town.load, town.progress, town.problem = load, 0, nil
    engine.start(function()
        while true do
            local done = load.isDone
            town.progress = done and 1 or load.progress
            for _, f in ipairs(town.listeners) do
                local good, problem = xpcall(f, debug.traceback, town.progress)
                if not good then engine.error("progress of the town: " .. tostring(problem)) end
            end
            if done then break end
            engine.wait()
        end
        if load.isError then
            town.problem = load.error
            engine.error("the town didn't load: " .. load.error)
            ui.tell("The town can't be shown: its files are damaged. Install the game again.")
        elseif not town.left then
            zq.send("ENTERED", "town")
        end
        town.load, town.listeners = nil, nil
    end)
end

zq.listen("CHANGE_SCENE", function(scene)
    if scene == "town" then town.enter()
    else town.left = true end   -- while it was on its way: nobody enters when it comes
end)

-- The maps of the world: each is a level, content/level/NAME/NAME.lvl.
--
--     zq.maps.enter("valley", function(progress) bar:Show(progress) end)   -- 0 to 1, every frame; 1 once it is on screen
--     zq.send("CHANGE_SCENE", "valley")                            -- the same, for who needs no progress
--     zq.maps.name, zq.maps.progress                               -- the same, for who comes late; nil before the first enter
--     zq.listen("ENTERED", function(name) end)                     -- what stood before it can go
--     zq.maps.ways.cavern = function() return load end             -- how a map loads that is no plain level
--     zq.maps.problem                                              -- why it didn't come, or nil

local maps = { ways = {} }
zq.maps = maps

--- The map that was there goes when the new one comes. While it is on its way a second call for it joins the first.
function maps.enter(name, onProgress)
    if maps.load and maps.name == name then
        table.insert(maps.listeners, onProgress)
        return
    end
    local way = maps.ways[name]
    local load = way and way() or ZQ.AppFacade.resManager:LoadLevel(name, false)   -- the manager keeps it until the next level
        or { isDone = true, isError = true, error = "no map is called so" }
    local listeners = { onProgress }
    maps.load, maps.name, maps.progress, maps.problem, maps.listeners = load, name, 0, nil, listeners
    engine.start(function()
        while true do
            local done = load.isDone
            if maps.load == load then maps.progress = done and 1 or load.progress end
            for _, f in ipairs(listeners) do
                local good, problem = xpcall(f, debug.traceback, done and 1 or load.progress)
                if not good then engine.error("progress of " .. name .. ": " .. tostring(problem)) end
            end
            if done then break end
            engine.wait()
        end
        if maps.load ~= load then   -- the player went elsewhere meanwhile
            if not maps.load and not load.isError then ZQ.AppFacade.resManager:UnloadLevel(name) end
            return
        end
        maps.load, maps.listeners = nil, nil
        if load.isError then
            maps.problem = load.error
            engine.error(name .. " didn't load: " .. load.error)
            ui.tell("This place can't be shown: its files are damaged. Install the game again.")
        else
            zq.send("ENTERED", name)
        end
    end)
end

zq.listen("CHANGE_SCENE", function(scene)
    if scene == "login" then maps.load = nil   -- what is still on its way is not entered
    else maps.enter(scene) end
end)

-- Scenes: which one the game is in, and who wants to know.

zq.scene = nil         -- the client's view of the scene that was entered last
zq.onSceneStart = {}   -- functions(view)
zq.onSceneEnd = {}

local function tellAll(list, view)
    for _, f in ipairs(list) do
        local good, problem = xpcall(function() f(view) end, debug.traceback)
        if not good then engine.error(tostring(problem)) end
    end
end

zq.SceneAdapter = {
    start = function(view)
        zq.scene = view
        tellAll(zq.onSceneStart, view)
    end,
    onDestroy = function(view)
        tellAll(zq.onSceneEnd, view)
        if zq.scene == view then zq.scene = nil end
    end,
}

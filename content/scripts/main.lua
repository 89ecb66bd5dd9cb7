-- The game starts here: the client runs this file and then calls `main`.
--
-- Scripts and client talk in four ways:
--   messages    zq.listen("CHANGE_SCENE", function(scene) ... end)     zq.send("showFPS", 1)
--   classes     ZQ.AppFacade.uiManager, engine.SceneObject: docs/scripting.md lists them all
--   panels      zq.panels.bag = { onCreate = function(self, view) ... end }
--   time        engine.start(function() engine.wait(0.5) ... end)      engine.onFrame:Add(function(seconds) ... end)
--
-- A new feature is a new file in features/; no other file has to know it. It adds to functions of others with `zq.extend`:
-- zq/features.lua.

zq = {
    -- Read by the client.
    configs = {
        clientDebug = false,                  -- marks and names for developers in the world
        disableRagdoll = false,
        enableUIPanelOpenTimeCheck = false,   -- logs how long panels take to open
    },
    settings = {
        blockSkillEffect = false,
        playerMoveByClick = true,
        cameraAutoRotate = false,
        showCollider = false,
    },
    ui = {},
}

require "zq.messages"
require "zq.panels"
require "zq.scenes"
require "zq.entities"
require "zq.actors"
require "zq.features"

function main()
    local features = engine.scripts("features")
    zq.review("zq")
    for i, name in ipairs(features) do
        -- One that fails is left out; the others still run.
        local good, problem = xpcall(function() require(name) end, debug.traceback)
        if not good then engine.error(name .. " is left out: " .. tostring(problem)) end
        zq.review(name)
        -- The client goes on to the login when all is loaded.
        zq.send("SET_LOADING_PROGTESS", { curProgress = i, totalProgress = #features })
    end
    if #features == 0 then zq.send("SET_LOADING_PROGTESS", { curProgress = 0, totalProgress = 0 }) end
end

-- Figures that only show: in the wardrobe, on pictures, at a stand. Nobody steers them.
--
--     local wolf = figures.show({ modelId = 30001, hasShadow = true }, { 3, 0, -8 }, 180)
--     wolf.view:ChangeModel({ ... })        -- the descriptions are those of entities
--     figures.play(wolf, "run")
--     figures.remove(wolf)

local figures = {}

function figures.show(description, place, turn)
    local object, root = engine.SceneObject.New("Figure"), engine.SceneObject.New("ModelRoot")
    object.transform.position = place
    object.transform.eulerAngles = { 0, turn or 0, 0 }
    root.transform:SetParent(object.transform, false)
    local view = object:AddComponent(ZQ.FwGame.ModelView)
    view:Initialize(0, root.transform, nil)
    local figure = { object = object, root = root, view = view }
    figures.change(figure, description)
    return figure
end

--- Takes effect once all its parts have loaded; what it played goes on.
function figures.change(figure, description)
    figure.view:ChangeModel(description)
    engine.start(function()
        while figure.object and not figure.view:IsAllTaskFinished() do engine.wait() end
        if figure.object and figure.pose then figures.play(figure, figure.pose) end
    end)
end

function figures.animator(figure) return figure.root:GetComponentBelow(engine.Animator) end

-- What must be so for a state to last.
local needs = { run = { "moving" }, walk = { "moving" }, fight_run = { "moving", "inCombat" }, fight_idle = { "inCombat" }, fly_idle = { "isFly" }, ride = { "isMount" } }

--- A state by its name, on whatever layer has it.
function figures.play(figure, pose)
    figure.pose = pose
    local animator = figures.animator(figure)
    if not animator then return end
    for _, parameter in ipairs { "moving", "inCombat", "isFly", "isMount" } do animator:SetBool(parameter, false) end
    for _, parameter in ipairs(needs[pose] or {}) do animator:SetBool(parameter, true) end
    animator:CrossFade(pose, 0.15)
end

function figures.remove(figure)
    if figure.object then engine.SceneObject.Destroy(figure.object) end
    figure.object = nil
end

return figures

-- What tools/passes plays: a view of the town without the interface, at each level of quality.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
resize(1334, 750)
local function line(...) io.write(("%-26s %8s %8s %8s %8s %8s %8s %8s %10s\n"):format(...)) end
local function number(value) return ("%.1f"):format(value) end
local columns = { "milliseconds", "processor", "fetched", "written", "read", "shadows", "draws", "triangles" }
local function row(name, pass)
    local shown = {}
    for i, column in ipairs(columns) do shown[i] = number(pass[column]) end
    line(name, unpack(shown))
end
for _, level in ipairs(game "return zq.quality.levels") do
    game("zq.quality.set(...)", level)
    game "zq.maps.enter('town')"
    wait("zq.maps.progress == 1", 120)
    game [[
        local camera = engine.Camera.main
        camera.transform.position, camera.transform.eulerAngles = { 0, 2.5, -15 }, { 5, 0, 0 }
    ]]
    seconds(2)
    line(level, "ms", "cpu ms", "fetched", "written", "read", "shadows", "draws", "triangles")
    local all = {}
    for _, pass in ipairs(passes(10)) do
        for _, column in ipairs(columns) do all[column] = (all[column] or 0) + pass[column] end
        if pass.milliseconds > 0.05 then row(pass.name, pass) end
    end
    row("all", all)
    io.write(("moved: %.1f MB, without shadow maps\n\n"):format(all.fetched + all.written + all.read))
end
-- Models without coarser levels cost far away what they cost near by: 100 pixels large, and 20.
local models = meshes()
table.sort(models, function(a, b) return a.far * a.objects > b.far * b.objects end)
local function model(...) io.write(("%-26s %8s %8s %8s %8s\n"):format(...)) end
model("triangles of", "objects", "in full", "at 100", "at 20")
for i = 1, math.min(#models, 40) do
    local it = models[i]
    model(it.name, it.objects, it.near, it.small, it.far)
end

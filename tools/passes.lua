-- What tools/passes plays: a view of the town without the interface, at each level of quality.
wait("zq.loginAsked", 60)
game "ui.close(zq.panels.login.view) ui.close(zq.panels.scenery.view)"
frames(2)
resize(1334, 750)
local function line(...) io.write(("%-26s %8s %8s %8s %8s %8s %8s %10s\n"):format(...)) end
local function number(value) return ("%.1f"):format(value) end
local columns = { "milliseconds", "fetched", "written", "read", "shadows" }
for _, level in ipairs(game "return zq.quality.levels") do
    game("zq.quality.set(...)", level)
    game "zq.maps.enter('town')"
    wait("zq.maps.progress == 1", 120)
    game [[
        local camera = engine.Camera.main
        camera.transform.position, camera.transform.eulerAngles = { 0, 2.5, -15 }, { 5, 0, 0 }
    ]]
    seconds(2)
    line(level, "ms", "fetched", "written", "read", "shadows", "draws", "triangles")
    local all = { draws = 0, triangles = 0 }
    for _, pass in ipairs(passes(10)) do
        local row = {}
        for i, column in ipairs(columns) do
            row[i] = number(pass[column])
            all[column] = (all[column] or 0) + pass[column]
        end
        row[6], row[7] = number(pass.draws), number(pass.triangles)
        all.draws, all.triangles = all.draws + pass.draws, all.triangles + pass.triangles
        if pass.milliseconds > 0.05 then line(pass.name, unpack(row)) end
    end
    line("all", number(all.milliseconds), number(all.fetched), number(all.written), number(all.read), number(all.shadows),
        number(all.draws), number(all.triangles))
    io.write(("moved: %.1f MB, without shadow maps\n\n"):format(all.fetched + all.written + all.read))
end

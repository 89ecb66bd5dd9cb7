-- A script keeps an object that is destroyed: the next use of a member says which one it was.
wait("zq.loginAsked", 60)
game [[
    kept = engine.SceneObject.New("Boss", engine.SceneObject.New("Cave"))
    place = kept.transform
    engine.SceneObject.Destroy(kept)
    assert(kept.name == "Boss", "it lives until the end of the frame")
]]
frames(1)
for _, use in ipairs { "return kept.name", "kept:SetActive(false)", "kept.layer = 3", "return place.position" } do
    local good, message = pcall(game, use)
    check(not good and message:find("Cave/Boss", 1, true) and message:find("was destroyed in frame", 1, true), use .. ": " .. tostring(message))
end
check(game "return engine.gone(kept) and engine.gone(place)")
game [[for i = 1, 100 do engine.SceneObject.New("Other" .. i) end]]   -- its slot is used again
check(not pcall(game, "return kept.name"))
check(#log("exception") == 0, "a script or a component failed")

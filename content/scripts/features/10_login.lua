-- The way into the game: the client asks for the scene "login" once everything is loaded.

zq.listen("CHANGE_SCENE", function(scene)
    print("scripts: change to the scene " .. tostring(scene))
    if scene ~= "login" then return end
    zq.loginAsked = true
    print("scripts: the login begins")
end)

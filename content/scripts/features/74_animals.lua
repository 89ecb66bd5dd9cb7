-- How animals behave that only the client knows: by the type that their school has in the scene.
-- Weights say how much each wish counts; lengths are metres, times seconds.

local carp = {
    fishNum = 16, scale = 1, range = 4,
    randWeight = 7, minCD = 0.3, maxCD = 1.2,              -- wandering
    escapeDis = 5, escapeWeight = 30,                      -- from its enemy
    keepCreaterWeight = 4,                                 -- back home
    findFriendDis = 4, toFriendsCenterWeight = 2,
    maxSpeed = 0.8, maxTurnSpeed = 2.2, maxAcceleration = 1,
}

zq.ClientAnimalsManager.fish[1] = carp

-- How the camera looks at the own player. docs/camera.md says what each number does.

--- A view from a distance, so many degrees from above. `x` 0 keeps the present angle.
local function view(distance, pitch, fov, more)
    local data = {
        id = 1003, defaultDistance = distance, minDistance = 2.4, maxDistance = 14, FOV = fov, curveDistance = 5,
        defaultAngle = { x = pitch, y = 0, z = 0 }, changeAngle = { x = pitch, y = 0, z = 0 },
        minPitch = -8, maxPitch = 68, pitchSensitivity = -0.16, yawSensitivity = 0.2,
        autoRotateAngle = 12, autoRotateStartAngle = 40, naviRotateAngle = 15, naviRotateStartAngle = 35,
        nearModeDefaultDistance = 1.7, nearModeMaxDistance = 8,
    }
    for key, value in pairs(more or {}) do data[key] = value end
    return { realTargetY = 1.25, cameraData = data }
end

-- The first one is that of the close-up, which zooming in leads to; the preference "cameraDistanceMode" names the others
-- from 1 on.
return {
    view(3, 4, 38, { minDistance = 1.5, maxDistance = 8 }),
    view(7.5, 22, 50),
    view(11.5, 38, 50),
}

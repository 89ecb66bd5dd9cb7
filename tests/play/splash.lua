-- The phone holds the splash; the scene is there on the frame after it lets go.
local function started() return engine.SceneObject.FindActive("GameManager") ~= nil end
seconds(3)
check(not started(), "the splash did not wait for the phone")
phone.call("AndroidNotifyEndWait")
frames(1)   -- the call arrives, the routine goes on in the same frame and asks for the scene
frames(1)
check(started(), "the scene did not come on the next frame")

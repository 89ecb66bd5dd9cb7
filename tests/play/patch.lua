-- The patches that an update has brought: the signed one counts from this start on, the damaged one is refused.
wait("zq.loginAsked", 60)
game "ZQ.Utility.PUtil.SpareFuncB('x', 7)"
check(game "return patched" == "x7", "the patch doesn't count")
check(game "return stolen == nil", "a damaged patch counts")
local refused
for _, line in ipairs(log("error")) do refused = refused or line.text:find("damaged.patch.bytes isn't signed", 1, true) end
check(refused, "nobody tells of the damaged patch")
-- The update has saved its version: a start with nothing new asks for the configuration alone.
local asked = 0
for _ in io.lines(os.getenv("RUN_DATA") .. "/updates.log") do asked = asked + 1 end
check(asked == 2, "a start with nothing new asks " .. asked .. " times")

-- The game as it was installed. It starts once, and never again like this.
wait("zq.loginAsked", 60)
-- The next one was cut off, and has left a damaged script behind.
local device = os.getenv("RUN_DATA") .. "/device/STAB/"
local script = assert(io.open(device .. "lua/main.lua", "r+b"))
script:write("nonsense")
script:close()
io.open(device .. "start_on_trial", "w"):close()

-- The town from its square, and on the way through it.
dofile "bench/frames/shared.lua"
game "zq.me.eModel:ForceSyncPosition2(0, 0, -9, 0)"
begin()
cost "town"
run(5, 12)
cost "town, running"

-- The valley where one arrives, and on its road.
dofile "bench/frames/shared.lua"
game "zq.me.eModel:ForceSyncPosition2(0, 0, -22, 0)"   -- beside the portal
seconds(1)
game [[for id, actor in pairs(zq.actors) do if actor.name == "The valley" then zq.server.send("GO", { portal = actor.id }) end end]]
wait("zq.maps.name == 'valley' and zq.maps.progress == 1 and zq.me and zq.me.eModel", 60)
seconds(2)
begin()
cost "valley"
run(127, 48)
cost "valley, running"

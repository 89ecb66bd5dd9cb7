-- The sandbox without a server (src/diagnostics/free_walk.h): who walks there, and what its buttons ask for.

--- The own player, made without a server. The sandbox sets the position's numbers.
function zq.freeWalker()
    local me = setmetatable({}, zq.Me)
    zq.Walker.describe(me, { id = 1, name = "Wanderer", model = 101, health = 100, max_health = 100, position = { x = 0, y = 0, z = 0, yaw = 0 } })
    me.position, me.ignoreMapHeight, me.rides = { 0, 0, 0, 0 }, true, 0
    function me.canStickFly() return true end
    zq.me, zq.actors[1] = me, me
    return me
end

--- The sandbox is ready: the ground comes, and the player who waits for it stands on it.
function zq.Me:initFreeWalk()
    self:announce()
    local at = self.eModel:GetCurrentPosition()
    local load = ZQ.AppFacade.resManager:LoadLevel("valley", true)
    engine.start(function()
        while not load.isDone do engine.wait() end
        -- What entering a map does: its scene counts from now on, has its ground, and the player's camera shows it.
        ZQ.AppFacade.gameManager:SetActiveScene("valley")
        local map = engine.SceneObject.New("Map"):AddComponent(ZQ.MapCfgMgr)
        ZQ.GlobalGenerator.mapCfgMgr = map
        map:Init()
        zq.camera.only(self.eModel)
        self.eModel:ServerMoveTo(at[1], self.eModel:GetMapHeight(at[1], at[2], at[3]), at[3], 0)
        self.eModel:AdsorbToNavMesh()
        ui.open("controls", ui.BESIDE, "Hud")
    end)
end

-- What the buttons say. Panels that this game doesn't have are left out.
UIConst.UI_OPEN_FIXED = ui.BESIDE
UIConst.UI_ID_HUD_HORIZ = "controls"
UIConst.UI_ID_HUD_ROLE_INFO = "menu"
MessageName = { RESET_CAMERA = "RESET_CAMERA" }
luaMessage = { send = function(_, name, body) zq.send(name, body) end }
ui.hud_horiz = { initHorizUI = function() end }

--- ui:open(name, how) and ui:close(name) beside ui.open(name, how, layer) and ui.close(view).
zq.extend(ui, "open", function(before, name, how, layer)
    if name ~= ui then return before(name, how, layer) end
    if how and not (zq.panels[how] and zq.panels[how].view) then before(how, layer, "Hud") end
end)
zq.extend(ui, "close", function(before, view, name)
    if view ~= ui then return before(view) end
    local panel = name and zq.panels[name]
    if panel and panel.view then before(panel.view) end
end)

-- Errands: what the people ask of the player, one after the other. The server knows them and how many are done (its world.json);
-- the next one stands at the screen's edge, and a tap leads there, through the portals between.
--
--     zq.errands.done, zq.errands.list[1].title        -- the next one is list[done + 1]
--     zq.errands.lead(3)                               -- the own player sets out to the third
--     zq.errands.earned(5)                             -- whether the fifth is done, or nobody here asks for it

local errands = { done = 0, list = {} }
zq.errands = errands

function errands.earned(place) return errands.done >= place or #errands.list < place end

-- --- the way there ---------------------------------------------------------------------------------------------------

--- The nearest of the actors with this name; players may be called anything.
local function nearest(name)
    local best, least
    for _, actor in pairs(zq.actors) do
        local player = actor == zq.me or getmetatable(actor) == zq.Player and not actor.isNpc
        local place = actor.name == name and not player and (actor.eModel and actor.eModel:GetClientPos() or actor.position)
        local at = place and zq.me.eModel:GetClientPos()
        local away = place and (place.x - at.x) ^ 2 + (place.z - at.z) ^ 2
        if place and (not best or away < least) then best, least = { actor = actor, position = place }, away end
    end
    return best
end

--- What he runs up to: who or what it is about, else where that is; on another map the portal. All ways meet in the valley.
local function nextStop(errand)
    local here = zq.maps.name
    if here == errand.map then return nearest(errand.whom) or { position = errand.position } end
    return nearest(zq.maps.titles[here == "valley" and errand.map or "valley"])
end
local function away(stop)
    local at, to = zq.me.eModel:GetClientPos(), stop.position
    return math.sqrt((at.x - to.x) ^ 2 + (at.z - to.z) ^ 2)
end

--- He is there: people are spoken with or helped up. Who fights is left alone with it at some distance.
local function meet(actor)
    if actor.fallen then zq.me:help(actor)
    elseif actor.isNpc then zq.talk.to(actor) end
end
local function distanceFor(actor)
    if not actor or actor.touched then return 0 end
    return actor.isNpc and 3 or 12
end

local way   -- on which he is led: { place = 3 }
local function there() return zq.me and zq.me.eModel and not engine.gone(zq.me.eModel) and not zq.travels() and not zq.maps.load end

--- To the next stop on this map. True when the way goes on, on the next one.
local function walk(mine)
    local me, errand = zq.me, errands.list[mine.place]
    local stop = errand and nextStop(errand)
    if not stop then return false end
    me:walkUpTo(stop.actor and stop.actor.touched and stop.actor or stop)
    engine.wait(0.2)
    while way == mine and there() and zq.me == me and not me.target and me:goes() do
        if zq.maps.name == errand.map and away(stop) < distanceFor(stop.actor) then
            me:stand()
            return stop.actor and meet(stop.actor)
        end
        engine.wait(0.1)
    end
    local patience = engine.Time.time + 3   -- the portal's answer
    while there() and zq.me == me and away(stop) < 3 and zq.maps.name ~= errand.map and engine.Time.time < patience do engine.wait(0.1) end
    return way == mine and (zq.me ~= me or not there())   -- else the player went elsewhere
end

--- Whether the own player is on his way.
function errands.leads() return way ~= nil end

function errands.lead(place)
    if not there() or zq.me.fallen then return end
    local mine = { place = place }
    way = mine
    engine.start(function()
        while way == mine and walk(mine) do
            while way == mine and (not there() or zq.panels.scenery.view) do engine.wait(0.1) end
        end
        if way == mine then way = nil end
    end)
end

-- Who goes elsewhere isn't led any more.
for _, tap in ipairs { "clickMove", "tapOn" } do
    zq.extend(zq.Me, tap, function(before, self, ...)
        way = nil
        before(self, ...)
    end)
end
zq.listen("CHANGE_SCENE", function(scene) if scene == "login" then way = nil end end)

-- --- at the screen's edge --------------------------------------------------------------------------------------------

--- What one gets for it, in words.
local function pay(place)
    local parts = {}
    for _, item in ipairs(errands.list[place].pays or {}) do parts[#parts + 1] = ("%d × %s"):format(item.count, item.name) end
    local clothes = zq.panels.wardrobe.earned[place]
    if clothes then parts[#parts + 1] = clothes .. " in your wardrobe" end
    return table.concat(parts, ", ")
end

-- Who has just done the last one is led home, out of the cavern too: to who asked first.
local returns = false
local function homeward()
    return returns and { title = "Back to " .. errands.list[1].whom, text = "Tell how it went. The lanterns are still burning." }
end

-- And who was there learns what nobody has sent him for.
local function left()
    return #errands.list > 0 and { title = "More to find", text = "Silver in the cove, herbs by the fire on the wide plain." }
end

local menu = zq.panels.menu
local function show()
    local view, errand = menu.view, errands.list[errands.done + 1] or homeward() or left() or nil
    if not view or engine.gone(view) then return end
    ui.part(view, "Errand"):SetActive(errand ~= nil)
    if not errand then return end
    ui.part(view, "Errand/Title", engine.Text).text = errand.title
    ui.part(view, "Errand/Text", engine.Text).text = errand.text
end
zq.extend(menu, "onCreate", function(before, self, view)
    before(self, view)
    ui.onClick(view, "Errand", function()
        if errands.done == #errands.list and not returns then return ui.open("errands") end
        errands.lead(returns and 1 or errands.done + 1)
    end)
    ui.onClick(view, "Errand/All", function() ui.open("errands") end)
    show()
end)

--- Somebody has said what he had to say.
function errands.spoken(name)
    if returns and name == errands.list[1].whom then
        returns = false
        show()
    end
end

--- Below how the player is.
zq.extend(menu, "onShape", function(before, self, tall, ...)
    before(self, tall, ...)
    ui.part(self.view, "Errand").rectangle.anchoredPosition = { x = tall and 10 or 16, y = tall and -228 or -132 }
end)

local told   -- the player who has heard how many he has done
zq.server.on("ERRANDS", function(message)
    local before = errands.done
    errands.done, errands.list = message.done, message.errands or {}
    returns = told == zq.server.id and errands.done == #errands.list and (returns or errands.done > before)
    show()
    if told == zq.server.id and errands.done > before then
        local paid, fight = pay(errands.done), zq.panels.fight
        engine.start(function()   -- after whatever else is told of it, and once the interface is there again
            repeat engine.wait(0.6) until engine.Time.realTime > fight.saidAt + 2.5 and engine.SceneObject.FindActive("UICanvas")
            fight.say(paid ~= "" and "For you: " .. paid or "Well done!")
        end)
    end
    told = zq.server.id
end)

-- --- all of them -----------------------------------------------------------------------------------------------------

zq.panels.errands = {
    onCreate = function(self, view)
        ui.onClick(view, "Window/Close", function() ui.close(view) end)
        local list = ui.part(view, "Window/Rows", UIMissionList)
        list.missionPrefab = ZQ.AppFacade.uiManager:LoadUIItem(view, "errands/row")
        for i, errand in ipairs(errands.list) do
            local row = list:AddMissionItem(errand.title)
            local paid = i > errands.done and pay(i) or ""
            ui.part(row, "Pays", engine.Text).text = paid ~= "" and paid or errand.text
            ui.show(row, "Done", "pictures/ui", i <= errands.done and "check_on" or "check_off")
            row.interactable = i <= errands.done + 1
            row.isOn = i == errands.done + 1
            row.onValueChanged:Add(function(on)
                if not on and list.anyOn then return end   -- another one was chosen
                ui.close(view)
                errands.lead(i)
            end)
        end
    end,
}

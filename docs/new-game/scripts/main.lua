-- Coin Meadow: find ten coins. Everything that happens in the game is in this file.

require "zq.messages"   -- zq.listen, zq.send
require "zq.panels"
ui = require "ui.kit"   -- ui.part finds what lies on the screen, or says what isn't there

local COINS, SPEED = 10, 9
local new = Framework.ResourceManager.Instantiate
local fox, hud, coins, found, time
local way = { x = 0, y = 0 }   -- where the stick points

-- The client calls this once its scripts are up to date. It waits until the game says that it is loaded.
function main() zq.send("SET_LOADING_PROGTESS", { curProgress = 1, totalProgress = 1 }) end

local function write(path, text) ui.part(hud, path, engine.Text).text = text end

local function begin()
    coins, found, time = {}, 0, 0
    ui.part(hud, "Won"):SetActive(false)
    write("Count/Text", "0 / " .. COINS)
    fox.transform.position = { x = 0, y = 0, z = 0 }
    for i = 1, COINS do
        local angle, far = i * 2.4, 6 + 12 * math.random()
        local coin = new("models/coin.glb")
        coin.transform.position = { x = far * math.cos(angle), y = 0, z = far * math.sin(angle) }
        coins[coin] = true
    end
end

local function walk(seconds)
    time = time + seconds
    if way.x == 0 and way.y == 0 then return end
    local at = fox.transform.position
    local x, z = at.x + way.x * SPEED * seconds, at.z + way.y * SPEED * seconds
    local far = math.max(1, math.sqrt(x * x + z * z) / 20)   -- the hills begin there
    fox.transform.position = { x = x / far, y = 0.15 * math.abs(math.sin(time * 12)), z = z / far }
    fox.transform.eulerAngles = { x = 0, y = math.deg(math.atan2(way.x, way.y)), z = 0 }
end

local function collect()
    local at = fox.transform.position
    for coin in pairs(coins) do
        local place = coin.transform.position
        if (place.x - at.x) ^ 2 + (place.z - at.z) ^ 2 < 1 then
            coins[coin] = nil
            engine.SceneObject.Destroy(coin)
            ZQ.AppFacade.audioManager:PlayOneShot("event:/Coin")
            found = found + 1
            write("Count/Text", found .. " / " .. COINS)
        end
    end
    if found < COINS then return end
    write("Won/Text", ("You won!\n%.1f seconds"):format(time))
    ui.part(hud, "Won"):SetActive(true)
end

local function frame(seconds)
    if found < COINS then
        walk(seconds)
        collect()
    end
    for coin in pairs(coins) do coin.transform:Rotate({ x = 0, y = 180 * seconds, z = 0 }) end
    local at = fox.transform.position
    engine.Camera.main.transform.position = { x = at.x, y = 8, z = at.z - 11 }
end

-- The client is ready for the first scene, "login". A game without accounts just begins.
zq.listen("CHANGE_SCENE", function()
    engine.start(function()
        engine.wait(ZQ.AppFacade.resManager:LoadLevel("meadow", false))   -- level/meadow/meadow.lvl
        fox = new("models/fox.glb")
        hud = new("gui/prefabs/hud.prefab", engine.SceneObject.FindActive("UICanvas").transform, false)
        ui.part(hud, "Stick", Glimora.Panel.JoyStick).actionNavigateChange = function(x, y) way = { x = x, y = y } end
        ui.part(hud, "Won/Again", engine.Button).onClick:Add(begin)
        begin()
        engine.onFrame:Add(frame)
        ZQ.AppFacade.gameManager.initSceneEntry:HideLoading()   -- the launcher's screen goes
    end)
end)

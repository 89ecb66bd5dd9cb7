-- Numbers where blows land. Own blows and own wounds stand on the screen, those of others in the world.
--
--     zq.numbers.show(actor, 17, "heavy", attacker)     -- styles: blow, heavy, wound, heal

local fight = zq.panels.fight
local numbers = {}
zq.numbers = numbers

local styles = {   -- `world` is the place in gui/fight/styles.asset
    blow = { color = { r = 1, g = 0.95, b = 0.8, a = 1 }, scale = 1, world = 0 },
    heavy = { color = { r = 1, g = 0.72, b = 0.2, a = 1 }, scale = 1.4, world = 1, suffix = "!" },
    wound = { color = { r = 1, g = 0.36, b = 0.3, a = 1 }, scale = 1.1, world = 0, prefix = "-" },
    heal = { color = { r = 0.5, g = 1, b = 0.5, a = 1 }, scale = 1, world = 2, prefix = "+" },
}
local pool = Framework.ResourceManager

local showing, most = 0, 500   -- nobody reads more of them at once
local function onScreen(at, text, style, attacker, target)
    if showing >= most then return end
    local object = pool.Instantiate("gui/fight/number.prefab", ui.part(fight.view, "Numbers").transform, false)
    local number = object:GetComponent(ZQ.Panel.DamageNumberItem)
    object:Find("Fly/Text"):GetComponent(engine.Text).color = style.color
    number:SetScale(style.scale)
    local time = number:Play { posX = at.x, posY = at.y, posZ = at.z, damageStr = text,
        collision = true, sourceId = attacker and attacker.id or 0, targetId = target.id }
    showing = showing + 1
    engine.start(function()
        if time > 0 then engine.wait(time) end
        showing = showing - 1
        if engine.gone(object) then return end
        number:ClearItem()
        pool.Recycle(object)
    end)
end

local function inWorld(at, text, style)
    local camera = ZQ.AppFacade.uiManager.worldCamera
    if not camera then return end
    local object = pool.Instantiate("gui/fight/world_number.prefab")
    object.transform.position, object.transform.rotation = at, camera.transform.rotation
    local label = object:Find("Label"):GetComponent(CSSpriteDamageLabel)
    label.Color = style.color
    label:StartPlay(style.world, text, 0, 0, 0, 1, 0, math.random() < 0.5 and -1 or 1, 0)
end

function numbers.show(actor, amount, kind, attacker)
    if not actor.eModel or engine.gone(actor.eModel) or amount ~= amount then return end   -- 0 / 0 is no number
    local style = styles[kind] or styles.blow
    local at = actor.eModel:GetClientPos()
    at = { x = at.x, y = at.y + (actor.topLogoOffset or 1.8) * 0.75, z = at.z }
    local full = type(amount) == "number" and math.abs(amount) < 1e20   -- others as 1e+300
    local digits = full and ("%.0f"):format(amount) or tostring(amount)
    local text = (digits:sub(1, 1) == "-" and "" or style.prefix or "") .. digits .. (style.suffix or "")
    local mine = actor == zq.me or attacker == zq.me
    if mine and fight.view and not engine.gone(fight.view) then
        onScreen(at, text, style, attacker, actor)
    else
        inWorld(at, text, style)
    end
end

zq.listen("BLOW_LANDS", function(blow)
    local damage, target = blow.damage, blow.target
    if damage == 0 then return end
    local kind = damage < 0 and "heal" or target == zq.me and "wound" or damage >= 17 and "heavy" or "blow"
    numbers.show(target, math.abs(damage), kind, blow.attacker)
end)

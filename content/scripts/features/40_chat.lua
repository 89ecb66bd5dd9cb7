-- What the players say, with faces: <#smile> in a text shows the picture "smile" of the atlas "icons/faces". Above who says it
-- it stands for a moment, too: 79_remarks.lua. Players hear each other on all maps, and who comes, goes on or leaves.

local faces = { "smile", "grin", "laugh", "tears_of_joy", "wink", "love", "kiss", "shy", "cool", "king", "star", "tongue",
    "surprise", "think", "bored", "sleep", "sweat", "dizzy", "sad", "cry", "sick", "frozen", "angry", "rage" }
--- Who writes sees a word in its place: "(tears of joy)".
local function word(face) return "(" .. face:gsub("_", " ") .. ")" end
local byWord = {}
for _, face in ipairs(faces) do byWord[word(face)] = "<#" .. face .. ">" end

local function length(text) return select(2, text:gsub("[^\128-\191]", "")) end   -- in letters, not bytes
local longest = 200     -- letters that the server takes
--- As much of a text as anybody reads, in letters: servers may send more than can be laid out.
function zq.brief(text)
    local letters, most = 0, 300
    text = text:sub(1, 4 * most):gsub("%c", " ")   -- bytes; on one line, else they write lines in others' names
    for place in text:gmatch "()[^\128-\191]" do
        if letters == most then return text:sub(1, place - 1) end
        letters = letters + 1
    end
    return text
end

-- What belongs to no letter that can be seen. Of an emoji, which the field doesn't take, it keeps the joiners.
local unseen = { "[%s%c]", "\194[\160\173]", "\226\128[\128-\143\168-\175]", "\226\129[\159-\175]", "\227\128\128", "\239\184[\128-\143]", "\239\187\191" }
--- Whether a text shows anything.
function zq.isSeen(text)
    for _, part in ipairs(unseen) do text = text:gsub(part, "") end
    return text ~= ""
end

-- What others say comes without these words; word by word, as "wish it" holds one of them, too.
local PUtil = ZQ.Utility.PUtil
PUtil.InitSentiveWords { "fuck", "shit", "bitch", "asshole", "bastard", "idiot" }
local function mild(text)
    return (text:gsub("[^%s<>]+", function(part) return PUtil.FilterWithChar(part, "*", 0, nil) end))
end

local sayCode = require("pb").enum("world.Code", "SAY")
local lines, most = {}, 60
local shown, mostFaces = 0, 250   -- a RichText draws 256 pictures

local chat = {}
zq.panels.chat = chat

local unheard = {}    -- what the player said and the server hasn't passed on yet
local speakers = {}   -- by the key of their link
local function plain(words) return (words:gsub("<", "<\226\128\139")) end   -- a space of no width: no tag begins so
--- Names are links: a tap on one greets its player. What players write brings no markup but faces.
local function lineOf(id, name, text)
    local key = "player_" .. tostring(id)
    name = zq.brief(name)
    speakers[key] = name
    text = plain(zq.brief(text)):gsub("<\226\128\139#([%a_]+)>", function(face) return byWord[word(face)] end)
    return ("<a=%s><color=#FFC774>%s</color></a>  %s"):format(key, plain(name), text)
end

local function facesIn(line) return select(2, line:gsub("<#", "")) end
local function add(line, own)
    lines[#lines + 1] = line
    shown = shown + facesIn(line)
    while #lines > most or shown > mostFaces do shown = shown - facesIn(table.remove(lines, 1)) end
    if chat.view then chat:fill() elseif not own then zq.panels.menu:news(true) end
end

zq.server.on("SAY", function(say)
    local speaker, own = zq.actors[say.id], say.id == zq.server.id
    local text = own and say.text or mild(zq.brief(say.text))
    if speaker then zq.remark(speaker.eModel.positionAgent.transform, zq.brief(text):gsub("<#([%a_]+)>", word), speaker) end
    if zq.isNpc(say.id) then return end
    if own then table.remove(unheard, 1) end
    add(lineOf(say.id, say.name, text), own)
end)
zq.server.on("TRAVEL", function(travel)
    local map = travel.map
    local where = plain(zq.maps.titles[map] or zq.brief(map)):gsub("^The ", "the ")
    local does = map == "" and "has left the game" or travel.joins and "has joined the game, in " .. where
        or (map == zq.maps.name and "has come to " or "has gone to ") .. where
    add(("<color=#9FD8C8>%s %s.</color>"):format(plain(zq.brief(travel.name)), does))
end)
zq.server.on("connected", function(welcome)
    if zq.me and zq.me.id == welcome.id then return end   -- back after a cut line
    add("<color=#9FD8C8>Welcome to Lanternholm!</color> <#star>")
end)

function chat:onCreate(view)
    ui.onClick(view, "Window/Close", function() ui.close(view) end)
    self.text = ui.part(view, "Window/Lines/View/Text", RichText)
    self.text.customGetSprite = function(name, atlas)
        return ZQ.AppFacade.uiManager:GetSprite(atlas or "icons/faces", name)
    end
    self.text.onHrefClick:Add(function(key)
        if not speakers[key] then return end
        self.field.text = ("Hello %s! "):format(speakers[key])
        self.field:ActivateInputField()
    end)
    self.field = ui.part(view, "Window/Say", UIInputField)
    self.field.onSubmit:Add(function() self:send() end)
    self.field.onValueChanged:Add(function() self:count() end)
    ui.onClick(view, "Window/Send", function() self:send() end)

    local box = ui.part(view, "Window/Faces")
    ui.onClick(view, "Window/Face", function()
        box:SetActive(not box.activeSelf)
        self.field:ActivateInputField()
    end)
    for _, face in ipairs(faces) do
        local button = ui.add(view, "chat/face", "Window/Faces")
        ZQ.AppFacade.uiManager:LoadSprite(button:GetComponent(engine.Image), "icons/faces", face, 60)
        button:GetComponent(UIButton).actionClick = function()
            local text = self.field.text .. word(face)
            if length(text:gsub("%b()", byWord)) <= longest then self.field.text = text end   -- no half a face
            box:SetActive(false)
            self.field:ActivateInputField()
        end
    end
    self:fill(true)
    self.field:ActivateInputField()
end

function chat:onShape(tall, width, height)
    ui.part(self.view, "Window").rectangle.sizeDelta = { x = tall and 690 or 860, y = tall and math.min(1120, height - 120) or 660 }
end

--- The back key takes away the faces first.
function chat:onEscape()
    local box = ui.part(self.view, "Window/Faces")
    if box.activeSelf then box:SetActive(false) else ui.close(self.view) end
end

function chat:onShow() zq.panels.menu:news(false) end

--- Goes on to the newest line, unless the player has scrolled back to read.
function chat:fill(toEnd)
    local list = ui.part(self.view, "Window/Lines", engine.ScrollView)
    toEnd = toEnd or list.verticalNormalizedPosition < 0.01
    self.text.text = table.concat(lines, "\n")
    engine.Canvas.UpdateNow()
    if toEnd then list.verticalNormalizedPosition = 0 end
end

--- Shows how many letters are left, once they are few. Faces are longer on the way than in the field.
function chat:count()
    local left = longest - length(self.field.text:gsub("%b()", byWord))
    local label = ui.part(self.view, "Window/Left", engine.Text)
    label.text = left > 40 and "" or left < 0 and ("%d letters too many"):format(-left) or ("%d letters left"):format(left)
    label.color = left > 0 and { r = 0.45, g = 0.32, b = 0.25, a = 1 } or { r = 0.8, g = 0.2, b = 0.15, a = 1 }
    return left
end

--- Who talks goes on talking.
function chat:send()
    self.field:ActivateInputField()
    local text = self.field.text
    if not zq.isSeen(text) then self.field.text = "" return end
    if self:count() < 0 then return end
    if zq.server.quiet or not zq.server.send("SAY", { text = text:gsub("%b()", byWord) }) then return end   -- nobody hears it: it stays in the field
    unheard[#unheard + 1], self.field.text = text, ""
end

--- It comes back, to be changed or said again.
local function giveBack(reason)
    local text = table.remove(unheard, 1)
    if not text then return end
    if chat.view and chat.field.text == "" then chat.field.text = text end
    add(("<color=#FFA08C>That wasn't said: %s.</color>  %s"):format(reason, plain(text)))
end
zq.server.on("REFUSED", function(refused)
    if refused.code == "SAY" or refused.code == sayCode then giveBack(refused.reason) end
end)
zq.server.on("lost", function()
    while #unheard > 0 do giveBack("nobody was there") end
end)

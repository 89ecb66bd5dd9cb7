-- Features, the files in features/, share classes and panels. One adds to a function of another like this:
--
--     zq.extend(zq.Player, "setSwim", function(before, self, swims)
--         before(self, swims)                                   -- what it did until now
--         if swims then self.eModel:PlaySpecifiedAudio("event:/Fx/Character/Splash") end
--     end)
--
-- One that defines such a function anew would silence the other: that is an error in the log, which names both.

local extensions = setmetatable({}, { __mode = "k" })

--- `before` is the function as it is now, or what the class inherits by the time of the call; does nothing without either.
function zq.extend(owner, name, f)
    local own = rawget(owner, name)
    local function before(...)
        local class = getmetatable(owner)
        local now = own or class and class.__index[name]
        if now then return now(...) end
    end
    local function all(...) return f(before, ...) end
    extensions[all] = true
    owner[name] = all
end

local known = {}   -- the tables below `zq` → their functions and tables by name → { it, the file that it is from }

--- What a table had under a name before this file: its own, or its classes'.
local function earlier(owner, name)
    while owner do
        if known[owner] and known[owner][name] then return known[owner][name] end
        owner = getmetatable(owner)
    end
end

local function review(owner, path, file, seen)
    if seen[owner] then return end
    seen[owner] = true
    local isNew, members = not known[owner], known[owner] or {}
    for name, value in pairs(owner) do
        local kind = name ~= "__index" and type(value)
        if kind == "function" or kind == "table" then
            local last = not isNew and earlier(owner, name)
            if last and last[1] ~= value and last[2] ~= file and not extensions[value] then
                engine.error(("%s replaces %s.%s of %s: add to it with zq.extend"):format(file, path, name, last[2]))
            end
            if not last or last[1] ~= value then members[name] = { value, file } end
            if kind == "table" then review(value, path .. "." .. tostring(name), file, seen) end
        end
    end
    known[owner] = members
end

--- Reports what a file has replaced since the last call.
function zq.review(file) review(zq, "zq", file, {}) end

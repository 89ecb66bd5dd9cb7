/*
 * Plays a Lua file against the running client. Prepare fills the interpreter with calls that reach
 * into the world, the graphics and the phone, and adds the prelude's functions. Run then resumes
 * the file as a coroutine; whenever it yields, Frame moves the world on by step_ seconds, and the
 * file goes on after it. The log listener gathers lines_ meanwhile, for the file to ask about.
 */
#include "client/play.h"

#include <chrono>
#include <cstdlib>
#include <thread>

#include "core/utility/parse_util.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/preferences.h"
#include "engine/base/random.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/phone/phone.h"
#include "engine/scene/play_calls.h"
#include "engine/script/describe.h"
#include "engine/script/load_chunk.h"

using engine::LuaFunction;
using engine::LuaTable;
using engine::Value;

/// What lets frames pass is written in Lua: the file runs as a coroutine that hands over to the frame loop.
static const char* prelude = R"(
function frames(n) for _ = 1, n or 1 do coroutine.yield() end end
function seconds(s)
    local till = engine.Time.time + s - 1e-6
    repeat coroutine.yield() until engine.Time.time >= till
end
function wait(text, s)
    local till = engine.Time.realTime + (s or 30)
    while true do
        local good, result = pcall(game, "return " .. text)   -- what it asks for may not be there yet
        if good and result then return result end
        if engine.Time.realTime > till then
            error("waited " .. (s or 30) .. " s in vain for: " .. text .. (good and "" or "\n" .. tostring(result)), 2)
        end
        coroutine.yield()
    end
end
function check(condition, text)
    if not condition then error("check failed: " .. (text or "no text"), 2) end
    return condition
end
)";

Play::Play(engine::World& world, std::string file) : world_(world), file_(std::move(file)) {
    // Chance and the device are the same each time.
    engine::TheRandom().Seed(1);
    std::string deviceId = std::string(engine::Preferences::ownKeys) + "deviceId";
    // The id comes from the play file's name: the same file gets the same device in each run, two
    // files get different ones. An id that is already kept stays.
    if (!engine::ThePreferences().Has(deviceId)) engine::ThePreferences().Set(deviceId, engine::Md5Hex(file_));
    if (const char* clock = std::getenv("PLAY_CLOCK")) clock_.emplace(clock).Join();
    listener_ = engine::AddLogListener([this](const engine::LogLine& line) {
        // lines_ has no lock, so lines from other threads are left out.
        if (line.mainThread) lines_.push_back(line);
    });
}
Play::~Play() {
    // The listener holds this object's address and must not outlive it. The wall clock that Run
    // sets is global and goes back as well.
    engine::RemoveLogListener(listener_);
    engine::SetWallClock(nullptr);
}

void Play::Frame() {
    auto began = std::chrono::steady_clock::now();
    // Asked before the frame, too: work that ends within the frame still gets one short sleep
    // below.
    bool busy = world_.Busy();
    world_.Frame(step_);
    // Until what takes real time is through, and no longer than the frame.
    const auto end = began + std::chrono::duration<double>(step_);
    // At a step of 1/30 a busy frame that took 5 ms may wait some 28 ms more, but stops as soon as
    // the world is idle. An idle world doesn't wait at all, so a play runs as fast as its frames
    // are made.
    while ((busy || world_.Busy()) && std::chrono::steady_clock::now() < end) {
        std::this_thread::sleep_for(std::chrono::microseconds(500));
        busy = false;
    }
    if (clock_) clock_->Step(step_);
}

namespace {
// Bound by hand: these closures need the play object.
template <class F>
void Let(engine::Interpreter& lua, LuaTable table, const char* name, F function) {
    // Stores the function object in a userdata and makes that the first upvalue of a C closure.
    // Lua takes a plain function pointer, so the inner lambda can't capture the object and finds
    // it through the upvalue.
    lua_State* L = lua.State();
    table.Push(L);
    new (lua_newuserdata(L, sizeof(F))) F(std::move(function));  // lives as long as the interpreter
    lua_pushcclosure(
        L,
        [](lua_State* L) {
            return engine::detail::Guarded(L, [L] {
                auto& call = *static_cast<F*>(lua_touserdata(L, lua_upvalueindex(1)));
                engine::Rest results = call(engine::Read<engine::Rest>(L, 1).values);
                return engine::detail::PushResult(L, results);
            });
        },
        1);
    // Takes the closure off the stack; the pop then removes the table, and the stack is as it was.
    lua_setfield(L, -2, name);
    lua_pop(L, 1);
}
// An argument left out becomes an empty Value, which lets the calls below have optional arguments
// with defaults.
Value At(const std::vector<Value>& arguments, size_t i) {
    return i < arguments.size() ? arguments[i] : Value();
}
}  // namespace

void Play::Prepare() {
    using Arguments = const std::vector<Value>&;
    auto globals = lua_.Globals();
    Let(lua_, globals, "step", [this](Arguments a) {
        // Seconds for each frame from the next one on: step(0.1) makes ten frames a second of
        // game. Without an argument the step stays.
        step_ = At(a, 0).Number(step_);
        return engine::Rest();
    });
    Let(lua_, globals, "log", [this](Arguments a) {
        // The level's number is the index, so the names must keep the order of LogLevel, and a new
        // level needs one here.
        static const char* names[] = {"info", "warning", "error", "assert", "exception"};
        std::string wanted = At(a, 0).Text();
        LuaTable list = lua_.NewTable();
        int count = 0;
        for (auto& line : lines_) {
            const char* level = names[int(line.level)];
            // Without a wanted level, lines of all levels are listed.
            if (!wanted.empty() && wanted != level) continue;
            LuaTable entry = lua_.NewTable();
            entry.Set("level", level);
            entry.Set("text", line.text);
            list.Set(++count, entry);
        }
        return engine::Rest{{list}};
    });
    Let(lua_, globals, "resize", [](Arguments a) {
        auto width = int(At(a, 0).Int()), height = int(At(a, 1).Int());
        if (width < 1 || height < 1) throw engine::ScriptError("resize wants a width and a height in pixels");
        engine::Graphics::Current().SetSize(width, height);
        return engine::Rest();
    });
    Let(lua_, globals, "picture", [](Arguments a) {
        auto& graphics = engine::Graphics::Current();
        engine::image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
        // Makes each pixel opaque, as the fourth byte of four is its alpha: 3, 7, 11 and so on.
        // The call "pixel" gives alpha as it was read.
        for (size_t i = 3; i < picture.pixels.size(); i += 4) picture.pixels[i] = 255;
        std::string file = At(a, 0).Text("picture.png");
        if (!picture.Save(file)) throw engine::ScriptError("can't write " + file);
        return engine::Rest();
    });
    Let(lua_, globals, "pixel", [](Arguments a) {
        auto& graphics = engine::Graphics::Current();
        engine::image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
        auto pixel = picture.At(int(At(a, 0).Int()), int(At(a, 1).Int()));
        return engine::Rest{{int(pixel[0]), int(pixel[1]), int(pixel[2]), int(pixel[3])}};
    });
    LuaTable phone = lua_.NewTable();
    globals.Set("phone", phone);
    auto& theirs = world_.Get<engine::Phone>();
    Let(lua_, phone, "answer", [&theirs](Arguments a) {
        // A function is called to work out the answer; anything else is itself the answer.
        if (LuaFunction function = At(a, 1).Function())
            theirs.Answer(At(a, 0).Text(), [function](const engine::Rest& rest) { return function.Call<Value>(rest); });
        else
            theirs.Answer(At(a, 0).Text(), At(a, 1));
        return engine::Rest();
    });
    Let(lua_, phone, "facts", [&theirs](Arguments a) {
        // Goes the way of the --phone file: the table becomes JSON for the same Load, and
        // "phone.facts" stands where the file's name would.
        theirs.Load(ZQ::Utility::ParseUtil::TableToJson(At(a, 0).Table()), "phone.facts");
        return engine::Rest();
    });
    Let(lua_, phone, "call", [&theirs](Arguments a) {
        if (At(a, 1).IsNone())
            theirs.Receive(At(a, 0).Text());
        else
            theirs.Receive(At(a, 0).Text(), At(a, 1).Text());
        return engine::Rest();
    });
    Let(lua_, phone, "pause", [this](Arguments a) {
        // Held keys and touches are let go first, as when the window loses the focus.
        if (At(a, 0).Bool()) world_.Get<engine::Input>().LetGo();
        world_.SetPaused(At(a, 0).Bool());
        return engine::Rest();
    });
    Let(lua_, phone, "person", [&theirs](Arguments a) {
        theirs.SetPerson(At(a, 0).Bool());
        return engine::Rest();
    });
    Let(lua_, phone, "calls", [this, &theirs](Arguments) {
        // A new table for each call, so a script that changes it doesn't touch the phone's own
        // list.
        LuaTable list = lua_.NewTable();
        int count = 0;
        for (auto& asked : theirs.Calls()) {
            LuaTable entry = lua_.NewTable();
            entry.Set("name", asked.method);
            entry.Set("arguments", asked.arguments);
            entry.Set("types", asked.types);
            list.Set(++count, entry);
        }
        return engine::Rest{{list}};
    });
    // The prelude looks up names such as "game" when its functions run, so they may be added after
    // it. Its seconds(1) takes 30 frames at a step of 1/30, if game time keeps that pace: the 1e-6
    // taken off spares a 31st for a rounding error.
    lua_.DoString(prelude, "play");
    for (auto* calls = engine::PlayCalls::first; calls; calls = calls->next) calls->add(lua_, world_);
}

// Gives 0 when the file ran to its end, 1 when it failed or the client quit first, and 2 when it
// couldn't be read or loaded.
int Play::Run() {
    // The calendar moves with the stepped clock, from the same day on in each run.
    engine::SetWallClock([] { return 1700000000000 + int64_t(engine::Clock::Current().realTime * 1000); });
    auto text = engine::ReadFile(file_);
    if (!text) return engine::Error("there is no play file {}", file_), 2;
    lua_State* L = lua_.State();
    lua_State* co = nullptr;
    try {
        Prepare();
        // The stack holds the one reference that keeps the coroutine from being collected.
        co = lua_newthread(L);  // stays on the stack
        // The "@" tells Lua that the chunk's name is a file, so messages begin with the file and
        // line.
        if (engine::LoadChunk(co, *text, ("@" + file_).c_str())) throw engine::ScriptError(lua_tostring(co, -1));
    } catch (const engine::ScriptError& error) {
        engine::LogWrite(engine::LogLevel::Error, error.what(), error.trace);
        return 2;
    }
    while (!world_.QuitAsked()) {
        int state = lua_resume(co, 0);
        if (state == 0) return 0;
        if (state != LUA_YIELD) {
            // A failed coroutine keeps its stack, so the trace can still show where it stood.
            luaL_traceback(L, co, lua_tostring(co, -1), 0);
            engine::LogWrite(engine::LogLevel::Error, lua_tostring(L, -1));
            return 1;
        }
        // Drops what was yielded, so that nothing piles up from frame to frame.
        lua_settop(co, 0);
        Frame();
    }
    // Reached when a quit was asked for while the file still waited for a frame. A file that ends
    // before its next yield counts as ended, with 0.
    return engine::Error("the client quit before {} had ended", file_), 1;
}

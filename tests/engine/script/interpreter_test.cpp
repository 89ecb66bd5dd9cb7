/*
 * Lua snippets run here against small C++ classes, and the tests check what comes back: values,
 * error texts, log lines and the state of the C++ objects. The DESCRIBE blocks make the classes
 * known to scripts. A test usually hands an object to the fixture's interpreter with Let, runs
 * text with Run or Error, then looks at the result or at the object itself. Globals stay between
 * the runs of one test, so later snippets build on earlier ones. Some tests swap settings that
 * outlive their interpreter, such as the memory limit, and put them back at the end.
 */
#include "engine/script/interpreter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>
#include <filesystem>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "engine/script/loop_watch.h"
#include "engine/script/only_instance.h"
#include "support/temporary_folder.h"

namespace engine {
using testing::HasSubstr;

// The gap between 0 and 5 matters: a binding that passed on the position of Angry instead of its
// value would give 1, where the test wants 5.
enum class Mood { Calm, Angry = 5 };
// It has no base class and travels by value: a script writes it as a plain table such as {damage =
// 3, from = 'a'}.
struct Hit {
    int damage = 0;
    std::string from;
};
// Brings together the kinds of members that a binding must handle: fields, a reference, a
// callback, an event, methods, overloads and statics.
class Creature : public NamedObject {
public:
    float speed = 1.5f;
    vec3 place{0};
    int64_t id = 0;
    Mood mood = Mood::Calm;
    Ref<Creature> friendOf;
    Callback<int(int)> onHit;
    Event<std::string> onCall;
    std::string Name() const { return "creature " + name; }
    // A missing second argument counts as 100, so a script can tell it from a given one: Add(1, 2)
    // is 3 and Add(1) is 101.
    int Add(int a, std::optional<int> b) { return a + b.value_or(100); }
    std::tuple<float, float, float> Parts() { return {place.x, place.y, place.z}; }
    // Calls back into Lua from within a call that came from Lua. Tests use it to put a C++ frame
    // in the middle of a script's stack, for traces, for endless recursion and for endless loops.
    void Ask(const LuaFunction& question) { question.Call(); }
    void Shout() { onCall("!"); }
    void Howl(bool) {}
    void Greet(Creature& other) { other.speed = speed; }
    // A plain C++ exception, not a ScriptError: the interpreter has to turn it into a script error
    // that names the line of the call.
    void Fail() { throw std::runtime_error("it bites"); }
    // The two overloads differ in their result alone, so the number that a script gets back shows
    // which one its argument chose.
    int Set(int) { return 1; }
    int Set(const std::string&) { return 2; }
    // The search starts from a damage of 0, so an empty list gives a default Hit, and of two equal
    // hits the first one wins.
    Hit Strongest(const std::vector<Hit>& hits) {
        Hit best;
        for (auto& hit : hits)
            if (hit.damage > best.damage) best = hit;
        return best;
    }
    // Counts what was passed, with nil in the middle included: Count(1, nil, 'x') is 3.
    static int Count(Rest rest) { return int(rest.values.size()); }
    static int Doubled(int a) { return 2 * a; }
    // Static, so what a script assigns outlives its interpreter: after the first test has run, it
    // stays "beasts" for the rest of the process.
    static inline std::string kingdom = "animals";
    std::string Describe() const override { return name; }
};
// Derived, to show that members of the base are reached through it. Errors about those name the
// class that declares them, as in "engine.Creature.speed" for a wolf.
class Wolf : public Creature {
public:
    int teeth = 42;
    std::vector<int> scars{1, 2};
    std::vector<Hit> hits{{7, "boar"}};
};
// Counted by reference, so that a script can share in owning it. The body is a Value, which lets
// it hold a table of the script or a wide integer.
class Letter : public Counted {
public:
    Letter(std::string text, Value body) : text(std::move(text)), body(std::move(body)) { ++alive; }
    ~Letter() override { --alive; }
    std::string text;
    Value body;
    // Goes up in the constructor and down in the destructor. A test that expects exactly 1 relies
    // on the tests before it having destroyed their letters.
    static inline int alive = 0;
};

DESCRIBE(Mood) {
    type.Value("Calm", Mood::Calm), type.Value("Angry", Mood::Angry);
}
DESCRIBE(Hit) {
    type.Field<&Hit::damage>("damage"), type.Fields<&Hit::from>();
}
DESCRIBE(Creature) {
    type.Base<Object>();
    type.Fields<&Creature::speed, &Creature::place>();
    // Scripts see this field under a name of its own, bigId; "id" isn't bound.
    type.Field<&Creature::id>("bigId");
    type.Fields<&Creature::mood, &Creature::friendOf>();
    type.States<&Creature::onHit, &Creature::onCall>();
    // Made from a getter alone, so an assignment to title fails with "can only be read".
    type.Property<&Creature::Name>("title");
    type.Methods<&Creature::Add, &Creature::Parts, &Creature::Ask, &Creature::Shout, &Creature::Howl, &Creature::Greet,
                 &Creature::Fail>();
    // The cast picks one overload, since &Creature::Set alone is ambiguous. Both are added under
    // the same name, and the type of the argument decides between them at the call.
    type.Method<static_cast<int (Creature::*)(int)>(&Creature::Set)>("Set");
    type.Method<static_cast<int (Creature::*)(const std::string&)>(&Creature::Set)>("Set");
    type.Methods<&Creature::Strongest>();
    type.Statics<&Creature::Count, &Creature::kingdom, &Creature::Doubled>();
}
DESCRIBE(Wolf) {
    // Without the base, a wolf would have its own three fields and none of the members of
    // Creature.
    type.Base<Creature>();
    type.Fields<&Wolf::teeth, &Wolf::scars, &Wolf::hits>();
}
DESCRIBE(Letter) {
    type.Base<Counted>();
    // This is what makes engine.Letter('hi', body) work. Wolf describes no constructor, so calling
    // engine.Wolf() is an error.
    type.Constructor<std::string, Value>();
    type.Fields<&Letter::text, &Letter::body>();
}

// Every test gets a new interpreter. It outlives the objects that a test declares locally, so
// globals may still refer to destroyed objects when it closes.
struct Gate : testing::Test {
    Interpreter lua;
    // Gives the first result, or an empty Value when the script returns nothing. A ScriptError
    // isn't caught here, so an unexpected one fails the test with its text.
    Value Run(const std::string& text) {
        auto results = lua.DoString(text);
        return results.empty() ? Value() : results[0];
    }
    // Gives the message without the trace. A script that succeeds gives "no error", which then
    // shows up in the failed match.
    std::string Error(const std::string& text) {
        try {
            lua.DoString(text);
        } catch (const ScriptError& error) {
            return error.what();
        }
        return "no error";
    }
    void Let(const char* name, const Value& value) { lua.Globals().Set(name, value); }
};

TEST_F(Gate, BoundMembersWorkAsWritten) {
    Wolf wolf;
    wolf.name = "grey";
    Let("wolf", &wolf);
    EXPECT_EQ(Run("wolf.speed = 3; wolf.place = {x = 1, y = 2, z = 3}; return wolf.speed").Number(), 3);
    EXPECT_EQ(wolf.place, vec3(1, 2, 3));
    // Each part has its own decimal place, so a wrong order shows: 1 * 100 + 2 * 10 + 3 = 123.
    EXPECT_EQ(Run("local x, y, z = wolf:Parts() return x * 100 + y * 10 + z").Number(), 123);
    // The first call gives 3, the second 1 + 100 = 101, together 104.
    EXPECT_EQ(Run("return wolf:Add(1, 2) + wolf:Add(1)").Number(), 104);
    EXPECT_EQ(Run("return wolf.title .. wolf.teeth").Text(), "creature grey42");
    EXPECT_EQ(Run("return wolf:Set(1) * 10 + wolf:Set('a')").Number(), 12);
    EXPECT_EQ(Run("return engine.Creature.Count(1, nil, 'x')").Number(), 3);
    EXPECT_EQ(Run("engine.Creature.kingdom = 'beasts' return engine.Wolf.kingdom").Text(), "beasts");
    EXPECT_EQ(Run("return wolf:Strongest({{damage = 3, from = 'a'}, {damage = 9, from = 'b'}}).from").Text(), "b");
    EXPECT_EQ(Run("wolf.mood = engine.Mood.Angry return wolf.mood").Number(), 5);
    // In Lua, "and" gives its second operand when the first is true, so the text arrives only if
    // the reference compares equal to the wolf.
    EXPECT_EQ(Run("wolf.friendOf = wolf return wolf.friendOf == wolf and tostring(engine.Wolf)").Text(), "engine.Wolf");
    // The id is 2^53 + 3, which a double can't hold. It is handed over as text so that no digit is
    // lost on the way.
    Run("wolf.bigId = '9007199254740995'");
    EXPECT_EQ(wolf.id, 9007199254740995);
    // Two reads of the field must compare equal and also find the same table entry. Lua looks up
    // keys by identity, so equality alone wouldn't be enough.
    EXPECT_TRUE(Run("return wolf.bigId == wolf.bigId and ({[wolf.bigId] = true})[wolf.bigId]").Bool());
    // The keys are chosen to catch a cut to 32 bits: 4294967297 is 2^32 + 1 and would become 1,
    // finding the 10 that belongs to another key. A key that isn't there reads as 0.
    LuaTable byId = Run("return {10, [4294967298] = 20, [wolf.bigId] = 30}").Table();
    EXPECT_EQ(byId.Get<int>(1), 10);
    EXPECT_EQ(byId.Get<int>(4294967297), 0);
    EXPECT_EQ(byId.Get<int>(4294967298), 20);
    EXPECT_EQ(byId.Get<int>(wolf.id), 30);
}

TEST_F(Gate, MistakesAreNamed) {
    Wolf wolf;
    Let("wolf", &wolf);
    for (auto [script, part] : std::vector<std::pair<const char*, const char*>>{
             {"return wolf.sped", "engine.Wolf has no member \"sped\" (did you mean \"speed\"?)"},
             {"wolf.speed = 'fast'", "engine.Creature.speed: wants a number, not string"},
             {"wolf:Add('x')", "argument 1 of engine.Creature.Add wants an integer, not string"},
             {"wolf.speed = wolf", "wants a number, not an engine.Wolf"},
             {"wolf:Howl('false')", "wants a boolean, not string"},
             {"wolf:Add()", "invalid arguments to method: engine.Creature.Add"},
             {"wolf:Set({})", "it takes"},
             {"wolf.title = 'x'", "can only be read"},
             {"wolf:Fail()", "LuaState:1: it bites"},
             {"wolf.Add(1, 2)", "engine.Creature.Add wants an engine.Creature before the \":\", not number"},
             {"local function f() return wolf:Fail() end\nf()", "LuaState:2: it bites"},
             {"engine.Weather:Twice({})", "called with \".\", not \":\""},
             {"return engine.Wlof", "engine has no \"Wlof\" (did you mean \"Wolf\"?)"},
             {"wolf.onCall(print)", "an engine.Event is no function: use its Add"},
             {"return engine.Wolf.teeth", "engine.Wolf.teeth belongs to the objects, not to the class"},
             {"engine.Wolf.teeth = 3", "belongs to the objects"},
             {"engine.Wolf.kingdon = 3", "(did you mean \"kingdom\"?)"},
             {"error({code = 3})", "error object is a table value"},
             {"engine.Wolf()", "can't be made by calling it"},
             {"return engine.Mood.Sad", "no value \"Sad\""}})
        EXPECT_THAT(Error(script), HasSubstr(part)) << script;
    EXPECT_EQ(lua_gettop(lua.State()), 1);  // nothing is left lying about
    // Find is the quiet way to ask: the same names that raise an error inside a script give an
    // empty result here.
    EXPECT_TRUE(lua.Find("engine.Wlof").IsNone());
    EXPECT_TRUE(lua.Find("engine.Wolf.kingdon").IsNone());
}

TEST_F(Gate, AScriptThatForgotItsReturnIsNamed) {
    // Fills in the text and returns whether there is such a script. The dots of a required name
    // arrive as slashes with ".lua" at the end, so 'lib.words' asks for "lib/words.lua".
    lua.findScript = [](const std::string& name, std::string& text) {
        if (name == "lib/words.lua") text = "local words = {hello = 1}";
        if (name == "main.lua") text = "local words = require 'lib.words'\nreturn words.hello";
        if (name == "flag.lua") text = "local words = true\nreturn words.hello";
        return !text.empty();
    };
    EXPECT_THAT(
        Error("require 'main'"),
        HasSubstr("main.lua:2: attempt to index local 'words' (a boolean value); lib/words.lua returns nothing"));
    // Here the boolean is the script's own and comes from no require, so the hint about a missing
    // return would mislead.
    EXPECT_THAT(Error("require 'flag'"), Not(HasSubstr("returns nothing")));
}

// Three Lua functions with a C++ call between each two of them. The trace must join the pieces,
// though the error passes through Ask twice as an exception.
TEST_F(Gate, AnErrorKeepsItsStackThroughTheClient) {
    Creature creature;
    Let("c", &creature);
    lua.DoString(
        "function deepest() local nothing\n return nothing.x end\n"
        "function middle()\n c:Ask(deepest) end\n"
        "function outer()\n\n c:Ask(middle) end");
    try {
        lua.DoString("outer()");
        FAIL();
    } catch (const ScriptError& error) {
        EXPECT_STREQ(error.what(), "LuaState:2: attempt to index local 'nothing' (a nil value)");
        for (const char* part : {"LuaState:2: in function", "LuaState:4: in function", "LuaState:7: in function",
                                 "LuaState:1: in main chunk"})
            EXPECT_THAT(error.trace, HasSubstr(part));
    }
    // The error unwound several nested calls; the height of the stack must be what it was before
    // them.
    EXPECT_EQ(lua_gettop(lua.State()), 1);
    // A script that handles it gets the text alone, and the next error has a stack of its own.
    EXPECT_EQ(Run("local good, text = pcall(outer) return text").Text(),
              "LuaState:2: attempt to index local 'nothing' (a nil value)");
    try {
        lua.DoString("error('another')");
    } catch (const ScriptError& error) {
        EXPECT_THAT(error.trace, testing::Not(HasSubstr("LuaState:4")));
    }
}

TEST_F(Gate, AnAddressUsedAgainIsSomethingNew) {
    // One buffer large enough for both classes puts the second object at the very address of the
    // first. A lookup by address alone would take the letter for the old wolf.
    alignas(16) char memory[std::max(sizeof(Wolf), sizeof(Letter))];
    auto* wolf = ::new (memory) Wolf;
    Let("old", wolf);
    wolf->~Wolf();
    auto* letter = ::new (memory) Letter("hi", {});
    letter->Hold();  // never freed: it lies here
    Let("new", letter);
    EXPECT_EQ(Run("return new.text").Text(), "hi");
    EXPECT_TRUE(Run("return engine.gone(old) and not engine.gone(new)").Bool());
    // The script has to let go before the destructor is called by hand below, or the interpreter
    // would later release a letter that no longer exists.
    Run("new = nil collectgarbage()");
    letter->~Letter();
}

TEST_F(Gate, DestroyedObjectsAnswerClearly) {
    auto* wolf = new Wolf;
    wolf->name = "boss";
    Let("wolf", wolf);
    // The number is arbitrary; it has to come back in the message about the destroyed wolf.
    SetFrameForReports(902);
    DestroyNow(wolf);
    FreeEnded();
    std::vector<std::unique_ptr<Wolf>> others;  // one of them takes the slot
    for (int i = 0; i < 3; ++i) others.push_back(std::make_unique<Wolf>());
    // The name was read before the object was freed, as the message still has "boss" afterwards.
    EXPECT_THAT(Error("return wolf.speed"), HasSubstr("\"boss\""));
    EXPECT_THAT(Error("wolf:Add(1)"), HasSubstr("was destroyed in frame 902"));
    EXPECT_TRUE(Run("return engine.gone(wolf)").Bool());
    Let("other", others[0].get());
    // A destroyed object may be assigned to a reference without an error, and the field then reads
    // as nil.
    EXPECT_TRUE(Run("other.friendOf = wolf return other.friendOf == nil").Bool());
    // Three cases with three messages: an object that is gone, an argument that is missing, and an
    // explicit nil.
    EXPECT_THAT(Error("other:Greet(wolf)"), HasSubstr("wants an engine.Creature; the engine.Wolf \"boss\""));
    EXPECT_THAT(Error("other:Greet()"), HasSubstr("invalid arguments"));
    EXPECT_THAT(Error("other:Greet(nil)"), HasSubstr("wants an engine.Creature, not nil"));
}

TEST_F(Gate, TablesThatRefuseToBeReadAreAnError) {
    // Any missing key but 'from' raises an error inside __index. It is raised while C++ reads the
    // table, so it must come out as a ScriptError there.
    Run("odd = setmetatable({}, {__index = function(_, key) if key == 'from' then return 'me' end error('no ' .. key) "
        "end})");
    for (auto read : std::vector<std::function<void()>>{[&] { lua.Globals().Get<vec3>("odd"); },
                                                        [&] { lua.Globals().Get<Hit>("odd"); }}) {
        try {
            read();
            ADD_FAILURE();
        } catch (const ScriptError& error) {
            EXPECT_THAT(error.what(), HasSubstr("no "));
        }
    }
    // With damage stored in the table itself, __index isn't asked for it any more. 'from' still
    // comes through __index, and the same table now reads as a Hit.
    EXPECT_EQ(Run("odd.damage = 7 return odd").Table().Home(), &lua);
    EXPECT_EQ(lua.Globals().Get<Hit>("odd").from, "me");
    EXPECT_EQ(lua_gettop(lua.State()), 1);
}

TEST_F(Gate, CallbacksKeepTheirFunctionAndBecomeInert) {
    Creature creature;
    Let("c", &creature);
    Run("heard = '' ; f = function(t) heard = heard .. t end; c.onHit = function(n) return n * 2 end");
    EXPECT_EQ(creature.onHit(21), 42);
    // Reading the callback gives back the very function that was put in, not a new wrapper around
    // it, even after it was written back.
    EXPECT_TRUE(Run("local g = c.onHit; c.onHit = g; return g == c.onHit").Bool());
    // Added twice and removed once, f is left in the event once. The calls with "hey" and '!'
    // therefore give "hey!" with nothing doubled.
    Run("c.onCall:Add(f); c.onCall:Add(f); c.onCall:Remove(f)");
    creature.onCall("hey");
    Run("c.onCall:Call('!')");
    EXPECT_EQ(Run("return heard").Text(), "hey!");
    EXPECT_ANY_THROW(Run("c.onCall:Call({})"));
    // A callback that was replaced is let go.
    Run("seen = setmetatable({}, {__mode = 'k'}) do local g = function() end seen[g] = 1 c.onHit = g c.onCall:Add(g) "
        "c.onHit = nil c.onCall:Remove(g) end collectgarbage() collectgarbage()");
    EXPECT_TRUE(Run("return next(seen) == nil").Bool());
    Run("c.onHit = function() error('ouch') end");
    // An error in a script's callback doesn't reach the C++ caller, which gets 0 instead.
    EXPECT_EQ(creature.onHit(1), 0);  // logged
    // Copied before the interpreter closes, so this shows that copies become inert too and not
    // just the callback in the creature.
    auto kept = creature.onHit;
    lua.Close();
    EXPECT_EQ(kept(1), 0);
    EXPECT_FALSE(kept);
}

TEST_F(Gate, ScriptsCallKeepAndWriteBackWhatTheClientSet) {
    auto creature = std::make_unique<Creature>();
    Let("c", creature.get());
    // The lambda uses the creature through a raw pointer, so it must not run once the creature is
    // gone; the second half of this test is about that.
    creature->onHit = [me = creature.get()](int damage) { return damage + int(me->speed); };
    creature->speed = 1;
    // The script wraps the client's function: (20 + 1) * 2 = 42. Writing "before" back must remove
    // the wrapper again, which gives 21.
    Run("before = c.onHit c.onHit = function(n) return before(n) * 2 end");
    EXPECT_EQ(creature->onHit(20), 42);
    Run("c.onHit = before");
    EXPECT_FALSE(creature->onHit.Script()) << "the client's own again, not a script's function around it";
    EXPECT_EQ(creature->onHit(20), 21);
    EXPECT_THAT(Error("before('hard')"), HasSubstr("wants an integer"));
    Creature other;
    Let("other", &other);
    Run("other.onHit = before");
    EXPECT_EQ(other.onHit(20), 21);
    creature.reset();
    // C++ gets 0 without the lambda being run, since its pointer would dangle. A script that calls
    // the same function gets an error instead.
    EXPECT_EQ(other.onHit(20), 0) << "it ends with the creature that it uses, whoever has it";
    EXPECT_THAT(Error("before(1)"), HasSubstr("destroyed")) << "it may use what is gone";
    Run("before = nil collectgarbage()");
}

TEST_F(Gate, EventsMayChangeWhileTheyAreCalled) {
    Creature creature;
    Let("c", &creature);
    Run(R"(heard = ''
        local function say(t) return function() heard = heard .. t end end
        local second, third = say '2', say '3'
        c.onCall:Add(function() heard = heard .. '1' c.onCall:Remove(third) c.onCall:Add(say '4') end)
        c.onCall:Add(second)
        c.onCall:Add(third))");
    creature.onCall("");
    // The text is "12" from the handlers followed by the count of 3. The third was removed before
    // its turn and is skipped in the call under way.
    EXPECT_EQ(Run("return heard .. c.onCall:Count()").Text(), "123");  // 3 left, and 4 waits for the next call
    creature.onCall("");
    // The second call adds "124": the '4' from the first round now has its turn, while the one
    // added in this round waits again.
    EXPECT_EQ(Run("return heard").Text(), "12124");
    // The handler empties the event and then calls it. Nothing is left to run, so it doesn't call
    // itself without end, and "a" appears once.
    Run("heard = '' c.onCall:RemoveAll() c.onCall:Add(function() heard = heard .. 'a' c.onCall:RemoveAll() "
        "c.onCall:Call('') end)");
    creature.onCall("");
    EXPECT_EQ(Run("return heard .. c.onCall:Count()").Text(), "a0");
}

TEST_F(Gate, ByteCodeIsRefusedEverywhere) {
    // Three ways in: a string, a string with mode 'b' asked for outright, and a reader function
    // that hands over the code as a piece.
    for (const char* script : {"local f = assert(load(string.dump(function() end)))",
                               "assert(loadstring(string.dump(function() end), 'x', 'b'))",
                               "local given assert(load(function() if not given then given = true return "
                               "string.dump(function() end) end end))"})
        EXPECT_THAT(Error(script), HasSubstr("attempt to load chunk with wrong mode")) << script;
    EXPECT_EQ(Run("local f = load('return x', 'name', 't', {x = 7}) return f()").Number(), 7);
    EXPECT_EQ(Run("return loadstring('return 8')()").Number(), 8);
    // The switch is looked at when a chunk is loaded, so it works on an interpreter that has
    // already run scripts.
    lua.allowByteCode = true;
    EXPECT_EQ(Run("return load(string.dump(function() return 9 end))()").Number(), 9);
}

TEST_F(Gate, ScriptsReachMemoryThroughTheirBindingsOnly) {
    lua.Globals().Set("id", int64_t(1) << 60);  // made of a C type
    EXPECT_THAT(Error("require('ffi')"), HasSubstr("no script \"ffi\""));
    // The interpreter needs C types for wide integers, yet the library behind them must not be
    // left where a script can pick it up. Comparing such an integer still works.
    EXPECT_TRUE(Run("return package.loaded.ffi == nil and package.loadlib == nil and id > 5").Bool());
    EXPECT_THAT(Error("return id.spare[1e12]"), HasSubstr("no member"));
}

TEST_F(Gate, CountedInstancesLiveWhileAScriptHoldsThem) {
    Run("letter = engine.Letter('hi', {tab = 2}); letter.text = letter.text .. '!'");
    EXPECT_EQ(Letter::alive, 1);
    // A borrowed pointer: it is good as long as the global "letter" holds the object.
    auto* letter = Run("return letter").As<Letter>();
    EXPECT_EQ(letter->text, "hi!");
    EXPECT_EQ(letter->body.Table().Get("tab", 0), 2);
    // The table comes back as the same table, not as a copy, since == on tables compares identity.
    EXPECT_TRUE(Run("local t = {}; letter.body = t; return letter.body == t").Bool());
    Run("letter = nil collectgarbage() collectgarbage()");
    EXPECT_EQ(Letter::alive, 0);
}

TEST_F(Gate, AScriptMayCloseItsOwnInterpreter) {
    Creature creature;
    // Separate from the fixture's interpreter, because this one is destroyed while its own script
    // runs.
    auto own = std::make_unique<Interpreter>();
    own->Globals().Set("c", &creature);
    LuaTable kept = own->NewTable();
    creature.onCall.Add([&](std::string) { own.reset(); });
    // The call goes on to its end although its interpreter is gone.
    LuaFunction caller = own->DoString("return function() c:Shout() local t = {} return #t + 5 end")[0].Function();
    // The script makes a new table after the interpreter is gone, so the Lua state has to last
    // until the call returns. The table is empty: 0 + 5 = 5. After that the handles are dead, and
    // another call throws.
    EXPECT_EQ(caller.Call<int>(), 5);
    EXPECT_FALSE(kept);
    EXPECT_THROW(caller.Call(), ScriptError);
}

TEST_F(Gate, AClosedInterpreterRefusesScriptsAndFindsNothing) {
    Creature creature;
    Interpreter own;
    own.Globals().Set("c", &creature);
    // Close leaves the Interpreter object in place, so it can still be asked afterwards, unlike in
    // the test before.
    creature.onCall.Add([&](std::string) { own.Close(); });
    // The script that closed it still runs, and may ask for more.
    LuaFunction caller = own.DoString("return function(ask) c:Shout() return select(2, pcall(ask)) end")[0].Function();
    // Made before the close and run after it through pcall, so the refusal arrives as text and not
    // as an exception.
    LuaFunction ask = own.DoString("return function() return require 'main' end")[0].Function();
    EXPECT_THAT(caller.Call<std::string>(ask), HasSubstr("the scripts have been closed"));
    // What would return a handle gives an empty one after the close; what would run a script
    // throws.
    EXPECT_FALSE(own.Globals());
    EXPECT_FALSE(own.NewTable());
    EXPECT_FALSE(own.Function("print"));
    EXPECT_THROW(own.DoString("return 1"), ScriptError);
    EXPECT_THROW(own.DoFile("main"), ScriptError);
}

/// LuaJIT's machine code for such a loop may crash, see load_chunk.h.
TEST_F(Gate, LoopsOverPairsAreNotCompiled) {
    const char* script = R"(
        local compiled, util = {}, require 'jit.util'
        local function note(what, _, code, place)
            if what == 'start' then compiled[util.funcinfo(code).linedefined] = true end
        end
        local t = {a = 1, b = 2, c = 3}
        local function walk() for k, v in pairs(t) do t[k] = v + 1 end end
        local function count() local n = 0 for i = 1, 3 do n = n + i end return n end
        local made = load 'return function(t) for k in pairs(t) do t[k] = 1 end end' ()
        jit.attach(note, 'trace')
        for i = 1, 1000 do walk() count() made(t) end
        jit.attach(note)
        return (compiled[7] and 'walk ' or '') .. (compiled[8] and 'count ' or '') .. (compiled[1] and 'made' or ''))";
    // The loop in count must show up: without it, a compiler that was switched off would pass this
    // test as well.
    EXPECT_EQ(Run(script).Text(), "count ");
}

TEST_F(Gate, EndlessRecursionThroughBothLanguagesIsAScriptError) {
    Creature creature;
    Let("c", &creature);
    // Each level goes through Ask and so uses the C++ stack too, which would overflow without a
    // limit on the nesting.
    EXPECT_THAT(Error("function deep() c:Ask(deep) end deep()"),
                testing::MatchesRegex("LuaState:1: stack overflow: .*nest too deep"));
    EXPECT_EQ(Run("return 1").Number(), 1);
}

TEST_F(Gate, WhatGrowsWithoutEndIsAScriptError) {
    // The limit is 50 MiB for this test. The old value is kept to be restored in the last line.
    const size_t before = std::exchange(mostScriptMemory, size_t(50) << 20);
    // The function is named, and the next ones have their room again.
    Run("animal = {}\nfunction animal.grow() local all = {} for i = 1, 1e9 do all[i] = { i } end end");
    const LuaTable animal = lua.Table("animal");
    // The client has three ways to call a script's function, and the error must name the same line
    // in each of them.
    for (auto& call : std::initializer_list<std::function<void()>>{[&] { lua.Function("animal.grow").Call(); },
                                                                   [&] { animal.CallMethod("grow"); },
                                                                   [&] { animal.CallIfThere("grow"); }}) {
        try {
            call();
            ADD_FAILURE();
        } catch (const ScriptError& error) {
            EXPECT_THAT(error.what(), testing::StartsWith("LuaState:2: not enough memory"));
        }
        // 300000 small tables must fit under the limit right after a failure, so what the failed
        // call had built has to be released.
        EXPECT_EQ(Run("local all = {} for i = 1, 3e5 do all[i] = { i } end return #all").Number(), 3e5);
    }
    for (const char* script :
         {"local all = {} for i = 1, 1e9 do all[i] = {i} end", "local text = 'x' while true do text = text .. text end",
          "kept = {} while true do kept[#kept + 1] = ('x'):rep(1000) .. #kept end"})
        EXPECT_THAT(Error(script), HasSubstr("grows without end")) << script;
    Let("still", std::string(1000, 'x'));  // the client has its room
    // The last script filled a global, which survives its error. The memory comes back once that
    // global is cleared.
    EXPECT_EQ(Run("kept = nil collectgarbage() return #still").Number(), 1000);
    mostScriptMemory = before;
}

#ifndef __SANITIZE_THREAD__  // which keeps signals back
TEST_F(Gate, ALoopWithoutAnEndIsAScriptError) {
    // A short limit keeps the test quick; each of the endless scripts below has to run into it.
    const double before = std::exchange(LoopWatch::mostSeconds, 0.3);
    Creature creature;
    Let("c", &creature);
    {
        LoopWatch watch(lua);
        // The loops differ in what could hide them: calls to C++, tail calls that don't grow the
        // stack, a pcall that would swallow the error, a coroutine with a stack of its own, and a
        // loop beneath a C++ call.
        for (const char* script :
             {"while true do end", "while true do c:Add(1) end", "local function f() return f() end f()",
              "while true do pcall(function() while true do end end) end",
              "coroutine.wrap(function() repeat until c.speed == 7 end)()", "c:Ask(function() while true do end end)"})
            EXPECT_THAT(Error(script), HasSubstr("never end")) << script;
        // Work of the client's own may take long, and so may many calls.
        creature.onHit = [](int) {
            // Half a second of processor time, more than the limit of 0.3, spent in C++ and so not
            // held against the script.
            const std::clock_t begun = std::clock();
            while (std::clock() - begun < CLOCKS_PER_SEC / 2) {
            }
            return 1;
        };
        // The sum from 1 to 1000 is 500500, and the callback adds 1.
        EXPECT_EQ(Run("local sum = 0 for i = 1, 1000 do sum = sum + i end return sum + c.onHit(1)").Number(), 500501);
        for (int i = 0; i < 50; ++i) Run("for i = 1, 1e7 do end");
        // Stopping the loops above must not leave the compiler switched off.
        EXPECT_TRUE(Run("return jit.status()").Bool());
    }
    LoopWatch::mostSeconds = before;
}
#endif

TEST_F(Gate, ComplaintsNameTheScriptsLine) {
    std::vector<LogLine> log;
    int listener = AddLogListener([&](const LogLine& line) { log.push_back(line); });
    Creature creature;
    Let("c", &creature);
    creature.onHit = [](int) { return Warn("a wolf there?"), 1; };
    Run("\n\nc.onHit(1)");
    // Nothing of a script is running, so the trace stays empty.
    Warn("without a script");
    Run("c.onHit = function() return {}\nend");
    creature.onHit(1);
    // The listener writes into a local vector and has to go before it does. ASSERT_EQ may leave
    // the test early, so this stands before it.
    RemoveLogListener(listener);
    ASSERT_EQ(log.size(), 3u);
    EXPECT_EQ(log[0].text, "a wolf there?");
    EXPECT_EQ(log[0].trace, "\tcalled from LuaState:3");
    EXPECT_EQ(log[1].trace, "");
    EXPECT_THAT(log[2].text, testing::StartsWith("LuaState:1: what this function returns doesn't fit: the client wants "
                                                 "an integer, not table"));
}

TEST_F(Gate, ComplaintsPassHelpersByAndReachWhoAskedEarlier) {
    std::vector<std::string> log;
    int listener = AddLogListener([&](const LogLine& line) { log.push_back(line.text + line.trace); });
    Creature creature;
    Let("c", &creature);
    creature.onHit = [](int) { return Warn("a wolf there?"), 1; };
    // Lines in these scripts are passed over when a complaint looks for its place; the nearest
    // caller outside them is named.
    lua.helpers = {"ui/kit.lua"};
    lua.findScript = [](const std::string& name, std::string& text) {
        // The result goes through a local on purpose: "return c.onHit(n)" would be a tail call,
        // and the helper's frame would be missing from the stack.
        text = "kit = {} function kit.hit(n) local hurt = c.onHit(n) return hurt end kit.hit(1)";
        return name == "ui/kit.lua";
    };
    Run("require 'ui.kit'");
    Run("\nkit.hit(1)");
    EXPECT_THAT(Error("\nkit.hit('hard')"), testing::StartsWith("LuaState:2: ")) << "errors, too";
    {
        // Stands in for the calling line while no script runs. When one does, its own line goes
        // first, as the call of c.onHit shows. At the end of the block it is gone.
        AskedEarlier asked("main.lua:7");
        Warn("it is late");
        Run("c.onHit(1)");
    }
    Warn("nobody asked");
    // What is taken all the same is told once for each line.
    for (int i = 0; i < 3; ++i) Run("c.place = { x = 1, y = 2 }\nc.place = { 3, 4 } c.place = { x = 5, y = 6, z = 0 }");
    RemoveLogListener(listener);
    // The loop ran three rounds, yet each line is in the log once. The last assignment gives its z
    // and so causes no complaint, though it shares a line with one that does.
    const std::string flat = "a place or a size in space has no \"z\" here: it counts as 0";
    EXPECT_THAT(log,
                testing::ElementsAre("a wolf there?\tcalled from LuaState:1", "a wolf there?\tcalled from LuaState:2",
                                     "it is late\tcalled from main.lua:7", "a wolf there?\tcalled from LuaState:1",
                                     "nobody asked", "LuaState:1: " + flat, "LuaState:2: " + flat));
    EXPECT_EQ(creature.place, vec3(5, 6, 0));
}

TEST_F(Gate, LibrariesThatCallBackNestOnlySoDeep) {
    // Here the recursion goes through the library's C code and not through a bound method, so the
    // limit has to cover that way as well.
    const char* deep = "local function f() return string.gsub('a', 'a', f) end return pcall(f)";
    // Repeated, because a depth that wasn't counted back after an error would add up over the
    // rounds; the plain gsub afterwards must still work.
    for (int i = 0; i < 300; ++i)
        EXPECT_THAT(Error(std::string("assert(") + "(function() " + deep + " end)())"), HasSubstr("too deep"));
    EXPECT_EQ(Run("return (('abc'):gsub('%w', function(c) return c .. c end))").Text(), "aabbcc");
    EXPECT_THAT(Error("string.gsub('a')"), HasSubstr("'gsub'"));
    // A coroutine has a Lua stack of its own, so nesting them must be counted across all of them.
    for (const char* way : {"coroutine.wrap(f)()", "assert(coroutine.resume(coroutine.create(f)))"})
        EXPECT_THAT(Error(Print("local function f() {} end f()", way)), HasSubstr("too deep"));
    // The 1 after the iterator is passed to its first call and becomes a. The values are 1 and 2,
    // then nil ends the loop: 3.
    EXPECT_EQ(Run("local sum = 0 for i in coroutine.wrap(function(a) coroutine.yield(a) coroutine.yield(2) end), 1 do "
                  "sum = sum + i end return sum")
                  .Number(),
              3);
}

TEST_F(Gate, ScriptsThatWereDownloadedOwnNoMachine) {
    TemporaryFolder folder;
    std::filesystem::create_directories(folder.path + "/data");
    // Lies beside the data folder, not in it, so a path with ".." would reach it.
    WriteFile(folder.path + "/secret", "s");
    ConfineScripts(lua.State(), {folder.path + "/data"});
    for (const char* gone : {"os.execute", "os.exit", "io.popen", "newproxy", "debug.getregistry", "debug.getupvalue",
                             "debug.sethook", "package.loaded['jit.util']"})
        EXPECT_TRUE(Run(Print("return {}", gone)).IsNone()) << gone;
    Let("data", folder.path + "/data");
    EXPECT_EQ(Run("local f = assert(io.open(data .. '/a.txt', 'w')) f:write('x') f:close() "
                  "for line in io.lines(data .. '/a.txt') do return line end")
                  .Text(),
              "x");
    EXPECT_TRUE(Run("return os.rename(data .. '/a.txt', data .. '/b.txt') and os.remove(data .. '/b.txt')").Bool());
    // The second path has a zero byte in it: C would stop reading there and open the secret, while
    // the whole text seems to end inside the folder. The last one is the folder itself, which
    // these calls refuse too.
    for (const char* path : {"data .. '/../secret'", "data .. '/../secret\\0/../data/x'", "'/etc/passwd'", "data"}) {
        // These return nil and a message in Lua's manner, hence select(2, ...). io.lines raises an
        // error instead and is checked by itself.
        for (const char* way : {"io.open({})", "os.remove({})", "os.rename({}, data .. '/x')", "loadfile({})"})
            EXPECT_THAT(Run(Print("return select(2, {})", Print(way, path))).Text(), HasSubstr("data folder only"))
                << way << path;
        EXPECT_THAT(Error(Print("io.lines({})", path)), HasSubstr("data folder only"));
    }
    // Nor do functions of the client that take any path.
    Creature creature;
    Let("c", &creature);
    // A writes of 1 picks the data folder and 2 the secret. The check throws inside the callback,
    // and the script sees that as its error.
    creature.onHit = [&](int writes) {
        return CheckScriptsPath(folder.path + (writes > 1 ? "/secret" : "/data"), writes), 1;
    };
    EXPECT_EQ(Run("return c.onHit(1)").Number(), 1);
    EXPECT_THAT(Error("c.onHit(2)"), HasSubstr("data folder only"));
    // Reading gives an empty optional rather than an error, so the script gets 0.
    creature.onHit = [&](int) { return int(ReadForScripts(folder.path + "/secret").has_value()); };
    EXPECT_EQ(Run("return c.onHit(1)").Number(), 0);
    CheckScriptsPath(folder.path + "/secret", true);  // the client itself may
    // A reader could else take the library's own function, which accepts byte code, from the stack.
    EXPECT_TRUE(Run("local seen load(function() for i = 1, 5 do local about = debug.getinfo(i, 'f') "
                    "seen = seen or (about and about.func) end end) return seen")
                    .IsNone());
    EXPECT_EQ(Run("return debug.getinfo(1, 'l').currentline").Number(), 1);
}

TEST_F(Gate, ClassesAnswerWithDotAndColon) {
    Wolf wolf;
    wolf.speed = 7;
    Let("wolf", &wolf);
    // A static method takes no object, so the one before a colon must be dropped and not counted
    // as an argument. Four times 8 is 32.
    EXPECT_EQ(
        Run("return wolf.Doubled(4) + engine.Creature:Doubled(4) + wolf:Doubled(4) + engine.Wolf.Doubled(4)").Number(),
        32);
    EXPECT_THAT(Error("engine.Creature.Add(1)"), HasSubstr("Creature before the \":\""));
    // The lambda below captures nothing, so it reaches the wolf through a static.
    static Wolf* only;
    only = &wolf;
    auto before = std::exchange(
        findOnlyInstance, [](const Type& type) -> Instance* { return &type == &TypeFor<Wolf>() ? only : nullptr; });
    // With a single instance known for the class, the class may stand in for it: 3 + 101 + 10 =
    // 114. The last call passes the wolf itself, which must not be taken for a number.
    EXPECT_EQ(Run("return engine.Wolf.Add(1, 2) + engine.Wolf:Add(1) + engine.Wolf.Add(wolf, 5, 5)").Number(), 114);
    // The lookup answers for Wolf alone; Creature still wants an object, though a wolf is one.
    EXPECT_THAT(Error("engine.Creature.Add(1)"), HasSubstr("Creature before the \":\""));
    findOnlyInstance = before;
}

TEST_F(Gate, IdsStayWholeWhereverTextIsWanted) {
    // The largest value of 64 bits. Read as a signed integer, the same bits are -1, while as text
    // it keeps its 20 digits.
    const uint64_t widest = 18446744073709551615u;
    auto letter = Make<Letter>("", widest);
    Let("letter", letter);
    EXPECT_EQ(Run("return letter.body"), Value(widest));
    EXPECT_EQ(Run("return letter.body").Text(), "18446744073709551615");
    EXPECT_EQ(Run("return letter.body").Int(), -1);
    EXPECT_EQ(Run("letter.text = letter.body return letter.text").Text(), "18446744073709551615");
    EXPECT_EQ(Run("letter.text = 2^53 return letter.text").Text(), "9007199254740992");
    // Lua's own conversion would write 1e+15, which is no use as an id.
    EXPECT_EQ(Run("return 1e15").Text(), "1000000000000000");
    EXPECT_EQ(Run("return 2.5").Text(), "2.5");
    lua_pushnumber(lua.State(), 1e15);
    EXPECT_EQ(Read<std::string_view>(lua.State(), -1), "1000000000000000");
    lua_pop(lua.State(), 1);
}

TEST_F(Gate, ListsThatAreChangedInVainAreNamed) {
    Wolf wolf;
    Let("wolf", &wolf);
    std::vector<std::string> warnings;
    const int listener = AddLogListener([&](const LogLine& line) { warnings.push_back(line.text); });
    // Runs the text twice with a check after each run and hands over the warnings, leaving the
    // list empty for the next case. One warning from two runs means that a place is told once.
    auto warned = [&](const std::string& text) {
        for (int i = 0; i < 2; ++i) Run(text), lua.CheckReadLists();
        return std::exchange(warnings, {});
    };
    Run("x = 0");
    // Equal places of one field are told once: each of these has a line of its own.
    for (const char* lost : {"wolf.scars[1] = 9", "\n table.insert(wolf.scars, 3)", "wolf.hits[1].damage = 8"}) {
        auto lines = warned(lost);
        ASSERT_EQ(lines.size(), 1u) << lost;  // once for each place
        EXPECT_THAT(lines[0], testing::AllOf(HasSubstr(": the list \""), HasSubstr("assign it: local list")));
    }
    EXPECT_TRUE(warned("local l = wolf.scars l[#l + 1] = 3 wolf.scars = l").empty());
    // The script ran twice and added one number each time: 2 + 2 = 4. The changes made in vain
    // before it left the field alone.
    EXPECT_EQ(wolf.scars.size(), 4u);
    EXPECT_TRUE(warned("for _, s in ipairs(wolf.scars) do x = x + s end").empty());
    EXPECT_TRUE(warned("for i = 1, 100 do x = x + #wolf.scars end").empty());
    EXPECT_EQ(warned("\n\n wolf.scars[2] = 7").size(), 1u);  // however often the field was read elsewhere
    RemoveLogListener(listener);
}

TEST_F(Gate, ErrorsCarryTheScriptsStack) {
    lua.findScript = [](const std::string& name, std::string& text) {
        if (name == "lib/tool.lua") text = "return {broken = function() error('no tool') end}";
        return name == "lib/tool.lua";
    };
    try {
        // The call of t.broken isn't returned, so it is no tail call and 'use' keeps its frame in
        // the trace.
        lua.DoString("local t = require('lib.tool')\nfunction use() t.broken() end\nuse()");
        FAIL();
    } catch (const ScriptError& error) {
        EXPECT_STREQ(error.what(), "lib/tool.lua:1: no tool");
        EXPECT_THAT(error.trace, HasSubstr("in function 'use'"));
    }
    EXPECT_THAT(Error("require 'lib.missing'"), HasSubstr("no script \"lib/missing\""));
    // LuaJIT's byte code starts with these bytes, so text given straight to DoString is checked
    // too.
    EXPECT_THAT(Error("\x1bLJ"), HasSubstr("byte code"));
}

TEST_F(Gate, RecordsReadAndWriteJson) {
    Wolf wolf;
    References references;
    std::vector<std::string> complaints;
    // Collects the complaints with their lines, so that they can be compared as a list.
    struct Listening : References {
        std::vector<std::string>& list;
        explicit Listening(std::vector<std::string>& list) : list(list) {}
        void Complain(int line, const std::string& text) override { list.push_back(Print("{}: {}", line, text)); }
    } listening(complaints);
    // The JSON spans three lines, and both mistakes are on the third. Neither one stops the
    // reading: speed, place and mood still arrive, the mood by its name.
    FieldsFromJson(
        TypeOf(wolf),
        Json::Parse("{\"speed\": 2,\n\"place\": [1, 2, 3], \"mood\": \"Angry\",\n\"theeth\": 7, \"teeth\": true}",
                    "test"),
        static_cast<Instance*>(&wolf), listening);
    EXPECT_EQ(wolf.speed, 2);
    EXPECT_EQ(wolf.mood, Mood::Angry);
    EXPECT_THAT(complaints,
                testing::ElementsAre("3: engine.Wolf has no field \"theeth\" (did you mean \"teeth\"?); left out",
                                     "3: engine.Wolf.teeth wants a number, not true or false"));
    EXPECT_EQ(FieldsToJson(TypeOf(wolf), static_cast<Instance*>(&wolf), references)["place"].Compact(), "[1,2,3]");
    Wolf copy;
    // The target comes before the source.
    CopyFields(TypeOf(wolf), static_cast<Instance*>(&copy), static_cast<Instance*>(&wolf), CopyMap());
    EXPECT_EQ(copy.place, vec3(1, 2, 3));
}

// Has no base and is never made: scripts use the class itself as the way to its statics.
struct Weather {
    static inline int rain = 3;
    static int Twice(int n) { return 2 * n; }
};
DESCRIBE(Weather) {
    type.Statics<&Weather::rain, &Weather::Twice>();
}
TEST_F(Gate, ClassesWithoutInstancesAreReached) {
    // The method gets the value that the script has just written: 2 * 4 = 8. The C++ variable must
    // hold the 4 as well.
    EXPECT_EQ(lua.DoString("engine.Weather.rain = 4 return engine.Weather.Twice(engine.Weather.rain)")[0], Value(8.0));
    EXPECT_EQ(Weather::rain, 4);
}

struct Harvest {
    int apples = 0;
};
DESCRIBE(Harvest) {
    // With this name scripts reach the class as the global Harvest, without "engine." before it.
    type.Name("Harvest");
    type.Fields<&Harvest::apples>();
}
TEST_F(Gate, ScriptsHaveTablesNamedLikeRecords) {
    lua.DoString("class = Harvest");
    EXPECT_EQ(lua.Globals().Get<const Type*>("class"), &TypeFor<Harvest>());
    // A script may use the name for a table of its own. The two entries it wrote are what pairs
    // counts, so nothing of the description is mixed in.
    EXPECT_EQ(Run("Harvest = Harvest or {} Harvest.pears = 3 Harvest[1] = 'plum' local n = 0 "
                  "for _ in pairs(Harvest) do n = n + 1 end return n"),
              Value(2.0));
    // Once the script has made the table its own, a field of the record reads as nil instead of
    // raising the error about objects and classes.
    EXPECT_EQ(Run("return Harvest.apples"), Value());
    EXPECT_EQ(Run("return Harvest").Table().Get("pears", 0), 3) << "it travels as a class";
}

TEST(Types, DescriptionsAreSound) {
    // An empty list means that the check found nothing to complain about in the descriptions,
    // those in these tests included.
    EXPECT_THAT(CheckTypes(), testing::IsEmpty());
}
}  // namespace engine

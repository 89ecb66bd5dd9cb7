#include "engine/scene/world.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"

namespace engine {
using testing::ElementsAre;
using testing::HasSubstr;

static std::vector<std::string> heard;

class Witness : public Component {
public:
    std::string text;
    Ref<SceneObject> partner;
    Ref<Witness> friendly;
    int frames = 0;  // run-time only
    std::function<void(Witness&)> onFrame;
    void Say(const char* what) { heard.push_back(Owner().name + " " + what); }
    void WhenCreated() override { Say("created"); }
    void WhenEnabled() override { Say("enabled"); }
    void WhenStarted() override { Say("started"); }
    void WhenDisabled() override { Say(Dying() ? "dies" : "disabled"); }
    void WhenDestroyed() override { Say("destroyed"); }
    void WhenEnded() override { Say("ended"); }
    void EachFrame(float) override {
        ++frames;
        if (onFrame) onFrame(*this);
    }
};
DESCRIBE(Witness) {
    type.Base<Component>();
    type.Fields<&Witness::text, &Witness::partner, &Witness::friendly>();
}

struct Tally {
    static inline int32_t count = 3;
};
DESCRIBE(Tally) {
    type.Statics<&Tally::count>();
}

TEST(Worlds, EachBeginsWithTheSameStatics) {
    const World first;
    Tally::count = 7;
    const World inside;
    EXPECT_EQ(Tally::count, 7);
}
TEST(Worlds, EachBeginsWithTheSameStaticsAgain) {
    const World next;
    EXPECT_EQ(Tally::count, 3);
}

struct WorldTest : testing::Test {
    WorldTest() { heard.clear(); }
    World world;
    Witness* Add(const std::string& name, SceneObject* parent = nullptr) {
        return world.NewObject(name, parent)->AddComponent<Witness>();
    }
    std::vector<std::string> Heard() { return std::exchange(heard, {}); }
};

TEST_F(WorldTest, LifeCycleRunsInItsOrder) {
    Witness* a = Add("a");
    EXPECT_THAT(Heard(), ElementsAre("a created", "a enabled"));
    Witness* b = Add("b", &a->Owner());
    Heard();
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("a started", "b started"));
    EXPECT_EQ(a->frames, 1);
    a->Owner().SetActive(false);
    EXPECT_THAT(Heard(), ElementsAre("a disabled", "b disabled"));
    a->Owner().SetActive(true);
    EXPECT_THAT(Heard(), ElementsAre("a enabled", "b enabled"));
    Ref<Witness> held = b;
    Ref<SceneObject> object = &a->Owner();
    Destroy(&a->Owner());
    EXPECT_TRUE(held);
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("a dies", "a destroyed", "b dies", "b destroyed", "a ended", "b ended"));
    EXPECT_FALSE(held);
    EXPECT_FALSE(object);
}

TEST_F(WorldTest, ComponentsMayDoAnythingInsideTheirFrame) {
    Witness* a = Add("a");
    Witness* b = Add("b");
    Add("c");
    a->onFrame = [&](Witness& me) {
        DestroyNow(&b->Owner());
        Add("new")->onFrame = [](Witness& made) { EXPECT_GT(made.GetWorld().clock.frame, 1); };
        me.text = "still there";
        DestroyNow(&me.Owner());
        EXPECT_EQ(me.text, "still there");  // its memory outlives the call
        throw std::runtime_error("and fails");
    };
    world.Frame(0.01);
    world.Frame(0.01);
    EXPECT_EQ(world.Find("c")->GetComponent<Witness>()->frames, 2);
    EXPECT_EQ(world.Find("a"), nullptr);
}

struct TextScenes : SceneSource {
    std::map<std::string, std::string> texts;
    Ptr<SceneRead> Read(const std::string& name) override {
        return Has(name) ? SceneFromText(texts[ToLower(name)], name) : nullptr;
    }
    bool Has(const std::string& name) override { return texts.count(ToLower(name)) > 0; }
};

/// Does something to its object as soon as it is enabled.
class Restless : public Component {
public:
    static inline std::function<void(SceneObject&)> act;
    void WhenEnabled() override { act(Owner()); }
};
DESCRIBE(Restless) {
    type.Base<Component>();
}
TEST_F(WorldTest, WhoLeavesItsPlaceWhileATreeWakesHidesNobody) {
    for (auto act : std::vector<std::function<void(SceneObject&)>>{
             [](SceneObject& object) { DestroyNow(&object); },
             [](SceneObject& object) { DestroyNow(object.GetComponent<Restless>()); },
             [](SceneObject& object) { object.SetParent(nullptr); },
             [](SceneObject& object) { object.SetSiblingIndex(99); }}) {
        Restless::act = act;
        SceneObject* top = world.NewObject("top");
        top->SetActive(false);
        for (const char* name : {"a", "b", "c"}) {
            SceneObject* child = world.NewObject(name, top);
            child->AddComponent<Restless>();
            child->AddComponent<Witness>();
        }
        top->AddComponent<Witness>();
        Heard();
        top->SetActive(true);
        std::string all = Join(Heard(), ", ");
        for (const char* name : {"a e", "b e", "c e", "top enabled"})
            EXPECT_THAT(all, HasSubstr(name));  // enabled or ended
        DestroyNow(top);
    }
}

/// Does something once, inside the call that a test names.
class Wrecker : public Component {
public:
    static inline std::string when;
    static inline std::function<void(Wrecker&)> act;
    void Called(const char* call) {
        if (when != call) return;
        when.clear();
        act(*this);
    }
    void WhenCreated() override { Called("created"); }
    void WhenEnabled() override { Called("enabled"); }
    void WhenStarted() override { Called("started"); }
    void EachFrame(float) override { Called("frame"); }
    void EachLateFrame(float) override { Called("late"); }
    void EachFixedStep(float) override { Called("step"); }
    void WhenDisabled() override { Called("disabled"); }
    void WhenDestroyed() override { Called("destroyed"); }
    void WhenEnded() override { Called("ended"); }
    void WhenFocused(bool) override { Called("focused"); }
    void WhenPaused(bool) override { Called("paused"); }
    void WhenQuitting() override { Called("quitting"); }
};
DESCRIBE(Wrecker) {
    type.Base<Component>();
}
TEST_F(WorldTest, AnyCallMayDestroyAnything) {
    const std::pair<const char*, std::function<Object*(Wrecker&)>> targets[] = {
        {"itself", [](Wrecker& me) { return &me; }},
        {"a neighbour", [](Wrecker& me) { return me.Owner().GetComponent<Witness>(); }},
        {"its object", [](Wrecker& me) { return &me.Owner(); }},
        {"its parent", [](Wrecker& me) { return me.Owner().Parent(); }},
        {"the next child", [](Wrecker& me) { return me.Owner().Parent()->Find("after"); }},
        {"the child before", [](Wrecker& me) { return me.Owner().Parent()->Find("before"); }}};
    for (const char* call : {"created", "enabled", "started", "frame", "late", "step", "disabled", "destroyed", "ended",
                             "focused", "paused", "quitting"}) {
        for (auto& [name, target] : targets) {
            for (bool now : {false, true}) {
                SCOPED_TRACE(Print("{} destroys {}{}", call, name, now ? " at once" : ""));
                Heard();
                int frames = 0;
                {
                    World inner;
                    auto* bystander = inner.NewObject("bystander")->AddComponent<Witness>();
                    bystander->onFrame = [&](Witness&) { ++frames; };
                    SceneObject* top = inner.NewObject("top");
                    top->SetActive(false);
                    inner.NewObject("before", top)->AddComponent<Witness>();
                    SceneObject* wrecked = inner.NewObject("wrecked", top);
                    wrecked->AddComponent<Witness>(), wrecked->AddComponent<Wrecker>();
                    inner.NewObject("after", top)->AddComponent<Witness>();
                    Ref<SceneObject> whole = top;
                    Wrecker::when = call;
                    Wrecker::act = [&, &target = target](Wrecker& me) {
                        now ? DestroyNow(target(me)) : Destroy(target(me));
                    };
                    top->SetActive(true);
                    inner.Frame(0.02), inner.Frame(0.02);
                    inner.SetFocused(false), inner.SetPaused(true);
                    if (std::string_view(call) != "quitting") Destroy(whole.Get());
                    inner.Frame(0.02);
                }
                EXPECT_EQ(frames, 3);
                EXPECT_EQ(Wrecker::when, "");  // it was called
                auto all = Heard();
                for (const char* ended : {"bystander ended", "before ended", "wrecked ended", "after ended"})
                    EXPECT_EQ(std::count(all.begin(), all.end(), ended), 1) << ended;
            }
        }
    }
}

/// Looks about in its created call.
class Looker : public Component {
public:
    size_t below = 0;
    bool next = false;
    void WhenCreated() override {
        below = Owner().GetComponentsBelow<Witness>().size();
        next = GetWorld().Find("next/kid") != nullptr;
    }
};
DESCRIBE(Looker) {
    type.Base<Component>();
}
TEST_F(WorldTest, AWholeTreeCountsAsActiveBeforeItsFirstCall) {
    const std::string tree = R"({"name": "top", "components": [{"type": "engine.Looker"}], "children": [
        {"name": "kid", "children": [{"name": "grandkid", "components": [{"type": "engine.Witness"}]}]},
        {"name": "hidden", "active": false, "components": [{"type": "engine.Witness"}]}]})";
    Template* made = Template::FromJson(world, Json::Parse(tree, ""), "");
    SceneObject* copy = Instantiate(*made->Root());
    EXPECT_EQ(copy->GetComponent<Looker>()->below, 1u);
    DestroyNow(made);
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"objects": [)" + tree + R"(, {"name": "next", "children": [{"name": "kid"}]}]})";
    world.AddSceneSource(scenes);
    world.LoadScene("one")->StepByHand();
    EXPECT_EQ(world.Find("top")->GetComponent<Looker>()->below, 1u);
    EXPECT_TRUE(world.Find("top")->GetComponent<Looker>()->next);
}

/// Who was created and enabled, by name alone; other calls in full.
static std::string Turns(const std::vector<std::string>& calls) {
    std::vector<std::string> turns;
    for (const std::string& call : calls) {
        std::string name = call.substr(0, call.find(' '));
        if (call == name + " enabled" && !turns.empty() && turns.back() == name + " created")
            turns.back() = name;
        else
            turns.push_back(call);
    }
    return Join(turns, ", ");
}
TEST_F(WorldTest, WhatACreatedCallChangesGetsEachCallOnce) {
    const std::tuple<const char*, void (*)(SceneObject & me, SceneObject & kid), const char*> cases[] = {
        {"changes nothing", [](SceneObject&, SceneObject&) {}, "top, before, me, kid, grandkid, after"},
        {"hides the one before", [](SceneObject& me, SceneObject&) { me.Parent()->Find("before")->SetActive(false); },
         "top, before, before disabled, me, kid, grandkid, after"},
        {"hides the next", [](SceneObject& me, SceneObject&) { me.Parent()->Find("after")->SetActive(false); },
         "top, before, me, kid, grandkid"},
        {"hides itself", [](SceneObject& me, SceneObject&) { me.SetActive(false); }, "top, before, after"},
        {"hides itself and comes back", [](SceneObject& me, SceneObject&) { me.SetActive(false), me.SetActive(true); },
         "top, before, me, kid, grandkid, after"},
        {"hides its parent", [](SceneObject& me, SceneObject&) { me.Parent()->SetActive(false); },
         "top, before, top disabled, before disabled"},
        {"hides a child", [](SceneObject&, SceneObject& kid) { kid.SetActive(false); }, "top, before, me, after"},
        {"shows a hidden child", [](SceneObject& me, SceneObject&) { me.Find("hidden")->SetActive(true); },
         "top, before, hidden, me, kid, grandkid, after"},
        {"shows a hidden grandchild",
         [](SceneObject&, SceneObject& kid) {
             kid.Find("grandkid")->SetActive(false), kid.Find("grandkid")->SetActive(true);
         },
         "top, before, me, kid, grandkid, after"},
        {"destroys a child", [](SceneObject&, SceneObject& kid) { DestroyNow(&kid); },
         "top, before, kid ended, grandkid ended, me, after"},
        {"adds a component to a child", [](SceneObject&, SceneObject& kid) { kid.AddComponent<Witness>(); },
         "top, before, me, kid, kid, grandkid, after"},
        {"disables a child's component",
         [](SceneObject&, SceneObject& kid) { kid.GetComponent<Witness>()->SetEnabled(false); },
         "top, before, me, kid created, grandkid, after"},
        {"adds a child",
         [](SceneObject& me, SceneObject&) { me.GetWorld().NewObject("new", &me)->AddComponent<Witness>(); },
         "top, before, new, me, kid, grandkid, after"},
        {"adds a grandchild",
         [](SceneObject&, SceneObject& kid) { kid.GetWorld().NewObject("new", &kid)->AddComponent<Witness>(); },
         "top, before, me, kid, grandkid, new, after"},
        {"moves a child to the top", [](SceneObject&, SceneObject& kid) { kid.SetParent(nullptr); },
         "top, before, kid, grandkid, me, after"},
        {"moves a child below the next",
         [](SceneObject& me, SceneObject& kid) { kid.SetParent(me.Parent()->Find("after")); },
         "top, before, me, after, kid, grandkid"},
        {"moves a child below a hidden one",
         [](SceneObject& me, SceneObject& kid) { kid.SetParent(me.Find("hidden")); }, "top, before, me, after"},
        {"moves the next to the front",
         [](SceneObject& me, SceneObject&) { me.Parent()->Find("after")->SetSiblingIndex(0); },
         "top, before, me, kid, grandkid, after"}};
    for (auto& [name, act, turns] : cases) {
        SCOPED_TRACE(name);
        {
            World inner;
            auto add = [&](const char* called, SceneObject* parent) {
                SceneObject* made = inner.NewObject(called, parent);
                made->AddComponent<Witness>();
                return made;
            };
            SceneObject* top = inner.NewObject("top");
            top->SetActive(false);
            top->AddComponent<Witness>();
            add("before", top);
            SceneObject* me = inner.NewObject("me", top);
            me->AddComponent<Wrecker>(), me->AddComponent<Witness>();
            SceneObject* kid = add("kid", me);
            add("grandkid", kid), add("hidden", me)->SetActive(false), add("after", top);
            Heard();
            Wrecker::when = "created";
            Wrecker::act = [&, &act = act](Wrecker&) { act(*me, *kid); };
            top->SetActive(true);
            EXPECT_EQ(Turns(heard), turns);
        }
        auto calls = Heard();
        auto count = [&](const char* call) {
            return std::ranges::count_if(calls, [&](const std::string& each) { return each.ends_with(call); });
        };
        EXPECT_EQ(count(" enabled"), count(" disabled") + count(" dies"));
    }
}

static Routine Endless() {
    for (;;) co_await NextFrame();
}
TEST_F(WorldTest, ARoutineBelowThatBeganBeforeItsTurnEndsWhenItIsHidden) {
    for (bool hideTop : {true, false}) {
        SceneObject* top = world.NewObject("top");
        top->SetActive(false);
        SceneObject* me = world.NewObject("me", top);
        SceneObject* kid = world.NewObject("kid", me);
        me->AddComponent<Wrecker>(), kid->AddComponent<Witness>();
        Ptr<RoutineRun> run;
        Wrecker::when = "created";
        Wrecker::act = [&](Wrecker&) {
            run = kid->GetComponent<Witness>()->StartRoutine(Endless());
            ASSERT_TRUE(run && !run->Done());
            if (hideTop) top->SetActive(false);
        };
        top->SetActive(true);
        EXPECT_EQ(run->Done(), hideTop);
        kid->SetActive(false);
        EXPECT_TRUE(run->Done());
    }
}

class Phoenix : public Component {
public:
    void WhenDestroyed() override { Rise(GetWorld()); }
    static SceneObject* Rise(World& world) {
        SceneObject* next = world.NewObject("phoenix");
        next->AddComponent<Phoenix>();
        return next;
    }
};
DESCRIBE(Phoenix) {
    type.Base<Component>();
}
TEST_F(WorldTest, WhoAlwaysComesBackHoldsUpNoSceneAndNoEnd) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"objects": [{"name": "there"}]})";
    world.AddSceneSource(scenes);
    Destroy(Phoenix::Rise(world));
    world.Frame(0.01);
    EXPECT_NE(world.Find("phoenix"), nullptr);
    auto load = world.LoadScene("one");
    world.Frame(0.01);
    EXPECT_TRUE(load->Done());
    EXPECT_EQ(world.Find("phoenix"), nullptr);
    Add("awake");  // the others' calls run as always
    EXPECT_THAT(Heard(), testing::Contains("awake created"));
    size_t before = LiveObjectCount();
    {
        World inner;
        Phoenix::Rise(inner)->KeepAcrossScenes();
    }
    EXPECT_EQ(LiveObjectCount(), before);
}

class Ticker : public Component {
public:
    void WhenStarted() override { heard.push_back("start"); }
    void EachFixedStep(float) override { heard.push_back("step"); }
    void EachFrame(float) override { heard.push_back("frame"), Destroy(GetWorld().Find("marked")); }
    void EachLateFrame(float) override { heard.push_back("late"); }
};
DESCRIBE(Ticker) {
    type.Base<Component>();
}
static Routine Moments() {
    co_await NextFrame();
    heard.push_back("routine");
    co_await FrameEnd();
    heard.push_back("end routine");
}
TEST_F(WorldTest, TheFrameKeepsItsOrder) {
    const std::pair<Stage, const char*> stages[] = {
        {Stage::Draw, "draw"},           {Stage::Layout, "layout"},
        {Stage::AfterFrame, "after"},    {Stage::NavigationWrite, "agents write"},
        {Stage::Animators, "animators"}, {Stage::NavigationPropose, "agents propose"},
        {Stage::Clips, "clips"},         {Stage::Pointer, "pointer"},
        {Stage::Physics, "physics"},     {Stage::Arrivals, "arrivals"},
        {Stage::Input, "input"}};
    for (auto [stage, name] : stages) world.At(stage, [name = std::string(name)] { heard.push_back(name); });
    Add("marked");
    SceneObject* holder = world.NewObject("holder");
    auto* ticker = holder->AddComponent<Ticker>();
    ticker->StartRoutine(Moments());
    ticker->CallLater(0, [] { heard.push_back("delayed"); });
    world.Queue([] { heard.push_back("queued"); });
    Heard();
    world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("input", "arrivals", "queued", "marked started", "start", "step", "physics",
                                     "pointer", "clips", "agents propose", "frame", "routine", "delayed", "animators",
                                     "agents write", "late", "after", "marked dies", "marked destroyed", "marked ended",
                                     "layout", "draw", "end routine"));
}

TEST_F(WorldTest, NobodysFailureStopsTheFrame) {
    auto fail = [] { throw std::runtime_error("broken"); };
    std::vector<std::string> log;
    int id = AddLogListener([&](const LogLine& line) { log.push_back(line.text); });
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"objects": [{"name": "there"}]})";
    world.AddSceneSource(scenes);
    world.sceneLoaded.Add([&](Scene*) { fail(); });
    world.activeSceneChanged.Add([&](Scene*) { fail(); });
    world.Queue(fail);
    world.At(Stage::Input, fail);
    Add("a")->CallLater(0, fail);
    auto load = world.LoadScene("one");
    world.Frame(0.01);
    EXPECT_TRUE(load->Done());
    EXPECT_NE(world.Find("there"), nullptr);
    EXPECT_THAT(log, testing::Each(HasSubstr("broken")));
    EXPECT_EQ(log.size(), 4u);  // the delayed call went with the old scene
    RemoveLogListener(id);
}

TEST_F(WorldTest, CopiesPointIntoThemselves) {
    Witness* top = Add("top");
    Witness* child = Add("child", &top->Owner());
    Witness* outside = Add("outside");
    top->partner = &child->Owner();
    top->friendly = child;
    child->friendly = outside;
    child->text = "kept";
    top->frames = 9;
    top->Owner().GetTransform().SetLocalPosition({1, 2, 3});
    SceneObject* copy = Instantiate(top->Owner());
    auto* made = copy->GetComponent<Witness>();
    ASSERT_NE(made->partner, &child->Owner());
    EXPECT_EQ(made->partner, copy->Children()[0]);
    EXPECT_EQ(made->friendly->text, "kept");
    EXPECT_EQ(made->friendly->friendly, outside);
    EXPECT_EQ(made->frames, 0);
    EXPECT_EQ(copy->GetTransform().Position(), vec3(1, 2, 3));
    EXPECT_EQ(copy->name, "top");
}

TEST_F(WorldTest, ScenesReplaceEachOtherInOrder) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] =
        R"({"name": "One", "objects": [{"name": "old", "components": [{"type": "engine.Witness"}]}]})";
    scenes->texts["two"] = R"({"name": "Two", "objects": [{"name": "new", "position": [1, 2, 3],
        "components": [{"type": "engine.Witness", "text": "hi", "partner": "/new/kid#2", "friendly": "kid"}],
        "children": [{"name": "kid", "components": [{"type": "engine.Witness"}]}, {"name": "kid"}]}]})";
    world.AddSceneSource(scenes);
    Add("kept")->Owner().KeepAcrossScenes();
    world.LoadScene("ONE");
    world.Frame(0.01);
    Heard();
    auto load = world.LoadScene("two");
    EXPECT_FALSE(load->Done());
    world.Frame(0.01);
    EXPECT_TRUE(load->Done());
    auto all = Heard();
    all.resize(6);
    EXPECT_THAT(all,
                ElementsAre("old dies", "old destroyed", "old ended", "new created", "new enabled", "kid created"));
    auto* made = world.Find("new")->GetComponent<Witness>();
    EXPECT_EQ(made->partner, made->Owner().Children()[1]);
    EXPECT_EQ(&made->friendly->Owner(), made->Owner().Children()[0]);
    EXPECT_EQ(world.Scenes().size(), 1u);
    EXPECT_NE(world.Find("kept"), nullptr);
    Json written = TreeToJson(made->Owner());
    EXPECT_EQ(written["components"][size_t(0)]["partner"].Text(), "/new/kid#2");
    load = world.LoadScene("one", true);
    world.Frame(0.01);
    EXPECT_EQ(world.Scenes().size(), 2u);
    EXPECT_EQ(&world.ActiveScene(), world.FindScene("two"));
    EXPECT_EQ(world.Find("old")->GetScene(), load->scene.Get());
    EXPECT_TRUE(world.UnloadScene("One"));
    world.Frame(0.01), world.Frame(0.01);
    EXPECT_EQ(world.Find("old"), nullptr);
    EXPECT_EQ(world.Scenes().size(), 1u);
    EXPECT_EQ(world.LoadScene("three")->Done(), false);
    world.Frame(0.01);
    EXPECT_NE(world.Find("new"), nullptr);  // a missing scene leaves the old one
}

TEST_F(WorldTest, SurvivorsStaySoWithoutAParent) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"name": "One"})";
    world.AddSceneSource(scenes);
    SceneObject* kept = world.NewObject("kept");
    kept->KeepAcrossScenes();
    kept->GetTransform().SetParent(nullptr);  // as scripts do to be sure
    world.LoadScene("one");
    world.Frame(0.01);
    EXPECT_EQ(world.Find("kept"), kept);
}

class Reloads : public Component {
public:
    void WhenDestroyed() override {
        heard.push_back("destroyed");
        GetWorld().LoadScene("two")->StepByHand();
    }
};
DESCRIBE(Reloads) {
    type.Base<Component>();
}
TEST_F(WorldTest, AScenesEndMayLoadAnother) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] =
        R"({"name": "One", "objects": [{"name": "old", "components": [{"type": "engine.Reloads"}]}]})";
    scenes->texts["two"] = R"({"name": "Two", "objects": [{"name": "new"}]})";
    world.AddSceneSource(scenes);
    world.LoadScene("one");
    world.Frame(0.01);
    DestroyNow(world.Find("old"));
    EXPECT_THAT(Heard(), ElementsAre("destroyed"));
    world.Frame(0.01);
    EXPECT_NE(world.Find("new"), nullptr);
    EXPECT_EQ(world.Find("old"), nullptr);
}

TEST_F(WorldTest, AListenerMayLoadAnotherSceneAtOnce) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] =
        R"({"name": "One", "objects": [{"name": "old", "components": [{"type": "engine.Witness"}]}]})";
    scenes->texts["two"] = R"({"name": "Two", "objects": [{"name": "new"}]})";
    world.AddSceneSource(scenes);
    world.activeSceneChanged.Add([&](Scene* scene) {
        if (scene->name == "One") world.LoadScene("two")->StepByHand();
    });
    world.sceneLoaded.Add([&](Scene* scene) { heard.push_back(scene->name + " loaded"); });
    auto load = world.LoadScene("one");
    world.Frame(0.01);
    EXPECT_TRUE(load->Done());
    EXPECT_THAT(Heard(),
                ElementsAre("Two loaded"));  // nothing was made for the first one, which would never be destroyed
    EXPECT_NE(world.Find("new"), nullptr);
    EXPECT_EQ(world.Scenes().size(), 1u);
}

TEST_F(WorldTest, BadFilesAreNamedAndTheRestLoads) {
    std::string log;
    int id = AddLogListener([&](const LogLine& line) { log += line.text + "\n"; });
    auto json = Json::Parse(
        "{\"name\": \"x\", \"activ\": false,\n\"components\": [{\"type\": \"engine.Witnes\"},\n{\"type\": \"Witness\", "
        "\"txt\": 1, \"text\": 5,\n\"partner\": \"../nobody\"}], \"children\": [3]}",
        "t");
    Template* made = Template::FromJson(world, json, "props/lamp.prefab");
    RemoveLogListener(id);
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:1: an object has no \"activ\" (did you mean \"active\"?); left out"));
    EXPECT_THAT(
        log,
        HasSubstr(
            "props/lamp.prefab:2: no component type \"engine.Witnes\" (did you mean \"engine.Witness\"?); left out"));
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:3: engine.Witness has no field \"txt\" (did you mean \"text\"?)"));
    EXPECT_THAT(log,
                HasSubstr("props/lamp.prefab:4: engine.Witness.partner finds no engine.SceneObject at \"../nobody\""));
    EXPECT_EQ(made->Root()->Components().size(), 2u);
    log.clear();
    id = AddLogListener([&](const LogLine& line) { log += line.text + "\n"; });
    DestroyNow(Template::FromJson(
        world,
        Json::Parse(R"({"name": 3, "active": 1, "position": [1, "x", 2], "rotation": {}, "scale": "big", "layer": 99,
        "rect": {"anchr": [0, 0], "pivot": 1}, "children": {"name": "no list"}})",
                    "t"),
        "t"));
    RemoveLogListener(id);
    EXPECT_EQ(log,
              "t:1: an object's name is written as a text; left out\n"
              "t:1: an object's active is written as true or false; left out\n"
              "t:1: an object's position is written as [x, y, z]; left out\n"
              "t:1: an object's rotation is written as [x, y, z] in degrees; left out\n"
              "t:1: an object's scale is written as [x, y, z] or one number; left out\n"
              "t:1: there is no layer 99; left out\n"
              "t:2: a rectangle has no \"anchr\"; it has anchorMin, anchorMax, anchor, pivot, position, size, "
              "offsetMin, offsetMax, depth, stretch\n"
              "t:2: a rectangle's pivot is written as [x, y]; left out\n"
              "t:2: an object's children is written as a list; left out\n");
    EXPECT_TRUE(Heard().empty());  // a prototype runs no calls
    Instantiate(*made->Root());
    EXPECT_THAT(Heard(), ElementsAre("x created", "x enabled"));
    // Scripts that take the original for a copy are told so; it must not go from under who holds the template.
    EXPECT_THROW(CallStaticByName("engine.SceneObject", "Destroy", {made->Root()}), ScriptError);
    ASSERT_NE(made->Root(), nullptr);
    DestroyNow(made->Root());
    FreeEnded();
    EXPECT_EQ(made->Root(), nullptr);
    DestroyNow(made);
}

TEST_F(WorldTest, ObjectsKeepTheirLayerWhenToldOneThatIsNone) {
    SceneObject* lamp = world.NewObject("lamp");
    for (int layer : {0, 31, -1, 32, 101}) {
        std::string log;
        int id = AddLogListener([&](const LogLine& line) { log += line.text; });
        lamp->SetLayer(layer);
        RemoveLogListener(id);
        EXPECT_EQ(lamp->Layer(), layer == 0 ? 0 : 31);
        EXPECT_EQ(log.find("lamp: there is no layer") == std::string::npos, layer == lamp->Layer());
    }
}

TEST_F(WorldTest, TreesGrowOnlySoDeep) {
    SceneObject* bottom = world.NewObject("top");
    Ref<SceneObject> top = bottom;
    EXPECT_THROW(
        {
            for (int i = 0; i < 60000; ++i) bottom = world.NewObject("next", bottom);
        },
        ScriptError);
    // Built from below, and by copies, it is the same.
    SceneObject* above = world.NewObject("above");
    EXPECT_THROW(top->SetParent(above), ScriptError);
    EXPECT_THROW(Instantiate(*top, above), ScriptError);
    EXPECT_EQ(top->Parent(), nullptr);
    SceneObject* second = top->Children()[0];
    DestroyNow(second->Children()[0]);  // what it lost counts no more
    top->SetParent(above);
    EXPECT_EQ(top->Parent(), above);
}

TEST_F(WorldTest, WhatCopiesItselfIntoItselfComesToAnEnd) {
    SceneObject* top = world.NewObject("top");
    EXPECT_NE(Instantiate(*top, top), nullptr);
    EXPECT_THROW(
        {
            for (int i = 0; i < 16; ++i) Instantiate(*top, top);
        },
        ScriptError);
}

TEST_F(WorldTest, WhatIsMissingIsNamed) {
    Ref<SceneObject> gone = world.NewObject("gone");
    DestroyNow(gone.Get());
    Ptr<RoutineRun> none;
    auto error = [](auto&& use) {
        try {
            use();
        } catch (const std::exception& error) {
            return std::string(error.what());
        }
        return std::string();
    };
    EXPECT_EQ(error([&] { gone->Find("child"); }), "the engine::SceneObject that is needed here is missing");
    EXPECT_EQ(error([&] { none->Stop(); }), "the engine::RoutineRun that is needed here is missing");
}

TEST_F(WorldTest, TemplatesThatDoubleAreCutOff) {
    std::vector<Template*> made;
    world.findAsset = [&](const std::string& path, const Type&) -> Object* { return made[size_t(std::stoi(path))]; };
    std::vector<std::string> lines;
    LogToConsole(false);
    int listener = AddLogListener([&](const LogLine& line) { lines.push_back(line.text); });
    made.push_back(Template::FromJson(world, Json::Parse(R"({"name": "0"})", ""), "0"));
    for (int i = 1; i < 25; ++i) {
        std::string twice = Print(R"({"children": [{"template": "{}"}, {"template": "{}"}]})", i - 1, i - 1);
        made.push_back(Template::FromJson(world, Json::Parse(twice, ""), std::to_string(i)));
    }
    RemoveLogListener(listener);
    LogToConsole(true);
    ASSERT_FALSE(lines.empty());
    EXPECT_THAT(lines[0], HasSubstr("100000 objects"));
    for (Template* each : made) DestroyNow(each);
}

TEST_F(WorldTest, FilesChangeWhatTemplatesBring) {
    Template* body = Template::FromJson(
        world,
        Json::Parse(R"({"name": "Body", "children": [{"name": "Head", "components": [{"type": "engine.Witness",
                        "text": "a"}], "children": [{"name": "Hat"}]}, {"name": "Head"}]})",
                    ""),
        "body");
    world.findAsset = [&](const std::string&, const Type&) -> Object* { return body; };
    Template* man = Template::FromJson(world,
                                       Json::Parse(R"({"template": "body", "parts": {
                          "Head": {"components": [{"type": "engine.Witness", "text": "b"}]},
                          "Head/Hat": {"active": false, "position": [1, 2, 3], "children": [{"name": "Feather"}]},
                          "Head#2": {"name": "Other"}}})",
                                                   ""),
                                       "man");
    SceneObject& head = *man->Root()->Find("Head");
    EXPECT_EQ(head.GetComponents<Witness>().size(), 1u);
    EXPECT_EQ(head.GetComponent<Witness>()->text, "b");
    EXPECT_EQ(head.Find("Hat")->GetTransform().LocalPosition(), vec3(1, 2, 3));
    EXPECT_FALSE(head.Find("Hat")->ActiveSelf());
    EXPECT_TRUE(head.Find("Hat/Feather"));
    EXPECT_TRUE(man->Root()->Find("Other"));
    EXPECT_EQ(man->Root()->Children().size(), 2u);
    DestroyNow(man), DestroyNow(body);
}

TEST_F(WorldTest, TransformsFollowTheirParents) {
    SceneObject* parent = world.NewObject("parent");
    SceneObject* child = world.NewObject("child", parent);
    parent->GetTransform().SetEuler({0, 90, 0});
    parent->GetTransform().SetPosition({10, 0, 0});
    child->GetTransform().SetLocalPosition({0, 0, 1});
    EXPECT_TRUE(Near(child->GetTransform().Position(), {11, 0, 0}));  // +90 degrees turn +z to +x
    child->GetTransform().ClearChanged();
    parent->GetTransform().SetLocalScale(vec3(2));
    EXPECT_TRUE(child->GetTransform().Changed());
    child->SetParent(nullptr);
    EXPECT_TRUE(Near(child->GetTransform().LocalPosition(), {12, 0, 0}));
    EXPECT_NEAR(child->GetTransform().LocalEuler().y, 90, 1e-3);
    for (vec3 angles : {vec3(10, 20, 30), vec3(350, 180, 0), vec3(45, 300, 190)})
        EXPECT_NEAR(Angle(FromEuler(ToEuler(FromEuler(angles))), FromEuler(angles)), 0, 0.1);
}

TEST_F(WorldTest, RectanglesFollowTheirAnchors) {
    RectTransform* parent = world.NewObject("panel", nullptr, true)->Rectangle();
    RectTransform* child = world.NewObject("bar", &parent->Owner(), true)->Rectangle();
    parent->SetSize({200, 100});
    child->Stretch();
    child->SetOffsetMin({10, 10});
    EXPECT_EQ(child->Size(), vec2(190, 90));
    parent->SetSize({300, 100});
    EXPECT_EQ(child->Size(), vec2(290, 90));
    EXPECT_TRUE(Near(child->LocalPosition(), {5, 5, 0}));
    child->SetInsetAndSize(1, 5, 20);
    vec3 corners[4];
    child->WorldCorners(corners);
    EXPECT_FLOAT_EQ(corners[3].x, 145);
}

TEST_F(WorldTest, DelayedCallsOutliveInactivityButNotTheirOwner) {
    int calls = 0;
    Witness* a = Add("a");
    Witness* b = Add("b");
    for (Witness* each : {a, b}) each->CallLater(0, [&] { ++calls; });
    a->Owner().SetActive(false);
    DestroyNow(&b->Owner());
    EXPECT_EQ(calls, 0);
    world.Frame(0);
    EXPECT_EQ(calls, 1);
}
}  // namespace engine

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
    int frames = 0;   // run-time only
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
    type.Field<&Witness::text>("text");
    type.Field<&Witness::partner>("partner");
    type.Field<&Witness::friendly>("friendly");
}

struct WorldTest : testing::Test {
    WorldTest() { heard.clear(); }
    World world;
    Witness* Add(const std::string& name, SceneObject* parent = nullptr) { return world.NewObject(name, parent)->AddComponent<Witness>(); }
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
        EXPECT_EQ(me.text, "still there");   // its memory outlives the call
        throw std::runtime_error("and fails");
    };
    world.Frame(0.01);
    world.Frame(0.01);
    EXPECT_EQ(world.Find("c")->GetComponent<Witness>()->frames, 2);
    EXPECT_EQ(world.Find("a"), nullptr);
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
    top->Owner().Place().SetLocalPosition({1, 2, 3});
    SceneObject* copy = Instantiate(top->Owner());
    auto* made = copy->GetComponent<Witness>();
    ASSERT_NE(made->partner, &child->Owner());
    EXPECT_EQ(made->partner, copy->Children()[0]);
    EXPECT_EQ(made->friendly->text, "kept");
    EXPECT_EQ(made->friendly->friendly, outside);
    EXPECT_EQ(made->frames, 0);
    EXPECT_EQ(copy->Place().Position(), vec3(1, 2, 3));
    EXPECT_EQ(copy->name, "top");
}

struct TextScenes : SceneSource {
    std::map<std::string, std::string> texts;
    Ptr<SceneRead> Read(const std::string& name) override { return Has(name) ? SceneFromText(texts[ToLower(name)], name) : nullptr; }
    bool Has(const std::string& name) override { return texts.count(ToLower(name)) > 0; }
};

TEST_F(WorldTest, ScenesReplaceEachOtherInOrder) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"name": "One", "objects": [{"name": "old", "components": [{"type": "engine.Witness"}]}]})";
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
    EXPECT_THAT(all, ElementsAre("old dies", "old destroyed", "old ended", "new created", "new enabled", "kid created"));
    auto* made = world.Find("new")->GetComponent<Witness>();
    EXPECT_EQ(made->partner, made->Owner().Children()[1]);
    EXPECT_EQ(&made->friendly->Owner(), made->Owner().Children()[0]);
    EXPECT_EQ(world.Scenes().size(), 1u);
    EXPECT_NE(world.Find("kept"), nullptr);
    Json written = TreeToJson(made->Owner());
    EXPECT_EQ(written["components"][size_t(0)]["partner"].Text(), "/new/kid#2");
    EXPECT_EQ(world.LoadScene("three")->Done(), false);
    world.Frame(0.01);
    EXPECT_NE(world.Find("new"), nullptr);   // a missing scene leaves the old one
}

TEST_F(WorldTest, SurvivorsStaySoWithoutAParent) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"name": "One"})";
    world.AddSceneSource(scenes);
    SceneObject* kept = world.NewObject("kept");
    kept->KeepAcrossScenes();
    kept->Place().SetParent(nullptr);   // as scripts do to be sure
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
DESCRIBE(Reloads) { type.Base<Component>(); }
TEST_F(WorldTest, AScenesEndMayLoadAnother) {
    auto scenes = std::make_shared<TextScenes>();
    scenes->texts["one"] = R"({"name": "One", "objects": [{"name": "old", "components": [{"type": "engine.Reloads"}]}]})";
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

TEST_F(WorldTest, BadFilesAreNamedAndTheRestLoads) {
    std::string log;
    int id = AddLogListener([&](const LogLine& line) { log += line.text + "\n"; });
    auto json = Json::Parse("{\"name\": \"x\", \"activ\": false,\n\"components\": [{\"type\": \"engine.Witnes\"},\n{\"type\": \"Witness\", \"txt\": 1, \"text\": 5,\n\"partner\": \"../nobody\"}], \"children\": [3]}", "t");
    Template* made = Template::FromJson(world, json, "props/lamp.prefab");
    RemoveLogListener(id);
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:1: an object has no \"activ\" (did you mean \"active\"?); left out"));
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:2: no component type \"engine.Witnes\" (did you mean \"engine.Witness\"?); left out"));
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:3: engine.Witness has no field \"txt\" (did you mean \"text\"?)"));
    EXPECT_THAT(log, HasSubstr("props/lamp.prefab:4: engine.Witness.partner finds no engine.SceneObject at \"../nobody\""));
    EXPECT_EQ(made->Root()->Components().size(), 2u);
    EXPECT_TRUE(Heard().empty());   // a prototype runs no calls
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

TEST_F(WorldTest, TransformsFollowTheirParents) {
    SceneObject* parent = world.NewObject("parent");
    SceneObject* child = world.NewObject("child", parent);
    parent->Place().SetEuler({0, 90, 0});
    parent->Place().SetPosition({10, 0, 0});
    child->Place().SetLocalPosition({0, 0, 1});
    EXPECT_TRUE(Near(child->Place().Position(), {11, 0, 0}));   // +90 degrees turn +z to +x
    child->Place().ClearChanged();
    parent->Place().SetLocalScale(vec3(2));
    EXPECT_TRUE(child->Place().Changed());
    child->SetParent(nullptr);
    EXPECT_TRUE(Near(child->Place().LocalPosition(), {12, 0, 0}));
    EXPECT_NEAR(child->Place().LocalEuler().y, 90, 1e-3);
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

static Routine Count(std::vector<std::string>* out, std::string name, int frames) {
    for (int i = 0; i < frames; ++i) {
        out->push_back(name + std::to_string(i));
        co_await NextFrame();
    }
}
static Routine Outer(std::vector<std::string>* out) {
    out->push_back("begin");
    co_await Count(out, "in", 2);
    out->push_back("after");
    co_await Count(out, "none", 0);
    out->push_back("at once");
    co_await Seconds(0.05f);
    out->push_back("late");
}
static Routine Failing(std::vector<std::string>* out) {
    co_await NextFrame();
    out->push_back("fails");
    throw std::runtime_error("broken");
}
static Routine WaitsForFailing(std::vector<std::string>* out) {
    co_await Failing(out);
    out->push_back("goes on");
}

TEST_F(WorldTest, RoutinesNestWaitStopAndGoOn) {
    std::vector<std::string> out;
    Witness* host = Add("host");
    auto now = [&] { return std::exchange(out, {}); };
    Routine routine = Outer(&out);
    auto run = host->StartRoutine(routine);
    EXPECT_THAT(now(), ElementsAre("begin", "in0"));
    world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre("in1"));
    run->Stop();
    world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre());
    run = host->StartRoutine(routine);
    EXPECT_THAT(now(), ElementsAre("after", "at once"));
    for (int i = 0; i < 4; ++i) world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre());
    world.Frame(0.011);
    EXPECT_THAT(now(), ElementsAre("late"));
    EXPECT_TRUE(run->Done());

    host->StartRoutine(WaitsForFailing(&out));
    world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre("fails", "goes on"));

    host->StartRoutine(Count(&out, "x", 9));
    host->SetEnabled(false);
    world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre("x0", "x1"));   // only the object's activity counts
    host->Owner().SetActive(false);
    world.Frame(0.01);
    EXPECT_THAT(now(), ElementsAre());
    EXPECT_EQ(host->StartRoutine(Count(&out, "x", 9)), nullptr);

    FinishNow(Outer(&out).Shared());
    EXPECT_THAT(now(), ElementsAre("begin", "in0", "in1", "after", "at once", "late"));
}

static Routine StopsItself(std::vector<std::string>* out, Ptr<RoutineRun>* run) {
    co_await NextFrame();
    (*run)->Stop();
    *run = nullptr;
    out->push_back("to the next wait");
    co_await NextFrame();
    out->push_back("never");
}
TEST_F(WorldTest, ARoutineMayStopItself) {
    std::vector<std::string> out;
    Ptr<RoutineRun> run;
    run = Add("host")->StartRoutine(StopsItself(&out, &run));
    for (int i = 0; i < 3; ++i) world.Frame(0.01);
    EXPECT_THAT(out, ElementsAre("to the next wait"));
}

TEST_F(WorldTest, FixedStepsAndFrameEndsWaitTheirTurn) {
    std::vector<std::string> out;
    static auto steps = [](std::vector<std::string>* out) -> Routine {
        co_await FixedStep();
        out->push_back("step");
        co_await FrameEnd();
        out->push_back("end");
    };
    Add("host")->StartRoutine(steps(&out));
    world.At(Stage::Draw, [&] { out.push_back("draw"); });
    world.Frame(0.005);
    world.Frame(0.016);
    EXPECT_THAT(out, ElementsAre("draw", "step", "draw", "end"));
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

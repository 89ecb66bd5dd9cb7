/*
 * Drives an Animator through controllers written as JSON and checks the poses, states, events and
 * root motion that come out. Most tests build a small figure with clips that hold its bones at x =
 * 0, 1 or 2, so a bone's x tells which clips are at work and with what weight. Parameters are set,
 * the world is run for some frames, and then bones or the shared list of heard events are read.
 * The last test reads a faulty controller and checks the complaints.
 */
#include "engine/animation/animator.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/animation/clip_binding.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

// Global, because the behaviours are created from the controller's JSON and the tests hold no
// pointer to them. Figure's constructor empties it, so a test must copy what it wants to keep
// before it builds the next Figure.
std::vector<std::string> heard;

struct AnimatorEar : Component, ClipEventReceiver, RootMotionReceiver {
    vec3 way{0};
    // Runs in the middle of an event call, after the event was noted, which lets a test change the
    // animator while it is still telling events.
    std::function<void()> deed;
    bool OnClipEvent(const ClipEvent& event) override {
        heard.push_back(event.function);
        if (deed) deed();
        return true;
    }
    void OnRootMotion(Animator& animator) override { way += animator.DeltaPosition(); }
};
DESCRIBE(AnimatorEar) {
    type.Base<Component>();
}

// Notes entering as "+" and leaving as "-" with the state's name. The word comes from the
// behaviour's JSON, so "+a!" also shows that its fields were filled in.
struct Heard : StateBehaviour {
    std::string word;
    void WhenEntered(Animator&, const StateMoment& state) override { heard.push_back("+" + state.name + word); }
    void WhenLeft(Animator&, const StateMoment& state) override { heard.push_back("-" + state.name); }
};
DESCRIBE(Heard) {
    type.Base<StateBehaviour>();
    type.Fields<&Heard::word>();
}

/// An arm with a hand, and a leg. Each clip holds them at one place.
struct Figure {
    World world;
    SceneObject* body = world.NewObject("Body");
    SceneObject* arm = world.NewObject("Arm", body);
    SceneObject* hand = world.NewObject("Hand", arm);
    SceneObject* leg = world.NewObject("Leg", body);
    SceneObject* sword = world.NewObject("Sword", hand);
    Animator* animator = body->AddComponent<Animator>();
    AnimatorEar* ear = body->AddComponent<AnimatorEar>();
    std::map<std::string, ClipAsset*> clips;

    Figure() {
        heard.clear();
        // Lets a single frame be as long as 4.2 seconds without being cut short.
        world.clock.longestDelta = 100;
        sword->GetTransform().SetLocalPosition({0, 0, 1});
        for (auto [name, x] : {std::pair("still", 0.0f), {"one", 1.0f}, {"two", 2.0f}}) {
            auto* clip = clips[name] = new ClipAsset;
            clip->clip.length = 1, clip->clip.loop = true;
            // With one key at time 0 a curve has the same value at any moment, so poses depend on
            // the choice and weight of clips and not on their time.
            for (const char* path : {"Arm", "Arm/Hand", "Leg"})
                clip->clip.curves.push_back(
                    {.path = path, .property = "localPosition", .width = 3, .times = {0}, .values = {x, 0, 0}});
        }
        clips["two"]->clip.length = 2;
    }
    // Parses the controller and puts the figure's own clips in place of assets. A clip is listed
    // by its source and name, and cutting off the two characters of "x:" leaves the key for the
    // map, which is why the controllers here have "from": "x".
    void Use(const std::string& json) {
        auto* controller =
            AnimatorController::FromJson(Json::Parse(json, "test.controller", JsonRules::Written), "test.controller");
        for (size_t i = 0; i < controller->clips.size(); ++i)
            controller->clips[i] = clips[controller->data.clips[i].substr(2)];  // "x:one"
        animator->SetController(controller);
    }
    float Arm() { return arm->GetTransform().LocalPosition().x; }
    float Hand() { return hand->GetTransform().LocalPosition().x; }
    float Leg() { return leg->GetTransform().LocalPosition().x; }
    void Run(double seconds, double frame = 0.1) {
        // The small allowance keeps rounding in the summed time from adding a frame: five frames
        // of 0.1 may end a hair below 0.5.
        for (double end = world.clock.time + seconds - 1e-6; world.clock.time < end;) world.Frame(frame);
    }
};
}  // namespace

TEST(Animator, FollowsParametersAndFadesBetweenStates) {
    Figure f;
    f.Use(R"({"from": "x", "bools": ["moving"], "triggers": ["hit"], "floats": {"pace": 1}, "layers": [{"states": {
        "idle": {"clip": "still", "to": [{"state": "run", "when": ["moving", "pace > 0.5"], "fade": 0.4}]},
        "run": {"clip": "two", "to": [{"state": "idle", "when": ["!moving"], "fade": 0}]}}}]})");
    EXPECT_TRUE(f.animator->Initialized());
    f.Run(0.5);
    EXPECT_EQ(f.Arm(), 0);
    // The way to "run" needs both conditions, and a pace of 0.2 isn't above 0.5, so the state
    // stays idle. Setting the unknown "absent" changes nothing.
    f.animator->SetBool("moving", true);
    f.animator->SetFloat(Animator::Hash("pace"), 0.2f);
    f.animator->SetFloat("absent", 3);
    f.Run(0.5);
    EXPECT_EQ(f.animator->State().name, "idle");
    f.animator->SetFloat("pace", 1);
    // The frame covers 0.2 of the 0.4 seconds of fading, and the new state is already the one
    // reported.
    f.world.Frame(0.2);
    EXPECT_EQ(f.animator->State().name, "run");
    EXPECT_NEAR(f.Arm(), 1, 1e-4f);  // half way
    // The fade is over after 0.5 seconds. Arm and hand are then both at 2, which with the sword's
    // own z of 1 puts it at (4, 0, 1).
    f.world.Frame(0.3);
    EXPECT_NEAR(f.Arm(), 2, 1e-4f);
    // What hangs on a bone moves along, and the matrices are right.
    EXPECT_TRUE(Near(f.sword->GetTransform().Position(), {4, 0, 1}));
    f.animator->SetBool("moving", false);
    f.world.Frame(0.1);
    EXPECT_EQ(f.Arm(), 0);
    f.animator->SetController(nullptr);
    EXPECT_EQ(f.animator->LayerIndex("Base"), -1);
}

TEST(Animator, LayersCountByWeightAndMaskAndGiveWayWhereTheyShowNothing) {
    Figure f;
    f.Use(R"({"from": "x", "triggers": ["go"], "layers": [
        {"states": {"base": {"clip": "one"}}},
        {"name": "Arms", "mask": ["Hand"], "states": {"empty": {}, "up": {"clip": "two"}}},
        {"name": "More", "additive": true, "weight": 0.5, "mask": ["Leg"], "states": {"more": {"clip": "two"}}}]})");
    // The empty state gives the hand nothing, so the base layer's 1 shows through.
    f.Run(0.1);
    EXPECT_FLOAT_EQ(f.Hand(), 1);
    EXPECT_FLOAT_EQ(f.Leg(), 2);  // one, and half of two
    int arms = f.animator->LayerIndex("Arms");
    f.animator->Play("up", arms);
    f.Run(0.1);
    EXPECT_FLOAT_EQ(f.Arm(), 1);
    EXPECT_FLOAT_EQ(f.Hand(), 2);
    // Half way from the base's 1 to this layer's 2 gives 1.5 for the hand. A layer index that
    // doesn't exist is ignored when set and reads as weight 0.
    f.animator->SetLayerWeight(arms, 0.5f);
    f.animator->SetLayerWeight(-1, 1);
    f.Run(0.1);
    EXPECT_FLOAT_EQ(f.Hand(), 1.5f);
    EXPECT_EQ(f.animator->LayerWeight(7), 0);
}

TEST(Animator, MixesClipsByOneOrTwoFloats) {
    Figure f;
    // The clips of "line" are listed out of order. At x = 1 the pose lies a quarter of the way
    // from 0 to 2, hence 0.5; outside 0 to 4 the nearest end is held. In "plane" the point (0,
    // 0.5) lies midway between "still" and "two", hence 1.
    f.Use(R"({"from": "x", "floats": {"x": 0, "y": 0}, "layers": [{"states": {
        "line": {"blend": ["x"], "clips": [{"clip": "two", "at": 4}, {"clip": "still", "at": 0}]},
        "plane": {"blend": ["x", "y"], "clips": [{"clip": "still", "at": [0, 0]}, {"clip": "one", "at": [1, 0]}, {"clip": "two", "at": [0, 1]}]}}}]})");
    struct Case {
        const char* state;
        float x, y, arm;
    };
    for (auto [state, x, y, arm] : {Case{"line", -1, 0, 0},
                                    {"line", 1, 0, 0.5f},
                                    {"line", 9, 0, 2},
                                    {"plane", 0, 0, 0},
                                    {"plane", 1, 0, 1},
                                    {"plane", 0, 1, 2},
                                    {"plane", 0, 0.5f, 1}}) {
        f.animator->SetFloat("x", x), f.animator->SetFloat("y", y);
        f.animator->Play(state);
        f.world.Frame(0.01);
        EXPECT_NEAR(f.Arm(), arm, 1e-4f) << state << x << "," << y;
    }
}

TEST(Animator, TriggersAreUsedUpByOneTransitionAndStatesAreTold) {
    Figure f;
    f.Use(R"({"from": "x", "triggers": ["next"], "layers": [{"states": {
        "a": {"clip": "one", "to": [{"state": "b", "when": ["next"]}], "behaviours": [{"type": "engine.Heard", "word": "!"}]},
        "b": {"clip": "one", "to": [{"state": "c", "when": ["next"]}], "behaviours": [{"type": "engine.Heard"}]},
        "c": {"clip": "one"}}}]})");
    f.world.Frame(0.1);
    f.animator->SetTrigger("next");
    f.world.Frame(0.1);
    // State b also leaves on "next", so a second frame shows that the trigger was spent on the way
    // from a to b.
    f.world.Frame(0.1);
    EXPECT_EQ(f.animator->State().name, "b");
    EXPECT_EQ(heard, (std::vector<std::string>{"+a!", "-a", "+b"}));
    f.animator->speed = 0;  // no time: it waits
    f.animator->SetTrigger("next");
    f.world.Frame(0.1);
    EXPECT_EQ(f.animator->State().name, "b");
    // The trigger is still waiting, since no transition happened at speed 0. Taking it back must
    // keep the figure in b once time moves again.
    f.animator->ResetTrigger("next");
    f.animator->speed = 1;
    f.world.Frame(0.1);
    EXPECT_EQ(f.animator->State().name, "b");
}

TEST(Animator, StatesEventsAndWaysAreTheSameHoweverTheFramesAreCut) {
    // Plays the same 4.2 seconds in frames of the given length. The result copies the shared list,
    // which the next call empties.
    auto play = [](double frame) {
        Figure f;
        f.clips["one"]->clip.events = {{0, "start"}, {0.7f, "late"}, {1, "end"}};
        f.clips["two"]->clip.events = {{0.25f, "step"}};
        f.clips["two"]->clip.curves.push_back({.path = "RootMotion",
                                               .property = "localPosition",
                                               .width = 3,
                                               .times = {0, 2},
                                               .values = {0, 0, 0, 0, 0, 6}});
        f.animator->rootMotion = true;
        f.Use(R"({"from": "x", "layers": [{"states": {
            "a": {"clip": "one", "to": [{"state": "b", "at": 0.9, "fade": 0.2}]},
            "b": {"clip": "two", "speed": 2, "to": [{"state": "c", "at": 1, "fade": 0.1}]},
            "c": {"clip": "one"}}}]})");
        f.Run(4.2, frame);
        return std::tuple(heard, std::round(f.ear->way.z * 100), f.animator->State().name);
    };
    auto one = play(4.2);
    // State a leaves at 0.9, so its "end" at 1 isn't told during the fade. State b plays two
    // seconds of clip at double speed and tells "step", then c starts at 1.9 and tells its events
    // in loops until 4.2.
    EXPECT_EQ(std::get<0>(one), (std::vector<std::string>{"start", "late", "step", "start", "late", "end", "start",
                                                          "late", "end", "start"}));
    // The clip moves 6 units along z; rounding to hundredths hides the small differences between
    // sums of few and of many steps.
    EXPECT_EQ(std::get<1>(one), 600);
    // They divide 4.2 seconds into 420, 60, 14 and 6 frames, so the runs end at the same moment.
    for (double frame : {0.01, 0.07, 0.3, 0.7}) EXPECT_EQ(play(frame), one) << frame;
}

TEST(Animator, SurvivesWhoeverEndsOrChangesItInACall) {
    for (int deed = 0; deed < 3; ++deed) {
        Figure f;
        f.clips["one"]->clip.events = {{0.1f, "first"}, {0.2f, "second"}};
        f.ear->deed = [&f, deed] {
            if (deed == 0) DestroyNow(f.body);
            if (deed == 1) f.animator->SetController(nullptr);
            if (deed == 2) f.animator->Play("b");
        };
        f.Use(R"({"from": "x", "layers": [{"states": {"a": {"clip": "one"}, "b": {"clip": "two"}}}]})");
        // One frame passes both events. After the figure is destroyed or its controller taken, the
        // second must not be told; after Play it still is.
        f.Run(0.5, 0.5);
        EXPECT_EQ(heard.size(), deed == 2 ? 2u : 1u);
        f.Run(0.5, 0.25);
    }
}

TEST(Animator, ShowsWhatIsPlayedWhileTimeStandsStill) {
    Figure f;
    f.animator->speed = 0;
    f.Use(R"({"from": "x", "layers": [{"states": {"a": {"clip": "one"}, "b": {"clip": "two"}}}]})");
    f.Run(0.1);
    EXPECT_EQ(f.Arm(), 1);
    // A speed that isn't finite must not spoil the pose either: Play shows the new state in the
    // next frame whatever the speed.
    for (float speed : {0.0f, NAN, INFINITY}) {
        f.animator->speed = speed;
        f.animator->Play("a");
        f.Run(0.1);
        EXPECT_EQ(f.Arm(), 1);
        f.animator->Play("b");
        f.Run(0.1);
        EXPECT_EQ(f.Arm(), 2);
    }
}

TEST(Animator, PutsBonesBackWhenTheControllerGoes) {
    Figure f;
    // 7 is no clip's value, so finding it again proves that the old place was restored.
    f.arm->GetTransform().SetLocalPosition({7, 0, 0});
    f.Use(R"({"from": "x", "layers": [{"states": {"a": {"clip": "one"}}}]})");
    f.Run(0.1);
    EXPECT_EQ(f.Arm(), 1);
    f.animator->SetController(nullptr);
    EXPECT_EQ(f.Arm(), 7);

    f.Use(R"({"from": "x", "layers": [{"states": {"a": {"clip": "one"}}}]})");
    f.Run(0.1);
    DestroyNow(f.animator->Controller());  // as its bundle does
    EXPECT_EQ(f.animator->LayerCount(), 0);
    f.Run(0.1);
    EXPECT_EQ(f.Arm(), 7);
}

TEST(Animator, ManyFiguresGetTheSamePosesAsOne) {
    World world;
    std::vector<Animator*> all;
    auto* clip = new ClipAsset;
    clip->clip.length = 2, clip->clip.loop = true;
    for (int i = 0; i < 9; ++i)
        clip->clip.curves.push_back({.path = std::string("B") + char('0' + i),
                                     .property = "localRotation",
                                     .width = 4,
                                     .times = {0, 1, 2},
                                     .values = {0, 0, 0, 1, 0, 0.6f, 0, 0.8f, 0, 0, 0, 1}});
    auto* controller = AnimatorController::FromJson(
        Json::Parse(R"({"from": "x", "layers": [{"states": {"a": {"clip": "one"}}}]})", "", JsonRules::Written), "");
    controller->clips = {clip};
    for (int i = 0; i < 400; ++i) {
        SceneObject* figure = world.NewObject("Figure");
        for (int k = 0; k < 9; ++k) world.NewObject(std::string("B") + char('0' + k), figure);
        all.push_back(figure->AddComponent<Animator>());
        all.back()->SetController(controller);
        // The start moments repeat every ten figures, so figure 23 must match figure 3 exactly in
        // each bone.
        all.back()->Play("a", 0, float(i % 10) / 10);
    }
    for (int frame = 0; frame < 5; ++frame) world.Frame(0.03);
    for (size_t i = 10; i < all.size(); ++i)
        for (size_t k = 0; k < 9; ++k)
            ASSERT_EQ(all[i]->Owner().Children()[k]->GetTransform().LocalRotation(),
                      all[i % 10]->Owner().Children()[k]->GetTransform().LocalRotation());
}

TEST(Controller, SaysWhatIsWrongWhere) {
    std::vector<std::string> complaints;
    ControllerData data;
    EXPECT_TRUE(ReadController(
        Json::Parse(R"({"from": "x", "bools": ["moving"],
        "layers": [{"name": "Base", "start": "idel", "states": {
        "idle": {"clip": "one", "too": [], "to": [
            {"state": "run", "when": ["mving"]},
            {"state": "run"}]},
        "run": {"clip": "two", "speedFrom": "pace"}}}]})",
                    "", JsonRules::Written),
        data, [&](int line, const std::string& text) { complaints.push_back(Print("{}: {}", line, text)); }));
    EXPECT_EQ(complaints,
              (std::vector<std::string>{R"(3: state "idle" has no "too" (did you mean "to"?); left out)",
                                        R"(4: there is no parameter "mving" (did you mean "moving"?))",
                                        R"(5: the way to "run" waits for nothing: give it "when" or "at"; left out)",
                                        R"(6: there is no parameter "pace")",
                                        R"(2: this layer has no state "idel" (did you mean "idle"?))"}));
    EXPECT_FALSE(ReadController(Json::Parse("{}", ""), data = {}, [](int, const std::string&) {}));
}
}  // namespace engine

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/utility/custom_wait_until.h"
#include "core/utility/scene_helpers.h"
#include "core/utility/ui_delay_scheduler.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace Framework {
class Ledger : public ComponentSingleton<Ledger> {};
DESCRIBE(Ledger) {
    type.Base<engine::Component>();
}
class Clerk : public ::ComponentSingleton<Clerk> {
public:
    int inits = 0;
    void Init() override { ++inits; }
};
DESCRIBE(Clerk) {
    type.Base<engine::Component>();
}

struct Singletons : testing::Test {
    engine::World world;
    void ChangeScene() {
        struct Empty : engine::SceneSource {
            engine::Ptr<engine::SceneRead> Read(const std::string& name) override {
                return engine::SceneFromText("{}", name);
            }
            bool Has(const std::string&) override { return true; }
        };
        world.AddSceneSource(std::make_shared<Empty>());
        world.LoadScene("next");
        world.Frame(0.01);
        world.Frame(0.01);
    }
};

TEST_F(Singletons, TheFrameworksOneSurvivesScenesAndRefusesASecond) {
    EXPECT_FALSE(Ledger::hasInstance());
    Ledger* ledger = Ledger::instance();
    EXPECT_EQ(ledger->Owner().name, "Ledger");
    auto* other = world.NewObject("other");
    other->AddComponent<Ledger>();
    world.Frame(0.01);
    EXPECT_EQ(other->GetComponent<Ledger>(), nullptr);
    EXPECT_EQ(world.Find("other"), other);
    ChangeScene();
    EXPECT_EQ(world.Find("other"), nullptr);
    EXPECT_EQ(Ledger::instance(), ledger);
    engine::DestroyNow(ledger);
    auto* below = world.NewObject("below", world.NewObject("top"));
    Ledger* placed = below->AddComponent<Ledger>();
    EXPECT_EQ(Ledger::instance(), placed);
    EXPECT_FALSE(below->IsPersistent());
}

TEST_F(Singletons, TheScenesOneIsMadeAnewInEachScene) {
    Clerk* clerk = Clerk::instance();
    EXPECT_EQ(clerk->Owner().name, "Singleton of Framework.Clerk");
    EXPECT_EQ(clerk->inits, 1);
    EXPECT_EQ(Clerk::instance()->inits, 1);
    world.NewObject("second")->AddComponent<Clerk>();
    EXPECT_EQ(Clerk::instance(), clerk);
    ChangeScene();
    Clerk* placed = world.NewObject("placed")->AddComponent<Clerk>();
    EXPECT_EQ(Clerk::instance(), placed);
    EXPECT_EQ(placed->inits, 0);
}

TEST_F(Singletons, DelayedActionsRunInLaterFramesAndDieWithTheScene) {
    int ran = 0;
    auto* scheduler = UIDelayScheduler::instance();
    scheduler->DelayRun([&] { ++ran; }, 0);
    EXPECT_EQ(ran, 0);
    auto* doomed = world.NewObject("doomed");
    scheduler->DelayDestroy(doomed, 0.05f);
    scheduler->DelayDestroy(world.NewObject("gone before"), 0.05f);
    engine::DestroyNow(world.Find("gone before"));
    world.Frame(0.02);
    EXPECT_EQ(ran, 1);
    EXPECT_EQ(world.Find("doomed"), doomed);
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    EXPECT_EQ(world.Find("doomed"), nullptr);
    scheduler->DelayRun([&] { ++ran; }, 0.01f);
    ChangeScene();
    EXPECT_EQ(ran, 1);
}

TEST_F(Singletons, WaitsAskAgainAndActOnce) {
    using ZQ::Utility::CustomWaitUntil;
    bool ready = false;
    std::string done;
    auto wait = engine::Make<CustomWaitUntil>([&] { return ready; }, engine::Value(5));
    wait->AddAction([&] { done += "first"; });
    wait->AddAction([&] { done += "second"; });
    wait->Update();
    EXPECT_EQ(done, "");
    ready = true;
    wait->Update();
    wait->Update();
    EXPECT_EQ(done, "second");
    EXPECT_TRUE(wait->isDone());
    ready = false;
    EXPECT_FALSE(wait->isDone());
    EXPECT_FALSE(ZQ::Utility::CustomWaitUntilEnumerator(nullptr).keepWaiting());

    auto counted = engine::Make<CustomWaitUntil>([&] { return ready; });
    EXPECT_EQ(counted->enumerator(), counted->enumerator());
    auto* host = world.NewObject("host")->AddComponent<Clerk>();
    auto waiting = [](engine::Ptr<CustomWaitUntil> until, std::string& done) -> engine::Routine {
        co_await until->enumerator();
        done += " waited";
    };
    host->StartRoutine(waiting(counted, done));
    for (int i = 0; i < 3; ++i) world.Frame(0.01);
    EXPECT_EQ(done, "second");
    ready = true;
    world.Frame(0.01);
    EXPECT_EQ(done, "second waited");
}

TEST_F(Singletons, HelpersOnObjects) {
    auto* guide = world.NewObject("guide");
    guide->AddComponent<ZQ::Utility::DisableInPlayMode>();
    EXPECT_FALSE(guide->ActiveSelf());
    auto* data = world.NewObject("data")->AddComponent<ZQ::Utility::AnimationData>();
    data->curve = engine::Curve::Line(0, 1, 2, 5);
    engine::Interpreter lua;
    lua.Globals().Set("data", data);
    EXPECT_EQ(lua.DoString("local c = data.curve; c.keys[2].value = 9; data.curve = c; return c.keys[2].time")[0],
              engine::Value(2.0));
    EXPECT_EQ(data->curve.LastValue(), 9);
    EXPECT_EQ(engine::Instantiate(data->Owner())->GetComponent<ZQ::Utility::AnimationData>()->curve, data->curve);
    EXPECT_EQ(lua.DoString("local w = ZQ.Utility.CustomWaitUntil(function() return true end, data); local n = 0; "
                           "w:AddAction(function() n = n + 1 end); "
                           "w:Update() w:Update() return n, w.isDone, w.target == data, w.enumerator.keepWaiting"),
              (std::vector<engine::Value>{1.0, true, true, false}));
}
}  // namespace Framework

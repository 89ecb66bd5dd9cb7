#include "core/facade.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "core/ui_page.h"
#include "engine/script/describe.h"
#include "launch/init_scene_entry.h"
#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ::Core {
using testing::ElementsAre;
using testing::IsEmpty;

static std::vector<std::string> got;

/// Says what it receives, and does what the test wants then.
class Ear : public UIPage {
public:
    std::vector<std::string> names{"A"};
    std::function<void(IMessage&)> then;
    std::vector<std::string> messages() override { return names; }
    void OnMessage(IMessage& message) override {
        got.push_back(Owner().name + " " + message.name());
        if (then) then(message);
    }
    void WhenCreated() override {}  // the base listens and leaves whatever its classes do here
    void WhenDestroyed() override {}
};
DESCRIBE(Ear) {
    type.Base<UIPage>();
}

class Order final : public ICommand {
public:
    void Execute(IMessage& message) override { got.push_back("order " + message.body().Text()); }
};
DESCRIBE(Order) {
    type.Base<ICommand>();
}

struct FacadeTest : testing::Test {
    FacadeTest() { got.clear(); }
    GameTest game;
    Facade& facade = *Facade::instance();
    Ear* NewEar(const std::string& name, std::vector<std::string> names = {"A"}) {
        auto* home = game.world.NewObject(name);
        home->SetActive(false);
        Ear* ear = home->AddComponent<Ear>();
        ear->names = std::move(names);
        home->SetActive(true);
        return ear;
    }
    std::vector<std::string> Got() { return std::exchange(got, {}); }
};

TEST_F(FacadeTest, ListenersAreAskedInTheirOrderUntilOneHandles) {
    NewEar("one");
    Ear* two = NewEar("two");
    NewEar("three", {"A", "B"});
    EXPECT_TRUE(facade.SendMessageCommand("A"));
    EXPECT_THAT(Got(), ElementsAre("one A", "two A", "three A"));
    two->then = [](IMessage& message) { message.SetHandled(true); };
    EXPECT_TRUE(facade.SendMessageCommand("A"));
    EXPECT_THAT(Got(), ElementsAre("one A", "two A"));
    // More names don't change the place.
    Controller::instance().RegisterViewCommand(*two, {"A", "B", "C"});
    facade.SendMessageCommand("B");
    EXPECT_THAT(Got(), ElementsAre("two B"));
    EXPECT_FALSE(facade.SendMessageCommand("nobody's"));
}

TEST_F(FacadeTest, ACommandWins) {
    NewEar("ear");
    facade.RegisterCommand("A", engine::FindType("ZQ.Core.Order"));
    EXPECT_TRUE(facade.HasCommand("A"));
    EXPECT_TRUE(facade.SendMessageCommand("A", 7));
    EXPECT_THAT(Got(), ElementsAre("order 7"));
    // Classes that are no commands run nothing.
    for (const char* other : {"ZQ.Core.Message", "ZQ.Core.Ear", "engine.Time"}) {
        facade.RegisterCommand("A", engine::FindType(other));
        EXPECT_FALSE(facade.SendMessageCommand("A")) << other;
    }
    facade.RemoveCommand("A");
    EXPECT_FALSE(facade.HasCommand("A"));
    EXPECT_TRUE(facade.SendMessageCommand("A"));
    EXPECT_THAT(Got(), ElementsAre("ear A"));
}

TEST_F(FacadeTest, ReceiversMayDoAnything) {
    Ear* one = NewEar("one");
    Ear* two = NewEar("two", {"A", "B"});
    Ear* three = NewEar("three");
    one->then = [&](IMessage& message) {
        if (message.name() != "A") return;
        facade.SendMessageCommand("B");  // runs whole before this one goes on
        DestroyNow(&two->Owner());       // still offered the present message
        NewEar("new");                   // only later ones
        Controller::instance().RemoveViewCommand(*three, {"A"});
        DestroyNow(&one->Owner());  // itself, too,
        engine::FreeEnded();        // whose memory stays meanwhile
    };
    facade.SendMessageCommand("A");
    EXPECT_THAT(Got(), ElementsAre("one A", "two B", "two A", "three A"));
    facade.SendMessageCommand("A");
    EXPECT_THAT(Got(), ElementsAre("new A"));
}

TEST_F(FacadeTest, AFailureReachesTheSenderAndEndsTheOffer) {
    NewEar("one")->then = [](IMessage&) { throw std::runtime_error("full"); };
    NewEar("two");
    EXPECT_THROW(facade.SendMessageCommand("A"), std::runtime_error);
    EXPECT_THAT(Got(), ElementsAre("one A"));
    EXPECT_THROW(facade.SendMessageCommand("A"), std::runtime_error);  // and no lock is left behind
}

TEST_F(FacadeTest, ListenersLeaveWhenTheyEnd) {
    size_t before = Controller::instance().ListenerCount();
    NewEar("deaf", {});
    EXPECT_EQ(Controller::instance().ListenerCount(), before);
    Ear* ear = NewEar("ear", {"A", "B"});
    ear->SetEnabled(false);
    facade.SendMessageCommand("A");
    EXPECT_THAT(Got(), ElementsAre("ear A"));  // disabled ones still listen
    ear->names = {"A"};                        // it forgot one of its names
    DestroyNow(ear);
    EXPECT_FALSE(facade.SendMessageCommand("A") || facade.SendMessageCommand("B"));
    EXPECT_EQ(Controller::instance().ListenerCount(), before);
}

TEST_F(FacadeTest, PlainListenersMayGoDuringTheMessage) {
    struct Paper : Page_opt {
        using Page_opt::Page_opt;
        std::function<void()> then;
        std::vector<std::string> messages() override { return {"A"}; }
        void OnMessage(IMessage&) override { got.push_back("paper"), then ? then() : void(); }
    };
    engine::Ptr<Paper> first = engine::Make<Paper>(nullptr, nullptr), second = engine::Make<Paper>(nullptr, nullptr);
    first->WhenCreated(), second->WhenCreated();
    first->then = [&] { second = nullptr, first = nullptr; };
    facade.SendMessageCommand("A");
    EXPECT_THAT(Got(), ElementsAre("paper", "paper"));
    EXPECT_FALSE(facade.SendMessageCommand("A"));  // also without the owner's second step
}

TEST_F(FacadeTest, PlainListenersMayGoWhileAnotherThreadSends) {
    struct Paper : Page_opt {
        using Page_opt::Page_opt;
        std::vector<std::string> messages() override { return {"A"}; }
        void OnMessage(IMessage&) override {}
    };
    std::atomic<bool> over{false};
    std::thread sender([&] {
        while (!over) facade.SendMessageCommand("A");
    });
    for (int i = 0; i < 20000; ++i) engine::Make<Paper>(nullptr, nullptr)->WhenCreated();
    over = true;
    sender.join();
    EXPECT_FALSE(facade.SendMessageCommand("A"));
}

TEST_F(FacadeTest, ManagersAreKeptByTheirSimpleName) {
    const engine::Type& ear = engine::TypeFor<Ear>();
    facade.AddManager(&ear);
    auto* first = facade.GetManager<Ear>();
    ASSERT_TRUE(first);
    EXPECT_EQ(&first->Owner(), game.world.Find("GameManager"));
    facade.AddManager(&ear);
    EXPECT_EQ(facade.GetManager("Ear"), first);
    EXPECT_EQ(first->Owner().GetComponents<Ear>().size(), 1u);
    facade.RemoveManager(&ear);
    EXPECT_EQ(facade.GetManager("Ear"), nullptr);
    facade.AddManager(&ear);
    EXPECT_NE(facade.GetManager("Ear"), nullptr);
    // A destroyed one is not there any more.
    DestroyNow(facade.GetManager<Ear>());
    EXPECT_EQ(facade.GetManager("Ear"), nullptr);
    facade.AddManager(&ear);
    EXPECT_NE(facade.GetManager<Ear>(), nullptr);
    // Plain objects are stored as they are, none is not.
    auto order = engine::Make<Order>();
    facade.AddManager(&engine::TypeFor<Order>());
    EXPECT_EQ(facade.GetManager("Order"), nullptr);
    facade.AddManager(&engine::TypeFor<Order>(), order.Get());
    EXPECT_EQ(facade.GetManager("Order"), order.Get());
}

TEST_F(FacadeTest, TheGameManagersObjectIsFoundAgain) {
    engine::SceneObject* old = facade.gameManager();
    ASSERT_TRUE(old);
    DestroyNow(old);
    EXPECT_EQ(facade.gameManager(), nullptr);
    EXPECT_THROW(facade.AddManager(&engine::TypeFor<Ear>()), engine::ScriptError);
    auto* now = game.world.NewObject("GameManager");
    EXPECT_EQ(facade.gameManager(), now);
}

TEST(Surface, ScriptsReachWhatTheyUse) {
    EXPECT_THAT(
        MissingForScripts(
            {{"ZQ.Core.Facade",
              {"instance", "RegisterCommand", "RemoveCommand", "HasCommand", "SendMessageCommand",
               "LuaSendMessageCommand", "AddManager", "RemoveManager", "GetManager", "gameManager"}},
             {"ZQ.FrameworkFacade",
              {"instance", "StartUp", "EnterScene", "ChangeScene", "asyncManager", "netManager", "inputManager",
               "socketManager", "areaManager", "perfManager", "footstepsManager", "sqliteManager"}},
             {"ZQ.AppFacade",
              {"instance", "RegisterLuaCommand", "CallLua", "luaManager", "resManager", "uiManager", "gameManager",
               "entityManager", "renderManager", "cutsceneManager", "audioManager", "dropItemManager", "batchManager",
               "spawnPool", "androidReceiver", "sdkManager"}},
             {"ZQ.Core.Message", {"()", "name", "body", "handled", "callFromLua", "pbody", "bodySize", "cmdId"}},
             {"ZQ.Core.UIPage", {"OnMessage", "facade", "messages"}},
             {"ZQ.Core.LuaUIView", {}},
             {"ZQ.Mgr.LuaManager",
              {"InitStart", "AddSearchPath", "DoFile", "DoString", "GetFunction", "CallFunction", "GetLuaTable",
               "LuaGC", "Close", "luaopen_pb_unsafe", "collectDetroyedObjectsPerFrame"}},
             {"Framework.StringPool", {"ToID", "Get"}},
             {"ZQ.SceneEntry.InitSceneEntry", {"StartAfterSDKInit", "DealIphoneStr"}},
             {"ZQ.Const.GameConst",
              {"PORTAIT", "DESIGN_LANDSCAPE", "LANGUAGES", "tmpFlag", "LOG_UPLOAD_URL", "CAMERA_EPS",
               "_StencilWriteMask"}},
             {"ZQ.Const.LayerDefine",
              {"LYAER_STATIC_NOT_PASS_WALL", "MoveSkillCheckLayers", "LAYER_MAINPLAYER_EFFECT"}}}),
        IsEmpty());
    EXPECT_EQ(MissingForScripts({{"ZQ.AppFacade", {"uiManger"}}, {"ZQ.AppFacad", {}}}).size(), 2u);
}
}  // namespace ZQ::Core

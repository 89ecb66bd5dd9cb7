/*
 * Runs requests frame by frame in a GameTest that holds an AsyncRequestManager, and checks when
 * they step, end and call their actions. Starting a request hands it to the manager, which updates
 * it once a frame until it is done and then runs its actions. Asset, level and variants requests
 * wait for a bundle request, which in turn waits for its dependencies and takes places in the
 * manager. Game time moves by Frames, while files and downloads need real time, so the tests
 * provide both.
 */
#include <gmock/gmock.h>

#include <thread>

#include "assets/async_request_manager.h"
#include "assets/bundle_request.h"
#include "assets/web_request.h"
#include "core/utility/custom_wait_until.h"
#include "engine/content/bundle_file.h"
#include "support/game_test.h"
#include "support/http_server.h"

namespace ZQ::Mgr {
using testing::ElementsAre;
using testing::HasSubstr;

class Requests : public testing::Test {
protected:
    Requests() : manager(static_cast<AsyncRequestManager*>(game.Add("ZQ.Mgr.AsyncRequestManager"))) {}
    void Finish(AsyncRequest& request, double seconds = 0.001) {
        // The sleep gives background work real time between frames. After 20000 turns, at least
        // two seconds of sleep, it gives up and reports a failure.
        for (int i = 0; i < 20000 && !request.isDone(); ++i) {
            game.Frames(1, seconds);
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        EXPECT_TRUE(request.isDone());
    }
    std::string Bundle(const std::string& name, std::vector<std::string> texts) {
        engine::BundleWriter writer;
        std::string error;
        // Each text is at once the asset's name, its file name without the ending and its content,
        // so "first" can be asked for by name and compared with itself.
        for (auto& text : texts) writer.Add(text, text + ".txt", "text", engine::BytesOf(text));
        EXPECT_TRUE(writer.Write(game.folder.path + "/" + name, error));
        return game.folder.path + "/" + name;
    }
    // Must stay declared before manager: members are built in this order, and the constructor asks
    // game for the manager.
    GameTest game;
    AsyncRequestManager* manager;
};

/// Done when the test says so.
struct CountedRequest : AsyncRequest {
    bool done = false, fails = false;
    int starts = 0, updates = 0;
    bool isDone() override { return done; }
    void OnStart() override { ++starts; }
    void OnUpdate() override {
        // Counted before the throw, so a failing request still shows how often it was stepped.
        ++updates;
        if (fails) throw std::runtime_error("broken request");
    }
};

TEST_F(Requests, StepUntilDoneThenActOnce) {
    auto request = engine::Make<CountedRequest>(), next = engine::Make<CountedRequest>(),
         broken = engine::Make<CountedRequest>();
    broken->fails = true;
    broken->Start();
    int calls = 0;
    request->AddAction([&] {
        ++calls;
        throw std::runtime_error("broken action");
    });
    request->AddAction([&] { ++calls, next->Start(); });
    auto wait = manager->StartRequest(request.Get());
    EXPECT_EQ(manager->StartRequest(request.Get()), wait);
    EXPECT_EQ(request->starts, 1);
    game.Frames(2);
    EXPECT_EQ(request->updates, 2);
    request->done = true;
    game.Frames(1);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(next->updates, 0) << "stepped from the next frame on";
    game.Frames(3);
    // Two frames before done was set and the one in which its end was noticed; broken counts all
    // six, 2 + 1 + 3.
    EXPECT_EQ(request->updates, 3);
    EXPECT_EQ(next->updates, 3);
    EXPECT_EQ(broken->updates, 6) << "it goes on, and the others never notice";
    // Added after the end, so it waits for another Start. The two old actions are used up by then,
    // and 2 + 10 gives 12.
    request->AddAction([&] { calls += 10; });
    game.Frames(1);
    EXPECT_EQ(calls, 2);
    request->Start();
    game.Frames(2);
    EXPECT_EQ(calls, 12);
    EXPECT_THROW(manager->HoldRequest(nullptr), std::exception);

    bool open = false;
    int acted = 0;
    engine::Make<Utility::CustomWaitUntil>([]() -> bool { throw std::runtime_error("broken condition"); })->Start();
    auto condition = engine::Make<Utility::CustomWaitUntil>([&] { return open; });
    condition->AddAction([&] { ++acted; });
    condition->Start();
    game.Frames(2);
    open = true;
    game.Frames(2);
    EXPECT_EQ(acted, 1);
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("broken condition")));
}

TEST_F(Requests, RoutinesGoOnInTheFirstFrameInWhichItIsDone) {
    struct Waiting {
        // A static function with parameters, as a coroutine copies those into its own frame,
        // whereas the captures of a lambda would go with the lambda.
        static engine::Routine Wait(Ptr<engine::Steppable> what, bool* over) {
            co_await what;
            *over = true;
        }
    };
    auto request = engine::Make<CountedRequest>();
    bool over = false;
    manager->StartRoutine(Waiting::Wait(manager->StartRequest(request.Get()), &over));
    game.Frames(2);
    EXPECT_FALSE(over);
    request->done = true;
    game.Frames(1);
    EXPECT_TRUE(over);
}

TEST_F(Requests, BundlesWithDependenciesAndTheirAssets) {
    auto bundle = engine::Make<BundleRequest>(Bundle("a.bundle", {"first", "second"}));
    auto needed = engine::Make<BundleRequest>(Bundle("b.bundle", {"x"}));
    bundle->AddDependence(needed.Get());
    // If each waited for the other to be complete, neither would ever end.
    needed->AddDependence(bundle.Get());  // each other
    // An empty name gives the first asset in the bundle, and names match whatever their case.
    auto first = engine::Make<AssetRequest>(bundle, ""), second = engine::Make<AssetRequest>(bundle, "SECOND");
    first->Start(), second->Start();
    EXPECT_LT(first->progress(), 1);
    // Two bundles at two places each; all are given back by the time both assets are there.
    EXPECT_GE(manager->BundlePlaces(), 4u);
    Finish(*first), Finish(*second);
    EXPECT_EQ(needed->state(), BundleRequest::RequestState::Success);
    EXPECT_EQ(static_cast<engine::TextAsset*>(first->asset())->text, "first");
    EXPECT_EQ(static_cast<engine::TextAsset*>(second->asset())->text, "second");
    EXPECT_EQ(manager->BundlePlaces(), 0u);

    // A dependency that comes later and fails.
    bundle->AddDependence(engine::Make<BundleRequest>(game.folder.path + "/none.bundle").Get());
    // A new dependency reopens a bundle that had already succeeded. Its failure becomes the
    // bundle's, and later asset requests take over that error although the bundle's own file was
    // read.
    EXPECT_FALSE(bundle->isDone());
    Finish(*bundle);
    EXPECT_EQ(bundle->state(), BundleRequest::RequestState::DependenciesError);
    EXPECT_THAT(bundle->error(), HasSubstr("none.bundle load null!"));
    auto late = engine::Make<AssetRequest>(bundle, "first");
    late->Start();
    Finish(*late);
    EXPECT_EQ(late->error(), bundle->error());

    // With false a missing file counts as Success and leaves the bundle null.
    auto optional = engine::Make<BundleRequest>(game.folder.path + "/none.bundle", false);
    optional->Start();
    Finish(*optional);
    EXPECT_EQ(optional->state(), BundleRequest::RequestState::Success);
    EXPECT_FALSE(optional->assetBundle());
}

TEST_F(Requests, LevelsAndShaderVariantsOutOfABundle) {
    engine::BundleWriter writer;
    std::string error, path = game.folder.path + "/level.bundle";
    writer.Add("town", "level/town.lvl", "scene", engine::BytesOf(R"({"objects": [{"name": "House"}]})"));
    for (std::string name : {"a", "b", "c"})
        writer.Add(name, name + ".svc", "variants", engine::BytesOf(R"({"variants": []})"));
    ASSERT_TRUE(writer.Write(path, error));
    auto bundle = engine::Make<BundleRequest>(path);
    struct Case {
        Ptr<BundleRequest> bundle;
        const char *level, *error;
    } cases[] = {
        {bundle, "town", ""},
        {bundle, "", "Level name is empty"},
        {bundle, "wood", "no scene \"wood\""},
        {engine::Make<BundleRequest>(game.folder.path + "/none.bundle"), "town", "none.bundle load null!"},
    };
    for (auto& [from, level, expected] : cases) {
        auto request = engine::Make<LevelRequest>(from, level, true);
        EXPECT_LT(request->progress(), 1);
        int calls = 0;
        request->AddAction([&] { ++calls; });
        request->Start();
        Finish(*request);
        EXPECT_EQ(request->progress(), 1);
        // HasSubstr of an empty text matches anything, so this line is what checks that the good
        // case has no error.
        EXPECT_EQ(request->error().empty(), *expected == 0) << request->error();
        EXPECT_THAT(request->error(), HasSubstr(expected));
        EXPECT_EQ(calls, 1);
    }
    EXPECT_TRUE(game.world.Find("House"));

    auto variants = engine::Make<VariantsCollectionsRequest>(bundle);
    variants->Start();
    std::vector<float> steps;
    while (!variants->isDone() && steps.size() < 10) game.Frames(1), steps.push_back(variants->progress());
    // 0.3 stands for the loaded bundle and each of the three collections adds a third of 0.7; the
    // last frame only finds it done.
    EXPECT_THAT(steps, ElementsAre(0.3f, testing::FloatEq(0.3f + 0.7f / 3), testing::FloatEq(0.3f + 1.4f / 3),
                                   testing::FloatEq(1), 1));
    for (auto* collection : bundle->assetBundle()->LoadAll(engine::TypeFor<engine::ShaderVariants>()))
        EXPECT_TRUE(static_cast<engine::ShaderVariants*>(collection)->IsWarmedUp());
}

TEST_F(Requests, ThirtyTwoPlacesForBundles) {
    std::string path = Bundle("a.bundle", {"x"});
    std::vector<Ptr<BundleRequest>> all;
    for (int i = 0; i < 40; ++i) all.push_back(engine::Make<BundleRequest>(path)), all.back()->Start();
    EXPECT_EQ(manager->BundlePlaces(), 32u);
    // Forty requests want 80 places: 16 of them fill the 32 there are, and 80 - 32 = 48 wait.
    EXPECT_EQ(manager->PendingBundles(), 48u) << "each takes two";
    for (auto& request : all) Finish(*request);
    game.Frames(3);
    EXPECT_EQ(manager->BundlePlaces() + manager->PendingBundles(), 0u);
}

TEST_F(Requests, DownloadsEndWhenNothingArrivesForAWholeWindow) {
    HttpServer server(game.folder.path);
    engine::WriteFile(game.folder.path + "/list.json", "{}");
    auto good = engine::Make<WebRequest>(server.Address() + "/list.json", 5.0f);
    good->Start();
    Finish(*good);
    EXPECT_EQ(good->error(), "");
    EXPECT_EQ(good->text(), "{}");
    auto missing = engine::Make<WebRequest>(server.Address() + "/none.json", 5.0f);
    missing->Start();
    Finish(*missing);
    EXPECT_THAT(missing->error(), HasSubstr("404"));
    good->Dispose();
    EXPECT_FALSE(good->text());
    EXPECT_EQ(good->error(), "other error");

    // Silent after the first bytes, without a length: the first window sees them come, the second nothing.
    server.Script("/stalls", {.body = std::string(1000, 'x'), .stallAfter = 10, .noLength = true});
    auto stalls = engine::Make<WebRequest>(server.Address() + "/stalls", 5.0f);
    stalls->Start();
    // Waits in real time with the game clock standing still, so the ten bytes are there before the
    // first window can end.
    for (int i = 0; i < 10000 && stalls->transfer()->Received() < 10; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    game.Frames(1, 4.9);
    // 4.9 + 0.2 = 5.1 passes the first window, in which bytes came, so a second begins. The same
    // steps again pass that one with nothing new, and the request fails.
    game.Frames(1, 0.2);
    EXPECT_FALSE(stalls->isDone());
    game.Frames(1, 4.9);
    EXPECT_FALSE(stalls->isDone());
    game.Frames(1, 0.2);
    EXPECT_EQ(stalls->error(), "Request is timeout! " + server.Address() + "/stalls");

    auto packaged = engine::Make<BuildInFileLoader>("file://" + game.folder.path + "/list.json");
    packaged->Start();
    EXPECT_EQ(packaged->progress(), 1);
    Finish(*packaged);
    EXPECT_EQ(packaged->text(), "{}");
    auto remote = engine::Make<BuildInFileLoader>(server.Address() + "/list.json?v=2");
    EXPECT_THAT(remote->path(), HasSubstr("?v=2?timestamp="));
    remote->Start();
    Finish(*remote);
    EXPECT_EQ(remote->text(), "{}");
    // An https address gets no timestamp.
    EXPECT_EQ(BuildInFileLoader("https://x/list.json").path(), "https://x/list.json");
}
}  // namespace ZQ::Mgr

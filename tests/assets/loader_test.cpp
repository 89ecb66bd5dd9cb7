/*
 * Checks the asset loader from single tasks up to bundles, assets, scenes, instances and pools.
 * Most tests write small sources, build a real package from them and then step frames by hand,
 * since sweeps, cache times and delayed destruction move on with the frames. Requests hold their
 * tasks by count, so the tests drop holders one by one and look at what is still there. The log is
 * compared as well: a warning too many fails a test, which is why `lines` is cleared before a
 * checked step.
 */
#include "assets/asset_world.h"
#include "engine/base/files.h"
#include "engine/content/bundle_file.h"
#include "engine/content/manifest.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"

namespace Framework {
using engine::SceneObject;
using engine::TextAsset;
using engine::TypeFor;
using testing::ElementsAre;
using testing::HasSubstr;

/// A task that the test finishes.
class TestTask : public BaseTask {
public:
    int destroyed = 0;
    engine::Routine LoadAsync() override {
        auto ready = [this] { return go; };
        // The load stays open until the test sets `go`, so it can look at the state before and
        // after.
        co_await engine::Until(ready);
        SetDone(nullptr);
    }
    void Destroy() override {
        BaseTask::Destroy();
        // Counted, to show that releasing once too often doesn't destroy twice.
        ++destroyed;
    }
    bool go = false;
};

TEST_F(AssetWorld, RequestsCountAndTheirActionsGoWithThem) {
    auto task = engine::Make<TestTask>();
    task->Load(true);
    auto a = engine::Make<BaseRequest>(task), b = engine::Make<BaseRequest>(task);
    // One count is the task's own, which the test gives back with Release at the end; the other
    // two are a and b.
    EXPECT_EQ(task->refCount, 3);
    int calls = 0;
    a->AddAction([&] { calls += 1; });
    b->AddAction([&] { calls += 10; });
    b->AddAction([&] { b->AddAction([&] { calls += 100; }); });  // done already: at once
    a->Dispose();
    // The second Dispose must not count down again, or b would lose its hold on the task.
    a->Dispose();
    EXPECT_EQ(task->refCount, 2);
    EXPECT_EQ(a->error(), "request canceled");
    EXPECT_TRUE(a->isDone() && a->isError() && a->path().empty() && !a->res());
    // A disposed request takes no more actions; if it did, the sum below would have 1000 in it.
    a->AddAction([&] { calls += 1000; });
    task->go = true;
    Frames(2);
    // 10 from b and 100 from the action added inside b's action; the 1 of a went with its Dispose.
    EXPECT_EQ(calls, 110);
    EXPECT_FALSE(task->isLoading());
    b->Dispose();
    task->path = "x";
    task->Release();
    EXPECT_EQ(task->destroyed, 1);
    // With the count at 0 already, this logs a line and leaves the count at 0 instead of going
    // below.
    task->Release();
    EXPECT_EQ(task->refCount, 0);
    EXPECT_THAT(lines, ElementsAre("task x is already destroyed!!!"));
}

// Whoever waits for a request goes on one frame after the task is done, whether the wait or the
// load began first.
TEST_F(AssetWorld, RoutinesGoOnInTheFrameAfterTheTaskIsDone) {
    struct Host : engine::Component {
        static engine::Routine Wait(Ptr<engine::Steppable> what, int64_t* frame) {
            co_await what;
            *frame = engine::Clock::Current().frame;
        }
    };
    auto* host = world->NewObject("Host")->AddComponent<Host>();
    // In either order: the waiting request first, or the loading one.
    for (bool waitFirst : {true, false}) {
        auto task = engine::Make<TestTask>();
        auto request = engine::Make<BaseRequest>(task);
        int64_t handle = 0, all = 0;
        // The same request twice: WaitAll must neither hang on a duplicate nor take a frame for
        // each entry.
        std::vector<Ptr<engine::Steppable>> both{request, request};
        auto wait = [&] {
            host->StartRoutine(Host::Wait(request, &handle));
            host->StartRoutine(Host::Wait(engine::Make<WaitAll>(both), &all));
        };
        if (waitFirst) wait();
        task->Load(true);
        if (!waitFirst) wait();
        // A frame with the task still open, so that both routines are really waiting when it
        // finishes.
        Frames(1);
        task->go = true;
        Frames(1);
        int64_t done = world->clock.frame;
        EXPECT_TRUE(task->isDone());
        // The task is done in this frame, but the waiting routine hasn't run on yet.
        EXPECT_EQ(handle, 0);
        Frames(1);
        EXPECT_EQ(handle, done + 1);
        EXPECT_EQ(all, done + 1);
    }
}

// Attached things are disposed when their object is destroyed, in the order they were attached,
// even if the object was never active.
TEST_F(AssetWorld, ObjectsDisposeWhatIsAttachedInOrder) {
    auto task = engine::Make<TestTask>();
    std::vector<int> order;
    struct Noting : engine::Counted, engine::Disposable {
        Noting(std::vector<int>& order, int number) : order(order), number(number) {}
        void Dispose() override { order.push_back(number); }
        std::vector<int>& order;
        int number;
    };
    auto* parent = world->NewObject("Hidden");
    parent->SetActive(false);
    auto* object = world->NewObject("Object", parent);  // never active
    for (int i : {1, 2, 3}) DisposeOnDestroy::Add(object, engine::Make<Noting>(order, i));
    // Without an object there is nothing to wait for, and number 4 must not turn up in the order.
    DisposeOnDestroy::Add(nullptr, engine::Make<Noting>(order, 4));
    // Destroy takes effect with the next frame, so nothing is disposed yet on the following line.
    Destroy(parent);
    EXPECT_THAT(order, ElementsAre());
    Frames(1);
    EXPECT_THAT(order, ElementsAre(1, 2, 3));
}

TEST_F(AssetWorld, FindsBundlesByWalkingUpThePath) {
    EXPECT_EQ(BundleManager::FindBundle("ui/x.txt"), "") << "no manifest";
    EXPECT_EQ(ResourceManager::LoadBundle("ui/x.txt")->error(), "file not exist, path:ui/x.txt");
    Write("ui/icons/sword.txt", "x");
    Write("ui/main.txt", "x");
    Build();
    // Bundles are found without regard to case, while the asset keeps its spelling. A ':' also
    // separates the asset's name. "ui/other" has no bundle, so the search goes up to "ui.bundle".
    // "gui/other/x.png" ends with no match, though "gui" contains "ui", and comes back as it was.
    struct Case {
        const char *path, *bundle, *asset;
    } cases[] = {
        {"UI/Icons/Sword.png", "ui/icons.bundle", "Sword"}, {"ui/icons.bundle", "ui/icons.bundle", "icons"},
        {"ui/icons:sword", "ui/icons.bundle", "sword"},     {"ui/other/x.png", "ui.bundle", "x"},
        {"gui/other/x.png", "gui/other/x.png", "x"},
    };
    lines.clear();
    for (auto& [path, bundle, asset] : cases) {
        std::string name;
        EXPECT_EQ(BundleManager::FindBundle(path, name), bundle) << path;
        EXPECT_EQ(name, asset) << path;
    }
    EXPECT_THAT(lines, ElementsAre("没找到Bundle：gui/other/x.png: the game has no such file"));
    EXPECT_EQ(SubPathString("ab", 0).GetHashCode(), 0);
    // Each step multiplies by 97 and adds the letter as a capital: 65 * 97 + 66 = 6371. Paths that
    // differ in case alone so get the same hash.
    EXPECT_EQ(SubPathString("ab").GetHashCode(), (97 - 32) * 97 + 98 - 32);
}

TEST_F(AssetWorld, ManifestsMayBeMissingOrOdd) {
    Write("ui/main.txt", "x");
    Build();
    // `odd` gets a manifest with a strange entry; `empty` is a proper bundle with no manifest in
    // it.
    engine::BundleWriter odd, empty;
    std::string error, text = engine::WriteManifest({{"x", {}}, {"ui.bundle", {}}});
    odd.Add(engine::manifestAsset, "", engine::manifestKind, engine::BytesOf(text));
    ASSERT_TRUE(odd.Write(folder / "package/bundles/odd", error) &&
                empty.Write(folder / "package/bundles/empty", error));
    lines.clear();
    ResourceManager::Init("odd");
    // "x" is shorter than the ending ".bundle", so it is reported and passed over, while
    // "ui.bundle" from the same manifest still works.
    EXPECT_THAT(lines, ElementsAre(HasSubstr("lists \"x\", which is shorter")));
    EXPECT_FALSE(ResourceManager::LoadAsset("ui/main.txt")->isError());
    // A bundle without a manifest and one that doesn't exist are told alike, and the manifest from
    // before no longer answers. A path of its own for each name keeps an earlier result out of the
    // check.
    for (const char* name : {"empty", "none"}) {
        ResourceManager::Init(name);
        EXPECT_THAT(lines.back(), HasSubstr(engine::Print("the bundle \"{}\"", name)));
        EXPECT_EQ(ResourceManager::LoadAsset(engine::Print("ui/{}.txt", name))->error(),
                  engine::Print("file not exist, path:ui/{}.txt", name));
    }
}

TEST_F(AssetWorld, BundlesBringWhatTheyNeedAndCloseAfterTheLastHolder) {
    // Two bundles that need each other, and a third that both need.
    Write("a/a.prefab", R"({"name": "A", "children": [{"template": "b/b2.prefab"}]})");
    Write("a/a2.prefab", R"({"name": "A2"})");
    Write("b/b.prefab", R"({"name": "B", "children": [{"template": "a/a2.prefab"}, {"template": "c/c.prefab"}]})");
    Write("b/b2.prefab", R"({"name": "B2"})");
    Write("c/c.prefab", R"({"name": "C"})");
    Build();
    auto open = [] { return engine::Bundles::Current().All().size(); };
    // Four rounds, loading at once or over frames, with files read on a thread or not. Each must
    // end with nothing open, or the next would start from leftovers.
    for (bool async : {false, true})
        for (bool onThread : {false, true}) {
            BundleTask::loadFromFileAsync = onThread;
            auto request = BundleManager::Load("a.bundle", async), second = BundleManager::Load("a.bundle", async);
            Finish(request);
            EXPECT_FALSE(request->isError()) << request->error();
            // Two requests for "a.bundle" open three bundles, not six, and the ring between a and
            // b comes to an end.
            EXPECT_EQ(open(), 3u);
            EXPECT_EQ(request->task()->refCount, 3);
            request->Dispose();
            // 60 frames of 0.02 seconds, 1.2 in all, with one holder left: sweeping must not close
            // anything.
            Frames(60);
            EXPECT_EQ(open(), 3u);
            second->Dispose();
            // Giving up the last holder closes nothing by itself; that is left to the sweeps in
            // the frames that follow.
            EXPECT_EQ(open(), 3u);
            Frames(160);  // one sweep for each step down the chain
            EXPECT_EQ(open(), 0u);
            EXPECT_TRUE(BundleManager::Taskes().empty());
        }
    // A missing dependency fails all that need it, with the way there.
    engine::Delete(folder / "package/bundles/c.bundle");
    lines.clear();
    auto failed = BundleManager::Load("a.bundle", false);
    // The missing file comes first, then those that needed it, out to the bundle that was asked
    // for.
    EXPECT_EQ(failed->error(), "file not exist, path:c.bundle, path:b.bundle, path:a.bundle");
    // The failed task is kept for a while, so asking again gives the same error without another
    // try.
    EXPECT_EQ(BundleManager::Load("a.bundle", true)->error(), failed->error()) << "until the sweep";
}

TEST_F(AssetWorld, AssetsAreSharedByPathAndTypeAndKeepTheirCacheTime) {
    Write("data/a.txt", "hello");
    Write("data/b.txt", "x");
    Build();
    auto first = ResourceManager::LoadAssetAsync("data/a.txt", &TypeFor<TextAsset>());
    EXPECT_TRUE(ResourceManager::isAssetLoading());
    // Same path and type, so it joins the task of `first` and finishes it. The 3 is the cache time
    // in seconds.
    auto now = ResourceManager::LoadAsset("data/a.txt", &TypeFor<TextAsset>(), 3);
    EXPECT_TRUE(first->isDone()) << "asked for at once, the running load ends inside the call";
    EXPECT_EQ(now->task(), first->task());
    auto* text = dynamic_cast<TextAsset*>(now->asset());
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text, "hello");
    auto any = ResourceManager::LoadAsset("data/a.txt");
    // Without a type it is another key and so another task, yet both lead to the same asset
    // object.
    EXPECT_NE(any->task(), now->task());
    EXPECT_EQ(any->asset(), text);
    EXPECT_EQ(BundleManager::FindTask("data.bundle")->refCount, 3);

    // Watches without holding: it turns false once the asset is destroyed.
    Ref<TextAsset> watch = text;
    auto key = [&] { return AssetMananger::FindTask("data/a.txt", &TypeFor<TextAsset>()); };
    any->Dispose(), first->Dispose();
    // 2.5 seconds pass while `now` still holds the asset; they must not count toward its cache
    // time.
    Frames(10, 0.25);
    now->Dispose();
    Frames(11, 0.25);  // 2.75 s of its 3
    EXPECT_TRUE(key());
    EXPECT_TRUE(watch);
    // Another 1.5 seconds make 4.25 since the last holder left, past the 3 and with room for a
    // sweep.
    Frames(6, 0.25);
    EXPECT_FALSE(key());
    Frames(9, 0.25);
    EXPECT_FALSE(watch) << "its bundle closes a sweep later";
    EXPECT_TRUE(BundleManager::Taskes().empty());

    lines.clear();
    // The bundle is there but has no such asset, which is told in other words than a missing file.
    EXPECT_EQ(ResourceManager::LoadAsset("data/c.txt")->error(), "asset not exist, path:data/c.txt");
    // 600 seconds would outlast the test, so if the task is gone, ClearMemory removed it.
    auto cached = ResourceManager::LoadAsset("data/b.txt", nullptr, 600);
    cached->Dispose();
    ResourceManager::ClearMemory();
    EXPECT_FALSE(AssetMananger::FindTask("data/b.txt", nullptr)) << "whatever the cache time";
}

// When a bundle's load is cut off, the assets waiting for it must end with an error and not wait
// for ever.
TEST_F(AssetWorld, ACanceledLoadKeepsNobodyWaiting) {
    Write("data/a.txt", "hello");
    Write("data/b.txt", "x");
    Build();
    BundleTask::loadFromFileAsync = true;
    auto first = ResourceManager::LoadAssetAsync("data/a.txt");  // waits for its bundle
    BundleManager::ForceClearAllBundleTask();
    // The error begins with the reason and then names the bundle and the asset, from the inside
    // out.
    EXPECT_EQ(ResourceManager::LoadAsset("data/a.txt")->error(), "request canceled, path:data.bundle, path:data/a.txt");
    EXPECT_TRUE(first->isError());

    auto second = ResourceManager::LoadAssetAsync("data/b.txt");
    BundleManager::FindTask("data.bundle")->StopLoad();
    // Unlike the forced clearing above, a stopped load reaches the waiting asset through the
    // frames.
    Frames(2);
    EXPECT_TRUE(second->isError());

    // With the manager's object switched off a load can't go on over frames, so it fails in the
    // call and says why.
    world->Find("ResourceManager")->SetActive(false);
    // Both kinds of task are cleared first, so that no kept result can answer for "data/a.txt".
    BundleManager::ForceClearAllBundleTask(), AssetMananger::ForceClearAllAssetTask();
    EXPECT_THAT(ResourceManager::LoadAssetAsync("data/a.txt")->error(), HasSubstr("inactive"));
}

TEST_F(AssetWorld, LoaderComponentSwapsItsAsset) {
    Write("a/a.txt", "a");
    Write("a/b.txt", "b");
    Build();
    auto* loader = world->NewObject("Shows")->AddComponent<AssetLoader>();
    std::string shown;
    // Adds the text of what is shown, or "-" for nothing, so `shown` records each change in order.
    loader->loadCallback = [&](engine::Object* asset) { shown += asset ? static_cast<TextAsset*>(asset)->text : "-"; };
    loader->Load("a/a.txt", nullptr, 0);
    // Asking for what is shown already must not call back again.
    loader->Load("a/a.txt", nullptr, 0);
    EXPECT_EQ(shown, "a");
    auto b = loader->LoadAsync("a/b.txt", nullptr, 0);
    EXPECT_EQ(loader->LoadAsync("a/b.txt", nullptr, 0), b);
    // Asking for the shown asset drops the load of b, which would otherwise replace it later.
    EXPECT_EQ(loader->LoadAsync("a/a.txt", nullptr, 0), loader->request) << "back to what it shows";
    EXPECT_TRUE(b->disposed());
    b = loader->LoadAsync("a/b.txt", nullptr, 0);
    Finish(b);
    Frames(2);
    // There is no "-" between the letters: the old asset stays until the new one has come.
    EXPECT_EQ(shown, "ab");
    EXPECT_EQ(loader->request, b);
    auto there = loader->LoadAsync("a/b.txt", nullptr, 0);
    EXPECT_EQ(there, b);
    // Holds "a/a.txt" loaded, so the next LoadAsync finishes inside its call and its callback has
    // run before it returns.
    auto ready = ResourceManager::LoadAsset("a/a.txt");
    b = loader->LoadAsync("a/a.txt", nullptr, 0);
    ASSERT_TRUE(b) << "though it was there already, and the loader has done with it";
    EXPECT_EQ(loader->request, b);
    EXPECT_EQ(shown, "aba");
    Destroy(&loader->Owner());
    Frames(1);
    EXPECT_TRUE(b->disposed());
}

TEST_F(AssetWorld, ScenesLoadWithTheirBundle) {
    Write("level/town/town.lvl", R"({"objects": [{"name": "House"}]})");
    Write("level/more/more.lvl", R"({"objects": [{"name": "Tree"}]})");
    Build();
    auto town = ResourceManager::LoadSceneAsync("Level/town/town.lvl", LoadSceneMode::Single);
    std::vector<float> progress;
    // Steps by hand instead of calling Finish, to note the progress in each frame; it must never
    // fall back.
    for (int i = 0; i < 100000 && !town->isDone(); ++i) {
        progress.push_back(town->progress());
        world->Frame(0);
    }
    EXPECT_TRUE(std::ranges::is_sorted(progress));
    EXPECT_GT(progress.front(), 0);
    EXPECT_LT(progress.front(), 1);
    EXPECT_EQ(town->task()->refCount, 1);
    EXPECT_TRUE(world->Find("House"));
    auto more = ResourceManager::LoadScene("Level/more/more.lvl", LoadSceneMode::Additive);
    EXPECT_TRUE(more->isDone() && !more->isError()) << "inside the call";
    // Additive keeps the scene that is there; the Single load of the same file afterwards removes
    // the house.
    EXPECT_TRUE(world->Find("House") && world->Find("Tree"));
    ResourceManager::LoadScene("Level/more/more.lvl", LoadSceneMode::Single);
    EXPECT_FALSE(world->Find("House"));
    town->Dispose();
    Frames(120);
    EXPECT_FALSE(BundleManager::FindTask("level/town.bundle"));

    lines.clear();
    auto none = ResourceManager::LoadSceneAsync("Level/none/none.lvl", LoadSceneMode::Single);
    Finish(none);
    // Two lines, one from looking up the bundle and one for the failed request; waiting for it
    // adds no third.
    EXPECT_THAT(lines, ElementsAre(HasSubstr("没找到Bundle"), HasSubstr("file not exist"))) << "told once";
    EXPECT_THAT(none->error(), HasSubstr("file not exist"));
    // A Single load that fails leaves the present scene standing.
    EXPECT_TRUE(world->Find("Tree"));
}

// --- instances and pools --------------------------------------------------------------------------------------------

class Unkeepable : public engine::Component, public ISceneObjectPoolDontRecycle {};
// The description lets "fx/once.prefab" name this component as "Framework.Unkeepable".
DESCRIBE(Unkeepable) {
    type.Base<engine::Component>();
}

// At most ten instances are made in a frame; further requests wait their turn, and everything is
// given back at the end.
TEST_F(AssetWorld, FiftyInstancesAppearOverFiveFramesAndAllGoAgain) {
    Write("fx/spark.prefab", R"({"name": "Spark", "position": [1, 2, 3], "children": [{"name": "Glow"}]})");
    Build();
    auto* home = world->NewObject("Home");
    // With the template loaded beforehand, the counts below show the limit alone and no loading
    // time.
    auto first = ResourceManager::LoadAsset("fx/spark.prefab", &TypeFor<SceneObject>());  // the template is there
    std::vector<Ptr<BaseRequest>> requests;
    std::vector<size_t> counts;
    world->Frame(0.02);
    for (int i = 0; i < 50; ++i)
        requests.push_back(ResourceManager::InstantiateAsync("fx/spark.prefab", &home->GetTransform()));
    // The first ten were made inside the calls, before another frame ran. The fifth frame below
    // has none left to make.
    counts.push_back(home->Children().size());
    for (int i = 0; i < 5; ++i) {
        world->Frame(0.02);
        counts.push_back(home->Children().size());
    }
    EXPECT_THAT(counts, ElementsAre(10, 20, 30, 40, 50, 50));
    // This one and the next nine use up the ten of the present frame, so the eleventh has to wait.
    auto held = ResourceManager::InstantiateAsync("fx/spark.prefab", &home->GetTransform());
    for (int i = 0; i < 9; ++i) requests.push_back(ResourceManager::InstantiateAsync("fx/spark.prefab"));
    requests.push_back(ResourceManager::InstantiateAsync("fx/spark.prefab"));
    EXPECT_FALSE(requests.back()->isDone());
    // Waiting inside the call goes past the limit; a frame can't pass meanwhile, so it would never
    // end otherwise.
    requests.back()->WaitForLoad();
    EXPECT_TRUE(requests.back()->sceneObject()) << "who waits inside a call isn't held back";
    EXPECT_EQ(held->sceneObject()->name, "Spark");
    EXPECT_EQ(held->sceneObject()->GetTransform().LocalPosition(), engine::vec3(1, 2, 3));

    auto& pool = *ResourceManager::defaultPool();
    requests.push_back(held);
    for (auto& request : requests) ResourceManager::Recycle(request->sceneObject());
    // The second Recycle must not park the object again, or two callers could later get the same
    // one.
    ResourceManager::Recycle(held->sceneObject());  // twice
    EXPECT_EQ(pool.ParkedCount(), requests.size());
    EXPECT_EQ(home->Children().size(), 0u);
    // The last one recycled is the first to be handed out, so this is `held` again.
    auto again = ResourceManager::InstantiateAsync("fx/spark.prefab", &home->GetTransform());
    EXPECT_EQ(again, held) << "the latest, with its first request";
    EXPECT_TRUE(again->sceneObject()->Active());
    EXPECT_EQ(again->task()->refCount, 1);

    // Everything ends: the template a second after its last instance, its bundle with the next sweep.
    first->Dispose();
    // Takes the instance handed out last with it, whose request is then disposed; ClearPools sees
    // to the parked ones.
    Destroy(home);
    ResourceManager::ClearPools();
    Frames(1);
    EXPECT_TRUE(again->disposed());
    EXPECT_EQ(BundleManager::Taskes().size(), 1u);
    Frames(120);
    EXPECT_TRUE(AssetMananger::Taskes().empty());
    EXPECT_TRUE(BundleManager::Taskes().empty());
    EXPECT_THAT(lines, ElementsAre());
}

TEST_F(AssetWorld, PoolsHideShowAndForget) {
    Write("fx/spark.prefab", R"({"name": "Spark", "children": [{"name": "Glow"}]})");
    Write("fx/dot.prefab", R"({"name": "Dot", "position": [7, 7, 7]})");
    Write("fx/once.prefab",
          R"({"name": "Once", "children": [{"name": "Inner", "components": [{"type": "Framework.Unkeepable"}]}]})");
    Build();
    // Parks objects by moving them away and keeps them for 5 seconds; a name can be given to one
    // pool only.
    auto moving = ResourceManager::CreatePool("Moving", false, SceneObjectPool::DisableMode::Position, 5);
    EXPECT_THROW(ResourceManager::CreatePool("Moving", true, SceneObjectPool::DisableMode::Disable),
                 engine::ScriptError);
    EXPECT_EQ(ResourceManager::GetPool("Moving"), moving);
    Ref<SceneObject> spark = moving->Instantiate("fx/spark.prefab", nullptr, false);
    moving->Recycle(spark.Get());
    EXPECT_EQ(spark->GetTransform().LocalPosition(), SceneObjectPool::INVALID_POSITION);
    EXPECT_EQ(moving->Instantiate("fx/spark.prefab", nullptr, false), spark.Get());
    // Taking it out again puts it back where the prefab has it, here the origin.
    EXPECT_EQ(spark->GetTransform().LocalPosition(), engine::vec3(0));

    // Parts are kept apart from the whole.
    SceneObject* glow =
        moving->Instantiate("fx/spark.prefab:Glow", engine::vec3(1, 2, 3), engine::identity, &spark->GetTransform());
    // "path:Glow" asks for one part of the prefab. It is parked under that full name, so a request
    // for the whole never gets the part.
    ASSERT_TRUE(glow);
    EXPECT_EQ(glow->name, "Glow");
    moving->Recycle(glow);
    EXPECT_NE(moving->Instantiate("fx/spark.prefab", nullptr, false)->name, "Glow");
    EXPECT_EQ(moving->Instantiate("fx/spark.prefab:Glow", nullptr, false), glow);
    EXPECT_FALSE(moving->Instantiate("fx/spark.prefab:None", nullptr, false));

    // Placed within the parent, whether new or used before.
    auto* away = world->NewObject("Away");
    away->GetTransform().SetLocalPosition({10, 0, 0});
    // The first round makes the object, the second reuses it. Were the place taken as the world's,
    // the parent at x = 10 would leave a local x of -9.
    for (int i = 0; i < 2; ++i) {
        SceneObject* placed =
            moving->Instantiate("fx/dot.prefab", engine::vec3(1, 2, 3), engine::identity, &away->GetTransform());
        EXPECT_EQ(placed->GetTransform().LocalPosition(), engine::vec3(1, 2, 3));
        moving->Recycle(placed);
    }
    // Below a hidden root nothing has a place or a size of its own: it stands where a new one would.
    for (auto mode : {SceneObjectPool::DisableMode::Position, SceneObjectPool::DisableMode::Scale}) {
        auto rooted = ResourceManager::CreatePool(engine::Print("Root{}", int(mode)), true, mode);
        // Scale 2 and a place at x = 10 would put a local (7, 7, 7) at (24, 14, 14) with size 2;
        // the checks show that it keeps its place and size in the world.
        away->GetTransform().SetLocalScale(engine::vec3(2));
        SceneObject* dot = rooted->Instantiate("fx/dot.prefab", &away->GetTransform(), true);
        // Moved before it is parked, so a pool that restored the last place would give (1, 2, 3)
        // and fail.
        dot->GetTransform().SetPosition({1, 2, 3});
        rooted->Recycle(dot);
        EXPECT_EQ(rooted->Instantiate("fx/dot.prefab", &away->GetTransform(), true), dot);
        EXPECT_EQ(dot->GetTransform().Position(), engine::vec3(7, 7, 7));
        EXPECT_EQ(dot->GetTransform().WorldScale(), engine::vec3(1));
    }
    // One that died in the pool is passed over; one that may not be kept is destroyed.
    moving->Recycle(glow);
    DestroyNow(glow);
    EXPECT_TRUE(moving->Instantiate("fx/spark.prefab:Glow", nullptr, false));
    Ref<SceneObject> once = moving->Instantiate("fx/once.prefab", nullptr, false);
    ASSERT_TRUE(once->GetComponentBelow<Unkeepable>());
    // The marked component sits on a child, so the pool has to look below the object itself.
    moving->Recycle(once.Get());
    Frames(1);
    EXPECT_FALSE(once);

    moving->Recycle(spark.Get());
    // 4.75 seconds, just short of the pool's five; the next six frames bring it to 6.25.
    Frames(19, 0.25);
    EXPECT_TRUE(spark);
    Frames(6, 0.25);
    EXPECT_FALSE(spark) << "parked for its five seconds";
    // While quitting, Recycle leaves the object as it is, so it stays active.
    ResourceManager::quitting = true;
    auto* late = ResourceManager::Instantiate("fx/spark.prefab");
    ResourceManager::Recycle(late);
    EXPECT_TRUE(late->Active());
    // The flag is static and would carry over into later tests.
    ResourceManager::quitting = false;
}
}  // namespace Framework

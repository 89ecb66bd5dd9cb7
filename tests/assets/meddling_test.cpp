// Loads whose end, or whose makers' calls, do something to the loader.
#include "assets/asset_world.h"
#include "engine/base/files.h"
#include "engine/script/describe.h"

namespace Framework {
using engine::SceneObject;
using engine::TypeFor;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Does what the test says, once, when it is made or falls asleep.
class Meddler : public engine::Component {
public:
    // Shared by all Meddlers and set by a test before the step that should trigger it. Whichever
    // instance is made or disabled next takes it.
    static inline std::function<void(SceneObject&)> created, disabled;
    void WhenCreated() override {
        // The hook is emptied before it is called, so a hook that makes another Meddler does not
        // run again, and one that sets a new hook does not lose it.
        if (created) std::exchange(created, nullptr)(Owner());
    }
    void WhenDisabled() override {
        if (disabled) std::exchange(disabled, nullptr)(Owner());
    }
};
DESCRIBE(Meddler) {
    type.Base<engine::Component>();
}

class Meddling : public AssetWorld {
protected:
    Meddling() {
        Write("fx/spark.prefab", R"({"name": "Spark", "components": [{"type": "Framework.Meddler"}]})");
        Write("level/town/town.lvl", R"({"objects": [{"name": "House"}]})");
        Write("level/trap/trap.lvl",
              R"({"objects": [{"name": "First", "components": [{"type": "Framework.Meddler"}]}, {"name": "Second"}]})");
        Build();
    }
    // The hooks are static and capture locals of a test by reference, so one that never fired must
    // not live on into the next test.
    ~Meddling() override { Meddler::created = Meddler::disabled = nullptr; }
    static constexpr const char* spark = "fx/spark.prefab";
    static constexpr const char* town = "Level/town/town.lvl";
};

TEST_F(Meddling, RequestsMayEndInTheirOwnCompletion) {
    struct Case {
        const char* what;
        std::function<Ptr<BaseRequest>()> load;
    } cases[] = {
        {"bundle", [] { return ResourceManager::LoadBundleAsync(spark); }},
        {"asset", [] { return ResourceManager::LoadAssetAsync(spark); }},
        {"instance", [] { return ResourceManager::InstantiateAsync(spark); }},
        {"scene", [] { return ResourceManager::LoadSceneAsync(town, LoadSceneMode::Additive); }},
    };
    for (bool onThread : {false, true})
        for (auto& [what, load] : cases) {
            BundleTask::loadFromFileAsync = onThread;
            Ptr<BaseRequest> request = load(), last;
            // request is captured by reference and emptied here. Moving the pointer into last
            // keeps the request alive while its own action is still running, and tells the loop
            // below that the end was reached.
            request->AddAction([&] {
                request->Dispose();
                last = std::exchange(request, nullptr);
                ResourceManager::ClearMemory();
            });
            // Frames of zero length let the load go on without using up cache time, while the
            // sleeps give a reading thread real time. The cap turns a load that never ends into a
            // failure.
            for (int i = 0; i < 10000 && !last; ++i)
                Frames(1, 0), std::this_thread::sleep_for(std::chrono::microseconds(50));
            ASSERT_TRUE(last) << what;
            Frames(150);
            EXPECT_TRUE(BundleManager::Taskes().empty()) << what;
            EXPECT_THAT(lines, IsEmpty()) << what;
        }
}

TEST_F(Meddling, AnInstanceGivesUpItsRequestWhileItIsMade) {
    auto request = ResourceManager::InstantiateAsync(spark);
    engine::Ref<SceneObject> made;
    // Runs in the middle of making the instance, before the test has been given it. Giving up the
    // request at that point has to take the half-made instance along.
    Meddler::created = [&](SceneObject& me) {
        made = &me;
        request->Dispose();
    };
    for (int i = 0; i < 10000 && !made; ++i) Frames(1, 0), std::this_thread::sleep_for(std::chrono::microseconds(50));
    ASSERT_TRUE(request->disposed());
    Frames(1);
    EXPECT_FALSE(made) << "nobody could reach it or let go of it";
}

TEST_F(Meddling, PoolsHandNothingOutTwice) {
    auto &pool = *ResourceManager::defaultPool(),
         &other = *ResourceManager::CreatePool("Other", false, SceneObjectPool::DisableMode::Disable);
    SceneObject *first = pool.Instantiate(spark, nullptr, false), *second = nullptr;
    // Called while first is being put to sleep. At that point the pool must neither hand first out
    // again nor take it in a second time, hence a new second and a parked count of 1.
    Meddler::disabled = [&](SceneObject& me) {
        second = pool.Instantiate(spark, nullptr, false);
        pool.Recycle(&me);
    };
    pool.Recycle(first);
    EXPECT_NE(second, first) << "it was on its way to sleep";
    EXPECT_TRUE(second->Active());
    EXPECT_EQ(pool.ParkedCount(), 1u);
    other.Recycle(first);
    EXPECT_EQ(other.ParkedCount(), 0u) << "it lies in the default pool";

    // What a loaded template's request shows is no instance: it stays.
    auto original = ResourceManager::LoadAsset(spark, &TypeFor<SceneObject>());
    pool.Recycle(original->sceneObject());
    EXPECT_THAT(lines, ElementsAre(HasSubstr("\"Spark\" is the original")));
    Frames(1);
    EXPECT_TRUE(original->sceneObject());

    // One that carries another request before its own is still the same instance with the same request.
    Meddler::created = [](SceneObject& me) { DisposeOnDestroy::Add(&me, ResourceManager::LoadAsset(spark)); };
    // first was made before this hook was set and is only woken here, so the hook waits for fresh,
    // the next one really made.
    auto carries = pool.InstantiateAsync(spark, &second->GetTransform(), false);
    EXPECT_EQ(carries->sceneObject(), first);
    auto fresh = pool.InstantiateAsync(spark, &second->GetTransform(), false);
    ASSERT_TRUE(fresh->isDone());
    pool.Recycle(fresh);
    // Only the instance of carries still hangs under second; the parked one has left it. Asking
    // again brings back the very same request and makes it two.
    EXPECT_EQ(second->Children().size(), 1u);
    EXPECT_EQ(pool.InstantiateAsync(spark, &second->GetTransform(), false), fresh);
    EXPECT_EQ(second->Children().size(), 2u);
}

TEST_F(Meddling, WhatLostItsBundleIsntHandedOutAgain) {
    engine::Ref<SceneObject> old = ResourceManager::Instantiate(spark);
    ResourceManager::Recycle(old.Get());
    AssetMananger::ForceClearAllAssetTask(), BundleManager::ForceClearAllBundleTask();
    engine::Ref<SceneObject> fresh = ResourceManager::Instantiate(spark);
    EXPECT_TRUE(fresh && fresh != old);
    Frames(1);
    EXPECT_TRUE(fresh && !old);
}

TEST_F(Meddling, AnInstanceOutOfThePoolGoesWithItsScene) {
    engine::Ref<SceneObject> instance = ResourceManager::Instantiate(spark);
    ResourceManager::Recycle(instance.Get());
    // Once woken it belongs to the scene again, so a Single load destroys it. The pool must then
    // make a new one.
    EXPECT_EQ(ResourceManager::Instantiate(spark), instance.Get());
    ResourceManager::LoadScene(town, LoadSceneMode::Single);
    EXPECT_FALSE(instance);
    EXPECT_TRUE(ResourceManager::Instantiate(spark));
}

TEST_F(Meddling, AScenesEndBeginsItAgain) {
    for (bool additive : {false, true}) {
        auto mode = additive ? LoadSceneMode::Additive : LoadSceneMode::Single;
        Ptr<BaseRequest> again, twice, request = ResourceManager::LoadSceneAsync(town, LoadSceneMode::Single);
        request->AddAction([&] {
            // Both loads start inside the completion of the first. With Additive they join its
            // scene, 1 + 2 = 3; with Single each replaces what was there, leaving 1.
            again = ResourceManager::LoadSceneAsync(town, mode);
            twice = ResourceManager::LoadSceneAsync(town, mode);  // both in one frame
        });
        // The order matters: again and twice are null until the first request has run its action.
        Finish(request), Finish(again), Finish(twice);
        EXPECT_EQ(again->error() + twice->error(), "");
        EXPECT_EQ(world->Scenes().size(), additive ? 3u : 1u);
        EXPECT_TRUE(world->Find("House"));
        // Every scene here has the same name and each call unloads one of them; count is taken
        // beforehand because the list shrinks.
        for (size_t i = 0, count = world->Scenes().size(); i < count; ++i) EXPECT_TRUE(world->UnloadScene("town"));
        EXPECT_FALSE(world->UnloadScene("town"));
        Frames(2);
        EXPECT_FALSE(world->Find("House"));
        for (auto& each : {request, again, twice}) each->Dispose();
        Frames(150);
        EXPECT_TRUE(BundleManager::Taskes().empty());
    }
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Meddling, WhatIsBeingMadeLoadsAnotherScene) {
    Ptr<BaseRequest> inner;
    auto leave = [&](SceneObject&) { inner = ResourceManager::LoadScene(town, LoadSceneMode::Single); };
    Meddler::created = leave;
    EXPECT_FALSE(ResourceManager::Instantiate(spark)) << "it went with its scene";
    EXPECT_EQ(inner->error(), "");
    EXPECT_TRUE(world->Find("House"));
    for (bool async : {false, true}) {
        // Set again each time, as a hook is used up by its first call. It loads town while trap is
        // still being built, so neither First nor the later Second may turn up in the end.
        Meddler::created = leave;
        auto outer = async ? ResourceManager::LoadSceneAsync("Level/trap/trap.lvl", LoadSceneMode::Single)
                           : ResourceManager::LoadScene("Level/trap/trap.lvl", LoadSceneMode::Single);
        Finish(outer);
        Frames(2);
        EXPECT_EQ(world->Scenes().size(), 1u);
        EXPECT_TRUE(world->Find("House"));
        EXPECT_FALSE(world->Find("First") || world->Find("Second"));
    }
}

TEST_F(Meddling, BundlesCloseUnderTheirLoads) {
    // Zero, one or two frames put the closing at different stages of the load. The requests must
    // still end, whether with a result or not, and a later call must read the bundle afresh.
    for (int frames : {0, 1, 2}) {
        auto asset = ResourceManager::LoadAssetAsync(spark);
        auto instance = ResourceManager::InstantiateAsync(spark);
        Frames(frames, 0);
        BundleManager::ForceClearAllBundleTask();
        Finish(asset), Finish(instance);
        ResourceManager::ForceClearAll();
        EXPECT_TRUE(ResourceManager::Instantiate(spark)) << "read anew after " << frames;
        asset->Dispose(), instance->Dispose();
        ResourceManager::ForceClearAll();
    }
}

TEST_F(Meddling, CacheTimesAtTheirEdges) {
    struct Case {
        // An asked time of 0 or more is used as it is, -1 takes the default, and -2 counts as 0
        // even when the default is 3.
        float asked, byDefault, stays;
    } cases[] = {{0, 5, 0}, {-1, 0, 0}, {-1, 3, 3}, {-2, 3, 0}, {2, 0, 2}};
    for (auto& [asked, byDefault, stays] : cases) {
        ResourceManager::SetDefaultAssetCacheTime(byDefault);
        auto request = ResourceManager::LoadAsset(spark, &TypeFor<engine::Asset>(), asked);
        EXPECT_EQ(AssetMananger::FindTask(spark, &TypeFor<engine::Object>()), request->task().Get())
            << "any asset is any object";
        request->Dispose();
        double gone = 0, begun = world->clock.time;
        while (AssetMananger::FindTask(spark, nullptr)) Frames(1, 0.125);
        gone = world->clock.time - begun;
        EXPECT_GE(gone, double(stays)) << asked << " " << byDefault;
        // Ten frames of 0.125 are allowed for noticing: {-1, 3, 3} passes if the task goes between
        // 3 and 4.25 seconds after its request was given up.
        EXPECT_LE(gone, double(stays) + 1.25) << asked << " " << byDefault;
        EXPECT_FALSE(AssetMananger::FindTask(spark, nullptr));
    }
}
}  // namespace Framework

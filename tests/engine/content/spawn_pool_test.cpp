/*
 * Drives a SpawnPool through the life of its instances: preloaded over several frames, spawned,
 * parked again, culled when too many lie idle, and ended with their pool. Templates come from
 * JSON, and world.Frame moves the work that is spread over time. SpawnMeddler lets a test call
 * back into the pool while an instance is being given back, and SpawnHandle shows when a pool has
 * let go of what it held.
 */
#include "engine/content/spawn_pool.h"

#include <gmock/gmock.h>

#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {
namespace {
struct SpawnHandle : Counted, Disposable {
    bool disposed = false;
    void Dispose() override { disposed = true; }
};
}  // namespace

/// Does what the test says when it falls asleep.
class SpawnMeddler : public Component {
public:
    // Static because the components are made from JSON, so the test has no instance to hand its
    // function to.
    static inline std::function<void(SceneObject&)> disabled;
    void WhenDisabled() override {
        // The slot is emptied before the call, so a function that puts its object to sleep again
        // does not run a second time.
        if (disabled) std::exchange(disabled, nullptr)(Owner());
    }
};
DESCRIBE(SpawnMeddler) {
    type.Base<Component>();
}

TEST(SpawnPool, InstancesMayDoAnythingWhenTheyAreGivenBack) {
    World world;
    auto* pool = world.NewObject("Home")->AddComponent<SpawnPool>();
    auto* original = Template::FromJson(
        world, Json::Parse(R"({"name": "Spark", "components": [{"type": "engine.SpawnMeddler"}]})", "test"), "");
    pool->Add(Make<TemplatePool>("spark", original->Root()));
    Ref<SceneObject> spark = pool->Spawn("spark"), next;
    SpawnMeddler::disabled = [&](SceneObject& me) {
        // The spark is still on its way back here, so the pool has to make another instance
        // instead of handing out the same one.
        next = pool->Spawn("spark");  // an effect's end begins another one
        // Gives back an object that is already being given back; it may be parked only once.
        pool->Despawn(&me);
    };
    pool->Despawn(spark.Get());
    EXPECT_TRUE(next && next->Active());
    EXPECT_NE(next, spark);
    EXPECT_FALSE(spark->Active());
    EXPECT_THAT(pool->Find("spark")->Despawned(), testing::ElementsAre(spark.Get()));
    // Takes the whole pool away in the middle of its own Despawn. Both instances have to be gone
    // after the next frame.
    SpawnMeddler::disabled = [&](SceneObject&) { pool->Remove("spark"); };
    pool->Despawn(next.Get());
    world.Frame(0.02);
    EXPECT_FALSE(spark || next);
}

TEST(SpawnPool, PreloadsSpawnsParksAndEnds) {
    World world;
    auto* pool = world.NewObject("Home")->AddComponent<SpawnPool>();
    EXPECT_EQ(SpawnPool::FindPool("Home"), pool);
    auto* original = Template::FromJson(world, Json::Parse(R"({"name": "Spark", "position": [1, 2, 3]})", "test"), "");
    auto handle = Make<SpawnHandle>();
    auto sparks = Make<TemplatePool>("fx/spark", original->Root(), handle);
    // Ten over five frames makes two a frame; the sixth frame below shows that it stops at ten.
    sparks->preloadAmount = 10, sparks->preloadFrames = 5;
    pool->Add(sparks);
    EXPECT_FALSE(sparks->PreloadingDone());
    std::vector<size_t> counts;
    for (int i = 0; i < 6; ++i) {
        world.Frame(0.02);
        counts.push_back(sparks->Despawned().size());
    }
    EXPECT_THAT(counts, testing::ElementsAre(2, 4, 6, 8, 10, 10));
    EXPECT_TRUE(sparks->PreloadingDone());
    for (SceneObject* parked : sparks->Despawned()) EXPECT_FALSE(parked->Active());
    EXPECT_TRUE(original->Root()->ActiveSelf());

    auto* elsewhere = world.NewObject("Elsewhere");
    SceneObject* spark = pool->Spawn("fx/spark", elsewhere);
    EXPECT_TRUE(spark->Active());
    EXPECT_EQ(spark->Parent(), elsewhere);
    // Moved so that the next spawn can prove that the template's position comes back.
    spark->GetTransform().SetLocalPosition(vec3(9));
    pool->Despawn(spark);
    // The second call must do nothing, or the list would hold eleven.
    pool->Despawn(spark);
    EXPECT_EQ(spark->Parent(), &pool->Owner());
    EXPECT_EQ(sparks->Despawned().size(), 10u);
    // The instance parked last comes out first.
    EXPECT_EQ(pool->Spawn("fx/spark"), spark);
    EXPECT_EQ(spark->GetTransform().LocalPosition(), vec3(1, 2, 3));
    EXPECT_FALSE(pool->Spawn("fx/none"));

    // One spark is out already, so the second reaches the limit and the third is refused.
    // Destroying one from outside frees its place.
    sparks->limitInstances = true, sparks->limitAmount = 2;
    SceneObject* second = pool->Spawn("fx/spark");
    EXPECT_FALSE(pool->Spawn("fx/spark"));
    DestroyNow(second);  // with its level, say
    EXPECT_TRUE(pool->Spawn("fx/spark"));

    // Two instances are still out, so the pool has to stay.
    pool->ClearUnused();
    EXPECT_TRUE(pool->Has("fx/spark"));
    for (SceneObject* each : sparks->Spawned()) pool->Despawn(each);
    Ref<SceneObject> parked = spark;
    pool->ClearUnused();
    world.Frame(0.02);
    EXPECT_FALSE(pool->Has("fx/spark"));
    EXPECT_FALSE(parked);
    EXPECT_TRUE(handle->disposed);
}

TEST(SpawnPool, IdleInstancesBeyondTheLimitGoInPasses) {
    World world;
    auto* pool = world.NewObject("Home")->AddComponent<SpawnPool>();
    auto* original = Template::FromJson(world, Json::Parse(R"({"name": "Spark"})", "test"), "");
    auto sparks = Make<TemplatePool>("s", original->Root());
    // Twenty idle ones lose seven in the first pass, which leaves 13. The second takes only five,
    // since it stops at eight.
    sparks->preloadAmount = 20, sparks->cullAbove = 8, sparks->cullMaxPerPass = 7, sparks->cullDelay = 1;
    pool->Add(sparks);
    // Half a second ahead, so that the readings, one second apart, do not fall on whole seconds.
    world.Frame(0.5);
    std::vector<size_t> counts;
    for (int i = 0; i < 4; ++i) {
        for (int k = 0; k < 4; ++k) world.Frame(0.25);
        counts.push_back(sparks->Despawned().size());
    }
    EXPECT_THAT(counts, testing::ElementsAre(13, 8, 8, 8));
}
}  // namespace engine

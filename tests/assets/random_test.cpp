// The loader under random use: whatever is asked for and given up in whatever order, in the end nothing is left.
#include <random>

#include "assets/asset_world.h"
#include "engine/script/describe.h"

namespace Framework {
using engine::SceneObject;

/// Its calls join in.
class Chaos : public engine::Component {
public:
    // It stays set after a call, so every Chaos made, disabled or destroyed can join in until the
    // test clears it.
    static inline std::function<void()> act;
    void Meddle() {
        if (act) act();
    }
    void WhenCreated() override { Meddle(); }
    void WhenDisabled() override { Meddle(); }
    void WhenDestroyed() override { Meddle(); }
};
DESCRIBE(Chaos) {
    type.Base<engine::Component>();
}

/// LOADER_ROUNDS makes it a longer hunt, LOADER_SEED another one.
TEST_F(AssetWorld, RandomUseLeavesNothingBehind) {
    const char *rounds = std::getenv("LOADER_ROUNDS"), *seed = std::getenv("LOADER_SEED");
    // Templates in a and b point at each other's folder, and b also at c, but no prefab contains
    // itself: a.prefab ends at b2, b.prefab at a2 and c.
    Write("a/a.prefab", R"({"name": "A", "children": [{"template": "b/b2.prefab"}, {"name": "Part"}]})");
    Write("a/a2.prefab", R"({"name": "A2"})");
    Write("b/b.prefab", R"({"name": "B", "children": [{"template": "a/a2.prefab"}, {"template": "c/c.prefab"}]})");
    Write("b/b2.prefab", R"({"name": "B2", "components": [{"type": "Framework.Chaos"}]})");
    Write("c/c.prefab", R"({"name": "C", "components": [{"type": "Framework.Chaos"}]})");
    Write("c/text.txt", std::string(300000, 'x'));
    Write("level/one/one.lvl", R"({"objects": [{"template": "a/a.prefab"}]})");
    Write("level/two/two.lvl", R"({"objects": [{"template": "b/b.prefab"}]})");
    Build();
    engine::LogToConsole(false);
    const std::string paths[] = {"a/a.prefab", "a/a.prefab:Part", "b/b.prefab",   "c/c.prefab", "c/text.txt",
                                 "a:a2",       "none/x.txt",      "a/none.prefab"};
    const std::string scenes[] = {"level/one/one.lvl", "level/two/two.lvl", "level/none/none.lvl"};
    const engine::Type* types[] = {nullptr, &engine::TypeFor<engine::Asset>(), &engine::TypeFor<SceneObject>(),
                                   &engine::TypeFor<engine::TextAsset>()};
    const float cacheTimes[] = {-1, 0, 0.05f, 0.5f};
    auto other = ResourceManager::CreatePool("Other", false, SceneObjectPool::DisableMode::Position, 0.2f);
    for (int round = 0, count = rounds ? std::atoi(rounds) : 30; round < count; ++round) {
        // Each round has its own generator, whose start follows from seed and round number alone:
        // LOADER_SEED=2 starts round 5 from 200011. Seeds do not share starts as long as there are
        // fewer than 100003 rounds.
        std::mt19937 random((seed ? uint32_t(std::atoi(seed)) : 1) * 100003 + uint32_t(round));
        auto pick = [&](auto& list) { return list[random() % std::size(list)]; };
        std::string story;
        std::vector<Ptr<BaseRequest>> held;
        // A std::function, since an action added in case 15 calls it again later. It refers to
        // locals of the round, so whatever it adds must not run once the round is over.
        std::function<void(int)> act = [&](int depth) {
            // Returns an owning copy, so the request survives even if the call made on it adds to
            // held and moves its elements.
            auto some = [&]() -> Ptr<BaseRequest> { return held.empty() ? nullptr : held[random() % held.size()]; };
            int what = int(random() % 22);
            story += engine::Print("{}{} ", std::string(size_t(depth), '.'), what);
            SceneObjectPool& pool = random() % 2 ? *other : *ResourceManager::defaultPool();
            switch (what) {
                case 0:
                    held.push_back(ResourceManager::LoadAsset(pick(paths), pick(types), pick(cacheTimes)));
                    break;
                case 1:
                case 2:
                    held.push_back(ResourceManager::LoadAssetAsync(pick(paths), pick(types), pick(cacheTimes)));
                    break;
                case 3:
                    held.push_back(ResourceManager::LoadBundle(pick(paths)));
                    break;
                case 4:
                    held.push_back(ResourceManager::LoadBundleAsync(pick(paths)));
                    break;
                case 5:
                    pool.Instantiate(pick(paths), nullptr, false);
                    break;
                case 6:
                case 7:
                    held.push_back(pool.InstantiateAsync(pick(paths), engine::vec3(1), engine::identity, nullptr));
                    break;
                case 8:
                case 9:
                    // The request stays in held, so later steps may also dispose, recycle or wait
                    // for one already given up.
                    if (auto one = some()) one->Dispose();
                    break;
                case 10:
                    if (auto one = some()) ResourceManager::DestroyInstance(one);
                    break;
                case 11:
                case 12:
                    if (auto one = some()) pool.Recycle(one);
                    break;
                case 13:
                    held.push_back(ResourceManager::LoadSceneAsync(
                        pick(scenes), random() % 2 ? LoadSceneMode::Additive : LoadSceneMode::Single));
                    break;
                case 14:
                    held.push_back(ResourceManager::LoadScene(
                        pick(scenes), random() % 2 ? LoadSceneMode::Additive : LoadSceneMode::Single));
                    break;
                case 15:
                    // Limits the chain: actions added at depth 0, 1 and 2 run one deeper, and at 3
                    // nothing more is added. depth is copied because the parameter is gone when
                    // the action runs.
                    if (depth < 3)
                        if (auto one = some()) one->AddAction([&, depth] { act(depth + 1); });
                    break;
                case 16:
                    ResourceManager::ClearMemory();
                    break;
                case 17:
                    BundleTask::loadFromFileAsync = random() % 2;
                    break;
                case 18:
                    world->UnloadScene(random() % 2 ? "one" : "two");
                    break;
                case 19:
                    if (auto one = some()) pool.Recycle(one->sceneObject());
                    break;
                case 20:
                    if (auto one = some()) one->WaitForLoad();
                    break;
                case 21:
                    if (random() % 4 == 0) ResourceManager::ForceClearAll();
                    break;
            }
        };
        int deep = 0;
        Chaos::act = [&] {
            // The step may itself make or destroy other Chaos objects, so nesting stops at three.
            // Otherwise about one call in four acts, and always at depth 3, where no new actions
            // are added.
            if (deep >= 3 || random() % 4) return;
            ++deep;
            story += "(";
            act(3);
            story += ")";
            --deep;
        };
        for (int step = 0; step < 60; ++step) {
            act(0);
            // About every third step lets 0 to 0.19 seconds pass, so the short cache times can run
            // out between some steps and not between others.
            if (random() % 3 == 0) Frames(1, 0.01 * double(random() % 20));
        }
        // Cleared before the tidying up, which destroys Chaos objects: their calls would otherwise
        // load new things while the old are being given up.
        Chaos::act = nullptr;
        for (size_t i = 0; i < held.size(); ++i) held[i]->Dispose();
        held.clear();
        // Reads that are under way end in real time.
        for (int i = 0; i < 5 || world->Busy(); ++i)
            Frames(1, 0.1), std::this_thread::sleep_for(std::chrono::microseconds(20));
        // Gathered first, because destroying a root may change the lists being walked, and held as
        // references because one may be gone before its turn.
        std::vector<engine::Ref<SceneObject>> roots;
        for (auto* scene : world->Scenes()) roots.insert(roots.end(), scene->Roots().begin(), scene->Roots().end());
        for (auto& root : roots) Destroy(root.Get());
        Frames(2, 0.1);
        ResourceManager::ClearPools();
        // Six seconds in all, well past the longest cache time asked for, 0.5, so that what was
        // merely cached has time to go.
        Frames(60, 0.1);
        std::string left;
        for (auto& [key, task] : AssetMananger::Taskes())
            left += engine::Print("\n  asset {} held {} {}", task->path, task->refCount, task->error());
        for (auto& [name, task] : BundleManager::Taskes())
            left += engine::Print("\n  bundle {} held {} {}", name, task->refCount, task->error());
        for (auto* bundle : engine::Bundles::Current().All()) left += "\n  open " + bundle->Path();
        // The sizes are unsigned, so a sum of 0 means each of the three is empty; the message
        // lists leftovers with their counts.
        ASSERT_EQ(
            AssetMananger::Taskes().size() + BundleManager::Taskes().size() + engine::Bundles::Current().All().size(),
            0u)
            << round << ": " << story << left;
    }
    engine::LogToConsole(true);
}
}  // namespace Framework

/*
 * Checks asset loading from built packages to levels, pooled objects and task queues, by running a
 * small game in a temporary folder. Content is written as plain files, built into bundles, and
 * then loaded through the resources manager while the tests advance the game's frames by hand.
 * Loading and closing are spread over frames, so most checks come after a run of frames. The
 * download records are shared by the whole process and decide which folder a bundle is read from,
 * so the fixture clears them after each test. The later tests drive a task queue, first with tasks
 * that merely write to a log, then with real loads.
 */
#include "assets/resources_manager.h"

#include <gmock/gmock.h>

#include <thread>

#include "assets/task_queue.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/texture.h"
#include "launch/start_up.h"
#include "support/game_test.h"
#include "update/download_record.h"

namespace ZQ::Mgr {
using engine::SceneObject;
using engine::TextAsset;
using Framework::BundleManager;
using testing::ElementsAre;
using testing::HasSubstr;

class ResourcesTest : public testing::Test {
protected:
    // The folders are pointed into the game's own folder before the manager is added, so nothing
    // outside it is read. The handler is set by hand because some tests ask for paths without
    // calling InitResourcesManager first.
    ResourcesTest() {
        engine::TheFolders().package = game.folder.path + "/package";
        engine::TheFolders().data = game.folder.path + "/data";
        manager = static_cast<ResourcesManager*>(game.Add("ZQ.Mgr.ResourcesManager"));
        manager->handler = engine::Make<ResourcesManagerHandler>();
    }
    // The records live in a singleton that outlasts the fixture. An entry left here would send the
    // next test's bundle of the same name to a data folder instead of its package.
    ~ResourcesTest() override {
        auto& records = DownloadRecords::Instance();
        for (ResourcesSaveInfo* record : std::initializer_list<ResourcesSaveInfo*>{
                 &records.tmpResourcesSaveInfo, &records.otherResourcesSaveInfo, &records.commonResourcesSaveInfo})
            record->localInfo.Clear();
    }
    // Puts a source file under content. The manager does not see it until Build has packed that
    // folder, so write first, then build.
    void Write(const std::string& name, const std::string& text) {
        engine::WriteFile(game.folder.path + "/content/" + name, text);
    }
    // Packs everything written so far. The ASSERT leaves just this helper, so a test goes on after
    // a failed build, with the failure recorded.
    void Build(const std::string& package = "package") {
        auto report = engine::BuildPackage(game.folder.path + "/content", game.folder.path + "/" + package);
        ASSERT_THAT(report.errors, ElementsAre());
    }
    // Runs frames of zero game time until the request is done, for at most 20000 rounds. The 50
    // microsecond sleep gives loading real time to proceed, while the game clock stands still. One
    // more frame follows, so that work due after completion is carried out before the caller
    // looks.
    void Finish(const Ptr<BaseRequest>& request) {
        for (int i = 0; i < 20000 && !request->isDone(); ++i) {
            game.Frames(1, 0);
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
        ASSERT_TRUE(request->isDone());
        game.Frames(1, 0);
    }
    GameTest game;
    ResourcesManager* manager;
};

// Entries are added from the weakest source to the strongest while the older ones stay, which
// proves the precedence: TMP before STAB, STAB before Common, and the package when no record lists
// the bundle. No bundle file exists here, so the paths come from the records alone.
TEST_F(ResourcesTest, BundlesAreReadFromWhereTheRecordsSay) {
    auto& records = DownloadRecords::Instance();
    std::string package = engine::TheFolders().package + "/bundles/", data = engine::TheFolders().data;
    auto path = [&](const char* name) { return manager->GetBundlePath(name); };
    EXPECT_EQ(path("a.bundle"), package + "a.bundle");
    records.commonResourcesSaveInfo.localInfo.Set("a.bundle", {});
    EXPECT_EQ(path("a.bundle"), data + "/Common/bundles/a.bundle");
    records.otherResourcesSaveInfo.localInfo.Set("a.bundle", {});
    EXPECT_EQ(path("a.bundle"), data + "/STAB/bundles/a.bundle");
    records.tmpResourcesSaveInfo.localInfo.Set("a.bundle", {});
    EXPECT_EQ(path("a.bundle"), data + "/TMP/bundles/a.bundle");
    EXPECT_EQ(path("b.bundle"), package + "b.bundle");
    EXPECT_EQ(manager->handler->GetLevelBundleName("town"), "Level/town/town.lvl");
    // A name with '#' takes its folder from the part before it, so "a#b" lies in Level/a but keeps
    // its full file name.
    EXPECT_EQ(manager->handler->GetLevelBundleName("a#b"), "Level/a/a#b.lvl");
    EXPECT_EQ(manager->GetSpritePath("ui/icons", ""), "ui/icons");
    EXPECT_EQ(manager->GetSpritePath("ui/icons", "bag"), "ui/icons:bag");
}

TEST_F(ResourcesTest, AnUpdatedBundleCountsOnlyWhenItsRecordListsIt) {
    Write("ui/word.txt", "old");
    Build();
    Write("ui/word.txt", "new");
    Build("update");
    // The new bundle is put where an update would lie, but no record mentions it yet.
    engine::CopyFile(game.folder.path + "/update/bundles/ui.bundle",
                     engine::TheFolders().data + "/STAB/bundles/ui.bundle");
    manager->InitResourcesManager();
    // Reads the text and disposes of its request at once, so that this helper does not itself keep
    // the bundle open.
    auto word = [&] {
        auto request = manager->LoadAsset("ui/word.txt");
        std::string text = static_cast<TextAsset*>(request->asset())->text;
        request->Dispose();
        return text;
    };
    EXPECT_EQ(word(), "old") << "a stray file is no update";
    DownloadRecords::Instance().otherResourcesSaveInfo.localInfo.Set("ui.bundle", {});
    EXPECT_EQ(word(), "old") << "the bundle is still open";
    // The new record takes effect once the open bundle has been dropped for want of users. These
    // frames let that happen, and the next load asks for the path again.
    game.Frames(80);
    EXPECT_EQ(word(), "new");
    game.Frames(80);
    EXPECT_TRUE(BundleManager::Taskes().empty());
}

/// The mistake that game makers make most: one line, with the script's own and what it may have meant.
TEST_F(ResourcesTest, AScriptHearsOfAssetsThatAreNotThere) {
    Write("bundles.json", R"({"rules": [{"pattern": "level/**", "bundle": "asset"}]})");
    Write("level/meadow/meadow.lvl", "{}");
    Write("ui/clip.txt", "x");
    Build();
    manager->InitResourcesManager();
    game.StartScripts();
    struct Case {
        const char *call, *line;
    } cases[] = {
        {"manager:LoadLevel('medow', false)",
         "没找到Bundle：level/medow/medow.lvl: the game has no such file (did you mean \"level/meadow/meadow.lvl\"?), "
         "wanted by "},
        {"manager:LoadAsset('ui/clap.txt')",
         "asset not exist: ui/clap.txt (did you mean \"ui/clip.txt\"?), wanted by "},
        {"manager:LoadAsset('ui/clip.txt', engine.Sprite)",
         "asset not exist: ui/clip.txt as engine.Sprite, wanted by "},
    };
    for (auto& [call, line] : cases) {
        // Called for its side effect: taking the log empties it, so each case is judged by its own
        // lines.
        game.Logged();
        game.Lua().DoString(engine::Print("local manager = ZQ.AppFacade.resManager {}", call));
        game.Frames(5);
        EXPECT_THAT(game.Logged(), testing::Contains(testing::AllOf(HasSubstr(line), testing::EndsWith(":1")))) << call;
    }
}

// Follows one story: a single level, another added to it, a failed load, a single level that
// replaces both, and the same level loaded again. Each step relies on the state that the step
// before it left.
TEST_F(ResourcesTest, LevelsHoldTheirBundlesUntilTheNextSingleOne) {
    for (std::string name : {"town", "wood", "more"})
        Write("level/" + name + "/" + name + ".lvl", R"({"objects": [{"name": ")" + name + R"("}]})");
    Write("ui/clip.txt", "x");
    Build();
    manager->InitResourcesManager();
    auto town = manager->LoadLevel("town", false);
    // Progress is already above 0 before any frame has run, and it stays below 1 until the level
    // is there.
    float before = town->progress();
    EXPECT_GT(before, 0);
    EXPECT_LT(before, 1);
    Finish(town);
    auto more = manager->LoadLevel("more", true);
    Finish(more);
    EXPECT_THAT(manager->ActiveLevels(), ElementsAre(town, more));
    // An asset request can be tied to the present levels. It is then disposed of together with
    // them, which is checked after the wood has loaded.
    auto held = manager->LoadAsset("ui/clip.txt");
    EXPECT_TRUE(manager->DisposeOnChangeScene(held));
    manager->SetSceneEnabled("more", false);
    EXPECT_FALSE(game.world.Find("more"));

    // A single load that fails must not take away the level that is showing, so the old ones are
    // released on success and not at the start.
    auto broken = manager->LoadLevel("none", false);
    Finish(broken);
    EXPECT_TRUE(broken->isError());
    EXPECT_FALSE(town->disposed()) << "the town is still on screen";

    auto wood = manager->LoadLevel("wood", false);
    Finish(wood);
    EXPECT_TRUE(town->disposed() && more->disposed() && held->disposed());
    EXPECT_THAT(manager->ActiveLevels(), ElementsAre(wood));
    EXPECT_FALSE(game.world.Find("town"));
    game.Frames(80);
    // The one task left is the wood's bundle. Those of town, more and the text clip are closed by
    // now.
    EXPECT_EQ(BundleManager::Taskes().size(), 1u) << "of the old levels nothing is left";

    // The same once more: made anew from its bundle.
    engine::Ref<SceneObject> old = game.world.Find("wood");
    Finish(manager->LoadLevel("wood", false));
    EXPECT_FALSE(old);
    EXPECT_TRUE(game.world.Find("wood"));
    // Twice in one frame: one stands, and one holds.
    auto first = manager->LoadLevel("wood", false), second = manager->LoadLevel("wood", false);
    Finish(first), Finish(second);
    EXPECT_THAT(manager->ActiveLevels(), ElementsAre(second));
    EXPECT_TRUE(first->disposed());
    EXPECT_EQ(game.world.Scenes().size(), 1u);
    manager->UnloadLevel("wood");
    game.Frames(60);
    EXPECT_FALSE(game.world.Find("wood"));
    EXPECT_TRUE(BundleManager::Taskes().empty());

    // A component loads and unloads the level that is named as its object, whatever it is told.
    auto* door = game.world.NewObject("more")->AddComponent<DynamicScene>();
    door->DnamicScene("wood", true);
    // Steps of a millisecond, at most 2000 of them, let the load finish as early as it can.
    for (int i = 0; i < 2000 && !game.world.FindScene("more"); ++i) game.Frames(1, 0.001);
    EXPECT_TRUE(game.world.FindScene("more"));
    door->UnloadDnamicScene("wood");
    game.Frames(60);
    EXPECT_FALSE(game.world.FindScene("more"));
    game.Logged();
    // An empty name gives no request at all, just one line in the log, so callers have to check
    // the result before they use it.
    EXPECT_FALSE(manager->LoadLevel("", false));
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("LoadLevel: levelName is null!")));
}

TEST_F(ResourcesTest, SpawnsAndSpritesByPath) {
    game.Add("engine.SpawnPool");
    engine::image::Picture picture{1, 1, {255, 0, 0, 255}};
    engine::MakeFolders(game.folder.path + "/content/ui");
    ASSERT_TRUE(picture.Save(game.folder.path + "/content/ui/bag.png"));
    Write("fx/spark.prefab", R"({"name": "Spark", "scale": 3})");
    Build();
    manager->InitResourcesManager();
    EXPECT_TRUE(dynamic_cast<engine::Sprite*>(manager->LoadSprite("ui", "bag")));
    EXPECT_FALSE(manager->LoadSprite("ui", "hat"));
    SceneObject* spark = ResourcesManager::SpawnObject("Spark", "fx/spark.prefab");
    ASSERT_TRUE(spark);
    // The prefab says scale 3, yet the spawned object has scale 1: spawning sets the transform
    // anew.
    EXPECT_EQ(spark->GetTransform().LocalScale(), engine::vec3(1));
    ResourcesManager::DespawnObject(spark);
    // The same pointer comes back, so a despawned object is parked and used again, not destroyed.
    EXPECT_EQ(ResourcesManager::SpawnObject("Spark", "fx/spark.prefab"), spark);
    // After this the pool no longer hands out the old object, although it is still alive. It is
    // despawned below like the fresh one, so that neither stays in use and ClearUnused can let go
    // of the template.
    Framework::ResourceManager::ForceClearAll();  // as scripts do between scenes
    SceneObject* fresh = ResourcesManager::SpawnObject("Spark", "fx/spark.prefab");
    EXPECT_TRUE(fresh && fresh != spark);
    ResourcesManager::DespawnObject(fresh);
    ResourcesManager::DespawnObject(spark);
    AppFacade::spawnPool()->ClearUnused();
    game.Frames(80);
    EXPECT_EQ(BundleManager::FindTask("fx.bundle"), nullptr) << "the pool held the template";
    EXPECT_FALSE(ResourcesManager::SpawnObject("None", "fx/none.prefab"));
}

// --- queues ---------------------------------------------------------------------------------------------------------

struct NotedTask : FwGame::TaskBody {
    NotedTask(std::string& log, char name) : log(log), name(name) {}
    std::string& log;
    char name;
    bool done = false;
    void Run() override { log += name; }
    bool Update() override { return done; }
    void Destroy() override { log += '!'; }
};

TEST_F(ResourcesTest, QueuesStartOneTaskAFrameAndKeepTheOrder) {
    using namespace FwGame;
    auto* queue = game.world.NewObject("Hero")->AddComponent<TaskQueuedScheduler>();
    std::string log;
    auto a = engine::Make<NotedTask>(log, 'a'), b = engine::Make<NotedTask>(log, 'b'),
         c = engine::Make<NotedTask>(log, 'c');
    queue->PushTask(a, nullptr, [&](ITaskBody&) { log += '1'; });
    queue->PushAction([&] { log += 'x'; });
    // The condition refuses this task when its turn comes. It is skipped without running, so no
    // 'c' appears in the log and b behind it is not held up.
    queue->PushTask(c, [&](ITaskBody*) { return false; });
    queue->PushTask(b);
    game.Frames(2);
    EXPECT_EQ(log, "a");
    a->done = true;
    // In one tick a ends and its callback writes '1', the action writes 'x', c is refused and b
    // starts.
    game.Frames(1);
    EXPECT_EQ(log, "a1xb") << "all in the tick in which the first one ended";
    queue->PushTask(a);
    // At this point b is running and a waits behind it. The log gains a single '!' for the two,
    // and a is not started in the frames that follow.
    queue->StopAllTask();
    EXPECT_TRUE(queue->IsAllTaskFinished());
    game.Frames(2);
    EXPECT_EQ(log, "a1xb!");

    log.clear();
    queue->maxTaskCount = 10;
    // There is room for ten at once, and still one task starts per frame: the log holds i letters
    // after frame i.
    for (char name : std::string("0123456789")) queue->PushTask(engine::Make<NotedTask>(log, name));
    for (size_t i = 1; i <= 10; ++i) {
        game.Frames(1);
        EXPECT_EQ(log.size(), i);
    }
    queue->StopAllTask();
    struct Steps {
        static engine::Routine Three(int* steps) {
            for (int i = 0; i < 3; ++i) {
                ++*steps;
                co_await engine::NextFrame();
            }
        }
    };
    int steps = 0;
    queue->maxTaskCount = 1;
    queue->PushAsyncAction(Steps::Three(&steps));
    // The routine has to be resumed four times, three times to count and once more to run off the
    // end of its loop. The queue still holds it after four frames and lets it go in the fifth.
    game.Frames(4);
    EXPECT_FALSE(queue->IsAllTaskFinished());
    game.Frames(1);
    EXPECT_EQ(steps, 3);
    EXPECT_TRUE(queue->IsAllTaskFinished()) << "in the tick of its fourth step";
    queue->SetEnabled(false);
    // What is pushed to a disabled queue is kept, not run and not lost. It runs in the first frame
    // after the queue is enabled again.
    queue->PushAction([&] { steps = 0; });
    game.Frames(2);
    EXPECT_EQ(steps, 3);
    queue->SetEnabled(true);
    game.Frames(1);
    EXPECT_EQ(steps, 0);
}

TEST_F(ResourcesTest, LoadTasksHoldWhatTheyLoaded) {
    using namespace FwGame;
    Write("fx/spark.prefab", R"({"name": "Spark"})");
    Write("fx/text.txt", "x");
    Build();
    manager->InitResourcesManager();
    auto* hero = game.world.NewObject("Hero");
    auto* queue = hero->AddComponent<TaskQueuedScheduler>();
    auto model = engine::Make<TemplateLoadTask>("fx/spark.prefab", "Spark", nullptr);
    // This task names the hero as the owner of what it loads. Destroying the hero is what releases
    // the text at the end.
    auto text = engine::Make<AssetLoadTask>("fx/text.txt", hero);
    auto broken = engine::Make<TemplateLoadTask>("fx/none.prefab", "None", nullptr);
    queue->PushTask(model), queue->PushTask(text), queue->PushTask(broken);
    for (int i = 0; i < 1000 && !queue->IsAllTaskFinished(); ++i) {
        game.Frames(1, 0);
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    ASSERT_TRUE(model->modelObj());
    EXPECT_EQ(model->modelObj()->GetTransform().LocalPosition(), engine::vec3(0));
    EXPECT_TRUE(text->asset());
    EXPECT_FALSE(broken->modelObj());
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("asset not exist")));
    // Destroying the task gives its model back to the default pool, where it is parked for the
    // next user.
    model->Destroy();
    EXPECT_EQ(Framework::ResourceManager::defaultPool()->ParkedCount(), 1u);
    Destroy(hero);
    game.Frames(80);
    EXPECT_FALSE(Framework::AssetMananger::FindTask("fx/text.txt", nullptr));
}
}  // namespace ZQ::Mgr

/*
 * Plays ten thousand randomly described effects on five owners, mixed with stops, freezes, hiding
 * and destruction, and then demands that the world holds as many objects as before. The fixture
 * builds a game from copied content and lists the prefabs that the descriptions draw from. A
 * baseline is counted after one effect has been played and cleared away, and the same clearing
 * runs again after the storm, so that the two counts can be compared. A fixed seed decides the
 * sequence of actions.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "effect_world.h"
#include "effects/controllers/weapon_trail.h"
#include "engine/base/random.h"
#include "engine/particles/particles.h"
#include "support/game_files.h"

namespace ZQ::FwGame {
namespace {

/// All effects of the sample game, played and stopped at random by owners that come and go.
class EffectStorm : public EffectWorld {
protected:
    EffectStorm() {
        namespace fs = std::filesystem;
        CopyGameFiles(game.folder.path + "/content", {"effect", "models/effects", "models/textures", "models/gear",
                                                      "pictures/particles", "pictures/noise"});
        for (auto& file : fs::recursive_directory_iterator("content/effect/prefabs"))
            if (file.path().extension() == ".prefab")
                paths.push_back(fs::relative(file.path(), "content/effect/prefabs").replace_extension().string());
        // A directory is walked in no promised order, so the list is sorted to let one seed pick
        // the same prefabs everywhere.
        std::sort(paths.begin(), paths.end());
        Build();
    }
    size_t Objects() {
        size_t count = 0;
        game.world.EachRoot(
            [&](SceneObject& root) { return root.Walk([&](SceneObject&) { return ++count, false; }, true), false; });
        return count;
    }
    // The agent is a child of the object, and either can be destroyed in the storm. The object's
    // reference then tests as empty, which is how the main loop knows that it needs a new owner.
    struct Owner {
        engine::Ref<SceneObject> object, agent;
        engine::Ref<EffectView> view;
    };
    Owner NewOwner() {
        Owner made{game.world.NewObject("fighter")};
        made.agent = game.world.NewObject("agent", made.object.Get());
        made.view = made.object->AddComponent<EffectView>();
        engine::Ref<Transform> place = &made.agent->GetTransform();
        // The callback asks the reference on each call instead of holding a bare pointer, because
        // the agent may be destroyed while the view lives on.
        made.view->InitEffect(
            place.Get(), nullptr, [place](auto&) { return place.Get(); }, nullptr);
        return made;
    }
    std::vector<std::string> paths;
};

TEST_F(EffectStorm, TenThousandLeaveNothingBehind) {
    engine::Random random(11);
    std::vector<Owner> owners(5);
    // Called before the baseline is taken, so that whatever its first use creates isn't counted as
    // a leftover.
    XWeaponTrailManager::instance();
    auto settle = [&] {
        for (auto& one : owners)
            if (one.object) engine::DestroyNow(one.object.Get());
        Frames(40, 1 / 30.0);
        AppFacade::spawnPool()->ClearUnused();
        Framework::ResourceManager::defaultPool()->Clear();
        Frames(3);
    };
    auto description = [&] {
        // The upper bound of Int is left out of the draw, which makes the size of the list a
        // fitting bound for an index.
        std::string path = paths[size_t(random.Int(0, int(paths.size())))];
        std::string text = "{ effect = 'x', path = '" + path + "', instanceId = " + std::to_string(random.Int(1, 50));
        for (const char* flag :
             {"isAsync", "createNewInstance", "trail", "freezeWithAnimator", "EffectSelfMoveBase", "useModelSize"})
            if (random.Int(0, 5) == 0) text += std::string(", ") + flag + " = true";
        if (random.Int(0, 3) == 0) text += ", delay = " + std::to_string(random.Float(0, 0.5f));
        text += ", duration = " + std::to_string(random.Float(-0.2f, 1.5f)) +
                ", mountType = " + std::to_string(random.Int(0, 14));
        return Table(text +
                     ", bone = 'any', position = { x = 1, y = 0, z = 2 }, youhunInfo = {}, bezierPathInfo = { "
                     "targetPos = { x = 0, y = 1, z = 9 } } }");
    };
    owners[0] = NewOwner();  // what the loader makes for itself is there from now on
    owners[0].view->PlayEffect("a", Table("{ effect = 'x', path = 'skill/heal', isAsync = true }"));
    // Loading needs real time as well as frames, hence the sleep; the limit of 2000 turns keeps a
    // failed load from hanging here.
    for (int i = 0; i < 2000 && !owners[0].view->GetEffectByKey("a"); ++i) usleep(100), Frames(1, 0.001);
    settle();
    size_t before = Objects();
    int played = 0;
    // Only plays are counted. They take 14 of the 25 possible draws, so the loop makes about
    // 17,900 turns.
    while (played < 10000) {
        Owner& one = owners[size_t(random.Int(0, int(owners.size())))];
        if (!one.object) one = NewOwner();
        std::string key(1, char('a' + random.Int(0, 8)));
        switch (random.Int(0, 24)) {
            case 0:
                one.view->StopEffect(key);
                break;
            case 1:
                one.view->StopEffectById(random.Int(1, 50));
                break;
            case 2:
                one.view->HideEffect();
                break;
            case 3:
                one.view->ShowEffect();
                break;
            case 4:
                one.view->FrameFreeze(random.Float(0, 0.3f));
                break;
            case 5:
                one.object->SetActive(!one.object->ActiveSelf());
                break;
            case 6:
                one.view->SetShowEffectParentToPositionRoot();
                break;
            case 7:
                // One in six of these draws destroys something, half of the time the whole owner
                // and otherwise only its agent.
                if (random.Int(0, 6) == 0) engine::DestroyNow(random.Int(0, 2) ? one.object.Get() : one.agent.Get());
                break;
            case 8:
                if (random.Int(0, 6) == 0) one.view->DestroyAllEffect();
                break;
            case 9:
            case 10:
                Frames(1, random.Int(0, 9) ? 1 / 30.0 : 0.3);
                break;
            default:
                one.view->PlayEffect(key, description()), ++played;
        }
    }
    // Without this, the zero below would also pass if no particle had ever been shown.
    EXPECT_GT(game.world.Get<engine::Particles>().Count(), 0);
    settle();
    EXPECT_EQ(Objects(), before);
    EXPECT_EQ(game.world.Get<engine::Particles>().Count(), 0);
    EXPECT_EQ(XWeaponTrailManager::instance()->Count(), 0);
    for (const std::string& line : game.Logged())
        EXPECT_THAT(line,
                    testing::Not(testing::AnyOf(testing::HasSubstr("exception"), testing::HasSubstr("is missing"))))
            << line;
}
}  // namespace
}  // namespace ZQ::FwGame

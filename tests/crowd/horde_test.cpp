/*
 * Runs the whole crowd in a small world and measures what comes of it: heights, distances, taps,
 * allocations and the balance of spawned and removed monsters. CrowdWorld spawns monsters and
 * moves time on, and the tests then read the manager's static lists. Where a test reseeds the
 * shared random generator, it does so before building the world, so that its numeric limits meet
 * the same run each time. Callbacks given to the static bus capture locals and are therefore
 * removed before their test returns.
 */
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "support/crowd_world.h"

using engine::vec3;
using Manager = MeshAnimatorManager;

namespace {
/// The height above the ground of who is farthest from it.
float FarthestFromGround(const CrowdWorld& crowd) {
    // Compares by size but keeps the sign: of 0.1 and -0.3 it returns -0.3, so sinking into the
    // ground is noticed as well as floating. An empty crowd gives 0.
    float most = 0;
    for (auto& monster : Manager::monsters) {
        vec3 at = monster->data.entityTranform->Position();
        float above = at.y - crowd.Height(at);
        if (std::abs(above) > std::abs(most)) most = above;
    }
    return most;
}
float NearestPair() {
    // Remains the result when there are fewer than two monsters, so a lower bound on it would then
    // pass without proving anything.
    float least = 1e9f;
    for (auto& one : Manager::monsters)
        for (auto& other : Manager::monsters)
            if (one != other)
                least = std::min(
                    least, glm::distance(one->data.entityTranform->Position(), other->data.entityTranform->Position()));
    return least;
}
}  // namespace

TEST(Horde, FallsFollowsTheHillsAndKeepsApart) {
    engine::TheRandom().Seed(1);
    CrowdWorld crowd;
    crowd.player->SetPosition({14, 0, 14});
    // Integer division makes rows of three, 0.1 apart, so all forty start far closer together than
    // the 0.55 demanded later and have to push each other away.
    for (int i = 0; i < 40; ++i) crowd.Come(i, {float(i % 3) * 0.1f, 4, float(i / 3) * 0.1f});
    ASSERT_EQ(Manager::monsters.size(), 40u);
    crowd.Frames(20);
    EXPECT_GT(FarthestFromGround(crowd), 2);  // they are being born, and hang in the air
    crowd.Frames(200);
    EXPECT_NEAR(FarthestFromGround(crowd), 0, 0.1);
    EXPECT_GT(NearestPair(), 0.55f);
    float worst = 0;
    // Looks after each frame, not just at the end, so a short hop or dip counts too; the limit is
    // a little wider than the one for the settled crowd.
    for (int i = 0; i < 500; ++i) crowd.Frames(1), worst = std::max(worst, std::abs(FarthestFromGround(crowd)));
    EXPECT_LT(worst, 0.12f);
    int near = 0;
    for (auto& monster : Manager::monsters) {
        vec3 way = monster->data.entityTranform->Position() - crowd.player->Position();
        // Leaves the height out, so that hills don't lengthen the way.
        near += glm::length(vec3(way.x, 0, way.z)) < 12;
    }
    EXPECT_GT(near, 20);  // the others hang back
}

TEST(Horde, GoesForItsPreyAndElseForThePlayer) {
    engine::TheRandom().Seed(3);
    CrowdWorld crowd;
    crowd.player->SetPosition({0, 0, 20});
    engine::SceneObject* friendly = crowd.world.NewObject("Friend");
    friendly->GetTransform().SetPosition({0, 0, -20});
    for (int i = 0; i < 12; ++i) {
        // The row runs along x at z = 0, midway between the player at z = 20 and the friend at z =
        // -20.
        crowd.Come(i, {float(i) * 2 - 12, 1, 0});
        if (i % 2) Manager::monsters.back()->data.animator->prey = &friendly->GetTransform();
    }
    // Counts within 10 on the ground plane. The two circles don't touch and nobody starts inside
    // either, so a monster is counted only where it has walked to.
    const auto near = [](vec3 place) {
        return std::ranges::count_if(Manager::monsters, [&](const auto& monster) {
            const vec3 way = monster->data.entityTranform->Position() - place;
            return std::hypot(way.x, way.z) < 10;
        });
    };
    crowd.Frames(1000);
    EXPECT_EQ(near({0, 0, 20}), 6);
    EXPECT_EQ(near({0, 0, -20}), 6);
    // Takes the target away from the six that followed it. They now have to cross to the player,
    // some 40 away, hence the longer run.
    engine::DestroyNow(friendly);
    crowd.Frames(1500);
    EXPECT_EQ(near({0, 0, 20}), 12);
}

TEST(Horde, StopsAtWallsAndIsThrownByForces) {
    engine::TheRandom().Seed(2);
    CrowdWorld crowd;
    crowd.player->SetPosition({0, 0, 20});
    auto* wall = crowd.world.NewObject("Wall")->AddComponent<engine::BoxCollider>();
    // 0.4 thick around z = 5, so its near face is at 4.8. It is far wider than the row of
    // monsters, which spans x from -10 to 9.
    wall->SetSize({80, 20, 0.4f});
    wall->GetTransform().SetPosition({0, 0, 5});
    for (int i = 0; i < 20; ++i) crowd.Come(i, {float(i) - 10, 1, 0});
    for (int i = 0; i < 600; ++i) {
        crowd.Frames(1);
        // Checked in each frame, since a monster that slipped through would otherwise be seen only
        // by where it ended.
        for (auto& monster : Manager::monsters) ASSERT_LT(monster->data.entityTranform->Position().z, 4.6f) << i;
    }
    auto& thrown = *Manager::monsters[0];
    float before = thrown.data.entityTranform->Position().y, highest = before;
    // A change of velocity doesn't depend on mass. At 5 upwards and a gravity of 9.81 the rise is
    // 25 / 19.62, about 1.27, which lies within the tolerance below.
    thrown.body.rigid->AddForce({0, 5, 0}, engine::ForceMode::VelocityChange);
    for (int i = 0; i < 100; ++i)
        crowd.Frames(1), highest = std::max(highest, thrown.data.entityTranform->Position().y);
    EXPECT_NEAR(highest - before, 1.2f, 0.4f);
    EXPECT_NEAR(FarthestFromGround(crowd), 0, 0.1);
}

TEST(Horde, HearsTaps) {
    CrowdWorld crowd;
    // Fixes the screen, so that (200, 150) is its middle.
    crowd.world.Get<engine::Graphics>().SetSize(400, 300);
    auto* camera = crowd.world.NewObject("Camera")->AddComponent<engine::Camera>();
    camera->Owner().tag = "MainCamera";
    crowd.player->SetPosition({0, 0, 3});
    crowd.Come(5, {0, crowd.Height({0, 0, 20}), 20}), crowd.Come(6, {3, 0, 20});
    crowd.Frames(5);
    std::string heard;
    MCallback<int64_t> tapped = [&](int64_t id) { heard += std::to_string(id) + " "; };
    Messager::AddMeshAnimator(41, tapped);
    // Aims a little above the monster's position. As the camera looks straight at this point, a
    // tap in the middle of the screen meets monster 5.
    vec3 monster = Manager::monsters[0]->data.entityTranform->Position() + vec3(0, 0.4f, 0);
    camera->GetTransform().SetPosition(monster + vec3(0, 4, -8));
    camera->GetTransform().LookAt(monster);
    auto& input = crowd.world.Get<engine::Input>();
    // The second tap, in a corner, has to hit nothing; together they give exactly one id.
    for (engine::vec2 at : {engine::vec2(200, 150), engine::vec2(5, 5)}) {
        input.FeedTouch(0, engine::TouchPhase::Began, at);
        crowd.Frames(3, 0.007);  // frames without a step between them
        input.FeedTouch(0, engine::TouchPhase::Ended, at);
        crowd.Frames(3);
    }
    EXPECT_EQ(heard, "5 ");
    Messager::RemoveMeshAnimator(41, tapped);
}

#ifdef __SANITIZE_ADDRESS__
// Its header isn't always installed.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                         void (*)(const volatile void*));
// Grows only by allocations made while `counts` is set in the allocating thread.
static size_t allocations = 0;
// Per thread, so that what other threads allocate meanwhile isn't charged to the step.
static thread_local bool counts = false;

TEST(Horde, AllocatesNothingInAnOrdinaryStep) {
    auto given = [](const volatile void*, size_t) { allocations += counts; };
    // Static, so the hook goes in once even if the test is repeated within one process.
    static const bool hooked = __sanitizer_install_malloc_and_free_hooks(given, [](const volatile void*) {});
    ASSERT_TRUE(hooked);
    engine::TheRandom().Seed(3);
    CrowdWorld crowd;
    for (int i = 0; i < 40; ++i) crowd.Come(i, {float(i % 10) * 2 - 10, 1, float(i / 10) * 2 - 10});
    crowd.Frames(200);  // until all lists have their size
    int quiet = 0;
    for (int i = 0; i < 200; ++i) {
        crowd.Frames(1);
        size_t before = allocations;
        counts = true;
        // An extra step called directly, so that the count covers the manager alone and not the
        // rest of the frame.
        Manager::Instance()->EachFixedStep(0.02f);
        counts = false;
        quiet += allocations == before;
    }
    EXPECT_EQ(quiet, 200);
}
#endif

TEST(Horde, OutlivesAHundredThousandRandomEvents) {
    engine::Random random(4);
    CrowdWorld crowd;
    // `made` and `gone` count the messages 36 and 40; `most` is the largest crowd seen at a frame.
    size_t made = 0, gone = 0, most = 0;
    MCallback<Messager::MowData> onMade = [&](Messager::MowData) { ++made; };
    // Scripts answer in the middle of a step, and not always kindly.
    MCallback<int64_t> onGone = [&](int64_t) { ++gone; };
    MCallback<int64_t> onAttack = [&](int64_t id) {
        // Usually names the attacker, but sometimes a random id, which may belong to another
        // monster or to none.
        if (random.Int(0, 3) == 0) crowd.Send(39, {{"id", double(random.Int(0, 2) ? id : random.Int(0, 60))}});
    };
    Messager::AddLuaMowData(36, onMade), Messager::AddMeshAnimator(40, onGone), Messager::AddMeshAnimator(42, onAttack);
    for (int i = 0; i < 100000; ++i) {
        // So few ids make repeats common: spawns meet ids in use, and other messages meet ids that
        // nobody has.
        double id = random.Int(0, 60), skill = random.Int(-20, 20);
        int what = random.Int(0, 100);
        // About 4 in 100 events spawn, some 4000 in all, which is where the bound of 3000 comes
        // from. The data is odd on purpose: the speed may be negative, and minima lie above their
        // maxima.
        if (what < 4)
            crowd.Send(35, {{"id", id},
                            {"modelId", 35102},
                            {"x", random.Float(-900, 900)},
                            {"y", 100},
                            {"z", random.Float(-900, 900)},
                            {"speed", random.Int(-5, 90)},
                            {"backSpeedMin", 5},
                            {"backSpeedMax", 1},
                            {"fightDisMin", 40},
                            {"fightDisMax", 10},
                            {"colliderRatio", 9}});
        else if (what < 60)
            crowd.Send(37, {{"id", id}, {"skillId", skill}});
        else if (what < 63)
            crowd.Send(38, {{"id", id}, {"skillId", skill}});
        else if (what < 67)
            crowd.Send(39, {{"id", id}});
        else
            crowd.Send(random.Int(36, 40), {});
        if (random.Int(0, 20000) == 0) crowd.Send(9527, {});
        if (random.Int(0, 8000) == 0) engine::DestroyNow(&Manager::Player->Owner());  // comes back elsewhere
        // 80 events fall between two frames, 1250 frames in all. Without a player the crowd goes
        // on for a while, as a new one comes only by chance.
        if (i % 80 == 0) {
            if (!Manager::Player && random.Int(0, 9) == 0)
                Manager::Player = &crowd.world.NewObject("PlayerBody")->GetTransform();
            most = std::max(most, Manager::monsters.size());
            crowd.Frames(1);
        }
    }
    EXPECT_GT(made, 3000u);
    EXPECT_GT(most, 10u);
    crowd.Send(9527, {});
    // Holds only after the clearing message above: each monster that was announced has to be
    // reported gone exactly once, whichever way it went.
    EXPECT_EQ(made, gone);
    EXPECT_TRUE(Manager::monsters.empty() && Manager::animators.empty());
    engine::SceneObject& manager = Manager::Instance()->Owner();
    ASSERT_EQ(manager.Children().size(), 2u);
    EXPECT_EQ(manager.Children()[0]->name, "temp_35102");  // the model that waits for the next one
    EXPECT_TRUE(manager.Children()[1]->Children().empty());
    Messager::RemoveLuaMowData(36, onMade), Messager::RemoveMeshAnimator(40, onGone);
    Messager::RemoveMeshAnimator(42, onAttack);
}

#include <gmock/gmock.h>

#include <cmath>
#include <glm/geometric.hpp>

#include "effects/controllers/flights.h"
#include "effects/controllers/ghost_shadow.h"
#include "effects/controllers/lightning_lines.h"
#include "effects/controllers/recorded_paths.h"
#include "effects/controllers/ring_swarm.h"
#include "effects/controllers/self_moving.h"
#include "effects/controllers/weapon_trail.h"
#include "effects/controllers/whirl_weapon.h"
#include "effects/view/range_views.h"
#include "engine/animation/clip_player.h"
#include "engine/base/random.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

/// Controllers of skill effects, each with a few objects and a stepped clock.
namespace {
using engine::Ref;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;

class Controllers : public testing::Test {
protected:
    engine::World world;
    Controllers() { engine::TheRandom().Seed(5); }
    SceneObject* Object(const char* name, vec3 place = vec3(0), SceneObject* parent = nullptr) {
        SceneObject* object = world.NewObject(name, parent);
        object->GetTransform().SetLocalPosition(place);
        return object;
    }
    /// Set up while asleep; it wakes with `Wake`.
    template <class T>
    T* Make(SceneObject* object) {
        object->SetActive(false);
        return object->AddComponent<T>();
    }
    void Frames(int count, double seconds = 0.1) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
};

TEST_F(Controllers, SelfMovingEffectsHitAndEnd) {
    auto* root = Object("effect");
    auto* ball = Object("ball", {0, 0, 0}, root);
    auto* hit = Object("hit", {0, 0, 0}, root);
    auto* target = Object("target", {0, 0, 4});
    auto* flight = Make<Shenglinggong>(root);
    flight->effectTra = &ball->GetTransform(), flight->bombObj = hit;
    flight->target = &target->GetTransform();
    int over = 0;
    flight->overCallback = [&] { ++over; };
    root->SetActive(true);
    EXPECT_FALSE(hit->Active());
    Frames(1);
    ball->GetTransform().SetPosition({0, 0, 3});
    Frames(1);
    EXPECT_TRUE(hit->Active());
    EXPECT_EQ(hit->GetTransform().Position(), vec3(0, 0, 3.5f)) << "half way to the target";
    EXPECT_FALSE(ball->Active());
    Frames(9);
    EXPECT_EQ(over, 0);
    Frames(4);
    EXPECT_GE(over, 1) << "0.3 s after its time";
}

TEST_F(Controllers, CopiesRiseAndHomeIn) {
    auto* root = Object("effect");
    auto* stone = Object("stone", vec3(0), root);
    auto* target = Object("target", {0, 1, 8});
    auto* fan = Make<DubuyaoCtrl>(root);
    fan->effectTra = &stone->GetTransform(), fan->target = &target->GetTransform();
    fan->effectMinCount = fan->effectMaxCount = 4;
    fan->durationTime = 3;
    int over = 0;
    fan->overCallback = [&] { ++over; };
    root->SetActive(true);
    Frames(1);
    EXPECT_EQ(root->Children().size(), 5u) << "the template and four copies";
    auto shown = [&] {
        return std::count_if(root->Children().begin(), root->Children().end(),
                             [](auto* child) { return child->Active(); });
    };
    EXPECT_EQ(shown(), 1) << "one a frame";
    Frames(3);
    EXPECT_EQ(shown(), 4);
    Frames(13);
    EXPECT_EQ(shown(), 0) << "all have arrived";
    Frames(25);
    EXPECT_GE(over, 1) << "whoever waits hears of the end, though its copies ended long before";
}

TEST_F(Controllers, ABladesOwnClipEndsWithItsLeap) {
    auto* blade = engine::Template::FromJson(world,
                                             engine::Json::Parse(R"({"name": "blade", "components": [
        {"type": "engine.ClipPlayer"}, {"type": "AKaMoSi", "effectTra": "Ball", "animation": ".", "startCtrlTime": 0.25}],
        "children": [{"name": "Ball"}]})",
                                                                 ""),
                                             "blade");
    auto* player = engine::Instantiate(*blade->Root())->GetComponent<engine::ClipPlayer>();
    Frames(2);
    EXPECT_TRUE(player->Enabled());
    Frames(2);
    EXPECT_FALSE(player->Enabled());
}

TEST_F(Controllers, PiecesWithoutAWayAreSeen) {
    auto* piece = Object("dragon", vec3(0), Object("root"));
    auto* renderer = piece->AddComponent<engine::MeshRenderer>();
    auto* flight = Make<HeiLongBo>(piece);
    piece->SetActive(true);
    EXPECT_TRUE(renderer->Enabled());
    flight->datas = {{0, {{0, 0, 1}, {0, 0, 2}}}};
    piece->SetActive(false), piece->SetActive(true);
    EXPECT_FALSE(renderer->Enabled()) << "until its first point";
    flight->datas.clear();
    piece->SetActive(false), piece->SetActive(true);
    EXPECT_TRUE(renderer->Enabled());
}

TEST_F(Controllers, WhoFellComesBackOnce) {
    auto* body = Object("body", {15, 20, 0});
    auto* fall = body->AddComponent<VornkeepMonsterDieCtrl>();
    auto place = [&] { return body->GetTransform().Position(); };
    fall->Reset();
    EXPECT_EQ(place(), vec3(15, 20, 0)) << "it hasn't fallen";
    fall->SetFlyInfo();
    Frames(15);
    EXPECT_LT(place().y, 10);
    body->SetActive(false);
    fall->Reset();
    EXPECT_EQ(place(), vec3(15, 20, 0));
    body->GetTransform().SetPosition({1, 2, 3});
    fall->Reset();
    EXPECT_EQ(place(), vec3(1, 2, 3));
}

TEST_F(Controllers, DontFollowATargetIntoItsPool) {
    auto* root = Object("effect");
    auto* stone = Object("stone", vec3(0), root);
    auto* target = Object("target", {0, 1, 8});
    auto* fan = Make<DubuyaoCtrl>(root);
    fan->effectTra = &stone->GetTransform(), fan->target = &target->GetTransform();
    fan->effectMinCount = fan->effectMaxCount = 1;
    root->SetActive(true);
    Frames(9);
    target->SetActive(false);
    target->GetTransform().SetPosition({90, 0, 0});
    Frames(9);
    for (auto* copy : root->Children()) EXPECT_LT(copy->GetTransform().Position().x, 4) << copy->name;
    EXPECT_FALSE(fan->target);
}

TEST_F(Controllers, BouncesLoseHalfTheirSpeed) {
    auto* root = Object("effect");
    auto* ball = Object("ball", vec3(0), root);
    auto* bounce = Make<WendiniCtrl>(root);
    bounce->effectTra = &ball->GetTransform();
    bounce->durationTime = 100;
    bounce->getMapHeightFunc = [](float, float, float) { return 0.0f; };
    root->SetActive(true);
    float highest = 0;
    bool wasDown = false;
    for (int i = 0; i < 400; ++i) {
        Frames(1, 0.01);
        vec3 place = ball->GetTransform().Position();
        EXPECT_GT(place.y, -0.01f) << "never in the ground";
        wasDown = wasDown || !bounce->isDown;
        if (wasDown) highest = std::max(highest, place.y);
    }
    EXPECT_TRUE(wasDown);
    EXPECT_LT(highest, 0.6f);
    EXPECT_NEAR(ball->GetTransform().Position().z, 16.7f, 4);
}

TEST_F(Controllers, LightningRunsBetweenItsEnds) {
    auto* start = Object("start", {1, 1, 0});
    auto* target = Object("target", {1, 1, 6});
    auto* bolt = Object("bolt");
    auto* line = bolt->AddComponent<engine::LineRenderer>();
    auto* lightning = bolt->AddComponent<ZhangXinLei>();
    Frames(1);
    EXPECT_FALSE(line->Enabled()) << "no ends, no line";
    lightning->start = &start->GetTransform(), lightning->target = &target->GetTransform();
    Frames(1);
    ASSERT_EQ(line->PointCount(), 5);
    EXPECT_EQ(line->Point(0), vec3(1, 1, 0));
    EXPECT_EQ(line->Point(4), vec3(1, 1, 6));
    vec3 middle = line->Point(2);
    world.clock.timeScale = 0;
    Frames(1);
    EXPECT_EQ(line->Point(2), middle) << "a paused game keeps its shape";
    world.clock.timeScale = 1;
    lightning->detail = 0;
    for (float way : {lightning->displacement, 0.0f, INFINITY, NAN}) {
        lightning->displacement = way;
        Frames(1);
        EXPECT_LE(line->PointCount(), 1025) << "no detail at all has an end, too: " << way;
    }
    target->SetActive(false);
    Frames(1);
    target->SetActive(true);
    Frames(1);
    EXPECT_FALSE(line->Enabled()) << "a lost end is lost";
}

TEST_F(Controllers, ArcsLandAndVolleysSpread) {
    EXPECT_EQ(BezierUtil::GetBezierList({0, 0, 0}, {0, 2, 5}, {0, 0, 10}, 10, true).size(), 11u);
    auto* root = Object("effect");
    auto* ball = Object("ball", vec3(0), root);
    auto* hit = Object("hit", vec3(0), root);
    auto* arc = Make<BezierPathCtrl>(root);
    arc->flyEffect = &ball->GetTransform(), arc->bombEffect = hit, arc->targetPos = {0, 0, 10}, arc->flyTime = 1;
    int landed = 0;
    arc->action = [&] { ++landed; };
    root->SetActive(true);
    float top = 0;
    for (int i = 0; i < 9; ++i) Frames(1), top = std::max(top, ball->GetTransform().Position().y);
    EXPECT_NEAR(top, 1, 0.1f);
    EXPECT_EQ(landed, 0);
    Frames(3);
    EXPECT_EQ(landed, 1);
    EXPECT_LT(glm::distance(hit->GetTransform().Position(), vec3(0, 0, 10)), 0.01f);
    // As the effect view does: it flies as soon as it is enabled, then is told where to.
    root->SetActive(false), root->SetActive(true);
    arc->targetPos = {0, 0, -10}, arc->SetFly();
    EXPECT_EQ(landed, 1) << "it hadn't begun to move";
    Frames(2);
    const vec3 there = ball->GetTransform().Position();
    arc->SetFly();
    EXPECT_EQ(ball->GetTransform().Position(), there);
    EXPECT_EQ(landed, 2) << "who waits for the flight that is broken off must hear of it";
    EXPECT_FALSE(hit->Active());
    Frames(12);
    EXPECT_EQ(landed, 3);
    // From one end to the next.
    arc->action = [&, arc] {
        if (++landed < 6) arc->SetFly();
    };
    arc->SetFly();
    Frames(2), arc->SetFly();
    EXPECT_EQ(landed, 4);
    Frames(30);
    EXPECT_EQ(landed, 6);
    EXPECT_LT(glm::distance(hit->GetTransform().Position(), vec3(0, 0, -10)), 0.01f);
    EXPECT_LT(glm::distance(hit->GetTransform().Position(), vec3(0, 0, -10)), 0.01f);

    auto* bow = Object("bow");
    auto* volley = Make<MultipleArrowsCtrl>(bow);
    for (int i = 0; i < 5; ++i) volley->effectObjs.push_back(Object("arrow", vec3(0), bow));  // fewer than asked for
    for (int i = 0; i < 8; ++i) volley->pathDatas.push_back({i, float(i * 10), 1});
    volley->isOpenOnce = true;
    bow->SetActive(true);
    Frames(2);
    std::map<int, int> headings;
    for (auto& arrow : volley->effectObjs) {
        EXPECT_TRUE(arrow->Active());
        ++headings[int(std::lround(arrow->GetTransform().LocalEuler().y))];
    }
    EXPECT_GE(headings.size(), 4u);
}

TEST_F(Controllers, ShowersReuseTheirMeteors) {
    auto* sky = Object("sky");
    auto* stone = Object("stone", vec3(0), sky);
    auto* shower = Make<YunShiYu>(sky);
    shower->obj = stone;
    stone->SetActive(false);
    sky->SetActive(true);
    EXPECT_GE(sky->Children().size(), 3u) << "the first wave at once";
    Frames(10);
    size_t made = sky->Children().size() - 1;
    EXPECT_GE(made, 5u);
    EXPECT_LE(made, 10u);
    shower->lowCount = shower->greaterCount = 5;
    shower->StartPlay();
    Frames(10);
    EXPECT_EQ(sky->Children().size() - 1, made);
}

TEST_F(Controllers, WeaponTrailsKeepTheirSlots) {
    std::vector<XWeaponTrail*> trails;
    for (int i = 0; i < 3; ++i) {
        auto* blade = Object("blade", {float(i) * 10, 0, 0});
        auto* trail = Make<XWeaponTrail>(Object("trail", vec3(0), blade));
        trail->PointStart = &Object("base", vec3(0), blade)->GetTransform();
        trail->PointEnd = &Object("tip", {0, 1, 0}, blade)->GetTransform();
        trail->Granularity = 200;
        trail->Activate();
        trails.push_back(trail);
    }
    auto* manager = XWeaponTrailManager::instance();
    for (int i = 0; i < 10; ++i) {
        for (auto* trail : trails) trail->Owner().Parent()->GetTransform().Translate({0, 0, 0.5f});
        Frames(1, 0.02);
    }
    ASSERT_EQ(manager->Count(), 3);
    auto length = [&](XWeaponTrail* trail) {
        auto& points = manager->Ribbon(trail->index)->data.positions;
        return glm::distance(points[1], points[points.size() - 2]);
    };
    EXPECT_EQ(manager->Ribbon(0)->data.positions.size(), 360u) << "120 samples at most";
    EXPECT_NEAR(length(trails[2]), 4.5f, 0.3f);
    trails[0]->Deactivate();
    Frames(1, 0.02);
    EXPECT_EQ(trails[2]->index, 0) << "the last one took the free slot";
    EXPECT_NEAR(length(trails[2]), 4.5f, 0.5f) << "with its history";
    trails[1]->Deactivate(), trails[1]->Activate();
    Frames(1, 0.02);
    EXPECT_EQ(manager->Count(), 2);
    trails[2]->StopSmoothly(0.2f);
    Frames(5, 0.02);
    EXPECT_LT(length(trails[2]), 3);
    Frames(8, 0.02);
    EXPECT_FALSE(trails[2]->Owner().Active());
    EXPECT_EQ(manager->Count(), 1);
}

/// A box reaches from its owner forwards, however large that is.
TEST_F(Controllers, WarningAreasBeginAtTheirOwner) {
    for (float size : {1.0f, 2.0f}) {
        auto* golem = Object("golem", {5, 0, 0});
        golem->GetTransform().SetLocalScale(vec3(size));
        auto* area = Object("area", vec3(0), golem);
        SkillUtility::SetAreaPositionRotateScale(SkillUtility::AREA_CUBE, *area, 6, 2);
        auto& place = area->GetTransform();
        EXPECT_LT(glm::distance(place.PointToWorld({0, 0, -0.5f}), vec3(5, 0.2f * size, 0)), 1e-4f);
        EXPECT_LT(glm::distance(place.PointToWorld({0, 0, 0.5f}), vec3(5, 0.2f * size, 6)), 1e-4f);
    }
}

TEST_F(Controllers, SwarmsFlyIntoOnePoint) {
    auto* root = Object("swarm");
    auto* swarm = Make<Framework::EffectXiFengCi>(root);
    swarm->totalCount = 10, swarm->initPerFrame = 4, swarm->radius = 1, swarm->angle = 45, swarm->speed = 4;
    swarm->xifengciDatas = {{0, 90, 2}, {90, 180, 3}};
    swarm->isOpenFadeOut = true;
    swarm->matAlphaOutDatas = {{0, 0.2f, 0, 255, false, true}, {0, 0.1f, 0, 0.5f, true}};
    root->GetTransform().SetEuler({0, 90, 0});
    root->SetActive(true);
    auto released = [&] {
        return std::count_if(swarm->propertyPos.begin(), swarm->propertyPos.end(),
                             [](auto& p) { return p != engine::vec4(0); });
    };
    for (int expected : {4, 8, 10}) {
        Frames(1, 0.05);
        EXPECT_EQ(swarm->propertyPos.size(), 10u);
        EXPECT_EQ(released(), expected);
    }
    EXPECT_EQ(root->GetTransform().LocalPosition().y, 2) << "the first rule that fits";
    Frames(1, 0.05);
    EXPECT_GT(swarm->propertyAlpha[0], 0.5f);
    Frames(20, 0.05);
    for (auto& place : swarm->propertyPos) EXPECT_LT(glm::distance(vec3(place), vec3(0, 0, 1)), 1e-3f);
    EXPECT_EQ(Framework::EffectXiFengCi::LookAt(vec3(0), {0, 0, 3}, {0, 0, 1}), engine::vec4(1, 0, 0, 0));
}

TEST_F(Controllers, AfterimagesComeFadeAndAreUsedAgain) {
    auto* hero = Object("hero");
    Object("body", vec3(0), hero)->AddComponent<engine::MeshRenderer>();
    auto* ghost = hero->AddComponent<GhostShadow>();
    Frames(1);
    ghost->Open();
    auto copies = [&] { return world.ActiveScene().Roots().size() - 1; };
    Frames(1);
    EXPECT_EQ(copies(), 1u) << "one at once";
    Frames(12);
    EXPECT_NEAR(int(copies()), 4, 1) << "used again after 0.3 s";
    ghost->Close();
    Frames(5);
    for (auto* root : world.ActiveScene().Roots()) EXPECT_EQ(root->Active(), root == hero);
    Frames(210);
    EXPECT_EQ(copies(), 0u) << "20 s later they are gone";
}

TEST_F(Controllers, WhirlsShowTheWeaponPointByPoint) {
    auto* root = Object("whirl");
    auto* whirl = Make<PilihuixuanzhanCtrl>(root);
    for (int i = 0; i < 3; ++i) Object(("point" + std::to_string(i)).c_str(), vec3(0), root);
    root->SetActive(true);
    whirl->Open(7, Object("sword"));
    Frames(1, 0.05);
    EXPECT_EQ(root->Find("point0")->Children().size(), 1u);
    Frames(6, 0.05);
    EXPECT_FALSE(whirl->isOpen) << "all points have had theirs";
    EXPECT_FALSE(root->Find("point2")->Active());
    whirl->Open(0, nullptr);
    Frames(1);
    EXPECT_EQ(whirl->modelId, 0);
}
}  // namespace

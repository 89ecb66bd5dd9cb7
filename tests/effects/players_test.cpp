#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "effects/components/character_alpha_ctrl.h"
#include "effects/components/mat_alpha_out.h"
#include "effects/components/material_render_params.h"
#include "effects/components/motion.h"
#include "effects/components/small_effects.h"
#include "effects/components/sorting.h"
#include "effects/players/custom_players.h"
#include "effects/players/lightweight_particles.h"
#include "engine/graphics/light.h"
#include "engine/scene/world.h"

/// Components that play values over time, and such that set something and put it back.
namespace {
using engine::Curve;
using engine::vec3;

class Players : public testing::Test {
protected:
    engine::World world;
    engine::SceneObject* object = world.NewObject("effect");
    void Frames(int count, double seconds = 0.1) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
};

struct Recorder : Framework::WaitAgaindUpdate {
    std::vector<std::pair<float, float>> runs;
    void Run() override { runs.push_back({LoopPart(), RunningPart()}); }
};

TEST_F(Players, TheClockWaitsRunsAndPauses) {
    Recorder clock;
    clock.m_Delay = 0.5f, clock.m_Interval = 0.25f;
    clock.OnUpdate(0);  // starts it
    for (int i = 0; i < 8; ++i) clock.OnUpdate(0.25f);
    EXPECT_THAT(clock.runs,
                testing::ElementsAre(testing::Pair(0, 0), testing::Pair(0.25f, 0.25f), testing::Pair(0.5f, 0.5f),
                                     testing::Pair(0.75f, 0.75f), testing::Pair(0.25f, 0.25f)));
    Recorder uneven;
    uneven.OnUpdate(0);
    for (int i = 0; i < 7; ++i) uneven.OnUpdate(0.3f);
    EXPECT_GT(uneven.runs.back().second, 1) << "the running time goes on through the loops";
    EXPECT_LT(uneven.runs.back().first, 1);
}

TEST_F(Players, LightsAndPlacesEndWithTheirLastValues) {
    auto* light = object->AddComponent<engine::Light>();
    object->SetActive(false);
    auto* player = object->AddComponent<Framework::CustomPlayLight>();
    player->m_Looping = false, player->m_LifeTime = 0.5f;
    player->isOpenIntensity = true, player->initIntensity = 1, player->valuesIntensity = Curve::Line(0, 0, 1, 2);
    auto* mover = object->AddComponent<Framework::CustomPlayTransform>();
    mover->isOpenPosition = true, mover->valuesPositionX = Curve::Line(0, 0, 1, 4);
    mover->m_Looping = false;
    object->SetActive(true);
    Frames(3);
    EXPECT_NEAR(light->intensity, 2.2f, 0.01f);
    Frames(20);
    EXPECT_EQ(light->intensity, 3);
    EXPECT_EQ(object->GetTransform().LocalPosition().x, 4);
    object->SetActive(false);
    EXPECT_EQ(light->intensity, 1) << "stopped, it shows its beginning";
}

TEST_F(Players, LightweightParticles) {
    auto* renderer = object->AddComponent<engine::MeshRenderer>();
    object->SetActive(false);
    auto* system = object->AddComponent<LightweightParticleSystem>();
    system->meshRenderer = renderer;
    system->delay = 0.25f, system->lifeTime = 1;
    system->useTintColorNode = true;
    system->TintColorNodes = {{{1, 0, 0, 1}, 0, true}, {{0, 0, 1, 1}, 1, false}};
    object->SetActive(true);
    Frames(2);
    EXPECT_FALSE(renderer->Enabled()) << "the delay";
    Frames(5);
    EXPECT_TRUE(renderer->Enabled());
    engine::PropertyBlock block;
    renderer->GetValues(block);
    engine::Color tint = block.GetColor("_TintColor");
    EXPECT_GT(tint.r, tint.b) << "still nearer to red";
    EXPECT_GT(tint.b, 0.05f);
    Frames(12);
    EXPECT_FALSE(renderer->Enabled()) << "over";
}

TEST_F(Players, FadesInSteps) {
    auto* renderer = object->AddComponent<engine::MeshRenderer>();
    renderer->SetSharedMaterial(engine::Material::Make("SRP/Effect/Particle"));
    object->SetActive(false);
    auto* fade = object->AddComponent<MatAlphaOut>();
    fade->type = MatAlphaOut::MatAlphaOutType::MeshRenderer;
    fade->matAlphaOutDatas = {{0.1f, 0.2f, 255, 0, false, true}, {0, 0.1f, 0, 0.5f, false}};
    auto alpha = [&] { return renderer->SharedMaterial()->GetColor("_Color").a; };
    object->SetActive(true);
    Frames(2);
    EXPECT_NEAR(alpha(), 0, 0.51f);
    Frames(6);
    EXPECT_NEAR(alpha(), 0.5f, 0.01f);
    object->SetActive(false);
    EXPECT_EQ(alpha(), 1) << "as the pool wants it";
}

TEST_F(Players, StencilAndOrderComeBack) {
    auto* renderer = object->AddComponent<engine::MeshRenderer>();
    renderer->SetSharedMaterial(engine::Material::Make("SRP/Effect/Particle"));
    renderer->sortingOrder = 5;
    auto* params = object->AddComponent<MaterialRenderParams>();
    params->setShaderParam(9, 3, -1, 7);
    auto* material = renderer->SharedMaterial();
    EXPECT_EQ(renderer->sortingOrder, 9);
    EXPECT_EQ(material->GetFloat("_Stencil"), 3);
    EXPECT_EQ(material->GetFloat("_StencilComp"), 8) << "-1 leaves it";
    params->ResetParams();
    EXPECT_EQ(renderer->sortingOrder, 5);
    EXPECT_EQ(material->GetFloat("_Stencil"), 0);
    EXPECT_EQ(material->GetFloat("_StencilReadMask"), 255);
}

TEST_F(Players, OrdersOnTheInterface) {
    struct Case {
        int sortIndex;
        bool own;
        int index, expected;
    };
    for (Case one : {Case{20005, false, 30000, 30005}, Case{100, false, 30000, 100}, Case{100, true, 30000, 30007}}) {
        auto* part = world.NewObject("part");
        auto* renderer = part->AddComponent<engine::MeshRenderer>();
        renderer->sortingOrder = 7;
        part->SetActive(false);
        auto* anchor = part->AddComponent<UiSortingAnchor>();
        anchor->sortIndex = one.sortIndex, anchor->isUseStartOrder = one.own;
        part->SetActive(true);
        anchor->SetSortingOrder(one.index);
        EXPECT_EQ(renderer->sortingOrder, one.expected);
    }
}

TEST_F(Players, ParticlesFlyToTheirGoal) {
    object->SetActive(false);
    auto* system = object->AddComponent<engine::ParticleSystem>();
    system->bursts = {{0, 5}}, system->life = {9, 9}, system->shape = engine::ParticleSystem::Shape::Sphere;
    auto* fly = object->AddComponent<ParticleFly>();
    fly->targetPosition = vec3(0, 0, 3), fly->speed = 5, fly->delay = 0.5f;
    object->SetActive(true);
    Frames(5);
    EXPECT_EQ(system->ParticleCount(), 5);
    EXPECT_LT(system->GetBounds().max.z, 0.6f + 1) << "not yet";
    Frames(10);
    EXPECT_EQ(system->ParticleCount(), 0) << "they arrived";
}
}  // namespace

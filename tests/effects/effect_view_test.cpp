#include "effects/view/effect_view.h"

#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "core/utility/scene_helpers.h"
#include "effect_world.h"
#include "effects/view/scene_effect_view.h"
#include "effects/view/screen_effect_view.h"
#include "engine/animation/clip_player.h"
#include "engine/graphics/mesh_renderer.h"

namespace ZQ::FwGame {
namespace {
using testing::ElementsAre;
using testing::HasSubstr;
using Type = EffectView::EffectMountType;

class EffectViewTest : public EffectWorld {
protected:
    EffectViewTest() {
        Effect("spark", R"({"name": "spark"})");
        Effect("tail", R"({"name": "tail", "components": [{"type": "DelayCloseEffect", "delayCloseTime": 0.3}],
                          "children": [{"name": "body", "components": [{"type": "engine.MeshRenderer"}]}]})");
        Build();
    }
    size_t Live() { return view->effects.size(); }
};

TEST_F(EffectViewTest, TheyWaitPlayAndGoBackToTheirPool) {
    Transform* instance = Play("a", "duration = '0.25', instanceId = '7'");  // as freely as scripts write
    ASSERT_TRUE(instance);
    EXPECT_EQ(view->GetEffect(7), instance);
    EXPECT_EQ(Play("late", "delay = 0.15, duration = 0.1"), nullptr);
    Frames(2);
    EXPECT_TRUE(view->GetEffectByKey("late")) << "it came after its delay";
    EXPECT_THAT(ended, ElementsAre());
    Frames(1);
    EXPECT_THAT(ended, ElementsAre("a7", "late0"));
    EXPECT_EQ(Live(), 0u);
    EXPECT_EQ(Parked(), 2u);
    instance = Play("b", "duration = 0");
    EXPECT_EQ(view->GetEffectByKey("b"), instance) << "an endless one";
    EXPECT_EQ(Parked(), 1u) << "out of the pool";
    Frames(50);
    EXPECT_EQ(Live(), 1u);
    view->StopEffect("b");
    EXPECT_EQ(Live(), 0u);
    Play("c", "delay = 5");
    view->StopEffect("c");
    EXPECT_EQ(ended.back(), "c0") << "scripts hear of those that never began";
}

TEST_F(EffectViewTest, StayWhenWhatTheyHangOnGoes) {
    Transform* instance = Play("a", "mountType = 1, bone = 'hand', position = { x = 0, y = 1, z = 0 }");
    Transform* other = Play("b", "mountType = 3, position = { x = 0, y = 1, z = 0 }");
    view->LeavePart(hand->GetTransform());
    hand->SetParent(nullptr);
    hand->GetTransform().SetPosition({50, 0, 0});  // somebody else's now
    EXPECT_TRUE(instance->IsChildOf(&agent->GetTransform()));
    hand = game.world.NewObject("hand", agent);
    hand->GetTransform().SetLocalPosition({0, 2, 0});
    view->HangAgain();
    EXPECT_EQ(instance->Position(), vec3(0, 3, 0));
    EXPECT_EQ(instance->Parent(), &hand->GetTransform());
    EXPECT_EQ(other->Position(), vec3(0, 1, 0));
}

TEST_F(EffectViewTest, MountTypes) {
    agent->GetTransform().SetPosition({10, 0, 0});
    agent->GetTransform().SetEuler({0, 90, 0});
    struct Case {
        Type type;
        const char* more;
        vec3 there, afterMove;  // the agent then stands at x = 20 and looks ahead again
    };
    const Case cases[] = {
        {Type::Local, "position = { x = 0, y = 0, z = 1 }", {11, 0, 0}, {11, 0, 0}},
        {Type::FollowBone, "bone = 'hand', position = { x = 0, y = 1, z = 0 }", {10.5f, 2.5f, 0}, {20, 2.5f, 0.5f}},
        {Type::FollowPosition, "position = { x = 0, y = 0, z = 1 }", {11, 0, 0}, {21, 0, 0}},
        {Type::FollowPositionAndRotation, "position = { x = 0, y = 0, z = 1 }", {11, 0, 0}, {20, 0, 1}},
        {Type::World, "position = { x = 1, y = 2, z = 3 }", {1, 2, 3}, {1, 2, 3}},
        {Type::FollowBoneHeight, "bone = 'hand'", {10, 1.5f, 0}, {20, 1.5f, 0}},
        {Type::FollowBone,
         "bone = 'none', keepWorldPos = true, position = { x = 5, y = 0, z = 0 }",
         {5, 0, 0},
         {20, 0, -5}},
    };
    std::vector<Transform*> all;
    for (const Case& one : cases) {
        all.push_back(Play("k", "mountType = " + std::to_string(int(one.type)) + ", " + one.more));
        ASSERT_TRUE(all.back());
        EXPECT_LT(glm::distance(all.back()->Position(), one.there), 0.01f) << int(one.type) << " " << one.more;
    }
    agent->GetTransform().SetPosition({20, 0, 0});
    agent->GetTransform().SetEuler({0, 0, 0});
    Frames(1);
    for (size_t i = 0; i < all.size(); ++i)
        EXPECT_LT(glm::distance(all[i]->Position(), cases[i].afterMove), 0.01f)
            << int(cases[i].type) << " " << cases[i].more;
    view->HideEffect();
    EXPECT_FALSE(all[0]->Owner().Active());
    EXPECT_TRUE(all[4]->Owner().Active()) << "what stands in the world stays";
    view->ShowEffect();
    EXPECT_FALSE(all[0]->Owner().Active()) << "local ones stay hidden to their end";
    EXPECT_TRUE(all[1]->Owner().Active());
}

TEST_F(EffectViewTest, DelayedCloseAndFreeze) {
    auto* tail = view->PlayEffect("t", Table("{ effect = 'tail', path = 'tail' }"));
    ASSERT_TRUE(tail);
    SceneObject* body = tail->Owner().Find("body");
    view->StopEffect("t");
    EXPECT_FALSE(body->Active());
    EXPECT_EQ(Live(), 1u);
    Frames(2);
    EXPECT_EQ(Live(), 1u);
    Frames(2);
    EXPECT_EQ(Live(), 0u) << "endless ones, too, after their delay";
    EXPECT_EQ(view->PlayEffect("t", Table("{ effect = 'tail', path = 'tail' }")), tail);
    EXPECT_TRUE(body->Active()) << "from the pool it comes out like new";
    view->StopEffect("t");
    view->StopEffect("t");
    EXPECT_EQ(Live(), 0u) << "the second stop doesn't wait";

    Play("frozen", "duration = 0.3, freezeWithAnimator = true");
    Play("free", "duration = 0.3");
    view->FrameFreeze(0.5f);
    Play("later", "delay = 0.1, duration = 0.1, freezeWithAnimator = true");
    Frames(4);
    EXPECT_THAT(ended, testing::Contains("free0"));
    EXPECT_EQ(Live(), 2u);
    EXPECT_EQ(view->GetShowEffectMaxDurationTime(), 5) << "one hasn't begun";
    Frames(8);
    EXPECT_EQ(Live(), 0u);

    Play("hidden", "duration = 0.3, freezeWithAnimator = true");
    view->FrameFreeze(0.5f);
    view->Owner().SetActive(false);
    Frames(1);
    view->Owner().SetActive(true);
    Frames(6);
    EXPECT_EQ(Live(), 0u) << "frozen for ever with an owner that was hidden meanwhile";
}

TEST_F(EffectViewTest, QueuedOnesArriveReady) {
    Transform* arrived = nullptr;
    vec3 place(0);
    view->PlayEffect("q", Table("{ effect = 'spark', path = 'spark', isAsync = true, mountType = 1, bone = 'hand' }"),
                     [&](Transform* instance) { arrived = instance, place = instance->Position(); });
    for (int i = 0; i < 2000 && !arrived; ++i) usleep(100), Frames(1, 0.001);
    ASSERT_TRUE(arrived);
    EXPECT_EQ(place, hand->GetTransform().Position());
    EXPECT_TRUE(arrived->Owner().Active());
    view->StopEffect("q");
    EXPECT_FALSE(arrived->Owner().Active()) << "parked";
    bool called = false;
    view->PlayEffect("gone", Table("{ effect = 'spark', path = 'spark', isAsync = true }"),
                     [&](Transform*) { called = true; });
    view->StopEffect("gone");
    Frames(50, 0.001);
    EXPECT_FALSE(called);
    EXPECT_EQ(Live(), 0u);
}

TEST_F(EffectViewTest, CallbacksMayPlayAndStop) {
    int plays = 0;
    view->onDestroyEffect = [&](const std::string& key, int64_t) {
        view->StopEffect(key);  // it has ended already
        if (++plays < 10) Play("again", "duration = 0.1");
    };
    Play("first", "duration = 0.1");
    Play("other", "duration = 0.1");
    Frames(20);
    EXPECT_GE(plays, 10);
    EXPECT_EQ(Live(), 0u);
    view->onDestroyEffect = [&](const std::string&, int64_t) { view->DestroyAllEffect(); };
    for (int i = 0; i < 5; ++i) Play("x");
    view->StopEffect("x");
    EXPECT_EQ(Live(), 0u);
}

TEST_F(EffectViewTest, BadDescriptionsAreNamed) {
    EXPECT_EQ(view->PlayEffect("none", Table("{ effect = 'spark', duration = 0.1 }")), nullptr);
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("Effect resources data error! {spark, }")));
    EXPECT_EQ(Live(), 1u) << "scripts wait for its end";
    Frames(2);
    EXPECT_THAT(ended, ElementsAre("none0"));
    EXPECT_EQ(view->PlayEffect("missing", Table("{ effect = 'x', path = 'nowhere' }")), nullptr);
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("effectTrans is null,missing")));
}

TEST_F(EffectViewTest, OwnersThatDie) {
    Play("a", "mountType = 1, bone = 'hand'");
    Play("b", "mountType = 4");
    Transform* c = Play("c", "mountType = 1, bone = 'hand', duration = 2");
    EXPECT_EQ(view->GetShowEffectMaxDurationTime(), 2);
    view->SetShowEffectParentToPositionRoot();
    engine::DestroyNow(agent);
    ASSERT_TRUE(c->Alive()) << "it hung on the position root by then";
    Frames(3);
    engine::Ref<Transform> last = c;
    engine::DestroyNow(owner);
    EXPECT_EQ(ended.size(), 3u);
    EXPECT_FALSE(last);
    Frames(3);
}

TEST_F(EffectViewTest, WhatHasntBegunHoldsTheOthersBack) {
    Transform* first = Play("first", "mountType = 1, bone = 'hand'");
    Play("late", "mountType = 1, bone = 'hand', delay = 0.1");
    Transform* last = Play("last", "mountType = 1, bone = 'hand'");
    view->SetShowEffectParentToPositionRoot();
    Frames(2);
    auto stays = [&](Transform* instance) { return !instance->IsChildOf(&hand->GetTransform()); };
    EXPECT_TRUE(stays(first));
    EXPECT_TRUE(stays(view->GetEffectByKey("late"))) << "as soon as it is there";
    EXPECT_FALSE(stays(last));
}

TEST_F(EffectViewTest, ScreenLayers) {
    auto* screen = owner->AddComponent<ScreenEffectView>();
    screen->Initialize();
    auto play = [&](const char* key, const std::string& more) {
        return screen->PlayEffect(key, Table("{ effect = 'spark', path = 'spark', " + more + " }"));
    };
    EXPECT_TRUE(play("base", "priority = -1"));
    EXPECT_FALSE(play("other", "priority = -1")) << "the basic layer is taken";
    EXPECT_TRUE(play("hurt", "priority = 2, fadeinTime = 0.1, fadeoutTime = 0.2, lastTime = 0.2"));
    EXPECT_FALSE(play("weak", "priority = 1"));
    EXPECT_TRUE(play("equal", "priority = 2, fadeinTime = 0.1, fadeoutTime = 0.2, lastTime = 0.2"));
    EXPECT_THAT(ended, ElementsAre("hurt0"));
    Frames(4);
    EXPECT_TRUE(screen->additiveLayer) << "it fades out";
    Frames(4);
    EXPECT_FALSE(screen->additiveLayer);
    EXPECT_FALSE(play("late", "priority = 2, delay = 1"));
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("Invalid screen effect! late")));
    screen->KillAllEffect();
    EXPECT_FALSE(screen->basicLayer);
}

TEST_F(EffectViewTest, ScriptsAskCurvesForTheirValues) {
    owner->AddComponent<Utility::AnimationData>()->curve = engine::Curve::Line(0, 1, 1, 3);
    game.Lua().lua()->Globals().Set("owner", owner);
    const char* ask = "return engine.Curve.Evaluate(SkillUtility.GetCurve(owner), 0.5)";
    EXPECT_EQ(game.Lua().lua()->DoString(ask).at(0).Number(), 2);
}

TEST_F(EffectViewTest, ScreenEffectsFadeInTheirOwnColours) {
    auto* renderer = owner->AddComponent<engine::MeshRenderer>();
    renderer->SetSharedMaterial(engine::Material::Make("SRP/Effect/Particle"));
    renderer->OwnMaterial()->SetColor("_TintColor", {1, 1, 1, 0.5f});
    auto alpha = [&] { return renderer->SharedMaterial()->GetColor("_TintColor").a; };
    auto* fade = owner->AddComponent<EffectFade>();
    fade->Play(1, 0, 0.2f);
    Frames(4);
    EXPECT_EQ(alpha(), 0);
    owner->SetActive(false);
    EXPECT_EQ(alpha(), 0.5f) << "whoever gets the instance next";
    owner->SetActive(true);
    fade->Play(0, 1, 0);
    EXPECT_EQ(alpha(), 0.5f);
}

TEST_F(EffectViewTest, AnotherLightWhileASkillPlays) {
    auto* root = game.world.NewObject("root");
    SceneObject* place = root;
    for (const char* name : {"light", "mainlight", "Directional light"}) place = game.world.NewObject(name, place);
    auto* sun = place->AddComponent<engine::Light>();
    sun->intensity = 2;
    auto* clip = new engine::ClipAsset;
    clip->name = "dark";
    clip->clip.length = 1;
    clip->clip.curves = {
        {.property = "SceneEffectView.sceneEffectData.mainLightIntensity", .times = {0, 1}, .values = {1, 0}},
        {.property = "SceneEffectView.sceneEffectData.mainLightColor.g", .times = {0}, .values = {0.25f}}};
    root->AddComponent<engine::ClipPlayer>()->AddClip(clip, "dark");
    auto* light = root->AddComponent<SceneEffectView>();
    light->sceneEffectDatas = {{.needMainLight = true, .mainLightIntensity = 1}};
    sun->intensity = 0.6f;  // night fell after the level had come
    light->PlayEffect("dark", 0);
    Frames(5);
    EXPECT_NEAR(sun->intensity, 0.5f, 0.11f) << "the clip moves the preset";
    EXPECT_EQ(sun->color.g, 0.25f);
    light->PlayEffect("", 0);
    light->StopEffect();
    EXPECT_EQ(sun->intensity, 0.6f) << "as before the first of the two";
    EXPECT_EQ(sun->color.g, 1);
    Frames(3);
    EXPECT_EQ(sun->intensity, 0.6f);
}
}  // namespace
}  // namespace ZQ::FwGame

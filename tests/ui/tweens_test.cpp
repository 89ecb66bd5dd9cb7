/*
 * Runs tweens over frames of chosen length and compares the places they reach with numbers worked
 * out by hand. Mover makes the usual subject, a box going in local x from 0 to 100 in one second
 * at an even pace, so that half a second is 50. Seconds advances the world and Reach reads the
 * rounded x. Groups, tweens of other values and a move between two objects are checked against the
 * same kind of simple fractions.
 */
#include "ui/controls/tweens.h"

#include "engine/tween/world_tweens.h"
#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct TweensTest : InterfaceTest {
    PositionTween* Mover(TweenPlayType style, float delay = 0) {
        auto* tween = Box("mover", {0, 0, 10, 10})->AddComponent<PositionTween>();
        tween->SetToPos(100, 0, 0);
        // ResetTween puts the box on its start, local x 0, so Reach has a known value while a
        // delay runs.
        tween->ResetTween();
        tween->_curve = Ease::Linear, tween->_duration = 1, tween->_delay = delay, tween->_style = style;
        return tween;
    }
    void Seconds(float seconds) {
        for (int i = 0; i < int(seconds * 4 + 0.5f); ++i) Frame(0.25);
    }
    static float Reach(const BaseTween& tween) { return std::round(tween.GetTransform().LocalPosition().x); }
};

TEST_F(TweensTest, StylesDecideWhereTheTargetGoes) {
    struct Case {
        TweenPlayType style;
        bool loop, told;            // told: onComplete is set
        std::vector<float> places;  // after each half second
        int completions;
    };
    // Yoyo without a loop counts there and back as one run, so it completes once, after 2 seconds.
    // Reset returns to 0 at the end unless onComplete is set, in which case the target stays at
    // 100. The looped cases report no completion: Normal starts again from 0 each second, and
    // Incremental adds 100 to where the last lap ended.
    const Case cases[] = {
        {TweenPlayType::Normal, false, true, {50, 100, 100, 100}, 1},
        {TweenPlayType::Yoyo, false, true, {50, 100, 50, 0}, 1},
        {TweenPlayType::Reset, false, false, {50, 0, 0, 0}, 0},
        {TweenPlayType::Reset, false, true, {50, 100, 100, 100}, 1},
        {TweenPlayType::Normal, true, true, {50, 100, 50, 100}, 0},
        {TweenPlayType::Incremental, true, true, {50, 100, 150, 200}, 0},
    };
    for (const Case& test : cases) {
        BaseTween* tween = Mover(test.style, 0.25f);
        tween->_loop = test.loop;
        int completions = 0;
        if (test.told) tween->onComplete = [&] { ++completions; };
        tween->Play();
        Seconds(0.25f);
        EXPECT_EQ(Reach(*tween), 0) << "the delay";
        std::vector<float> places;
        for (int i = 0; i < 4; ++i) Seconds(0.5f), places.push_back(Reach(*tween));
        EXPECT_EQ(places, test.places) << int(test.style) << test.loop << test.told;
        EXPECT_EQ(completions, test.completions) << int(test.style);
        tween->PauseTween();
        // PauseTween also sends the target back to its start; an Incremental one keeps the
        // distance gained, 200 here.
        EXPECT_EQ(Reach(*tween), test.style == TweenPlayType::Incremental ? test.places.back() : 0);
        tween->Kill();
    }
}

TEST_F(TweensTest, PlayedAgainAThousandTimesThereIsOneTween) {
    BaseTween* tween = Mover(TweenPlayType::Normal);
    int kills = 0;
    tween->_loop = true;
    tween->onKill = [&] { ++kills; };
    // Playing again takes over from the run before without telling onKill, which hears of the
    // explicit Kill alone.
    for (int i = 0; i < 1000; ++i) tween->Play();
    Frame();
    EXPECT_EQ(world.Get<WorldTweens>().Count(), 1);
    EXPECT_EQ(kills, 0);
    tween->Kill();
    EXPECT_EQ(kills, 1);
    EXPECT_FALSE(tween->Running());
}

TEST_F(TweensTest, ForwardsAndBack) {
    BaseTween* tween = Mover(TweenPlayType::Normal);
    int completions = 0;
    tween->onComplete = [&] { ++completions; };
    tween->PlayForwards();
    Seconds(1.5f);
    EXPECT_EQ(Reach(*tween), 100);
    tween->PlayBackwards();
    Seconds(0.5f);
    EXPECT_EQ(Reach(*tween), 50);
    Seconds(1);
    EXPECT_EQ(Reach(*tween), 0);
    // Both directions report their end through onComplete: once at 100, once at 0.
    EXPECT_EQ(completions, 2);
    EXPECT_FALSE(tween->Running());
}

TEST_F(TweensTest, TimeScaleCountsAsItIsAtTheStart) {
    BaseTween *own = Mover(TweenPlayType::Normal), *scaled = Mover(TweenPlayType::Normal),
              *fixed = Mover(TweenPlayType::Normal);
    scaled->ignoreTimeScale = false;
    fixed->_updateType = UpdateTiming::Fixed;
    // The scale is 0.5 just while Play is called. scaled keeps it for the run and covers 25 in
    // half a second; own ignores it by default and covers 50. fixed moves in fixed steps that need
    // not end with the frame, hence the tolerance.
    world.clock.timeScale = 0.5f;
    for (BaseTween* tween : {own, scaled, fixed}) tween->Play();
    world.clock.timeScale = 1;
    Seconds(0.5f);
    EXPECT_EQ(Reach(*own), 50);
    EXPECT_EQ(Reach(*scaled), 25);
    EXPECT_NEAR(Reach(*fixed), 50, 2);
}

TEST_F(TweensTest, GroupsGiveTheirCallbacksToOneMember) {
    SceneObject* holder = Box("group", {0, 0, 10, 10});
    auto* group = holder->AddComponent<TweenGroup>();
    group->tweenGroupId = 3;
    std::vector<BaseTween*> tweens;
    for (float delay : {0.25f, 0.0f, 0.5f}) {
        BaseTween* tween = Mover(TweenPlayType::Normal, delay);
        tween->tweenGroupId = 3;
        tween->Owner().SetParent(holder);
        tweens.push_back(tween);
    }
    // onStart goes to the earliest start, tween 1 with no delay. onComplete goes to the latest
    // end: 0.25 + 1 and 0.5 + 1 seconds lose against the Yoyo, which takes 2 there and back.
    tweens[1]->_style = TweenPlayType::Yoyo;  // ends last all the same
    BaseTween* other = Mover(TweenPlayType::Normal);
    other->Owner().SetParent(holder);
    group->SetOnStart([] {}), group->SetOnComplete([] {});
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(bool(tweens[i]->onStart), i == 1) << i;
        EXPECT_EQ(bool(tweens[i]->onComplete), i == 1) << i;
    }
    group->Play();
    Seconds(0.5f);
    // After 0.5 seconds the delays leave 0.25, 0.5 and 0 seconds of motion. other was not given
    // the group's id, so it does not play; its x reads 395 because SetParent kept its place while
    // the parent it is measured from changed.
    EXPECT_THAT((std::vector{Reach(*tweens[0]), Reach(*tweens[1]), Reach(*tweens[2]), Reach(*other)}),
                ElementsAre(25, 50, 0, 395));
    EXPECT_TRUE(group->OnStart());
    tweens[0]->_loop = true;  // for ever is later than anything
    group->SetOnComplete([] {});
    EXPECT_TRUE(tweens[0]->onComplete && !tweens[1]->onComplete);

    auto* empty = Box("empty", {0, 0, 1, 1})->AddComponent<TweenGroup>();
    empty->SetOnStart([] {});
    EXPECT_FALSE(empty->OnStart());
}

TEST_F(TweensTest, EachKindMovesItsOwnValue) {
    Image* image = Picture("all", {100, 100, 50, 50});
    SceneObject& object = image->Owner();
    auto add = [&]<class T>(T* tween) {
        tween->_duration = 0.5f, tween->_curve = Ease::Linear;
        return tween;
    };
    auto* alpha = add(object.AddComponent<AlphaTween>());
    auto* group = add(object.AddComponent<CanvasGroupTween>());
    auto* scale = add(object.AddComponent<ScaleTween>());
    auto* size = add(object.AddComponent<SizeDeltaTween>());
    auto* turn = add(object.AddComponent<RotationTween>());
    turn->SetToPos(0, 0, 90), size->SetToPos(20, 30), size->SetFromPos(10, 10), scale->to = 3;
    // All five run together on one object for 0.5 seconds, so the frame of 0.25 is halfway: scale
    // 1 to 3 gives 2, size 10, 10 to 20, 30 gives 15, 20, and the turn is 45 of 90.
    for (BaseTween* tween : object.GetComponents<BaseTween>()) tween->Play();
    Frame(0.25);
    EXPECT_FLOAT_EQ(image->Alpha(), 0.5f);
    EXPECT_FLOAT_EQ(group->group->Alpha(), 0.5f);
    EXPECT_FLOAT_EQ(object.GetTransform().LocalScale().y, 2);
    EXPECT_EQ(object.Rectangle()->SizeDelta(), vec2(15, 20));
    EXPECT_NEAR(object.GetTransform().LocalEuler().z, 45, 0.01f);
    EXPECT_TRUE(alpha->target);

    auto* shake = add(Box("shaken", {100, 100, 1, 1})->AddComponent<ShakeTween>());
    vec3 home = shake->GetTransform().LocalPosition();
    shake->Play();
    Frame(0.1);
    EXPECT_NE(shake->GetTransform().LocalPosition(), home);
    Frame(0.3), Frame(0.3);
    EXPECT_TRUE(Near(shake->GetTransform().LocalPosition(), home));

    auto* move = add(Box("moved", {100, 100, 1, 1})->AddComponent<MoveTween>());
    // _add is an offset from where the object stands, so BackTween has to arrive at home again.
    move->_add = {0, 50, 0};
    home = move->GetTransform().LocalPosition();
    move->Play(), Frame(0.3), Frame(0.3);
    EXPECT_TRUE(Near(move->GetTransform().LocalPosition(), home + vec3(0, 50, 0)));
    move->BackTween(), Frame(0.3), Frame(0.3);
    EXPECT_TRUE(Near(move->GetTransform().LocalPosition(), home));
}

TEST_F(TweensTest, MoveBetweenObjectsBeginsLaterWhateverStopsIt) {
    SceneObject* flying = Box("flying", {0, 0, 10, 10});
    auto* move = flying->AddComponent<MovePosition>();
    move->target = flying, move->from = Box("from", {100, 100, 10, 10}), move->to = Box("to", {300, 100, 10, 10});
    move->_duration = 0.5f, move->_curve = Ease::Linear;
    move->Play();
    EXPECT_EQ(flying->GetTransform().Position(), move->from->GetTransform().Position());
    EXPECT_FALSE(move->Running());
    // Play has placed the object on from, but the tween is not running yet. Kill at this point
    // does not call the start off: within 0.9 seconds, 0.5 of them motion, the object still
    // arrives at to.
    move->Kill();
    for (int i = 0; i < 9; ++i) Frame(0.1);
    EXPECT_EQ(flying->GetTransform().Position(), move->to->GetTransform().Position());
}

/*
 * Drives tweens by hand with chosen time steps and compares the values, callback order and live
 * tween counts that come out. A manager reads a start through a getter, writes through a setter on
 * every update, and hands back a handle that turns false once its tween is over. Most single-value
 * tests go through one fixture that turns values and callbacks into strings, so a whole run is
 * checked in one comparison. Later tests cover sequences, paths, shakes, rotations and ease
 * curves, and the last runs tweens inside a world whose object is destroyed under them.
 */
#include "engine/tween/tween.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <stdexcept>
#include <string>

#include "engine/scene/world.h"
#include "engine/tween/world_tweens.h"

namespace engine {
namespace {
// The lambdas made here capture this, so an instance must stay at its address for as long as its
// tweens live.
struct TweenedValue {
    TweenManager tweens;
    float value = 0;
    std::string log;

    // The linear ease keeps expected values proportional to time: going from 0 to 10 in 1 s, a
    // step of 0.25 gives 2.5. The default ease would already stand at 7.5 halfway.
    Tween To(float end, float duration) {
        return tweens.To([this] { return value; }, [this](float v) { value = v; }, end, duration).SetEase(Ease::Linear);
    }
    // The name is copied into every callback because the parameter is gone by the time they run.
    // The prefix tells parts of a sequence apart in the shared log.
    Tween Logged(Tween tween, std::string name = "") {
        return tween.OnStart([=, this] { log += name + "start "; })
            .OnStepComplete([=, this] { log += name + "step "; })
            .OnComplete([=, this] { log += name + "complete "; })
            .OnKill([=, this] { log += name + "kill "; });
    }
    // Passes dt as both time arguments of Update, so the result does not depend on which clock a
    // tween follows.
    std::string Steps(int count, float dt) {
        std::string out;
        for (int i = 0; i < count; ++i) {
            tweens.Update(dt, dt);
            char text[16];
            // The small offset makes a value of exactly zero print as "1e-07", which is why the
            // expected strings contain it. Other values are unaffected at three significant
            // digits.
            std::snprintf(text, sizeof text, "%.3g ", double(value) + 1e-7);
            out += text;
        }
        return out;
    }
};
}  // namespace

TEST(Tween, LoopsDelayAndSpeedGiveTheValuesBetween) {
    struct Case {
        int loops;
        LoopType type;
        float delay, speed;
        const char* values;
    };
    // Ten steps of 0.25 s per row. With a delay of 0.375 the first step is spent waiting and the
    // second is 0.125 s into the movement, giving 1.25; the delay is not repeated before the
    // second loop. Speed 0.5 turns each step into 0.125 s, also 1.25.
    for (auto [loops, type, delay, speed, values] : std::initializer_list<Case>{
             {1, LoopType::Restart, 0, 1, "2.5 5 7.5 10 10 10 10 10 10 10 "},
             {2, LoopType::Restart, 0, 1, "2.5 5 7.5 10 2.5 5 7.5 10 10 10 "},
             {2, LoopType::Yoyo, 0, 1, "2.5 5 7.5 10 7.5 5 2.5 1e-07 1e-07 1e-07 "},
             {2, LoopType::Incremental, 0, 1, "2.5 5 7.5 10 12.5 15 17.5 20 20 20 "},
             {-1, LoopType::Yoyo, 0, 1, "2.5 5 7.5 10 7.5 5 2.5 1e-07 2.5 5 "},
             {2, LoopType::Yoyo, 0.375f, 1, "1e-07 1.25 3.75 6.25 8.75 8.75 6.25 3.75 1.25 1e-07 "},
             {1, LoopType::Restart, 0, 0.5f, "1.25 2.5 3.75 5 6.25 7.5 8.75 10 10 10 "},
         }) {
        TweenedValue moved;
        moved.To(10, 1).SetLoops(loops, type).SetDelay(delay).SetSpeed(speed);
        EXPECT_EQ(moved.Steps(10, 0.25f), values);
        // The comparison yields 0 or 1: a finished tween has removed itself, an endless one is
        // still counted.
        EXPECT_EQ(moved.tweens.Count(), loops < 0);
    }
    // One long frame equals many short ones.
    TweenedValue moved;
    // 3.5 s covers three whole loops, worth 30, and half of the fourth, worth 5. Each loop passed
    // inside the frame must report its own step, and complete stays out because five loops were
    // asked for.
    moved.Logged(moved.To(10, 1).SetLoops(5, LoopType::Incremental));
    EXPECT_EQ(moved.Steps(1, 3.5f), "35 ");
    EXPECT_EQ(moved.log, "start step step step ");
    // An endless loop of zero length has no time to use up per round, so a plain catch-up loop
    // would not finish. Nothing is compared here; what counts is that the updates return.
    moved.To(1, 0).SetLoops(-1);
    moved.Steps(3, 1e9f);
}

TEST(Tween, StartIsReadAfterTheDelayAndCallbacksComeInOrder) {
    TweenedValue moved;
    Tween tween = moved.Logged(moved.To(10, 1).SetDelay(1).SetLoops(2, LoopType::Yoyo));
    moved.Steps(1, 0.5f);
    // Changed while the delay still runs. The getter must be called when movement begins, so the
    // run goes from 4 to 10 and back; a start read at creation would give 0 here.
    moved.value = 4;
    EXPECT_EQ(moved.log, "");
    EXPECT_EQ(moved.Steps(5, 0.5f), "4 7 10 7 4 ");
    EXPECT_EQ(moved.log, "start step step complete kill ");
    // Finishing kills the tween and empties the handle. Calls on an empty handle still chain but
    // do nothing, so the failing OnKill does not run and no tween comes back.
    EXPECT_FALSE(tween);
    tween.SetDelay(3).OnKill([] { FAIL(); }).Restart();  // a handle that is over
    tween.Kill(true);
    EXPECT_EQ(moved.tweens.Count(), 0);
}

TEST(Tween, EndsEarlyInEachWay) {
    TweenedValue moved;
    Tween tween = moved.Logged(moved.To(10, 1));
    moved.Steps(1, 0.5f);
    // A plain kill leaves the value where it is, at 5, and skips the complete callback.
    tween.Kill();
    EXPECT_EQ(moved.value, 5);
    EXPECT_EQ(moved.log, "start kill ");

    moved.log = "";
    // Passing true jumps to the end first, even out of a delay of 3 s, so start and complete are
    // reported although no time has passed.
    moved.Logged(moved.To(10, 1).SetDelay(3)).Kill(true);
    EXPECT_EQ(moved.value, 10);
    EXPECT_EQ(moved.log, "start complete kill ");

    moved.log = "";
    // Without auto kill the tween outlives its completion and can be replayed. The second Complete
    // finds it already done and must not report again.
    tween = moved.Logged(moved.To(20, 1).SetAutoKill(false).SetTarget(7));
    tween.Complete();
    tween.Complete();
    EXPECT_EQ(moved.log, "start complete ");
    EXPECT_TRUE(tween && tween.IsComplete() && !tween.IsPlaying());
    // The replay uses the start stored the first time, 10, although the value now stands at 20.
    // Reading the getter again would give 20 on the first step instead of 15.
    tween.Restart();
    EXPECT_EQ(moved.Steps(3, 0.5f), "15 20 20 ");
    // Goto writes the value at once, 10 + 0.25 * 10 = 12.5, and the true lets it play on from
    // there, so the next quarter second reaches 15.
    tween.Goto(0.25f, true);
    EXPECT_EQ(moved.value, 12.5f);
    EXPECT_EQ(moved.Steps(1, 0.25f), "15 ");
    tween.Pause();
    EXPECT_EQ(moved.Steps(1, 0.25f), "15 ");
    tween.Play();
    EXPECT_EQ(moved.Steps(1, 0.25f), "17.5 ");
    moved.To(99, 1).SetLoops(-1).Kill(true);  // has no end to go to
    EXPECT_EQ(moved.value, 17.5f);
    // Kill by target returns how many tweens it ended. The one left alive carries target 7, so 0
    // matches nothing.
    EXPECT_EQ(moved.tweens.Kill(0), 0);
    EXPECT_EQ(moved.tweens.Kill(7), 1);
    EXPECT_EQ(moved.tweens.Count(), 0);
}

TEST(Tween, PlaysBackwards) {
    TweenedValue moved;
    Tween tween = moved.Logged(moved.To(10, 1).SetAutoKill(false));
    moved.Steps(3, 0.25f);
    // Turned round at 7.5, one step of 0.5 s leads to 2.5 and the next is stopped at the start.
    // Arriving there reports a step but no complete, and the tween then rests without playing.
    tween.PlayBackwards();
    EXPECT_EQ(moved.Steps(3, 0.5f), "2.5 1e-07 1e-07 ");
    EXPECT_EQ(moved.log, "start step ");
    EXPECT_TRUE(tween && !tween.IsPlaying());
    tween.PlayForwards();
    EXPECT_EQ(moved.Steps(2, 0.5f), "5 10 ");
    // Turned round before it ever moved: it still reports that it is back.
    moved.log = "";
    tween = moved.Logged(moved.To(20, 1).SetDelay(1));
    // The delay has not run out, so no start is reported and the value keeps its 10; the one step
    // is the notice of having arrived at the beginning.
    tween.PlayBackwards();
    moved.Steps(2, 0.5f);
    EXPECT_EQ(moved.log, "step ");
    EXPECT_EQ(moved.value, 10);
}

TEST(Tween, CallbacksMayDoAnything) {
    TweenedValue moved;
    Tween other = moved.To(1, 10), self;
    // The handle is captured by reference because it is assigned only after the lambda exists. The
    // callback clears itself while running and then still reads its captured text, so the manager
    // has to keep the running function alive until it returns. The text is logged once because the
    // second step finds both tweens dead.
    self = moved.To(1, 1).OnUpdate([&, text = std::string("kept while it runs")] {
        other.Kill();
        self.OnUpdate(nullptr).Kill();
        moved.log += text;
    });
    moved.Steps(2, 0.25f);
    EXPECT_EQ(moved.log, "kept while it runs");
    EXPECT_EQ(moved.tweens.Count(), 0);

    // A failing callback is logged, a failing writer ends its tween, and the others go on.
    moved.value = 0;
    int calls = 0;
    Tween failing = moved.To(1, 1).OnUpdate([&] {
        ++calls;
        throw std::runtime_error("callback");
    });
    Tween broken = moved.tweens.To([] { return 0.0f; }, [](float) { throw std::runtime_error("writer"); }, 1.0f, 1);
    float last = 0;
    moved.tweens.To([] { return 0.0f; }, [&](float v) { last = v; }, 1.0f, 1).SetEase(Ease::Linear);
    // The throwing OnUpdate is called on both steps and its tween survives, while the throwing
    // setter costs its tween the handle. The third tween must still get both steps, 2 * 0.25 =
    // 0.5.
    moved.Steps(2, 0.25f);
    EXPECT_EQ(calls, 2);
    EXPECT_TRUE(failing);
    EXPECT_FALSE(broken);
    EXPECT_EQ(last, 0.5f);
    moved.tweens.KillAll();

    // Restarted at its own end it lives on; one made in a callback begins with the next step.
    int rounds = 0;
    Tween again;
    // Restart inside OnComplete puts the value back to 0 before the step ends and prevents the
    // auto kill, hence the two 1e-07 entries. The third round ends at 1 and creates a tween
    // towards 5, which first moves in the following step: halfway from 1 to 5 is 3.
    again = moved.To(1, 1).OnComplete([&] {
        if (++rounds < 3)
            again.Restart();
        else
            moved.To(5, 1);
    });
    moved.value = 0;
    EXPECT_EQ(moved.Steps(7, 0.5f), "0.5 1e-07 0.5 1e-07 0.5 1 3 ");
    EXPECT_FALSE(again);

    Tween endless;
    // Nine loops of 1 s cannot be over after half a second, so the handle is empty because the
    // manager ends a tween whose own update callback keeps moving it.
    endless = moved.To(1, 1).SetLoops(9).OnUpdate([&] { endless.Goto(0.5f); });
    moved.Steps(2, 0.25f);
    EXPECT_FALSE(endless);

    // Its object is gone.
    bool alive = true;
    moved.tweens.KillAll();
    // The predicate stands for the lifetime of whatever the tween writes to. Once it returns
    // false, the next update ends even an endless tween.
    Tween bound = moved.To(1, 1).SetLoops(-1).SetAlive([&] { return alive; });
    moved.Steps(5, 0.25f);
    alive = false;
    moved.Steps(1, 0.25f);
    EXPECT_FALSE(bound);
}

TEST(Tween, AThousandPressesLeaveOneTween) {
    TweenedValue moved;
    Tween running;
    auto owner = std::make_shared<int>();
    for (int i = 0; i < 1000; ++i) {
        // The first pass calls these on a handle that has no tween yet. Removing the callback
        // before the kill keeps FAIL from firing. The last tween still holds its callback when the
        // fixture is destroyed, so tearing down the manager must not run it either.
        running.OnKill(nullptr).Kill();
        running = moved.To(1, 1).SetLoops(-1).OnKill([owner] { FAIL() << "was taken away"; });
        moved.Steps(1, 0.01f);
    }
    EXPECT_EQ(moved.tweens.Count(), 1);
    // One reference is the local variable and the other sits in the last tween's callback. A
    // higher count would mean that replaced callbacks are kept in memory.
    EXPECT_EQ(owner.use_count(), 2);
}

TEST(Tween, TimingsAndClocks) {
    TweenedValue moved;
    float fixed = 0, late = 0, real = 0;
    auto to = [&](float& value) {
        // Capturing a reference parameter by reference binds to the float it names, so the setter
        // stays valid after this lambda has returned.
        return moved.tweens.To([] { return 0.0f; }, [&](float v) { value = v; }, 1.0f, 1).SetEase(Ease::Linear);
    };
    to(fixed).SetUpdate(UpdateTiming::Fixed);
    to(late).SetUpdate(UpdateTiming::Late);
    to(real).SetUpdate(UpdateTiming::Normal, true);
    // The first argument is scaled time and the second real time. The tween set to ignore scaling
    // gets 0.5 although scaled time stands still, and the Fixed update after it must not move it
    // again. No Late update runs, so that value stays 0.
    moved.tweens.Update(0, 0.5f);
    moved.tweens.Update(0.25f, 0.5f, UpdateTiming::Fixed);
    EXPECT_EQ(glm::vec3(fixed, late, real), glm::vec3(0.25f, 0, 0.5f));
}

TEST(Sequence, PlaysItsPartsInOrderAndBack) {
    TweenedValue moved;
    float side = 0;
    Sequence all = moved.tweens.MakeSequence();
    // Join starts together with the part appended before it, so its 0.5 s delay plus 0.5 s
    // movement ends at 1 s as well. The interval lasts until 1.5, where the callback sits, and the
    // last part ends at 2.5. Parts leave the manager's own list, so it counts one tween.
    all.Append(moved.Logged(moved.To(10, 1), "a-"))
        .Join(moved.tweens.To([&] { return side; }, [&](float v) { side = v; }, 1.0f, 0.5f)
                  .SetDelay(0.5f)
                  .SetEase(Ease::Linear))
        .AppendInterval(0.5f)
        .AppendCallback([&] { moved.log += "middle "; })
        .Append(moved.To(30, 1));
    all.SetLoops(2, LoopType::Yoyo);
    EXPECT_EQ(all.Duration(), 2.5f);
    EXPECT_EQ(moved.tweens.Count(), 1);
    EXPECT_EQ(moved.Steps(6, 0.5f), "5 10 10 20 30 20 ");
    EXPECT_EQ(side, 1);
    EXPECT_EQ(moved.log, "a-start a-step a-complete middle ");
    // The second loop runs back over the same timeline: 3.5 s mirrors to 1.5, 4.5 to 0.5. The
    // callback fires again when passed in reverse, and a part reports its kill only when the whole
    // sequence ends.
    EXPECT_EQ(moved.Steps(4, 0.5f), "10 10 5 1e-07 ");
    EXPECT_EQ(side, 0);
    EXPECT_EQ(moved.log, "a-start a-step a-complete middle middle a-step a-kill ");
    EXPECT_FALSE(all);

    // Starting over puts everything back, in the right order, and calls again.
    moved.log = "";
    all = moved.tweens.MakeSequence();
    Sequence inner = moved.tweens.MakeSequence();
    inner.AppendCallback([&] { moved.log += "inner "; }).Append(moved.To(20, 0.5f));
    // A sequence can be a part of another one. Its callback runs once per outer loop, and its
    // tween keeps 10 as its start for the second round too.
    all.Append(moved.To(10, 0.5f)).Append(inner);
    all.SetLoops(2);
    EXPECT_EQ(moved.Steps(8, 0.25f), "5 10 15 20 5 10 15 20 ");
    EXPECT_EQ(moved.log, "inner inner ");

    // Misuse is told and harmless.
    all = moved.tweens.MakeSequence();
    all.Append(all).Append(Tween()).Append(moved.To(1, 1).SetLoops(-1));
    all.SetLoops(-1);
    moved.Steps(1, 0.25f);
    all.Append(moved.To(1, 1));
    // Of the four attempts to append, two bring a part of one second, yet only one second in total
    // may count.
    EXPECT_EQ(all.Duration(), 1);
    // An endless sequence without parts has zero length, so the following updates must still
    // return.
    moved.tweens.MakeSequence().SetLoops(-1);
    moved.Steps(3, 0.25f);
}

TEST(Tween, FollowsAPathAtASteadySpeed) {
    TweenManager tweens;
    for (PathType type : {PathType::Linear, PathType::CatmullRom}) {
        glm::vec3 place(0), direction(0);
        std::string reached;
        // The legs are 1, 9 and 9 long on purpose. At steady speed the straight path covers 19 /
        // 50 = 0.38 per step, whereas equal time per leg would make steps on the first leg nine
        // times shorter.
        std::vector<glm::vec3> points{{0, 0, 0}, {1, 0, 0}, {1, 0, 9}, {10, 0, 9}};
        PathOptions options{.type = type, .resolution = 50, .look = PathLook::Ahead};
        options.turn = [&](const glm::vec3& d) { direction = d; };
        options.onWaypoint = [&](int i) {
            reached += char('0' + i);
            // Waypoints are noticed once a step has reached or passed them, so the tolerance
            // leaves room for one step.
            EXPECT_LT(glm::distance(place, points[size_t(i)]), 0.5f);
        };
        tweens.Path([&] { return place; }, [&](const glm::vec3& p) { place = p; }, points, 1, options)
            .SetEase(Ease::Linear);
        float least = 1e9f, most = 0;
        for (int i = 0; i < 50; ++i) {
            glm::vec3 before = place;
            tweens.Update(0.02f, 0);
            float way = glm::distance(before, place);
            least = std::min(least, way);
            most = std::max(most, way);
            // After 21 steps the straight path has covered 0.42 * 19 = 7.98, well inside the
            // second leg, which points along +z.
            if (i == 20) {
                EXPECT_GT(direction.z, 0.9f);
            }
        }
        // Adding 0.02 fifty times in floating point may fall just short of 1, so a little more
        // time makes sure the end is reached.
        tweens.Update(0.01f, 0);
        EXPECT_EQ(place, points.back());
        EXPECT_GT(direction.x, 0.9f);
        EXPECT_EQ(reached, "0123");
        // A step that bends round a right angle measures at worst about 0.71 of a straight one.
        EXPECT_GT(least, most * 0.6f);  // corners are cut
    }
    glm::vec3 place(5, 0, 0);
    std::string reached;
    // The start (5, 0, 0) is not in the list, so waypoint 0 is the first given point. Closing the
    // path leads back to that start without reporting another index.
    PathOptions options{.closed = true, .onWaypoint = [&](int i) { reached += char('0' + i); }};
    tweens.Path([&] { return place; }, [&](const glm::vec3& p) { place = p; }, {{6, 0, 0}, {6, 1, 0}}, 1, options);
    tweens.Update(0.01f, 0);
    EXPECT_EQ(reached, "");  // still on the way to the first one
    tweens.Update(1, 0);
    EXPECT_EQ(reached, "01");
    EXPECT_EQ(place, glm::vec3(5, 0, 0));
    // With no points there is nowhere to go, and the object must stay where it is.
    tweens.Path([&] { return place; }, [&](const glm::vec3& p) { place = p; }, {}, 1);
    tweens.Update(1, 0);
    EXPECT_EQ(place, glm::vec3(5, 0, 0));
}

TEST(Tween, ShakesAroundItsPlaceAndFades) {
    TweenManager tweens;
    glm::vec3 place(3, 4, 0);
    tweens.Shake([&] { return place; }, [&](const glm::vec3& p) { place = p; }, 1, glm::vec3(10, 10, 0), 20);
    // Largest distance from the rest position in each half of the shake. The early one must stay
    // within 10 in total, although 10 on both axes at once would be 14.1, and the late one must be
    // weaker.
    float early = 0, late = 0;
    for (int i = 0; i < 100; ++i) {
        tweens.Update(0.01f, 0);
        float away = glm::distance(place, {3, 4, 0});
        (i < 50 ? early : late) = std::max(i < 50 ? early : late, away);
    }
    EXPECT_GT(early, 4);
    EXPECT_LE(early, 10.01f);
    EXPECT_LT(late, 6);
    EXPECT_EQ(place, glm::vec3(3, 4, 0));
}

TEST(Tween, TurnsInEachMode) {
    struct Case {
        RotateMode mode;
        glm::vec3 to;
        float half, end;  // yaw in degrees after half the time and at the end, from a start of 90
    };
    // From 90, Fast takes the short way to 350, which is -10, passing 40 halfway. FastBeyond360
    // turns the full 260 degrees and passes 220. The halfway check is what tells a full added turn
    // from no turn, since both end in the same pose.
    for (auto [mode, to, half, end] : std::initializer_list<Case>{
             {RotateMode::Fast, {0, 350, 0}, 40, -10},
             {RotateMode::FastBeyond360, {0, 350, 0}, 220, 350},
             {RotateMode::FastBeyond360, {0, 450, 0}, 270, 450},
             {RotateMode::LocalAxisAdd, {0, 360, 0}, 270, 450},
             {RotateMode::WorldAxisAdd, {0, 60, 0}, 120, 150},
         }) {
        TweenManager tweens;
        glm::quat turn = glm::angleAxis(glm::radians(90.0f), glm::vec3(0, 1, 0));
        // Compares where the forward axis ends up instead of the quaternions, because q and -q, or
        // yaw 350 and -10, are the same orientation.
        auto off = [&](float yaw) {
            glm::vec3 ahead = turn * glm::vec3(0, 0, 1);
            return glm::distance(ahead, {std::sin(glm::radians(yaw)), 0, std::cos(glm::radians(yaw))});
        };
        tweens.Rotate([&] { return turn; }, [&](const glm::quat& q) { turn = q; }, to, 1, mode).SetEase(Ease::Linear);
        tweens.Update(0.5f, 0);
        EXPECT_LT(off(half), 0.001f) << int(mode);
        tweens.Update(0.5f, 0);
        EXPECT_LT(off(end), 0.001f) << int(mode);
    }
    // Own axes and the world's differ for a tilted object.
    glm::quat tilted = glm::angleAxis(glm::radians(90.0f), glm::vec3(1, 0, 0)), own = tilted, world = tilted;
    TweenManager tweens;
    tweens.Rotate([&] { return own; }, [&](const glm::quat& q) { own = q; }, {0, 90, 0}, 1, RotateMode::LocalAxisAdd);
    tweens.Rotate([&] { return world; }, [&](const glm::quat& q) { world = q; }, {0, 90, 0}, 1,
                  RotateMode::WorldAxisAdd);
    tweens.Update(1, 0);
    // The tilt takes y to z. Turning about the object's own y first leaves that axis alone, so it
    // ends at z; turning about the world's y afterwards carries z on to x.
    EXPECT_LT(glm::distance(own * glm::vec3(0, 1, 0), {0, 0, 1}), 0.001f);
    EXPECT_LT(glm::distance(world * glm::vec3(0, 1, 0), {1, 0, 0}), 0.001f);
}

TEST(Ease, CurvesStartEndAndMirror) {
    for (int i = 0; i <= int(Ease::InOutBounce); ++i) {
        EXPECT_EQ(Evaluate(Ease(i), 0), 0);
        EXPECT_EQ(Evaluate(Ease(i), 1), 1);
        // The tolerance has to admit steep curves: a circular ease-out is already at about 0.032
        // after 0.0005.
        EXPECT_NEAR(Evaluate(Ease(i), 0.0005f), 0, 0.04f) << i;  // no jump
        EXPECT_NEAR(Evaluate(Ease(i), 0.9995f), 1, 0.04f) << i;
    }
    // An ease outside the enum behaves like Default. The elastic and back rows leave the range 0
    // to 1, so results must not be clamped.
    for (auto [ease, t, value] :
         std::initializer_list<std::tuple<Ease, float, float>>{{Ease::Default, 0.5f, 0.75f},
                                                               {Ease(99), 0.5f, 0.75f},
                                                               {Ease::Linear, 0.3f, 0.3f},
                                                               {Ease::InSine, 0.5f, 0.2929f},
                                                               {Ease::InCubic, 0.5f, 0.125f},
                                                               {Ease::InOutQuad, 0.25f, 0.125f},
                                                               {Ease::OutQuint, 0.5f, 0.96875f},
                                                               {Ease::InExpo, 0.5f, 0.03125f},
                                                               {Ease::OutCirc, 0.5f, 0.8660f},
                                                               {Ease::OutElastic, 0.15f, 1.3536f},
                                                               {Ease::InBack, 0.5f, -0.0877f},
                                                               {Ease::OutBounce, 0.5f, 0.765625f}})
        EXPECT_NEAR(Evaluate(ease, t), value, 0.0005f) << int(ease);
}

TEST(WorldTweensTest, WhoseTransformIsGoneIsLeftAlone) {
    World world;
    auto& tweens = world.Get<WorldTweens>();
    // Every way of touching a tween after its object is gone; the last simply lets the world
    // advance.
    const std::function<void(Tween&)> orders[] = {[](Tween& t) { t.Complete(); }, [](Tween& t) { t.Kill(true); },
                                                  [](Tween& t) { t.Rewind(); }, [](Tween& t) { t.Goto(0.5f); },
                                                  [&](Tween&) { world.Frame(0.1); }};
    for (auto& order : orders) {
        SceneObject* object = world.NewObject("lamp");
        Tween alone = tweens.MoveLocal(object->GetTransform(), {1, 0, 0}, 1);
        Sequence sequence = tweens.MakeSequence();
        sequence.Append(tweens.Scale(object->GetTransform(), {2, 2, 2}, 1));
        // One frame gets both tweens under way before the object is destroyed, so the orders hit
        // tweens that already hold a start value.
        world.Frame(0.1);
        DestroyNow(object);
        // None of these may write to the destroyed transform, neither directly nor through a part
        // inside a sequence. By the following frame the single tween must have ended.
        order(alone), order(sequence);
        world.Frame(0.1);
        EXPECT_FALSE(alone);
    }
}
}  // namespace engine

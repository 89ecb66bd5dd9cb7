/*
 * Evaluates curves, gradients and random numbers at points whose results can be worked out by
 * hand. Curves are tried inside their keys, outside them under each wrap, and after a trip through
 * Json. The random test relies on a fixed seed, so its statistical checks give the same answer in
 * each run.
 */
#include "engine/base/curve.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/base/json.h"
#include "engine/base/random.h"

namespace engine {

TEST(Curve, FollowsKeysSlopesAndWraps) {
    EXPECT_EQ(Curve().Evaluate(3), 0);
    EXPECT_EQ(Curve().LastTime(), 0);
    EXPECT_EQ(Curve::Constant(4).Evaluate(-3), 4);
    Curve ease{{{0, 0}, {2, 1}}};  // flat at both ends
    // With flat ends the curve is 3t² - 2t³. Time 0.5 of 2 is t = 0.25, which gives 0.1875 -
    // 0.03125 = 0.15625.
    EXPECT_FLOAT_EQ(ease.Evaluate(0.5f), 0.15625f);
    EXPECT_FLOAT_EQ(ease.Evaluate(1), 0.5f);

    struct Case {
        CurveWrap wrap;
        float time, value;
    };
    // The line lasts 2 and climbs 10 per unit of time. Looping, 3.5 becomes 1.5 and gives 15,
    // while exactly 3 is still the end and gives 30. In PingPong, 3.5 runs back to 2.5 and gives
    // 25, and 5.5 has turned again at 5, so it stands at 1.5 and gives 15.
    Curve line = Curve::Line(1, 10, 3, 30);
    for (auto [wrap, time, value] : {Case{CurveWrap::Clamp, 0, 10},
                                     {CurveWrap::Clamp, 9, 30},
                                     {CurveWrap::Loop, 3, 30},
                                     {CurveWrap::Loop, 3.5f, 15},
                                     {CurveWrap::Loop, 0.5f, 25},
                                     {CurveWrap::Loop, -3.5f, 25},
                                     {CurveWrap::PingPong, 3.5f, 25},
                                     {CurveWrap::PingPong, 5.5f, 15},
                                     {CurveWrap::PingPong, 0.5f, 15},
                                     {CurveWrap::PingPong, -1.5f, 25}}) {
        line.before = line.after = wrap;
        EXPECT_FLOAT_EQ(line.Evaluate(time), value) << int(wrap) << " at " << time;
    }
    float infinite = std::numeric_limits<float>::infinity();
    // An infinite slope holds the value until the next key's time, where it jumps.
    Curve step{{{0, 1, 0, infinite}, {1, 2}}};
    EXPECT_EQ(step.Evaluate(0.99f), 1);
    EXPECT_EQ(step.Evaluate(1), 2);
    // The line still wraps as PingPong from the last case, yet an infinite time has to give the
    // last value and not NaN.
    EXPECT_EQ(line.Evaluate(infinite), 30);
    EXPECT_EQ(Curve::Read(step.Write()), step);
    EXPECT_EQ(Curve::Read(Json::Parse(line.Write().Compact(), "")), line);
    // The keys come unsorted; once in order, 3 lies halfway between 1 at time 2 and 0 at time 4.
    EXPECT_FLOAT_EQ(Curve::Read(Json::Parse("[[4, 0], [0, 0], [2, 1]]", "")).Evaluate(3), 0.5f);
}

TEST(Curve, GradientsBlendColourAndAlphaApart) {
    Gradient gradient =
        Gradient::Read(Json::Parse(R"({"colors": [[0, 1, 0, 0], [1, 0, 0, 1]], "alphas": [[0.5, 0], [1, 1]]})", ""));
    // Colour is a quarter of the way from red to blue, while alpha stays 0 because its first stop
    // is only at 0.5.
    EXPECT_EQ(gradient.Evaluate(0.25f), (Color{0.75f, 0, 0.25f, 0}));
    EXPECT_EQ(gradient.Evaluate(0.75f), (Color{0.25f, 0, 0.75f, 0.5f}));
    EXPECT_EQ(gradient.Evaluate(7), (Color{0, 0, 1, 1}));
    EXPECT_EQ(Gradient().Evaluate(0), (Color{}));
    gradient.steps = true;
    // With steps a time takes the next stop instead of a blend: the colour at 1 and the alpha at
    // 0.5.
    EXPECT_EQ(gradient.Evaluate(0.25f), (Color{0, 0, 1, 0}));
}

TEST(Random, KeepsItsRangesAndRepeats) {
    Random random(7);
    RandomState start = random.State();
    int seen[3] = {};
    // The upper bound is left out, so the values are -1, 0 and 1; a 2 would write past the end of
    // seen.
    for (int i = 0; i < 3000; ++i) ++seen[random.Int(-1, 2) + 1];
    for (int count : seen) EXPECT_NEAR(count, 1000, 150);
    EXPECT_EQ(random.Int(5, 5), 5);
    float inside = 0;
    for (int i = 0; i < 4000; ++i) {
        vec2 p = random.InCircle();
        vec3 q = random.InSphere();
        ASSERT_LE(p.x * p.x + p.y * p.y, 1.0001f);
        ASSERT_LE(q.x * q.x + q.y * q.y + q.z * q.z, 1.0001f);
        inside += q.x * q.x + q.y * q.y + q.z * q.z < 0.25f;
    }
    // Half the radius holds 0.5³ = 0.125 of a sphere's volume. Picking the radius evenly would
    // crowd the centre and give about 0.5.
    EXPECT_NEAR(inside / 4000, 0.125f, 0.03f);
    random.Restore(start);
    int first = random.Int(0, 1000000);
    EXPECT_EQ(first, Random(7).Int(0, 1000000));
    // With the generator stuck at its largest value, Float reaches its upper bound but Int stays
    // one below, even where the range is too wide for a signed 32-bit difference.
    random.Replace([] { return 0xFFFFFFFFu; });
    EXPECT_EQ(random.Float(2, 3), 3);
    EXPECT_EQ(random.Int(INT32_MIN, INT32_MAX), INT32_MAX - 1);
}
}  // namespace engine

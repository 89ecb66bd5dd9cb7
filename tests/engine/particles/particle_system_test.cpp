/*
 * Runs particle systems for a known time and compares how many particles there are, where they are
 * and what was logged with numbers worked out by hand. A system is added asleep, gets its fields
 * set, is woken with Start and then lives through Frames; All hands back a copy of its particles
 * for checking. The fixture also collects every log line above Info, so a test can demand a
 * warning or the absence of one. Tests that run through several cases destroy each system before
 * they make the next.
 */
#include "engine/particles/particle_system.h"

#include <gmock/gmock.h>

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/particles/particle_instance.h"
#include "engine/particles/particles.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace engine {
namespace {
using Shape = ParticleSystem::Shape;

// The listener's callback writes into "lines", which is therefore declared before it. The
// destructor takes the listener away while the members still exist, since the callback holds a
// pointer to this object.
class ParticlesTest : public testing::Test {
protected:
    World world;
    std::vector<std::string> lines;
    int listener = AddLogListener([this](const LogLine& line) {
        if (line.level != LogLevel::Info) lines.push_back(line.text);
    });
    ~ParticlesTest() override { RemoveLogListener(listener); }

    /// Asleep until `Start`, so that its fields can be set first.
    ParticleSystem* Add(const char* name = "sparks") {
        SceneObject* object = world.NewObject(name);
        object->SetActive(false);
        return object->AddComponent<ParticleSystem>();
    }
    void Start(ParticleSystem* system) { system->Owner().SetActive(true); }
    void Frames(int count, double seconds = 0.1) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
    std::vector<ParticleSystem::Particle> All(ParticleSystem* system) {
        std::vector<ParticleSystem::Particle> all;
        system->GetParticles(all);
        return all;
    }
};

TEST_F(ParticlesTest, TheyComeWhenTheyShouldAndGo) {
    auto* flow = Add();
    // Particles come from 0.2 s to 0.7 s at 20 a second and live for 0.25 s each. So there are
    // none at 0.2 s, 0.2 * 20 = 4 at 0.4 s, about 0.25 * 20 = 5 at 0.7 s, and none at 1.2 s.
    flow->rate = 20, flow->duration = 0.5f, flow->delay = 0.2f, flow->life = {0.25f, 0.25f};
    auto* burst = Add();
    // Three particles at 0.1 s and three more 0.2 s later, which gives 3 after two frames and 6
    // after four.
    burst->bursts = {{0.1f, 3, 0, 2, 0.2f}}, burst->duration = 1, burst->life = {10, 10};
    Start(flow), Start(burst);
    Frames(2);
    EXPECT_EQ(flow->ParticleCount(), 0) << "the delay";
    EXPECT_EQ(burst->ParticleCount(), 3);
    Frames(2);
    EXPECT_EQ(flow->ParticleCount(), 4);
    EXPECT_EQ(burst->ParticleCount(), 6);
    Frames(3);  // each lives for 0.25 s, whenever in a frame it came
    EXPECT_NEAR(flow->ParticleCount(), 5, 1);
    Frames(5);
    EXPECT_EQ(flow->ParticleCount(), 0);
    EXPECT_FALSE(flow->IsPlaying());
    // The duration of 1 s is over, but particles that live for 10 s keep the system playing.
    EXPECT_TRUE(burst->IsPlaying()) << "some still live";
    burst->Stop();
    Frames(1);
    EXPECT_EQ(burst->ParticleCount(), 6) << "no new ones, but the old ones live on";
    // Switching the object off and on clears the old particles and starts time afresh, so the
    // first burst comes again.
    burst->Owner().SetActive(false);
    Start(burst);
    EXPECT_EQ(burst->ParticleCount(), 0) << "from a pool it comes out like new";
    Frames(2);
    EXPECT_EQ(burst->ParticleCount(), 3);
}

/// A long frame has as many particles as short ones, evenly spread along the way.
TEST_F(ParticlesTest, FramesOfAnyLengthAreAlike) {
    for (double frame : {0.02, 0.1, 0.25}) {
        auto* system = Add();
        // With inWorld the particles stay where they came into being while the object moves on,
        // and a life of 9 s keeps all of them until the count.
        system->rate = 40, system->duration = 100, system->inWorld = true, system->life = {9, 9};
        Start(system);
        // Stops short of 1 because the sum of the steps is not exact: ten times 0.1 may come out
        // just below 1 and would add an eleventh frame.
        for (double t = 0; t < 0.999; t += frame) {
            // The object is put where it will be at the end of the frame, so the system has to
            // spread the particles over the way between the two places.
            system->GetTransform().SetPosition({float(t + frame) * 10, 0, 0});
            world.Frame(frame);
        }
        auto all = All(system);
        EXPECT_NEAR(int(all.size()), 40, 1) << frame;
        float gap = 0;
        // Compares neighbours in the order they are returned, so it relies on that being the order
        // in which they came.
        for (size_t i = 1; i < all.size(); ++i) gap = std::max(gap, all[i].position.x - all[i - 1].position.x);
        // 10 m/s and 40 particles a second make one every 0.25 m, whatever the length of a frame.
        EXPECT_NEAR(gap, 0.25f, 0.05f) << frame;
        DestroyNow(&system->Owner());
    }
}

TEST_F(ParticlesTest, ShapesAndForces) {
    struct Case {
        const char* name;
        // Called after the settings common to all cases, so a case may replace them, as the
        // gathering one does with "life".
        std::function<void(ParticleSystem&)> set;
        std::function<bool(const ParticleSystem::Particle&)> good;  // after half a second
    };
    const Case cases[] = {
        {"a ring flies outwards in its plane",
         [](auto& s) {
             // A radius of 1 plus 0.5 s at 2 m/s makes 2.
             s.shape = Shape::Ring, s.radius = 1, s.speed = {2, 2};
         },
         [](auto& p) { return std::abs(p.position.y) < 1e-3f && std::abs(glm::length(p.position) - 2) < 0.01f; }},
        {"below 0 it flies inwards",
         [](auto& s) {
             // 3 - 0.5 * 2 = 2, the same distance reached from outside.
             s.shape = Shape::Ring, s.radius = 3, s.speed = {-2, -2};
         },
         [](auto& p) { return std::abs(p.position.y) < 1e-3f && std::abs(glm::length(p.position) - 2) < 0.01f; }},
        {"a cone stays within its angle",
         [](auto& s) {
             s.shape = Shape::Cone, s.angle = 30, s.radius = 0.2f, s.speed = {4, 4};
         },
         [](auto& p) { return glm::normalize(p.position).y > std::cos(31 * pi / 180); }},
        {"gathering ends in the middle",
         [](auto& s) {
             // The life is a hair longer than the half second that passes, so the particles are
             // still there to be checked but at the very end of their way.
             s.shape = Shape::Sphere, s.radius = 1, s.gather = true, s.life = {0.501f, 0.501f};
         },
         [](auto& p) { return glm::length(p.position) < 0.05f; }},
        {"gravity pulls down, whatever the object's turn",
         [](auto& s) {
             // 8 * 0.5 * 0.5 / 2 = 1 m down. Were gravity taken in the object's own space, the
             // turn would show up as a movement along z.
             s.gravity = 8, s.GetTransform().SetEuler({90, 0, 0}), s.inWorld = true;
         },
         [](auto& p) { return std::abs(p.position.y + 1) < 0.25f && std::abs(p.position.z) < 0.01f; }},
        {"drag slows down",
         [](auto& s) {
             // Without drag they would get 5 m far. If the speed falls as e^(-8t), it ends at 0.18
             // m/s after about 1.2 m, just inside both limits.
             s.speed = {10, 10}, s.drag = 8;
         },
         [](auto& p) { return p.position.y < 1.5f && p.velocity.y < 0.25f; }},
        {"an orbit keeps its radius", [](auto& s) { s.shape = Shape::Ring, s.radius = 1, s.orbit = 360; },
         [](auto& p) { return std::abs(glm::length(p.position) - 1) < 0.01f; }},
    };
    for (const Case& one : cases) {
        auto* system = Add();
        // Fifty at once and a life of 5 s, so that all have the same age when checked and, unless
        // a case says otherwise, none is gone.
        system->bursts = {{0, 50}}, system->life = {5, 5};
        one.set(*system);
        Start(system);
        Frames(10, 0.05);
        auto all = All(system);
        EXPECT_EQ(all.size(), 50u) << one.name;
        for (auto& particle : all) {
            if (one.good(particle)) continue;
            ADD_FAILURE() << one.name << ": " << particle.position.x << " " << particle.position.y << " "
                          << particle.position.z;
            // One report for each case is enough; the other particles would mostly repeat it.
            break;
        }
        // The bounds are in world space. Particles of a system that is not inWorld are kept
        // relative to its object and have to be converted before the comparison.
        EXPECT_FALSE(system->GetBounds().IsEmpty());
        for (auto& particle : all)
            EXPECT_TRUE(system->GetBounds().Contains(
                system->inWorld ? particle.position : system->GetTransform().PointToWorld(particle.position)))
                << one.name;
        DestroyNow(&system->Owner());
    }
}

TEST_F(ParticlesTest, OthersReadAndWriteThem) {
    auto* system = Add();
    system->bursts = {{0, 4}}, system->life = {5, 5};
    Start(system);
    Frames(1);
    auto all = All(system);
    all[0].position = {1, 2, 3}, all[0].velocity = {1, 0, 0};
    // A life below 0 ends the particle, so three of the four are left after the next frame.
    all[2].life = -1;
    system->SetParticles(all);
    Frames(1);
    auto after = All(system);
    ASSERT_EQ(after.size(), 3u);
    // A velocity of 1 over 0.1 s moves x from 1 to 1.1.
    EXPECT_LT(glm::distance(after[0].position, vec3(1.1f, 2, 3)), 1e-3f);
}

TEST_F(ParticlesTest, FilesAreShort) {
    auto json =
        Json::Parse(R"({"name": "Burst", "components": [{"type": "engine.ParticleSystem", "bursts": [{"count": 9}],
        "life": [0.4, 0.65], "sizes": [[0, 0.5], [1, 1]], "colors": "ffffff:2 000000", "shape": "Sphere"}]})",
                    "burst.prefab");
    auto* system =
        Instantiate(*Template::FromJson(world, json, "burst.prefab")->Root())->GetComponent<ParticleSystem>();
    // The file leaves out most fields and uses short forms, and none of that may cause a warning.
    EXPECT_THAT(lines, testing::IsEmpty());
    EXPECT_EQ(system->bursts.size(), 1u);
    EXPECT_EQ(system->shape, Shape::Sphere);
    // Halfway between the sizes 0.5 at time 0 and 1 at time 1.
    EXPECT_EQ(system->Sizes().Evaluate(0.5f), 0.75f);
    EXPECT_GT(system->Colors().Evaluate(0).r, 1.2f) << "brighter than white";
    EXPECT_NEAR(system->Colors().Evaluate(1).r, 0, 1e-3f);
}

TEST_F(ParticlesTest, BoundsDropParticlesAndSaySo) {
    auto* greedy = Add("greedy");
    // Both the system's own limit and its burst ask for 100000, but one system gets 10000 at the
    // most and says so in a single line that names its object.
    greedy->maxParticles = 100000, greedy->bursts = {{0, 100000}}, greedy->life = {9, 9};
    Start(greedy);
    Frames(2);
    EXPECT_EQ(greedy->ParticleCount(), 10000);
    EXPECT_THAT(lines, testing::ElementsAre(testing::AllOf(testing::HasSubstr("greedy"), testing::HasSubstr("10000"))));
    // The limit for all systems together. The greedy one holds 10000, so 5 of the 20 wanted here
    // still fit.
    world.Get<Particles>().most = 10005;
    auto* late = Add("late");
    late->bursts = {{0, 20}}, late->duration = 0.1f, late->life = {0.2f, 0.2f};
    Start(late);
    Frames(1);
    EXPECT_EQ(late->ParticleCount(), 5);
    EXPECT_EQ(lines.size(), 2u);
    // Being cut short must not keep the system from ending, nor may the warning be repeated in
    // later frames.
    Frames(4);
    EXPECT_FALSE(late->IsPlaying()) << "it ends as ever";
    EXPECT_EQ(lines.size(), 2u);
}

TEST_F(ParticlesTest, TheFarthestComeFirst) {
    std::vector<ParticleInstance> all(300);
    // 7 and 300 have no common factor, so each depth from 0 to 299 occurs once, in mixed order.
    for (size_t i = 0; i < all.size(); ++i) all[i].position = {0, 0, float(i * 7 % 300)}, all[i].size = float(i);
    // Seen from z = -1 all of them lie on the same side, so farther simply means a larger z.
    SortFarthestFirst(all, {0, 0, -1});
    for (size_t i = 1; i < all.size(); ++i)
        EXPECT_LE(all[i].position.z,
                  all[i - 1].position.z * 1.01f + 0.01f);  // as near as half a per cent counts as equal
}
}  // namespace
}  // namespace engine

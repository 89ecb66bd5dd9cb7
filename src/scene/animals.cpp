/*
 * Moves a school of fish by steering each fish on its own. YuQun reads its numbers from a Lua
 * table and makes one fish in each frame as its child; every Yu then keeps a pointer to the school
 * for its settings, its neighbours, the food and the enemy. In fixed steps a fish adds up several
 * pulls into a wanted velocity now and then, and in between bends its body's velocity towards it
 * within limits of turning and acceleration. ShipAnimation stands apart and only sets the speed of
 * clips.
 */
#include "scene/animals.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "core/app_facade.h"
#include "core/lua_manager.h"
#include "engine/animation/clip_player.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::Normalized;
using engine::vec3;

bool YuQun::LoadLuaConfig() {
    auto* scripts = ZQ::AppFacade::luaManager();
    engine::LuaTable table =
        scripts ? scripts->CallIfThere<engine::LuaTable>("zq.ClientAnimalsManager.getFishConfig", fishType)
                : engine::LuaTable();
    // Without a table the fields stay untouched, and WhenStarted makes no fish.
    if (!table) return false;
    fishNum = table.Get<int>("fishNum", 0);
    const std::pair<const char*, float*> values[]{{"scale", &scale},
                                                  {"range", &range},
                                                  {"escapeDis", &escapeDis},
                                                  {"escapeWeight", &escapeWeight},
                                                  {"predationDis", &predationDis},
                                                  {"predationWeight", &predationWeight},
                                                  {"keepCreaterWeight", &keepCreaterWeight},
                                                  {"findFriendDis", &findFriendDis},
                                                  {"toFriendsCenterWeight", &toFriendsCenterWeight},
                                                  {"keepFriendDis", &keepFriendDis},
                                                  {"keepFriendDisWeight", &keepFriendDisWeight},
                                                  {"randWeight", &randWeight},
                                                  {"maxSpeed", &maxSpeed},
                                                  {"maxTurnSpeed", &maxTurnSpeed},
                                                  {"maxAcceleration", &maxAcceleration},
                                                  {"minCD", &minCD},
                                                  {"maxCD", &maxCD}};
    // A key that is absent sets its field to 0, whatever the field held before. rangeY and
    // keepFriendSpeedWeight are not in the list and keep their values.
    for (auto& [key, value] : values) *value = table.Get<float>(key, 0);
    return true;
}

void YuQun::WhenStarted() {
    if (!LoadLuaConfig()) return;
    // Kept as a member, because WhenEnabled may have to go on with the same routine.
    coming_ = CreateFish();
    GoOn();
}
/// Hidden while its fish came, it gets the others when it is shown again.
void YuQun::WhenEnabled() {
    // Before WhenStarted has run, run_ is empty and nothing begins here. Later this holds when the
    // run was stopped but the routine has not reached its end: hidden after 12 of 30 fish, it goes
    // on with the 13th, since the count lives in the routine.
    if (!coming_.Done() && run_ && run_->Done()) GoOn();
}
void YuQun::GoOn() {
    run_ = StartRoutine(coming_);
}
engine::Routine YuQun::CreateFish() {
    if (!fishPre) {
        engine::Warn("{} has no template for its fish", Owner().name);
        co_return;
    }
    constexpr int most = 200;  // each fish looks at all others
    if (fishNum > most) engine::Warn("{} fish in one school; {} must do", fishNum, most);
    auto& random = engine::TheRandom();
    // The template is checked in each round, as it may have gone during the wait for the frame's
    // end.
    for (int i = 0; i < std::min(fishNum, most) && fishPre; ++i) {
        engine::SceneObject* fish = engine::Instantiate(*fishPre, &Owner());
        float x = random.Float(-range, range), y = random.Float(-rangeY, rangeY), z = random.Float(-range, range);
        // Set relative to the school, so fish are scattered around it, each with its own heading.
        fish->GetTransform().SetLocal({x, y, z}, engine::FromEuler({0, random.Float(0, 360), 0}), vec3(scale));
        Yu* one = fish->AddComponent<Yu>();
        // The fish needs its school for everything it does; without one EachFixedStep returns at
        // once.
        one->yuqun = this;
        yuqun.push_back(one);
        // One fish in a frame spreads the cost of making a large school.
        co_await engine::FrameEnd();
    }
}

// --- one fish -------------------------------------------------------------------------------------------------------

void Yu::WhenCreated() {
    rb = Owner().GetOrAddComponent<engine::Rigidbody>();
    // Otherwise the body would sink, as nothing in the steering holds it up.
    rb->useGravity = false;
}

/// Turned towards `to` by at most `radians`, longer or shorter by at most `length`.
static vec3 Towards(vec3 from, vec3 to, float radians, float length) {
    float now = glm::length(from), wanted = glm::length(to);
    // The length changes separately from the direction. From (0, 0, 2) to (4, 0, 0) with 0.1
    // radians and a length of 0.5, the result is 2.5 long and turned by about 5.7 of the 90
    // degrees.
    float next = now + std::clamp(wanted - now, -length, length);
    // Without length there is no direction to turn from or to: a fish at rest takes the wanted
    // heading at once, and one that should stop slows down along its own.
    if (now < 1e-5f || wanted < 1e-5f) return wanted < 1e-5f ? Normalized(from) * next : Normalized(to) * next;
    float angle = engine::Angle(from, to), most = glm::degrees(radians);
    if (angle <= most) return Normalized(to) * next;
    vec3 axis = glm::cross(from, to);
    // For opposite directions the cross product vanishes, so an axis has to be chosen: the
    // vertical one.
    if (glm::length(axis) < 1e-6f) axis = {0, 1, 0};  // right behind it
    return engine::AngleAxis(most, Normalized(axis)) * Normalized(from) * next;
}

void Yu::EachFixedStep(float seconds) {
    if (!yuqun || !rb) return;
    // Looking at all other fish is costly, so the wanted velocity is worked out only at intervals
    // and steered towards in every step.
    if (curTime >= LIMIT_FIX_TIME) {
        Compute();
        curTime = 0;
    }
    // Both limits are per second and are scaled to the step: a turn speed of 2 allows 0.04 radians
    // in a step of 0.02 seconds.
    vec3 velocity =
        Towards(rb->Velocity(), curVelocity, yuqun->maxTurnSpeed * seconds, yuqun->maxAcceleration * seconds);
    rb->SetVelocity(velocity);
    // A fish that hardly moves has no usable direction and keeps facing as before.
    if (glm::length(velocity) > 1e-4f) GetTransform().SetForward(velocity);
    curTime += seconds;
}

static vec3 PlaceOf(const engine::Component& one) {
    return one.GetTransform().Position();
}

vec3 Yu::RandomVelocity() {
    // The countdown goes by calls, 0.02 for each, and Compute makes one call: a wait of 1 lasts
    // about 50 computations. Until it runs out, the same random pull is returned.
    t -= 0.02f;
    if (t <= 0) {
        auto& random = engine::TheRandom();
        // The wait drawn last time is used now, and the one drawn below serves the next round.
        t = cd;
        cd = random.Float(yuqun->minCD, yuqun->maxCD);
        float x = random.Float(-1, 1), y = random.Float(-1, 1), z = random.Float(-1, 1);
        randVelocity = Normalized({x, y, z}) * yuqun->randWeight;
    }
    return randVelocity;
}
std::vector<Yu*> Yu::GetFriends() const {
    std::vector<Yu*> friends;
    // The fish is in the list itself, at distance 0, so with a findFriendDis above 0 its own place
    // and velocity count in the sums over friends.
    for (auto& fish : yuqun->yuqun)
        if (fish && glm::distance(PlaceOf(*fish), PlaceOf(*this)) < yuqun->findFriendDis) friends.push_back(fish.Get());
    return friends;
}
vec3 Yu::PredationVelocity() const {
    if (!yuqun->Food) return vec3(0);
    vec3 way = yuqun->Food->GetTransform().Position() - PlaceOf(*this);
    // Food pulls with the same strength at any distance below 9999: 2.25 times the weight.
    return glm::length(way) < 9999 ? Normalized(way) * 1.5f * 1.5f * yuqun->predationWeight : vec3(0);
}
vec3 Yu::EscapeVelocity() const {
    if (!yuqun->enemy || yuqun->escapeDis <= 0) return vec3(0);
    vec3 way = PlaceOf(*this) - yuqun->enemy->GetTransform().Position();
    // Grows from 0 at escapeDis to 1.5 at the enemy and is squared below. With an escapeDis of 4
    // and the enemy 2 away it is 0.75, which makes about 0.56 times the weight.
    float near = std::clamp((yuqun->escapeDis - glm::length(way)) / yuqun->escapeDis, 0.0f, 1.0f) * 1.5f;
    return Normalized(way) * near * near * yuqun->escapeWeight;
}
vec3 Yu::KeepFriendsVelocity(const std::vector<Yu*>& friends) const {
    vec3 sum(0);
    for (Yu* fish : friends)
        if (fish->rb) sum += fish->rb->Velocity();
    // Only the common heading counts, not how fast the friends swim.
    return Normalized(sum) * yuqun->keepFriendSpeedWeight;
}
vec3 Yu::KeepCreaterDisVelocity() const {
    // Not normalised, unlike the other pulls: it grows with the distance, 1 at 10 units for a
    // weight of 1, so strays are drawn back harder the farther they are.
    return (PlaceOf(*yuqun) - PlaceOf(*this)) * 0.1f * yuqun->keepCreaterWeight;
}
vec3 Yu::ToCenterVelocity(const std::vector<Yu*>& friends) const {
    if (friends.empty()) return vec3(0);
    vec3 sum(0);
    for (Yu* fish : friends) sum += PlaceOf(*fish);
    return Normalized(sum / float(friends.size()) - PlaceOf(*this)) * yuqun->toFriendsCenterWeight;
}
vec3 Yu::ClampVelocity(vec3 velocity) const {
    float length = glm::length(velocity);
    // Scales the whole vector, so the direction stays.
    return length > yuqun->maxSpeed ? velocity * (yuqun->maxSpeed / length) : velocity;
}
void Yu::Compute() {
    vec3 wander = RandomVelocity();
    auto friends = GetFriends();
    vec3 sum = PredationVelocity() + EscapeVelocity() + KeepFriendsVelocity(friends) + KeepCreaterDisVelocity() +
               ToCenterVelocity(friends) + wander;
    // Steering asks for no rise or fall, so differences in height do not count in the wanted
    // velocity.
    sum.y = 0;
    // With a maxSpeed of 2 the sum is divided by 14, so a sum of length 7 asks for 0.5 and one of
    // 28 for the full speed. A maxSpeed of 0, as after an absent key, asks for rest instead of
    // dividing by zero.
    curVelocity = yuqun->maxSpeed > 0 ? ClampVelocity(sum / (yuqun->maxSpeed * 7)) : vec3(0);
}

void ShipAnimation::WhenStarted() {
    // Passed on once, at the start; an object without a clip player is left alone.
    if (auto* player = Owner().GetComponent<engine::ClipPlayer>()) player->SetSpeed(speed);
}

DESCRIBE(YuQun) {
    type.Base<engine::Component>();
    type.Summary("A school of fish.");
    type.Fields<&YuQun::fishType, &YuQun::fishPre, &YuQun::rangeY, &YuQun::Food, &YuQun::enemy,
                &YuQun::keepFriendSpeedWeight, &YuQun::foodTag, &YuQun::enemyTag, &YuQun::fishNum, &YuQun::scale,
                &YuQun::range>();
    type.States<&YuQun::yuqun>();
    type.Methods<&YuQun::LoadLuaConfig>();
}
DESCRIBE(Yu) {
    type.Base<engine::Component>();
    type.States<&Yu::yuqun, &Yu::rb, &Yu::curVelocity>();
}
DESCRIBE(ShipAnimation) {
    type.Base<engine::Component>();
    type.Summary("How fast a ship's clips play.");
    type.Fields<&ShipAnimation::speed>();
}

GROWS(YuQun::yuqun);

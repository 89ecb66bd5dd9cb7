/*
 * Finds a creature's place on a closed loop from the time of day, so nothing has to be synced.
 * WhenStarted must come first: it computes how long each segment takes, finds the current one and
 * lays the first curve. Each frame then takes the clock modulo the whole loop, subtracts the
 * segments already passed and evaluates the curve there. A segment that is used up raises
 * newIndex, and the next frame begins a new curve.
 */
#include "entities/tween_path_view.h"

#include <cmath>
#include <ctime>

#include "core/game_log.h"
#include "engine/animation/animator.h"
#include "engine/scene/clock.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

using engine::vec3;

/// Since midnight here.
float TweenPathView::SecondsOfDay() {
    int64_t now = engine::WallClock();
    std::time_t seconds = now / 1000;
    std::tm here{};
    localtime_r(&seconds, &here);
    return float(here.tm_hour * 3600 + here.tm_min * 60 + here.tm_sec) + float(now % 1000) / 1000;
}

void TweenPathView::WhenStarted() {
    if (auto* animator = Owner().GetComponent<engine::Animator>()) animator->SetBool("moving", true);
    CalcTotalTime();
    if (pathNodes.size() < 2) Utility::GameLog::LogError("玄鲸的路点设置错误，至少需要一个路点");
}

void TweenPathView::CalcTotalTime() {
    timeList.clear();
    totalTime = 0;
    // Node wraps round, so the last segment leads back to the start: four nodes give four
    // segments.
    for (size_t i = 0; i < pathNodes.size(); ++i) {
        float length = glm::distance(Node(int(i)), Node(int(i) + 1));
        timeList.push_back(speed > 0 ? length / speed : 0);
        totalTime += timeList.back();
    }
    if (totalTime <= 0) return;  // it stands
    currentTime = std::fmod(SecondsOfDay(), totalTime);
    // With segments of 4, 6 and 5 seconds and 12 seconds into the loop, 4 and 6 are taken off:
    // index 2, with 2 seconds gone.
    for (currentIndex = 0; currentTime >= Segment(currentIndex) && currentIndex + 1 < int(timeList.size());)
        currentTime -= Segment(currentIndex++);
    vec3 from = Node(currentIndex), to = Node(currentIndex + 1);
    GetTransform().SetPosition(engine::Lerp(from, to, currentTime / Segment(currentIndex)));
    GetTransform().LookAt(to);
    // From the node, not from the creature's place, because currentTime counts from the segment's
    // start.
    BeginCurve(from);
}

/// From a point to the next three nodes; only the way to the first of them is gone before the next curve begins.
void TweenPathView::BeginCurve(vec3 from) {
    controlPoints_[0] = from;
    for (int i = 1; i < 4; ++i) controlPoints_[i] = Node(currentIndex + i);
    currentTotalTime = Segment(currentIndex) + Segment(currentIndex + 1) + Segment(currentIndex + 2);
}

void TweenPathView::EachFrame(float) {
    engine::Transform& place = GetTransform();
    if (pathNodes.size() < 3 || totalTime <= 0) {
        if (!pathNodes.empty()) place.SetPosition(Node(0));
        return;
    }
    // currentIndex moved on at the end of the last frame. Beginning where the creature stands
    // avoids a jump between the curves.
    if (std::exchange(newIndex, false)) BeginCurve(place.Position());

    currentTime = std::fmod(SecondsOfDay(), totalTime);
    for (int i = 0; i < currentIndex; ++i) currentTime -= Segment(i);
    // The clock has begun the loop anew while the index is still on its last segment. With 4, 6
    // and 5 seconds, index 2 and a clock of 0.5: 0.5 - 10 + 15 = 5.5, which is past 5, so the
    // index moves on to 0.
    if (currentTime < 0) currentTime += totalTime;
    newIndex = currentTime > Segment(currentIndex);

    float u = currentTime / currentTotalTime, m = std::max(1 - u, 0.0f);
    vec3 next = controlPoints_[0] * (m * m * m) + controlPoints_[1] * (3 * m * m * u) +
                controlPoints_[2] * (3 * m * u * u) + controlPoints_[3] * (u * u * u);
    // Before the move, since LookAt needs the old place to look from.
    Turn(next);
    place.SetPosition(next);
    if (newIndex) currentIndex = (currentIndex + 1) % int(pathNodes.size());
}

/// Towards growing yaws only, and smoothly when it would be a jump.
void TweenPathView::Turn(vec3 next) {
    engine::Transform& place = GetTransform();
    engine::quat before = place.Rotation();
    float yawBefore = place.Euler().y;
    place.LookAt(next);
    float change = place.Euler().y - yawBefore;
    // From 350 to 10 degrees the change is -340, really 20 forwards, and passes; from 10 to 350 it
    // is 340, really 20 back, and is undone.
    if ((change < 0 && change > -180) || change > 180) {
        place.SetRotation(before);
        change = 0;
    }
    if (!rotating && std::abs(change) <= maxChangeAngle) return;
    float wanted = place.Euler().y;
    place.SetRotation(engine::Lerp(before, place.Rotation(), lerpSpeed));
    // Smoothing goes on over the next frames, even for small changes, until less than a degree is
    // left.
    rotating = std::abs(wanted - place.Euler().y) >= 1;
}

DESCRIBE(TweenPathView) {
    type.Base<Core::UIPage>();
    type.Summary("A creature on a closed loop; the time of day says where it is.");
    type.Fields<&TweenPathView::pathNodes, &TweenPathView::speed, &TweenPathView::lerpSpeed,
                &TweenPathView::maxChangeAngle>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::TweenPathView::pathNodes);
GROWS(ZQ::FwGame::TweenPathView::timeList);

/*
 * Spins a wheel to a slot and keeps the doors open while it turns. The message's number goes to
 * StartLottery, which works out the angle and the peak speed; EachFrame then turns the wheel and
 * shuts the doors when the time is up. currentPos and currentAngle carry the resting place over to
 * the next spin.
 */
#include "entities/boss_lottery_view.h"

#include <cmath>

#include "engine/animation/clip_player.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

static constexpr const char *OPEN_DOOR_ANI = "open_door", *CLOSE_DOOR_ANI = "close_door";

const Core::MessageTable& BossLotteryView::Handlers() const {
    static const Core::MessageTable table{{"BOSS_LOTTERY_ROTATE", &BossLotteryView::OnRotate}};
    return table;
}
void BossLotteryView::OnRotate(Core::IMessage& message) {
    StartLottery(int(message.body().Int()));
}

void BossLotteryView::WhenStarted() {
    if (doorRoot)
        for (engine::ClipPlayer* door : doorRoot->GetComponentsBelow<engine::ClipPlayer>(true)) doors.push_back(door);
    for (auto& door : doors) {  // closed: the first picture of their opening
        door->Play(OPEN_DOOR_ANI);
        door->Sample();
        door->Stop();
    }
}

void BossLotteryView::SetDoorStatus(bool open) {
    for (auto& door : doors)
        if (door) door->Play(open ? OPEN_DOOR_ANI : CLOSE_DOOR_ANI);
}

// The way is counted towards lower slots: from 0 to 3 of 8 it is 0 - 3 + 8 = 5 steps, 225 degrees
// on top of minRotateAngle. Ending on the same slot adds a whole turn, and a totalPos of 0 adds
// nothing.
void BossLotteryView::StartLottery(int endPos) {
    const int64_t steps = int64_t(currentPos) - endPos + (endPos < currentPos ? 0 : totalPos);
    rotateAngle = minRotateAngle + float(totalPos ? steps * 360 / totalPos : 0);
    rotateCurrentTime = 0;
    inRotate = true;
    // The speed rises and falls as a triangle, whose area is half of peak times time: 585 degrees
    // in 5 s need a peak of 234.
    maxSpeed = 2 * rotateAngle / rotateTime;
    currentPos = endPos;
    SetDoorStatus(true);
}

void BossLotteryView::EachFrame(float seconds) {
    if (!inRotate || !rotateRoot) return;
    engine::Transform& wheel = rotateRoot->GetTransform();
    if (rotateCurrentTime < rotateTime) {  // faster up to the middle, then slower
        rotateCurrentTime += seconds;
        float t = rotateCurrentTime < rotateTime / 2 ? rotateCurrentTime : rotateTime - rotateCurrentTime;
        float speed = maxSpeed * 2 * t / rotateTime;
        return wheel.SetLocalEuler({0, 0, wheel.LocalEuler().z + speed * seconds});
    }
    // Frame steps only come near the angle, so the end is set from the sum of all spins and not
    // from where the wheel is.
    currentAngle = std::fmod(currentAngle + rotateAngle, 360.0f);
    wheel.SetLocalEuler({0, 0, currentAngle});
    inRotate = false;
    SetDoorStatus(false);
}

DESCRIBE(BossLotteryView) {
    type.Base<Core::UIPage>();
    type.Summary("A wheel with slots behind doors, which a message spins.");
    type.Fields<&BossLotteryView::minRotateAngle, &BossLotteryView::rotateRoot, &BossLotteryView::doorRoot,
                &BossLotteryView::rotateTime, &BossLotteryView::totalPos>();
    type.Methods<&BossLotteryView::StartLottery, &BossLotteryView::SetDoorStatus>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::BossLotteryView::doors);

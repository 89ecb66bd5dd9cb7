#pragma once
#include "core/ui_page.h"
#include "entities/views.h"

/// A wheel with slots behind doors: "BOSS_LOTTERY_ROTATE" with a slot spins it until it rests there.
namespace ZQ::FwGame {

class BossLotteryView : public Core::UIPage {
public:
    float minRotateAngle = 360;  // that every spin adds
    engine::Ref<engine::SceneObject> rotateRoot, doorRoot;
    float rotateTime = 5;  // seconds
    int totalPos = 8;

    const Core::MessageTable& Handlers() const override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void StartLottery(int endPos);
    void SetDoorStatus(bool open);

private:
    void OnRotate(Core::IMessage& message);
    std::vector<engine::Ref<engine::ClipPlayer>> doors;
    bool inRotate = false;
    float rotateCurrentTime = 0, rotateAngle = 0, currentAngle = 0, maxSpeed = 0;
    int currentPos = 0;
};
}  // namespace ZQ::FwGame

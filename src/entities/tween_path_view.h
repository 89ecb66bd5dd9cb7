#pragma once
#include <vector>

#include "core/ui_page.h"

/// A creature on a closed loop of nodes. The time of day says where it is, so every player sees it at the same place.
namespace ZQ::FwGame {

class TweenPathView : public Core::UIPage {
public:
    std::vector<engine::vec3> pathNodes;  // in the world; the last one joins the first
    float speed = 1;                      // metres a second
    float lerpSpeed = 0.03f;              // part of a smoothed turn taken each frame
    float maxChangeAngle = 3;             // from here on turns are smoothed

    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    static float SecondsOfDay();
    void CalcTotalTime();
    void BeginCurve(engine::vec3 from);
    void Turn(engine::vec3 next);
    engine::vec3 Node(int index) const { return pathNodes[size_t(index) % pathNodes.size()]; }
    float Segment(int index) const { return timeList[size_t(index) % timeList.size()]; }

    std::vector<float> timeList;  // of each segment
    float totalTime = 0, currentTime = 0, currentTotalTime = 0;
    int currentIndex = 0;
    bool newIndex = false, rotating = false;
    engine::vec3 controlPoints_[4]{};
};
}  // namespace ZQ::FwGame

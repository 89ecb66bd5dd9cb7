#pragma once
#include "engine/scene/component.h"

/// The clock of all timed players: waits, runs for its life time, then pauses and begins again, or ends.
/// Of the two times that curves get, the one of the loop begins anew with it; the running time goes on, so what a curve
/// gives in later loops is up to its wrap mode.
namespace Framework {

class WaitAgaindUpdate : public engine::Component {
public:
    enum class FuncEnum { NULL_, UpdateWait, UpdateRun, UpdateAgain };
    float m_Delay = 0;
    float m_Interval = 0;  // between two loops
    float m_LifeTime = 1;
    bool m_Looping = true;

    virtual void OnUpdate(float seconds);
    virtual void OnStart() { AgainPlay(); }
    virtual void AgainPlay();
    virtual void Stop();
    virtual void Wait() {}
    virtual void EndWait() { UpdateRun(0); }
    virtual void Run() {}
    virtual void End();
    virtual void func(float seconds);

    void UpdateWait(float seconds);
    void UpdateRun(float seconds);
    void UpdateAgain(float seconds);
    void SetTimeZero() { nowTime = allTime = 0; }
    float NowTime() const { return nowTime; }
    bool IsRun() const { return isRun; }

protected:
    float LoopPart() const { return m_LifeTime > 0 ? nowTime / m_LifeTime : 1; }
    float RunningPart() const { return m_LifeTime > 0 ? allTime / m_LifeTime : 1; }
    float nowTime = 0, allTime = 0;
    bool isRun = true;
    FuncEnum funcEnum = FuncEnum::NULL_;
};
}  // namespace Framework

#pragma once
#include <utility>
#include <vector>

#include "engine/scene/scene_object.h"

/// Hides decoration that weak devices shall not draw, one object a frame. The level is the preference
/// "performanceLevel": 3 medium, 4 low, 5 lowest; anything else shows all.
/// The scripts tell a new one by `GraphicQualityAdapter.RefreshAllImmediatelyAdapter()`. Threads: main thread.
class GraphicQualityAdapter : public engine::Component {
public:
    using List = std::vector<engine::Ref<engine::SceneObject>>;
    List lowestHideGoList, lowHideGoList, middleHideGoList;
    bool onlySetOnce = false;
    bool immediately = false;  // takes part in `RefreshAllImmediatelyAdapter`
    bool isSetted = false;

    static int graphicQuality();
    static void RefreshAllImmediatelyAdapter();
    void SetQuality(int level);
    void SetLowQuality() { SetQuality(4); }
    void SetMiddleQuality() { SetQuality(3); }
    void SetHighQuality() { SetQuality(2); }
    /// For authors: takes objects out that an earlier list has (lowest, low, middle).
    void RemoveRepeate();

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDestroyed() override;

private:
    void EnableObjectList(const List& list, bool show);
    engine::Routine Switch();
    static inline std::vector<GraphicQualityAdapter*> immediatelyAdapterSet;
    std::vector<std::pair<engine::Ref<engine::SceneObject>, bool>> operateDic;
    engine::Ptr<engine::RoutineRun> switching_;
};

/// The same for the login scene, told by the scripts.
class LoginSceneQuality : public engine::Component {
public:
    static inline engine::Ref<LoginSceneQuality> loginSceneQuality;
    engine::Ref<engine::SceneObject> reflectCamera, plane, particleRoot, shadowMappingCamera;
    GraphicQualityAdapter::List lowHideGoList, middleGoList;
    void SetQuality(int level);
    void WhenCreated() override { loginSceneQuality = this; }
    void WhenDestroyed() override;
};

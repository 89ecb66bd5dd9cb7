#pragma once
#include <limits>
#include <map>
#include <set>

#include "engine/animation/spring_bone.h"
#include "engine/scene/component.h"

/// Keeps swinging hair and cloth within a budget: a model's spring bones swing only while it is seen, near the camera,
/// and while the bones of all models together stay below `maxBoneCount`. The scripts raise the budget.
/// Example, in a script: SpringBoneContainer.maxBoneCount = 60

/// A spring bone that begins switched off; its container switches it on.
class SpringBoneEx final : public engine::SpringBone {
public:
    /// The settings of another one; what they refer to is looked up by name among this object's children.
    void Copy(const engine::SpringBone& source);
    void SetRoot(engine::Transform* root);
    int32_t SpringBonesCount() const { return count_; }
    void WhenCreated() override;

private:
    int32_t count_ = 0;
};

class SpringBoneContainer final : public engine::Component {
public:
    static inline int32_t sAllActiveSpringBonesCount = 0;
    static inline std::set<SpringBoneContainer*> sSpringBonesContainerSet;
    static inline int32_t maxBoneCount = 5;
    static inline float disableDistance = 30;

    using Bones = std::vector<engine::Ref<SpringBoneEx>>;
    std::map<std::string, Bones> dbDic;
    int32_t activeSpringBonesCount = 0;
    bool mIsVisible = false, mIsActive = false, mIsEnable = false;
    float mDistanceToTarget = std::numeric_limits<float>::max();
    engine::Ref<engine::Transform> distantTarget;
    double mTime = 0;

    /// Takes the place of the key's earlier bones, which are switched off.
    void AddBoneArray(const std::string& key, Bones bones);
    void EnableSpringBones(bool enable);
    void CalculateSpringBonesCount();
    static void CalculateAllActiveSpringBonesCount();
    int32_t GetActiveSpringBonesCount() const { return mIsEnable ? activeSpringBonesCount : 0; }
    void UpdateState();

    void WhenCreated() override;
    void WhenDestroyed() override;
    void EachFrame(float seconds) override;
};

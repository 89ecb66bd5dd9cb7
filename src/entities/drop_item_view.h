#pragma once
#include "entities/entity.h"

/// One dropped item's way: it falls, lies, floats up when it is picked up, and flies to who took it.
/// Moves in the physics step. Each report comes after the change, with the item; a listener may give the item back.
namespace engine {
class BoxCollider;
class CapsuleCollider;
}  // namespace engine
namespace ZQ::FwGame {

class DropItemView : public Entites::Entity {
public:
    using vec3 = engine::vec3;
    enum class DropType : int { StayGround = 0, Parabola = 1, Fall = 2, Animation = 3 };
    enum class DropPhase : int { Init = 0, Droping = 1, StayGrond = 2, Float = 3, FollowTarget = 4, Acquire = 5 };
    static constexpr float RaycastDistance = 3;

    engine::Ref<engine::SceneObject> target;  // flies there when it is picked up
    engine::Ref<engine::Component> toplogo;   // its name plate, the scripts'
    engine::Ref<engine::SceneObject> model, groundFx, followFx, triggerFx;
    std::string gbId;
    int modelId = 0;
    float maxMoveSpeed = 15, minVerticalSpeed = 5, maxVerticalSpeed = 10;  // of an arc without an aim
    float minRotateSpeed = 360, maxRotateSpeed = 720, gravityFactor = 1.5f;
    float stayGroundTime = 3000;
    float floatGravityFactor = 1, floatVerticalSpeed = 1, floatTime = 0.2f;
    float followAcceleration = 10, followMaxSpeed = 20, maxFollowRotateSpeed = 100;
    float dropTimeMax = 1, dropTimeMin = 0.5f;
    bool hideModel = false;
    std::string spawnAniName = "spawn";
    engine::Event<DropItemView*> OnAcquire, OnStartFollow, OnStayGround, OnDisappear;
    engine::Callback<void(DropItemView*)> over;  // once all have heard the last report: takes the object back

    void WhenCreated() override;
    void EachFixedStep(float seconds) override;
    DropPhase Phase() const { return dropPhase; }

    void StartDrop(int showType);
    /// In any phase; `target` is where it flies.
    void PickUp();
    void SetEndPosition(bool fixed, float x, float y, float z) { isFixedEnd = fixed, endPosition = {x, y, z}; }
    void SetFollowTarget(bool follow) { followTarget = follow; }
    void SetAutoGet(bool automatic) { isAutoGet = automatic; }
    void SetSpawnAni(const std::string& name) { spawnAniName = name; }
    void SetLayer(int layer);
    void SetBoxSize(float x, float y, float z);
    void SetCapsuleRadius(float radius);
    void SetCapsuleHeight(float height);
    engine::BoxCollider* boxCollider();
    engine::CapsuleCollider* capsuleCollider();  // added when it is missing

private:
    float GetDropHeight(vec3 at) const;
    vec3 GetMoveStep(vec3 from, vec3 step) const;
    void StayOnGround();
    void StartDropParabola();
    void UpdateDropParabola(float seconds);
    void StartDropFall();
    void UpdateDropFall(float seconds);
    void StartDropAnimation();
    void UpdateFollowTarget(float seconds);
    void End(const engine::Event<DropItemView*>& report);

    engine::Ref<AnimatorLoader> animatorLoader;
    engine::Ref<engine::BoxCollider> _boxCollider;
    engine::Ref<engine::CapsuleCollider> _capsuleCollider;
    DropPhase dropPhase = DropPhase::Init;
    DropType dropType = DropType::Parabola;
    vec3 MoveSpeed{0}, endPosition{0};
    float dTime = 0, followSpeed = 0, rotateSpeed = 360, dropTime = 0.5f, groundY = 0;
    bool isFixedEnd = false, followTarget = false, isAutoGet = false;
};
}  // namespace ZQ::FwGame

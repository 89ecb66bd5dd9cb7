#pragma once
#include "core/ui_page.h"

/// Marks over fallen players whom the main player can bring back. The nearest lies on top.
/// The marks are direct children of the object with the panel:
///     local mark = object:GetComponent(ZQ.Panel.ReviveTargetItem)
///     mark:Init(player)                     -- from now on the panel places it, every frame
/// Threads: main thread.
namespace ZQ::Entites {
class EntityPlayer;
}
namespace ZQ::Panel {
class ReviveTargetItem;

class ReviveSkillPanel : public Core::UIPage {
public:
    std::vector<engine::Ref<ReviveTargetItem>> targetList;  // the farthest first
    void AddTarget(ReviveTargetItem* marker);
    void RemoveTarget(ReviveTargetItem* marker) { std::erase(targetList, marker); }
    void EachLateFrame(float seconds) override;
    void WhenDestroyed() override;
};

class ReviveTargetItem : public Core::UIPage {
public:
    engine::vec3 offset{0, 1, 0};                  // from the player, in the world
    engine::Ref<engine::Transform> holdTransform;  // followed instead of the player
    bool visible = true;
    float visibleNear = 0.5f, visibleFar = 50;  // metres from the camera's plane: hidden at both
    float distance = 0;
    engine::Ref<engine::Transform> trans, entityTrans;
    engine::vec3 targetPosition{0};
    engine::Ref<ReviveSkillPanel> sortPanel;

    Entites::EntityPlayer* entity() const { return entity_.Get(); }
    /// False when it was this player's already.
    bool Init(Entites::EntityPlayer* player);
    void UpdatePosition();
    void WhenDestroyed() override;

private:
    engine::Ref<Entites::EntityPlayer> entity_;
};
}  // namespace ZQ::Panel

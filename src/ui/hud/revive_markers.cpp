#include "ui/hud/revive_markers.h"

#include <algorithm>

#include "core/app_facade.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_player.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Panel {
using engine::vec3;

void ReviveSkillPanel::AddTarget(ReviveTargetItem* marker) {
    if (std::find(targetList.begin(), targetList.end(), marker) == targetList.end()) targetList.push_back(marker);
}
void ReviveSkillPanel::EachLateFrame(float) {
    std::erase_if(targetList, [](auto& marker) { return !marker; });
    std::stable_sort(targetList.begin(), targetList.end(), [](auto& a, auto& b) { return a->distance > b->distance; });
    for (size_t i = 0; i < targetList.size(); ++i) {
        targetList[i]->UpdatePosition();
        if (targetList[i]->Owner().SiblingIndex() != int(i)) targetList[i]->Owner().SetSiblingIndex(int(i));
    }
}
void ReviveSkillPanel::WhenDestroyed() {
    targetList.clear();
}

bool ReviveTargetItem::Init(Entites::EntityPlayer* player) {
    if (!trans) trans = &GetTransform();
    if (!player || entity_ == player) return false;
    entity_ = player;
    entityTrans = Entites::AgentOf(player);
    Owner().name = std::to_string(player->id);
    sortPanel = Owner().Parent() ? Owner().Parent()->GetComponent<ReviveSkillPanel>() : nullptr;
    if (sortPanel) sortPanel->AddTarget(this);
    UpdatePosition();
    return true;
}

void ReviveTargetItem::UpdatePosition() {
    auto* ui = AppFacade::uiManager();
    if (!ui || !trans) return;
    if (engine::Transform* anchor = holdTransform ? holdTransform.Get() : entityTrans.Get())
        targetPosition = anchor->Position() + offset;
    const engine::vec4 seen = ui->worldToUIMatrix * engine::vec4(targetPosition, 1);
    distance = seen.w == seen.w ? seen.w : 0;  // what is no number can't be sorted
    const bool shown = visible && distance > visibleNear && distance < visibleFar;
    if (shown) trans->SetPosition(vec3(seen) / seen.w);
    trans->SetLocalScale(vec3(shown ? 1 : 0));
}
void ReviveTargetItem::WhenDestroyed() {
    if (sortPanel) sortPanel->RemoveTarget(this);
}

DESCRIBE(ReviveSkillPanel) {
    type.Base<Core::UIPage>();
    type.Summary("Keeps the marks over fallen players in order.");
}
DESCRIBE(ReviveTargetItem) {
    using Self = ReviveTargetItem;
    type.Base<Core::UIPage>();
    type.Summary("A mark over a fallen player.");
    type.Fields<&Self::offset, &Self::holdTransform, &Self::visible, &Self::visibleNear, &Self::visibleFar>();
    type.States<&Self::distance>();
    type.Properties<&Self::entity>();
    type.Methods<&Self::Init, &Self::UpdatePosition>();
}
}  // namespace ZQ::Panel

GROWS(ZQ::Panel::ReviveSkillPanel::targetList);

#pragma once
#include "entities/drop_item_view.h"

/// Puts dropped items into the world for the scripts: object, pick-up trigger, model, glow, and the way down.
/// What an item is and who may take it stays with the scripts; they hear of it by its id ("gbId"), as text.
/// Example (Lua):
///     local drops = ZQ.AppFacade.dropItemManager
///     drops.OnItemPickAvailable:Add(function(id) ... end)
///     local item = drops:CreateDropItem { gbId = "12", modelRoute = 2, modelId = "3001", showType = 1, quality = 3 }
///     drops:PickUpDropItem(item)
namespace ZQ::Mgr {

class DropItemManager final : public Core::UIPage {
public:
    using SceneObject = engine::SceneObject;
    using DropItemView = FwGame::DropItemView;
    engine::Event<std::string> OnDestroyTopLogo, OnDestroyModel, OnItemPickAvailable;
    engine::Ref<SceneObject> positionRoot;

    void WhenStarted() override;
    SceneObject* CreateDropItem(const engine::LuaTable& item);
    void SetDropModelState(SceneObject* item, bool hidden);
    void AddToplogo(SceneObject* item, engine::Component* plate);
    void PickUpDropItem(SceneObject* item);
    void DestroyDropItem(SceneObject* item);
    /// For an object that the scripts made: trigger, reports, and the drop. They set what they need on its view.
    void RegisterDropTrigger(SceneObject* item, const std::string& id, float radius, float height, int showType);
    /// Only the trigger.
    void RegisterNpcDropTrigger(SceneObject* item, const std::string& id, float radius, float height, int triggerType,
                                int layer);
    SceneObject* InitDropPart(const std::string& assetName, const std::string& assetPath, SceneObject* parent,
                              bool active);
    SceneObject* SpawnModel(const std::string& assetName, const std::string& assetPath);

private:
    using Report = engine::Callback<void(DropItemView*)>;
    FwGame::TriggerView* SetUpTrigger(DropItemView& view, const std::string& id, float radius, float height, int type);
    void Listen(DropItemView& view);
    void TakeBack(DropItemView* view);
    void OnStayGround(DropItemView* view);
    void OnStartFollowTarget(DropItemView* view);
    void OnAquireItem(DropItemView* view);
    void OnItemDisappear(DropItemView* view);
    Report acquired_, follows_, lies_, disappeared_, over_;
};
}  // namespace ZQ::Mgr

#pragma once
#include <optional>
#include <vector>

#include "core/game_const.h"
#include "core/ui_view.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"

/// A browser through the scene tree made of controls, one level at a time: the panel "hierarchy_panel" gets it from the
/// interface's manager. Each object is a row with a switch for its activity and a way to its children.
/// Its template has the children "Title" (a text), "BackBtn" and "CloseBtn"; the one for rows, at `ROW_TEMPLATE`, has
/// "ActiveToggle" with a text "Label" and "EnterItem" with a text "Text". Threads: main thread.
/// Errors: without the row's template the browser stays empty, with an error in the log.
namespace engine {
class Button;
}

class HierarchyPanel final : public ZQ::Core::UIView {
public:
    static constexpr const char* ROW_TEMPLATE = ZQ::Const::GameConst::HIERARCHY_NODEITEM;
    template <class T>
    using Ref = engine::Ref<T>;
    static inline Ref<HierarchyPanel> instance;  // the one that started last

    Ref<engine::Text> titleText;
    Ref<engine::Button> btnClose, btnBack;
    engine::vec2 itemSizeInPercent{0.32f, 0.14f}, itemLayoutNum{3, 6};
    Ref<engine::SceneObject> noteItem;
    int envItemNum = 0;
    Ref<engine::Transform> curParent;  // none: the top of the tree
    std::vector<Ref<engine::SceneObject>> cacheList;
    std::optional<std::vector<Ref<engine::Transform>>> rootItemList;  // as the top was first seen

    void RefreshPanel();
    void ClosePanel();
    void BackToParent();
    void ClearPanel();
    void AppendTransformItem(engine::Transform& t);
    engine::SceneObject* AllocEnvItem();

    void WhenStarted() override;
    void WhenDestroyed() override;

private:
    engine::Ptr<engine::Counted> template_;  // the load handle: keeps the row's template
};

/// A row of it.
class NodeItem final : public engine::Component {
public:
    engine::Ref<engine::Toggle> activeToggle;
    engine::Ref<engine::Button> enterBtn;
    engine::Ref<engine::Transform> refTrans;

    void SetLabel(const std::string& text);
    void SetBtnLabel(const std::string& text);
    void RefreshInfo(engine::Transform* t);
    void EnterDetail();
    void OnValueChanged();
    void WhenCreated() override;

private:
    engine::Ref<engine::Text> labelText, btnLabelText;
};

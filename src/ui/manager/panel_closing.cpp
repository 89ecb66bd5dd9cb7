#include <algorithm>

#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "ui/manager/ui_cache_mark.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using Const::GameConst;
using engine::Canvas;
using engine::SceneObject;

void UIManager::CloseUIPanel(View* closed, bool force) {
    Ref<View> view = closed;
    if (!view) return;
    if (!std::ranges::count(normalPanelList, view) && !std::ranges::count(fixedPanelList, view))
        return Utility::GameLog::LogWarning(Utility::Format("{0} never opened!", view->Owner().name));
    auto relation = normalPanel2HidePanel.find(view);
    if (relation != normalPanel2HidePanel.end()) {
        Ref<View> hidden = relation->second;
        if (hidden) hidden->Show();
        ResetPanelRelation(view.Get());
    }
    if (view) view->OnDestroyUI(force);
}
void UIManager::HideUIPanel(View* view, bool force) {
    if (view) view->HideUI(force);
}
void UIManager::CloseTopPanel() {
    CloseUIPanel(Top(normalPanelList), false);
}
void UIManager::ShowLastUIPanel() {
    View* top = Top(normalPanelList);
    if (top && !GetUIVisible(top)) top->OnShow();
}
bool UIManager::GetUIVisible(View* view) const {
    if (!view) return false;
    engine::vec3 away = view->GetTransform().LocalScale() - engine::vec3(1);
    return away.x * away.x + away.y * away.y + away.z * away.z < 1e-10f;
}

/// From the top down. Closing one may close others: the place is held inside what is left.
void UIManager::CloseAll(Views& list) {
    for (int i = int(list.size()) - 1; i >= 0; --i) {
        i = std::min(i, int(list.size()) - 1);
        if (i < 0) return;
        View* view = list[size_t(i)].Get();
        if (view && view->Owner().name != LOADING_NAME) CloseUIPanel(view, true);
    }
}
void UIManager::CloseAllNormalPanel() {
    CloseAll(normalPanelList);
}
void UIManager::CloseAllUIPanel() {
    CloseAll(normalPanelList);
    CloseAll(fixedPanelList);
    ClearNotClosePanel();
}

void UIManager::ClearNotClosePanel() {
    for (auto& [name, place] : std::exchange(openedPanelDic, {})) {
        if (!place) continue;
        // One that is still open leaves the lists, or the back key would call what is gone.
        if (View* view = place->Owner().GetComponent<View>())
            DestroyUIView(view);
        else
            Destroy(&place->Owner());
    }
}
void UIManager::InitNoClosedList(const engine::LuaTable& names) {
    for (auto& name : names.List<std::string>()) needNoCloseList.push_back(name);
}

void UIManager::DestroyUIView(View* view) {
    if (!view) return;
    const std::string name = view->Owner().name;
    if (std::ranges::count(normalPanelList, Ref<View>(view))) {
        ResetPanelRelation(view);
        Take(normalPanelList, view);
        ForgetName(name2NormalPanel, normalPanelList, name);
    } else if (Take(fixedPanelList, view) && name != SPECIAL_NAME) {
        ForgetName(name2FixedPanel, fixedPanelList, name);
    }
    auto parked = openedPanelDic.find(name);
    if (parked != openedPanelDic.end() && parked->second && &parked->second->Owner() == &view->Owner())
        return parked->second->SetLocalPosition({-10000, 0, 0});
    Destroy(&view->Owner());
}

void UIManager::Destroy(SceneObject* object) {
    if (!object || !uiPool) return;
    auto* mark = object->GetComponent<UICacheMark>();
    auto pool = mark ? dicPath2TemplatePool.find(mark->path) : dicPath2TemplatePool.end();
    if (pool == dicPath2TemplatePool.end()) {
        auto loaded = templates_.find(GetUIPanelAssetBundleName(object->name));
        if (loaded != templates_.end()) {
            loaded->second.request->Dispose();
            templates_.erase(loaded);
        }
        return engine::Destroy(object);
    }
    if (mark->state != UICacheMark::UIPoolState::Spawned) return;
    Ref<SceneObject> alive = object;
    Ptr<engine::TemplatePool> home = pool->second;
    mark->ResetUI();
    if (alive && !home->Despawn(object, &uiPool->Owner())) engine::Destroy(object);
}

// --- limit and depth ------------------------------------------------------------------------------------------------

void UIManager::KeepNormalListNumLimit() {
    Top(normalPanelList);  // leaves only living ones
    while (int(normalPanelList.size()) > MAX_LIST_NUM) {
        size_t before = normalPanelList.size();
        View* oldest = normalPanelList.front().Get();
        ResetPanelRelation(oldest);
        CloseUIPanel(oldest, false);
        if (normalPanelList.size() >= before) return;  // its script keeps it
    }
}

static Canvas* CanvasOfPanel(const std::map<std::string, engine::Ref<Core::UIView>>& names, const std::string& name) {
    auto found = names.find(name);
    return found != names.end() && found->second ? found->second->Owner().GetComponent<Canvas>() : nullptr;
}
void UIManager::AdjustUIPanelDepth(const std::string& name) {
    Canvas* canvas = CanvasOfPanel(name2NormalPanel, name);
    if (!canvas) return;
    canvas->SetOverrideSorting(true);
    canvas->SetSortingOrder(panelDepth);
    panelDepth += 5;
    if (panelDepth > GameConst::HIGHEST_PANEL_DEPTH) ResetUIPanelDepth();
}
void UIManager::ResetUIPanelDepth() {
    if (panelDepth <= GameConst::HIGHEST_PANEL_DEPTH) return;
    panelDepth = GameConst::LOWEST_PANEL_DEPTH;
    for (auto& view : normalPanelList) {
        Canvas* canvas = view ? view->Owner().GetComponent<Canvas>() : nullptr;
        if (!canvas) continue;
        canvas->SetSortingOrder(panelDepth);
        panelDepth += 5;
    }
}
void UIManager::SetFixedPanelDepth(const std::string& name, int depth) {
    Canvas* canvas = CanvasOfPanel(name2FixedPanel, name);
    if (!canvas) return;
    canvas->SetOverrideSorting(true);
    canvas->SetSortingOrder(depth);
}

static void KeepItemBundles(UIManager& ui, Core::UIView* view) {}
DESCRIBE(UIManager) {
    type.States<&UIManager::panelDepth>();
    type.Constant("SPECIAL_NAME", UIManager::SPECIAL_NAME);
    type.Constant("LOADING_NAME", UIManager::LOADING_NAME);
    type.Constant("MAX_LIST_NUM", UIManager::MAX_LIST_NUM);
    type.Constant("msgBoxPanel", UIManager::msgBoxPanel);
    type.Methods<&UIManager::CloseUIPanel, &UIManager::HideUIPanel, &UIManager::CloseTopPanel,
                 &UIManager::ShowLastUIPanel, &UIManager::GetUIVisible, &UIManager::CloseAllNormalPanel,
                 &UIManager::CloseAllUIPanel, &UIManager::ClearNotClosePanel, &UIManager::InitNoClosedList,
                 &UIManager::DestroyUIView, &UIManager::Destroy>();
    type.Method<&KeepItemBundles>("UnloadUIItemBundles");
    type.Methods<&UIManager::KeepNormalListNumLimit, &UIManager::AdjustUIPanelDepth, &UIManager::ResetUIPanelDepth,
                 &UIManager::SetFixedPanelDepth>();
}
}  // namespace ZQ::Mgr

#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/profiler.h"
#include "core/utility/format.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/input/input.h"
#include "engine/phone/phone.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"
#include "ui/manager/message_box.h"
#include "ui/manager/ui_cache_mark.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using Const::GameConst;
using engine::SceneObject;
using Utility::Format;
using Utility::GameLog;

// --- lists whose views may have been destroyed ----------------------------------------------------------------------

UIManager::View* UIManager::Top(Views& list) {
    std::erase_if(list, [](auto& view) { return !view; });
    return list.empty() ? nullptr : list.back().Get();
}
bool UIManager::Take(Views& list, View* view) {
    return std::erase_if(list, [view](auto& other) { return other == view; }) > 0;
}
static Core::UIView* ViewNamed(const std::map<std::string, engine::Ref<Core::UIView>>& names, const std::string& name) {
    auto found = names.find(name);
    return found == names.end() ? nullptr : found->second.Get();
}
/// The name falls back to another open panel that bears it.
void UIManager::ForgetName(Names& names, const Views& list, const std::string& name) {
    names.erase(name);
    for (auto& view : list)
        if (view && view->Owner().name == name) names[name] = view;
}

// --- requests -------------------------------------------------------------------------------------------------------

/// A script function without arguments that repeats the request.
static engine::LuaFunction OpenAgain(const std::string& name, int openType, int loadType, const std::string& layer) {
    LuaManager* lua = AppFacade::luaManager();
    if (!lua || !lua->lua()) return {};
    auto made = lua->DoString(
        "return function(...) local a = { ... } "
        "return function() ZQ.AppFacade.uiManager:OpenUIPanel(a[1], a[2], a[3], a[4]) end end");
    return made.at(0).Function().Call<engine::LuaFunction>(name, openType, loadType, layer);
}

void UIManager::OpenUIPanel(const std::string& name, int openType, int loadType, const std::string& layer) {
    ResourcesManager* resources = AppFacade::resManager();
    if (resources && resources->CheckDownloadEx(name, nullptr))
        return void(facade()->SendMessageCommand("DOWNLOAD_EX_CALLBACK", OpenAgain(name, openType, loadType, layer)));
    if (openType == GameConst::UI_OPEN_FIXED) return OpenFixedPanel(name, loadType, layer);
    auto parked = openedPanelDic.find(name);
    if (parked == openedPanelDic.end() || !parked->second) return OpenNormalPanel(name, openType, loadType, layer);
    engine::RectTransform* place = parked->second.Get();
    place->SetLocalPosition(engine::vec3(0));
    SetActive(&place->Owner(), true);
    OpenNormalPanel_AfterOpen(place->Owner().GetComponent<View>(), openType, layer);
}

bool UIManager::CanOpenFixedPanel(const std::string& name) {
    if (ViewNamed(name2NormalPanel, name))
        return GameLog::LogError(Format("normalList contain this panel {0}", name)), false;
    return !ViewNamed(name2FixedPanel, name);
}
bool UIManager::CanOpenNormalPanel(const std::string& name) {
    if (ViewNamed(name2FixedPanel, name))
        return GameLog::LogError(Format("fixedList contain this panel {0}", name)), false;
    View* top = Top(normalPanelList);
    return !(top && top->Owner().name == name && ViewNamed(name2NormalPanel, name));
}

void UIManager::OpenFixedPanel(const std::string& name, int loadType, const std::string& layer) {
    if (!CanOpenFixedPanel(name)) return;
    ActionAfterOpenPanel enter = [me = Ref<UIManager>(this)](View* view, int openType, const std::string& layer) {
        if (me) me->OpenFixedPanel_AfterOpen(view, openType, layer);
    };
    OpenPanel(name, enter, GameConst::UI_OPEN_FIXED, loadType, layer);
}

void UIManager::OpenNormalPanel(const std::string& name, int openType, int loadType, const std::string& layer) {
    if (!CanOpenNormalPanel(name)) return;
    Ref<View> reopened = ViewNamed(name2NormalPanel, name);
    RemoveNormalListPanel(reopened.Get());
    MakeRoom(reopened.Get(), openType);
    if (reopened) {
        AddNormalPanel(reopened.Get(), openType);
        return reopened->OnShow();
    }
    ActionAfterOpenPanel enter = [me = Ref<UIManager>(this), last = Ref<View>(Top(normalPanelList))](
                                     View* opened, int openType, const std::string& layer) {
        Ref<View> view = opened;
        if (!me) return;
        // Another one came while this one was loading.
        View* top = Top(me->normalPanelList);
        if (openType == GameConst::UI_OPEN_HIDE && top && top != last.Get() && me->GetUIVisible(top))
            top->HideUI(false);
        if (me) me->OpenNormalPanel_AfterOpen(view.Get(), openType, layer);
    };
    OpenPanel(name, enter, openType, loadType, layer);
}
void UIManager::DidNotOpen(int openType) {
    View* top = Top(normalPanelList);
    if (openType == GameConst::UI_OPEN_HIDE && top && !GetUIVisible(top) && !hidePanel2normalPanel.contains(top))
        top->Show();
}

/// What the open type asks of the last panel.
void UIManager::MakeRoom(View* reopened, int openType) {
    Ref<View> top = Top(normalPanelList), keep = reopened;
    if (!top || (openType != GameConst::UI_OPEN_DESTROY && openType != GameConst::UI_OPEN_HIDE)) return;
    auto relation = normalPanel2HidePanel.find(top);
    if (relation != normalPanel2HidePanel.end()) {
        Ref<View> hidden = relation->second;
        ResetPanelRelation(top.Get());
        if (hidden && hidden != keep) CloseUIPanel(hidden.Get(), false);
    }
    if (!top) return;
    if (openType == GameConst::UI_OPEN_DESTROY)
        CloseUIPanel(top.Get(), false);
    else
        top->HideUI(false);
}

void UIManager::OpenPanel(const std::string& name, ActionAfterOpenPanel action, int openType, int loadType,
                          const std::string& layer) {
    InitLayerParents();
    if (loadType != GameConst::UI_LOAD_SYNC) {
        // What is typed after a tap on "Chat" is for the chat, however long it takes to come.
        if (auto lead = GetWorld().Get<engine::Input>().CurrentLead())
            action = [opened = std::move(action), lead](View* view, int openType, const std::string& layer) {
                opened(view, openType, layer);
            };
        auto info = engine::Make<UIInfo>();
        info->panel = name, info->actionAfterOpen = std::move(action), info->openType = openType, info->layer = layer;
        info->askedBy = engine::CallingLine();
        task_ui_queue.push_back(info);
        return;
    }
    Ref<SceneObject> object = Instantiate(GetUIPanelAssetBundleName(name), false, true);
    if (!object) return DidNotOpen(openType);
    InstantiatePanel(object.Get(), name, action, openType, layer);
    if (!object || !std::ranges::count(needNoCloseList, name)) return;
    Ref<engine::RectTransform> before = std::exchange(openedPanelDic[name], object->Rectangle());
    if (before) Destroy(&before->Owner());  // parked, and no panel's any more
}

void UIManager::OpenQueued() {
    while (!task_ui_queue.empty()) {
        if (oneFrameOpenUIIndex > oneFrameOpenUICount) return;
        ++oneFrameOpenUIIndex;
        Ptr<UIInfo> info = task_ui_queue.front();
        task_ui_queue.erase(task_ui_queue.begin());
        engine::AskedEarlier asked(info->askedBy);
        StartRoutine(OpenPanelIns(info->panel, info->actionAfterOpen, info->openType, info->layer));
        if (oneFrameOpenUIIndex >= oneFrameOpenUICount) return void(oneFrameOpenUIIndex = 0);
    }
}

bool UIManager::TimesOpening() const {
    LuaManager* lua = AppFacade::luaManager();
    return lua && LuaResManager::initialized && lua->GetLuaTable("zq.configs").Get("enableUIPanelOpenTimeCheck", false);
}
static void LogOpeningTime(const std::string& name, const char* step, double since) {
    GameLog::LogError(name + step + Utility::NumberText((engine::Clock::Current().realTime - since) * 1000) + " ms");
}

// --- instances ------------------------------------------------------------------------------------------------------

engine::Routine UIManager::OpenPanelIns(std::string name, ActionAfterOpenPanel action, int openType,
                                        std::string layer) {
    bool timed = TimesOpening();
    double start = GetWorld().clock.realTime;
    std::string path = GetUIPanelAssetBundleName(name);
    // One handle for the cache, and one for each instance: closing the first panel must not unload the others'
    // pictures.
    Ptr<Framework::BaseRequest> request =
        Framework::ResourceManager::LoadAssetAsync(path, &engine::TypeFor<SceneObject>());
    co_await request;
    SceneObject* original = request->sceneObject();
    if (!original) {
        request->Dispose();  // the loader has told why
        DidNotOpen(openType);
        co_return;
    }
    if (!templates_.contains(path))
        templates_[path] = {Framework::ResourceManager::LoadAsset(path, &engine::TypeFor<SceneObject>())};
    if (original->name == msgBoxPanel) original->GetOrAddComponent<Panel::MessageBox>();
    if (timed) LogOpeningTime(name, " load: ", start);
    Ref<SceneObject> object = InsObj(original);
    if (!object) co_return;
    Framework::DisposeOnDestroy::Add(object.Get(), request);
    InstantiatePanel(object.Get(), name, action, openType, layer);
}

std::map<std::string, SceneObject*> UIManager::soucreObjDict() const {
    std::map<std::string, SceneObject*> all;
    for (auto& [path, loaded] : templates_) all[path] = loaded.request->sceneObject();
    return all;
}

/// Makes an object below the root canvas and then lets it stand alone, as it was authored: a panel with a canvas of its
/// own would be sized like one that fills the screen if it began alone.
template <class F>
SceneObject* UIManager::MakeAside(F&& make) {
    engine::Canvas* root = uiRootCanvas();
    Ref<SceneObject> object = make(root ? &root->GetTransform() : nullptr);
    if (object && root && root->Owner().Active()) object->SetParent(nullptr, false);
    return object.Get();
}
SceneObject* UIManager::Instantiate(const std::string& path, bool, bool active) {
    std::string key = engine::ToLower(path);
    SceneObject* object;
    auto pool = dicPath2TemplatePool.find(key);
    if (pool != dicPath2TemplatePool.end()) {
        object = pool->second->Spawn();
        if (!object) return nullptr;
        object->GetTransform().SetLocalPosition(engine::vec3(0));
        object->GetTransform().SetLocalRotation(engine::identity);
        auto* mark = object->GetOrAddComponent<UICacheMark>();
        mark->path = key;
        mark->state = UICacheMark::UIPoolState::Spawned;
        if (auto* original = pool->second->Original()) object->name = original->name;
    } else {
        object = MakeAside(
            [&](engine::Transform* home) { return Framework::ResourceManager::Instantiate(key, home, false); });
    }
    Ref<SceneObject> alive = object;
    if (active) SetActive(object, true);
    return alive.Get();
}
SceneObject* UIManager::InsObj(SceneObject* original) {
    if (!original) return nullptr;
    if (!original->ActiveSelf()) original->SetActive(true);
    return MakeAside(
        [&](engine::Transform* home) { return engine::Instantiate(*original, home ? &home->Owner() : nullptr); });
}
void UIManager::SetActive(SceneObject* object, bool active) {
    if (object && active && !object->ActiveSelf()) object->SetActive(true);
}

void UIManager::InstantiatePanel(SceneObject* object, const std::string& name, const ActionAfterOpenPanel& action,
                                 int openType, const std::string& layer) {
    if (!object) return;
    bool timed = TimesOpening();
    double start = GetWorld().clock.realTime;
    engine::RectTransform* parent = GetLayerParent(layer);
    if (!parent) {
        GameLog::LogError(
            TAG, engine::Print("the panel {} can't be opened: UIConst.UI_LAYERS has no layer \"{}\"", name, layer));
        Destroy(object);
        return DidNotOpen(openType);
    }
    {
        std::optional<Framework::ProfilerEx::Scope> sample;
        if (timed) sample.emplace("Instantiate and AddChild Panel");
        if (object->name != msgBoxPanel) {
            object->GetOrAddComponent<Core::LuaUIView>();
            if (!("/" + name).ends_with("/" + object->name))
                engine::Warn("{}.prefab says \"name\": \"{}\", and scripts know the panel by that name", name,
                             object->name);
        }
        if (object->name == "hierarchy_panel") {
            const engine::Type& browser = Core::Facade::OwnManagerType("HierarchyPanel");
            if (!object->GetComponent(browser)) object->AddComponent(browser);
        }
        object->SetParent(&parent->Owner(), false);
    }
    if (timed) LogOpeningTime(name, " Instantiate: ", start);
    if (action) action(object->GetComponent<View>(), openType, layer);
}

// --- lists and relations --------------------------------------------------------------------------------------------

void UIManager::OpenFixedPanel_AfterOpen(View* opened, int, const std::string&) {
    Ref<View> view = opened;
    if (!view) return;
    fixedPanelList.push_back(view);
    if (view->Owner().name != SPECIAL_NAME) name2FixedPanel[view->Owner().name] = view;
    view->OnCreate();
    if (view) view->OnShow();
}
void UIManager::OpenNormalPanel_AfterOpen(View* opened, int openType, const std::string&) {
    Ref<View> view = opened;
    if (!view) return;
    std::optional<Framework::ProfilerEx::Scope> sample;
    if (TimesOpening()) sample.emplace("panel onCreate, onShow");
    AddNormalPanel(view.Get(), openType);
    view->OnCreate();
    if (view) view->OnShow();
}

void UIManager::AddNormalPanel(View* view, int openType) {
    if (!view) return;
    if (openType == GameConst::UI_OPEN_HIDE) SetPanelRelation(view, Top(normalPanelList));
    Take(normalPanelList, view);
    normalPanelList.push_back(view);
    name2NormalPanel[view->Owner().name] = view;
    view->GetTransform().SetSiblingIndex(int(name2NormalPanel.size()));
}

UIManager::View* UIManager::GetNormalListLast() {
    return Top(normalPanelList);
}
int UIManager::GetPanelType(View* view) const {
    if (!view) return GameConst::UI_PANEL_NORMAL;
    return normalPanel2HidePanel.contains(view)   ? GameConst::UI_PANEL_HIDE
           : hidePanel2normalPanel.contains(view) ? GameConst::UI_PANEL_BEHIDE
                                                  : GameConst::UI_PANEL_NORMAL;
}

void UIManager::SetPanelRelation(View* normalPanel, View* hidePanel) {
    if (!normalPanel || !hidePanel || normalPanel == hidePanel) return;
    ResetPanelRelation(normalPanel);
    ResetPanelRelation(hidePanel);
    normalPanel2HidePanel[normalPanel] = hidePanel;
    hidePanel2normalPanel[hidePanel] = normalPanel;
}
void UIManager::ResetPanelRelation(View* view) {
    if (!view) return;
    auto drop = [view](Relations& mine, Relations& others) {
        auto found = mine.find(view);
        if (found == mine.end()) return;
        others.erase(found->second);
        mine.erase(found);
    };
    drop(normalPanel2HidePanel, hidePanel2normalPanel);
    drop(hidePanel2normalPanel, normalPanel2HidePanel);
}
void UIManager::RemoveNormalListPanel(View* panel) {
    if (!panel) return;
    auto hider = hidePanel2normalPanel.find(panel);
    if (hider != hidePanel2normalPanel.end()) return ResetPanelRelation(panel);
    auto hidden = normalPanel2HidePanel.find(panel);
    if (hidden == normalPanel2HidePanel.end()) return;
    Ref<View> below = hidden->second;
    ResetPanelRelation(panel);
    CloseUIPanel(below.Get(), false);
}

std::string UIManager::GetUIPanelAssetBundleName(const std::string& name) const {
    ResourcesManager* resources = AppFacade::resManager();
    return resources && resources->handler ? resources->handler->GetPanelBundleName(name)
                                           : Format("GUI/prefabs/{0}.prefab", name);
}
std::string UIManager::GetUIPanelAssetBundleName(View* view) const {
    return view ? GetUIPanelAssetBundleName(view->Owner().name) : std::string();
}

void UIManager::ShowUncovered() {
    for (;;) {
        auto gone = std::ranges::find_if(normalPanel2HidePanel, [](auto& relation) { return !relation.first; });
        if (gone == normalPanel2HidePanel.end()) return;
        Ref<View> hidden = gone->second;
        hidePanel2normalPanel.erase(hidden);
        normalPanel2HidePanel.erase(gone);
        if (hidden) hidden->Show();
    }
}
void UIManager::TellBackKey() {
    if (!engine::Input::Current().KeyDown("escape")) return;
    if (auto* phone = GetWorld().Made<engine::Phone>(); phone && !phone->Questions().empty()) return;  // it is for them
    View* top = Top(fixedPanelList);
    if (!top) top = Top(normalPanelList);
    if (top) top->OnEscape();
}

// --- for scripts ----------------------------------------------------------------------------------------------------

static std::map<engine::Ref<Core::UIView>, engine::Ref<Core::UIView>, UIManager::ById> LivingRelations(
    UIManager::Relations relations) {
    std::erase_if(relations, [](auto& relation) { return !relation.first || !relation.second; });
    return relations;
}
static UIManager::Relations WhoHidesWhom(UIManager& ui) {
    return LivingRelations(ui.normalPanel2HidePanel);
}
static UIManager::Relations WhoIsHiddenBy(UIManager& ui) {
    return LivingRelations(ui.hidePanel2normalPanel);
}
static std::string PanelPathOf(UIManager& ui, const engine::Value& panel) {
    return panel.IsText() ? ui.GetUIPanelAssetBundleName(panel.Text())
                          : ui.GetUIPanelAssetBundleName(panel.As<Core::UIView>());
}
static engine::Ptr<engine::RoutineRun> OpenPanelRoutine(UIManager& ui, const std::string& name,
                                                        ActionAfterOpenPanel action, int openType,
                                                        const std::string& layer) {
    ui.InitLayerParents();
    return ui.StartRoutine(ui.OpenPanelIns(name, std::move(action), openType, layer));
}
static void NoAssetPool(UIManager& ui, engine::SceneObject* asset, const std::string& path) {}

DESCRIBE(UIInfo) {
    type.Summary("A panel that waits to be opened.");
    type.Constructor<>();
    type.State<&UIInfo::templateObject>("template");
    type.States<&UIInfo::panel, &UIInfo::actionAfterOpen, &UIInfo::openType, &UIInfo::layer>();
}
DESCRIBE(UIManager) {
    type.States<&UIManager::task_ui_queue, &UIManager::oneFrameOpenUICount, &UIManager::oneFrameOpenUIIndex,
                &UIManager::normalPanelList, &UIManager::fixedPanelList, &UIManager::name2NormalPanel,
                &UIManager::name2FixedPanel, &UIManager::needNoCloseList, &UIManager::openedPanelDic>();
    type.Property<&WhoHidesWhom>("normalPanel2HidePanel");
    type.Property<&WhoIsHiddenBy>("hidePanel2normalPanel");
    type.Properties<&UIManager::soucreObjDict>();
    type.Methods<&UIManager::OpenUIPanel, &UIManager::OpenFixedPanel, &UIManager::OpenNormalPanel,
                 &UIManager::CanOpenFixedPanel, &UIManager::CanOpenNormalPanel, &UIManager::OpenPanel>();
    type.Method<&OpenPanelRoutine>("OpenPanelIns");
    type.Methods<&UIManager::Instantiate, &UIManager::InsObj, &UIManager::SetActive, &UIManager::InstantiatePanel,
                 &UIManager::OpenFixedPanel_AfterOpen, &UIManager::OpenNormalPanel_AfterOpen,
                 &UIManager::AddNormalPanel, &UIManager::GetNormalListLast, &UIManager::GetNormalList,
                 &UIManager::GetPanelType, &UIManager::SetPanelRelation, &UIManager::ResetPanelRelation,
                 &UIManager::RemoveNormalListPanel>();
    type.Method<&PanelPathOf>("GetUIPanelAssetBundleName");
    type.Methods<&UIManager::GetUIAtlasAssetBundleName>();
    type.Method<&NoAssetPool>("AddAssetToAssetPool");
}
}  // namespace ZQ::Mgr

#include "ui/manager/ui_manager.h"

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/lua_command.h"
#include "core/notice.h"
#include "core/utility/parse_util.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/spare_methods.h"
#include "core/utility/transform_ex.h"
#include "diagnostics/debug_tool.h"
#include "diagnostics/output_log_file.h"
#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/text.h"
#include "render/effects/bleed_behavior.h"

namespace ZQ::Mgr {
using Const::GameConst;
using engine::Canvas;
using engine::SceneObject;

// --- roots and cameras ----------------------------------------------------------------------------------------------

Canvas* UIManager::FindOrMakeCanvas(const char* name, const char* resource) {
    SceneObject* root = GetWorld().Find(name);
    if (!root) {
        auto* original = engine::Resources::Load<engine::Template>(resource);
        root = original ? engine::Instantiate(*original->Root()) : GetWorld().NewObject(name);
        root->name = name;
        root->KeepAcrossScenes();
    }
    auto* canvas = root->GetComponent<Canvas>();
    if (!canvas)
        Core::Notice::Show(engine::Print(
            "resources/{}.prefab holds no canvas, so nothing can be shown; install the client again", resource));
    return canvas;
}

Canvas* UIManager::uiRootCanvas() {
    if (rootCanvas) return rootCanvas.Get();
    Canvas* canvas = FindOrMakeCanvas(GameConst::ROOT_CANVAS_OBJ_NAME, GameConst::ROOT_CANVAS_TEMPLATE);
    if (!canvas) return nullptr;
    rootCanvas = canvas;
    canvasScaler = canvas->Owner().GetComponent<engine::CanvasScaler>();
    eventSystem = canvas->Owner().GetComponentBelow<engine::EventSystem>();
    InitScaler();
    InitDebuggerWin();
    if (Utility::PUtilState::channelId == 9999) InitProfilerOverlay();
    return rootCanvas.Get();
}
void UIManager::InitScaler() {
    auto& screen = engine::Screen::Current();
    if (canvasScaler) canvasScaler->matchWidthOrHeight = float(screen.Width()) / float(screen.Height()) >= 1.6f ? 1 : 0;
}

Canvas* UIManager::ui3DRoot() {
    if (!_ui3DRoot) _ui3DRoot = FindOrMakeCanvas(GameConst::ROOT_3D_CANVAS_NAME, GameConst::ROOT_3D_CANVAS_TEMPLATE);
    if (_ui3DRoot && !_ui3DRoot->WorldCamera()) _ui3DRoot->SetWorldCamera(worldCamera());
    return _ui3DRoot.Get();
}

engine::Camera* UIManager::worldCamera() const {
    return _worldCamera ? _worldCamera.Get() : engine::Camera::Main();
}
void UIManager::SetWorldCamera(engine::Camera* camera) {
    _worldCamera = camera;
    if (_ui3DRoot) _ui3DRoot->SetWorldCamera(camera);
}
engine::Camera* UIManager::uiCamera() {
    Canvas* root = uiRootCanvas();
    return root ? root->WorldCamera() : nullptr;
}
engine::Light* UIManager::uiLight() {
    if (!_uiLight)
        if (Canvas* root = uiRootCanvas()) _uiLight = root->Owner().GetComponentBelow<engine::Light>(true);
    return _uiLight.Get();
}
bool UIManager::uiLightActive() {
    return uiLight() && uiLight()->Enabled();
}
void UIManager::SetUILightActive(bool active) {
    if (auto* light = uiLight()) light->SetEnabled(active);
}
BleedBehavior* UIManager::bleedBehavior() {
    if (!_bleedBehavior)
        if (auto* camera = uiCamera()) _bleedBehavior = camera->Owner().GetOrAddComponent<BleedBehavior>();
    return _bleedBehavior.Get();
}

// --- tools for developers -------------------------------------------------------------------------------------------

void UIManager::InitDebuggerWin() {
    SetShowLog(Utility::PUtilState::isDebugServer(), 0, false);
}
void UIManager::SetShowLog(bool isOpen, int, bool) {
    DebugTool::SetVisible(isOpen);
    OutputLogFile::SetRecordLogFile(isOpen);
    isOpenDebugger = isOpen;
}
void UIManager::InitProfilerOverlay() {
    if (!profilerOverlay) {
        SceneObject* overlay = GetWorld().NewObject("ProfilerOverlay");
        overlay->KeepAcrossScenes();
        profilerOverlay = &overlay->GetTransform();
    }
    SetProfilerOverlay(Utility::PrefsUtil::GetInt(overlayPreference) == 1);
}
void UIManager::SetProfilerOverlay(bool isOpen) {
    if (!profilerOverlay) return;
    Utility::PrefsUtil::SetInt(overlayPreference, isOpen);
    profilerOverlay->Owner().SetActive(isOpen);
}

// --- layers ---------------------------------------------------------------------------------------------------------

engine::RectTransform* UIManager::GetLayerParent(const std::string& key) const {
    auto found = layerParents.find(key);
    return found == layerParents.end() ? nullptr : found->second.Get();
}

void UIManager::InitLayerParents() {
    Canvas* root = uiRootCanvas();
    if (layersMade_ || !root) return;
    LuaManager* lua = AppFacade::luaManager();
    engine::LuaTable layers = lua ? lua->GetLuaTable("UIConst.UI_LAYERS") : engine::LuaTable();
    if (!layers) throw engine::ScriptError("the scripts have no UIConst.UI_LAYERS: panels have no layers to lie on");
    layersMade_ = true;
    for (auto& layer : layers.List<engine::LuaTable>()) {
        std::string name = layer.Get<std::string>(1);
        auto number = [&](int place) {
            int32_t value = 0;
            std::string text = layer.Get<std::string>(place);
            if (!engine::Parse(text, value))
                throw engine::ScriptError(engine::Print(
                    "UIConst.UI_LAYERS: value {} of the layer \"{}\" is no whole number: \"{}\"", place, name, text));
            return value;
        };
        number(2);
        int order = number(3);
        SceneObject* object = GetWorld().NewObject(name, &root->Owner(), true);
        object->SetLayer(root->Owner().Layer(), true);
        Utility::TransformEx::ResetValue(object->GetTransform());
        object->Rectangle()->Stretch();
        auto* canvas = object->AddComponent<Canvas>();
        object->AddComponent<engine::GraphicRaycaster>();
        canvas->SetOverrideSorting(true);
        canvas->SetSortingOrder(order);
        layerParents[name] = object->Rectangle();
    }
}

void UIManager::HideAllUI() {
    if (Canvas* root = uiRootCanvas()) root->Owner().SetActive(false);
}
void UIManager::RestoreAllUI() {
    if (Canvas* root = uiRootCanvas()) root->Owner().SetActive(true);
}

static void SwitchCanvases(const std::vector<engine::Ref<Canvas>>& canvases, bool on) {
    for (auto& canvas : canvases)
        if (canvas && canvas->Owner().name != "Loading") canvas->SetEnabled(on);
}
void UIManager::HideChildCanvasInLoading() {
    Canvas* root = uiRootCanvas();
    if (!canvases && root) {
        auto found = root->Owner().GetComponentsBelow<Canvas>();
        canvases.emplace(found.begin(), found.end());
    }
    if (canvases) SwitchCanvases(*canvases, false);
}
void UIManager::ShowChildCanvasAfterLoading() {
    if (canvases) SwitchCanvases(*canvases, true);
}

engine::Routine UIManager::DelayDestroyLogo() {
    co_await engine::FrameEnd();
    DestroyNow(GetWorld().Find("InitLogo"));
}

// --- messages -------------------------------------------------------------------------------------------------------

const Core::MessageTable& UIManager::Handlers() const {
    static const Core::MessageTable table{
        {"CHANGE_ORIENTATION_TO_AUTOROTATION", &UIManager::OnAutoRotation},
        {"CHANGE_ORIENTATION_TO_PORTRAIT", &UIManager::OnPortrait},
        {"IN_LOADING_PANEL", &UIManager::OnAutoRotation},
        {"OUT_LOADING_PANEL", &UIManager::OnLoadingPanelLeft},
        {"ENTER_BLEED_MODE", &UIManager::OnEnterBleedMode},
        {"EXIT_BLEED_MODE", &UIManager::OnExitBleedMode},
    };
    return table;
}
void UIManager::OnMessage(Core::IMessage& message) {
    if (uiMsgList.contains(message.name()) && !message.callFromLua()) {
        engine::Ptr<Command::LuaCommand> scripts = engine::Make<Command::LuaCommand>();
        scripts->Execute(message);
    }
    UIPage::OnMessage(message);
}
void UIManager::OnAutoRotation() {
    SetScreenOrientation(Orientation::AutoRotation);
}
void UIManager::OnPortrait() {
    SetScreenOrientation(Orientation::Portrait);
}
void UIManager::OnLoadingPanelLeft() {
    SetScreenOrientation(desiredOrientation);
}
void UIManager::OnEnterBleedMode(Core::IMessage& message) {
    SetBleedMode(true);
    if (auto* edge = bleedBehavior()) edge->duration = message.body().Table().Get("duration", 10.0f);
}
void UIManager::OnExitBleedMode() {
    SetBleedMode(false);
}
void UIManager::SetBleedMode(bool on) {
    auto* edge = bleedBehavior();
    if (!edge) return;
    edge->SetEnabled(false);  // it counts from the moment it is enabled
    edge->SetEnabled(on);
    edge->autoFadeOut = !on;
    edge->bleedMode = on;
}
void UIManager::RegisterUICommand(const std::vector<std::string>& names) {
    uiMsgList.insert(names.begin(), names.end());
    Core::Controller::instance().RegisterViewCommand(*this, names);
}
void UIManager::RemoveUICommand(const std::vector<std::string>& names) {
    for (auto& name : names) uiMsgList.erase(name);
    Core::Controller::instance().RemoveViewCommand(*this, names);
}

void UIManager::WhenCreated() {
    // Texts that name no font.
    if (!engine::Text::defaultFont) engine::Text::defaultFont = engine::Resources::Load<engine::Font>("Fonts/default");
}
void UIManager::EachFrame(float) {
    CheckScreenOrientation();
    ShowUncovered();
    OpenQueued();
    TellBackKey();
}
/// The camera has moved: what stands over something in the world is placed after this.
void UIManager::EachLateFrame(float) {
    if (!rootCanvas) return;
    UpdateWorldUIScale();
    CalculateWorldToUIMatrix();
}

// --- for scripts ----------------------------------------------------------------------------------------------------

/// Made in the scripts' interpreter at its first use; from then on it is the same table.
template <int number>
static engine::LuaTable KeptTable(UIManager& ui) {
    LuaManager* lua = AppFacade::luaManager();
    engine::LuaTable& table = ui.keptTables[number];
    if (!table && lua && lua->lua()) table = lua->lua()->NewTable();
    return table;
}
template <int number>
static void SetKeptTable(UIManager& ui, const engine::LuaTable& table) {
    ui.keptTables[number] = table;
}
static std::vector<std::string> ForwardedNames(UIManager& ui) {
    return {ui.uiMsgList.begin(), ui.uiMsgList.end()};
}
static std::string ManagerTag(UIManager&) {
    return UIManager::TAG;
}
static engine::Ptr<engine::RoutineRun> StartDestroyLogo(UIManager& ui) {
    return ui.StartRoutine(ui.DelayDestroyLogo());
}

DESCRIBE(UIManager) {
    type.Base<Core::UIPage>();
    type.Summary("The screen's interface: panels, layers, message boxes, pictures, conversions.");
    type.Property<&ManagerTag>("TAG");
    type.States<&UIManager::rootCanvas, &UIManager::canvasScaler, &UIManager::eventSystem, &UIManager::debuggerTrans,
                &UIManager::profilerOverlay, &UIManager::uiPool, &UIManager::layerParents, &UIManager::msgList,
                &UIManager::canvases>();
    type.Property<&ForwardedNames>("uiMsgList");
    type.Statics<&UIManager::isOpenDebugger>();
    type.Properties<&UIManager::uiRootCanvas, &UIManager::ui3DRoot>();
    type.Property<&UIManager::worldCamera, &UIManager::SetWorldCamera>();
    type.Properties<&UIManager::uiCamera, &UIManager::uiLight>();
    type.Property<&UIManager::uiLightActive, &UIManager::SetUILightActive>();
    type.Properties<&UIManager::bleedBehavior>();
    type.Method<&StartDestroyLogo>("DelayDestroyLogo");
    type.Methods<&UIManager::InitScaler, &UIManager::InitDebuggerWin, &UIManager::SetShowLog,
                 &UIManager::InitProfilerOverlay, &UIManager::SetProfilerOverlay, &UIManager::GetLayerParent,
                 &UIManager::InitLayerParents, &UIManager::HideAllUI, &UIManager::RestoreAllUI,
                 &UIManager::HideChildCanvasInLoading, &UIManager::ShowChildCanvasAfterLoading,
                 &UIManager::RegisterUICommand, &UIManager::RemoveUICommand>();
    type.Property<&KeptTable<0>, &SetKeptTable<0>>("dicAtlas2Dic");
    type.Property<&KeptTable<1>, &SetKeptTable<1>>("dicAtlas2Count");
    type.Property<&KeptTable<2>, &SetKeptTable<2>>("newAtlasPathExist");
    type.Property<&KeptTable<3>, &SetKeptTable<3>>("newImagePathExist");
    type.Property<&KeptTable<4>, &SetKeptTable<4>>("itemBundleDict");
    ZQ::Utility::DescribeSpareMethods(type);
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::UIManager::layerParents);
GROWS(ZQ::Mgr::UIManager::msgList);
GROWS(ZQ::Mgr::UIManager::uiMsgList);
GROWS(ZQ::Mgr::UIManager::task_ui_queue);
GROWS(ZQ::Mgr::UIManager::name2NormalPanel);
GROWS(ZQ::Mgr::UIManager::name2FixedPanel);
GROWS(ZQ::Mgr::UIManager::needNoCloseList);
GROWS(ZQ::Mgr::UIManager::openedPanelDic);
GROWS(ZQ::Mgr::UIManager::dicPath2TemplatePool);
GROWS(ZQ::Mgr::UIManager::newUIPanelJson);
GROWS(ZQ::Mgr::UIManager::templates_);

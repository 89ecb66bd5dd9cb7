/*
 * Shows, hides and destroys panels and passes their steps to scripts. The base UIView hides by
 * scaling to zero and leaves destruction to the interface's manager; LuaUIView calls the scripts
 * for both instead. SceneView reports only its start and end. Script calls go through the
 * LuaManager and are left out when there is none.
 */
#include "core/ui_view.h"

#include "core/app_facade.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/selectable.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Core {

void UIView::OnDestroyUI(bool) {
    if (auto* panels = AppFacade::uiManager()) panels->DestroyUIView(this);
}
void UIView::HideUI(bool) {
    // Only the scale changes: the object isn't disabled and goes on receiving messages.
    GetTransform().SetLocalScale(engine::vec3(0));
}
void UIView::Show() {
    // Scaled up first, so OnShow finds the panel at full size.
    GetTransform().SetLocalScale(engine::vec3(1));
    OnShow();
}
void UIView::Hide() {
    GetTransform().SetLocalScale(engine::vec3(0));
    OnHide();
}

// --- panels of the scripts ------------------------------------------------------------------------------------------

template <class R, class... A>
R LuaUIView::CallMethod(std::string_view func, const A&... arguments) {
    Mgr::LuaManager* lua = AppFacade::luaManager();
    // Without a manager the result is R(), which is false for bool.
    return lua ? lua->CallIfThere<R>(engine::Print("zq.UIAdapter.{}", func), this, arguments...) : R();
}

void LuaUIView::OnCreate() {
    CallMethod("onCreate");
}
void LuaUIView::OnShow() {
    CallMethod("onShow");
}
void LuaUIView::OnEscape() {
    CallMethod<bool>("onEscape");
}
void LuaUIView::HideUI(bool destroy) {
    // The base's scaling isn't done here; hiding is left to the script.
    CallMethod("onHide", destroy);
}
// The base isn't called, so having the panel destroyed is up to the script's onDestroy. The
// controls still hold their functions during that call.
void LuaUIView::OnDestroyUI(bool force) {
    engine::CallScope scope;  // the script may destroy the panel at once
    CallMethod("onDestroy", force);
    for (auto* control : Owner().GetComponentsBelow<engine::Selectable>(true)) ClearDelegates(control);
}

void LuaUIView::ClearDelegates(engine::Component* control) {
    if (!control) return;
    // The first kind that fits decides: the client's own controls derive from the engine's.
    static const std::vector<std::pair<const char*, std::vector<const char*>>> kinds{
        {"UITab", {"actionClick", "actionPublic", "actionSelectedClick", "actionDisableClick"}},
        {"engine.Slider", {"onValueChanged"}},
        {"engine.Toggle", {"onValueChanged"}},
        {"UIButton", {"actionPress", "actionRelease", "actionClick", "actionLongPress"}},
        {"UIToggle", {"actionChange"}},
        {"UIDropdown", {"actionClick", "actionCancel"}},
        {"UIInputField", {"onEndEdit", "actionSelect", "actionDeselect"}},
        {"engine.InputField", {"onEndEdit"}}};
    const engine::Type& type = TypeOf(*control);
    // The order matters: UIInputField stands before engine.InputField, so such a control loses
    // actionSelect and actionDeselect as well as onEndEdit.
    for (auto& [name, members] : kinds) {
        const engine::Type* kind = engine::FindType(name);
        if (!kind || !type.IsA(*kind)) continue;
        // A member that the control's type doesn't have is skipped.
        for (const char* member : members)
            if (const engine::Field* field = type.FindField(member))
                field->Clear(static_cast<engine::Instance*>(control));
        return;
    }
}

DESCRIBE(UIView) {
    type.Base<UIPage>();
    type.Summary("A panel.");
    type.Methods<&UIView::Show, &UIView::Hide, &UIView::OnCreate, &UIView::OnShow, &UIView::OnHide, &UIView::OnClose,
                 &UIView::OnEscape, &UIView::OnDestroyUI, &UIView::HideUI>();
}
DESCRIBE(LuaUIView) {
    type.Base<UIView>();
    type.Summary("A panel that the scripts' zq.UIAdapter drives.");
}
}  // namespace ZQ::Core

namespace ZQ::ZQScene {

static void TellScene(const char* method, SceneView* view) {
    if (Mgr::LuaManager* lua = AppFacade::luaManager())
        lua->CallIfThere(engine::Print("{}.{}", SceneView::LUA_SCENE_MGR_PATH, method), view);
}
void SceneView::WhenStarted() {
    TellScene("start", this);
}
// UIPage unsubscribes in AfterDestroyed, so overriding this step leaves that untouched.
void SceneView::WhenDestroyed() {
    TellScene("onDestroy", this);
}

DESCRIBE(SceneView) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Tells the scripts about the start and the end of a scene.");
}
}  // namespace ZQ::ZQScene

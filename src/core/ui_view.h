#pragma once
#include <string>

#include "core/ui_page.h"

/// Panels, as the interface's manager drives them.
/// LuaUIView hands every step to the scripts' table zq.UIAdapter, with itself as the first argument:
///     zq.UIAdapter = { onCreate = function(view) end, onShow = ..., onHide = function(view, destroy) end,
///                      onDestroy = function(view, force) end, onEscape = function(view) end }
/// A script's error is logged; a missing function is no error.
namespace ZQ::Core {

class UIView : public UIPage {
public:
    virtual void OnCreate() {}
    virtual void OnShow() {}
    virtual void OnHide() {}
    virtual void OnClose() {}
    virtual void OnEscape() {}
    /// Asks the interface's manager to destroy this panel.
    virtual void OnDestroyUI(bool force);
    /// Out of sight without `OnHide`.
    virtual void HideUI(bool force);

    void Show();
    void Hide();
};

class LuaUIView final : public UIView {
public:
    void OnCreate() override;
    void OnShow() override;
    void OnEscape() override;
    /// After the script's turn the controls below let go of the script functions that they hold.
    void OnDestroyUI(bool force) override;
    void HideUI(bool destroy) override;

    /// Lets go of the functions that scripts gave a control. Controls of other kinds are left alone.
    static void ClearDelegates(engine::Component* control);

private:
    /// "onShow" calls zq.UIAdapter.onShow with this panel first.
    template <class R = void, class... A>
    R CallMethod(std::string_view func, const A&... arguments);
};

}  // namespace ZQ::Core

namespace ZQ::ZQScene {
/// Tells the scripts' table zq.SceneAdapter about the start and the end of a scene: start(view), onDestroy(view).
class SceneView final : public ZQ::Core::UIPage {
public:
    static constexpr const char* LUA_SCENE_MGR_PATH = "zq.SceneAdapter";
    void WhenStarted() override;
    void WhenDestroyed() override;
};
}  // namespace ZQ::ZQScene

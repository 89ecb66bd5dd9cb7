#pragma once
#include <string>

#include "core/ui_page.h"
#include "engine/script/callback.h"

/// The launcher's screen and its questions, from templates that lie loose in the package: they are there before any
/// bundle and any script. Threads: main thread. Errors: a missing template throws.
/// Example:
///     auto box = panels->WaitMessageBox("提示", text, "确认");
///     auto wait = FrameworkFacade::asyncManager()->StartRequest(box.Get()); co_await wait;
class InitUIView;
namespace ZQ::Panel {
class MessageBox;
class MessageBoxInfo;
}  // namespace ZQ::Panel

namespace ZQ::Mgr {
class MessageBoxRequest;

class InitSceneUIManager final : public Core::UIPage {
public:
    static constexpr const char* screenTemplate = "InitScene/Templates/InitUI";
    static constexpr const char* boxTemplate = "InitScene/Templates/MessageBox";

    engine::Ref<engine::SceneObject> initUI;

    InitUIView* OpenUI();
    void ShowUI();
    void HideUI();
    void CloseUI();
    engine::Ptr<MessageBoxRequest> WaitMessageBox(const std::string& title, const std::string& content,
                                                  const std::string& btnLLabel, const std::string& btnRLabel);
    engine::Ptr<MessageBoxRequest> WaitMessageBox(const std::string& title, const std::string& content,
                                                  const std::string& btnLabel);

    /// A box of the launcher, shown and filled; its buttons do what the record says.
    static Panel::MessageBox* NewBox(engine::Ptr<Panel::MessageBoxInfo> info);
    /// One with one or two buttons, which close it and then run their action. The right one is the only one when the
    /// left label is empty.
    static Panel::MessageBox* ShowBox(const std::string& title, const std::string& content, const std::string& left,
                                      engine::Callback<void()> leftAction, const std::string& right,
                                      engine::Callback<void()> rightAction);
};
}  // namespace ZQ::Mgr

#pragma once
#include <optional>
#include <string>

#include "assets/async_request.h"
#include "core/ui_view.h"
#include "engine/ui/layout.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "ui/controls/button.h"

/// Questions to the player: a title, a text, up to two buttons, a count-down that presses one of them, a progress bar.
/// The manager opens such a box with UIManager::ShowMessageBox; who has a box object of its own fills it directly:
///     box->SetMessageBoxInfo("更新", "重新连接？", "确认", [](UIView* box) { ... }, nullptr);
/// Texts that the launcher's language has are read in it, see Const::LauncherText.
/// A button without an action closes the box; without an `escAction` the back key and a tap beside the box do nothing.
namespace ZQ::Panel {

using UIAction = engine::Callback<void(Core::UIView*)>;
using Label = std::optional<std::string>;  // none: the launcher's "BTN_CANCEL" or "BTN_OK"

class MessageBoxInfo final : public engine::Counted {
public:
    std::string title, content;
    bool btnLActive = false;
    Label btnLText;
    UIAction btnLAction;
    bool btnRActive = false;
    Label btnRText;
    UIAction btnRAction;
    UIAction escAction;
    int autoDelayTimes = 0;      // seconds that are left of the count-down; 0: none
    bool autoDelayLeft = false;  // it presses the left button, else the right one

    static engine::Ptr<MessageBoxInfo> GetMessageInfo(const std::string& title, const std::string& content,
                                                      UIAction escAction);
    static engine::Ptr<MessageBoxInfo> GetMessageInfo(const std::string& title, const std::string& content,
                                                      const Label& btnLabel, UIAction btnAction, UIAction escAction);
    static engine::Ptr<MessageBoxInfo> GetMessageInfo(const std::string& title, const std::string& content,
                                                      const Label& btnLLabel, UIAction btnLAction,
                                                      const Label& btnRLabel, UIAction btnRAction, UIAction escAction);
};

class MessageBox final : public Core::UIView {
public:
    engine::Ptr<MessageBoxInfo> msgBoxInfo;
    engine::Ref<engine::Text> titleLabel, contentLabel, btnLLabel, btnRLabel, precent;
    engine::Ref<engine::HorizontalLayoutGroup> btnGrid;
    engine::Ref<UIButton> btnL, btnR, escTrigger;
    engine::Ref<engine::Slider> progressBar;

    void SetMessageBoxInfo(engine::Ptr<MessageBoxInfo> info);
    template <class... A>
    void SetMessageBoxInfo(const std::string& title, const std::string& content, const A&... rest) {
        SetMessageBoxInfo(MessageBoxInfo::GetMessageInfo(title, content, rest...));
    }
    /// Shows the record as it is now, and begins its count-down anew.
    void RefreshUI();
    void RefreshContenet(const std::string& text);
    /// Does nothing for a box without a bar.
    void SetProgressBarInfo(float value, const std::string& text);
    void ShowHideBtn(bool show);

    void OnEscape() override;
    void OnMessage(Core::IMessage& message) override;
    void WhenCreated() override;

private:
    template <class T>
    T* Part(const char* path) const;
    void ShowButton(UIButton* button, engine::Text* label, bool active, const Label& text, const char* otherwise,
                    const UIAction& action);
    void Run(const UIAction& action);
    engine::Routine CountDown(engine::Ptr<MessageBoxInfo> info);
    engine::Ptr<engine::RoutineRun> countDown_;
};
}  // namespace ZQ::Panel

namespace ZQ::Mgr {

/// Done when a button of its box was pressed.
/// Example: auto box = ui->WaitMessageBox("退出", "真的吗？", "否", "是");
///          auto wait = asyncManager->StartRequest(box.Get());
///          co_await wait;
class MessageBoxRequest final : public AsyncRequest {
public:
    bool _isDone = false, isRightButtonClicked = false, isLeftButtonClicked = false;
    bool isDone() override { return _isDone; }
    void Resume() { _isDone = true; }
    void OnStart() override { isRightButtonClicked = isLeftButtonClicked = false; }
    void OnUpdate() override {}
};
}  // namespace ZQ::Mgr

/*
 * Fills a dialog from a shared record and leads its presses to the record's callbacks. A box can
 * be given its record directly, or the manager opens the panel and sends the record in a
 * UI_REFRESH_UI message once the view exists; both ways meet in SetMessageBoxInfo and RefreshUI.
 * The record isn't copied: a refresh reads its present values, and the count-down lowers its
 * seconds in place. WaitMessageBox builds on the same path with actions that finish a request
 * before they close the box. The functions for scripts give each overload a signature of its own,
 * so that it can be registered.
 */
#include "ui/manager/message_box.h"

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/utility/format.h"
#include "engine/script/describe.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Panel {
using engine::Ptr;

// Leaves both button flags false, so a box with this record hides its buttons. The longer
// overloads start from this one and add a button each.
Ptr<MessageBoxInfo> MessageBoxInfo::GetMessageInfo(const std::string& title, const std::string& content,
                                                   UIAction escAction) {
    auto info = engine::Make<MessageBoxInfo>();
    info->title = title, info->content = content, info->escAction = std::move(escAction);
    return info;
}
// A single button is the right one, so its missing label falls back to "BTN_OK" and a count-down
// presses it by default.
Ptr<MessageBoxInfo> MessageBoxInfo::GetMessageInfo(const std::string& title, const std::string& content,
                                                   const Label& btnLabel, UIAction btnAction, UIAction escAction) {
    auto info = GetMessageInfo(title, content, std::move(escAction));
    info->btnRActive = true, info->btnRText = btnLabel, info->btnRAction = std::move(btnAction);
    return info;
}
Ptr<MessageBoxInfo> MessageBoxInfo::GetMessageInfo(const std::string& title, const std::string& content,
                                                   const Label& btnLLabel, UIAction btnLAction, const Label& btnRLabel,
                                                   UIAction btnRAction, UIAction escAction) {
    auto info = GetMessageInfo(title, content, btnRLabel, std::move(btnRAction), std::move(escAction));
    info->btnLActive = true, info->btnLText = btnLLabel, info->btnLAction = std::move(btnLAction);
    return info;
}

// Only a missing label takes the fallback. Both kinds go through the same lookup, so a caller may
// pass a launcher key as well as plain text.
static std::string LauncherText(const Label& text, const char* otherwise) {
    return Const::LauncherText(text ? *text : otherwise);
}
static void SetLabel(engine::Text* label, const std::string& text) {
    if (label) label->SetText(text);
}

// Null if the path or the component is missing. The users of these parts test for that, so a
// layout may leave some of them out.
template <class T>
T* MessageBox::Part(const char* path) const {
    engine::SceneObject* object = Owner().Find(path);
    return object ? object->GetComponent<T>() : nullptr;
}
void MessageBox::WhenCreated() {
    titleLabel = Part<engine::Text>("Panel/Title/TitleBG/TitleLabel");
    contentLabel = Part<engine::Text>("Panel/ContentLabel");
    btnGrid = Part<engine::HorizontalLayoutGroup>("Panel/Grid");
    btnL = Part<UIButton>("Panel/Grid/LButton");
    btnLLabel = Part<engine::Text>("Panel/Grid/LButton/LLabel");
    btnR = Part<UIButton>("Panel/Grid/RButton");
    btnRLabel = Part<engine::Text>("Panel/Grid/RButton/RLabel");
    escTrigger = Part<UIButton>("Mask");
    if (msgBoxInfo) RefreshUI();  // it was told while the interface was hidden
}

void MessageBox::SetMessageBoxInfo(Ptr<MessageBoxInfo> info) {
    // Can run before WhenCreated has found the parts. The refresh then has no labels to write to,
    // and the stored record is shown when the box is created. A null record stops a running count
    // and leaves the texts as they are.
    msgBoxInfo = std::move(info);
    RefreshUI();
}

void MessageBox::Run(const UIAction& action) {
    // An action takes over completely: the box stays open unless the action closes it. Only an
    // empty one closes the box here.
    if (action) return action(this);
    if (auto* ui = AppFacade::uiManager()) ui->CloseUIPanel(this, false);
}

void MessageBox::ShowButton(UIButton* button, engine::Text* label, bool active, const Label& text,
                            const char* otherwise, const UIAction& action) {
    if (!button) return;
    button->Owner().SetActive(active);
    // A hidden button keeps its former text and click action; both are set again when a record
    // turns it on.
    if (!active) return;
    SetLabel(label, LauncherText(text, otherwise));
    // The closure has its own copy of the action, so a press doesn't depend on the record still
    // being there, and it tests the box before using it. Assigning replaces the action of the
    // previous record.
    button->actionClick = [me = engine::Ref<MessageBox>(this), action] {
        if (me) me->Run(action);
    };
}

void MessageBox::RefreshUI() {
    // Comes first so that two counts never lower the same record. Since the seconds live in the
    // record, a refresh at 3 of 5 goes on from 3, with a fresh full second to wait.
    if (auto running = std::exchange(countDown_, nullptr)) running->Stop();
    auto info = msgBoxInfo;
    if (!info) return;
    SetLabel(titleLabel.Get(), Const::LauncherText(info->title));
    SetLabel(contentLabel.Get(), Const::LauncherText(info->content));
    ShowButton(btnL.Get(), btnLLabel.Get(), info->btnLActive, info->btnLText, "BTN_CANCEL", info->btnLAction);
    ShowButton(btnR.Get(), btnRLabel.Get(), info->btnRActive, info->btnRText, "BTN_OK", info->btnRAction);
    if (escTrigger)
        escTrigger->actionClick = [me = engine::Ref<MessageBox>(this)] {
            // Looks the record up at the time of the press, unlike the two buttons, which hold the
            // action they were given.
            if (me) me->OnEscape();
        };
    // Started after ShowButton, which would otherwise overwrite the label with the seconds in it.
    // An inactive box starts no count; that takes another refresh once it is active.
    if (info->autoDelayTimes > 0 && Owner().Active()) countDown_ = StartRoutine(CountDown(info));
}

// Taken by value: the routine's own pointer keeps the record alive across the waits, even if the
// box is given another one.
engine::Routine MessageBox::CountDown(Ptr<MessageBoxInfo> info) {
    bool left = info->autoDelayLeft;
    auto show = [this, info, left] {
        // Built from the record's label each time, not from what is on screen, so the numbers
        // don't pile up behind each other.
        std::string text = left ? LauncherText(info->btnLText, "BTN_CANCEL") : LauncherText(info->btnRText, "BTN_OK");
        SetLabel(left ? btnLLabel.Get() : btnRLabel.Get(), Utility::Format("{0}({1})", text, info->autoDelayTimes));
    };
    show();
    // From 3 the label shows (3), (2), (1) and (0), a second apart, and the button's action runs
    // right after the (0).
    while (info->autoDelayTimes > 0) {
        co_await engine::Seconds(1);
        --info->autoDelayTimes;
        show();
    }
    // Calls the action without going through the button, so it works for a button that is hidden
    // or absent. With an empty action the count just closes the box.
    Run(left ? info->btnLAction : info->btnRAction);
}

void MessageBox::RefreshContenet(const std::string& text) {
    // Changes the label but not the record, so the next RefreshUI brings the record's own content
    // back.
    SetLabel(contentLabel.Get(), Const::LauncherText(text));
}

void MessageBox::SetProgressBarInfo(float value, const std::string& text) {
    // The bar is looked up and switched on at the first call that needs it, so a box that never
    // reports progress leaves it as the layout has it. Later calls use the stored slider.
    if (!progressBar) {
        engine::SceneObject* bar = Owner().Find("Panel/ProgressBar");
        if (!bar) return;
        bar->SetActive(true);
        progressBar = bar->GetComponent<engine::Slider>();
        if (engine::SceneObject* label = bar->Find("Precent")) precent = label->GetComponent<engine::Text>();
    }
    if (progressBar) progressBar->SetValue(value);
    // Written as given, without the launcher lookup that the other texts get.
    SetLabel(precent.Get(), text);
}
void MessageBox::ShowHideBtn(bool show) {
    // Acts on both buttons whatever the record says; a later RefreshUI sets them by its flags
    // again.
    for (auto& button : {btnL, btnR})
        if (button) button->Owner().SetActive(show);
}
void MessageBox::OnEscape() {
    // The local pointer keeps the record, and with it the running callback, alive if the action
    // gives this box a new record. Run isn't used, because an empty action would close the box
    // there.
    auto info = msgBoxInfo;
    if (info && info->escAction) info->escAction(this);
}
void MessageBox::OnMessage(Core::IMessage& message) {
    if (message.name() != "UI_REFRESH_UI") return;
    // A body of another type gives null and leaves the box unchanged.
    if (auto* info = message.body().As<MessageBoxInfo>()) SetMessageBoxInfo(info);
}

// --- for scripts, which may leave the last actions out --------------------------------------------------------------

using MaybeAction = std::optional<UIAction>;
// An argument left out becomes an empty action, which closes the box on a button and does nothing
// for escape.
static UIAction ActionOrNone(const MaybeAction& action) {
    return action.value_or(UIAction());
}
static Ptr<MessageBoxInfo> InfoWithoutButton(const std::string& title, const std::string& content,
                                             const MaybeAction& esc) {
    return MessageBoxInfo::GetMessageInfo(title, content, ActionOrNone(esc));
}
static Ptr<MessageBoxInfo> InfoWithButton(const std::string& title, const std::string& content, const Label& label,
                                          const MaybeAction& action, const MaybeAction& esc) {
    return MessageBoxInfo::GetMessageInfo(title, content, label, ActionOrNone(action), ActionOrNone(esc));
}
// Only the escape action may be left out here: the left action has the right button's arguments
// after it, and the right one is required as well.
static Ptr<MessageBoxInfo> InfoWithButtons(const std::string& title, const std::string& content, const Label& left,
                                           UIAction leftAction, const Label& right, UIAction rightAction,
                                           const MaybeAction& esc) {
    return MessageBoxInfo::GetMessageInfo(title, content, left, std::move(leftAction), right, std::move(rightAction),
                                          ActionOrNone(esc));
}
template <auto make>
struct BoxFrom;
// Takes the parameter list from a maker function and puts the target in front of it. For
// InfoWithoutButton, Set becomes Set(box, title, content, esc). A new maker thus needs no wrapper
// of its own, as long as it returns a Ptr<MessageBoxInfo>.
template <class... A, Ptr<MessageBoxInfo> (*make)(A...)>
struct BoxFrom<make> {
    static void Set(MessageBox& box, A... arguments) { box.SetMessageBoxInfo(make(std::forward<A>(arguments)...)); }
    static void Show(Mgr::UIManager& ui, A... arguments) { ui.ShowMessageBox(make(std::forward<A>(arguments)...)); }
};

DESCRIBE(MessageBoxInfo) {
    type.Summary("What a message box shows.");
    type.Constructor<>();
    type.States<&MessageBoxInfo::title, &MessageBoxInfo::content, &MessageBoxInfo::btnLActive,
                &MessageBoxInfo::btnLText, &MessageBoxInfo::btnLAction, &MessageBoxInfo::btnRActive,
                &MessageBoxInfo::btnRText, &MessageBoxInfo::btnRAction, &MessageBoxInfo::escAction,
                &MessageBoxInfo::autoDelayTimes, &MessageBoxInfo::autoDelayLeft>();
    // Three functions share one script name and differ in their parameters.
    type.Static<&InfoWithoutButton>("GetMessageInfo");
    type.Static<&InfoWithButton>("GetMessageInfo");
    type.Static<&InfoWithButtons>("GetMessageInfo");
}
// A plain function, because SetMessageBoxInfo is overloaded and its bare address would be
// ambiguous. It also turns the script's raw pointer into a counted one.
static void SetBoxInfo(MessageBox& box, MessageBoxInfo* info) {
    box.SetMessageBoxInfo(Ptr<MessageBoxInfo>(info));
}
DESCRIBE(MessageBox) {
    type.Base<Core::UIView>();
    type.Summary("A question to the player.");
    type.States<&MessageBox::msgBoxInfo, &MessageBox::titleLabel, &MessageBox::contentLabel, &MessageBox::btnGrid,
                &MessageBox::btnL, &MessageBox::btnLLabel, &MessageBox::btnR, &MessageBox::btnRLabel,
                &MessageBox::escTrigger, &MessageBox::progressBar, &MessageBox::precent>();
    type.Method<&SetBoxInfo>("SetMessageBoxInfo");
    type.Method<&BoxFrom<&InfoWithoutButton>::Set>("SetMessageBoxInfo");
    type.Method<&BoxFrom<&InfoWithButton>::Set>("SetMessageBoxInfo");
    type.Method<&BoxFrom<&InfoWithButtons>::Set>("SetMessageBoxInfo");
    type.Methods<&MessageBox::RefreshUI, &MessageBox::RefreshContenet, &MessageBox::SetProgressBarInfo,
                 &MessageBox::ShowHideBtn>();
}
}  // namespace ZQ::Panel

namespace ZQ::Mgr {
using engine::Ptr;
using Panel::Label;
using Panel::MessageBoxInfo;

void UIManager::ShowMessageBox(Ptr<MessageBoxInfo> info) {
    // The panel loads asynchronously, so this runs later: the closure keeps the record alive and
    // checks that the manager still exists. If no view comes, the record is dropped.
    ActionAfterOpenPanel fill = [me = engine::Ref<UIManager>(this), info](Core::UIView* view, int openType,
                                                                          const std::string& layer) {
        if (!me || !view) return;
        // Held as a reference that can be tested, since the step below may close the view before
        // the message is delivered.
        engine::Ref<Core::UIView> box = view;
        me->OpenFixedPanel_AfterOpen(view, openType, layer);
        auto message = engine::Make<Core::Message>("UI_REFRESH_UI", info);
        // Handed straight to this view, so other open views don't react to the record.
        if (box) box->OnMessage(*message);
    };
    OpenPanel(msgBoxPanel, fill, Const::GameConst::UI_OPEN_DONOTHING, Const::GameConst::UI_LOAD_ASYNC, "Common");
}

/// Presses end the request, then close the box.
static UIAction AnswerRequest(const Ptr<MessageBoxRequest>& request, bool MessageBoxRequest::*clicked) {
    return [request, clicked](Core::UIView* box) {
        // Set before Resume, so whoever sees the request as done also finds the answer in it. A
        // null member pointer means a single button, where there is nothing to tell apart.
        if (clicked) (*request).*clicked = true;
        request->Resume();
        if (auto* ui = AppFacade::uiManager()) ui->CloseUIPanel(box, false);
    };
}
Ptr<MessageBoxRequest> UIManager::WaitMessageBox(const std::string& title, const std::string& content,
                                                 const Label& btnLabel) {
    auto request = engine::Make<MessageBoxRequest>();
    // The empty escape action means the back key can't end the wait; the button does.
    ShowMessageBox(MessageBoxInfo::GetMessageInfo(title, content, btnLabel, AnswerRequest(request, nullptr), nullptr));
    return request;
}
Ptr<MessageBoxRequest> UIManager::WaitMessageBox(const std::string& title, const std::string& content,
                                                 const Label& btnLLabel, const Label& btnRLabel) {
    auto request = engine::Make<MessageBoxRequest>();
    // A press on the right sets isRightButtonClicked and _isDone and leaves the left flag false.
    // OnStart clears both click flags, so the request has to be started before the press for the
    // answer to survive.
    ShowMessageBox(MessageBoxInfo::GetMessageInfo(
        title, content, btnLLabel, AnswerRequest(request, &MessageBoxRequest::isLeftButtonClicked), btnRLabel,
        AnswerRequest(request, &MessageBoxRequest::isRightButtonClicked), nullptr));
    return request;
}

static void ShowInfo(UIManager& ui, MessageBoxInfo* info) {
    ui.ShowMessageBox(info);
}
// Fixes one of the two WaitMessageBox overloads, so that its address can be registered below.
static Ptr<MessageBoxRequest> WaitForOne(UIManager& ui, const std::string& title, const std::string& content,
                                         const Label& label) {
    return ui.WaitMessageBox(title, content, label);
}
static Ptr<MessageBoxRequest> WaitForTwo(UIManager& ui, const std::string& title, const std::string& content,
                                         const Label& left, const Label& right) {
    return ui.WaitMessageBox(title, content, left, right);
}
DESCRIBE(UIManager) {
    // Takes a ready record. It is also the way to a box without buttons, as the two forms below
    // need at least one label.
    type.Method<&ShowInfo>("ShowMessageBox");
    type.Method<&Panel::BoxFrom<&Panel::InfoWithButton>::Show>("ShowMessageBox");
    type.Method<&Panel::BoxFrom<&Panel::InfoWithButtons>::Show>("ShowMessageBox");
    type.Method<&WaitForOne>("WaitMessageBox");
    type.Method<&WaitForTwo>("WaitMessageBox");
}
DESCRIBE(MessageBoxRequest) {
    type.Base<AsyncRequest>();
    type.Summary("Done when a button of its box was pressed.");
    type.Constructor<>();
    type.States<&MessageBoxRequest::_isDone, &MessageBoxRequest::isRightButtonClicked,
                &MessageBoxRequest::isLeftButtonClicked>();
    type.Methods<&MessageBoxRequest::Resume>();
}
}  // namespace ZQ::Mgr

#include "platform/init_scene_ui_manager.h"

#include "core/app_facade.h"
#include "engine/content/bundle.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "ui/manager/message_box.h"
#include "ui/manager/ui_manager.h"
#include "update/init_ui_view.h"

namespace ZQ::Mgr {
using Panel::MessageBox;
using Panel::MessageBoxInfo;

static engine::SceneObject& NewOnScreen(const char* path) {
    auto* original = engine::Resources::Load<engine::Template>(path);
    UIManager* ui = AppFacade::uiManager();
    engine::Canvas* canvas = ui ? ui->uiRootCanvas() : nullptr;
    if (!original || !original->Root() || !canvas)
        throw engine::ScriptError(engine::Print("{} can't be shown: {}", path,
                                                canvas ? "the package doesn't have it" : "there is no canvas"));
    return *engine::Instantiate(*original->Root(), &canvas->Owner());
}

InitUIView* InitSceneUIManager::OpenUI() {
    initUI = &NewOnScreen(screenTemplate);
    auto* view = initUI->GetOrAddComponent<InitUIView>();
    view->OnCreate();
    StartRoutine(AppFacade::uiManager()->DelayDestroyLogo());
    return view;
}
void InitSceneUIManager::ShowUI() {
    if (initUI) initUI->SetActive(true);
}
void InitSceneUIManager::HideUI() {
    if (initUI) initUI->SetActive(false);
}
void InitSceneUIManager::CloseUI() {
    Destroy(initUI.Get());
}

MessageBox* InitSceneUIManager::NewBox(engine::Ptr<MessageBoxInfo> info) {
    auto* box = NewOnScreen(boxTemplate).GetOrAddComponent<MessageBox>();
    box->SetMessageBoxInfo(std::move(info));
    box->OnCreate();
    return box;
}

MessageBox* InitSceneUIManager::ShowBox(const std::string& title, const std::string& content, const std::string& left,
                                        engine::Callback<void()> leftAction, const std::string& right,
                                        engine::Callback<void()> rightAction) {
    auto closing = [](engine::Callback<void()> action) {
        return Panel::UIAction([action](Core::UIView* box) {
            Destroy(&box->Owner());
            action();
        });
    };
    return NewBox(left.empty() ? MessageBoxInfo::GetMessageInfo(title, content, right, closing(rightAction), nullptr)
                               : MessageBoxInfo::GetMessageInfo(title, content, left, closing(leftAction), right,
                                                                closing(rightAction), nullptr));
}

engine::Ptr<MessageBoxRequest> InitSceneUIManager::WaitMessageBox(const std::string& title, const std::string& content,
                                                                  const std::string& btnLLabel,
                                                                  const std::string& btnRLabel) {
    auto request = engine::Make<MessageBoxRequest>();
    auto answer = [request](bool MessageBoxRequest::*button) {
        return engine::Callback<void()>([request, button] { (*request).*button = request->_isDone = true; });
    };
    ShowBox(title, content, btnLLabel, answer(&MessageBoxRequest::isLeftButtonClicked), btnRLabel,
            answer(&MessageBoxRequest::isRightButtonClicked));
    return request;
}
engine::Ptr<MessageBoxRequest> InitSceneUIManager::WaitMessageBox(const std::string& title, const std::string& content,
                                                                  const std::string& btnLabel) {
    return WaitMessageBox(title, content, {}, btnLabel);
}

static engine::Ptr<MessageBoxRequest> WaitForOne(InitSceneUIManager& panels, const std::string& title,
                                                 const std::string& content, const std::string& label) {
    return panels.WaitMessageBox(title, content, label);
}
static engine::Ptr<MessageBoxRequest> WaitForTwo(InitSceneUIManager& panels, const std::string& title,
                                                 const std::string& content, const std::string& left,
                                                 const std::string& right) {
    return panels.WaitMessageBox(title, content, left, right);
}
DESCRIBE(InitSceneUIManager) {
    type.Base<Core::UIPage>();
    type.Summary("The launcher's screen and its questions.");
    type.States<&InitSceneUIManager::initUI>();
    type.Methods<&InitSceneUIManager::OpenUI, &InitSceneUIManager::ShowUI, &InitSceneUIManager::HideUI,
                 &InitSceneUIManager::CloseUI>();
    type.Method<&WaitForOne>("WaitMessageBox");
    type.Method<&WaitForTwo>("WaitMessageBox");
}
}  // namespace ZQ::Mgr

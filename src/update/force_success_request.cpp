#include "update/force_success_request.h"

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "engine/base/json.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/text.h"
#include "platform/init_scene_ui_manager.h"
#include "ui/manager/message_box.h"

using ZQ::FrameworkFacade;
using ZQ::Mgr::InitSceneUIManager;
using ZQ::Utility::GameLog;

void ForceSuccessRequest::Init(CreateFunc create, SuccessFunc success, RequestFunc callback, RequestFunc clear) {
    createFunc = std::move(create);
    successFunc = std::move(success);
    calbackFunc = std::move(callback);
    clearFunc = std::move(clear);
}

engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> ForceSuccessRequest::Begin(engine::Ptr<ForceSuccessRequest> request) {
    return FrameworkFacade::asyncManager()->StartRequest(request.Get());
}

void ForceSuccessRequest::OnStart() {
    _isDone = false;
    FrameworkFacade::asyncManager()->StartRoutine(StartRequest());
}

engine::Routine ForceSuccessRequest::StartRequest() {
    return Attempt(this);
}
engine::Routine ForceSuccessRequest::Attempt(engine::Ptr<ForceSuccessRequest> alive) {
    if (request) co_return;
    request = createFunc();
    if (!request) {
        GameLog::LogError("a request that must succeed can't be made");
        co_return;
    }
    auto wait = FrameworkFacade::asyncManager()->StartRequest(request.Get());
    co_await wait;
    const engine::Ptr<Request> ended = std::exchange(request, nullptr);
    const bool success = successFunc(ended);
    try {
        if (success) calbackFunc(ended);
    } catch (const std::exception& error) {
        GameLog::LogException(error);  // it did arrive: asking for it again would bring the same
    }
    clearFunc(ended);
    _isDone = success;
    if (!success) AskToReconnect(launcher_, Again());
}

bool ForceSuccessRequest::Fail(const engine::Ptr<UpdaterUIModel>& launcher, UpdaterErrorType type,
                               const std::string& address, const std::string& problem) {
    if (launcher)
        launcher->ReportError(type, address, problem);
    else
        GameLog::LogError(address + "\n" + problem);
    return false;
}
bool ForceSuccessRequest::IsRead(const engine::Ptr<UpdaterUIModel>& launcher, const std::string& address,
                                 const std::function<void()>& read) {
    try {
        read();
    } catch (const engine::JsonError& error) {
        return Fail(launcher, UpdaterErrorType::ParseException, address, error.what());
    } catch (const std::exception& error) {
        GameLog::LogException(error);  // our own trouble, which another answer would not mend
    }
    return true;
}

engine::Callback<void()> ForceSuccessRequest::Again() {
    return [alive = engine::Ptr<ForceSuccessRequest>(this)] {
        FrameworkFacade::asyncManager()->StartRoutine(alive->StartRequest());
    };
}
void ForceSuccessRequest::WaitMessageBox(const std::string& title, const std::string& text) {
    AskToReconnect(nullptr, Again(), title, text);
}

void ForceSuccessRequest::AskToReconnect(const engine::Ptr<UpdaterUIModel>& launcher,
                                         engine::Callback<void()> reconnect, const std::string& title,
                                         const std::string& text) {
    GameLog::Log("----->WaitMessageBox():" + title + "," + text);
    auto* box = InitSceneUIManager::ShowBox(title, text, "重新链接", std::move(reconnect), "退出游戏",
                                            [] { engine::World::Current().Quit(); });
    engine::SceneObject* reason = box->Owner().Find("Panel/Reason");
    auto* label = reason ? reason->GetComponent<engine::Text>() : nullptr;
    if (label && launcher) label->SetText(launcher->lastError);
}

DESCRIBE(ForceSuccessRequest) {
    type.Base<ZQ::Mgr::AsyncRequest>();
    type.Summary("Repeats an inner request until it succeeds; the player is asked after each failure.");
    type.Constructor<>();
    type.Methods<&ForceSuccessRequest::Init, &ForceSuccessRequest::StartRequest,
                 &ForceSuccessRequest::WaitMessageBox>();
}

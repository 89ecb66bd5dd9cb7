#include "update/force_success_request.h"

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"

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
    if (successFunc(ended)) {
        try {
            calbackFunc(ended);
        } catch (const std::exception& error) {
            GameLog::LogException(error);  // it did arrive: asking for it again would bring the same
        }
        clearFunc(ended);
        _isDone = true;
        co_return;
    }
    GameLog::LogWarning("no success yet: " + ended->error());
    clearFunc(ended);
    WaitMessageBox("提示", "<color=red> 网络超时，是否重新连接？</color>");
}

void ForceSuccessRequest::WaitMessageBox(const std::string& title, const std::string& text) {
    AskToReconnect(title, text, [alive = engine::Ptr<ForceSuccessRequest>(this)] {
        FrameworkFacade::asyncManager()->StartRoutine(alive->StartRequest());
    });
}

void ForceSuccessRequest::AskToReconnect(const std::string& title, const std::string& text,
                                         engine::Callback<void()> reconnect) {
    GameLog::Log("----->WaitMessageBox():" + title + "," + text);
    InitSceneUIManager::ShowBox(title, text, "重新链接", std::move(reconnect), "退出游戏",
                                [] { engine::World::Current().Quit(); });
}

DESCRIBE(ForceSuccessRequest) {
    type.Base<ZQ::Mgr::AsyncRequest>();
    type.Summary("Repeats an inner request until it succeeds; the player is asked after each failure.");
    type.Constructor<>();
    type.Methods<&ForceSuccessRequest::Init, &ForceSuccessRequest::StartRequest,
                 &ForceSuccessRequest::WaitMessageBox>();
}

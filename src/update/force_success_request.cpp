/*
 * Runs an inner request, lets `successFunc` judge what came, and repeats it with a dialog in
 * between until the judgement is good. `OnStart` starts the routine `Attempt`, which makes the
 * inner request, waits for it and then either sets `_isDone` or ends by opening the dialog, whose
 * button starts the next attempt. `fault_` carries the reason of a failure from the judging to the
 * choice of the dialog's words. `Init` has to come before the start, since `Attempt` calls the
 * stored functions without looking whether they are set.
 */
#include "update/force_success_request.h"

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "engine/base/json.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"
#include "update/init_ui_view.h"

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

// Hands the object to the coroutine as a counted pointer. The coroutine keeps its parameter, so
// the object outlives each wait even when its other owners let go.
engine::Routine ForceSuccessRequest::StartRequest() {
    return Attempt(this);
}
engine::Routine ForceSuccessRequest::Attempt(engine::Ptr<ForceSuccessRequest> alive) {
    // An inner request is still under way, so a second start ends here instead of running beside
    // it.
    if (request) co_return;
    request = createFunc();
    if (!request) {
        GameLog::LogError("a request that must succeed can't be made");
        co_return;
    }
    auto wait = FrameworkFacade::asyncManager()->StartRequest(request.Get());
    co_await wait;
    // The member is emptied before anything can ask again, or the next attempt would stop at the
    // check at the top. `ended` keeps the request alive until `clearFunc` has had it.
    const engine::Ptr<Request> ended = std::exchange(request, nullptr);
    const bool success = successFunc(ended);
    // `success` is settled by now: an exception from the callback is logged and `_isDone` still
    // becomes true.
    try {
        if (success) calbackFunc(ended);
    } catch (const std::exception& error) {
        GameLog::LogException(error);  // it did arrive: asking for it again would bring the same
    }
    // Comes after both the judging and the callback, because the function that `Fetch` passes
    // disposes of the request.
    clearFunc(ended);
    _isDone = success;
    // The routine ends here with `_isDone` still false, so whoever waits goes on waiting while the
    // player decides.
    if (!success) AskToReconnect(launcher_, fault_, Again());
}

bool ForceSuccessRequest::Fail(UpdaterErrorType type, const std::string& address, const std::string& problem,
                               engine::HttpFault fault) {
    // `successFunc` can only answer yes or no, so the kind of fault is left here for
    // `AskToReconnect`.
    fault_ = fault;
    if (launcher_)
        launcher_->ReportError(type, address, problem);
    else
        GameLog::LogError(address + "\n" + problem);
    return false;
}
// A JsonError turns the answer into a failure with the fault `Content`. Other exceptions count as
// read, so they don't lead to another attempt.
bool ForceSuccessRequest::IsRead(const std::string& address, const std::function<void()>& read) {
    try {
        read();
    } catch (const engine::JsonError& error) {
        return Fail(UpdaterErrorType::ParseException, address, error.what(), engine::HttpFault::Content);
    } catch (const std::exception& error) {
        GameLog::LogException(error);  // our own trouble, which another answer would not mend
    }
    return true;
}

engine::Callback<void()> ForceSuccessRequest::Again() {
    // The counted pointer keeps this object alive for as long as the dialog holds the callback.
    return [alive = engine::Ptr<ForceSuccessRequest>(this)] {
        FrameworkFacade::asyncManager()->StartRoutine(alive->StartRequest());
    };
}
void ForceSuccessRequest::WaitMessageBox(const std::string& title, const std::string& text) {
    Ask(launcher_, Again(), title, text);
}

void ForceSuccessRequest::AskToReconnect(const engine::Ptr<UpdaterUIModel>& launcher, engine::HttpFault fault,
                                         engine::Callback<void()> reconnect) {
    using engine::HttpFault;
    constexpr const char* title = "提示";
    if (fault == HttpFault::File)
        return Ask(launcher, reconnect, title, "<color=red>无法保存文件，请清理设备空间后重试</color>", "重试");
    if (fault == HttpFault::Server)
        return Ask(launcher, reconnect, title, "<color=red>服务器出现故障，请稍后重试</color>");
    // In these two cases something did answer, only not with what was wanted. Faults not named in
    // this function get the text about a timeout.
    const bool answered = fault == HttpFault::Status || fault == HttpFault::Content;
    Ask(launcher, reconnect, title,
        answered ? "<color=red>收到的内容不正确，此网络可能需要先登录，是否重新连接？</color>"
                 : "<color=red> 网络超时，是否重新连接？</color>");
}

static void ShowStatusLine(const engine::Ptr<UpdaterUIModel>& launcher, bool show) {
    // The launcher, its panels and the screen may each be missing; then there is no line to show
    // or hide.
    InitSceneUIManager* panels = launcher ? launcher->initSceneUIManager.Get() : nullptr;
    auto* screen = panels && panels->initUI ? panels->initUI->GetComponent<InitUIView>() : nullptr;
    if (screen) screen->ScaleImportentMessageLabel(show);
}
void ForceSuccessRequest::Ask(const engine::Ptr<UpdaterUIModel>& launcher, engine::Callback<void()> again,
                              const std::string& title, const std::string& text, const char* label) {
    GameLog::Log("----->WaitMessageBox():" + title + "," + text);
    ShowStatusLine(launcher, false);
    // The old error is dropped and the line shown again before `again` runs, since the new attempt
    // may report an error of its own.
    auto goOn = [launcher, again] {
        if (launcher) launcher->ForgetError();
        ShowStatusLine(launcher, true);
        again();
    };
    InitSceneUIManager::ShowBox(title, text, label, goOn, "退出游戏", [] { engine::World::Current().Quit(); });
}

DESCRIBE(ForceSuccessRequest) {
    type.Base<ZQ::Mgr::AsyncRequest>();
    type.Summary("Repeats an inner request until it succeeds; the player is asked after each failure.");
    type.Constructor<>();
    type.Methods<&ForceSuccessRequest::Init, &ForceSuccessRequest::StartRequest,
                 &ForceSuccessRequest::WaitMessageBox>();
}

#include "update/start_trial.h"

#include "core/utility/putil_state.h"
#include "engine/base/files.h"

namespace ZQ::Mgr {

static std::string Mark() {
    return engine::TheFolders().data + "/" + Utility::PUtilState::getResourceVersionType() + "/start_on_trial";
}
static bool failed = false;

void StartTrial::Begin() {
    failed = false;
    engine::WriteFile(Mark(), "", false);
}
void StartTrial::End() {
    if (!failed) engine::Delete(Mark());
}
void StartTrial::Fail() {
    Begin();
    failed = true;
}
bool StartTrial::LastOneFailed() {
    return engine::FileExists(Mark());
}
}  // namespace ZQ::Mgr

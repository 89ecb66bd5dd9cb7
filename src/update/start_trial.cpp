#include "update/start_trial.h"

#include "core/utility/putil_state.h"
#include "engine/base/files.h"

namespace ZQ::Mgr {

static std::string Mark() {
    return engine::TheFolders().data + "/" + Utility::PUtilState::getResourceVersionType() + "/start_on_trial";
}
void StartTrial::Begin() {
    engine::WriteFile(Mark(), "", false);
}
void StartTrial::End() {
    engine::Delete(Mark());
}
bool StartTrial::LastOneFailed() {
    return engine::FileExists(Mark());
}
}  // namespace ZQ::Mgr

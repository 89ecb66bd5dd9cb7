#pragma once
#include <string>

#include "engine/scene/routine.h"
#include "engine/script/script_ref.h"

/// Mending a client that runs: log switch, single scripts by download, and a new beginning with the package's scripts.
/// A part of the game manager. Threads: main thread.
namespace ZQ::Mgr {

class RunningRepair {
public:
    virtual ~RunningRepair() = default;  // so its routines know whose part it is, and end with that
    /// "openlog" switches log and error reports: off for 0.
    void SpareFuncB(const std::string& ps, int32_t pi);
    /// {updateInfo = '{"vid": 7, "resList": ["ui/bag.lua"]}'}: fetches these scripts when 7 is newer than what the
    /// server's configuration named. Sends "DOWNLOAD_TABLE_SUC" or "DOWNLOAD_TABLE_FAIL" with the name of each, and
    /// "DOWNLOAD_TABLE_FINISH" after the last. Throws for what is no such text.
    void SpareFuncC(const engine::LuaTable& luaTable);
    /// Deletes the scripts, and begins the launch anew when `isFix`.
    void FixClient(bool isFix);

    void RuntimeManagerLoadABBanks();
    engine::Routine RuntimeManagerLoadABBanksRoutine();
};
}  // namespace ZQ::Mgr

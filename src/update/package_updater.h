#pragma once
#include "engine/scene/routine.h"
#include "update/updater_handler.h"
#include "update/updater_model.h"

/// Notices that another package was installed, and then lets the updates of a base package begin anew; afterwards the
/// handler knows the patch addresses. Threads: main thread. Errors: a local record that can't be read is replaced by
/// the package's.
namespace ZQ::Mgr {

class PackageUpdater final : public engine::Counted {
public:
    static PackageUpdater* instance();

    engine::Ptr<IUpdaterHandler> updaterHandler;
    engine::Ptr<UpdaterModel> updaterModel;
    std::optional<PkgVersion> pkgVer;

    engine::Routine Initialize(PkgVersion pkgVer);
    engine::Routine LoadBuildInPkgInfo();
    void Reset() { pkgVer.reset(); }

    /// Unpacks all of an archive below the folder, over what is there. Throws what went wrong.
    static bool ExtractZipMemory(const std::string& bytes, const std::string& path);
    static bool ExtractZipFile(const std::string& file, const std::string& path);
};
}  // namespace ZQ::Mgr

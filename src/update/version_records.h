#pragma once
#include <optional>
#include <string>

#include "update/resource_version.h"

/// The records of which version is installed, and the holder of all versions that the updaters compare.
/// In a record a text may be unset, which is another value than an empty one.
namespace ZQ::Mgr {

/// "version.json": of the package, and beside the downloads the version that they were last brought to.
struct PkgVersion {
    std::optional<std::string> buildJob, buildVer;
    int32_t scriptVer = 0, clientVer = 0, cfgVer = 0, msgVer = 0;
    std::optional<std::string> patchPath, flag, bundleEncode;
    bool isBase = false;
    std::optional<std::string> oldBuildVer;  // in the local record: `buildVer` of the package that wrote it
};

/// "lua_info.json"; only `luaVer` changes on the device.
struct LuaVersion {
    std::optional<std::string> buildJob, buildVer, luaEncoder;
    int32_t luaVer = 0;
    std::optional<std::string> luaMD5, lua64MD5;
};

/// A record as the client writes it: compact, unset texts as null.
template <class T>
std::string RecordText(const T& record) {
    return WriteRecord(record).Compact();
}
}  // namespace ZQ::Mgr

namespace ZQ::Utility {

/// Threads: main thread writes; `serverResVer` is settled before the downloads begin that read it on their threads.
struct PVersion {
    using Text = std::optional<std::string>;
    static inline Text pkgBuildJob, pkgBuildVer;
    static inline int32_t clientVer = 0, scriptVer = 0;
    static inline Text luaBuildJob, luaBuildVer, luaEncoder;
    static inline int32_t luaVer = 0;
    static inline Text resBuildJob, resBuildVer;
    static inline int32_t resVer = 0, restempVer = 0;
    static inline Text serverBuildVer;
    static inline int32_t serverResVer = 0, serverLuaVer = 0;
    static inline Text localBuildVer;
    static inline std::optional<Mgr::PkgVersion> localPkgVersion;

    static void InitPkgVersion(const Mgr::PkgVersion& ver);
    static void InitLocalPkgVersion(const Mgr::PkgVersion& ver);
    static void InitServerPkgVersion(const Text& ver) { serverBuildVer = ver; }
    static void InitServerResVersion(int32_t ver) { serverResVer = ver; }
    static void InitServerLuaVersion(int32_t ver) { serverLuaVer = ver; }
    static void SetLuaVer(int32_t ver) { luaVer = ver; }
    static void SetResVer(int32_t ver) { resVer = ver; }
    static void InitLuaVersion(const Mgr::LuaVersion& ver);
    static void InitResVersion(const Mgr::ResVersion& ver);
    /// Seven lines for people.
    static std::string GetVersionText();
};
}  // namespace ZQ::Utility

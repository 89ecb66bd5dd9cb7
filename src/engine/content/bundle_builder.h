#pragma once
#include <functional>
#include <string>
#include <vector>

/// Makes a package from a folder of sources: bundles, manifest, file lists and script archives.
///
/// Which files share a bundle: each folder is one, "ui/icons.bundle"; a model file (.glb, .gltf), a "*.patch.bytes" and
/// a file in the root have their own, "menda/hero.glb.bundle". The optional file bundles.json in the root changes it:
///     {
///       "rules": [                                               the first pattern that fits a path decides
///         {"pattern": "level/**", "bundle": "asset"},            each file its own
///         {"pattern": "gui/atlas/**", "bundle": "gui/atlas"},    all below a folder in that folder's bundle
///         {"pattern": "ui/**", "bundle": "folder"},              each folder its own
///         {"pattern": "**.psd", "bundle": "none"}                left out
///       ],
///       "packages": [["level/desert/**"], ["level/ice/**"]],     downloaded later: bundles of sub-package 1, 2...
///       "scripts": "scripts"                                     the folder of the Lua scripts
///     }
/// In a pattern * stands for anything but "/", ** for anything. Case doesn't matter.
///
/// The package:
///     bundles/NAME, bundles/bundles        the shipped bundles and the manifest
///     res_files.json                       what is in bundles/, with md5 and size
///     res_files_diff_info.json             what is downloaded later; its md5 ends in "|" and the sub-package's number
///     lua64.zip, lua.zip                   the scripts with their file list
///     .build/                              what the tool keeps for the next time, and the bundles of sub-packages
/// Only what changed is made again. When a source has an error its bundle keeps its old state, and neither manifest nor
/// lists are written; the rest of the bundles is. A script that can't be parsed is an error, too.
namespace engine {

struct BuildOptions {
    unsigned jobs = 0;  // threads; 0: one a core
    /// Folders over which the content lies, the lowest first. A file above replaces the one with the same path, and an
    /// empty one takes it away; rules above count first.
    std::vector<std::string> below;
    /// With which the scripts begin, "main.lua": where there are scripts, but not this one, that is an error.
    std::string firstScript;
    /// Called by one thread at a time.
    std::function<void(size_t done, size_t total, const std::string& bundle)> progress;
};

struct BuildReport {
    std::vector<std::string> errors, warnings;  // "file:line: what"
    size_t bundles = 0, made = 0, removed = 0;
};

BuildReport BuildPackage(const std::string& content, const std::string& package, const BuildOptions& options = {});

struct UpdateOptions {
    /// Names the patch for clients with a base package, "102"; without it they get none.
    std::string build;
    int version = 0;  // the resource version that this patch brings
};

/// Makes what the update server serves below MAIN-URL/VERSION-FOLDER/BUILD/ so that a client with the package `before`,
/// or any older one, arrives at the package `now`:
///     patchinfo/res_files_diff_info.json, patchinfo/SmallBundles/NAME, patchinfo/res_files_N.json
///     patchinfo/patch_list.json, patchinfo/res_BUILD/diff_info.json, patchinfo/res_BUILD/NAME
///     patchlua/lua64_files.json, patchlua/lua64patch/NAME, patchlua/lua_files.json, patchlua/luapatch/NAME
/// Bundles are linked, not copied, where the disk allows it. Answers false with a reason.
bool BuildUpdate(const std::string& before, const std::string& now, const std::string& out,
                 const UpdateOptions& options, std::string& error);

/// Brings the folder of an update server from the shipped `package` to the newest one, `now`:
///     cfg/update_android/vercfg.json, stab.json   which build, and the versions of scripts and bundles, which rise
///                                                 when these have changed since the last time
///     res/STAB/BUILD/                             what `BuildUpdate` makes
///     published.json                              what was published last
/// `address` is where clients find that folder, "https://example.org/game"; "{server}" is for a server that puts its own
/// in. Answers false with a reason.
bool PublishUpdate(const std::string& package, const std::string& now, const std::string& server,
                   const std::string& address, std::string& error);

/// Whether a path fits a pattern of bundles.json.
bool FitsPattern(std::string_view path, std::string_view pattern);
}  // namespace engine

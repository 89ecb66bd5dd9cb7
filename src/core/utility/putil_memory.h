#pragma once
#include "engine/script/script_ref.h"

/// Gives memory back: unused instances, assets and bundles, and what the scripts' collector finds.
/// Threads: main thread.
namespace ZQ::Utility {

class PUtilMemory {
public:
    /// What isn't held.
    static void ClearMemory();
    /// What isn't held, cached or not.
    static void ForceClearAll();
    static void ForceUnloadUnusedAssetsAndGC();
    static void ForceLuaGC();
    /// The tables name what stays.
    static void ForceClearAllWhiteOutsideAssetTask(const engine::LuaTable& whiteListInfo);
    static void ForceClearAllWhiteOutsideBundleTask(const engine::LuaTable& whiteListInfo);
    static void ClearPreviewAnimation() {}  // loaded assets keep no previews
};

}  // namespace ZQ::Utility

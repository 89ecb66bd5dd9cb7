#include "core/utility/putil_memory.h"

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/putil.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

/// The pool of instances stands above this part; while there is none, there is nothing to clear.
static void ClearPool(const char* method) {
    Core::Facade* facade = Core::Facade::instance();
    engine::Instance* pool = facade ? facade->GetManager("SpawnPool") : nullptr;
    if (pool && !engine::TypeOf(*pool).FindMethods(method).empty()) engine::CallByName(*pool, method);
}

void PUtilMemory::ClearMemory() {
    ClearPool("ClearMemory");
    Framework::ResourceManager::ClearMemory();
    ForceUnloadUnusedAssetsAndGC();
    ForceLuaGC();
}
void PUtilMemory::ForceClearAll() {
    ClearPool("ForceClearAll");
    Framework::ResourceManager::ForceClearAll();
    ForceUnloadUnusedAssetsAndGC();
    ForceLuaGC();
}
void PUtilMemory::ForceUnloadUnusedAssetsAndGC() { engine::FreeEnded(); }
void PUtilMemory::ForceLuaGC() {
    constexpr int collect = 2;
    if (Mgr::LuaManager* lua = AppFacade::luaManager()) lua->LuaGC(collect, 0);
}
void PUtilMemory::ForceClearAllWhiteOutsideAssetTask(const engine::LuaTable& whiteListInfo) {
    Framework::ResourceManager::ForceClearAllWhiteOutsideAssetTask(whiteListInfo);
}
void PUtilMemory::ForceClearAllWhiteOutsideBundleTask(const engine::LuaTable& whiteListInfo) {
    Framework::ResourceManager::ForceClearAllWhiteOutsideBundleTask(whiteListInfo);
}

DESCRIBE(PUtil) {
    type.Static<&PUtil::ClearMemory>("ClearMemory");
    type.Static<&PUtil::ForceClearAll>("ForceClearAll");
    type.Static<&PUtil::ForceUnloadUnusedAssetsAndGC>("ForceUnloadUnusedAssetsAndGC");
    type.Static<&PUtil::ForceLuaGC>("ForceLuaGC");
    type.Static<&PUtil::ForceClearAllWhiteOutsideAssetTask>("ForceClearAllWhiteOutsideAssetTask");
    type.Static<&PUtil::ForceClearAllWhiteOutsideBundleTask>("ForceClearAllWhiteOutsideBundleTask");
    type.Static<&PUtil::ClearPreviewAnimation>("ClearPreviewAnimation");
}

}  // namespace ZQ::Utility

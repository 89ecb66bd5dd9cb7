/*
 * Frees memory on demand for the game and its scripts. Both full clears keep one order: the pool
 * lets go of unused instances, the resource manager clears next, and the two collections come
 * last, so that they can find what the earlier steps released.
 */
#include "core/utility/putil_memory.h"

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/putil.h"
#include "engine/content/spawn_pool.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

static void CollectAll() {
    PUtil::ForceUnloadUnusedAssetsAndGC();
    PUtil::ForceLuaGC();
}

void PUtilMemory::ClearMemory() {
    // Without a pool the other steps still run.
    if (engine::SpawnPool* pool = AppFacade::spawnPool()) pool->ClearUnused();
    Framework::ResourceManager::ClearMemory();
    CollectAll();
}
void PUtilMemory::ForceClearAll() {
    if (engine::SpawnPool* pool = AppFacade::spawnPool())
        pool->ClearUnused();  // spawned instances are still in the game
    Framework::ResourceManager::ForceClearAll();
    CollectAll();
}
void PUtilMemory::ForceUnloadUnusedAssetsAndGC() {
    engine::FreeEnded();
}
void PUtilMemory::ForceLuaGC() {
    // Equals LUA_GCCOLLECT of Lua's C interface, which asks for a full cycle instead of a step;
    // without a Lua manager nothing happens.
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
    type.Statics<&PUtil::ClearMemory, &PUtil::ForceClearAll, &PUtil::ForceUnloadUnusedAssetsAndGC, &PUtil::ForceLuaGC,
                 &PUtil::ForceClearAllWhiteOutsideAssetTask, &PUtil::ForceClearAllWhiteOutsideBundleTask,
                 &PUtil::ClearPreviewAnimation>();
}

}  // namespace ZQ::Utility

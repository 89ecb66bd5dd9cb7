/*
 * Gives Lua play files a global function that takes a snapshot of the loader. It walks the bundle
 * tasks, the asset tasks and the pools once, filling a result table and a printable text side by
 * side, then logs the text unless told to be quiet. It changes no task.
 */
#include "engine/scene/play_calls.h"

#include "assets/resource_manager.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

/// `loads(quiet)` for play files: what the loader holds right now, as a table that is printed, too:
///     {bundles = {["ui.bundle"] = {count =, done =, error =}}, assets = {[path] = ...}, pools = {[name] = parked},
///      bundleCount =, assetCount =, open = number of open bundle files,
///      objects = number of all engine objects that live}
namespace Framework {

static int ListLoads(lua_State* L) {
    return engine::detail::Guarded(L, [L] {
        engine::Interpreter& lua = *engine::Interpreter::Of(L);
        // A missing argument reads as false, so a plain `loads()` prints.
        bool quiet = lua_toboolean(L, 1);
        engine::LuaTable result = lua.NewTable(), bundles = lua.NewTable(), assets = lua.NewTable(),
                         pools = lua.NewTable();
        std::string text =
            engine::Print("{} bundles, {} assets\n", BundleManager::Taskes().size(), AssetMananger::Taskes().size());
        auto add = [&](const engine::LuaTable& list, const BaseTask& task, const char* kind) {
            engine::LuaTable entry = lua.NewTable();
            entry.Set("count", task.refCount);
            entry.Set("done", task.isDone());
            entry.Set("progress", task.progress());
            entry.Set("error", task.error());
            // The entry is filed under the task's path, not under the map's key. Should two tasks
            // share a path, the table keeps the later one, while the text and the counts have
            // both.
            list.Set(task.path, entry);
            // The error is asked for first because a failed task is done as well. A line reads
            // like "asset   ui/a.png  held 2  done".
            text += engine::Print("  {}  {}  held {}  {}\n", kind, task.path, task.refCount,
                                  task.isError()  ? task.error()
                                  : task.isDone() ? "done"
                                                  : "loading");
        };
        for (auto& [name, task] : BundleManager::Taskes()) add(bundles, *task, "bundle");
        for (auto& [key, task] : AssetMananger::Taskes()) add(assets, *task, "asset ");
        // pools() creates the default pool if there is none yet, so the list has at least that
        // one.
        for (auto& named : ResourceManager::pools()) {
            pools.Set(named.name, int64_t(named.pool->ParkedCount()));
            text += engine::Print("  pool    {}  {} parked\n", named.name, named.pool->ParkedCount());
        }
        result.Set("bundles", bundles);
        result.Set("assets", assets);
        result.Set("pools", pools);
        result.Set("bundleCount", int64_t(BundleManager::Taskes().size()));
        result.Set("assetCount", int64_t(AssetMananger::Taskes().size()));
        result.Set("open", int64_t(engine::Bundles::Current().All().size()));
        result.Set("objects", int64_t(engine::LiveObjectCount()));
        if (!quiet) engine::Log("{}", text);
        return engine::detail::PushResult(L, engine::Rest{{result}});
    });
}

PLAY_CALLS(lua, world) {
    lua_pushcfunction(lua.State(), &ListLoads);
    lua_setglobal(lua.State(), "loads");
}
}  // namespace Framework

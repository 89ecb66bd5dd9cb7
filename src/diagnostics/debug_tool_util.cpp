/*
 * Reports on the Lua collector, the objects that scripts hold and the process's memory, and passes
 * a few orders back. The script calls go through DebuggedLua: without an interpreter the figures
 * are 0 and collector orders do nothing, while LuaDoString throws. The memory calls read /proc and
 * the C library's allocator and keep no state.
 */
#include "diagnostics/debug_tool_util.h"

#include <malloc.h>

#include <cmath>
#include <lua.hpp>

#include "core/app_facade.h"
#include "core/utility/format.h"
#include "engine/base/files.h"
#include "engine/base/text.h"

using ZQ::AppFacade;
using ZQ::Utility::Format;

// The whole-number magnitude picks the unit while the printed value keeps its fraction and sign:
// 1572864 becomes 1536, passes the loop once and prints as 1.50 MB. Stopping at unit 3 keeps the
// index inside the table, so larger sizes stay in TB.
std::string DebugToolUtil::GetSizeString(int64_t bytes) {
    int64_t size = Abs(bytes);
    if (size < 1024) return Format("{0} Bytes", bytes);
    static constexpr const char* units[] = {"{0:0.00} KB", "{0:0.00} MB", "{0:0.00} GB", "{0:0.00} TB"};
    size_t unit = 0;
    float value = float(bytes) / 1024;
    for (size /= 1024; size >= 1024 && unit < 3; size /= 1024) ++unit, value /= 1024;
    return Format(units[unit], value);
}

// --- scripts ---------------------------------------------------------------------------------------------------------

/// None before the scripts' host is there and after it has closed.
static engine::Interpreter* DebuggedLua() {
    auto* manager = AppFacade::luaManager();
    return manager ? manager->lua() : nullptr;
}
static int TellCollector(int what, int value = 0) {
    return DebuggedLua() ? AppFacade::luaManager()->LuaGC(what, value) : 0;
}
/// Reading a setting of the collector means setting it.
static int ReadCollector(int what) {
    // Lua returns the previous setting while it writes a new one, so 200 stands only until the
    // next line puts the old value back.
    int value = TellCollector(what, 200);
    TellCollector(what, value);
    return value;
}
float DebugToolUtil::GetLuaMemoryMB() {
    return float(TellCollector(LUA_GCCOUNT)) / 1024;
}
void DebugToolUtil::LuaGC() {
    TellCollector(LUA_GCCOLLECT);
}
int DebugToolUtil::luaGCPause() {
    return ReadCollector(LUA_GCSETPAUSE);
}
void DebugToolUtil::SetLuaGCPause(int value) {
    TellCollector(LUA_GCSETPAUSE, value);
}
int DebugToolUtil::luaGCStepmul() {
    return ReadCollector(LUA_GCSETSTEPMUL);
}
void DebugToolUtil::SetLuaGCStepmul(int value) {
    TellCollector(LUA_GCSETSTEPMUL, value);
}

int DebugToolUtil::GetLuaTotalObjectCount() {
    int count = 0;
    if (auto* lua = DebuggedLua())
        for (auto& held : lua->HeldObjects()) count += held.instance || held.slot;
    return count;
}
int DebugToolUtil::GetLuaDestroyedObjectCount() {
    int count = 0;
    // A slot whose generation is no longer live belonged to an object that was destroyed while
    // scripts still held it.
    if (auto* lua = DebuggedLua())
        for (auto& held : lua->HeldObjects()) count += held.slot && !engine::IsLive(held.slot, held.generation);
    return count;
}

std::vector<engine::Value> DebugToolUtil::LuaDoString(const std::string& chunk) {
    auto* lua = DebuggedLua();
    if (!lua) throw engine::ScriptError("the scripts don't run");
    return AppFacade::luaManager()->DoString(chunk);
}

// --- the process -----------------------------------------------------------------------------------------------------

std::vector<std::pair<std::string, std::string>> DebugToolUtil::GetMemoryStats() {
    std::vector<std::pair<std::string, std::string>> stats;
    std::string text = engine::ReadFile("/proc/self/smaps_rollup").value_or("");
    for (const std::string& line : engine::Split(text, '\n')) {
        size_t colon = line.find(": "), unit = line.rfind(" kB");
        // "Rss:   1234 kB" gives "Rss" and "1234". Lines without a size, such as the address range
        // at the top, are skipped.
        if (colon == std::string::npos || unit == std::string::npos || unit < colon) continue;
        stats.emplace_back(line.substr(0, colon), engine::Trim(line.substr(colon + 1, unit - colon - 1)));
    }
    return stats;
}
int64_t DebugToolUtil::HeapUsed() {
    auto info = mallinfo2();
    // uordblks leaves out blocks that malloc mapped separately, so hblkhd is added, here and in
    // HeapSize alike.
    return int64_t(info.uordblks + info.hblkhd);
}
int64_t DebugToolUtil::HeapSize() {
    auto info = mallinfo2();
    return int64_t(info.arena + info.hblkhd);
}
void DebugToolUtil::TrimHeap() {
    malloc_trim(0);
}

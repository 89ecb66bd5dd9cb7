#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/script/value.h"

/// What several debug panels ask for. Threads: main thread.
/// Without scripts, their figures are 0.
struct DebugToolUtil {
    /// "1023 Bytes", "1.50 MB"; the sign stays.
    static std::string GetSizeString(int64_t bytes);
    static float ToMB(int64_t bytes) { return float(bytes) / 1048576; }
    static int64_t Abs(int64_t count) { return count < 0 ? -count : count; }

    static float GetLuaMemoryMB();
    static void LuaGC();
    static int luaGCPause();
    static void SetLuaGCPause(int value);
    static int luaGCStepmul();
    static void SetLuaGCStepmul(int value);
    /// Objects that scripts hold, and how many of them were destroyed.
    static int GetLuaTotalObjectCount();
    static int GetLuaDestroyedObjectCount();
    /// Throws the chunk's error.
    static std::vector<engine::Value> LuaDoString(const std::string& chunk);

    /// The process's memory by kind, in kilobytes as text.
    static std::vector<std::pair<std::string, std::string>> GetMemoryStats();

    /// The program's heap: what is in use, and what was taken from the system.
    static int64_t HeapUsed();
    static int64_t HeapSize();
    /// Gives back to the system what is free.
    static void TrimHeap();
};

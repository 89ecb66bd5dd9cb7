#pragma once
#include <string>

#include "engine/script/convert.h"

/// Looking into tables, and copying like-named members between objects of different classes.
/// Threads: main thread.
namespace ZQ::Utility {

class PUtilDump {
public:
    /// The table as Lua writes it, or like JSON. Levels below `maxIndent` get a line for each entry. A table inside
    /// itself is written as "{}", and so are all that come after so many entries: tables that refer to each other could
    /// fill the memory.
    static inline size_t mostDumpedEntries = 1000000;
    static std::string DumpLuaTable(const engine::LuaTable& luaTable, int32_t indent, int32_t maxIndent, bool isH5Map,
                                    const std::string& tableKey);

    /// Copies every described member of `b` onto the member of `a` with the same name. Throws when that one can't be
    /// written or holds another kind of value; what was copied before stays.
    template <class A, class B>
    static void Mapper(const B& b, A& a) {
        if constexpr (std::is_base_of_v<engine::Instance, B>)
            CopyMembers(engine::TypeOf(b), Owner(b), engine::TypeFor<A>(), Owner(a));
        else
            CopyMembers(engine::TypeFor<B>(), Owner(b), engine::TypeFor<A>(), Owner(a));
    }

private:
    template <class T>
    static void* Owner(const T& object) {
        if constexpr (std::is_base_of_v<engine::Instance, T>)
            return const_cast<engine::Instance*>(static_cast<const engine::Instance*>(&object));
        else
            return const_cast<T*>(&object);
    }
    static void CopyMembers(const engine::Type& from, const void* source, const engine::Type& to, void* target);
};

}  // namespace ZQ::Utility

#pragma once
#include <set>
#include <string>
#include <unordered_map>

struct lua_State;

/// What scripts read from a list field is a copy. Who changes the copy and doesn't assign it changes nothing, and would
/// wonder: this finds it and says where, and how lists are changed. Only the first reads in each function are looked
/// after. Lifetime: the interpreter's. Threads: main thread.
namespace engine {

struct Field;

class ReadLists {
public:
    /// The value that was just read is on top; `owner` is what it was read from.
    void Note(lua_State* L, const Field& field, int owner);
    /// Once a frame: one warning for each place.
    void Check(lua_State* L);

private:
    std::unordered_map<const Field*, int> reads_;  // below 0: lists that may hold themselves are left alone
    std::set<std::string> told_;
    int note_ = 0, check_ = 0;  // Lua functions
    int noted_ = 0;
    bool checking_ = false;
};
}  // namespace engine

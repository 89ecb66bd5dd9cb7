#pragma once
#include <string_view>

struct lua_State;

/// How the described classes stand in an interpreter's tables, for the source files of this folder.
namespace engine {
class Type;

namespace detail {
/// The first references of each state's registry, taken in this order when it opens.
enum RegistrySlot { interpreterSlot = 1, objectsSlot = 2, tracebackSlot = 3, indexMakerSlot = 4 };

/// Puts the class where scripts find it: its statics, a call that makes one, and its identity as a type.
void BindClass(lua_State* L, const Type& type);
/// Pushes the table under a dotted name, making what is missing on the way.
void PushPath(lua_State* L, std::string_view path);
/// The __index of the tables that hold the classes of a namespace: a misspelt class would be a silent nil.
int UnknownName(lua_State* L);  // table, key; upvalue: the namespace
/// engine.gone(object): user data never equal nil, so scripts ask.
int IsGone(lua_State* L);
}  // namespace detail
}  // namespace engine

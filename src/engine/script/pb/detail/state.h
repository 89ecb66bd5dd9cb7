#pragma once
#include <lua.hpp>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/script/guard.h"
#include "engine/script/pb/detail/schema.h"

/// What one Lua state keeps for the module, and the ground that encoding and decoding share.
/// Faults are thrown as std::runtime_error; `Guarded` turns them into script errors.
namespace engine::pb {

enum class Defaults { Auto, None, Values, Metatable };
enum class LongForm { Number, Text, HexText };

struct Options {
    bool enumAsValue = false;
    LongForm longs = LongForm::Number;
    Defaults defaults = Defaults::Auto;
    bool defaultArrays = false;
    bool encodeDefaults = false;
    bool hooks = false;
    bool encodeHooks = false;
};

/// A userdata; its environment holds the tables below.
struct State {
    Schema schema;
    std::shared_ptr<Plans> plans = std::make_shared<Plans>(schema);
    Options options;
    int calls = 0;                // under way: hooks may call the module again
    std::vector<uint8_t> buffer;  // the encoder's, kept for the next call
};

enum Kept {
    KeptNames = 1,     // texts by their place in Plans::names
    KeptGetters,       // functions by MessageType::firstGetter
    KeptConstructors,  // by options: functions that make a table with defaults, by MessageType::index
    KeptDefaults,      // tables set by scripts, by type name, as are the hooks
    KeptHooks,
    KeptEncodeHooks
};

/// Pushes the state in use.
State& PushState(lua_State* L);
/// Pushes a fresh one.
State& NewState(lua_State* L);
/// After a change of the schema.
void DropPlans(lua_State* L, int stateIndex);
/// After a change of the defaults.
void DropConstructors(lua_State* L, int stateIndex);

/// The type name at `index`, without its leading dot.
std::string_view CheckTypeName(lua_State* L, int index);

/// Pushes the default of a field that stands alone, as decoding gives it; false and nothing for a message.
bool PushDefault(lua_State* L, const Field& field, const EnumType* enumeration, const Options& options);
/// Pushes a table with the values that absent fields of the type have: the script's own or the schema's. Enums must be
/// known to the fields.
void PushDefaults(lua_State* L, int stateIndex, const MessageType& type, const Options& options);
void PushLong(lua_State* L, int64_t value, LongForm form);
void PushUnsignedLong(lua_State* L, uint64_t value, LongForm form);

/// A text as it stands in a script.
std::string QuotedForLua(std::string_view text);

/// Where in a message the work stands, from the inside out; for the texts of errors.
struct Trail {
    Trail* outer;
    const MessageType* type;
    const Field* field = nullptr;
    int element = 0;  // from 1; 0: no list
};

/// One encode or decode. Its constructor lays out the Lua stack of the C function that runs it.
class Call {
public:
    enum Slot {
        TypeSlot = 1,
        DataSlot,
        ExtraSlot,
        GivenSlot,
        StateSlot,
        NamesSlot,
        FunctionsSlot,
        HooksSlot,
        Top = HooksSlot
    };
    static constexpr int maxDepth = 100;

    ~Call() { --state_.calls; }
    Call(const Call&) = delete;
    Call& operator=(const Call&) = delete;

protected:
    /// The stack holds four values, `GivenSlot` the last.
    Call(lua_State* L, const char* name, bool encode);

    const MessageType& NamedType();
    const MessageType& MessageOf(const Field& field) { return field.message ? *field.message : FindMessage(field); }
    const EnumType& EnumOf(const Field& field) { return field.enumeration ? *field.enumeration : FindEnum(field); }
    /// Runs the type's hook on the value on top, which its result replaces.
    void RunHook(const MessageType& type);
    [[noreturn, gnu::cold]] void Fail(std::string_view cause) const;

    lua_State* const L_;
    State& state_;
    const std::shared_ptr<Plans> plans_;
    const Options options_;  // hooks may change the state's
    const bool hooksOn_;
    Trail* trail_ = nullptr;
    int depth_ = 0;

private:
    const MessageType& FindMessage(const Field& field);
    const EnumType& FindEnum(const Field& field);
    void ShareNames();

    const char* const name_;
};

/// A function of the module as Lua calls it.
template <int (*function)(lua_State*)>
int Guarded(lua_State* L) {
    return engine::detail::Guarded(L, [L] { return function(L); });
}

/// The address at `address` and the size behind it, if the host lends that memory now; throws if not.
const uint8_t* CheckLent(lua_State* L, int address, size_t& size);

int SwitchState(lua_State* L);
int Encode(lua_State* L);
int Decode(lua_State* L);
int DecodeLent(lua_State* L);

}  // namespace engine::pb

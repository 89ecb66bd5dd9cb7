#pragma once
#include <cstddef>

struct lua_State;

/// The scripts' module `pb`: messages of the protocol-buffer wire format to Lua tables and back, by the schemas that
/// scripts load (made by `protoc --descriptor_set_out`).
///
///   pb.load(bytes), pb.loadfile(path)    true and the offset behind the schema; or false, the offset and the cause.
///                                        A type that is loaded again replaces the old one.
///   pb.encode(type, table)               the bytes. Keys that are no fields are left out.
///   pb.decode(type, bytes [, table])     a table; a given one is added to, as when two messages are merged.
///                                        The name of a oneof holds the name of the member that is set.
///   pb.types()                           iterator: ".game.Login", "Login", "message" | "enum" | "map"
///   pb.type(type)                        the same three, or nothing
///   pb.fields(type), pb.field(type, key) name, number, type, default, "optional" | "repeated" | "packed", oneof;
///                                        key is a name or a number. Of an enum: name, number.
///   pb.enum(type, key)                   the number of a name, the name of a number, or nil
///   pb.defaults(type [, table | nil])    the values of absent fields; a table takes their place, nil restores them
///   pb.hook(type [, f | nil])            f(table) runs after a message of the type is decoded, and may return another
///   pb.encode_hook(type [, f | nil])     the same before it is encoded. Both answer the function set before.
///   pb.option(name)                      see below
///   pb.state([state | nil])              the schemas, options and hooks in use; sets others (nil: fresh ones)
///   pb.clear([type])                     forgets all types or one
///   pb.tohex(bytes), pb.fromhex(text)    "08 96 01"
///
/// Options, the first of each row at the start:
///   enum_as_name, enum_as_value
///   int64_as_number (see int64.h), int64_as_string ("#123"), int64_as_hexstring ("#0x7B"); both from 32 bits on
///   auto_default_values (fills in absent fields of proto3 messages), no_default_values, use_default_values,
///     use_default_metatable (absent fields are read through a metatable)
///   no_encode_default_values, encode_default_values (writes proto3 fields that hold their default)
///   no_decode_default_array, decode_default_array (absent lists become empty tables in every mode)
///   disable_hooks, enable_hooks;  disable_enchooks, enable_enchooks
///
/// Type names go with or without a leading dot. Every other failure is a script error that names type, field and cause.
/// Bytes come from outside: sizes, nesting (100) and the memory of the tables made from one message are bounded.
///
/// Threads: the state's; several states don't share anything.
namespace engine {

/// Leave the module's table on the stack and answer 1, as a `luaopen_` function does.
int OpenPb(lua_State* L);
/// The module `pb.unsafe`: decode(type, address, size) for bytes that the host lends, by the schemas of `pb`.
int OpenPbUnsafe(lua_State* L);

/// Lends a range of memory to the scripts of this state for as long as the object lives. Of nested ones the innermost
/// counts. Any other address is a script error. Must not outlive the state.
/// Example: LentRange body(L, data, size);  // then call the handler with lua_pushlightuserdata(L, data) and size
class LentRange {
public:
    LentRange(lua_State* L, const void* data, size_t size);
    ~LentRange();
    LentRange(const LentRange&) = delete;
    LentRange& operator=(const LentRange&) = delete;

    bool Covers(const void* data, size_t size) const;

private:
    const void* data_;
    size_t size_;
    const LentRange** innermost_;  // the state's place for it; null when the module isn't open
    const LentRange* outer_;
};

}  // namespace engine

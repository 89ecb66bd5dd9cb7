#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/script/pb/detail/wire.h"

namespace google::protobuf {
class DescriptorProto;
class EnumDescriptorProto;
class FieldDescriptorProto;
class FileDescriptorProto;
}  // namespace google::protobuf

/// Loaded schemas, and the plans made from them by which messages are read and written.
/// Names stand without a leading dot everywhere in here.
namespace engine::pb {

/// What compiled schemas say about one type. It points into the file, which it keeps.
struct Definition {
    std::shared_ptr<const google::protobuf::FileDescriptorProto> file;
    const google::protobuf::DescriptorProto* message = nullptr;  // one of the two is set
    const google::protobuf::EnumDescriptorProto* enumeration = nullptr;

    bool IsMap() const;
};

struct Extension {
    std::shared_ptr<const google::protobuf::FileDescriptorProto> file;
    const google::protobuf::FieldDescriptorProto* field;
};

/// All loaded types by full name. Files may come in any order; a file that comes again replaces its old types.
class Schema {
public:
    /// All or nothing. `offset` is where the first fault lies, or the size.
    bool Load(const uint8_t* data, size_t size, size_t& offset, std::string& cause);
    bool Remove(std::string_view name) { return types_.erase(std::string(name)) != 0; }
    void Clear();

    const Definition* Find(std::string_view name) const;
    const std::map<std::string, Definition, std::less<>>& Types() const { return types_; }
    const std::vector<Extension>* ExtensionsOf(std::string_view name) const;
    /// "no type "x" is loaded" with the name that may have been meant.
    std::string Missing(std::string_view name) const;

private:
    void Forget(const std::string& file);
    void Add(const std::shared_ptr<const google::protobuf::FileDescriptorProto>& file);

    std::map<std::string, Definition, std::less<>> types_;
    std::map<std::string, std::vector<Extension>, std::less<>> extensions_;  // by the extended type
};

/// The numbers that compiled schemas use.
enum class Kind : uint8_t {
    Double = 1,
    Float,
    Int64,
    UInt64,
    Int32,
    Fixed64,
    Fixed32,
    Bool,
    String,
    Group,
    Message,
    Bytes,
    UInt32,
    Enum,
    SFixed32,
    SFixed64,
    SInt32,
    SInt64
};

struct MessageType;

struct EnumType {
    std::string name;
    std::vector<std::pair<std::string, int32_t>> values;  // as declared
    std::unordered_map<std::string_view, int32_t> numbers;
    std::unordered_map<int32_t, int> names;  // places in Plans::names; the first name of a number
};

struct Field {
    WrittenTag written;  // of a packed list, or of one value
    uint32_t tag = 0;    // of one value that stands alone
    int32_t number = 0;
    Kind kind{};
    uint8_t wire = 0;       // of one value
    bool repeated = false;  // maps too
    bool packed = false;    // how it is written; both forms are read
    bool map = false;
    bool presence = false;  // a set default is written, too
    int name = 0;           // places in Plans::names
    int oneof = 0;          // 0: none

    mutable const MessageType* message = nullptr;  // found at first use
    mutable const EnumType* enumeration = nullptr;

    std::string text;
    std::string typeName;
    std::string oneofText;
    std::string defaultText;  // as in the compiled schema
    bool hasDefault = false;

    bool IsMessage() const { return kind == Kind::Message || kind == Kind::Group; }
    bool CanPack() const { return wire != 2 && wire != 3; }
};

struct MessageType {
    std::string name;
    int nameIndex = 0;
    int index = 0;        // from 1 on, in the order of first use
    int firstGetter = 0;  // see encode.cpp; one function for every `getterFields` fields
    mutable bool hasGetters = false;
    mutable uint8_t looked = 0;  // at so many tables, for misspelt fields
    bool proto3 = false;
    int lists = 0;                 // repeated fields
    std::vector<Field> fields;     // by number
    std::vector<uint16_t> places;  // by number, for small numbers: the place in `fields` + 1

    const Field* Find(uint32_t number) const {
        if (number < places.size()) [[likely]]
            return places[number] ? &fields[places[number] - 1] : nullptr;
        return FindLarge(number);
    }
    const Field* Find(std::string_view name) const;

private:
    const Field* FindLarge(uint32_t number) const;
};

/// What is made at the first use of a type. When the schema changes, a new object takes over; a call that is under way
/// keeps the old one.
class Plans {
public:
    static constexpr int getterFields = 48;

    explicit Plans(const Schema& schema) : schema_(schema) { names.emplace_back(); }

    /// Null when no such type is loaded.
    const MessageType* Message(std::string_view name);
    const EnumType* Enum(std::string_view name);

    /// Texts that Lua tables use, in the order in which they are added to the table `Names` of the state.
    std::vector<std::string> names;
    size_t namesInLua = 0;

private:
    int AddName(std::string_view name);
    Field MakeField(const google::protobuf::FieldDescriptorProto& from, bool proto3);

    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    template <class T>
    using ByName = std::unordered_map<std::string, T, Hash, std::equal_to<>>;

    const Schema& schema_;
    ByName<std::unique_ptr<MessageType>> messages_;
    ByName<std::unique_ptr<EnumType>> enums_;
    ByName<int> nameIndices_;
    int getters_ = 0;
};

}  // namespace engine::pb

/*
 * Holds the message and enum types of compiled protobuf schemas and turns them into lookup plans
 * for encoding and decoding. Load parses and checks a whole descriptor set, then swaps in its
 * files; each entry shares ownership of the file's descriptor that its raw pointer points into.
 * Plans reads these entries when a type is first asked for, caches the result and gives names
 * fixed indices. A cached plan doesn't notice later changes of the schema, so those need fresh
 * Plans.
 */
#include "engine/script/pb/detail/schema.h"

#include <google/protobuf/descriptor.pb.h>

#include <algorithm>
#include <set>

#include "engine/base/text.h"
#include "engine/script/pb/detail/wire.h"

namespace engine::pb {
using google::protobuf::DescriptorProto;
using google::protobuf::EnumDescriptorProto;
using google::protobuf::FieldDescriptorProto;
using google::protobuf::FileDescriptorProto;

namespace {
std::string_view WithoutDot(std::string_view name) {
    if (!name.empty() && name[0] == '.') name.remove_prefix(1);
    return name;
}

std::string Joined(const std::string& scope, const std::string& name) {
    return scope.empty() ? name : scope + "." + name;
}

/// What protoc guarantees and the code below builds on.
std::string FaultOfField(const FieldDescriptorProto& field) {
    if (field.name().empty()) return "a field without a name";
    // A larger number wouldn't fit beside the three wire type bits of a 32-bit tag.
    if (field.number() < 1 || field.number() > 0x1FFFFFFF) return Print("the field number {}", field.number());
    // Protobuf reads an absent type as double, so MakeField would plan the wrong wire format.
    if (!field.has_type()) return "a field without a type";
    bool named = field.type() == FieldDescriptorProto::TYPE_MESSAGE ||
                 field.type() == FieldDescriptorProto::TYPE_GROUP || field.type() == FieldDescriptorProto::TYPE_ENUM;
    if (named && field.type_name().empty()) return "a field without the name of its type";
    return {};
}

std::string FaultOfMessage(const DescriptorProto& message) {
    std::string fault;
    std::set<int> numbers;
    for (const auto& field : message.field()) {
        fault = FaultOfField(field);
        if (fault.empty() && !numbers.insert(field.number()).second) fault = Print("two fields {}", field.number());
        // Plans::Message passes this index to oneof_decl, which needs it in range.
        if (fault.empty() && field.has_oneof_index() &&
            (field.oneof_index() < 0 || field.oneof_index() >= message.oneof_decl_size()))
            fault = "a oneof that isn't there";
        if (!fault.empty()) return Print("message {} has {}", message.name(), fault);
    }
    if (message.name().empty()) return "a message without a name";
    if (message.options().map_entry() && (!numbers.contains(1) || !numbers.contains(2) || numbers.size() != 2))
        return Print("the map {} has no key and value", message.name());
    for (const auto& nested : message.nested_type())
        if (fault = FaultOfMessage(nested); !fault.empty()) return fault;
    return {};
}

std::string FaultOfFile(const FileDescriptorProto& file) {
    std::string fault;
    for (const auto& message : file.message_type())
        if (fault = FaultOfMessage(message); !fault.empty()) return fault;
    for (const auto& field : file.extension())
        if (fault = FaultOfField(field); !fault.empty()) return "an extension has " + fault;
    return {};
}

// The form of a single value; packing is left to MakeField. The default covers varint integers,
// bool and enums.
uint8_t WireOf(Kind kind) {
    switch (kind) {
        case Kind::Double:
        case Kind::Fixed64:
        case Kind::SFixed64:
            return WireFixed64;
        case Kind::Float:
        case Kind::Fixed32:
        case Kind::SFixed32:
            return WireFixed32;
        case Kind::String:
        case Kind::Bytes:
        case Kind::Message:
            return WireBytes;
        case Kind::Group:
            return WireGroup;
        default:
            return WireVarint;
    }
}
}  // namespace

// Seven bits a byte, lowest first: 96 01 gives 0x16 + (1 << 7) = 150. Stops after ten bytes, and
// of the tenth only the lowest bit fits. On false, value is untouched but p may have moved.
bool ReadLongVarint(const uint8_t*& p, const uint8_t* end, uint64_t& value) {
    uint64_t result = 0;
    for (int shift = 0; shift < 70 && p < end; shift += 7) {
        uint8_t byte = *p++;
        result |= uint64_t(byte & 0x7F) << shift;
        if (byte < 0x80) {
            value = result;
            return true;
        }
    }
    return false;
}

bool Definition::IsMap() const {
    return message && message->options().map_entry();
}

// All or nothing: every file is checked before the first one is added, so a failure leaves the
// loaded types as they were. Then offset is where the bad entry starts. Empty input succeeds and
// adds nothing.
bool Schema::Load(const uint8_t* data, size_t size, size_t& offset, std::string& cause) {
    const uint8_t *p = data, *end = data + size;
    std::vector<std::shared_ptr<const FileDescriptorProto>> files;
    while (p < end) {
        offset = p - data;
        uint64_t length;
        // 0x0A is the tag of field 1 with wire type 2 (1 << 3 | 2), the set's list of files.
        // INT32_MAX is a limit because ParseFromArray takes an int.
        if (*p++ != 0x0A || !ReadVarint(p, end, length) || length > size_t(end - p) || length > INT32_MAX) {
            cause = "this is no compiled schema, or only a part of one; make it with protoc --descriptor_set_out";
            return false;
        }
        auto file = std::make_shared<FileDescriptorProto>();
        cause = file->ParseFromArray(p, int(length)) ? FaultOfFile(*file) : "the file's description is damaged";
        if (!cause.empty()) {
            if (!file->name().empty()) cause = file->name() + ": " + cause;
            return false;
        }
        files.push_back(std::move(file));
        p += length;
    }
    // Forgetting first also drops types that the file no longer has. If a file name occurs twice
    // in the set, the later one wins.
    for (const auto& file : files) {
        Forget(file->name());
        Add(file);
    }
    offset = size;
    return true;
}

// Also removes the extensions that the file made to messages of other files. Files without a name
// can't be told apart, so nothing is removed for them.
void Schema::Forget(const std::string& file) {
    if (file.empty()) return;
    std::erase_if(types_, [&](const auto& entry) { return entry.second.file->name() == file; });
    for (auto& [type, list] : extensions_)
        std::erase_if(list, [&](const Extension& extension) { return extension.file->name() == file; });
}

void Schema::Clear() {
    types_.clear();
    extensions_.clear();
}

// Keys are full names without the leading dot: message World in package game gives "game.World",
// its enum Mode "game.World.Mode". The share of the file in each entry keeps the descriptors alive
// after Load's own list is gone.
void Schema::Add(const std::shared_ptr<const FileDescriptorProto>& file) {
    auto addExtensions = [&](const auto& list) {
        for (const FieldDescriptorProto& field : list)
            extensions_[std::string(WithoutDot(field.extendee()))].push_back({file, &field});
    };
    auto addEnums = [&](const auto& list, const std::string& scope) {
        for (const EnumDescriptorProto& type : list) types_[Joined(scope, type.name())] = {file, nullptr, &type};
    };
    auto addMessages = [&](auto& self, const auto& list, const std::string& scope) -> void {
        for (const DescriptorProto& type : list) {
            std::string name = Joined(scope, type.name());
            types_[name] = {file, &type, nullptr};
            addEnums(type.enum_type(), name);
            addExtensions(type.extension());
            self(self, type.nested_type(), name);
        }
    };
    addEnums(file->enum_type(), file->package());
    addExtensions(file->extension());
    addMessages(addMessages, file->message_type(), file->package());
}

const Definition* Schema::Find(std::string_view name) const {
    auto found = types_.find(name);
    return found == types_.end() ? nullptr : &found->second;
}

const std::vector<Extension>* Schema::ExtensionsOf(std::string_view name) const {
    auto found = extensions_.find(name);
    return found == extensions_.end() ? nullptr : &found->second;
}

std::string Schema::Missing(std::string_view name) const {
    if (auto* other = Find(name)) return Print("\"{}\" is {}", name, other->message ? "a message" : "an enum");
    if (types_.empty()) return Print("no type \"{}\": no schema is loaded yet (pb.load)", name);
    std::string near;
    std::vector<std::string> candidates;
    for (const auto& [other, definition] : types_) {
        if (definition.IsMap()) continue;
        // For "Login" with game.Login and game.old.Login loaded, the shorter game.Login is
        // suggested. Nearest is asked only if no type ends this way.
        if (other.ends_with("." + std::string(name)) && (near.empty() || other.size() < near.size())) near = other;
        candidates.push_back(other);
    }
    if (near.empty()) near = Nearest(name, candidates);
    return near.empty() ? Print("no type \"{}\" is loaded", name)
                        : Print("no type \"{}\" is loaded (did you mean \"{}\"?)", name, near);
}

// A binary search, which needs the sort by number in Plans::Message.
const Field* MessageType::FindLarge(uint32_t number) const {
    auto found = std::lower_bound(fields.begin(), fields.end(), number,
                                  [](const Field& field, uint32_t wanted) { return uint32_t(field.number) < wanted; });
    return found != fields.end() && uint32_t(found->number) == number ? &*found : nullptr;
}

const Field* MessageType::Find(std::string_view name) const {
    for (const Field& field : fields)
        if (field.text == name) return &field;
    return nullptr;
}

// Indices must never change: Call::ShareNames copies the names to Lua under them and doesn't go
// back to earlier ones.
int Plans::AddName(std::string_view name) {
    if (auto found = nameIndices_.find(name); found != nameIndices_.end()) return found->second;
    int index = int(names.size());
    names.emplace_back(name);
    nameIndices_.emplace(name, index);
    return index;
}

Field Plans::MakeField(const FieldDescriptorProto& from, bool proto3) {
    Field field;
    field.number = from.number();
    field.kind = Kind(from.type());
    field.wire = WireOf(field.kind);
    field.tag = uint32_t(field.number) << 3 | field.wire;
    field.repeated = from.label() == FieldDescriptorProto::LABEL_REPEATED;
    // An explicit packed option wins; without one proto3 packs and proto2 doesn't.
    field.packed =
        field.repeated && field.CanPack() && (from.options().has_packed() ? from.options().packed() : proto3);
    // Only the written tag shows the packing: field 4 as packed int32 has the tag 4 << 3 | 0 = 32
    // but is written with 32 | 2 = 34.
    field.written = WrittenTag(field.packed ? (field.tag & ~7u) | WireBytes : field.tag);
    // Whether absence can be told from the default value. Proto3 optional fields count, since
    // protoc puts each in a oneof of its own.
    field.presence = !proto3 || from.has_oneof_index() || field.IsMessage();
    field.text = from.name();
    field.name = AddName(field.text);
    field.typeName = WithoutDot(from.type_name());
    field.hasDefault = from.has_default_value();
    field.defaultText = from.default_value();
    if (auto* type = schema_.Find(field.typeName)) field.map = field.repeated && field.IsMessage() && type->IsMap();
    return field;
}

// The name must come without a leading dot. Null if it is unknown or an enum, which isn't cached.
// The types of message fields are left to Call::FindMessage, so a message that contains itself
// doesn't recurse without end.
const MessageType* Plans::Message(std::string_view name) {
    if (auto found = messages_.find(name); found != messages_.end()) return found->second.get();
    const Definition* definition = schema_.Find(name);
    if (!definition || !definition->message) return nullptr;
    const DescriptorProto& from = *definition->message;

    auto type = std::make_unique<MessageType>();
    type->name = name;
    type->nameIndex = AddName(name);
    type->index = int(messages_.size()) + 1;
    type->proto3 = definition->file->syntax() == "proto3";
    for (const auto& field : from.field()) {
        type->fields.push_back(MakeField(field, type->proto3));
        // The oneof that protoc makes up for a proto3 optional field is left out, as the schema
        // doesn't declare it.
        if (field.has_oneof_index() && !field.proto3_optional()) {
            type->fields.back().oneofText = from.oneof_decl(field.oneof_index()).name();
            type->fields.back().oneof = AddName(type->fields.back().oneofText);
        }
    }
    // An extension whose number or name is taken is skipped, so own fields and earlier extensions
    // win. The syntax of its own file decides about packing, not that of the message.
    if (auto* extensions = schema_.ExtensionsOf(name))
        for (const auto& [file, field] : *extensions)
            if (std::none_of(type->fields.begin(), type->fields.end(), [&, field = field](const Field& other) {
                    return other.number == field->number() || other.text == field->name();
                })) {
                type->fields.push_back(MakeField(*field, file->syntax() == "proto3"));
                type->fields.back().presence = true;
            }
    std::sort(type->fields.begin(), type->fields.end(), [](auto& a, auto& b) { return a.number < b.number; });
    // Direct lookup for numbers below 512: fields 1, 2 and 5 give places {0, 1, 2, 0, 0, 3}, with
    // 0 for no field and otherwise the position plus one. Without the sort above, resize could cut
    // off earlier entries.
    for (size_t i = 0; i < type->fields.size() && type->fields[i].number < 512; ++i) {
        type->places.resize(type->fields[i].number + 1);
        type->places.back() = uint16_t(i + 1);
    }
    type->lists =
        int(std::count_if(type->fields.begin(), type->fields.end(), [](auto& field) { return field.repeated; }));
    // Reserves one getter number for each started group of getterFields fields, so the ranges of
    // two types don't overlap.
    type->firstGetter = getters_ + 1;
    getters_ += (int(type->fields.size()) + getterFields - 1) / getterFields;
    return messages_.emplace(name, std::move(type)).first->second.get();
}

// Null for unknown names and for messages. AddName may append names here, so the caller has to run
// ShareNames afterwards, as Call::FindEnum does.
const EnumType* Plans::Enum(std::string_view name) {
    if (auto found = enums_.find(name); found != enums_.end()) return found->second.get();
    const Definition* definition = schema_.Find(name);
    if (!definition || !definition->enumeration) return nullptr;
    auto type = std::make_unique<EnumType>();
    type->name = name;
    type->values.reserve(definition->enumeration->value_size());
    for (const auto& value : definition->enumeration->value()) {
        const auto& [text, number] = type->values.emplace_back(value.name(), value.number());
        type->numbers.emplace(text, number);
        type->names.emplace(number, AddName(text));
    }
    return enums_.emplace(name, std::move(type)).first->second.get();
}
}  // namespace engine::pb

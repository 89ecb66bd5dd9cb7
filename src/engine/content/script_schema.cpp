/*
 * Parses a schema with protobuf's own importer, collects its descriptor and those of its imports
 * into one set, and writes the serialized set as a Lua string literal. `lua` stays untouched when
 * parsing fails.
 */
#include "engine/content/script_schema.h"

#include <google/protobuf/compiler/importer.h>
#include <google/protobuf/descriptor.pb.h>

#include <functional>
#include <set>

#include "engine/base/files.h"
#include "engine/base/text.h"

namespace engine {

// Keeps the first error and ignores the rest. Protobuf counts lines and columns from 0, hence the
// + 1.
struct SchemaErrors : google::protobuf::compiler::MultiFileErrorCollector {
    std::string text;
    void AddError(const std::string& file, int line, int column, const std::string& message) override {
        if (text.empty()) text = Print("{}:{}:{}: {}", file, line + 1, column + 1, message);
    }
};

bool CompileSchema(const std::string& path, std::string& lua, std::string& error) {
    google::protobuf::compiler::DiskSourceTree tree;
    tree.MapPath("", FolderOf(path));
    SchemaErrors errors;
    google::protobuf::compiler::Importer importer(&tree, &errors);
    const auto* file = importer.Import(NameOf(path));
    if (!file) return error = FolderOf(path) + "/" + errors.text, false;

    // What a schema imports stands before it.
    google::protobuf::FileDescriptorSet set;
    std::set<const google::protobuf::FileDescriptor*> known;
    const std::function<void(const google::protobuf::FileDescriptor*)> add = [&](const auto* one) {
        // A file imported along two paths is added once.
        if (!known.insert(one).second) return;
        for (int i = 0; i < one->dependency_count(); ++i) add(one->dependency(i));
        one->CopyTo(set.add_file());
    };
    add(file);

    lua = "-- Made from " + NameOf(path) + ".\nreturn \"";
    // Escapes have three digits, so that a digit after them isn't read as part of them: byte 7
    // before "1" becomes \0071.
    for (const char c : set.SerializeAsString()) {
        const auto byte = static_cast<uint8_t>(c);
        if (byte >= ' ' && byte < 127 && c != '"' && c != '\\')
            lua += c;
        else
            lua += {'\\', char('0' + byte / 100), char('0' + byte / 10 % 10), char('0' + byte % 10)};
    }
    lua += "\"\n";
    return true;
}

}  // namespace engine

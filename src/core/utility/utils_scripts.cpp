/*
 * Holds the parts of Utils that need the running world or the script tables, and lists the class
 * for scripts. ReadXmlFile reads and parses the whole file before ReadXmlToTable copies it,
 * element by element, into nested tables. Small wrappers stand in where a function's plain address
 * would not do for the script list.
 */
#include <pugixml.hpp>

#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/script/limits.h"

namespace ZQ::Utility {

std::string Utils::ActiveSceneName() {
    return engine::World::Current().ActiveScene().name;
}

std::string Utils::streamingAssetsUrl() {
    return "file://" + engine::TheFolders().package;
}

/// Deeper than any file that people write, and far from the end of the stack.
static constexpr int deepestXml = 200;

// `<a x="1">hi<b/></a>` gives name "a", attr with x = "1", "hi" at 1, the table of b at 2 and
// count 2. The document node has neither name nor attr. It is depth 0 and the root element depth
// 1, so 200 nested elements pass and the next one throws.
static void ReadXmlToTable(const pugi::xml_node& node, const engine::LuaTable& table, int depth) {
    if (depth > deepestXml) throw std::runtime_error("the XML elements lie too deep in one another");
    if (node.type() == pugi::node_element) {
        table.Set("name", node.name());
        const engine::LuaTable attributes = table.Home()->NewTable();
        table.Set("attr", attributes);
        for (const auto& attribute : node.attributes()) attributes.Set(attribute.name(), attribute.value());
    }
    // An element without children gets no "count" at all, while one that holds only a comment gets
    // count 0.
    if (!node.first_child()) return;
    int64_t count = 0;
    for (const auto& child : node.children()) {
        if (child.type() == pugi::node_element) {
            const engine::LuaTable element = table.Home()->NewTable();
            table.Set("tmp", element);
            ReadXmlToTable(child, element, depth + 1);
            table.Set(++count, element);
        } else if (child.type() == pugi::node_pcdata) {
            table.Set(++count, child.value());
        }
    }
    table.Set("count", count);
}

void Utils::ReadXmlFile(const std::string& path, const engine::LuaTable& table) {
    const auto text = engine::ReadForScripts(path);
    if (!text) throw std::runtime_error("the XML file " + path + " can't be read");
    pugi::xml_document document;
    // Comments and the like are skipped below, but an element that holds nothing else has a count. The reader knows no
    // entities but the five of XML itself.
    const auto result =
        document.load_buffer(text->data(), text->size(), pugi::parse_default | pugi::parse_comments | pugi::parse_pi);
    // A parse error is thrown before the table is touched. The depth error comes during the
    // copying, when the table is already partly filled.
    if (!result) throw std::runtime_error(path + ": " + result.description());
    ReadXmlToTable(document, table, 0);
}

// Decompress is overloaded, and a function pointer carries no default arguments. This wrapper
// settles both: it takes the bytes alone and leaves the limit at its default.
static std::string DecompressBytes(std::string_view bytes) {
    return Utils::Decompress(bytes);
}
// The default offset is lost through a function pointer as well, so an optional that falls back to
// 0 takes its place.
static std::string RsaEncryptFrom(std::string_view bytes, std::string_view publicKey, std::optional<int> offset) {
    return Utils::RsaEncrypt(bytes, publicKey, offset.value_or(0));
}

DESCRIBE(Utils) {
    type.Summary("Digests, compression, ciphers and XML. Byte arrays are strings.");
    type.Statics<&Utils::ActiveSceneName, &Utils::GetMD5, &Utils::GetFileMD5, &Utils::Base64ToString,
                 &Utils::ReadXmlFile, &Utils::Compress>();
    type.Static<&DecompressBytes>("Decompress");
    type.Statics<&Utils::DecompressLuaString, &Utils::GetMessageLength, &Utils::GetMessageCode,
                 &Utils::AESEncrypt_WithIv, &Utils::AESDecrypt_WithIv, &Utils::AesEncrypt, &Utils::AesDecrypt>();
    type.Static<&RsaEncryptFrom>("RsaEncrypt");
    type.Statics<&Utils::RsaDecrypt>();
}

}  // namespace ZQ::Utility

/*
 * Packs, mixes and decodes texts and offers these functions to scripts. SimpleEncodeString and
 * SimpleDecodeString run the same three steps in opposite order and share MixedWith. The AES key
 * and vector come from PUtil's static fields, the table for checkData from ClientSettings. The
 * DESCRIBE block at the end also binds small adapters, which take a script's variable arguments as
 * one list.
 */
#include "core/utility/putil_texts.h"

#include <cstring>
#include <stdexcept>

#include "core/facade.h"
#include "core/utility/base64.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/codec.h"
#include "engine/base/text.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace ZQ::Utility {

// Letters and digits are escaped too: "a1" becomes "%61%31". The loop steps by two because each
// byte gave two digits.
std::string PUtilTexts::UrlEncode(std::string_view text) {
    const std::string digits = engine::HexEncode(text);
    std::string encoded;
    for (size_t i = 0; i < digits.size(); i += 2) encoded += "%" + digits.substr(i, 2);
    return encoded;
}

std::string PUtilTexts::Guid() {
    const std::string bytes = engine::RandomBytes(8);
    uint64_t number;
    // The mask clears the top four bits and the OR sets them to 0100, so 60 random bits remain.
    // The sign bit stays clear, and the result is a positive number of 19 decimal digits.
    std::memcpy(&number, bytes.data(), 8);
    // The last byte read carries the mark of random identifiers, 4, in its upper half.
    return std::to_string(int64_t((number & 0x0FFFFFFFFFFFFFFF) | 0x4000000000000000));
}

// XOR undoes itself, so one function serves both directions: 0x41 mixed with 0x20 gives 0x61, and
// mixed again gives 0x41. A key shorter than the data repeats from its start.
static std::string MixedWith(std::string bytes, std::string_view key) {
    // An empty key would make the remainder below divide by zero.
    if (!key.empty())
        for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(bytes[i] ^ key[i % key.size()]);
    return bytes;
}

std::string PUtilTexts::SimpleEncodeString(std::string_view text, std::string_view key) {
    return engine::Base64Encode(MixedWith(engine::ZlibPack(text), key));
}

std::string PUtilTexts::SimpleDecodeString(std::string_view text, std::string_view key) {
    // A wrong key can't be noticed while mixing, since XOR accepts any bytes; it shows only when
    // the result fails to unpack.
    auto plain = engine::ZlibUnpack(MixedWith(BASE64::decode(text), key), size_t(1) << 28);
    if (!plain) throw std::runtime_error("the encoded text is damaged, or the key is another one");
    return std::move(*plain);
}

std::string PUtilTexts::checkData(std::string_view text) {
    std::u32string plain = engine::Decode(text);
    for (auto& [character, standIns] : ClientSettings::Get().scramble)
        for (char32_t& c : plain)
            if (standIns.find(c) != std::u32string::npos) c = engine::Decode(character)[0];
    return engine::Encode(plain);  // neither side is logged: addresses hide in these texts
}

std::string PUtilTexts::AesDecryptString_ForFiles(const std::string& data) {
    if (data.empty() || PUtil::AesKey.empty() || PUtil::AesIv.empty()) return data;
    // A failed decryption gives an empty text, which callers can't tell from an empty original.
    return Utils::AESDecrypt_WithIv(data, PUtil::AesKey, PUtil::AesIv).value_or("");
}

std::string PUtilTexts::switch_ForFiles(std::string_view bytes) {
    return Utils::BytesToString(Utils::Decompress(bytes));
}

/// Scripts give the values one by one or in one list.
static std::vector<FormatArgument> ValuesToPrint(engine::Rest& rest) {
    // Only a lone table is opened into its entries; beside other arguments a table counts as one
    // value.
    if (rest.values.size() == 1 && rest.values[0].IsTable()) rest.values = rest.values[0].Table().List<engine::Value>();
    return {rest.values.begin(), rest.values.end()};
}
static std::string FormatValues(const std::string& format, engine::Rest rest) {
    return FormatAll(format, ValuesToPrint(rest));
}
static std::string JoinValues(engine::Rest rest) {
    std::string text;
    for (const FormatArgument& value : ValuesToPrint(rest)) text += value.Text();
    return text;
}

/// The word filter stands above this part and is asked by its name, in the interpreter that asks.
template <const char* method>
static engine::Rest AskWordFilter(engine::Rest arguments) {
    const engine::Type* filter = &Core::Facade::OwnManagerType("FilterHelper");
    engine::Interpreter* lua = engine::Interpreter::Of(engine::detail::runningState);
    // The chunk yields a function, which is then called with the class, the method's name and the
    // script's arguments. It passes the filter once more as the first argument, as a Lua call with
    // a colon would.
    auto call = lua->DoString(
        "return function(class, method, ...) local filter = class.Instance; return filter[method](filter, ...) end");
    return call[0].Function().Call<engine::Rest>(filter, std::string(method), arguments);
}
// Named arrays, because a template argument of type const char* can't be a string literal.
static constexpr char initDictionary[] = "InitDictionary", filterWithChar[] = "FilterWithChar",
                      filterWithStr[] = "FilterWithStr";

DESCRIBE(PUtil) {
    type.Static<&AskWordFilter<initDictionary>>("InitSentiveWords");
    type.Static<&AskWordFilter<filterWithChar>>("FilterWithChar");
    type.Static<&AskWordFilter<filterWithStr>>("FilterWithStr");
    type.Statics<&PUtil::CheckSensitiveWord>();
    // PUtilTexts has Format and StringBuilder as templates over their argument types, so scripts
    // get these two adapters under the same names.
    type.Static<&FormatValues>("Format");
    type.Static<&JoinValues>("StringBuilder");
    type.Statics<&PUtil::UrlEncode, &PUtil::Guid, &PUtil::SimpleEncodeString, &PUtil::SimpleDecodeString,
                 &PUtil::checkData, &PUtil::AesDecryptString_ForFiles, &PUtil::switch_ForFiles>();
}

}  // namespace ZQ::Utility

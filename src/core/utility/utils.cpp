/*
 * Wraps the engine's codecs, digests and file access for callers that pass bytes as strings. A
 * codec reports failure as an empty optional, which Valid turns into an exception with a fixed
 * message; AesDecrypt logs instead. RSA key texts pass through BareKey first, and file contents
 * for a digest come through LoadBytesFromFile with its checks. Nothing is kept between calls.
 */
#include "core/utility/utils.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <utility>

#include "core/utility/base64.h"
#include "core/utility/rsa_converter.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/limits.h"

namespace ZQ::Utility {

/// What the codecs can't do is an error of the caller's data.
static std::string Valid(std::optional<std::string> result, const char* fault) {
    if (!result) throw std::runtime_error(fault);
    return std::move(*result);
}

std::string Utils::GetMD5(std::string_view text) {
    return engine::Md5Hex(text);
}

std::string Utils::GetFileMD5(const std::string& path) {
    const auto bytes = LoadBytesFromFile(path);
    if (!bytes) throw std::runtime_error("no digest of " + path + ": the file can't be read");
    return GetMD5(*bytes);
}

std::string Utils::Base64ToString(std::string_view base64) {
    return BASE64::decode(base64);
}

std::string Utils::Compress(std::string_view text) {
    return engine::Deflate(text, 1);
}

std::string Utils::Decompress(std::string_view bytes, size_t limit) {
    // Not even an empty text compresses to zero bytes, so the codec would reject this input; it
    // counts as an empty text instead.
    if (bytes.empty()) return {};
    return Valid(engine::Inflate(bytes, limit), "no valid compressed data, or too much of it");
}

std::string Utils::Decompress(std::string_view bytes, size_t index, size_t length) {
    // The index is checked first so that the subtraction can't wrap below zero, and the sum of
    // index and length, which could overflow, is never formed. Of 10 bytes, index 4 with length 6
    // passes and length 7 throws.
    if (index > bytes.size() || length > bytes.size() - index) throw std::out_of_range("Decompress: beyond the bytes");
    return Decompress(bytes.substr(index, length));
}

static uint32_t BigEndianAt(std::string_view bytes, size_t index) {
    if (bytes.size() < index + 4) throw std::out_of_range("the message is shorter than its head");
    uint32_t value = 0;
    // The cast keeps a byte above 0x7F from being sign-extended where char is signed, which would
    // set all the higher bits. The bytes 00 00 01 02 give 1 * 256 + 2 = 258.
    for (size_t i = index; i < index + 4; ++i) value = value << 8 | static_cast<uint8_t>(bytes[i]);
    return value;
}

uint32_t Utils::GetMessageLength(std::string_view bytes) {
    return BigEndianAt(bytes, 0);
}
uint32_t Utils::GetMessageCode(std::string_view bytes) {
    return BigEndianAt(bytes, 4);
}

// One text serves both directions, since the codecs tell only that they failed, not why.
static constexpr const char* aesFault = "an AES key has 16, 24 or 32 bytes, and only its own key opens an AES text";

std::optional<std::string> Utils::AESEncrypt_WithIv(std::string_view text, std::string_view key, std::string_view iv) {
    // Decided before the key is looked at, so an empty text gives none even with a key of the
    // wrong length.
    if (text.empty()) return std::nullopt;
    return BASE64::encode(Valid(engine::AesCbcEncrypt(text, key, iv), aesFault));
}

std::optional<std::string> Utils::AESDecrypt_WithIv(std::string_view base64, std::string_view key,
                                                    std::string_view iv) {
    if (base64.empty()) return std::nullopt;
    return Valid(engine::AesCbcDecrypt(BASE64::decode(base64), key, iv), aesFault);
}

std::string Utils::AesEncrypt(std::string_view bytes, std::string_view key) {
    return Valid(engine::AesEcbEncrypt(bytes, key), aesFault);
}

std::string Utils::AesDecrypt(std::string_view bytes, std::string_view key) {
    if (auto plain = engine::AesEcbDecrypt(bytes, key)) return std::move(*plain);
    engine::Error("{}", aesFault);
    return std::string(bytes);
}

/// The Base64 part of a key text: marker lines and line breaks removed.
static std::string BareKey(std::string_view key) {
    // Marker lines go first, because their end is found by the line break that the last step
    // removes. "--A--\nQUJD\nREVG\n--B--" becomes "QUJD\nREVG\n" and then "QUJDREVG". A marker
    // without a line break after it takes the rest of the text along. Standard Base64 has no "-",
    // so key data is not mistaken for a marker.
    std::string bare(key);
    for (size_t mark; (mark = bare.find("--")) != std::string::npos;) {
        const size_t end = bare.find('\n', mark);
        bare.erase(mark, end == std::string::npos ? end : end - mark + 1);
    }
    std::erase_if(bare, [](char c) { return c == '\r' || c == '\n'; });
    return bare;
}

static constexpr const char* rsaFault = "no valid RSA key, or the RSA text is not for it";

static std::string_view From(std::string_view bytes, int offset) {
    // substr throws for a start beyond the end, so the offset is held between 0 and the size. Of
    // 10 bytes, offset 4 leaves 6, and offset 12 leaves none, for which the RSA calls give an
    // empty text without using the key.
    return bytes.substr(std::min<size_t>(std::max(0, offset), bytes.size()));
}

std::string Utils::RsaEncrypt(std::string_view bytes, std::string_view publicKey, int offset) {
    const auto part = From(bytes, offset);
    return part.empty() ? std::string() : Valid(engine::RsaEncrypt(part, BareKey(publicKey)), rsaFault);
}

std::string Utils::RsaDecrypt(std::string_view bytes, std::string_view privateKey, int offset) {
    const auto part = From(bytes, offset);
    return part.empty() ? std::string() : Valid(engine::RsaDecrypt(part, BareKey(privateKey)), rsaFault);
}

std::string Utils::GetRSAPublicKey(std::string_view key) {
    return RSAConverter::RSAPublicKeyDerToXml(BareKey(key));
}
std::string Utils::GetRSAPrivateKey(std::string_view key) {
    return RSAConverter::RSAPrivateKeyDerToXml(BareKey(key));
}

std::optional<std::string> Utils::LoadBytesFromFile(const std::string& path) {
    std::error_code error;
    // With the error code, a path that can't be examined counts as missing instead of throwing. A
    // directory is turned away here too.
    if (!std::filesystem::is_regular_file(path, error)) {
        engine::Warn("File {} not exist!", path);
        return std::nullopt;
    }
    if (!engine::ScriptsMayUse(path, false)) return std::nullopt;
    auto bytes = engine::ReadFile(path);
    if (!bytes) engine::Error("Load file {} error!", path);
    return bytes;
}

void Utils::DeletePath(const std::string& path) {
    const std::string refusal = engine::RefusalInGame(path, true);  // a script may have set it
    if (!refusal.empty()) return engine::Warn("{}", refusal);
    // A missing path is no error to remove_all, but a failed deletion throws
    // std::filesystem::filesystem_error.
    std::filesystem::remove_all(path);
}

}  // namespace ZQ::Utility

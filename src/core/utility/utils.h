#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/script/script_ref.h"

/// Bytes, digests, compression and ciphers for the scripts and for the client's own code. Byte arrays are strings.
/// Threads: every operation may be called from any thread.
/// Errors: std::runtime_error or std::invalid_argument to the caller, unless the operation says otherwise.
/// Example: Utils::Decompress(Utils::Compress("hello")) == "hello"
namespace ZQ::Utility {

class Utils {
public:
    /// The MD5 digest as 32 lower-case hexadecimal digits.
    static std::string GetMD5(std::string_view text);
    static std::string GetFileMD5(const std::string& path);

    static std::string Base64ToString(std::string_view base64);

    /// Raw DEFLATE, without the zlib header and checksum.
    static std::string Compress(std::string_view text);
    /// Refuses to grow beyond `limit` bytes: name one for data that a peer sent.
    static std::string Decompress(std::string_view bytes, size_t limit = SIZE_MAX);
    static std::string Decompress(std::string_view bytes, size_t index, size_t length);
    static std::string DecompressLuaString(std::string_view bytes) { return Decompress(bytes); }

    /// The big-endian 32-bit values at bytes 0 and 4. Throws std::out_of_range when the bytes end before.
    static uint32_t GetMessageLength(std::string_view bytes);
    static uint32_t GetMessageCode(std::string_view bytes);

    /// AES-CBC with PKCS #7 padding; the cipher text travels as Base64. An empty text gives none.
    static std::optional<std::string> AESEncrypt_WithIv(std::string_view text, std::string_view key,
                                                        std::string_view iv);
    static std::optional<std::string> AESDecrypt_WithIv(std::string_view base64, std::string_view key,
                                                        std::string_view iv);
    /// AES-ECB with PKCS #7 padding, the peer's format. A key of 16, 24 or 32 bytes decides the key size.
    static std::string AesEncrypt(std::string_view bytes, std::string_view key);
    /// Logs and gives back its input when that does not decrypt.
    static std::string AesDecrypt(std::string_view bytes, std::string_view key);

    /// PKCS #1 v1.5 in pieces, one block each. Keys are Base64 DER, with or without marker lines and line breaks.
    static std::string RsaEncrypt(std::string_view bytes, std::string_view publicKey, int offset = 0);
    static std::string RsaDecrypt(std::string_view bytes, std::string_view privateKey, int offset = 0);
    /// The XML form of a key text (see RSAConverter).
    static std::string GetRSAPublicKey(std::string_view key);
    static std::string GetRSAPrivateKey(std::string_view key);

    static std::string BytesToString(std::string_view bytes) { return std::string(bytes); }
    static std::string StringToBytes(std::string_view text) { return std::string(text); }
    /// None, after a log line, when the file is missing or can't be read.
    static std::optional<std::string> LoadBytesFromFile(const std::string& path);
    /// Deletes a file, or a directory with everything in it; nothing when there is neither.
    static void DeletePath(const std::string& path);

    // For the main thread only.

    static std::string ActiveSceneName();
    /// The package as an address.
    static std::string streamingAssetsUrl();
    /// Fills the table from an XML file: "name", "attr" with the attributes, and its elements and texts from 1 to
    /// "count". The file itself is the outermost table, with the root element at 1. Throws when the file is no XML.
    static void ReadXmlFile(const std::string& path, const engine::LuaTable& table);
};

}  // namespace ZQ::Utility

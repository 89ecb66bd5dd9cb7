#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

/// Digests, ciphers, compression and text forms of bytes. Bytes travel in std::string.
/// Threads: any. Errors: what can't be decoded gives none; nothing logs its input.
/// Example: if (Md5Hex(bytes) != entry.md5) Warn("{} arrived damaged", entry.name);
namespace engine {

std::string Md5(std::string_view data);     // 16 bytes
std::string Md5Hex(std::string_view data);  // 32 lower-case digits
std::string Sha256(std::string_view data);  // 32 bytes
std::string Sha256Hex(std::string_view data);

std::string HexEncode(std::string_view data);  // lower case
std::optional<std::string> HexDecode(std::string_view text);
std::string Base64Encode(std::string_view data);  // one line, padded
/// White space is skipped; padding is required.
std::optional<std::string> Base64Decode(std::string_view text);

/// Raw deflate, without header or checksum, and the same in zlib's wrapping. `level` is 0 to 9, -1 for the usual one.
/// Unpacking gives none when the data is damaged or cut, or would unpack to more than `limit` bytes.
std::string Deflate(std::string_view data, int level = -1);
std::optional<std::string> Inflate(std::string_view data, size_t limit);
std::string ZlibPack(std::string_view data, int level = -1);
std::optional<std::string> ZlibUnpack(std::string_view data, size_t limit);

/// AES with PKCS #7 padding; the key has 16, 24 or 32 bytes, the first block's vector 16. None for other lengths, and
/// for data that doesn't decrypt.
std::optional<std::string> AesCbcEncrypt(std::string_view data, std::string_view key, std::string_view vector);
std::optional<std::string> AesCbcDecrypt(std::string_view data, std::string_view key, std::string_view vector);
std::optional<std::string> AesEcbEncrypt(std::string_view data, std::string_view key);
std::optional<std::string> AesEcbDecrypt(std::string_view data, std::string_view key);

/// RSA with PKCS #1 v1.5 padding. Keys are DER in Base64, bare (PKCS #1) or wrapped with their kind (X.509, PKCS #8).
/// Data longer than one block is cut into pieces, each a block of the key's length.
std::optional<std::string> RsaEncrypt(std::string_view data, std::string_view publicKey);
std::optional<std::string> RsaDecrypt(std::string_view data, std::string_view privateKey);

/// Ed25519 signatures. Keys are their 32 bytes in Base64; a signature is 64 bytes.
struct SigningKeys {
    std::string secret, open;
};
SigningKeys NewSigningKeys();
/// None for a key that is none.
std::optional<std::string> Sign(std::string_view data, std::string_view secretKey);
bool IsSignedBy(std::string_view data, std::string_view signature, std::string_view openKey);

/// From the system, fit for keys.
std::string RandomBytes(size_t count);
}  // namespace engine

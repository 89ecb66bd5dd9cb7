/*
 * Wraps OpenSSL and zlib in functions that take views and answer new strings, and does hex and
 * Base64 by hand. The public functions are mostly thin: they choose the mode for one of the shared
 * workers `Digest`, `Pack`, `Unpack`, `Aes` and `Rsa`. Input that can't be processed gives an
 * empty optional or false, while steps that don't hang on the input's form are held by `ENSURE`.
 * Keys for RSA and signatures come as Base64 text, AES keys as raw bytes. No state is kept between
 * calls.
 */
#include "engine/base/codec.h"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>
#include <zlib.h>

#include <algorithm>
#include <memory>

#include "engine/base/log.h"
#include "engine/base/text.h"

namespace engine {
namespace {
// Turns a C library's free function into a deleter type. The function is part of the type, so the
// pointers carry no extra data, and early returns free everything.
template <auto free>
struct Freed {
    template <class T>
    void operator()(T* object) const {
        free(object);
    }
};
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, Freed<EVP_CIPHER_CTX_free>>;
using Key = std::unique_ptr<EVP_PKEY, Freed<EVP_PKEY_free>>;
using KeyUse = std::unique_ptr<EVP_PKEY_CTX, Freed<EVP_PKEY_CTX_free>>;

// The overload for a changeable string gives a pointer to write through; views and constant
// strings get the read-only one below.
unsigned char* Bytes(std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
}
const unsigned char* Bytes(std::string_view text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

// The buffer has room for the longest digest and is then cut to the real size: 16 bytes for MD5,
// 32 for SHA-256.
std::string Digest(std::string_view data, const EVP_MD* kind) {
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    ENSURE(EVP_Digest(data.data(), data.size(), Bytes(digest), &size, kind, nullptr) == 1);
    digest.resize(size);
    return digest;
}

/// The next piece once the last one is used up: zlib counts in 32 bits.
void Feed(z_stream& stream, std::string_view& data) {
    // Refilling earlier would drop input that zlib hasn't read yet. `data` shrinks as pieces are
    // handed over, so 2.5 GiB go in as 1, 1 and 0.5.
    if (stream.avail_in != 0 || data.empty()) return;
    auto part = data.substr(0, 1u << 30);
    stream.next_in = const_cast<unsigned char*>(Bytes(part));
    stream.avail_in = unsigned(part.size());
    data.remove_prefix(part.size());
}

// `windowBits` chooses the format: -15 for a bare deflate stream, 15 for one with zlib's header
// and checksum. Levels outside -1 to 9 are clamped; -1 is zlib's default.
std::string Pack(std::string_view data, int level, int windowBits) {
    z_stream stream{};
    ENSURE(deflateInit2(&stream, std::clamp(level, -1, 9), Z_DEFLATED, windowBits, 8, Z_DEFAULT_STRATEGY) == Z_OK);
    std::string out;
    char piece[1 << 16];
    int result = Z_OK;
    while (result == Z_OK) {
        Feed(stream, data);
        stream.next_out = reinterpret_cast<unsigned char*>(piece);
        stream.avail_out = sizeof piece;
        // `data` is empty once the last piece is handed over, even if zlib hasn't read it all.
        // From then on each call says Z_FINISH, as zlib demands, and Z_OK only means that the
        // output piece was full.
        result = deflate(&stream, data.empty() ? Z_FINISH : Z_NO_FLUSH);
        out.append(piece, sizeof piece - stream.avail_out);
    }
    deflateEnd(&stream);
    ENSURE(result == Z_STREAM_END, "deflate: {}", result);
    return out;
}

// Gives the whole result or nothing: a damaged or cut stream, or one longer than `limit`, yields
// no partial data. Bytes behind the stream's end are not looked at.
std::optional<std::string> Unpack(std::string_view data, size_t limit, int windowBits) {
    z_stream stream{};
    if (inflateInit2(&stream, windowBits) != Z_OK) return {};
    std::string out;
    char piece[1 << 16];
    int result = Z_OK;
    while (result == Z_OK) {
        Feed(stream, data);
        stream.next_out = reinterpret_cast<unsigned char*>(piece);
        stream.avail_out = sizeof piece;
        result = inflate(&stream, Z_NO_FLUSH);  // a cut stream ends with Z_BUF_ERROR
        size_t count = sizeof piece - stream.avail_out;
        // `out` never grows beyond `limit`, so the subtraction can't wrap. With a limit of 70000,
        // a full piece of 65536 leaves 4464; a larger second piece ends the loop, even if the
        // stream was complete with it.
        if (count > limit - out.size())
            result = Z_MEM_ERROR;
        else
            out.append(piece, count);
    }
    inflateEnd(&stream);
    if (result != Z_STREAM_END) return {};
    return out;
}

// The key's length picks the cipher: 16, 24 or 32 bytes for AES-128, 192 or 256. Other lengths
// give nothing, and so does a CBC vector that isn't 16 bytes long.
std::optional<std::string> Aes(std::string_view data, std::string_view key, std::string_view vector, bool cbc,
                               bool encrypt) {
    const EVP_CIPHER* kind = key.size() == 16   ? (cbc ? EVP_aes_128_cbc() : EVP_aes_128_ecb())
                             : key.size() == 24 ? (cbc ? EVP_aes_192_cbc() : EVP_aes_192_ecb())
                             : key.size() == 32 ? (cbc ? EVP_aes_256_cbc() : EVP_aes_256_ecb())
                                                : nullptr;
    // The upper bound keeps the size within the `int` that OpenSSL takes.
    if (!kind || (cbc && vector.size() != 16) || data.size() > (1u << 30)) return {};
    Cipher cipher(EVP_CIPHER_CTX_new());
    // Padding adds 1 to 16 bytes: 5 bytes become 16, and 16 become 32. When decrypting, the last
    // call fails if the length is no multiple of 16 or the padding is wrong.
    std::string out(data.size() + 16, '\0');
    int count = 0, rest = 0;
    if (EVP_CipherInit_ex(cipher.get(), kind, nullptr, Bytes(key), cbc ? Bytes(vector) : nullptr, encrypt) != 1 ||
        EVP_CipherUpdate(cipher.get(), Bytes(out), &count, Bytes(data), int(data.size())) != 1 ||
        EVP_CipherFinal_ex(cipher.get(), Bytes(out) + count, &rest) != 1)
        return {};
    out.resize(size_t(count + rest));
    return out;
}

// Takes Base64 of the DER bytes. Line breaks in it don't matter, but PEM's "-----BEGIN" lines make
// it fail, as '-' is no Base64 digit.
Key ReadKey(std::string_view text, bool isPrivate) {
    auto der = Base64Decode(text);
    if (!der) return {};
    const unsigned char* at = Bytes(*der);
    long size = long(der->size());
    if (isPrivate) return Key(d2i_AutoPrivateKey(nullptr, &at, size));
    // Public keys come in two forms: with the algorithm named around them, or as the bare RSA
    // numbers. The second try starts again at the first byte.
    if (Key key{d2i_PUBKEY(nullptr, &at, size)}) return key;
    at = Bytes(*der);
    return Key(d2i_PublicKey(EVP_PKEY_RSA, nullptr, &at, size));
}

// Cuts the data into parts that fit the key and joins the results. Encrypting needs the public
// key, decrypting the private one; a key of another kind gives nothing.
std::optional<std::string> Rsa(std::string_view data, std::string_view keyText, bool encrypt) {
    Key key = ReadKey(keyText, !encrypt);
    if (!key || EVP_PKEY_get_base_id(key.get()) != EVP_PKEY_RSA) return {};
    KeyUse use(EVP_PKEY_CTX_new(key.get(), nullptr));
    if (!use || (encrypt ? EVP_PKEY_encrypt_init : EVP_PKEY_decrypt_init)(use.get()) != 1 ||
        EVP_PKEY_CTX_set_rsa_padding(use.get(), RSA_PKCS1_PADDING) != 1)
        return {};
    // PKCS #1 padding takes at least 11 bytes of a block. A 2048-bit key has blocks of 256 and so
    // takes 245 at a time: 300 bytes become two blocks, 512 bytes.
    size_t block = size_t(EVP_PKEY_get_size(key.get())), step = encrypt ? block - 11 : block;
    if (!encrypt && (data.empty() || data.size() % block)) return {};
    std::string out, piece(block, '\0');
    // Runs at least once, so that encrypting empty data still gives one block, which decrypts to
    // empty data again.
    do {
        auto part = data.substr(0, step);
        data.remove_prefix(part.size());
        // Goes in as the room in `piece` and comes out as the length written, so it is set anew
        // for each part.
        size_t count = block;
        if ((encrypt ? EVP_PKEY_encrypt : EVP_PKEY_decrypt)(use.get(), Bytes(piece), &count, Bytes(part),
                                                            part.size()) != 1)
            return {};
        out.append(piece, 0, count);
    } while (!data.empty());
    return out;
}
}  // namespace

std::string Md5(std::string_view data) {
    return Digest(data, EVP_md5());
}
std::string Md5Hex(std::string_view data) {
    return HexEncode(Md5(data));
}
std::string Sha256(std::string_view data) {
    return Digest(data, EVP_sha256());
}
std::string Sha256Hex(std::string_view data) {
    return HexEncode(Sha256(data));
}

std::string HexEncode(std::string_view data) {
    std::string out;
    out.reserve(data.size() * 2);
    // Unsigned, because a negative `char` would give a negative index after the shift.
    for (unsigned char c : data) {
        out += "0123456789abcdef"[c >> 4];
        out += "0123456789abcdef"[c & 15];
    }
    return out;
}

// Takes digits in pairs, the high one first: "4f" is 4 * 16 + 15 = 79. An odd length or a
// character that is no digit gives nothing.
std::optional<std::string> HexDecode(std::string_view text) {
    if (text.size() % 2) return {};
    std::string out;
    int high = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        int digit = HexDigit(text[i]);
        if (digit < 0) return {};
        if (i % 2)
            out += char(high * 16 + digit);
        else
            high = digit;
    }
    return out;
}

constexpr std::string_view base64Digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string Base64Encode(std::string_view data) {
    std::string out;
    // Each begun group of three bytes takes four characters: 4 bytes need (4 + 2) / 3 * 4 = 8.
    out.reserve((data.size() + 2) / 3 * 4);
    for (size_t i = 0; i < data.size(); i += 3) {
        unsigned bits = 0;
        for (size_t j = 0; j < 3; ++j)
            bits = bits << 8 | (i + j < data.size() ? static_cast<unsigned char>(data[i + j]) : 0);
        // A group with n bytes gets n + 1 digits, then '='. For "M" the bits are 0x4D0000: 19 and
        // 16 give "TQ", and the other two places fail the test, so "TQ==" comes out.
        for (size_t j = 0; j < 4; ++j) out += i + j <= data.size() ? base64Digits[bits >> (18 - 6 * j) & 63] : '=';
    }
    return out;
}

// Skips blanks and line breaks anywhere, but insists on the exact padding: unpadded text is
// refused.
std::optional<std::string> Base64Decode(std::string_view text) {
    std::string out;
    out.reserve(text.size() / 4 * 3);
    unsigned bits = 0;
    int count = 0, padding = 0;
    for (char c : text) {
        if (c == ' ' || c == '\t' || c == '\r' || c == '\n') continue;
        if (c == '=') {
            ++padding;
            continue;
        }
        auto digit = base64Digits.find(c);
        // No digit may follow a '='.
        if (padding || digit == std::string_view::npos) return {};
        bits = bits << 6 | unsigned(digit);
        if (++count % 4) continue;
        // Older digits remain above the low 24 bits; the cast to `char` cuts them off.
        for (int shift : {16, 8, 0}) out += char(bits >> shift);
    }
    int left = count % 4;
    // Two digits left over need two '=', three need one, and a full group none: the outer % 4
    // turns 4 into 0. A single digit has just 6 bits, too few for a byte.
    if (left == 1 || padding != (4 - left) % 4) return {};
    // Two digits hold 12 bits, of which the lowest 4 are filling: "TQ" is 19 * 64 + 16 = 1232, and
    // 1232 >> 4 = 77, "M". Three hold 18 bits, with 2 of filling.
    if (left >= 2) out += char(bits >> (left == 2 ? 4 : 10));
    if (left == 3) out += char(bits >> 2);
    return out;
}

// A bare stream has no checksum, so changed bytes may go unnoticed by `Inflate`; `ZlibPack` adds
// one that `ZlibUnpack` checks.
std::string Deflate(std::string_view data, int level) {
    return Pack(data, level, -15);
}
std::optional<std::string> Inflate(std::string_view data, size_t limit) {
    return Unpack(data, limit, -15);
}
std::string ZlibPack(std::string_view data, int level) {
    return Pack(data, level, 15);
}
std::optional<std::string> ZlibUnpack(std::string_view data, size_t limit) {
    return Unpack(data, limit, 15);
}

// The vector isn't put into the result; the caller must keep it, as decrypting needs the same one.
std::optional<std::string> AesCbcEncrypt(std::string_view data, std::string_view key, std::string_view vector) {
    return Aes(data, key, vector, true, true);
}
std::optional<std::string> AesCbcDecrypt(std::string_view data, std::string_view key, std::string_view vector) {
    return Aes(data, key, vector, true, false);
}
std::optional<std::string> AesEcbEncrypt(std::string_view data, std::string_view key) {
    return Aes(data, key, {}, false, true);
}
std::optional<std::string> AesEcbDecrypt(std::string_view data, std::string_view key) {
    return Aes(data, key, {}, false, false);
}

// The padding is random, so the same data encrypts differently each time; results can't be
// compared.
std::optional<std::string> RsaEncrypt(std::string_view data, std::string_view publicKey) {
    return Rsa(data, publicKey, true);
}
std::optional<std::string> RsaDecrypt(std::string_view data, std::string_view privateKey) {
    return Rsa(data, privateKey, false);
}

// --- signatures -----------------------------------------------------------------------------------------------------

namespace {
using Signature = std::unique_ptr<EVP_MD_CTX, Freed<EVP_MD_CTX_free>>;
}

// The secret key is 32 random bytes, and the open key is computed from them. Both are handed out
// as Base64, the form `Sign` and `IsSignedBy` expect.
SigningKeys NewSigningKeys() {
    const std::string secret = RandomBytes(32);
    const Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Bytes(std::string_view(secret)), 32));
    std::string open(32, '\0');
    size_t size = open.size();
    ENSURE(key && EVP_PKEY_get_raw_public_key(key.get(), Bytes(open), &size) == 1);
    return {Base64Encode(secret), Base64Encode(open)};
}
std::optional<std::string> Sign(std::string_view data, std::string_view secretKey) {
    // Text that is no Base64 becomes empty and so fails the length test below.
    const std::string bytes = Base64Decode(secretKey).value_or("");
    if (bytes.size() != 32) return std::nullopt;
    const Key key(EVP_PKEY_new_raw_private_key(EVP_PKEY_ED25519, nullptr, Bytes(std::string_view(bytes)), 32));
    const Signature use(EVP_MD_CTX_new());
    std::string signature(64, '\0');
    size_t size = signature.size();
    // No digest is named, because Ed25519 does its own hashing; it also needs the data in one
    // call, not in pieces. The signature is 64 raw bytes, not Base64.
    if (!key || EVP_DigestSignInit(use.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
        EVP_DigestSign(use.get(), Bytes(signature), &size, Bytes(data), data.size()) != 1)
        return std::nullopt;
    return signature;
}
// False also for a malformed key or a signature of the wrong length; callers can't tell these from
// a signature that doesn't match.
bool IsSignedBy(std::string_view data, std::string_view signature, std::string_view openKey) {
    const std::string bytes = Base64Decode(openKey).value_or("");
    if (bytes.size() != 32 || signature.size() != 64) return false;
    const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Bytes(std::string_view(bytes)), 32));
    const Signature use(EVP_MD_CTX_new());
    return key && EVP_DigestVerifyInit(use.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(use.get(), Bytes(signature), signature.size(), Bytes(data), data.size()) == 1;
}

// `ENSURE` holds the result, as keys are made from these bytes and a failure must not pass as a
// string of zeros.
std::string RandomBytes(size_t count) {
    std::string bytes(count, '\0');
    ENSURE(RAND_bytes(Bytes(bytes), int(count)) == 1);
    return bytes;
}
}  // namespace engine

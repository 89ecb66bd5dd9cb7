#include "core/utility/utils.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>
#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "core/utility/base64.h"
#include "core/utility/detail/rsa_key.h"
#include "core/utility/rsa_converter.h"
#include "engine/base/log.h"

namespace ZQ::Utility {

static const unsigned char* Raw(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
static unsigned char* Raw(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

std::string Utils::GetMD5(std::string_view text) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    if (!EVP_Digest(text.data(), text.size(), digest, &length, EVP_md5(), nullptr)) {
        engine::Error("MD5 Created Fault!!!");
        return {};
    }
    std::string hex;
    for (unsigned int i = 0; i < length; ++i) {
        hex += "0123456789abcdef"[digest[i] >> 4];
        hex += "0123456789abcdef"[digest[i] & 15];
    }
    return hex;
}

std::string Utils::GetFileMD5(const std::string& path) {
    const auto bytes = LoadBytesFromFile(path);
    if (!bytes) throw std::runtime_error("no digest of " + path + ": the file can't be read");
    return GetMD5(*bytes);
}

std::string Utils::Base64ToString(std::string_view base64) { return BASE64::decode(base64); }

static constexpr size_t codecWindow = 8192;

std::string Utils::Compress(std::string_view text) {
    z_stream codec{};
    if (deflateInit2(&codec, Z_BEST_SPEED, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("no memory to compress");
    unsigned char window[codecWindow];
    std::string result;
    int code = Z_OK;
    while (code != Z_STREAM_END) {
        if (codec.avail_in == 0 && !text.empty()) {
            const auto piece = text.substr(0, 1u << 30);
            codec.next_in = const_cast<unsigned char*>(Raw(piece));
            codec.avail_in = static_cast<uInt>(piece.size());
            text.remove_prefix(piece.size());
        }
        codec.next_out = window;
        codec.avail_out = codecWindow;
        code = deflate(&codec, text.empty() ? Z_FINISH : Z_NO_FLUSH);
        result.append(reinterpret_cast<char*>(window), codecWindow - codec.avail_out);
    }
    deflateEnd(&codec);
    return result;
}

std::string Utils::Decompress(std::string_view bytes, size_t limit) {
    if (bytes.empty()) return {};
    z_stream codec{};
    if (inflateInit2(&codec, -MAX_WBITS) != Z_OK) throw std::runtime_error("no memory to decompress");
    std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&codec, inflateEnd);
    unsigned char window[codecWindow];
    std::string result;
    for (int code = Z_OK; code != Z_STREAM_END;) {
        if (codec.avail_in == 0) {
            if (bytes.empty()) throw std::runtime_error("the compressed data ends too early");
            const auto piece = bytes.substr(0, 1u << 30);
            codec.next_in = const_cast<unsigned char*>(Raw(piece));
            codec.avail_in = static_cast<uInt>(piece.size());
            bytes.remove_prefix(piece.size());
        }
        do {
            codec.next_out = window;
            codec.avail_out = codecWindow;
            code = inflate(&codec, Z_NO_FLUSH);
            if (code != Z_OK && code != Z_STREAM_END && code != Z_BUF_ERROR)
                throw std::runtime_error("no valid compressed data");
            const size_t produced = codecWindow - codec.avail_out;
            if (produced > limit - result.size()) throw std::runtime_error("the decompressed data is too long");
            result.append(reinterpret_cast<char*>(window), produced);
        } while (code == Z_OK && codec.avail_out == 0);
    }
    return result;
}

std::string Utils::Decompress(std::string_view bytes, size_t index, size_t length) {
    if (index > bytes.size() || length > bytes.size() - index) throw std::out_of_range("Decompress: beyond the bytes");
    return Decompress(bytes.substr(index, length));
}

static uint32_t BigEndianAt(std::string_view bytes, size_t index) {
    if (bytes.size() < index + 4) throw std::out_of_range("the message is shorter than its head");
    const unsigned char* p = Raw(bytes) + index;
    return uint32_t(p[0]) << 24 | uint32_t(p[1]) << 16 | uint32_t(p[2]) << 8 | p[3];
}

uint32_t Utils::GetMessageLength(std::string_view bytes) { return BigEndianAt(bytes, 0); }
uint32_t Utils::GetMessageCode(std::string_view bytes) { return BigEndianAt(bytes, 4); }

/// One pass of AES over the whole input. An empty `iv` means ECB.
static std::string AesPass(std::string_view bytes, std::string_view key, std::string_view iv, bool encrypt) {
    const EVP_CIPHER* cipher = nullptr;
    const bool chained = iv.data() != nullptr;
    if (key.size() == 16) cipher = chained ? EVP_aes_128_cbc() : EVP_aes_128_ecb();
    else if (key.size() == 24) cipher = chained ? EVP_aes_192_cbc() : EVP_aes_192_ecb();
    else if (key.size() == 32) cipher = chained ? EVP_aes_256_cbc() : EVP_aes_256_ecb();
    else throw std::invalid_argument("an AES key has 16, 24 or 32 bytes");
    if (chained && iv.size() != 16) throw std::invalid_argument("an AES initialisation vector has 16 bytes");
    if (bytes.size() > INT32_MAX - 32) throw std::invalid_argument("too long for one AES text");

    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::string result(bytes.size() + 16, '\0');
    int length = 0, rest = 0;
    if (!EVP_CipherInit_ex(context.get(), cipher, nullptr, Raw(key), chained ? Raw(iv) : nullptr, encrypt) ||
        !EVP_CipherUpdate(context.get(), Raw(result), &length, Raw(bytes), int(bytes.size())) ||
        !EVP_CipherFinal_ex(context.get(), Raw(result) + length, &rest)) {
        ERR_clear_error();
        throw std::runtime_error("the AES text does not fit its key or is broken");
    }
    result.resize(length + rest);
    return result;
}

std::optional<std::string> Utils::AESEncrypt_WithIv(std::string_view text, std::string_view key, std::string_view iv) {
    if (text.empty()) return std::nullopt;
    if (!iv.data()) iv = "";
    return BASE64::encode(AesPass(text, key, iv, true));
}

std::optional<std::string> Utils::AESDecrypt_WithIv(std::string_view base64, std::string_view key, std::string_view iv) {
    if (base64.empty()) return std::nullopt;
    if (!iv.data()) iv = "";
    return AesPass(BASE64::decode(base64), key, iv, false);
}

std::string Utils::AesEncrypt(std::string_view bytes, std::string_view key) { return AesPass(bytes, key, {}, true); }

std::string Utils::AesDecrypt(std::string_view bytes, std::string_view key) {
    try {
        return AesPass(bytes, key, {}, false);
    } catch (const std::exception& error) {
        engine::Error("{}", error.what());
        return std::string(bytes);
    }
}

detail::RsaKey detail::LoadRsaKey(std::string_view base64, bool isPrivate) {
    const std::string der = BASE64::decode(base64);
    const unsigned char* p = Raw(der);
    RsaKey key(nullptr, EVP_PKEY_free);
    if (isPrivate) {
        std::unique_ptr<PKCS8_PRIV_KEY_INFO, decltype(&PKCS8_PRIV_KEY_INFO_free)> info(
            d2i_PKCS8_PRIV_KEY_INFO(nullptr, &p, long(der.size())), PKCS8_PRIV_KEY_INFO_free);
        if (info) key.reset(EVP_PKCS82PKEY(info.get()));
    } else {
        key.reset(d2i_PUBKEY(nullptr, &p, long(der.size())));
    }
    ERR_clear_error();
    if (!key || EVP_PKEY_get_base_id(key.get()) != EVP_PKEY_RSA)
        throw std::invalid_argument(isPrivate ? "no RSA private key (Base64 of PKCS #8 expected)"
                                              : "no RSA public key (Base64 of a subject-public-key expected)");
    return key;
}

/// The Base64 part of a key text: marker lines and line breaks removed.
static std::string BareKey(std::string_view key) {
    std::string bare(key);
    for (size_t mark; (mark = bare.find("--")) != std::string::npos;) {
        const size_t end = bare.find('\n', mark);
        bare.erase(mark, end == std::string::npos ? end : end - mark + 1);
    }
    std::erase_if(bare, [](char c) { return c == '\r' || c == '\n'; });
    return bare;
}

static std::string RsaPass(std::string_view bytes, EVP_PKEY* key, int offset, bool encrypt) {
    const size_t keySize = EVP_PKEY_get_size(key);
    const size_t pieceSize = encrypt ? keySize - RSA_PKCS1_PADDING_SIZE : keySize;
    std::unique_ptr<EVP_PKEY_CTX, decltype(&EVP_PKEY_CTX_free)> context(EVP_PKEY_CTX_new(key, nullptr), EVP_PKEY_CTX_free);
    if (!context || (encrypt ? EVP_PKEY_encrypt_init(context.get()) : EVP_PKEY_decrypt_init(context.get())) <= 0 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0)
        throw std::runtime_error("the RSA key can't be used");
    if (offset > 0) bytes.remove_prefix(std::min<size_t>(offset, bytes.size()));
    std::string result, block(keySize, '\0');
    while (!bytes.empty()) {
        const auto piece = bytes.substr(0, pieceSize);
        size_t length = block.size();
        const int done = encrypt ? EVP_PKEY_encrypt(context.get(), Raw(block), &length, Raw(piece), piece.size())
                                 : EVP_PKEY_decrypt(context.get(), Raw(block), &length, Raw(piece), piece.size());
        if (done <= 0) {
            ERR_clear_error();
            throw std::runtime_error("the RSA text does not fit its key or is broken");
        }
        result.append(block, 0, length);
        bytes.remove_prefix(piece.size());
    }
    return result;
}

std::string Utils::RsaEncrypt(std::string_view bytes, std::string_view publicKey, int offset) {
    return RsaPass(bytes, detail::LoadRsaKey(BareKey(publicKey), false).get(), offset, true);
}

std::string Utils::RsaDecrypt(std::string_view bytes, std::string_view privateKey, int offset) {
    return RsaPass(bytes, detail::LoadRsaKey(BareKey(privateKey), true).get(), offset, false);
}

std::string Utils::GetRSAPublicKey(std::string_view key) { return RSAConverter::RSAPublicKeyDerToXml(BareKey(key)); }
std::string Utils::GetRSAPrivateKey(std::string_view key) { return RSAConverter::RSAPrivateKeyDerToXml(BareKey(key)); }

std::optional<std::string> Utils::LoadBytesFromFile(const std::string& path) {
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) {
        engine::Warn("File {} not exist!", path);
        return std::nullopt;
    }
    std::ifstream file(path, std::ios::binary);
    if (!file) {
        engine::Error("Load file {} error!", path);
        return std::nullopt;
    }
    return std::string(std::istreambuf_iterator<char>(file), {});
}

void Utils::DeletePath(const std::string& path) { std::filesystem::remove_all(path); }

}  // namespace ZQ::Utility

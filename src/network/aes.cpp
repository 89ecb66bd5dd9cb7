/*
 * Encrypts and decrypts whole texts through OpenSSL, with one long-lived cipher context for each
 * direction. A call takes the lock of its direction, lets `Use` bring the context to the given
 * key, sizes the output and runs the blocks. The lock spans all of that, because another thread
 * could otherwise change the key between setup and use. Encryption appends its padding by hand,
 * and decryption checks it and leaves it out of the returned length.
 */
#include "network/aes.h"

#include <openssl/evp.h>

#include <cstring>
#include <mutex>
#include <stdexcept>
#include <string>

using ZQ::Network::ByteBuffer;

/// A cipher for one direction. The padding is ours, so that one call does all blocks and nothing is set up between two
/// texts.
struct AesTransform {
    std::mutex lock;
    std::string key;
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();

    // An empty `newKey` must not take the shortcut: `key` is also empty before the first setup and
    // after a failed one, so it has to reach the length check and throw.
    void Use(std::string_view newKey, bool encrypt) {
        if (newKey == key && !key.empty()) return;
        const EVP_CIPHER* cipher = newKey.size() == 16   ? EVP_aes_128_ecb()
                                   : newKey.size() == 24 ? EVP_aes_192_ecb()
                                   : newKey.size() == 32 ? EVP_aes_256_ecb()
                                                         : nullptr;
        if (!cipher) throw std::invalid_argument("an AES key has 16, 24 or 32 bytes");
        // Forgotten before the setup starts, so that after a failure even the old key sets the
        // context up anew.
        key.clear();
        if (!EVP_CipherInit_ex(context, cipher, nullptr, reinterpret_cast<const uint8_t*>(newKey.data()), nullptr,
                               encrypt))
            throw std::runtime_error("the AES cipher can't be set up");
        EVP_CIPHER_CTX_set_padding(context, 0);
        key = newKey;
    }

    void Blocks(uint8_t* output, const uint8_t* input, size_t count) {
        int written = 0;
        if (count && (!EVP_CipherUpdate(context, output, &written, input, int(count)) || size_t(written) != count))
            throw std::runtime_error("the AES cipher failed");
    }
};

static constexpr size_t aesBlock = 16;
// Keeps the cast to `int` in `Blocks` within range.
static constexpr size_t aesLongest = 1u << 30;

// Never destroyed: the network thread may still decode while the process ends.
static AesTransform& AesEncryptor() {
    static auto* transform = new AesTransform;
    return *transform;
}
static AesTransform& AesDecryptor() {
    static auto* transform = new AesTransform;
    return *transform;
}

size_t AES::Encrypt(const uint8_t* input, size_t count, ByteBuffer& output, size_t outputOffset, std::string_view key) {
    if (count > aesLongest) throw std::invalid_argument("too long for one AES text");
    const size_t whole = count / aesBlock * aesBlock, rest = count - whole;
    uint8_t last[aesBlock];
    if (rest) std::memcpy(last, input + whole, rest);
    // There is always padding, even after a full block: 20 bytes leave a rest of 4 and get twelve
    // bytes of value 12, 32 in all; 32 bytes get a block of sixteen 16s, 48 in all.
    std::memset(last + rest, int(aesBlock - rest), aesBlock - rest);

    AesTransform& transform = AesEncryptor();
    std::lock_guard hold(transform.lock);
    transform.Use(key, true);
    output.Resize(outputOffset + whole + aesBlock, outputOffset);
    transform.Blocks(output.Data() + outputOffset, input, whole);
    transform.Blocks(output.Data() + outputOffset + whole, last, aesBlock);
    return whole + aesBlock;
}

size_t AES::Decrypt(const uint8_t* input, size_t count, ByteBuffer& output, size_t outputOffset, std::string_view key) {
    if (count == 0 || count % aesBlock || count > aesLongest) throw std::runtime_error("an AES text has whole blocks");
    AesTransform& transform = AesDecryptor();
    std::lock_guard hold(transform.lock);
    transform.Use(key, false);
    // `output` keeps this size, padding included, so callers must go by the returned count.
    output.Resize(outputOffset + count, outputOffset);
    uint8_t* plain = output.Data() + outputOffset;
    transform.Blocks(plain, input, count);

    const size_t padding = plain[count - 1];
    bool valid = padding >= 1 && padding <= aesBlock;
    // A last byte of 3 demands that the last three bytes are all 3; then `count` - 3 bytes are
    // text.
    for (size_t i = 1; valid && i <= padding; ++i) valid = plain[count - i] == padding;
    if (!valid) throw std::runtime_error("the AES text does not fit its key or is broken");
    return count - padding;
}

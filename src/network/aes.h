#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "network/byte_buffer.h"

/// AES in ECB mode with PKCS #7 padding, with one cipher kept for each direction: it is set up again only when
/// another key text comes. The key's length (16, 24 or 32 bytes) decides the key size.
/// Threads: any; the two directions don't wait for each other.
/// Errors: std::invalid_argument for a key of another length, std::runtime_error for a text that doesn't decrypt.
class AES {
public:
    /// Writes the result into `output` from `outputOffset` on, growing it if need be (its bytes before that stay),
    /// and returns the number of bytes written. `input` may not lie in `output`.
    static size_t Encrypt(const uint8_t* input, size_t count, ZQ::Network::ByteBuffer& output, size_t outputOffset,
                          std::string_view key);
    static size_t Decrypt(const uint8_t* input, size_t count, ZQ::Network::ByteBuffer& output, size_t outputOffset,
                          std::string_view key);
};

#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "network/byte_buffer.h"

/// The frame in which every message travels, in both directions; docs/server-protocol.md has it byte by byte:
///     4 bytes  length of the whole frame, big-endian     1 byte   flags: version << 3 | compression << 2 | encryption
///     2 bytes  the sender's, copied as they are          the rest the body, compressed first, encrypted after that
/// Client and server use the same two functions, each with its own keys.
/// Example: size_t length = BuildFrame(buffer, std::string_view("\0\1" "\0\0\3\xE9hello", 11), keys, true);
namespace ZQ::Network {

constexpr size_t frameHeader = 7;
/// The longest frame that is taken from a peer, and the longest body that a frame may decompress to.
constexpr size_t longestFrame = 4 * 1024 * 1024;
constexpr size_t longestBody = 16 * 1024 * 1024;

/// With an `aes` key encrypted bodies use AES, without one RSA. RSA keys are Base64 DER of 1024-bit keys.
struct FrameKeys {
    std::string_view aes;
    std::string_view peersPublicKey;
    std::string_view ownPrivateKey;
};

inline void WriteInt(uint8_t* buffer, size_t index, uint32_t value) {
    for (int i = 0; i < 4; ++i) buffer[index + i] = static_cast<uint8_t>(value >> (24 - 8 * i));
}
inline void WriteByte(uint8_t* buffer, size_t index, uint8_t value) {
    buffer[index] = value;
}
inline uint32_t ReadInt(const uint8_t* buffer, size_t index) {
    return uint32_t(buffer[index]) << 24 | uint32_t(buffer[index + 1]) << 16 | uint32_t(buffer[index + 2]) << 8 |
           buffer[index + 3];
}
inline int GetMsgVersion(const uint8_t* frame) {
    return frame[4] >> 3;
}
inline int GetMsgCompress(const uint8_t* frame) {
    return frame[4] >> 2 & 3;
}
inline int GetMsgEncrpty(const uint8_t* frame) {
    return frame[4] & 3;
}

/// Builds a frame from a message (two header bytes, then the body) and returns its length. Without an AES key the body
/// is encrypted whatever `encrypt` says. Throws when the message has no header bytes, when a key is no key, and when a
/// plain or RSA frame is longer than `longest`.
size_t BuildFrame(ByteBuffer& frame, std::string_view message, const FrameKeys& keys, bool encrypt,
                  bool compress = false, size_t longest = longestFrame);

/// Decodes a frame into a record: 4 bytes of its own length, big-endian, then the plain body, which begins with a
/// 4-byte message code. False, after a log line, for a frame of a form that isn't known. Throws when the body doesn't
/// decrypt or decompress, or is too short or too long. `scratch` is for the function's own use between calls.
bool DecodeFrame(const uint8_t* frame, size_t length, const FrameKeys& keys, ByteBuffer& record, ByteBuffer& scratch);

}  // namespace ZQ::Network

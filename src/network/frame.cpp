/*
 * Turns messages into frames and frames back into records. Building compresses, encrypts and then
 * writes the header, since the length is known last; decoding undoes the steps in reverse. The
 * flags say that a body is encrypted but not how: both sides choose AES when they hold an AES key
 * and RSA otherwise, so they must agree on when that key comes into force.
 */
#include "network/frame.h"

#include <snappy.h>

#include <cstring>
#include <stdexcept>
#include <string>

#include "core/utility/utils.h"
#include "network/aes.h"
#include "network/detail/log.h"

namespace ZQ::Network {

// `message` may not lie in `frame`: its two header bytes are read at the very end, when the
// frame's storage may have been replaced and its body written.
size_t BuildFrame(ByteBuffer& frame, std::string_view message, const FrameKeys& keys, bool encrypt, bool compress,
                  size_t longest) {
    if (message.size() < 2) throw std::invalid_argument("a message begins with its two header bytes");
    std::string_view body = message.substr(2);
    // Declared out here because `body` goes on pointing into it after the block.
    std::string packed;
    if (compress) {
        snappy::Compress(body.data(), body.size(), &packed);
        body = packed;
    }
    encrypt = encrypt || keys.aes.empty();
    size_t length = frameHeader;
    if (encrypt && !keys.aes.empty()) {
        // Encrypts straight into place behind the header. A 9-byte body becomes 16 bytes, and the
        // frame 23.
        length +=
            AES::Encrypt(reinterpret_cast<const uint8_t*>(body.data()), body.size(), frame, frameHeader, keys.aes);
    } else {
        std::string blocks;
        if (encrypt) {
            // Too long for the frame in any case: don't encrypt megabytes block by block to find that out.
            if (body.size() > longest) throw std::length_error("the message is too long for a frame");
            blocks = Utility::Utils::RsaEncrypt(body, keys.peersPublicKey);
            body = blocks;
        }
        length += body.size();
        if (length > longest) throw std::length_error("the message is too long for a frame");
        frame.Resize(length);
        if (!body.empty()) std::memcpy(frame.Data() + frameHeader, body.data(), body.size());
    }
    WriteInt(frame.Data(), 0, uint32_t(length));
    // The version bits stay 0, the one version that `DecodeFrame` takes; compressed and encrypted
    // together give 4 | 1 = 5.
    WriteByte(frame.Data(), 4, uint8_t(compress << 2 | encrypt));
    std::memcpy(frame.Data() + 5, message.data(), 2);
    return length;
}

// `frame`, `record` and `scratch` must be separate memory, as the buffers are resized and written
// while the body is still being read. After an exception the record may be half written.
bool DecodeFrame(const uint8_t* frame, size_t length, const FrameKeys& keys, ByteBuffer& record, ByteBuffer& scratch) {
    if (length < frameHeader) throw std::runtime_error("a frame is shorter than its header");
    const int version = GetMsgVersion(frame), compression = GetMsgCompress(frame), encryption = GetMsgEncrpty(frame);
    if (version != 0) {
        LogLine("搜到无法解析的协议 {}", version);
        return false;
    }
    if (encryption > 1) {
        LogLine("未定义协议解析  version {} compress {}", version, compression);
        return false;
    }

    // The last step writes into the record, the one before it into the scratch buffer.
    const uint8_t* body = frame + frameHeader;
    size_t size = length - frameHeader;
    bool inRecord = false;
    // Outlives the branch that fills it, because `body` points into it until the record is
    // written.
    std::string plain;
    if (encryption == 1 && !keys.aes.empty()) {
        ByteBuffer& target = compression ? scratch : record;
        // Without compression the text lands in the record at once, 4 bytes in, which leaves room
        // for the length and saves a copy.
        const size_t offset = compression ? 0 : 4;
        size = AES::Decrypt(body, size, target, offset, keys.aes);
        body = target.Data() + offset;
        inRecord = !compression;
    } else if (encryption == 1) {
        plain = Utility::Utils::RsaDecrypt({reinterpret_cast<const char*>(body), size}, keys.ownPrivateKey);
        body = reinterpret_cast<const uint8_t*>(plain.data());
        size = plain.size();
    }
    if (compression) {
        const char* packed = reinterpret_cast<const char*>(body);
        size_t unpacked = 0;
        if (!snappy::GetUncompressedLength(packed, size, &unpacked)) throw std::runtime_error("no valid Snappy body");
        // The length comes from the body itself, so it is checked before that much memory is
        // requested.
        if (unpacked > longestBody) throw std::runtime_error("the decompressed body is too long");
        record.Resize(unpacked + 4);
        if (!snappy::RawUncompress(packed, size, reinterpret_cast<char*>(record.Data()) + 4))
            throw std::runtime_error("no valid Snappy body");
        size = unpacked;
    } else {
        // Here an AES text already lies in the record, and resizing just cuts off the padding: 16
        // encrypted bytes with 9 of text made it 20 long, and now it is 13.
        record.Resize(size + 4, inRecord ? size + 4 : 0);
        if (!inRecord && size) std::memcpy(record.Data() + 4, body, size);
    }
    if (size < 4) throw std::runtime_error("a body is shorter than its message code");
    // The length counts its own 4 bytes: a 9-byte body gives 13.
    WriteInt(record.Data(), 0, uint32_t(size + 4));
    return true;
}

}  // namespace ZQ::Network

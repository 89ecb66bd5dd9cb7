#pragma once
#include <functional>
#include <span>

#include "network/byte_buffer.h"
#include "network/circular_buffer.h"

namespace ZQ::Network {

/// Cuts the byte stream of a TCP connection into frames by their length. Nothing is copied but a frame that lies across
/// the end of the buffer. Not safe for several threads.
/// Example: auto room = cutter.Room(); cutter.Commit(Read(room)); if (!cutter.Cut(take)) Close();
class FrameCutter {
public:
    /// Gets one whole frame; false ends the cutting for now.
    using Take = std::function<bool(const uint8_t* frame, size_t length)>;

    FrameCutter();

    /// Where the next bytes of the stream belong, in one piece: always enough to complete the longest frame.
    std::span<uint8_t> Room();
    void Commit(size_t bytes) { readCircularBuffer.Commit(bytes); }
    /// Whether a frame has begun and not ended.
    bool HoldsPart() const { return readCircularBuffer.GetSize() > 0; }
    /// Hands on every whole frame. False, after an error line, when the stream holds a length that no frame has.
    bool Cut(const Take& take);

private:
    CircularBuffer readCircularBuffer;
    ByteBuffer receivedBuffer;
};

}  // namespace ZQ::Network

/*
 * Cuts a byte stream into whole frames, using the length in a frame's first four bytes. The caller
 * fills the span from Room, commits what it wrote and calls Cut, which hands on frames until one
 * is incomplete or the taker returns false. Unfinished bytes stay buffered for the next round.
 */
#include "network/frame_cutter.h"

#include "network/detail/log.h"
#include "network/frame.h"

namespace ZQ::Network {

FrameCutter::FrameCutter() {
    readCircularBuffer.Allocate(longestFrame);
}

std::span<uint8_t> FrameCutter::Room() {
    constexpr size_t crumb = 64 * 1024;  // less than that isn't worth a read
    const auto room = readCircularBuffer.Room();
    if (room.size() >= crumb) return room;
    readCircularBuffer.Compact();
    return readCircularBuffer.Room();
}

bool FrameCutter::Cut(const Take& take) {
    while (readCircularBuffer.GetSize() > 3) {
        uint8_t headBuffer[4];
        readCircularBuffer.GetBuffFromAndLen(headBuffer, 4);
        const size_t length = ReadInt(headBuffer, 0);
        // The length counts the whole frame. One beyond longestFrame could never be waited for, as
        // the buffer was allocated for longestFrame.
        if (length < frameHeader || length > longestFrame) {
            LogFault("the server sent a frame length of {}; frames have {} to {} bytes", length, frameHeader,
                     longestFrame);
            return false;
        }
        if (readCircularBuffer.GetSize() < length) {
            if (Utility::GameLog::enabled())
                Utility::GameLog::LogWarning("throw mes megLen = {0}", engine::Print("{}", length));
            return true;
        }
        bool more = false;
        if (const uint8_t* frame = readCircularBuffer.Front(length)) {
            more = take(frame, length);
            // Skipped after the call, because frame points into the ring buffer. The frame counts
            // as consumed even when take returns false.
            readCircularBuffer.Skip(length);
        } else {
            receivedBuffer.Resize(length);
            readCircularBuffer.Read(receivedBuffer.Data(), length);
            more = take(receivedBuffer.Data(), length);
        }
        if (!more) return true;
    }
    return true;
}

}  // namespace ZQ::Network

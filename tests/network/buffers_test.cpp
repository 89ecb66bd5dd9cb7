/*
 * Runs the byte containers under the network code against simple models. The ring buffer and the
 * frame cutter get long random runs, and each result is compared with that of a deque or of a loop
 * over the whole stream. The seeds are fixed, so a failure comes back with the same numbers. The
 * buffer pool is walked through step by step instead, because there the order of taking and giving
 * back is what matters.
 */
#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "engine/base/log.h"
#include "network/buffer_helper.h"
#include "network/circular_buffer.h"
#include "network/frame.h"
#include "network/frame_cutter.h"

using ZQ::Network::BufferHelper;

TEST(CircularBuffer, StaysAStreamWhateverIsDoneToIt) {
    std::mt19937 random(11);
    CircularBuffer ring;
    uint8_t bytes[64];
    // Before Allocate there is no room at all, so even one byte is refused.
    EXPECT_FALSE(ring.Write(bytes, 1));
    ring.Allocate(64);
    std::deque<uint8_t> model;
    uint8_t next = 0;
    int written = 0, wrapped = 0;
    for (int step = 0; step < 200000; ++step) {
        const size_t count = random() % 40;
        switch (random() % 6) {
            case 0:
            case 1: {
                const size_t space = ring.GetSpace();
                for (size_t i = 0; i < count; ++i) bytes[i] = uint8_t(next + i);
                // All or nothing: a refused write must leave the ring as it was, so neither the
                // model nor next moves.
                ASSERT_EQ(ring.Write(bytes, count), count <= space);
                if (count > space) break;
                for (size_t i = 0; i < count; ++i) model.push_back(next++);
                written += int(count);
                break;
            }
            case 2: {
                const auto room = ring.Room();
                const size_t used = std::min(room.size(), count);
                for (size_t i = 0; i < used; ++i) model.push_back(room[i] = next++);
                // Bytes put into the room belong to the stream only once they are committed, and
                // fewer may be committed than the room would take.
                ring.Commit(used);
                break;
            }
            case 3: {
                ASSERT_EQ(ring.Read(bytes, count), count <= model.size());
                if (count > model.size()) break;
                for (size_t i = 0; i < count; ++i, model.pop_front()) ASSERT_EQ(bytes[i], model.front());
                break;
            }
            case 4: {
                const uint8_t* front = ring.Front(count);
                // Null although enough bytes are held means that they lie in two pieces.
                if (!front) wrapped += count <= model.size();
                for (size_t i = 0; front && i < count; ++i) ASSERT_EQ(front[i], model[i]);
                // This copy takes nothing out and stops at what is there: asked for 30 with 10
                // held, it gives 10.
                ASSERT_EQ(ring.GetBuffFromAndLen(bytes, count), std::min(count, model.size()));
                for (size_t i = 0; i < std::min(count, model.size()); ++i) ASSERT_EQ(bytes[i], model[i]);
                break;
            }
            default:
                // About one step in 48 compacts; more would leave few wrapped states to test.
                if (random() % 8) break;
                ring.Compact();
                ASSERT_EQ(ring.GetSpace(), 64 - model.size());  // all of the room is in one piece
        }
        ASSERT_EQ(ring.GetSize(), model.size());
    }
    // These two keep the test from passing because hardly anything was written or wrapped.
    EXPECT_GT(written, 100000);
    EXPECT_GT(wrapped, 100);
}

TEST(BufferHelper, HandsOutSizesAndTakesThemBack) {
    EXPECT_EQ(BufferHelper::GetBuffer(33)->size(), 64u);
    std::vector<BufferHelper::Buffer> taken;
    for (int i = 0; i < 4; ++i) taken.push_back(BufferHelper::GetBuffer(2048));
    EXPECT_EQ(taken[3]->size(), 2048u);
    // Four of this size are all that the pool has; a fifth request gets null and no new memory.
    EXPECT_EQ(BufferHelper::GetBuffer(2048), nullptr);
    EXPECT_EQ(BufferHelper::GetBuffer(2049)->size(), 2049u);  // beyond the pool

    BufferHelper::ReleaseBuffer(std::make_shared<std::vector<uint8_t>>(2048));  // not one of the pool's
    EXPECT_EQ(BufferHelper::GetBuffer(2048), nullptr);
    (*taken[0])[5] = 1;
    BufferHelper::ReleaseBuffer(taken[0]);
    // If this counted, two later callers would be given the same memory.
    BufferHelper::ReleaseBuffer(taken[0]);
    const auto again = BufferHelper::GetBuffer(1025);
    EXPECT_EQ(again, taken[0]);
    // The 1 written before the release is gone: a buffer is handed out zeroed.
    EXPECT_EQ((*again)[5], 0);
    EXPECT_EQ(BufferHelper::GetBuffer(2048), nullptr);  // the second release did not count
    for (const auto& buffer : taken) BufferHelper::ReleaseBuffer(buffer);
}

TEST(FrameCutter, CutsLikeASimpleOneWhateverTheStreamHolds) {
    engine::LogToConsole(false);
    std::mt19937 random(17);
    for (int round = 0; round < 400; ++round) {
        // Frames of all sizes; now and then a length that none can have, and then noise.
        std::string stream;
        while (stream.size() < 300000 && random() % 60) {
            const size_t size = random() % 30 ? 7 + random() % 600 : 7 + random() % 100000;
            // One length in a hundred lies: it is 0 to 6, or at least 4194305 through the bits set
            // by the OR.
            const uint32_t length = random() % 100 ? uint32_t(size)
                                    : random() % 2 ? random() % 7
                                                   : uint32_t(random()) | 0x400001;
            uint8_t head[4];
            ZQ::Network::WriteInt(head, 0, length);
            stream.append(reinterpret_cast<char*>(head), 4).append(size - 4, char('a' + random() % 26));
        }
        // Up to 19 bytes are cut off, so the stream often ends within a frame.
        stream.resize(stream.size() - std::min<size_t>(stream.size(), random() % 20));

        std::vector<std::string> expected, cut;
        bool good = true;
        for (size_t at = 0; good && at + 4 <= stream.size();) {
            const size_t length = ZQ::Network::ReadInt(reinterpret_cast<const uint8_t*>(stream.data()) + at, 0);
            good = length >= 7 && length <= ZQ::Network::longestFrame;
            // A bad length ends the stream as broken; a frame cut short just ends it, and good
            // stays true.
            if (!good || at + length > stream.size()) break;
            expected.push_back(stream.substr(at, length));
            at += length;
        }
        ZQ::Network::FrameCutter cutter;
        bool lives = true;
        for (size_t at = 0; lives && at < stream.size();) {
            const auto room = cutter.Room();
            // The room may not be empty while the cutter lives, or piece would be 0 and this loop
            // would not end.
            const size_t piece = std::min(
                {room.size(), stream.size() - at, size_t(random() % 4 ? 1 + random() % 2000 : 1 + random() % 200000)});
            std::memcpy(room.data(), stream.data() + at, piece);
            cutter.Commit(piece);
            at += piece;
            lives = cutter.Cut([&](const uint8_t* frame, size_t length) {
                cut.emplace_back(reinterpret_cast<const char*>(frame), length);
                return true;
            });
        }
        // A bad length has to be noticed as soon as its four bytes are there, even if nothing
        // follows them.
        ASSERT_EQ(lives, good) << round;
        ASSERT_TRUE(cut == expected) << round;
    }
    engine::LogToConsole(true);
}

/// What receiving costs beside the work that can't be avoided: cutting, decrypting, decompressing and queueing frames
/// as the client does, against OpenSSL and Snappy alone on the same bytes. Prints rates, their ratio and the
/// allocations.
#include <openssl/evp.h>
#include <snappy.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "core/game_log.h"
#include "measure.h"
#include "network/frame.h"
#include "network/frame_cutter.h"
#include "network/network_core.h"

// Needed for the last column: main reads the counter around a round of the client. OpenSSL's and
// Snappy's loop is timed in the same program.
COUNT_ALLOCATIONS

using namespace ZQ::Network;

// Sixteen bytes, as AES-128 needs. Frames are built, decrypted alone and received with this one
// key.
static constexpr std::string_view key = "0123456789abcdef";

/// The client without a socket and without a game.
struct Receiver : NetworkCore {
    // Sends nothing and always says that it is connected, so no time goes into a socket.
    struct NoConnection : INetworkConnection {
        void ConnectServer(const std::string&, uint32_t) override {}
        void SendDataReliable(const uint8_t*, size_t) override {}
        void SendDataUnreliable(const uint8_t*, size_t) override {}
        void OnUpdate() override {}
        void Close() override {}
        void SetTimeout(uint32_t, uint32_t) override {}
        uint32_t GetNetworkDelay() override { return 0; }
        bool HasConnected() override { return true; }
    };
    // Held here because the client loop passes the bare pointer to OnData.
    std::shared_ptr<INetworkConnection> connection = std::make_shared<NoConnection>();
    size_t delivered = 0;

    Receiver() : NetworkCore([](auto&) { return nullptr; }) {
        UseConnection(connection);
        SetAesPriviteKey(key);
    }
    void SendEvent(const std::string&, int32_t) override {}
    // The size given here lacks the 4 bytes that each message starts with. They are added back, so
    // a message of 200 bytes counts as 200 in the check at the end.
    void SendServerData(const uint8_t*, int32_t size, int32_t) override { delivered += size_t(size) + 4; }
};

/// Something like the state of many actors: names and numbers that repeat in part.
static std::string Message(size_t size, std::mt19937& random) {
    static const char* names[] = {"meadow slime", "boar", "old boar", "Mira", "Oswin"};
    std::string message(4, '\0');
    while (message.size() < size) {
        message += names[random() % 5];
        // Twelve random bytes that hardly compress, between names and a fixed tail that do.
        for (int i = 0; i < 12; ++i) message += char(random());
        message.append("\x0d\0\0\x80\x3f\x15\0\0", 8);
    }
    // The loop may run past the size; this cuts the message to it exactly.
    message.resize(size);
    return message;
}

int main() {
    ZQ::Utility::GameLog::SetEnabled(false);  // every read that ends within a frame has its line
    bool good = true;
    std::printf("%8s %14s %14s %8s %12s\n", "bytes", "alone MB/s", "client MB/s", "ratio", "allocations");
    // Message size and the lowest ratio that passes. Two million bytes make 10,000 small messages
    // or 100 big ones.
    for (const auto& [size, wanted] : {std::pair<size_t, double>{200, 0.5}, {20000, 0.9}}) {
        std::mt19937 random(1);
        std::string stream;
        std::vector<size_t> starts;
        const size_t count = 2000000 / size;
        for (size_t i = 0; i < count; ++i) {
            ByteBuffer frame;
            const size_t length = BuildFrame(frame, ".." + Message(size, random), {key, {}, {}}, true, true);
            starts.push_back(stream.size());
            stream.append(reinterpret_cast<char*>(frame.Data()), length);
        }
        // One more entry for the end of the stream, so that starts[i + 1] - starts[i] holds for
        // the last frame too.
        starts.push_back(stream.size());

        EVP_CIPHER_CTX* cipher = EVP_CIPHER_CTX_new();
        EVP_DecryptInit_ex(cipher, EVP_aes_128_ecb(), nullptr, reinterpret_cast<const uint8_t*>(key.data()), nullptr);
        // Compressed data can be longer than its source: Snappy's bound for 200 bytes is 265, and
        // there is room for 464.
        std::string plain(size * 2 + 64, '\0'), message(size, '\0');
        const auto alone = [&] {
            for (size_t i = 0; i < count; ++i) {
                const auto* body = reinterpret_cast<const uint8_t*>(stream.data()) + starts[i] + frameHeader;
                auto* out = reinterpret_cast<uint8_t*>(plain.data());
                int length = 0, rest = 0;
                // All null keeps cipher and key and only starts a new message, so the key isn't
                // set up again for each frame.
                EVP_DecryptInit_ex(cipher, nullptr, nullptr, nullptr, nullptr);
                EVP_DecryptUpdate(cipher, out, &length, body, int(starts[i + 1] - starts[i] - frameHeader));
                // Checks and removes the padding; length + rest is then what Snappy gets.
                EVP_DecryptFinal_ex(cipher, out + length, &rest);
                if (!snappy::RawUncompress(plain.data(), size_t(length + rest), message.data())) std::abort();
            }
        };

        Receiver receiver;
        FrameCutter cutter;
        const auto client = [&] {
            // Reads of 64 KiB, as a busy socket gives them; then the frame's hand-over, which isn't part of the time.
            for (size_t at = 0; at < stream.size();) {
                const auto room = cutter.Room();
                // A read ends at the cutter's room, the stream's end or 64 KiB, whichever comes
                // first, so it can split a frame. The rest of that frame comes with a later piece.
                const size_t piece = std::min({room.size(), stream.size() - at, size_t(65536)});
                std::memcpy(room.data(), stream.data() + at, piece);
                cutter.Commit(piece);
                at += piece;
                cutter.Cut([&](const uint8_t* frame, size_t length) {
                    receiver.OnData(receiver.connection.get(), frame, length);
                    return true;
                });
            }
        };

        double bestAlone = 1e9, bestClient = 1e9;
        size_t allocated = 0;
        for (int round = 0; round < 60; ++round) {
            bestAlone = std::min(bestAlone, bench::Seconds(alone));
            const size_t before = bench::allocations;
            bestClient = std::min(bestClient, bench::Seconds(client));
            // Outside of the time but inside the allocation count. The count is overwritten each
            // round, so the last round is the one reported, after buffers have had time to grow.
            receiver.HandOver(0);
            allocated = bench::allocations - before;
        }
        // All 60 rounds must have delivered every message in full; otherwise a fast time would
        // mean nothing.
        if (receiver.delivered != 60 * count * size) std::abort();
        // Time alone over the client's time: 4 ms against 5 ms gives 0.8, so the client reaches 80
        // % of the bare rate.
        const double megabytes = double(count * size) / 1e6, ratio = bestAlone / bestClient;
        std::printf("%8zu %14.0f %14.0f %8.2f %12zu\n", size, megabytes / bestAlone, megabytes / bestClient, ratio,
                    allocated);
        // Fewer than one allocation in a hundred messages: under 100 for the 10,000 small ones,
        // and none at all for the 100 big ones.
        good = good && ratio >= wanted && allocated < count / 100;
        EVP_CIPHER_CTX_free(cipher);
    }
    return good ? 0 : 1;
}

#pragma once
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <vector>

/// Reliable, ordered messages over datagrams, made for little delay rather than little traffic: every datagram is
/// acknowledged on its own, a lost one is sent again as soon as two later ones have arrived or after about one round
/// trip, and nothing slows down when datagrams get lost. The format is that of the KCP protocol, so that servers can
/// use its ready-made libraries:
///     conversation 4, command 1, fragments to come 1, window 2, time 4, number 4, next expected 4, length 4, data
/// all little-endian; a datagram holds one such segment or several. Not safe for several threads.
/// Example: Kcp kcp(1, sendDatagram); kcp.Send(data, size); every 10 ms: kcp.Update(now); while (kcp.Receive(m)) ...
class Kcp {
public:
    using Output = std::function<void(const uint8_t* datagram, size_t size)>;

    static constexpr size_t datagramSize = 1200;
    static constexpr size_t window = 512;  // segments under way, and received but not yet taken

    Kcp(uint32_t conversation, Output output) : conversation(conversation), output(std::move(output)) {}

    /// Queues a message for the next `Update`. False when it needs more fragments than the format can number.
    bool Send(const uint8_t* data, size_t size) {
        const size_t count = std::max<size_t>(1, (size + payloadSize - 1) / payloadSize);
        if (count > 256) return false;
        for (size_t i = 0; i < count; ++i) {
            const size_t from = i * payloadSize, length = std::min(payloadSize, size - from);
            Segment segment;
            segment.fragment = uint8_t(count - 1 - i);
            segment.data.assign(data + from, data + from + length);
            waiting.push_back(std::move(segment));
        }
        return true;
    }

    /// Takes a datagram from the other side; false when it is none of this conversation.
    bool Input(const uint8_t* data, size_t size, uint32_t now) {
        bool acknowledged = false;
        uint32_t newest = 0;
        while (size >= headerSize) {
            if (Read(data, 4) != conversation) return false;
            const uint8_t command = data[4], fragment = data[5];
            const uint32_t time = Read(data + 8, 4), number = Read(data + 12, 4), expected = Read(data + 16, 4);
            const size_t length = Read(data + 20, 4);
            if (length > size - headerSize || length > 1500 || command < push || command > tell) return false;
            othersWindow = Read(data + 6, 2);
            while (!underWay.empty() && Before(underWay.front().number, expected)) underWay.pop_front();
            if (command == acknowledge) {
                if (!Before(now, time)) Measure(now - time);
                std::erase_if(underWay, [&](const Segment& segment) { return segment.number == number; });
                if (!acknowledged || Before(newest, number)) newest = number;
                acknowledged = true;
            } else if (command == push && Before(number, nextExpected + window)) {
                acknowledgements.push_back({number, time});
                if (!Before(number, nextExpected) && !early.contains(number))
                    early[number] = {fragment, {data + headerSize, data + headerSize + length}};
                TakeEarly();
            } else if (command == ask) {
                mustTell = true;
            }
            data += headerSize + length;
            size -= headerSize + length;
        }
        if (acknowledged) {
            for (Segment& segment : underWay)
                if (Before(segment.number, newest)) ++segment.overtaken;
        }
        return true;
    }

    /// The next whole message.
    bool Receive(std::vector<uint8_t>& message) {
        if (arrived.empty() || arrived.size() <= arrived.front().fragment) return false;
        message.clear();
        const bool wasFull = arrived.size() >= window;
        for (bool last = false; !last && !arrived.empty();) {
            const Part& part = arrived.front();
            message.insert(message.end(), part.data.begin(), part.data.end());
            last = part.fragment == 0;
            arrived.pop_front();
        }
        TakeEarly();
        if (wasFull) mustTell = true;
        return true;
    }

    /// Sends what is due. Call it every 10 ms or so, and after `Send` when the message is urgent.
    void Update(uint32_t now) {
        datagram.clear();
        for (const auto& [number, time] : acknowledgements) Add(acknowledge, 0, time, number, {});
        acknowledgements.clear();
        if (othersWindow == 0 && !Before(now, askAt)) {
            Add(ask, 0, now, 0, {});
            askAt = now + 500;
        }
        if (mustTell) Add(tell, 0, now, 0, {});
        mustTell = false;
        while (!waiting.empty() && underWay.size() < std::min<size_t>(window, othersWindow)) {
            waiting.front().number = nextNumber++;
            underWay.push_back(std::move(waiting.front()));
            waiting.pop_front();
        }
        for (Segment& segment : underWay) {
            const bool first = segment.patience == 0;
            const bool late = !first && !Before(now, segment.sendAgainAt);
            if (!first && !late && segment.overtaken < 2) continue;
            if (first)
                segment.patience = patience;
            else if (late)
                segment.patience += segment.patience / 2;
            segment.patience = std::min<uint32_t>(segment.patience, 5000);
            segment.overtaken = 0;
            segment.sendAgainAt = now + segment.patience;
            Add(push, segment.fragment, now, segment.number, segment.data);
        }
        Flush();
    }

    uint32_t RoundTrip() const { return roundTrip; }

private:
    static constexpr size_t headerSize = 24, payloadSize = datagramSize - headerSize;
    enum Command : uint8_t { push = 81, acknowledge, ask, tell };

    struct Segment {
        uint32_t number = 0, sendAgainAt = 0, patience = 0, overtaken = 0;
        uint8_t fragment = 0;
        std::vector<uint8_t> data;
    };
    struct Part {
        uint8_t fragment;
        std::vector<uint8_t> data;
    };

    /// Numbers and times wrap around.
    static bool Before(uint32_t a, uint32_t b) { return int32_t(a - b) < 0; }
    static uint32_t Read(const uint8_t* from, int bytes) {
        uint32_t value = 0;
        for (int i = bytes - 1; i >= 0; --i) value = value << 8 | from[i];
        return value;
    }
    void Write(uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) datagram.push_back(uint8_t(value >> (8 * i)));
    }

    void Add(Command command, uint8_t fragment, uint32_t time, uint32_t number, const std::vector<uint8_t>& data) {
        if (datagram.size() + headerSize + data.size() > datagramSize) Flush();
        Write(conversation, 4);
        Write(command, 1);
        Write(fragment, 1);
        Write(uint32_t(window - std::min(window, arrived.size())), 2);
        Write(time, 4);
        Write(number, 4);
        Write(nextExpected, 4);
        Write(uint32_t(data.size()), 4);
        datagram.insert(datagram.end(), data.begin(), data.end());
    }
    void Flush() {
        if (!datagram.empty()) output(datagram.data(), datagram.size());
        datagram.clear();
    }

    void TakeEarly() {
        for (auto next = early.find(nextExpected); next != early.end() && arrived.size() < window;
             next = early.find(nextExpected)) {
            arrived.push_back(std::move(next->second));
            early.erase(next);
            ++nextExpected;
        }
    }

    void Measure(uint32_t sample) {
        if (roundTrip == 0) {
            roundTrip = sample;
            spread = sample / 2;
        } else {
            spread = (3 * spread + (sample > roundTrip ? sample - roundTrip : roundTrip - sample)) / 4;
            roundTrip = std::max<uint32_t>(1, (7 * roundTrip + sample) / 8);
        }
        patience = std::clamp<uint32_t>(roundTrip + std::max<uint32_t>(10, 4 * spread), 30, 5000);
    }

    const uint32_t conversation;
    Output output;
    std::vector<uint8_t> datagram;

    std::deque<Segment> waiting, underWay;
    uint32_t nextNumber = 0, othersWindow = 128, askAt = 0;
    uint32_t patience = 200, roundTrip = 0, spread = 0;  // ms

    std::vector<std::pair<uint32_t, uint32_t>> acknowledgements;  // number and the sender's time
    std::map<uint32_t, Part> early;                               // arrived before something that is still missing
    std::deque<Part> arrived;
    uint32_t nextExpected = 0;
    bool mustTell = false;
};

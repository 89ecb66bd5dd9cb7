/*
 * Checks the frame format in both directions: BuildFrame for what the client sends, DecodeFrame
 * for what it receives. Known bytes pin the format down, since a mistake made alike on both sides
 * would not show in a round trip. Random bodies and damaged frames then cover what the fixed cases
 * leave out. Built and Decoded turn both functions into plain string functions, so that a test is
 * one comparison.
 */
#include "network/frame.h"

#include <gtest/gtest.h>
#include <snappy.h>

#include <random>

#include "core/utility/utils.h"
#include "network/aes.h"
#include "network/test_client.h"

namespace ZQ::Network {

static constexpr std::string_view frameTestKey = "0123456789abcdef";
static const FrameKeys clientKeys{frameTestKey, testServerPublicKey, testClientPrivateKey};
// Without an AES key a frame is encrypted with RSA, as at the start of a connection.
static const FrameKeys clientWithoutAes{{}, testServerPublicKey, testClientPrivateKey};

static std::string Built(std::string_view message, const FrameKeys& keys, bool encrypt, size_t longest = 131072) {
    ByteBuffer frame;
    const size_t length = BuildFrame(frame, message, keys, encrypt, false, longest);
    // Cut to the returned length, as the buffer itself may be larger.
    return {reinterpret_cast<char*>(frame.Data()), length};
}

/// The decoded body, "dropped" or "error".
static std::string Decoded(std::string_view frame, const FrameKeys& keys) {
    ByteBuffer record, scratch;
    const ByteBuffer exact(frame.size());  // so that a read beyond the end is seen
    std::memcpy(const_cast<uint8_t*>(exact.Data()), frame.data(), frame.size());
    try {
        // A frame can be turned down in two ways, by false or by an exception, and the cases below
        // tell them apart.
        if (!DecodeFrame(exact.Data(), frame.size(), keys, record, scratch)) return "dropped";
    } catch (const std::exception&) {
        return "error";
    }
    EXPECT_EQ(ReadInt(record.Data(), 0), record.Size() >= 8 ? ReadInt(record.Data(), 0) : 0);
    // The record's length counts its own four bytes: a body of 8 bytes is announced as 12.
    return {reinterpret_cast<char*>(record.Data()) + 4, ReadInt(record.Data(), 0) - 4};
}

TEST(Frame, KnownBytesFromTheClient) {
    const std::string message = FromHex("00 07 00 00 03 E9 08 01");
    // 0D is 13: four bytes of length, one of flags, the message's first two and the six that
    // remain.
    EXPECT_EQ(Built(message, clientKeys, false), FromHex("00 00 00 0D 00 00 07 00 00 03 E9 08 01"));
    // The six bytes are padded to one AES block of 16, and 7 + 16 gives 23, or 17 in hex.
    EXPECT_EQ(Built(message, clientKeys, true),
              FromHex("00 00 00 17 01 00 07 B0 F1 91 C8 C8 8C A6 A8 B0 A5 7B D2 B4 56 A7 86"));
    const std::string empty = message.substr(0, 2);
    EXPECT_EQ(Built(empty, clientKeys, true),
              FromHex("00 00 00 17 01 00 07 37 72 22 E0 61 A9 24 C5 91 CD 9C 27 EA 16 3E D4"));
    EXPECT_EQ(Built(empty, clientKeys, false), FromHex("00 00 00 07 00 00 07"));
    // The flag says encrypted, but there is nothing to encrypt, so no block follows.
    EXPECT_EQ(Built(empty, clientWithoutAes, false), FromHex("00 00 00 07 01 00 07"));

    const std::string rsa = Built(message, clientWithoutAes, false);  // encrypted although plain was asked for
    EXPECT_EQ(rsa.substr(0, 7), FromHex("00 00 00 87 01 00 07"));
    // RSA padding is random, so the bytes differ from run to run and only the decrypted text can
    // be compared.
    EXPECT_EQ(ZQ::Utility::Utils::RsaDecrypt(rsa, testServerPrivateKey, 7), message.substr(2));
    // One block of 128 bytes holds 117 of text. Of 119 bytes two go into the header and 117 fit,
    // which makes 7 + 128; one byte more needs a second block, 7 + 256.
    EXPECT_EQ(Built(std::string(119, 'x'), clientWithoutAes, true).size(), 135u);
    EXPECT_EQ(Built(std::string(120, 'x'), clientWithoutAes, true).size(), 263u);

    EXPECT_ANY_THROW(Built("x", clientKeys, true));
    EXPECT_ANY_THROW(Built(message, {"short", {}, {}}, true));
    // With its header this would be 131077 bytes, more than the longest frame allowed here.
    EXPECT_ANY_THROW(Built(std::string(131072, 'x'), clientKeys, false));
    EXPECT_ANY_THROW(Built(std::string(131072, 'x'), clientWithoutAes, false));
    EXPECT_EQ(Built(std::string(131072, 'x'), clientKeys, true).size(), 131072u + 7);  // AES frames enlarge the buffer
}

TEST(Frame, KnownBytesFromTheServer) {
    const std::string body = FromHex("00 00 03 EA 0A 02 6F 6B");
    const std::string rsaFrame = FromHex(
        "0000008701000093cd2226f8e9102d7cc30fb69d300d1bd3718757a598c1a44339a48e80ee0491f27415cd9a8b280d5b96cb17a028e56a"
        "f5d0"
        "8d7496bf17820fe630785c74d96957ac38089ad80c9018af25f9a17793c7fd58d6097b3ffc08cc51e0e4513e623ad14f50a45e35b48b8e"
        "56b3"
        "e8b71dafc6fbc41b92f43c7f7a731b0e4f39e7830c");
    // Flags that announce something unknown get the frame dropped, while damage or a wrong key is
    // an error. In the first Snappy case 18 stands for 24 bytes: the code's four and twenty times
    // 'a'. The case of 4 GB announces 4294967295 bytes with three behind it and must be refused.
    const struct {
        const char* what;
        std::string frame;
        // A reference is enough even for the keys written within a case: braces keep such a
        // temporary alive as long as the array.
        const FrameKeys& keys;
        std::string expected;
    } cases[] = {
        {"plain", FromHex("00 00 00 0F 00 00 00 00 00 03 EA 0A 02 6F 6B"), clientKeys, body},
        {"Snappy", FromHex("00 00 00 11 04 00 00 18 10 00 00 03 EA 61 4A 01 00"), clientKeys,
         FromHex("00 00 03 EA") + std::string(20, 'a')},
        {"AES", FromHex("00 00 00 17 01 00 00 BA FE 2B A5 FB B7 7C E7 76 5A AF 0C 11 51 E0 8F"), clientKeys, body},
        {"Snappy, then AES", FromHex("00 00 00 17 05 00 00 6B A3 8A 49 4C 24 4F 5C 31 32 41 2A 7B FD C3 37"),
         clientKeys, FromHex("00 00 03 EA") + std::string(20, 'a')},
        {"RSA", rsaFrame, clientWithoutAes, body},
        {"only a code", FromHex("00 00 00 0B 00 00 00 FF FF FF FF"), clientKeys, FromHex("FF FF FF FF")},
        {"no code", FromHex("00 00 00 0A 00 00 00 00 00 03"), clientKeys, "error"},
        {"no body", FromHex("00 00 00 07 00 00 00"), clientKeys, "error"},
        {"version 1", FromHex("00 00 00 0F 08 00 00 00 00 03 EA 0A 02 6F 6B"), clientKeys, "dropped"},
        {"compression 3", FromHex("00 00 00 0F 0C 00 00 00 00 03 EA 0A 02 6F 6B"), clientKeys, "dropped"},
        {"encryption 3", FromHex("00 00 00 0F 03 00 00 00 00 03 EA 0A 02 6F 6B"), clientKeys, "dropped"},
        {"AES with another key",
         FromHex("00 00 00 17 01 00 00 BA FE 2B A5 FB B7 7C E7 76 5A AF 0C 11 51 E0 8F"),
         {"fedcba9876543210", {}, {}},
         "error"},
        {"half an AES block", FromHex("00 00 00 0F 01 00 00 BA FE 2B A5 FB B7 7C E7"), clientKeys, "error"},
        {"no AES block", FromHex("00 00 00 07 01 00 00"), clientKeys, "error"},
        {"RSA where AES is due", rsaFrame, clientKeys, "error"},
        {"half an RSA block", rsaFrame.substr(0, 70), clientWithoutAes, "error"},
        {"4 GB of Snappy", FromHex("00 00 00 0F 04 00 00 FF FF FF FF 0F 02 6F 6B"), clientKeys, "error"},
        {"Snappy cut short", FromHex("00 00 00 0F 04 00 00 18 10 00 00 03 EA 61 4A"), clientKeys, "error"},
        {"shorter than a header", FromHex("00 00 00 05 00"), clientKeys, "error"},
    };
    for (const auto& [what, frame, keys, expected] : cases) EXPECT_EQ(Decoded(frame, keys), expected) << what;
}

TEST(Frame, BothEndsAgreeAndBrokenFramesNeverDoMoreThanFail) {
    std::mt19937 random(7);
    for (int round = 0; round < 3000; ++round) {
        std::string body(random() % 300, '\0');
        // Only four different values, so that Snappy finds something to shorten.
        for (char& c : body) c = char(random() % 4);
        const bool encrypt = random() % 2, compress = random() % 2;
        std::string frame = ServerFrame(1002, body, frameTestKey, encrypt, compress);
        ASSERT_EQ(Decoded(frame, clientKeys), FromHex("000003EA") + body);
        // Flips one to four bits, anywhere from the length to the last byte.
        for (int i = random() % 4; i >= 0; --i) frame[random() % frame.size()] ^= char(1 << random() % 8);
        // At least the 7 bytes of the header stay. The result doesn't matter, as long as there is
        // one or a std::exception.
        Decoded(std::string_view(frame).substr(0, 7 + random() % (frame.size() - 6)), clientKeys);
    }
}

TEST(Aes, KeepsWhatLiesBeforeItsOutput) {
    // Just large enough for the head, so Encrypt has to enlarge it and carry these bytes along.
    ByteBuffer buffer(8);
    std::memcpy(buffer.Data(), "headhead", 8);
    const std::string text(1000, 't');
    const size_t length =
        AES::Encrypt(reinterpret_cast<const uint8_t*>(text.data()), text.size(), buffer, 8, frameTestKey);
    EXPECT_EQ(std::memcmp(buffer.Data(), "headhead", 8), 0);
    ByteBuffer plain;
    // The padding is taken off again: 1000 bytes became 1008 and come back as 1000.
    EXPECT_EQ(AES::Decrypt(buffer.Data() + 8, length, plain, 0, frameTestKey), text.size());
    EXPECT_EQ(std::memcmp(plain.Data(), text.data(), text.size()), 0);
}

}  // namespace ZQ::Network

/*
 * Checks hashes, hex, AES, Base64, compression and RSA against published results or by going there
 * and back. Broken input has to come back as an empty optional, which is why the good results are
 * dereferenced and the bad ones are tested with EXPECT_FALSE. The RSA test makes its own key pair
 * through OpenSSL, so no key is stored here.
 */
#include "engine/base/codec.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

namespace engine {

TEST(Codec, MatchesPublishedVectors) {
    EXPECT_EQ(Md5Hex("abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(Sha256Hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    std::string key = *HexDecode("2b7e151628aed2a6abf7158809cf4f3c"),
                iv = *HexDecode("000102030405060708090A0B0C0D0E0F");
    std::string plain = *HexDecode("6bc1bee22e409f96e93d7e117393172a");
    // The vector covers a single block of 16 bytes, so only the first 32 hex digits are compared
    // and the padding after them is left out.
    EXPECT_EQ(HexEncode(*AesEcbEncrypt(plain, key)).substr(0, 32), "3ad77bb40d7a3660a89ecaf32466ef97");
    auto packed = AesCbcEncrypt(plain, key, iv);
    EXPECT_EQ(HexEncode(*packed).substr(0, 32), "7649abac8119b246cee98e9b12e9197d");
    EXPECT_EQ(AesCbcDecrypt(*packed, key, iv), plain);
    EXPECT_EQ(AesEcbDecrypt(*AesEcbEncrypt("", key), key), "");
    // 20 bytes are no whole number of 16-byte blocks.
    EXPECT_FALSE(AesCbcDecrypt(packed->substr(0, 20), key, iv));
    EXPECT_FALSE(AesCbcEncrypt(plain, "short", iv));
    EXPECT_FALSE(HexDecode("0g"));
}

TEST(Codec, Base64) {
    for (auto [text, code] :
         {std::pair{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}}) {
        EXPECT_EQ(Base64Encode(text), code);
        EXPECT_EQ(Base64Decode(code), text);
    }
    // Every byte value goes through once, with zero and those above 127 among them.
    std::string all;
    for (int i = 0; i < 256; ++i) all += char(i);
    EXPECT_EQ(Base64Decode(Base64Encode(all)), all);
    EXPECT_EQ(Base64Decode(" Zm8=\r\n"), "fo");
    // Missing padding, too much padding, a foreign character and data after the padding are each
    // refused rather than decoded in part.
    for (auto bad : {"Z", "Zg", "Zg=", "Zg===", "Zm9v=", "Z*==", "Zg==Zg=="}) EXPECT_FALSE(Base64Decode(bad)) << bad;
}

TEST(Codec, UnpackingRefusesCutAndHugeData) {
    std::string data(300000, 'a');
    data += "end";
    for (auto [pack, unpack] : {std::pair{&Deflate, &Inflate}, {&ZlibPack, &ZlibUnpack}}) {
        std::string packed = pack(data, -1);
        EXPECT_LT(packed.size(), 2000u);
        EXPECT_EQ(unpack(packed, data.size()), data);
        // The limit is exact: 300003 bytes come out when 300003 are allowed, and nothing at all,
        // not a shortened text, when 300002 are.
        EXPECT_FALSE(unpack(packed, data.size() - 1));
        // For zlib the five bytes are the four of the checksum and one of the packed data; for
        // plain deflate they are all packed data.
        EXPECT_FALSE(unpack(packed.substr(0, packed.size() - 5), data.size()));
        EXPECT_FALSE(unpack("", 100));
        EXPECT_EQ(unpack(pack("", -1), 0), "");
    }
    std::string damaged = ZlibPack("some text that has a checksum");
    // Byte 10 lies behind the two-byte zlib header, so the packed data itself is changed.
    damaged[10] ^= 1;
    EXPECT_FALSE(ZlibUnpack(damaged, 1000));
}

TEST(Codec, RsaTakesBothFormsOfKeys) {
    EVP_PKEY* pair = EVP_RSA_gen(1024);
    // The OpenSSL writers allocate the buffer themselves only if the pointer starts as null, and
    // then OPENSSL_free has to release it.
    auto text = [&](auto write) {
        unsigned char* bytes = nullptr;
        int size = write(pair, &bytes);
        std::string code = Base64Encode({reinterpret_cast<char*>(bytes), size_t(size)});
        OPENSSL_free(bytes);
        return code;
    };
    // Wraps the key as PKCS #8 while keeping the call shape of the i2d functions, so that text can
    // take it like the others.
    auto wrap = [](EVP_PKEY* key, unsigned char** out) {
        PKCS8_PRIV_KEY_INFO* info = EVP_PKEY2PKCS8(key);
        int size = i2d_PKCS8_PRIV_KEY_INFO(info, out);
        PKCS8_PRIV_KEY_INFO_free(info);
        return size;
    };
    std::string privateKeys[] = {text(i2d_PrivateKey), text(wrap)},
                publicKeys[] = {text(i2d_PublicKey), text(i2d_PUBKEY)};
    EVP_PKEY_free(pair);
    std::string data(300, 'x');
    for (auto& open : publicKeys)
        for (auto& secret : privateKeys) {
            auto code = RsaEncrypt(data, open);
            ASSERT_TRUE(code);
            // A 1024-bit key gives blocks of 128 bytes. 300 bytes don't fit into two of them, so
            // the data has to be split and the result is 384 bytes long.
            EXPECT_EQ(code->size(), 3 * 128u);
            EXPECT_EQ(RsaDecrypt(*code, secret), data);
        }
    EXPECT_FALSE(RsaDecrypt("short", privateKeys[0]));
    EXPECT_FALSE(RsaEncrypt(data, "bm8ga2V5"));
}
}  // namespace engine

#include "core/utility/utils.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/utility/base64.h"
#include "engine/script/convert.h"
#include "engine/script/interpreter.h"
#include "network/test_keys.h"

using ZQ::Utility::BASE64;
using ZQ::Utility::Utils;

TEST(Utils, DigestsAndBase64) {
    EXPECT_EQ(Utils::GetMD5(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(Utils::GetMD5("abc"), "900150983cd24fb0d6963f7d28e17f72");
    for (auto [plain, text] :
         {std::pair{"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}}) {
        EXPECT_EQ(BASE64::encode(plain), text);
        EXPECT_EQ(BASE64::decode(text), plain);
    }
    for (auto broken : {"Zg=", "Zg=a", "Z===", "Zm9v!", "====", "Zg==Zg=="})
        EXPECT_ANY_THROW(BASE64::decode(broken)) << broken;
}

TEST(Utils, DeflateKeepsLongTextsAndRefusesBrokenStreams) {
    std::string text;
    for (int i = 0; i < 20000; ++i) text += std::to_string(i * 7919);
    const std::string packed = Utils::Compress(text);
    EXPECT_LT(packed.size(), text.size());
    EXPECT_EQ(Utils::Decompress(packed), text);
    EXPECT_EQ(Utils::Decompress("xx" + packed + "yy", 2, packed.size()), text);
    EXPECT_EQ(Utils::Decompress(Utils::Compress("")), "");
    const std::string window(8192, 'a');  // exactly one window of output
    EXPECT_EQ(Utils::Decompress(Utils::Compress(window)), window);
    EXPECT_ANY_THROW(Utils::Decompress(std::string_view(packed).substr(0, packed.size() / 2)));
    EXPECT_ANY_THROW(Utils::Decompress("\xff\xff\xff"));
    EXPECT_ANY_THROW(Utils::Decompress(packed, text.size() - 1));
}

TEST(Utils, AesWithKeysOfThreeLengths) {
    for (size_t length : {16, 24, 32}) {
        const std::string key(length, 'k');
        for (size_t size : {0, 15, 16, 1000})
            EXPECT_EQ(Utils::AesDecrypt(Utils::AesEncrypt(std::string(size, 'x'), key), key), std::string(size, 'x'));
    }
    EXPECT_ANY_THROW(Utils::AesEncrypt("x", "short"));
    const std::string cipher = Utils::AesEncrypt("hello", "0123456789abcdef");
    EXPECT_EQ(Utils::AesDecrypt(cipher, "fedcba9876543210"), cipher);
    EXPECT_EQ(Utils::AesDecrypt("no block", "0123456789abcdef"), "no block");

    const char *key = "0123456789abcdef", *iv = "fedcba9876543210";
    EXPECT_EQ(Utils::AESDecrypt_WithIv(*Utils::AESEncrypt_WithIv("héllo", key, iv), key, iv), "héllo");
    EXPECT_FALSE(Utils::AESEncrypt_WithIv("", key, iv));
    EXPECT_ANY_THROW(Utils::AESEncrypt_WithIv("x", key, ""));
}

TEST(Utils, RsaInBlocks) {
    for (auto [size, cipherSize] : {std::pair{0, 0}, {117, 128}, {118, 256}}) {
        const std::string text(size, 'r');
        const std::string cipher = Utils::RsaEncrypt("??" + text, testServerPublicKey, 2);
        EXPECT_EQ(cipher.size(), cipherSize);
        EXPECT_EQ(Utils::RsaDecrypt("1234567" + cipher, testServerPrivateKey, 7), text);
    }
    std::string marked =
        "-----BEGIN PRIVATE KEY-----\r\n" + std::string(testServerPrivateKey) + "\r\n-----END PRIVATE KEY-----";
    marked.insert(90, "\r\n");
    EXPECT_EQ(Utils::RsaDecrypt(Utils::RsaEncrypt("x", testServerPublicKey), marked), "x");
    EXPECT_EQ(Utils::GetRSAPrivateKey(marked), Utils::GetRSAPrivateKey(testServerPrivateKey));
    EXPECT_EQ(Utils::GetRSAPublicKey(testServerPublicKey).substr(0, 22), "<RSAKeyValue><Modulus>");
    EXPECT_ANY_THROW(Utils::RsaDecrypt(std::string(128, 'x'), testClientPrivateKey));
    EXPECT_ANY_THROW(Utils::RsaEncrypt("x", "bm8ga2V5"));
}

TEST(Utils, FilesAndHeads) {
    const auto folder = std::filesystem::temp_directory_path() / "utils_test";
    std::filesystem::create_directories(folder / "deep");
    const std::string file = (folder / "deep" / "a.bin").string();
    std::ofstream(file) << "abc";
    EXPECT_EQ(Utils::GetFileMD5(file), Utils::GetMD5("abc"));
    Utils::DeletePath(folder.string());
    EXPECT_FALSE(std::filesystem::exists(folder));
    EXPECT_FALSE(Utils::LoadBytesFromFile(file));
    EXPECT_ANY_THROW(Utils::GetFileMD5(file));

    EXPECT_EQ(Utils::GetMessageLength(std::string("\0\0\1\0", 4)), 256u);
    EXPECT_EQ(Utils::GetMessageCode(std::string("\0\0\0\0\xff\0\0\1", 8)), 0xff000001u);
    EXPECT_ANY_THROW(Utils::GetMessageLength("abc"));
}

TEST(Utils, ScriptsReadXmlAndCallTheRest) {
    const auto path = std::filesystem::temp_directory_path() / "utils_test.xml";
    std::ofstream(path) << "<?xml version='1.0'?><!-- c --><shop open='9'>Hello &amp; <item id='1'/><!-- no --><item "
                           "id='2'><![CDATA[x]]></item> </shop>";
    engine::Interpreter lua;
    lua.Globals().Set("path", path.string());
    lua.DoString(R"(
        local file = {}
        ZQ.Utility.Utils.ReadXmlFile(path, file)
        assert(file.count == 1 and file.name == nil and file.tmp == file[1])
        local shop = file[1]
        assert(shop.name == "shop" and shop.attr.open == "9" and shop.count == 3)
        assert(shop[1] == "Hello & " and shop[2].attr.id == "1" and shop[3].attr.id == "2" and shop.tmp == shop[3])
        assert(shop[2].count == nil and shop[3].count == 0)

        local U = ZQ.Utility.Utils
        local bytes = "a\0b" .. string.char(255)
        assert(U.Decompress(U.Compress(bytes)) == bytes)
        assert(U.AesDecrypt(U.AesEncrypt(bytes, "0123456789abcdef"), "0123456789abcdef") == bytes)
        assert(U.AESEncrypt_WithIv("", "k", "i") == nil)
        local good, problem = pcall(U.RsaEncrypt, "x")
        assert(not good and problem:find("invalid arguments to method: ZQ.Utility.Utils.RsaEncrypt", 1, true), problem)
    )");
    std::string deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    for (int i = 0; i < 100000; ++i) deep += "</a>";
    for (const std::string& broken : {std::string("<a><b></a>"), std::string(), deep}) {
        std::ofstream(path, std::ios::trunc) << broken;
        EXPECT_ANY_THROW(Utils::ReadXmlFile(path, lua.NewTable()));
    }
    std::filesystem::remove(path);
}

/*
 * Packs small archives with WriteZip in a temporary folder and checks what ZipReader makes of
 * them, from a file or from memory. The first test takes a good archive, plain and then with a
 * password, from listing to unpacking. The second hands one reader bad names, a link, a tight size
 * limit and broken bytes. It looks for the output folder after a refusal, because entries have to
 * be checked before the first one is written.
 */
#include "engine/base/archive.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <zip.h>

#include "engine/base/files.h"
#include "engine/base/text.h"
#include "support/temporary_folder.h"

namespace engine {

TEST(Archive, UnpacksInOrderOverOldFiles) {
    for (std::string password : {"", "secret"}) {
        TemporaryFolder folder;
        std::string path = folder.path + "/new/a.zip";
        // The names are out of alphabetical order on purpose, so entry 0 being z/last.lua shows
        // that the archive's own order is kept.
        ASSERT_TRUE(WriteZip(path, {{"z/last.lua", "return 1"}, {"a.lua", std::string(100000, 'a')}, {"empty/", ""}},
                             password));
        WriteFile(folder.path + "/out/a.lua", "old");
        ZipReader zip;
        ASSERT_TRUE(zip.OpenMemory(*ReadFile(path), "a.zip", password)) << zip.Error();
        ASSERT_EQ(zip.Entries().size(), 3u);
        EXPECT_EQ(zip.Entries()[0].name, "z/last.lua");
        EXPECT_FALSE(zip.Extract(0)) << "not prepared";
        EXPECT_TRUE(zip.ExtractAll(folder.path + "/out")) << zip.Error();
        EXPECT_EQ(ReadFile(folder.path + "/out/z/last.lua"), "return 1");
        EXPECT_EQ(FileSize(folder.path + "/out/a.lua"), 100000);
        EXPECT_TRUE(FolderExists(folder.path + "/out/empty"));
        std::string data;
        // Entry 1 unpacks to 100000 bytes, so this limit is one byte too small.
        EXPECT_FALSE(zip.Read(1, data, 99999));
        if (password.empty()) continue;
        // Opening succeeds even with a wrong password, because a zip's list of names isn't
        // encrypted; only reading an entry needs the right one.
        ASSERT_TRUE(zip.OpenFile(path, "wrong"));
        EXPECT_FALSE(zip.Read(0, data));
        EXPECT_EQ(zip.Error().find("secret"), std::string::npos);
    }
}

TEST(Archive, RefusesHostileAndDamagedArchivesBeforeWriting) {
    TemporaryFolder folder;
    std::string path = folder.path + "/a.zip", out = folder.path + "/out";
    ZipReader zip;
    for (auto name : {"../evil", "/evil", "a/../../evil", "..\\evil"}) {
        // The good entry stands first, so a reader that checked each name only as it wrote would
        // already have made the folder.
        ASSERT_TRUE(WriteZip(path, {{"good", "1"}, {name, "2"}}));
        ASSERT_TRUE(zip.OpenFile(path));
        EXPECT_FALSE(zip.ExtractAll(out)) << name;
        EXPECT_FALSE(FolderExists(out));
    }
    ASSERT_TRUE(WriteZip(path, {{"link", "/etc"}}));
    zip_t* raw = zip_open(path.c_str(), 0, nullptr);
    // A Unix mode sits in the upper 16 bits of the attributes. This turns entry 0 into a symbolic
    // link whose target is its content, /etc.
    zip_file_set_external_attributes(raw, 0, 0, ZIP_OPSYS_UNIX, zip_uint32_t(S_IFLNK | 0777) << 16);
    ASSERT_EQ(zip_close(raw), 0);
    ASSERT_TRUE(zip.OpenFile(path));
    EXPECT_FALSE(zip.ExtractAll(out));

    ASSERT_TRUE(WriteZip(path, {{"a", std::string(5000, 'a')}, {"b", std::string(5000, 'b')}}));
    ASSERT_TRUE(zip.OpenFile(path));
    // The limit counts all entries together: 5000 + 5000 is refused at 9999 and taken at 10000,
    // though each entry alone would fit.
    EXPECT_FALSE(zip.ExtractAll(out, {.bytes = 9999}));
    EXPECT_FALSE(FolderExists(out));
    EXPECT_TRUE(zip.ExtractAll(out, {.bytes = 10000}));

    std::string whole = *ReadFile(path);
    // A zip keeps its directory at the end, so the first half has none.
    EXPECT_FALSE(zip.OpenMemory(whole.substr(0, whole.size() / 2), "half"));
    EXPECT_TRUE(zip.Error().starts_with("half: ")) << zip.Error();
    whole[40] ^= 0x55;  // inside the first entry's data
    // Either step may notice the damage; the test only asks that it doesn't pass both.
    EXPECT_FALSE(zip.OpenMemory(whole, "damaged") && zip.ExtractAll(out));
    EXPECT_FALSE(zip.OpenFile(folder.path + "/none"));
    EXPECT_TRUE(WriteZip(path, {}));
    EXPECT_TRUE(zip.OpenFile(path)) << zip.Error();
}
}  // namespace engine

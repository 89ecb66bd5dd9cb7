/*
 * Exercises reading, writing, listing, deleting and path joining on real temporary folders. The
 * first test makes a write fail halfway and checks that the old content survives with no
 * leftovers. The others place a link and hostile names where a careless function would leave the
 * folder.
 */
#include "engine/base/files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

#include "support/temporary_folder.h"

namespace engine {

TEST(Files, WriteReplacesWholeFilesOnly) {
    TemporaryFolder folder;
    std::string path = folder.path + "/a/b/c.txt";
    EXPECT_FALSE(ReadFile(path));
    EXPECT_TRUE(WriteFile("file://" + path, std::string_view("x\0y", 3)));
    EXPECT_EQ(ReadFile(path), std::string("x\0y", 3));
    EXPECT_EQ(FileSize(path), 3);
    EXPECT_FALSE(WriteFile(folder.path + "/a/b", "a folder stands there"));
    EXPECT_FALSE(ReadFile(folder.path + "/a"));

    // A full disk: the limit on a file's size makes the write fall short.
    rlimit old, tight;
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered. Keeping the hard one lets the old limit be set again below.
    tight = {1000, old.rlim_max};
    // SIGXFSZ would end the process by default; when it is ignored, the write fails with an error
    // instead.
    auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tight);
    // The results are only stored here and checked later, because the limit holds for every file
    // this process writes, the test's own output included.
    bool written = WriteFile(path, std::string(5000, 'n'));
    bool appended = AppendFile(path, std::string(5000, 'n'));
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(written);
    EXPECT_FALSE(appended);
    // The append had room for 997 more bytes, so a part that was written has to be taken back.
    EXPECT_EQ(ReadFile(path), std::string("x\0y", 3));
    EXPECT_EQ(ListFiles(folder.path), std::vector<std::string>{"a/b/c.txt"});  // nothing is left beside it

    EXPECT_TRUE(AppendFile(path, "z"));
    EXPECT_TRUE(CopyFile(path, folder.path + "/new/copy"));
    EXPECT_EQ(ReadFile(folder.path + "/new/copy"), std::string("x\0yz", 4));
    EXPECT_GT(FreeSpace(folder.path + "/not/yet"), 0);
}

TEST(Files, ListingAndDeletingStayInsideTheFolder) {
    TemporaryFolder folder, other;
    WriteFile(other.path + "/precious", "1");
    for (auto name : {"/b/2", "/b/1", "/a", "/b/c/3"}) WriteFile(folder.path + name, name);
    // The link leads to another folder. It is listed as a single name and its content isn't
    // walked.
    ASSERT_EQ(symlink(other.path.c_str(), (folder.path + "/link").c_str()), 0);
    EXPECT_EQ(ListFiles(folder.path), (std::vector<std::string>{"a", "b/1", "b/2", "b/c/3", "link"}));
    EXPECT_EQ(ListFiles(folder.path, false), (std::vector<std::string>{"a", "link"}));
    EXPECT_EQ(ListFolders(folder.path, true), (std::vector<std::string>{"b", "b/c"}));
    // With a slash at the end the system would follow the link, but only the link itself may go.
    EXPECT_TRUE(Delete(folder.path + "/link/"));
    EXPECT_TRUE(Delete(folder.path));
    EXPECT_FALSE(FolderExists(folder.path));
    // Deleting what is already gone counts as success.
    EXPECT_TRUE(Delete(folder.path));
    EXPECT_TRUE(FileExists(other.path + "/precious"));
}

TEST(Files, NamesFromOutsideStayBelowTheFolder) {
    for (std::string bad : {std::string(), std::string("/etc/passwd"), std::string("a/../../b"), std::string(".."),
                            std::string("a\0b", 3), std::string("."), std::string("./")})
        EXPECT_FALSE(SafeJoin("/data", bad)) << bad;
    // Only a part that is exactly two dots climbs; b..c and ..d are ordinary names. Empty parts
    // and single dots drop out.
    EXPECT_EQ(SafeJoin("/data/", "a//./b..c/..d"), "/data/a/b..c/..d");
    EXPECT_EQ(SafeJoin("", "a"), "a");
    EXPECT_EQ(FolderOf("a/b/c.txt"), "a/b");
    // The dot belongs to the folder's name, so the file has no extension.
    EXPECT_EQ(ExtensionOf("a.b/c"), "");
}
}  // namespace engine

#include "update/file_list.h"

#include <gmock/gmock.h>

namespace ZQ::Mgr {

TEST(FileLists, ReadTheSameHoweverTheyAreWritten) {
    const char* plain = R"({"b":{"md5":"1","size":2},"a":{"size":3,"md5":""},"b":{"md5":"9","size":8}})";
    for (const char* text : {plain, R"( { "b" : {"md5":"1","size":2, "more": [1]} , "a": {"md5":"","size":3.0},
                                        "\u0062": {"md5":"9","size":8} } )"}) {
        const FileList list = FileList::Parse(text, "list");
        EXPECT_EQ(list.Text(), R"({"b":{"md5":"9","size":8},"a":{"md5":"","size":3}})");
        EXPECT_TRUE(list.Has("b", "9"));
        EXPECT_FALSE(list.Has("b", "1"));
    }
    EXPECT_EQ(FileList::Parse("null", "list").Count(), 0u);
    for (const char* broken : {"{", R"({"a":{"md5":"1","size":2},})", R"({"a":{"md5":"1","size":02}})", "[]", "{} x"})
        EXPECT_THROW(FileList::Parse(broken, "list"), engine::JsonError) << broken;
}

TEST(FileLists, KeepTheirOrderThroughChanges) {
    FileList list;
    for (int i = 0; i < 1000; ++i) list.Set(std::to_string(i), {"x", i});
    for (int i = 0; i < 1000; ++i)
        if (i % 3) list.Remove(std::to_string(i));
    EXPECT_EQ(list.Count(), 334u);
    EXPECT_FALSE(list.Add("999", {"y", 1}));
    EXPECT_TRUE(list.Add("998", {"y", 1}));
    list.Set("999", {std::nullopt, 5});
    const FileList copy = list;
    list.Clear();
    EXPECT_FALSE(list.Has("999"));
    EXPECT_EQ(copy.Find("999"), ResFilesInfo(std::nullopt, 5));
    EXPECT_EQ(copy.Find("998")->md5, "y");
    EXPECT_EQ(copy.Snapshot()[1].first, "3");
    EXPECT_FALSE(copy.Has("1"));
}

TEST(FileLists, OfServersNameOnlyFilesBelowTheirFolder) {
    const FileList list = FileList::FromServer(
        R"({"ui/a.bundle":{"md5":"1","size":1},"../x":{"md5":"1","size":1},"/x":{"md5":"1","size":1},"":{"md5":"1","size":1},
            "a//b":{"md5":"1","size":1},"a\\b":{"md5":"1","size":1},"a\"b":{"md5":"1","size":1},"a\nb":{"md5":"1","size":1},
            "neg":{"md5":"1","size":-1}, "图.png":{"md5":"1","size":1}})",
        "list");
    EXPECT_EQ(list.Count(), 2u);
    EXPECT_TRUE(list.Has("图.png"));
}
}  // namespace ZQ::Mgr

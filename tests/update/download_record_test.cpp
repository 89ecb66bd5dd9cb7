#include "update/download_record.h"

#include <gmock/gmock.h>

#include <thread>

#include "support/game_test.h"
#include "update/resource_version.h"

namespace ZQ::Mgr {
using testing::ElementsAre;
using testing::HasSubstr;

class Records : public testing::Test {
protected:
    Records() {
        engine::TheFolders().data = game.folder.path + "/data";
        engine::TheFolders().package = game.folder.path + "/package";
    }
    void Run(engine::Routine routine) {
        auto run = game.Add("ZQ.Mgr.AsyncRequestManager")->StartRoutine(routine);
        for (int i = 0; i < 5000 && !run->Done(); ++i) {
            game.Frames(1, 0);
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        ASSERT_TRUE(run->Done());
    }
    std::string File(const std::string& name) {
        return engine::ReadFile(game.folder.path + "/data/" + name).value_or("-");
    }
    void Put(const std::string& name, const std::string& text) {
        engine::WriteFile(game.folder.path + "/data/" + name, text);
    }
    GameTest game;
};

TEST_F(Records, FinishedDownloadsSurviveACrash) {
    OtherResourcesSaveInfo record;
    Run(record.InitLocalInfoDic(true));
    record.WriteTmpInfo("ui/a.bundle", {"x", 3});
    record.WriteTmpInfo("ui/a.bundle", {"y", 4});
    EXPECT_EQ(File("STAB/tmpDownloadResFile.json"),
              "\"ui/a.bundle\":{\"md5\":\"x\",\"size\":3},\n\"ui/a.bundle\":{\"md5\":\"y\",\"size\":4},\n");
    EXPECT_EQ(File("STAB/downloadResFile.json"), "-");
    // Nothing was saved: the next start finds the lines.
    OtherResourcesSaveInfo again;
    Run(again.InitLocalInfoDic(true));
    EXPECT_TRUE(again.JudgeResFileInDic("ui/a.bundle", "y"));
    EXPECT_FALSE(again.JudgeResFileInDic("ui/a.bundle", "x"));
    EXPECT_EQ(File("STAB/downloadResFile.json"), R"({"ui/a.bundle":{"md5":"y","size":4}})");
    EXPECT_EQ(File("STAB/tmpDownloadResFile.json"), "");
    again.RemoveLocalInfo("ui/a.bundle");
    EXPECT_FALSE(again.ContainsFile("ui/a.bundle"));
    again.localInfo.Set("z", {"1", 1});
    again.localInfo.Set("b", {"2", 2});
    again.SavaLocalInfoJson();
    EXPECT_EQ(File("STAB/downloadResFile.json"), R"({"z":{"md5":"1","size":1},"b":{"md5":"2","size":2}})")
        << "in its order";
}

TEST_F(Records, MergesAndDamagedFiles) {
    const char* line = "\"a\":{\"md5\":\"x\",\"size\":3},\n";
    const char* main = R"({"a":{"md5":"y","size":2},"b":{"md5":"z","size":1}})";
    struct Case {
        std::string lines, main, merged;
        bool cover;
    } cases[] = {
        {line, main, R"({"a":{"md5":"x","size":3},"b":{"md5":"z","size":1}})", true},
        {line, main, main, false},
        {"", main, main, true},
        {std::string(line) + "\"b\":{\"md5\":\"q", main, main, true},  // cut in the middle: all lines go
        {"\n", main, main, true},
        {line, "{\"a\":{\"md5", R"({"a":{"md5":"x","size":3}})", true},
    };
    for (auto& [lines, before, merged, cover] : cases) {
        CommonResourcesSaveInfo record;
        Run(record.InitLocalInfoDic(true));
        Put("Common/downloadResFile.json", before);
        Put("Common/tmpDownloadResFile.json", lines);
        record.MergeDownloadResFile(cover);
        EXPECT_EQ(File("Common/downloadResFile.json"), merged) << lines;
        EXPECT_EQ(File("Common/tmpDownloadResFile.json"), "");
        engine::Delete(game.folder.path + "/data/Common");
    }
}

TEST_F(Records, WhatCantBeSavedNowIsSavedLater) {
    OtherResourcesSaveInfo record;
    Run(record.InitLocalInfoDic(true));
    record.WriteTmpInfo("a", {"x", 3});
    Put("STAB/downloadResFile.json/in the way", "");  // a full or read-only disk does the same
    game.Logged();
    record.SavaLocalInfoJson();
    record.MergeDownloadResFile(true);
    EXPECT_THAT(game.Logged(engine::LogLevel::Error),
                ElementsAre(HasSubstr("downloadResFile.json Error!"), HasSubstr("downloadResFile.json Error!")));
    EXPECT_TRUE(record.JudgeResFileInDic("a", "x"));
    engine::Delete(game.folder.path + "/data/STAB/downloadResFile.json");
    OtherResourcesSaveInfo again;
    Run(again.InitLocalInfoDic(true));
    EXPECT_TRUE(again.JudgeResFileInDic("a", "x"));
}

TEST_F(Records, AllFourStartFromTheirFolders) {
    engine::WriteFile(game.folder.path + "/package/res_files.json", R"({"ui.bundle":{"md5":"a","size":1}})");
    Put("TMP/bundles/ui/a.bundle", "x");
    Put("Common/downloadResFile.json", "no list");
    DownloadRecords records;
    Run(records.Init());
    EXPECT_TRUE(records.saResourcesSaveInfo.JudgeResFileInDic("ui.bundle", "a"));
    EXPECT_TRUE(records.tmpResourcesSaveInfo.ContainsFile("ui/a.bundle"));
    EXPECT_EQ(records.tmpResourcesSaveInfo.localInfo.Count(), 1u);
    EXPECT_EQ(records.commonResourcesSaveInfo.localInfo.Count(), 0u);
    EXPECT_THAT(game.Logged(engine::LogLevel::Error), ElementsAre(HasSubstr("Common/downloadResFile.json:1:")));
}

TEST_F(Records, DownloadsOnSeveralThreadsWriteWholeLines) {
    CommonResourcesSaveInfo record;
    Run(record.InitLocalInfoDic(true));
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 50; ++i) {
                record.WriteTmpInfo(engine::Print("{}/{}", t, i), {"m", i});
                record.ContainsFile("0/1");
            }
        });
    for (auto& thread : threads) thread.join();
    CommonResourcesSaveInfo again;
    Run(again.InitLocalInfoDic(true));
    EXPECT_EQ(again.localInfo.Count(), 200u);
}

TEST_F(Records, VersionsAndPatchesAsJson) {
    std::string text =
        R"({"buildJob":"demo","buildVer":"100","resVer":1,"restempVer":0,"buildResTemp":false,)"
        R"("patchList":[{"buildJob":"","buildVer":"101","size":1.5,"md5":"","resVer":2,"restempVer":0,"buildResTemp":true,"patchType":3,"updateType":2}],)"
        R"("patchFiles":{"b":{"md5":"x","size":1},"a":{"md5":null,"size":0}},"exFiles":{}})";
    auto version = ReadRecord<ResVersion>(engine::Json::Parse(text, "res_info.json"));
    EXPECT_EQ(version.patchList[0].patchType, PatchType::Pre);
    EXPECT_EQ(version.patchList[0].updateType, PatchUpdateType::Slience);
    EXPECT_EQ(version.patchFiles.Find("a")->md5, std::nullopt);
    EXPECT_EQ(WriteRecord(version).Compact(), text);
}
}  // namespace ZQ::Mgr

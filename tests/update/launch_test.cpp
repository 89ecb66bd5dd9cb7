/*
 * Drives the updaters from the reading of the configuration to the files in the data folder,
 * against a local web server. The fixture's tests prepare package and server files, then call
 * Update or single updater routines, and check the files left behind, the requests that the server
 * counted and the fields of the updaters. Several of them call Update more than once, so a later
 * pass starts from the files and versions that an earlier one wrote, and the order of the steps is
 * part of the test. The last test needs no server and feeds the message model directly.
 */
#include "core/game_const.h"
#include "update/update_world.h"

namespace ZQ::Mgr {
using testing::HasSubstr;
using testing::Not;
using Utility::PUtilState;
using Utility::PVersion;

TEST_F(UpdateWorld, TheConfigurationComesFromWhereThePackageSays) {
    // Two entries name 1.0.0 and the later one wins, so BETA is expected and not TEST; the entry x
    // has no equals sign and is passed over. The folder is in lower case in the name beta.json but
    // keeps its capitals in the patch address.
    Web("cfg/update_android/vercfg.json", R"({"default_folder":"STAB","version_folder":"x|1.0.0=TEST|1.0.0=BETA"})");
    Web("cfg/update_android/beta.json",
        R"({"enableUpdater":true,"appVersion":"7","serverListSwitch":2,"serverListURL":"a","serverListURL2":"b"})");
    Run(handler->Initialize(nullptr));
    EXPECT_TRUE(handler->enableUpdater());
    // serverListSwitch is 2, which selects serverListURL2 and so "b" instead of "a".
    EXPECT_EQ(handler->serverListURL(), "b");
    EXPECT_EQ(PVersion::serverBuildVer, "7");
    handler->InitPackageVersion();
    EXPECT_THAT(handler->pkgPatchURL(), testing::EndsWith("BETA/7/patchinfo/"));

    // What was chosen once stays.
    Web("cfg/update_android/vercfg.json", R"({"default_folder":"STAB","version_folder":""})");
    Run(handler->Initialize(nullptr));
    // One request for each of the two Initialize calls. If the folder were chosen anew, the second
    // would ask for stab.json and the count would stay at 1.
    EXPECT_EQ(server.Count("/cfg/update_android/beta.json"), 2);

    // An update_temp.json in the data folder takes the place of the server's configuration. The
    // length of the request log is noted first, so that even a single request would show.
    engine::WriteFile(engine::TheFolders().data + "/update_temp.json", R"({"enableUpdater":false,"appVersion":"own"})");
    const size_t asked = server.Log().size();
    Run(handler->Initialize(nullptr));
    EXPECT_EQ(PUtilState::appVersion, "own");
    EXPECT_FALSE(handler->enableUpdater());
    EXPECT_EQ(server.Log().size(), asked);
}

TEST_F(UpdateWorld, WithoutASoundConfigurationUpdatingIsOff) {
    ShipScripts({{"main.lua", "return 1"}});
    const std::string own = engine::TheFolders().data + "/update_temp.json";
    // A text that is no JSON, an array that is cut off, and valid JSON that is a string and no
    // object: successful parsing alone is not enough.
    for (const char* broken : {"<html>", "[1,2", "\"text\""}) {
        engine::WriteFile(own, broken);
        Run(handler->Initialize(nullptr));
        EXPECT_FALSE(handler->enableUpdater()) << broken;
    }
    // With this file still there, the missing update.txt would not be what is tested.
    engine::Delete(own);
    engine::Delete(engine::TheFolders().package + "/update.txt");
    Update(true);
    EXPECT_FALSE(handler->enableUpdater());
    // The scripts of the package are unpacked even when no configuration could be had.
    EXPECT_EQ(Data("STAB/lua/main.lua"), "return 1");
}

TEST_F(UpdateWorld, ARedirectReplacesTheConfiguration) {
    // Configure has already written appVersion 100 ahead of these members, so 200 can only come
    // from Other.json.
    Configure(R"("appVersion":"1.0.0","redirectUrl":")" + server.Address() + R"(/Other.json")");
    Web("Other.json", R"({"enableUpdater":true,"appVersion":"200"})");
    Run(handler->Initialize(nullptr));
    EXPECT_EQ(PVersion::serverBuildVer, "200");
}

TEST_F(UpdateWorld, ScriptsAreUnpackedThenBroughtUpToDate) {
    ShipScripts({{"main.lua", "1"}, {"ui/bag.lua", "old"}});
    Update(true);
    EXPECT_EQ(Data("STAB/lua/ui/bag.lua"), "old");
    EXPECT_EQ(server.Count("/res/STAB/100/patchlua/lua64_files.json"), 0) << "equal versions need no list";

    // The package has luaVer 1, so 2 makes the scripts outdated, while resVersion 1 keeps the
    // bundles out of the test.
    Configure(R"("luaVersion":2,"resVersion":1)");
    ServeScripts({{"main.lua", "1"}, {"ui/bag.lua", "new!"}, {"ui/map.lua", "map"}});
    Update(true);
    EXPECT_EQ(Data("STAB/lua/ui/bag.lua"), "new!");
    EXPECT_EQ(Data("STAB/lua/ui/map.lua"), "map");
    // main.lua has the same text in package and list, hence the same MD5 and size, and is not
    // fetched.
    EXPECT_EQ(server.Count("/res/STAB/100/patchlua/lua64patch/main.lua"), 0);
    EXPECT_THAT(Data("STAB/lua_info.json"), HasSubstr("\"luaVer\":1")) << "a launch saves no version";

    // The next one knows what is there, from the lines beside the list; the update in the game saves the version.
    Update(false);
    // The launch left luaVer at 1, so this pass compares again; the count stays at 1 because the
    // file fetched before is recognised.
    EXPECT_EQ(server.Count("/res/STAB/100/patchlua/lua64patch/ui/bag.lua"), 1);
    EXPECT_THAT(Data("STAB/lua_info.json"), HasSubstr("\"luaVer\":2"));
    EXPECT_THAT(Data("STAB/lua/lua64_files.json"), HasSubstr("ui/map.lua"));
    // Empty, not "-": the lines have been merged into the list, and their file remains without
    // content.
    EXPECT_EQ(Data("STAB/tmpDownloadLuaFile.json"), "");
}

TEST_F(UpdateWorld, AnotherPackageBringsItsScripts) {
    // gone.lua is empty on purpose: Data gives "" while it exists and "-" once it is gone, so the
    // check below can tell the two apart.
    ShipScripts({{"main.lua", "first"}, {"gone.lua", ""}});
    Update(true);
    ShipScripts({{"main.lua", "second"}});
    // What an interrupted unpacking leaves in lua.new must not get into the scripts of the next
    // one.
    engine::WriteFile(engine::TheFolders().data + "/STAB/lua.new/half.lua", "cut off");
    Update(true);
    EXPECT_EQ(Data("STAB/lua/main.lua"), "second");
    EXPECT_EQ(Data("STAB/lua/gone.lua"), "-");
    EXPECT_EQ(Data("STAB/lua/half.lua"), "-");

    // Not when an update has brought later ones.
    engine::WriteFile(engine::TheFolders().data + "/STAB/lua_info.json", R"({"luaVer":5})");
    ShipScripts({{"main.lua", "third"}});
    // The data folder now records version 5 against the package's 1, so the third archive is not
    // unpacked.
    Run(LuaUpdater::instance()->PreUnZipLua());
    EXPECT_EQ(Data("STAB/lua/main.lua"), "second");
}

TEST_F(UpdateWorld, WhatIsDamagedIsMendedAfterAStartThatFailed) {
    const auto damage = [](const std::string& name) {
        const std::string path = engine::TheFolders().data + "/" + name;
        std::string text = engine::ReadFile(path).value();
        // Flips the lowest bit of the middle byte: "return 1" has 8 characters, and the r at index
        // 4 becomes s, giving "retusn 1". A comparison of sizes would not notice.
        text[text.size() / 2] ^= 1;  // its size stays
        engine::WriteFile(path, text);
    };
    ShipScripts({{"main.lua", "return 1"}, {"ui/bag.lua", "old"}});
    Configure(R"("luaVersion":2,"resVersion":2)");
    ServeScripts({{"main.lua", "return 1"}, {"ui/bag.lua", "new"}});
    ServeBundles({{"bundles", "12345"}});
    // Stands for a file that no list names; the repair has to leave it alone.
    engine::WriteFile(engine::TheFolders().data + "/bag of the player", "full");
    Update(false);  // all versions are those of the server: by themselves they are no reason to ask it
    // The list itself is damaged too, so it cannot be taken at its word when the files are
    // checked.
    for (const char* name : {"main.lua", "ui/bag.lua", "lua64_files.json"}) {
        damage(std::string("STAB/lua/") + name);
        // Begin without End before the Update is what a start that never got through looks like;
        // End comes only after the files have been checked.
        StartTrial::Begin();
        Update(true);
        EXPECT_EQ(Data("STAB/lua/main.lua"), "return 1") << name;
        EXPECT_EQ(Data("STAB/lua/ui/bag.lua"), "new") << name;
        StartTrial::End();
        Update(false);
    }
    damage("STAB/bundles/bundles");
    StartTrial::Begin();
    TargetResourcesUpdater::Instance()->isInit = false;  // another run
    Update(true);
    EXPECT_EQ(Data("STAB/bundles/bundles"), "12345");
    EXPECT_EQ(Data("bag of the player"), "full");
    StartTrial::End();
    EXPECT_FALSE(StartTrial::LastOneFailed());
    StartTrial::Fail();
    // End does not wipe out a Fail that came before it, so the failure is still reported.
    StartTrial::End();
    EXPECT_TRUE(StartTrial::LastOneFailed());
    StartTrial::Begin();
}

TEST_F(UpdateWorld, AFullDiskLosesNoRecordOfScripts) {
    ShipScripts({{"main.lua", "old"}});
    Configure(R"("luaVersion":2,"resVersion":1)");
    ServeScripts({{"main.lua", "new"}});
    Update(true);
    const std::string list = engine::TheFolders().data + "/STAB/lua/lua64_files.json",
                      lines = "STAB/tmpDownloadLuaFile.json";
    // A launch leaves its downloads in the lines file without merging them, so main.lua is
    // recorded there.
    const std::string before = Data(lines);
    EXPECT_THAT(before, HasSubstr("main.lua"));
    engine::Delete(list);
    // Writing below the list's own path makes that path a folder, so the list cannot be written as
    // a file.
    engine::WriteFile(list + "/in the way", "");  // a full or read-only disk does the same
    LuaUpdater::instance()->SavaLocalInfoJson();
    LuaUpdater::instance()->MergeDownloadResFile();
    // The lines may be emptied only after the list is written; otherwise the record of main.lua
    // would be in neither.
    EXPECT_EQ(Data(lines), before);
    engine::Delete(list);
    LuaUpdater::instance()->MergeDownloadResFile();
    EXPECT_THAT(engine::ReadFile(list).value(), HasSubstr("main.lua"));
    EXPECT_EQ(Data(lines), "");
}

TEST_F(UpdateWorld, WhatAScriptSetLeadsNobodyOutOfTheGame) {
    ShipScripts({{"main.lua", "1"}});
    const std::string own = game.folder.path + "/the player's own";
    engine::WriteFile(own, "letters");
    auto* updater = LuaUpdater::instance();
    // Points the updater at a file outside the data folder and keeps the real path, which is put
    // back after the attempt to save.
    const std::string list = std::exchange(updater->downloadedLuaFilePath, own);
    updater->SavaLocalInfoJson();
    updater->downloadedLuaFilePath = list;
    updater->tmpDownloadResPath = own;
    Run(updater->PreUnZipLua());  // takes the old lines away
    EXPECT_THROW(updater->WriteTmpDownLoadFileInfo("main.lua", {"x", 1}), std::system_error);
    // One check covers three attempts: saving the list, removing the old lines and appending a
    // line. The append alone reports its refusal by throwing.
    EXPECT_EQ(engine::ReadFile(own), "letters");
}

TEST_F(UpdateWorld, DamagedScriptsNeverTakeTheirPlace) {
    ShipScripts({{"main.lua", "whole"}});
    Configure(R"("luaVersion":2,"resVersion":1)");
    // One name climbs out of the folder and one starts at the root. Neither may be requested, as
    // the loop over the log checks at the end.
    ServeScripts({{"main.lua", "good!"}, {"../../evil.lua", "x"}, {"/etc/evil.lua", "x"}});
    const std::string path = "/res/STAB/100/patchlua/lua64patch/main.lua";
    int tries = 0;
    server.Handle(path, [&](const HttpSeen&) {
        // In turn: a server error, a text of the right size 5 with the wrong MD5, the right text
        // cut after 3 bytes, and the whole file.
        const HttpAnswer answers[] = {
            {.status = 500}, {.body = "evil!"}, {.body = "good!", .cutAfter = 3}, {.body = "good!"}};
        // Runs inside the server's handler, so it proves at every request that the old script is
        // still in place while the new one is on its way.
        EXPECT_EQ(Data("STAB/lua/main.lua"), "whole");
        // The index runs 0, 1, 2, 3 and then stays at 3, so a further request would get the good
        // file again and show up in tries.
        return answers[std::min(tries++, 3)];
    });
    Update(true);
    EXPECT_EQ(tries, 4);
    EXPECT_EQ(Data("STAB/lua/main.lua"), "good!");
    // Four tries for one file count as one download.
    EXPECT_EQ(LuaUpdater::instance()->downloadCount, 1);
    for (auto& seen : server.Log()) EXPECT_THAT(seen.path, Not(HasSubstr("evil")));
}

TEST_F(UpdateWorld, BundlesArriveCheckedAndRecorded) {
    Shipped("res_files.json", ListOf({{"ui/shipped.bundle", "s"}}));
    Shipped("res_files_diff_info.json", ListOf({{"common.bundle", "c"}}));
    Configure(R"("luaVersion":1,"resVersion":2)");
    // The # in the last name would begin the fragment of an address, so that file arrives only if
    // the request escapes it.
    ServeBundles({{"ui/shipped.bundle", "s"},
                  {"common.bundle", "c"},
                  {"ui/new.bundle", "12345"},
                  {"ui/none.bundle", "n"},
                  {"level/plain#4_4.bundle", "p"}});
    server.Script("/res/STAB/100/patchinfo/SmallBundles/ui/none.bundle", {.status = 404});
    // Twice 4 of the 5 bytes; the request after these gets the whole file from the web folder.
    server.Script("/res/STAB/100/patchinfo/SmallBundles/ui/new.bundle", {.body = "1234", .times = 2});
    Update(false);
    EXPECT_EQ(Data("Common/bundles/common.bundle"), "c");
    EXPECT_EQ(Data("STAB/bundles/ui/new.bundle"), "12345");
    EXPECT_EQ(Data("STAB/bundles/level/plain#4_4.bundle"), "p");
    // Five are listed and ui/shipped.bundle is already in the package, which leaves 4. The missing
    // one is counted but not recorded, as the checks below show.
    EXPECT_EQ(ResourcesUpdater::instance()->downloadCount, 4) << "one that the server lacks counts as done";
    EXPECT_THAT(Data("STAB/downloadResFile.json"), HasSubstr("ui/new.bundle"));
    EXPECT_THAT(Data("STAB/downloadResFile.json"), Not(HasSubstr("none")));
    EXPECT_THAT(Data("STAB/res_info.json"), HasSubstr("\"resVer\":2"));
    EXPECT_EQ(server.Count("/res/STAB/100/patchinfo/SmallBundles/ui/shipped.bundle"), 0);
}

TEST_F(UpdateWorld, AtTheLaunchTheBarAloneMoves) {
    Configure(R"("luaVersion":1,"resVersion":2)");
    ServeBundles({{"ui/new.bundle", "12345"}});
    Update(true);
    EXPECT_EQ(Data("STAB/bundles/ui/new.bundle"), "12345");
    EXPECT_EQ(model->progress(), 1);
    // The text looked for is the file count, which the message does contain when isPreLoad is
    // false.
    EXPECT_THAT(model->importentMessage(), Not(HasSubstr("文件个数")));
}

TEST_F(UpdateWorld, AScriptFetchesAFile) {
    Update(true);
    Web("face.bundle", "12345");
    game.Add("ZQ.Mgr.LuaManager");
    game.Lua().DoString("address, folder = '" + server.Address() + "/face.bundle', '" + engine::TheFolders().data +
                        "'");
    game.Lua().DoString(R"(
        job = ZQ.Mgr.ThreadEvent()
        job.fileUrl, job.filePath = address, folder .. "/STAB/bundles/face.bundle"
        job.fileKVP = { "face.bundle", { md5 = "x", size = 5 } }
        ZQ.Mgr.ResourcesUpdater.instance:StartWebClientDownLoad(job))");
    // Waits about two seconds at least before giving up and runs no frames, so the download has to
    // finish without the frame loop. The md5 "x" does not fit the content, and the file is
    // expected all the same.
    for (int i = 0; i < 2000 && Data("STAB/bundles/face.bundle") == "-"; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(Data("STAB/bundles/face.bundle"), "12345");
    EXPECT_EQ(game.Lua().DoString("return job.fileKVP[1] .. job.fileKVP[2].md5 .. job.fileKVP[2].size")[0].Text(),
              "face.bundlex5");
}

TEST_F(UpdateWorld, PatchesOfABasePackage) {
    Shipped("version.json", R"({"buildJob":"demo","buildVer":"100","isBase":true,"oldBuildVer":"100"})");
    const std::string info = "res/STAB/100/patchinfo/";
    // Patch a is to be installed at once, b has another patchType and is only fetched ahead, and
    // the name ../c would lead out of the folder.
    Web(info + "patch_list.json", R"([{"buildVer":"a","resVer":2,"patchType":1,"updateType":3},
        {"buildVer":"b","resVer":3,"patchType":3,"updateType":1},{"buildVer":"../c","resVer":4,"patchType":1}])");
    // An empty md5 with size 0 marks a file to delete, so old.bundle has to disappear.
    Web(info + "res_a/diff_info.json", R"({"ui/a.bundle":{"md5":"x","size":3},"old.bundle":{"md5":"","size":0}})");
    Web(info + "res_a/ui/a.bundle", "abc");
    Web(info + "res_b/diff_info.json", R"({"b.bundle":{"md5":"y","size":1}})");
    Web(info + "res_b/b.bundle", "b");
    engine::WriteFile(engine::TheFolders().data + "/bundles/old.bundle", "old");
    Update(true);
    auto* updater = ResourcesUpdater::instance();
    EXPECT_EQ(updater->updateType, PatchUpdateType::Force);
    EXPECT_EQ(Data("bundles/ui/a.bundle"), "abc");
    EXPECT_EQ(Data("bundles/old.bundle"), "-");
    EXPECT_TRUE(updater->resVer.patchFiles.Has("ui/a.bundle"));
    EXPECT_FALSE(engine::FolderExists(engine::TheFolders().data + "/patch/res/a"));

    // Fetched ahead, it waits in its folder until the server releases it.
    Run(updater->ResPreloadRoutine());
    EXPECT_EQ(Data("bundles/b.bundle"), "-");
    Web(info + "patch_list.json", R"([{"buildVer":"b","resVer":3,"patchType":1,"updateType":1}])");
    Update(true);
    EXPECT_EQ(Data("bundles/b.bundle"), "b");
    // Still 1: the file was taken from the folder where it waited and not fetched again.
    EXPECT_EQ(server.Count("/" + info + "res_b/b.bundle"), 1);
    // Patch a stays recorded although the new list lacks it, and b is added; ../c would have made
    // it three.
    ASSERT_EQ(updater->resVer.patchList.size(), 2u);
    EXPECT_EQ(updater->resVer.patchList[1].patchType, PatchType::Base);
}

TEST(UpdaterTexts, TellHowFarADownloadIs) {
    GameTest game;
    UpdaterUIModel model;
    PUtilState::isPreLoad = false;
    // One byte more than 1 MB, still shown as 1MB; 524288 bytes are 512KB.
    model.PushMessage(UpdaterMessage::StartDownload, 1048577);
    model.UpdateDownloadProgress(524288, 1, 2);
    EXPECT_EQ(model.importentMessage(), "资源更新中 已下载大小512KB/1MB 速度0KB/s 文件个数：1/2个");
    EXPECT_FLOAT_EQ(model.progress(), 524288.0f / 1048577);
    game.Frames(30, 0.05);
    model.UpdateDownloadProgress(2000000, 2, 2);
    // 2000000 of 1048577 would be about 1.9, so the bar is held at 1.
    EXPECT_EQ(model.progress(), 1);
    EXPECT_EQ(model.averageSpeed, 0);
    // The key is the whole text with its placeholders. The translation uses only {3} and {4}, so
    // the other values are dropped.
    Const::GameConst::LANGUAGES = {{"资源更新中 已下载大小{0}/{1} 速度{2}/s 文件个数：{3}/{4}个", "{3} of {4}"}};
    model.UpdateDownloadProgress(2000000, 2, 2);
    EXPECT_EQ(model.importentMessage(), "2 of 2");
    Const::GameConst::LANGUAGES.clear();
    for (const char* error : {"e", "e2"}) {
        model.ReportError(UpdaterErrorType::ParseException, "http://h/a/f.json?v=1",
                          engine::Print("http://h/a/f.json?v=1:1:1: {}", error));
        // The address is shortened to f.json, without path and query. The second error replaces
        // the first one instead of following it.
        EXPECT_EQ(model.importentMessage(),
                  engine::Print("<color=red>ParseException(f.json):f.json:1:1: {}</color>\n", error));
    }
    model.ForgetError();
    // The translated text is back although LANGUAGES is empty by now: it was composed at the
    // update, not at reading.
    EXPECT_EQ(model.importentMessage(), "2 of 2");
    PUtilState::iosIsInShenHe = true;
    EXPECT_EQ(model.importentMessage(), PUtilState::getSHLoadingStr());
    PUtilState::iosIsInShenHe = false;
}
}  // namespace ZQ::Mgr

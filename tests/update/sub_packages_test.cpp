/*
 * Checks the loader that fetches numbered sub-packages while the game runs: their order, stopping
 * and resuming, retries, the speed limit, the filtering of lists and the pictures of players. The
 * fixture configures two packages, serves a list and files for each, and runs a launch before
 * every test, so the loader has its configuration and version records. Wait then runs frames until
 * a condition holds, since the downloads go on beside the test.
 */
#include "core/utility/prefs_util.h"
#include "update/target_resources_updater.h"
#include "update/update_world.h"

namespace ZQ::Mgr {
using testing::HasSubstr;
using testing::Not;
using Utility::PrefsUtil;
using Utility::PUtilState;

class SubPackages : public UpdateWorld {
protected:
    SubPackages() {
        Configure(R"("luaVersion":1,"resVersion":1,"smallPkgCount":2)");
        ShipScripts({{"main.lua", ""}});
        Shipped("res_files.json", "{}");
        ServeBundles({});
        // These are static and would otherwise carry over from the test before; the numbering of
        // packages starts at 1.
        PUtilState::targetABDownloadIndex = 1;
        PUtilState::targetSubpackcageJsonGetDone = PUtilState::isSmallABDownloadFinished = false;
        Serve(1, {{"a.bundle", "aaa"}, {"b.bundle", "bb"}});
        Serve(2, {{"c.bundle", "c"}});
        Update(true);
    }
    void Serve(int number, const std::vector<std::pair<std::string, std::string>>& files) {
        Web(engine::Print("res/STAB/100/patchinfo/res_files_{}.json", number), ListOf(files));
        for (auto& [name, text] : files) Web("res/STAB/100/patchinfo/SmallBundles/" + name, text);
    }
    template <class F>
    bool Wait(F condition, double seconds = 15) {
        // The condition is tested before each round and once more at the end. With one that is
        // never true, Wait serves as a plain pause that keeps the frames running.
        for (int i = 0; i < int(seconds * 1000) && !condition(); ++i) {
            game.Frames(1, 0.001);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return condition();
    }
    TargetResourcesUpdater& loader = *TargetResourcesUpdater::Instance();
};

TEST_F(SubPackages, ArriveOneAfterTheOther) {
    loader.StartSmallBundlesDownload();
    ASSERT_TRUE(Wait([&] { return PUtilState::isSmallABDownloadFinished; }));
    EXPECT_EQ(Data("STAB/bundles/a.bundle") + Data("STAB/bundles/b.bundle") + Data("STAB/bundles/c.bundle"), "aaabbc");
    EXPECT_THAT(Data("STAB/downloadResFile.json"), HasSubstr("c.bundle"));
    EXPECT_EQ(PrefsUtil::GetInt("TargetPackcgeMaxIndex"), 2);
    // One past the last of the two packages, which is why the next start finds nothing to do.
    EXPECT_EQ(PUtilState::targetABDownloadIndex, 3);
    EXPECT_FALSE(loader.HasWorker());
    loader.StartSmallBundlesDownload();  // nothing is left
    EXPECT_EQ(loader.downloadStage, DownloadStage::NotStart);
}

TEST_F(SubPackages, RestAndGoOn) {
    // Keeps the first file under way long enough for the stop to come before the second.
    server.Script("/res/STAB/100/patchinfo/SmallBundles/a.bundle", {.delay = 0.3});
    loader.StartSmallBundlesDownload();
    ASSERT_TRUE(Wait([&] { return loader.downloadStage == DownloadStage::Downloading; }));
    loader.StopSmallBundleDownload();
    // Longer than the delay of 0.3 seconds, so a loader that had not stopped would have asked for
    // b.bundle by now.
    Wait([] { return false; }, 0.8);
    // At most one, as the stop may come before or after the first request.
    EXPECT_LE(server.Count("/res/STAB/100/patchinfo/SmallBundles/a.bundle"), 1);
    EXPECT_EQ(server.Count("/res/STAB/100/patchinfo/SmallBundles/b.bundle"), 0);
    loader.StartSmallBundlesDownload();
    EXPECT_TRUE(Wait([&] { return PUtilState::isSmallABDownloadFinished; }));
}

TEST_F(SubPackages, AFileThatDoesNotComeWholeHoldsUpNothing) {
    const std::string path = "/res/STAB/100/patchinfo/SmallBundles/a.bundle";
    server.Script(path, {.body = "aa", .times = 8});
    loader.StartSmallBundlesDownload();
    ASSERT_TRUE(Wait([&] { return PUtilState::isSmallABDownloadFinished; }));
    // Several tries are made before the package is finished without the file; the 2 of 3 bytes are
    // neither kept nor recorded.
    EXPECT_GE(server.Count(path), 6);
    EXPECT_EQ(Data("STAB/bundles/a.bundle"), "-");
    EXPECT_THAT(Data("STAB/downloadResFile.json"), Not(HasSubstr("a.bundle")));
    // It is asked for again until it is there.
    EXPECT_TRUE(Wait([&] { return Data("STAB/downloadResFile.json").find("a.bundle") != std::string::npos; }));
    EXPECT_EQ(Data("STAB/bundles/a.bundle"), "aaa");
}

TEST_F(SubPackages, OnlyTooFastOnesWait) {
    loader.targetDownloadSize = 0;
    loader.curMaxDownloadSize = 100 << 20;
    loader.needSpeed = 512;
    loader.ResetSpeed(1000);
    EXPECT_EQ(loader.ProgressChanged(1 << 17, 1001), 0) << "the first only sets the mark";
    // 0.1 seconds have passed since the reset at 1000, and the wait fills them up to half a
    // second: 0.5 - 0.1 = 0.4.
    EXPECT_NEAR(loader.ProgressChanged(1 << 20, 1100), 0.4, 0.001);  // a megabyte in a tenth of a second
    EXPECT_EQ(loader.SpeedSamples(), 1u);
    EXPECT_EQ(loader.ProgressChanged(3 << 20, 3000), 0) << "more than half a second has passed";
    EXPECT_EQ(loader.SpeedSamples(), 2u);
    loader.forceFullSpeed = true;
    EXPECT_EQ(loader.ProgressChanged(60 << 20, 3001), 0);
    // At full speed there is no wait and no sample is taken either.
    EXPECT_EQ(loader.SpeedSamples(), 2u);
    loader.forceFullSpeed = false;
    for (int i = 0; i < 25; ++i) loader.ProgressChanged((61 + i) << 20, 3002 + i);
    // With one sample for each of the 25 calls there would be 2 + 25 = 27, so old ones are dropped
    // to keep the number small.
    EXPECT_EQ(loader.SpeedSamples(), 19u);
}

TEST_F(SubPackages, ListsAreFilteredByWhatIsThere) {
    PrefsUtil::SetInt("TargetPackcgeMaxIndex", 2);
    loader.otherResourcesSaveInfo->localInfo.Set("old", {"1", 1});
    loader.saResourcesSaveInfo->localInfo.Set("shipped", {"5", 1});
    FileList list;
    // The part after | is a package number, compared with the stored 2: two stays and loses its
    // suffix, three is beyond it, and odd has no number. The entry old differs from the local
    // record and stays, shipped is the same as in the package, and gone has no md5.
    for (auto& [name, md5] : std::vector<std::pair<std::string, std::string>>{
             {"two", "2|2"}, {"three", "3|3"}, {"old", "9"}, {"shipped", "5"}, {"gone", ""}, {"odd", "4|x"}})
        list.Set(name, {md5, 1});
    EXPECT_EQ(loader.ClearAndGetDifFile(list).Text(), R"({"two":{"md5":"2","size":1},"old":{"md5":"9","size":1}})");
    // The outdated record is removed as well, so the file counts as missing until it is fetched
    // again.
    EXPECT_FALSE(loader.otherResourcesSaveInfo->ContainsFile("old"));
}

TEST_F(SubPackages, FacesOfPlayersAreFetchedOnce) {
    using Values = std::vector<engine::Value>;
    const engine::Value face = server.Address() + "/face.png", none = server.Address() + "/none.png";
    Web("face.png", "no picture");
    // Of the three, p1 can be fetched, ../p2 is no acceptable file name, and the picture for p3 is
    // missing on the server.
    loader.SavaHeadLocalInfo(Values{"p1", "../p2", "p3"}, Values{face, face, none});
    ASSERT_TRUE(Wait([&] { return server.Count("/none.png") == 1; }));
    Wait([] { return false; }, 0.1);
    EXPECT_EQ(Data("Common/HeadPicture/p1.png"), "no picture");
    // A file that is there but is no picture gives null, while a missing one throws.
    EXPECT_EQ(loader.LoadOneImage("p1", 32), nullptr);
    EXPECT_THROW(loader.LoadOneImage("p3", 32), engine::ScriptError);
    Web("none.png", "x");
    loader.DownHeadPicture();  // the one that failed is still waiting
    ASSERT_TRUE(Wait([&] { return Data("Common/downloadHeadFile.json") != "-"; }));
    loader.SavaHeadLocalInfo(Values{"p1", "p3", "p3"}, Values{face, none, none});
    // Neither the refused ../p2 nor the second request for p1 has asked for the picture again.
    EXPECT_EQ(server.Count("/face.png"), 1);
}
}  // namespace ZQ::Mgr

/*
 * Sets up temporary folders, a package, a web folder with its server and the updaters, so that a
 * test can play a launch or an update in the game. Shipped and ShipScripts write what the package
 * holds, while Web, Configure, ServeScripts and ServeBundles write what the server offers. Update
 * then takes the updaters through their steps in launch order, with Run turning frames until each
 * routine is done, and Data reads the outcome. The updaters are shared instances, so the
 * constructor gives them a new handler and model and resets the shared flags and preferences.
 */
#pragma once
#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "core/utility/putil_state.h"
#include "engine/base/archive.h"
#include "engine/base/codec.h"
#include "engine/base/preferences.h"
#include "support/game_test.h"
#include "support/http_server.h"
#include "update/lua_updater.h"
#include "update/package_updater.h"
#include "update/resources_updater.h"
#include "update/start_trial.h"

/// A device, a package and an update server, for tests of the updaters without the launcher around them.
namespace ZQ::Mgr {

class UpdateWorld : public testing::Test {
protected:
    UpdateWorld() : server(web.path) {
        auto& folders = engine::TheFolders();
        folders.data = game.folder.path + "/data";
        folders.package = game.folder.path + "/package";
        folders.cache = game.folder.path + "/cache";
        engine::ThePreferences().DeleteAll();
        Utility::PUtilState::isPreLoad = false;
        Utility::PUtilState::isBase = false;
        Utility::PUtilState::isInSide = false;
        host = game.Add("ZQ.Mgr.AsyncRequestManager");
        handler = engine::Make<Orvane::Manager::UpdaterHandler>();
        model = engine::Make<UpdaterUIModel>();
        PackageUpdater::instance()->updaterHandler = handler;
        PackageUpdater::instance()->updaterModel = model;
        LuaUpdater::instance()->updaterHandler = handler;
        LuaUpdater::instance()->updaterModel = model;
        ResourcesUpdater::instance()->updaterHandler = handler;
        ResourcesUpdater::instance()->updaterModel = model;
        ResourcesUpdater::instance()->managerHandler = engine::Make<ResourcesManagerHandler>();
        // The address under which the configuration is looked for; the files written to cfg/ below
        // answer it.
        Shipped("update.txt", server.Address() + "/cfg/");
        Shipped("version.json", R"({"buildJob":"demo","buildVer":"100","isBase":false,"oldBuildVer":"100"})");
        Shipped("lua_info.json", R"({"luaVer":1})");
        Shipped("res_info.json", R"({"resVer":1,"patchList":[],"patchFiles":{},"exFiles":{}})");
        // With version_folder empty the default STAB applies, so the configuration is read from
        // stab.json, the file that Configure writes.
        Web("cfg/update_android/vercfg.json", R"({"default_folder":"STAB","version_folder":""})");
        // The same versions as in the package, so nothing is outdated until a test configures
        // higher ones.
        Configure(R"("luaVersion":1,"resVersion":1)");
        ServeBundles({});
    }
    void Shipped(const std::string& name, const std::string& text) {
        engine::WriteFile(engine::TheFolders().package + "/" + name, text);
    }
    void Web(const std::string& name, const std::string& text) { engine::WriteFile(web.path + "/" + name, text); }
    void Configure(const std::string& members) {
        // The given members follow a comma, so they must not be empty. They come last, after
        // enableUpdater, appVersion and the addresses.
        Web("cfg/update_android/stab.json", R"({"enableUpdater":true,"appVersion":"100","androidMainUrl":")" +
                                                server.Address() +
                                                R"(/res/","preUpdateLua":[""],"preUpdateRes":[""],)" + members + "}");
    }
    /// A list as the server has it.
    static std::string ListOf(const std::vector<std::pair<std::string, std::string>>& files) {
        FileList list;
        // MD5 and size are taken from the text itself, so a served file fits its list unless the
        // server is told to answer otherwise.
        for (auto& [name, text] : files) list.Set(name, {engine::Md5Hex(text), int32_t(text.size())});
        return list.Text();
    }
    /// Scripts in the package's archive.
    void ShipScripts(const std::vector<std::pair<std::string, std::string>>& files) {
        std::vector<engine::ZipSource> entries{
            {"lua64_files.json", ListOf(files)}};  // comes first, and is written last
        for (auto& [name, text] : files) entries.push_back({name, text});
        ASSERT_TRUE(engine::WriteZip(engine::TheFolders().package + "/lua64.zip", entries));
    }
    void ServeScripts(const std::vector<std::pair<std::string, std::string>>& files) {
        Web("res/STAB/100/patchlua/lua64_files.json", ListOf(files));
        for (auto& [name, text] : files) Web("res/STAB/100/patchlua/lua64patch/" + name, text);
    }
    void ServeBundles(const std::vector<std::pair<std::string, std::string>>& files) {
        Web("res/STAB/100/patchinfo/res_files_diff_info.json", ListOf(files));
        for (auto& [name, text] : files) Web("res/STAB/100/patchinfo/SmallBundles/" + name, text);
    }
    std::string Data(const std::string& name) {
        // "-" means that the file could not be read, which keeps it apart from an empty one.
        return engine::ReadFile(engine::TheFolders().data + "/" + name).value_or("-");
    }

    void Run(engine::Routine routine, double seconds = 20) {
        auto run = host->StartRoutine(routine);
        // Each round is 0.02 seconds of game time but only about a millisecond of real time, so
        // the default of 20 allows 20000 rounds or 400 seconds in the game.
        for (int i = 0; i < int(seconds * 1000) && !run->Done(); ++i) {
            game.Frames(1, 0.02);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        // A failed ASSERT leaves only this function; the caller goes on with its next step.
        ASSERT_TRUE(run->Done());
    }
    /// The launch's way through all updaters.
    void Update(bool preLoad) {
        Utility::PUtilState::isPreLoad = preLoad;
        // Comes first, because the later steps work with the configuration it loads, such as the
        // pkgVer passed on below.
        Run(handler->Initialize(nullptr));
        Run(TargetResourcesUpdater::Instance()->Init());
        // Unpacks before the scripts are checked, so that the comparison with the server starts
        // from those of the package.
        Run(LuaUpdater::instance()->PreUnZipLua());
        Run(PackageUpdater::instance()->Initialize(handler->pkgVer));
        Run(LuaUpdater::instance()->Initialize());
        Run(ResourcesUpdater::instance()->Initialize());
        Run(LuaUpdater::instance()->CheckLuaUpdate());
        Run(ResourcesUpdater::instance()->CheckResUpdate());
        // The checks above set these flags; without a newer version the download step is skipped.
        if (LuaUpdater::instance()->newVersionAvailable) Run(LuaUpdater::instance()->LuaUpdateRoutine());
        if (ResourcesUpdater::instance()->newVersionAvailable) Run(ResourcesUpdater::instance()->ResUpdateRoutine());
        // Back to false, so that whatever a test calls directly afterwards runs as in the game and
        // not as at a launch.
        Utility::PUtilState::isPreLoad = false;
    }

    // Declared before the server, whose constructor takes its path. Members are destroyed in
    // reverse order, so the folder also outlives the server.
    TemporaryFolder web;
    GameTest game;
    HttpServer server;
    engine::Component* host;
    engine::Ptr<Orvane::Manager::UpdaterHandler> handler;
    engine::Ptr<UpdaterUIModel> model;
};
}  // namespace ZQ::Mgr

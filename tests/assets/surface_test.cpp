/*
 * Checks what Lua scripts can see of the asset system: that names can be found, that requests work
 * from script code, and that state values are the expected numbers. The first test compares lists
 * of types and members with what is registered and runs no script. The others start the script
 * engine with a few functions, call them from C++ and read back results or globals. Requests
 * finish over several frames, so the test that loads a file has to advance the game until the
 * scripts have set their globals.
 */
#include <gmock/gmock.h>

#include <thread>

#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ {

TEST(AssetScripts, EverythingIsReachableByItsName) {
    // The helper answers with the entries it could not find, so a failure prints precisely the
    // missing names. Whoever renames a bound member has to change the lists here as well as the
    // scripts that use it.
    EXPECT_THAT(
        MissingForScripts({
            {"Framework.BaseRequest",
             {"path", "progress", "isLoading", "isDone", "isError", "error", "disposed", "res", "asset", "sceneObject",
              "AddAction", "Start", "WaitForLoad", "Dispose"}},
            {"Framework.DisposeOnDestroy", {"Add"}},
            {"Framework.BundleTask", {"loadFromFileAsync", "bundle", "progress", "isDone"}},
            {"Framework.BundleManager",
             {"FindBundle", "Load", "FindTask", "taskes", "ClearMemory", "LoadManifest",
              "ForceClearAllWhiteOutsideBundleTask"}},
            {"Framework.AssetMananger",
             {"shortCacheTime", "longCacheTime", "Load", "FindTask", "ClearMemory",
              "ForceClearAllWhiteOutsideAssetTask"}},
            {"Framework.AssetLoader", {"loadCallback", "Load", "LoadAsync", "StopLoad", "Unload"}},
            {"Framework.ResourceManager",
             {"bundleExt", "defaultAssetCacheTime", "maxInstantiatePerFrame", "quitting", "defaultPool", "pools",
              "isAssetLoading", "LoadAsset", "LoadAssetAsync", "Instantiate", "InstantiateAsync", "Recycle",
              "DestroyInstance", "CreatePool", "GetPool", "DestroyPool", "ClearPools", "LoadScene", "LoadSceneAsync"}},
            {"Framework.SceneObjectPool", {"Instantiate", "InstantiateAsync", "Recycle", "Clear", "root", "cacheTime"}},
            {"ZQ.Mgr.AsyncRequestManager", {"HoldRequest", "HoldWait", "StartRequest", "StartRequestCompatibility"}},
            {"ZQ.Mgr.BundleRequest",
             {"()", "Start", "AddAction", "SetAction", "isDone", "progress", "error", "enumerator", "assetBundle",
              "AddDependence", "AddDependencies", "RemoveDependence", "CreateEmptyRequest"}},
            {"ZQ.Mgr.AssetRequest", {"()", "asset", "state", "GetEmptyAssetRequest"}},
            {"ZQ.Mgr.LevelRequest", {"()", "asyncOperation", "CreateEmptyRequest"}},
            {"ZQ.Mgr.WebRequest", {"()", "text", "data", "state", "Dispose"}},
            {"ZQ.Mgr.BuildInFileLoader", {"()", "text", "data", "path", "Dispose"}},
            {"ZQ.Mgr.ResourcesManager",
             {"handler", "InitResourcesManager", "LoadAsset", "LoadAssetAsync", "LoadBundleAsync", "LoadSprite",
              "LoadSpriteReq", "LoadSVC", "LoadLevel", "UnloadLevel", "PreLoadLevelAssets", "SetSceneEnabled",
              "DisposeOnChangeScene", "SpawnObject", "DespawnObject", "CheckDownloadEx", "DebugFree",
              "DebugPrintCache"}},
            {"ZQ.FwGame.TaskQueuedScheduler",
             {"maxTaskCount", "PushTask", "PushAction", "StopAllTask", "IsAllTaskFinished", "GetTaskCount"}},
        }),
        testing::IsEmpty());
    // A second list in another form: a type, a colon and its members, with indented lines
    // continuing the type above them. Some types stand in both lists with different members, so
    // neither list replaces the other.
    EXPECT_THAT(MissingFromList(R"(
Framework.BundleTask: loadFromFileAsync
ZQ.Mgr.AsyncRequest: Start Update AddAction SetAction enumerator isDone progress error
ZQ.Mgr.BundleRequest: () path state error assetBundle isDone progress AddDependence AddDependencies RemoveDependence
    CreateEmptyRequest
ZQ.Mgr.AssetRequest: () bundleRequest assetBundleRequest asset state type error isDone progress GetEmptyAssetRequest
ZQ.Mgr.VariantsCollectionsRequest: () progress isDone
ZQ.Mgr.LevelRequest: () asyncOperation progress isDone CreateEmptyRequest
ZQ.Mgr.WebRequest: () isDone progress error text data state Dispose
ZQ.Mgr.BuildInFileLoader: () path isDone progress error text data state Dispose
ZQ.Mgr.ResourcesManager: handler InitResourcesManager isAssetLoading GetBundlePath LoadAsset LoadAssetAsync
    LoadBundleAsync GetSpritePath LoadSprite LoadSpriteReq LoadSVC LoadLevel
    UnloadLevel PreLoadLevelAssets SetSceneEnabled DisposeOnChangeScene SpawnObject DespawnObject CheckDownloadEx
    DebugFree DebugPrintCache
ZQ.Mgr.ResourcesManagerHandler: resourcesRoot tempResourcesRoot bundleFileExt bundleManifast patchedBundleRoot
    exBundleRoot GetBundlePath GetLevelBundleName GetPanelBundleName GetUIAtlasBundleName GetResourcesAssetPath
    GetTempResourcesAssetPath)"),
                testing::IsEmpty());
}

TEST(AssetScripts, LoadAndWaitByTheirOwnWords) {
    GameTest game;
    game.Add("ZQ.Mgr.AsyncRequestManager");
    game.Add("ZQ.Mgr.ResourcesManager");
    // CountWhenDone learns of the end through a callback and WaitForIt by waiting inside a
    // routine, so both ways of using a request are tried. Each stores the text's length in a
    // global, which does not exist until its request is done. Missing returns its error at once,
    // without waiting. Tasks walks the pools and the asset tasks just as Lua walks its own tables.
    game.StartScripts(R"(
        function CountWhenDone(path)
            local request = ZQ.Mgr.BuildInFileLoader(path)
            request:AddAction(function() length = #request.text end)
            request:Start()
        end
        function WaitForIt(path)
            engine.start(function()
                local request = ZQ.Mgr.BuildInFileLoader(path)
                request:Start()
                engine.wait(request)
                waited = #request.text
            end)
        end
        function Missing()
            local load = ZQ.AppFacade.resManager:LoadAsset("ui/none.png", false, engine.Sprite)
            return load.error
        end
        function Tasks()   -- as a developer's panel shows them
            local names = {}
            for name, pool in pairs(Framework.ResourceManager.pools) do names[#names + 1] = name .. " " .. pool.parkedCount end
            for _, task in ipairs(Framework.AssetMananger.taskes) do names[#names + 1] = task.path .. " " .. task.refCount end
            return table.concat(names, ", ")
        end
    )");
    engine::WriteFile(game.folder.path + "/a b.txt", "12345");
    game.Lua().CallFunction("CountWhenDone", "file://" + game.folder.path + "/a b.txt");
    game.Lua().CallFunction("WaitForIt", "file://" + game.folder.path + "/a b.txt");
    // Goes on until both globals exist. The limit of 5000 rounds at 200 microseconds each gives
    // the reading at least one second of real time before the test gives up.
    for (int i = 0;
         i < 5000 && (game.Lua().lua()->Find("length").IsNone() || game.Lua().lua()->Find("waited").IsNone()); ++i) {
        game.Frames(1);
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    // Both ways have to see the whole file: "12345" is five bytes long.
    EXPECT_EQ(game.Lua().lua()->Find("length").Int(), 5);
    EXPECT_EQ(game.Lua().lua()->Find("waited").Int(), 5);
    // The error is there in the same call that asked for the asset, with no frame in between.
    EXPECT_EQ(game.Lua().CallFunction<std::string>("Missing"), "file not exist, path:ui/none.png");
    // Has to come after Missing, whose failed load is the asset task listed here. That request was
    // not disposed of, so the task still stands with two references. The pool is listed although
    // nothing is parked in it.
    EXPECT_EQ(game.Lua().CallFunction<std::string>("Tasks"), "DefaultPool 0, ui/none.png 2");
}

// The numbers differ from type to type: Success is 3 for a WebRequest but 4 for an AssetRequest,
// and 4 is Error for a BuildInFileLoader. A script therefore has to compare a state with the names
// of the request's own type.
TEST(AssetScripts, KnowTheStatesOfRequests) {
    GameTest game;
    game.StartScripts(R"(
        function States()
            return table.concat({ ZQ.Mgr.WebRequest.RequestState.Success, ZQ.Mgr.BuildInFileLoader.RequestState.Error,
                                  ZQ.Mgr.BundleRequest.RequestState.DependenciesError, ZQ.Mgr.AssetRequest.RequestState.Success }, " ")
        end
    )");
    // Scripts may have stored or compared the bare numbers, so inserting a state in the middle of
    // one of these enumerations would show here.
    EXPECT_EQ(game.Lua().CallFunction<std::string>("States"), "3 4 6 4");
}
}  // namespace ZQ

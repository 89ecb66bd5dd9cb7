#pragma once
#include <gmock/gmock.h>

#include <filesystem>
#include <thread>

#include "assets/resources_manager.h"
#include "core/game_const.h"
#include "engine/base/text.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "support/game_test.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using Const::GameConst;
using engine::Print;
using engine::SceneObject;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A manager with the panels A to H, M (with a canvas) and MessageBox, and scripts that note what the panels are told.
class UIManagerTest : public testing::Test {
protected:
    static inline const std::string scripts = R"(
        told = {}
        local function note(what, f)
            return function(view, flag) table.insert(told, what .. view.object.name) if f then f(view, flag) end end
        end
        zq = { UIAdapter = {
            onCreate = note("+"), onShow = note("!"), onEscape = note("<"),
            onHide = note("~", function(view) view.transform.localScale = { x = 0, y = 0, z = 0 } end),
            onDestroy = note("-", function(view) if not stubborn then ZQ.AppFacade.uiManager:DestroyUIView(view) end end) } }
        UIConst = { UI_LAYERS = { { "Common", "1", "100" }, { "Loading", "2", "200" } } }
        function zq.onMessageOld(name, body) table.insert(told, name .. "=" .. tostring(body)) end
        function take() local t = table.concat(told, " ") told = {} return t end)";

    explicit UIManagerTest(const std::string& main = scripts) {
        auto& folders = engine::TheFolders();
        folders.package = game.folder.path + "/package", folders.data = game.folder.path + "/data";
        for (const char* name : {"UICanvas", "UI3DCanvas"})
            engine::CopyFile(Print("base/resources/Prefabs/{}.prefab", name),
                             Print("{}/resources/Prefabs/{}.prefab", folders.package, name));
        std::string content = game.folder.path + "/content",
                    box = *engine::ReadFile("base/resources/InitScene/Templates/MessageBox.prefab");
        engine::WriteFile(content + "/gui/prefabs/MessageBox.prefab",
                          engine::Replace(box, "resources/InitScene/Sprites", "pictures"));
        std::filesystem::copy("base/pictures/ui", content + "/pictures");
        for (char name = 'A'; name <= 'H'; ++name) Panel(std::string(1, name), "");
        Panel("M", R"({"type": "engine.Canvas"})");
        for (const char* name : {"message_box", "loading_panel"}) Panel(name, "");
        engine::WriteFile(content + "/bundles.json",
                          R"({"rules": [{"pattern": "gui/prefabs/**", "bundle": "asset"}]})");
        EXPECT_THAT(engine::BuildPackage(content, folders.package).errors, IsEmpty());
        engine::WriteFile(Const::LuaConst::scriptFolder() + "cfg/cfg_ui_pool.lua", "return {}");
        auto* resources = static_cast<ResourcesManager*>(game.Add("ZQ.Mgr.ResourcesManager"));
        game.StartScripts(main);
        resources->InitResourcesManager();
        ui = static_cast<UIManager*>(game.Add("ZQ.Mgr.UIManager"));
        game.world.Get<engine::Graphics>().SetSize(1334, 750);
    }
    void Panel(const std::string& name, const std::string& components) {
        std::string text = R"({"name": "NAME", "rect": {"stretch": true}, "components": [PARTS]})";
        text = engine::Replace(engine::Replace(text, "NAME", name), "PARTS", components);
        engine::WriteFile(game.folder.path + "/content/gui/prefabs/" + name + ".prefab", text);
    }

    void Open(const std::string& name, int openType = 1, int loadType = 1) {
        ui->OpenUIPanel(name, openType, loadType, "Common");
    }
    Core::UIView* View(const std::string& name) {
        for (auto* list : {&ui->normalPanelList, &ui->fixedPanelList})
            for (auto& view : *list)
                if (view && view->Owner().name == name) return view.Get();
        return nullptr;
    }
    /// The normal panels from the oldest on, hidden ones in brackets.
    std::string List() {
        std::string text;
        for (auto& view : ui->normalPanelList)
            text += ui->GetUIVisible(view.Get()) ? view->Owner().name : "(" + view->Owner().name + ")";
        return text;
    }
    std::string Told() { return game.Lua().CallFunction<std::string>("take"); }
    void Escape() {
        engine::Input::Current().FeedKey("escape", true), engine::Input::Current().FeedKey("escape", false);
        game.Frames(2, 0.02);
    }
    /// Until the open queue and its loads are through.
    void Settle() {
        for (int i = 0; i < 200; ++i) {
            game.world.Frame(0);
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    }

    GameTest game;
    UIManager* ui;
};
}  // namespace ZQ::Mgr

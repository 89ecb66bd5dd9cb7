#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/frame_counter.h"
#include "core/ui_view.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/ui/input_field.h"
#include "engine/ui/slider.h"
#include "launch/commands.h"
#include "support/game_test.h"

namespace ZQ {
using engine::LogLevel;
using engine::Value;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct LuaHost : testing::Test {
    GameTest game;
    Value Run(const std::string& text) {
        auto results = game.Lua().DoString(text);
        return results.empty() ? Value() : results[0];
    }
};

TEST_F(LuaHost, NothingIsCalledBeforeTheScriptsRun) {
    game.Add("ZQ.Mgr.LuaResManager");
    auto* lua = dynamic_cast<Mgr::LuaManager*>(game.Add("ZQ.Mgr.LuaManager"));
    lua->DoString("function f() return 7 end t = { inner = { x = 1 } }");
    EXPECT_EQ(lua->CallFunction<int>("f"), 0);
    EXPECT_FALSE(lua->GetFunction("f"));
    EXPECT_EQ(lua->GetLuaTable("t.inner").Get("x", 0), 1);
    EXPECT_TRUE(
        lua->DoString("return PLATFORM_ANDROID and require 'pb' ~= nil and require 'pb.unsafe' ~= nil")[0].Bool());

    game.StartScripts("order = {} function main() order[1] = ZQ.Mgr.LuaResManager.initialized end");
    EXPECT_EQ(lua->CallFunction<int>("f"), 7);
    EXPECT_FALSE(Run("return order[1]").Bool());
    EXPECT_THAT(game.Logged(), IsEmpty());
    EXPECT_EQ(lua->CallFunction("f", {})[0].Int(), 7);
    EXPECT_EQ(lua->CallIfThere<int>("no.such"), 0);
    EXPECT_THAT(game.Logged(), IsEmpty());
    EXPECT_EQ(lua->CallFunction<int>("no.such"), 0);
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("no.such")));
}

TEST_F(LuaHost, AFailingStartCanBeRepeated) {
    EXPECT_THROW(game.StartScripts("error 'half a file'"), engine::ScriptError);
    EXPECT_FALSE(Mgr::LuaResManager::initialized);
    size_t paths = game.Lua().lua()->SearchPaths().size();
    EXPECT_EQ(paths, 3u);
    game.StartScripts("function f() return require('share/helper') end");
    EXPECT_TRUE(Mgr::LuaResManager::initialized);
    EXPECT_EQ(game.Lua().lua()->SearchPaths().size(), paths);
    engine::WriteFile(Const::LuaConst::scriptFolder() + "extra/helper.lua", "return 'found'", false);
    game.Lua().AddSearchPath("extra");
    EXPECT_EQ(Run("return require 'helper'").Text(), "found");
}

TEST_F(LuaHost, ErrorsAreLoggedOnceAndGiveTheEmptyValue) {
    game.StartScripts("function bad(x) return x.y.z end function two() return 1, 'b' end");
    EXPECT_EQ(game.Facade().CallLua<std::string>("bad", 3), "");
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("attempt to index")));
    EXPECT_EQ(game.Facade().CallLua<int>("two"), 1);
    EXPECT_EQ(game.Lua().CallFunction("two", {}).size(), 2u);
    // The wrong kind of result, too.
    EXPECT_EQ(game.Facade().CallLua<int>("type", 3), 0);
    EXPECT_EQ(game.Logged().size(), 1u);
    // Scripts give arguments one by one, or as the list of all.
    EXPECT_EQ(Run(R"(function join(...) return table.concat({ select('#', ...), ... }, ' ') end
                     local host, all = ZQ.AppFacade.luaManager, {}
                     for i, given in ipairs { {}, { 7 }, { 7, 'x' }, { { 1, 2, 3, 4 } }, { 7, 8, 9 } } do
                         all[i] = host:CallFunction('join', unpack(given))[1]
                     end
                     return table.concat(all, ', '))")
                  .Text(),
              "0, 1 7, 2 7 x, 4 1 2 3 4, 3 7 8 9");
    // From scripts: counts of arguments, and the client's own errors, with their place.
    EXPECT_FALSE(Run("ok, text = pcall(function() ZQ.AppFacade.instance:HasCommand() end) return ok").Bool());
    EXPECT_THAT(Run("return text").Text(), HasSubstr("invalid arguments to method: ZQ.Core.Facade.HasCommand"));
    EXPECT_FALSE(
        Run("ok, text = pcall(function() ZQ.AppFacade.instance:SendMessageCommand('showFPS', 'fast') end) return ok")
            .Bool());
    EXPECT_THAT(Run("return text").Text(), HasSubstr("LuaState:1: showFPS wants a number, not"));
    EXPECT_FALSE(
        Run("ok, text = pcall(function() ZQ.AppFacade.instance:SendMessageCommand(nil, 3) end) return ok").Bool());
    EXPECT_THAT(Run("return text").Text(), HasSubstr("name is nil"));
    EXPECT_FALSE(Run("ok, text = pcall(function() ZQ.Core.Facade.instance = ZQ.Core.Facade() end) return ok").Bool());
    EXPECT_THAT(Run("return text").Text(), HasSubstr("can't take the place of the ZQ.AppFacade"));
    EXPECT_FALSE(Run("ok = pcall(function() ZQ.Core.Facade.instance = nil ZQ.Core.Facade.instance = ZQ.Core.Facade() "
                     "end) return ok")
                     .Bool());
}

static const char* const echo = R"(
    heard = {}
    zq = {
        onMessageOld = function(name, body) heard[#heard + 1] = name .. ' ' .. tostring(body) if body == 'fail' then error('no') end end,
        onMessageNew = function(name, address, size, command)
            heard[#heard + 1] = name .. ' ' .. type(address) .. ' ' .. size .. ' ' .. command
            kept = address
            if decode then heard[#heard + 1] = decode(address, size) end
        end }
    function all() local text = table.concat(heard, ', ') heard = {} return text end
)";

TEST_F(LuaHost, ScriptServedNamesReachTheScripts) {
    Core::Facade& facade = game.Facade();
    game.Facade().RegisterLuaCommand({"HOST_A"});
    EXPECT_TRUE(facade.SendMessageCommand("HOST_A", "too early"));
    game.StartScripts(echo);
    facade.SendMessageCommand("HOST_A", 5);
    facade.SendMessageCommand("HOST_A");
    facade.LuaSendMessageCommand("HOST_A", "marked");
    Run("ZQ.AppFacade.instance:SendMessageCommand('HOST_A', 'own') "
        "ZQ.AppFacade.instance:LuaSendMessageCommand('HOST_A', 'marked')");
    EXPECT_EQ(Run("return all()").Text(), "HOST_A 5, HOST_A nil, HOST_A own");
    facade.SendMessageCommand("HOST_A", "fail");
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("no")));
    char packet[12] = "hello world";
    facade.SendMessageCommand("HOST_A", packet, 12, 7);
    EXPECT_EQ(Run("return all()").Text(), "HOST_A fail, HOST_A userdata 12 7");
}

TEST_F(LuaHost, PacketsAreReadableOnlyWhileTheyAreHandedOver) {
    game.StartScripts(std::string(echo) + R"(
        local pb = require 'pb'
        -- message Note { string text = 1; }
        assert(pb.load(pb.fromhex('0a280a0a6e6f74652e70726f746f221a0a044e6f746512120a0474657874180120012809520474657874')))
        local unsafe = require 'pb.unsafe'
        function decode(address, size) return unsafe.decode('Note', address, size).text end
        function again(size) return select(2, pcall(unsafe.decode, 'Note', kept, size)) end
        function forward(size) ZQ.AppFacade.instance:SendMessageCommand('HOST_B', kept, size, 1) end)");
    game.Facade().RegisterLuaCommand({"HOST_B"});
    unsigned char packet[] = {0x0a, 2, 'h', 'i', 0x0a, 2, 'n', 'o'};
    game.Facade().SendMessageCommand("HOST_B", packet, 4, 1);
    EXPECT_EQ(Run("return all()").Text(), "HOST_B userdata 4 1, hi");
    EXPECT_THAT(Run("return again(4)").Text(), HasSubstr("lent"));
    // A script can't lend itself memory by sending an address on.
    Run("forward(4)");
    EXPECT_THAT(game.Logged(), ElementsAre(HasSubstr("lent")));
}

TEST_F(LuaHost, IdsBeyondPlainNumbersKeepTheirValue) {
    game.StartScripts(
        "function same(id) ids = ids or {} ids[id] = true return id end function known(id) return ids[id] == true end");
    for (int64_t id : {int64_t(1), int64_t(9007199254740993), int64_t(-1), INT64_MAX, INT64_MIN}) {
        EXPECT_EQ(game.Lua().CallFunction<int64_t>("same", id), id);
        EXPECT_TRUE(game.Lua().CallFunction<bool>("known", id)) << id;
        EXPECT_EQ(game.Lua().CallFunction<Value>("same", id).Int(), id);
    }
}

TEST_F(LuaHost, DestroyedObjectsAreSweptFromTheTable) {
    game.StartScripts("objects = {} function hold(o) objects[#objects + 1] = o end");
    std::vector<engine::SceneObject*> made;
    for (int i = 0; i < 250; ++i) game.Lua().CallFunction("hold", made.emplace_back(game.world.NewObject("o")));
    for (auto* object : made) DestroyNow(object);
    auto held = [&] {
        int count = 0;
        for (auto& slot : game.Lua().lua()->HeldObjects()) count += slot.instance != nullptr;
        return count;
    };
    game.Frames(1, 0.2);  // a long frame is one pass, too
    int before = held();
    EXPECT_GT(before, 140);
    game.Frames(2, 0.04);
    EXPECT_EQ(held(), before);
    game.Frames(1, 0.04);
    EXPECT_LE(held(), before - 99);
    game.Frames(4, 0.11);
    EXPECT_LT(held(), 20);
    EXPECT_TRUE(Run("return engine.gone(objects[9])").Bool());
}

TEST_F(LuaHost, ClosingLetsEverybodyAnswerOnceMore) {
    game.StartScripts(echo);
    game.Facade().RegisterLuaCommand({"ON_LUASTATE_DESTROY"});
    Run("last = {} function zq.onMessageOld(name) last.object:SetActive(false) end last.object = "
        "engine.SceneObject.New('witness')");
    engine::LuaFunction kept = game.Lua().GetFunction("all");
    engine::Callback<int()> callback(kept);
    game.Lua().Close();
    EXPECT_EQ(game.world.Find("witness"), nullptr);
    EXPECT_EQ(game.Lua().lua(), nullptr);
    EXPECT_EQ(callback(), 0);
    EXPECT_EQ(game.Lua().CallFunction<int>("all"), 0);
    EXPECT_THROW(game.Lua().DoString("return 1"), engine::ScriptError);
    game.Facade().SendMessageCommand("ON_LUASTATE_DESTROY");
    game.Facade().RemoveCommand("ON_LUASTATE_DESTROY");
    game.Frames(3);
    EXPECT_THAT(game.Logged(), IsEmpty());
}

TEST_F(LuaHost, AScriptMayAskForTheEnd) {
    game.StartScripts("function stop() ZQ.AppFacade.luaManager:Close() return 'still here' end");
    EXPECT_EQ(game.Lua().CallFunction<std::string>("stop"), "still here");
    game.Frames(2);
    EXPECT_EQ(game.Lua().lua(), nullptr);
}

TEST_F(LuaHost, TheFirstScriptMayAskForTheEndToo) {
    EXPECT_THROW(game.StartScripts("ZQ.AppFacade.luaManager:Close()"), engine::ScriptError);
    EXPECT_EQ(game.Lua().lua(), nullptr);
}

// --- commands and views of the scripts ------------------------------------------------------------------------------

TEST_F(LuaHost, TheCounterObeysItsNumbers) {
    auto& counter = Command::ShowFPSCommand::counter;
    auto show = [&](Value what) { game.Facade().SendMessageCommand("showFPS", std::move(what)); };
    show(0);
    EXPECT_FALSE(counter);
    show("1");
    ASSERT_TRUE(counter);
    EXPECT_TRUE(counter->Enabled() && !counter->showDevice);
    EXPECT_EQ(counter->warningLevel * 100 + counter->criticalLevel, 2620);
    game.Frames(30, 0.04);
    EXPECT_EQ(counter->FramesPerSecond(), 25);
    EXPECT_EQ(counter->State(), Core::FrameCounter::Level::Warning);
    show(2);
    EXPECT_TRUE(counter->showDevice);
    DestroyNow(game.world.Find("FrameCounterLabel/Text"));  // a script may meddle with it
    game.Frames(30, 0.04);
    show(0);
    EXPECT_FALSE(counter->Enabled());
}

TEST_F(LuaHost, PanelsAndScenesReachTheirAdapters) {
    game.StartScripts(R"(
        heard = {}
        local function note(name) return function(view, flag) heard[#heard + 1] = name .. ' ' .. view.object.name .. ' ' .. tostring(flag) end end
        zq = { UIAdapter = { onCreate = note 'create', onHide = note 'hide', onDestroy = note 'destroy' },
               SceneAdapter = { start = note 'start', onDestroy = note 'end' } }
        function all() local text = table.concat(heard, ', ') heard = {} return text end)");
    auto* view = game.world.NewObject("bag")->AddComponent<Core::LuaUIView>();
    view->OnCreate(), view->OnShow(), view->HideUI(true), view->OnEscape(), view->OnDestroyUI(true);
    EXPECT_EQ(Run("return all()").Text(), "create bag nil, hide bag true, destroy bag true");
    EXPECT_THAT(game.Logged(), IsEmpty());  // missing functions are no errors
    auto* scene = game.world.NewObject("town")->AddComponent<ZQScene::SceneView>();
    EXPECT_EQ(Run("return all()").Text(), "");
    game.Frames(2);
    DestroyNow(scene);
    EXPECT_EQ(Run("return all()").Text(), "start town nil, end town nil");

    auto* plain = game.world.NewObject("plain")->AddComponent<Core::UIView>();
    plain->Hide();
    EXPECT_EQ(plain->GetTransform().LocalScale(), engine::vec3(0));
    plain->Show();
    EXPECT_EQ(plain->GetTransform().LocalScale(), engine::vec3(1));
}

TEST_F(LuaHost, DestroyedPanelsControlsLetGoOfScriptFunctions) {
    game.StartScripts(R"(
        zq = { UIAdapter = { onDestroy = function(view) if atOnce then engine.SceneObject.DestroyNow(view.object) end end } }
        function f() end)");
    auto* panel = game.world.NewObject("bag", nullptr, true);
    auto* view = panel->AddComponent<Core::LuaUIView>();
    struct Case {
        const char* kind;
        std::vector<const char*> cleared, kept;
    };
    const std::vector<Case> cases{
        {"UITab", {"actionClick", "actionPublic", "actionSelectedClick", "actionDisableClick"}, {}},
        {"UIButton",
         {"actionPress", "actionRelease", "actionClick", "actionLongPress"},
         {"actionDoubleClick", "actionExit", "actionMultiClick"}},
        {"UIToggle", {"actionChange"}, {}},
        {"UIDropdown", {"actionClick", "actionCancel"}, {}},
        {"UIInputField", {"actionSelect", "actionDeselect"}, {}}};
    auto member = [&](const Case& control, const char* name, const char* text) {
        game.Lua().lua()->Globals().Set("control",
                                        panel->Find(control.kind)->GetComponent(*engine::FindType(control.kind)));
        return Run(engine::Print(text, name));
    };
    for (auto& control : cases) {
        auto* object = game.world.NewObject(control.kind, panel, true);
        object->AddComponent(*engine::FindType(control.kind));
        object->SetActive(control.kind != std::string("UIToggle"));  // hidden ones, too
        for (auto& names : {control.cleared, control.kept})
            for (const char* name : names) member(control, name, "control.{} = f");
    }
    auto* slider = game.world.NewObject("slider", panel, true)->AddComponent<engine::Slider>();
    auto* field = panel->Find("UIInputField")->GetComponent<engine::InputField>();
    slider->onValueChanged.Add([](float) {}), field->onEndEdit.Add([](std::string) {});
    view->OnDestroyUI(false);
    for (auto& control : cases) {
        for (const char* name : control.cleared)
            EXPECT_TRUE(member(control, name, "return control.{} == nil").Bool()) << control.kind << " " << name;
        for (const char* name : control.kept)
            EXPECT_FALSE(member(control, name, "return control.{} == nil").Bool()) << control.kind << " " << name;
    }
    EXPECT_TRUE(slider->onValueChanged.Empty() && field->onEndEdit.Empty());
    Run("atOnce = true");
    view->OnDestroyUI(true);
    EXPECT_EQ(game.world.Find("bag"), nullptr);
    EXPECT_THAT(game.Logged(), IsEmpty());
}
}  // namespace ZQ

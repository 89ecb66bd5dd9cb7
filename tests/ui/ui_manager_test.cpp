/*
 * Runs the interface manager in a game world with Lua scripts and checks what it tells the panels,
 * how it orders them and what it leaves in its lists, pools and log. Panels are opened by name and
 * open type; Told then gives the messages they got and List their order, with hidden ones in
 * brackets. Told and the log are emptied by reading, so a call without a check clears the ground
 * for the next step. Frames have to pass where requests are queued or objects are destroyed.
 */
#include "ui/ui_manager_test.h"

#include "core/utility/putil_projection.h"
#include "engine/graphics/camera.h"
#include "engine/ui/text.h"
#include "render/effects/bleed_behavior.h"
#include "support/script_surface.h"
#include "ui/manager/ui_cache_mark.h"

namespace ZQ::Mgr {

TEST_F(UIManagerTest, PanelsFollowTheirOpenTypes) {
    ui->InitUIPool();
    struct Step {
        const char* what;  // name and open type; "-A" closes A, "<" is the back key
        const char *told, *list;
    };
    // In told, + is opened, ! shown, ~ hidden, - closed and < the back key. Type 1 puts a panel on
    // top, 2 closes the others, 3 hides the one below, and 4 opens a fixed panel, which the list
    // leaves out. In the C3 step B already hides A, so A is closed, B is hidden and C is opened
    // and shown: "-A ~B +C !C", leaving "(B)C".
    const std::vector<std::vector<Step>> stories{
        // The top one again: nothing. Another open one comes to the top and is only shown.
        {{"A1", "+A !A", "A"}, {"B1", "+B !B", "AB"}, {"B1", "", "AB"}, {"A1", "!A", "BA"}},
        // Hiding never chains: the panel below the hidden one goes.
        {{"A3", "+A !A", "A"},
         {"B3", "~A +B !B", "(A)B"},
         {"C3", "-A ~B +C !C", "(B)C"},
         {"-C", "!B -C", "B"},
         {"-B", "-B", ""}},
        {{"A1", "+A !A", "A"}, {"B3", "~A +B !B", "(A)B"}, {"C2", "-A -B +C !C", "C"}},
        // Closing the hidden one leaves its hider alone.
        {{"A1", "+A !A", "A"}, {"B3", "~A +B !B", "(A)B"}, {"-A", "-A", "B"}, {"-B", "-B", ""}},
        // Bringing the hidden one back hides its hider.
        {{"A1", "+A !A", "A"}, {"B3", "~A +B !B", "(A)B"}, {"A3", "~B !A", "(B)(A)"}},
        // Fixed panels take the back key.
        {{"A1", "+A !A", "A"},
         {"B4", "+B !B", "A"},
         {"<", "<B", "A"},
         {"B4", "", "A"},
         {"-B", "-B", "A"},
         {"<", "<A", "A"}},
        {{"message_box4", "+message_box !message_box", ""}, {"message_box4", "+message_box !message_box", ""}},
    };
    for (auto& story : stories) {
        for (auto& [what, told, list] : story) {
            // The last character of an opening step is the type, so "message_box4" splits into
            // "message_box" and 4.
            if (*what == '<')
                Escape();
            else if (*what == '-')
                ui->CloseUIPanel(View(what + 1), false);
            else
                Open(std::string(what, strlen(what) - 1), what[strlen(what) - 1] - '0');
            EXPECT_EQ(Told(), told) << what;
            EXPECT_EQ(List(), list) << what;
        }
        // Each story has to start from nothing, so the frame lets closed objects go and Told drops
        // their messages. Sizes cannot be negative, so a sum of 0 means all four containers are
        // empty.
        ui->CloseAllUIPanel();
        game.Frames(1);
        Told();
        EXPECT_EQ(ui->name2FixedPanel.size() + ui->name2NormalPanel.size() + ui->fixedPanelList.size() +
                      ui->normalPanelList.size(),
                  0u);
    }
    EXPECT_THAT(game.Logged(), IsEmpty());

    // A and B are each asked for as fixed and as normal, and the second kind is refused with a log
    // line. Once closed, A opens as fixed again without another line.
    Open("A", 4), Open("A", 1), Open("B", 1), Open("B", 4);
    ui->CloseUIPanel(View("A"), false), ui->CloseUIPanel(ui->GetNormalListLast(), false);
    Open("A", 4);
    auto* stranger = game.world.NewObject("Stranger")->AddComponent<Core::UIView>();
    ui->CloseUIPanel(stranger, false);
    ui->OpenUIPanel("C", 1, 1, "Nowhere");
    EXPECT_THAT(game.Logged(), ElementsAre("fixedList contain this panel A", "normalList contain this panel B",
                                           "Stranger never opened!", HasSubstr("has no layer \"Nowhere\"")));
}

TEST(InterfaceRoot, WithoutACanvasThePlayerReadsWhy) {
    GameTest game;
    game.world.Get<engine::Resources>().folder = game.folder.path;
    auto* manager = static_cast<UIManager*>(game.Add("ZQ.Mgr.UIManager"));
    // Whatever the set-up logged is dropped first. The canvas is then asked for three times but
    // the failure may be logged just once.
    game.Logged();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(manager->uiRootCanvas(), nullptr);
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("resources/Prefabs/UICanvas.prefab")).Times(1));
    EXPECT_TRUE(game.world.Find("Notice"));
}

TEST_F(UIManagerTest, OneQueuedPanelAFrame) {
    ui->InitUIPool();
    // The third argument, 2, puts the request into a queue that gives up one panel a frame. What a
    // panel closes is settled when it is asked for, so C, of type 2, leaves A and B open although
    // they are there by the time it appears.
    Open("A", 1, 2), Open("B", 1, 2), Open("C", 2, 2);
    EXPECT_EQ(ui->task_ui_queue.size(), 3u);
    for (size_t left : {2, 1, 0}) {
        game.Frames(1);
        EXPECT_EQ(ui->task_ui_queue.size(), left);
    }
    Settle();
    EXPECT_EQ(Told(), "+A !A +B !B +C !C");  // nothing was on top when C was asked for
    EXPECT_EQ(ui->soucreObjDict().size(), 3u);
    ui->CloseUIPanel(View("A"), false);
    EXPECT_EQ(ui->soucreObjDict().size(), 2u);

    Open("Missing", 1, 2);
    Settle();
    EXPECT_EQ(ui->soucreObjDict().size(), 2u);
    EXPECT_THAT(game.Logged(), testing::Contains(HasSubstr("gui/prefabs/missing.prefab")));
    // Who made room for it comes back; the way is sought at once or later.
    for (int loadType : {1, 2}) {
        for (const char* layer : {"Common", "Nowhere"}) {
            ui->OpenUIPanel(*layer == 'C' ? "Missing" : "D", 3, loadType, layer);
            // Loaded at once, the failure is known on return and C is shown again; queued, C stays
            // hidden until the request is worked off. This holds for a prefab that does not exist
            // and for a layer that does not.
            EXPECT_EQ(List(), loadType == 1 ? "BC" : "B(C)");
            Settle();
            EXPECT_EQ(List(), "BC") << layer << loadType;
        }
    }
    // Two at once: the later one hides the earlier, which wasn't there yet.
    Open("D", 3, 2), Open("E", 3, 2);
    // D's request hid C and E's hid D before either was loaded, so D arrives hidden. With both
    // closed, ShowLastUIPanel brings out C, the last one left.
    Settle();
    EXPECT_EQ(List(), "B(C)(D)E");
    ui->CloseUIPanel(View("E"), false), ui->CloseUIPanel(View("D"), false);
    ui->ShowLastUIPanel();
    EXPECT_EQ(ui->GetNormalListLast(), View("C"));
    // A panel that is destroyed instead of closed gives back what it hid.
    Open("F", 3, 1);
    EXPECT_EQ(List(), "B(C)F");
    DestroyNow(&View("F")->Owner());
    game.Frames(1);
    EXPECT_EQ(ui->GetNormalListLast(), View("C"));
    EXPECT_EQ(List(), "BC");
    // A panel that its own script destroyed is forgotten, and the back key goes on to the next.
    DestroyNow(&View("C")->Owner());
    Told(), Escape();
    EXPECT_EQ(Told(), "<B");
}

TEST_F(UIManagerTest, NeverClosedPanelsAreParked) {
    ui->InitUIPool();
    game.Lua().DoString("ZQ.AppFacade.uiManager:InitNoClosedList({ 'A', 'loading_panel' })");
    Open("A"), Open("B");
    SceneObject* a = &View("A")->Owner();
    ui->CloseUIPanel(View("A"), false);
    // A closed panel of the list is moved far aside and stays active. Opening it moves it back to
    // 0 and tells it the usual "+A !A", although it is the same object.
    EXPECT_EQ(a->GetTransform().LocalPosition(), engine::vec3(-10000, 0, 0));
    EXPECT_TRUE(a->Active());
    Told();
    Open("A", 3);
    EXPECT_EQ(Told(), "+A !A");
    EXPECT_EQ(a->GetTransform().LocalPosition(), engine::vec3(0));
    EXPECT_EQ(&ui->GetNormalListLast()->Owner(), a);
    Open("A", 3);  // on top already: it must not hide itself
    // The map leads from a panel to the one it hides. If A were entered as hiding itself, B would
    // be lost, and B has to take the back key when A is gone.
    EXPECT_EQ(ui->normalPanel2HidePanel.at(View("A")), View("B"));
    // Cleared while it is open: no list keeps it.
    engine::Ref<SceneObject> gone = a;
    ui->ClearNotClosePanel();
    game.Frames(1);
    EXPECT_FALSE(gone);
    Told(), Escape();
    EXPECT_EQ(Told(), "<B");
}

TEST_F(UIManagerTest, LimitAndDepths) {
    Open("M");
    ui->CloseUIPanel(View("M"), false);
    EXPECT_TRUE(game.world.Find("UICanvas/Common/M")) << "before the pool is there, closed panels stay";
    ui->InitUIPool();
    for (char name = 'A'; name <= 'G'; ++name) Open(std::string(1, name));
    Told();
    ui->KeepNormalListNumLimit();
    EXPECT_EQ(Told(), "-A -B -C");
    Open("A");
    game.Lua().DoString("stubborn = true");
    // The list holds five again, one over the four that were kept before. A loop that waited for
    // the list to shrink would not end here.
    ui->KeepNormalListNumLimit();  // ends although the script keeps the panel
    EXPECT_EQ(List(), "DEFGA");
    game.Lua().DoString("stubborn = false");

    Open("M");
    EXPECT_EQ(View("M")->Owner().Rectangle()->SizeDelta(), engine::vec2(0)) << "its own canvas doesn't size it";
    auto* canvas = View("M")->Owner().GetComponent<engine::Canvas>();
    ui->AdjustUIPanelDepth("A");  // without a canvas
    // Orders begin at 12000 and rise by 5: the 600th call gives 12000 + 599 * 5 = 14995. The 601st
    // would reach 15000 and starts over at 12000, leaving 12005 as the next depth. The numbers
    // also show that the call for A, which has no canvas, used up no step.
    for (int i = 0; i < 601; ++i) {
        if (i == 600) {
            EXPECT_EQ(canvas->SortingOrder(), 14995);
        }
        ui->AdjustUIPanelDepth("M");
    }
    EXPECT_EQ(canvas->SortingOrder(), 12000);
    EXPECT_EQ(ui->panelDepth, 12005);
    EXPECT_TRUE(canvas->OverrideSorting());
    Open("loading_panel", 4);
    ui->CloseAllUIPanel();
    EXPECT_TRUE(View("loading_panel"));
    EXPECT_EQ(List(), "");
}

TEST_F(UIManagerTest, BloodEdgesThePictureWhenTheScriptsSaySo) {
    game.Lua().DoString("ZQ.AppFacade.instance:SendMessageCommand('ENTER_BLEED_MODE', { duration = 1 })");
    const BleedBehavior* edge = ui->uiCamera()->Owner().GetComponent<BleedBehavior>();
    ASSERT_TRUE(edge);
    EXPECT_EQ(std::tuple(edge->bleedMode, edge->autoFadeOut, edge->duration), std::tuple(true, false, 1.0f));
    EXPECT_TRUE(edge->HasEffect());
    // autoFadeOut is off, yet the effect ends once its duration of 1 has passed. Without a table
    // the next command falls back to 10.
    game.Frames(25);
    EXPECT_FALSE(edge->HasEffect());
    game.Lua().DoString("ZQ.AppFacade.instance:SendMessageCommand('ENTER_BLEED_MODE')");
    EXPECT_EQ(edge->duration, 10);
    EXPECT_TRUE(edge->HasEffect());
    game.Lua().DoString("ZQ.AppFacade.instance:SendMessageCommand('EXIT_BLEED_MODE')");
    EXPECT_FALSE(edge->ActiveAndEnabled());
}

TEST_F(UIManagerTest, PooledPanelsComeBack) {
    // The list must be written before InitUIPool reads it. The first two paths differ in case
    // alone and share one pool under the lower-case path, with a log line for the double; the
    // third has no prefab and is logged too.
    engine::WriteFile(Const::LuaConst::scriptFolder() + "cfg/cfg_ui_pool.lua",
                      "return { { fullPath = 'GUI/prefabs/A.prefab' }, { fullPath = 'gui/prefabs/a.prefab' }, { "
                      "fullPath = 'gui/none.prefab' } }");
    ui->InitUIPool();
    game.Frames(3);
    EXPECT_THAT(game.Logged(), testing::IsSupersetOf({HasSubstr("已经有这个池子了"), HasSubstr("加载不到这个Obj啊")}));
    ASSERT_EQ(ui->dicPath2TemplatePool.size(), 1u);
    auto& pool = *ui->dicPath2TemplatePool.at("gui/prefabs/a.prefab");
    EXPECT_EQ(std::tuple(pool.Despawned().size(), pool.cullMaxPerPass, pool.limitAmount), std::tuple(1u, 5, 100));

    SceneObject* kept = pool.Despawned().front();
    Open("A");
    ASSERT_EQ(&View("A")->Owner(), kept);
    auto* mark = kept->GetComponent<UICacheMark>();
    int told = 0;
    mark->onDespawn = [&] { ++told; };
    ui->CloseUIPanel(View("A"), false);
    // The close has already put the object back, so Destroy must neither call onDespawn again nor
    // list it twice; listed twice, it could be handed out to two openings.
    ui->Destroy(kept);  // a second time: it is at home already
    EXPECT_EQ(told, 1);
    EXPECT_EQ(mark->state, UICacheMark::UIPoolState::Despawned);
    EXPECT_EQ(kept->Parent()->name, "UIPool");
    EXPECT_EQ(pool.Despawned(), std::vector{kept});
    Open("A");
    EXPECT_EQ(&View("A")->Owner(), kept);

    // A despawned item is handed out again by the next SpawnItem of its name, and an unknown name
    // gives nil. CacheItem gets 0 as its last argument, and the pool still ends up with a
    // preloadAmount of 1.
    game.Lua().DoString(R"(
        local ui = ZQ.AppFacade.uiManager
        item = ui:LoadUITemplate(nil, "gui/prefabs/B.prefab")
        ui:CacheItem("spark", item, 0)
        one = ui:SpawnItem("spark", ui.uiRootCanvas.transform)
        assert(one.name:find("spark") and one.parent.name == "UICanvas")
        ui:DespawnItem(one)
        assert(ui:SpawnItem("spark", nil) == one)
        assert(ui:SpawnItem("none", nil) == nil)
        assert(ui:CheckObjectTreeSame(item, item) and not ui:CheckObjectTreeSame(item, ui.uiRootCanvas.object)))");
    EXPECT_EQ(ui->uiSpawnPool->Find("spark")->preloadAmount, 1);
    ui->ClearUIPool();
    game.Frames(1);
    EXPECT_FALSE(View("A"));
}

TEST_F(UIManagerTest, MessagesAndLayers) {
    ui->InitLayerParents();
    EXPECT_EQ(ui->GetLayerParent("Loading")->Owner().GetComponent<engine::Canvas>()->SortingOrder(), 200);
    EXPECT_EQ(ui->GetLayerParent("None"), nullptr);
    ui->RegisterUICommand({"PING", "OUT_LOADING_PANEL"});
    game.Facade().SendMessageCommand("PING", 7);
    // A message sent with LuaSendMessageCommand is not handed back to the scripts, so 8 does not
    // appear in Told.
    game.Lua().DoString("ZQ.AppFacade.instance:LuaSendMessageCommand('PING', 8)");
    EXPECT_EQ(Told(), "PING=7");
    ui->RemoveUICommand({"PING"});
    game.Facade().SendMessageCommand("PING", 9);
    EXPECT_EQ(Told(), "");

    auto* common = ui->GetLayerParent("Common")->Owner().GetComponent<engine::Canvas>();
    ui->HideChildCanvasInLoading();
    EXPECT_FALSE(common->Enabled());
    EXPECT_FALSE(ui->uiRootCanvas()->Enabled());
    EXPECT_TRUE(ui->GetLayerParent("Loading")->Owner().GetComponent<engine::Canvas>()->Enabled());
    ui->ShowChildCanvasAfterLoading();
    EXPECT_TRUE(common->Enabled());
}

TEST_F(UIManagerTest, OrientationAndConversions) {
    using O = engine::ScreenOrientation;
    auto& screen = game.world.Get<engine::Screen>();
    auto send = [&](const char* message) { game.Facade().SendMessageCommand(message); };
    game.Facade().RegisterLuaCommand({"ON_ORIENTATION_CHANGED"});
    game.Frames(2);
    EXPECT_EQ(Told(), "ON_ORIENTATION_CHANGED=0");
    screen.Hold(O::LandscapeRight), game.Frames(2);
    EXPECT_EQ(Told(), "ON_ORIENTATION_CHANGED=1");

    ASSERT_TRUE(ui->uiRootCanvas());
    EXPECT_TRUE(ui->uiCamera()->GetTransform().IsChildOf(&ui->uiRootCanvas()->GetTransform()))
        << "a copy names its own camera";
    send("CHANGE_ORIENTATION_TO_PORTRAIT");
    // The side held before is kept in originOrientation so that IN_LOADING_PANEL can turn back to
    // it; afterwards it is None again.
    EXPECT_EQ(ui->originOrientation, O::LandscapeRight);
    EXPECT_EQ(ui->canvasScaler->referenceResolution, engine::vec2(750, 1334));
    EXPECT_EQ(std::pair(screen.Width(), screen.Height()), std::pair(750, 1334));
    game.Frames(2);
    send("IN_LOADING_PANEL");
    EXPECT_EQ(std::pair(screen.Width(), ui->originOrientation), std::pair(1334, O::None));
    game.Frames(2);
    EXPECT_EQ(Told(), "");  // the same side as before

    // The world's plates keep their size on the screen; a point ahead of the camera lands in the middle.
    auto* camera = game.world.NewObject("Camera")->AddComponent<engine::Camera>();
    camera->Owner().tag = "MainCamera";
    camera->GetTransform().SetPosition({5, 1, 0});
    game.Frames(1);
    float scale = ui->uiRootCanvas()->GetTransform().LocalScale().z;
    // 0.5235988 is 30 degrees in radians, half of a 60 degree view. With 90 degrees the half is
    // 45, whose tangent is 1, so the later check is scale / 5 alone.
    EXPECT_NEAR(ui->ui3DRoot()->GetTransform().LocalScale().x, scale * std::tan(0.5235988f) / 5, 1e-7f);
    ui->HideTopLogo();
    camera->fieldOfView = 90, game.Frames(1);
    EXPECT_FALSE(ui->ui3DRoot()->Owner().ActiveSelf());
    ui->RestoreTopLogo(), game.Frames(1);
    EXPECT_NEAR(ui->ui3DRoot()->GetTransform().LocalScale().x, scale / 5, 1e-7f);
    camera->fieldOfView = 60, game.Frames(1);
    engine::vec4 ahead = Utility::PUtilProjection::WorldToUI(ui->worldToUIMatrix, {5, 1, 10});
    // w carries the distance from the camera, here 10, and x and y must be divided by it. The next
    // point lies on the upper edge of the view, 10 * tan(30 degrees) above the axis, and lands at
    // 5.
    EXPECT_NEAR(ahead.w, 10, 0.01f);
    EXPECT_NEAR(ahead.x / ahead.w, 0, 1e-4f);
    EXPECT_NEAR(Utility::PUtilProjection::WorldToUI(ui->worldToUIMatrix, {5, 1 + 10 * std::tan(0.5235988f), 10}).y / 10,
                5, 1e-3f);
    EXPECT_GT(ui->GetWorldPosIsInCameraRightValue(6, 1, 10), 0);

    game.world.Get<engine::Graphics>().SetSize(2000, 1000);
    game.Frames(1);
    // The canvas is 1334 wide on a screen of 2000, a factor of 0.667: 1000 becomes 667 and 500
    // becomes 333.5.
    engine::vec2 point = ui->ScenePositionToCanvasPosition(1000, 500);
    EXPECT_NEAR(point.x, 667, 0.01f);
    EXPECT_NEAR(point.y, 333.5f, 0.01f);
    EXPECT_TRUE(ui->CheckScreenPointInRectangle(*ui->uiRootCanvas()->Owner().Rectangle(), 1999, 10));
    game.world.NewObject("Hit", &ui->uiRootCanvas()->Owner(), true)->AddComponent<engine::Image>();
    game.Frames(1);
    // RaycastAll empties the list it is given, so "old" and "older" are gone and the one hit
    // remains; without a list it returns one of its own.
    game.Lua().DoString(R"(
        local data, list = ZQ.AppFacade.uiManager.eventSystem:NewEvent(), { "old", "older" }
        data.position = { x = 1000, y = 500 }
        ZQ.AppFacade.uiManager:RaycastAll(data, list)
        assert(#list == 1 and list[1].object.name == "Hit")
        assert(#ZQ.AppFacade.uiManager:RaycastAll(data) == 1))");
    point = ui->CanvasPositionToWorldPosition(667, 333.5f);
    EXPECT_NEAR(point.x, 0, 1e-3f);
    EXPECT_NEAR(point.y, 0, 1e-3f);
}

TEST(UIManagerSurface, ScriptsReachIt) {
    // An empty result means that each name was found. Scripts use the names as spelled here, so
    // they have to match letter by letter.
    EXPECT_THAT(
        MissingForScripts({{"ZQ.Mgr.UIManager", {"openedPanelDic",     "needNoCloseList",       "layerParents",
                                                 "task_ui_queue",      "oneFrameOpenUICount",   "canvasScaler",
                                                 "uiSpawnPool",        "desiredOrientation",    "newUIPanelJson",
                                                 "newAtlasPathExist",  "normalPanel2HidePanel", "soucreObjDict",
                                                 "itemBundleDict",     "weakAssetPool",         "World2UI",
                                                 "SpareFuncC5",        "CheckObjectTreeSame",   "TextureFromColorMap",
                                                 "ScreenAutoRotation", "DelayDestroyLogo",      "SendPostToToken",
                                                 "WaitMessageBox"}},
                           {"ZQ.Mgr.UIInfo", {"template", "panel", "actionAfterOpen", "openType", "layer"}},
                           {"ZQ.Panel.MessageBoxInfo", {"()", "GetMessageInfo", "autoDelayLeft"}},
                           {"ZQ.Panel.MessageBox", {"SetMessageBoxInfo", "RefreshContenet", "SetProgressBarInfo"}},
                           {"ZQ.Mgr.MessageBoxRequest", {"isLeftButtonClicked", "Resume"}},
                           {"UICacheMark", {"path", "onDespawn", "state", "ResetUI"}}}),
        IsEmpty());
}
}  // namespace ZQ::Mgr

/*
 * Checks the fight and lesson controls from outside: through simulated touches, through messages
 * sent from Lua, or by calling their step methods directly. The skill slot tests need a camera and
 * a canvas, and share a static press id that must be free when a test begins. The timer tests run
 * with a game manager and place end times relative to its GameTime, then call a step with 0 to
 * refresh the text. The lesson tests use only the interface fixture and small scenes built on the
 * spot.
 */
#include "core/utility/format.h"
#include "engine/ui/interface_test.h"
#include "platform/game_manager.h"
#include "support/game_test.h"
#include "ui/controls/guide_event_filter.h"
#include "ui/controls/paint_board.h"
#include "ui/controls/scale_aware_layout.h"
#include "ui/controls/small_parts.h"
#include "ui/hud/damage_numbers.h"
#include "ui/hud/item_slot.h"
#include "ui/hud/revive_markers.h"
#include "ui/hud/skill_slot.h"
#include "ui/hud/timer_labels.h"
#include "ui/manager/ui_manager.h"

using namespace engine;
using Orvane::Panel::SkillSlot;
using ZQ::Panel::DamageNumberItem;
using ZQ::Panel::DamageNumberManager;

/// A button of 100 x 100 pixels in the lower left corner, seen by a camera.
struct SkillSlotTest : InterfaceTest {
    std::vector<std::string> told;
    SkillSlot* Slot(int id, float x, bool inRelease, bool withPan) {
        SceneObject* object = Box("Slot", {x, 0, 100, 100});
        object->AddComponent<Image>();
        object->AddComponent<UIButton>();
        if (withPan) object->AddComponent<Glimora::Panel::TouchPan>();
        auto* slot = object->AddComponent<SkillSlot>();
        slot->SetSlotInfo(id, true, inRelease);
        slot->actionUseSkill = [this, id] { told.push_back("use" + std::to_string(id)); };
        return slot;
    }
    SkillSlotTest() {
        SceneObject* camera = world.NewObject("Camera", root);
        auto* seen = camera->AddComponent<Camera>();
        seen->orthographic = true, seen->orthographicSize = 300;
        camera->GetTransform().SetLocalPosition({0, 0, -100});
        canvas->SetWorldCamera(seen);
        canvas->SetMode(RenderMode::Camera);
        // The id is static and would carry a press left by an earlier test into this one, where it
        // would block other slots.
        SkillSlot::prevPressSlotId = 0;
    }
    // Shutting the world down here ends the slots while told, which their callbacks write to,
    // still exists; members are destroyed only after this body.
    ~SkillSlotTest() override { world.Shutdown(); }
};

TEST_F(SkillSlotTest, UsesItsSkillOnceATap) {
    for (bool withPan : {false, true}) {
        for (bool inRelease : {false, true}) {
            SkillSlot* slot = Slot(1, 0, inRelease, withPan);
            Frame();
            told.clear();
            Tap({50, 50});
            EXPECT_THAT(told, testing::ElementsAre("use1")) << withPan << inRelease;
            EXPECT_EQ(slot->isPressInside(), inRelease) << "scripts hear of the thumb's place in release mode only";
            DestroyNow(&slot->Owner());
        }
    }
}

TEST_F(SkillSlotTest, LeavingTheButtonCancels) {
    SkillSlot *one = Slot(1, 0, true, true), *two = Slot(2, 200, true, false);
    Frame();
    Touch(TouchPhase::Began, {50, 50});
    Touch(TouchPhase::Began, {250, 50}, 1), Touch(TouchPhase::Ended, {250, 50}, 1);
    EXPECT_THAT(told, testing::IsEmpty()) << "one at a time";
    // The button is 100 high: 80 is a drag within it, 300 has left it, and the release out there
    // must not fire.
    Touch(TouchPhase::Moved, {50, 80}), Touch(TouchPhase::Moved, {50, 300});
    Frame();
    EXPECT_FALSE(one->isPressInside());
    Touch(TouchPhase::Ended, {50, 300});
    EXPECT_THAT(told, testing::IsEmpty());
    EXPECT_EQ(SkillSlot::prevPressSlotId, 0) << "free again";
    Touch(TouchPhase::Began, {50, 50}), Touch(TouchPhase::Moved, {50, 80}), Touch(TouchPhase::Ended, {50, 80});
    EXPECT_THAT(told, testing::ElementsAre("use1")) << "dragged, but still inside";
    // No release follows: disabling the slot has to give up the press by itself, or the static id
    // would keep other slots locked.
    Touch(TouchPhase::Began, {250, 50});
    two->SetButtonEnable(false);
    Frame();
    EXPECT_EQ(SkillSlot::prevPressSlotId, 0) << "switched off under the thumb";
    EXPECT_EQ(told.size(), 1u);
}

/// With the manager that knows the game's time.
struct FightTimeTest : testing::Test {
    GameTest game;
    ZQ::Mgr::GameManager* manager = nullptr;
    FightTimeTest() {
        game.StartScripts();
        manager = static_cast<ZQ::Mgr::GameManager*>(game.Add("ZQ.Mgr.GameManager"));
    }
    Text* Label(const char* name, SceneObject* parent) {
        return game.world.NewObject(name, parent, true)->AddComponent<Text>();
    }
};

TEST_F(FightTimeTest, ASlotCountsDown) {
    SceneObject* object = game.world.NewObject("Slot", nullptr, true);
    Text* label = Label("CDTime", object);
    auto* slot = object->AddComponent<SkillSlot>();
    int ended = 0, reset = 0;
    slot->actionCDEnd = [&] { ++ended; }, slot->actionCDReset = [&] { ++reset; };
    slot->SetSlotInfo(1, true, false), slot->SetSkillInfo(7, 10);
    // Digits are cut, not rounded: 0.57 gives 0.5, and 5.9 gives 5 padded to two places. 1500
    // seconds is too long to show. The map runs in ascending order, so the 1500 is still running
    // after the loop.
    for (auto& [left, text] : std::map<double, std::string>{{0.57, "0.5"}, {5.9, " 5"}, {42.3, "42"}, {1500, ""}}) {
        slot->SetSkillNt(manager->GameTime() + left);
        slot->EachFixedStep(0);
        EXPECT_EQ(label->GetText(), text) << left;
    }
    // An end time of 0 clears the cool-down left by the loop, which counts as a reset and not as
    // an end; clearing again finds nothing to reset.
    slot->SetSkillNt(0);
    EXPECT_EQ(reset, 1);
    slot->SetSkillNt(0);
    EXPECT_EQ(reset, 1) << "nothing ran";
    slot->SetSkillNt(manager->GameTime() + 5), slot->EachFixedStep(0);
    slot->SetQteInfo(true, 2, manager->GameTime() + 2), slot->EachFixedStep(0);
    EXPECT_EQ(ended, 1) << "a follow-up ends it";
    slot->SetEvolutionSkillCdInfo(5, true), slot->SetQteInfo(false, 0, 0);
    // The end time passes from 5 seconds ahead to 1 second behind, yet the count stays at the 1
    // from the follow-up.
    slot->SetEvolutionSkillNt(manager->GameTime() + 5), slot->EachFixedStep(0);
    slot->SetEvolutionSkillNt(manager->GameTime() - 1), slot->EachFixedStep(0);
    EXPECT_EQ(ended, 1) << "what just goes on ends without a word";
}

TEST_F(FightTimeTest, AnItemTakesTheLongestCoolDown) {
    SceneObject* object = game.world.NewObject("Item", nullptr, true);
    Text* label = Label("CDTime", object);
    // The object sleeps while the component is added, so enableCD is already set when the slot
    // first becomes active.
    object->SetActive(false);
    auto* slot = object->AddComponent<Orvane::Panel::ItemSlot>();
    slot->enableCD = true;
    object->SetActive(true);
    slot->InitItemInfo(3, 17, true);
    // Both end times travel in milliseconds while GameTime counts seconds, hence the factor 1000
    // on each part; the frame then brings the label up to date.
    auto send = [&](int item, double itemSeconds, double groupSeconds) {
        game.Lua().CallFunction("send", item, manager->GameTime() * 1000 + itemSeconds * 1000,
                                manager->GameTime() * 1000 + groupSeconds * 1000);
        slot->EachFrame(0);
    };
    game.Lua().DoString(
        "function send(item, nt, groupNt) ZQ.AppFacade.instance:LuaSendMessageCommand('ITEM_CD_UPDATED', "
        "{ groupId = 3, itemId = item, itemNt = nt, groupNt = groupNt, itemCD = 9000, groupCD = 4000 }) end");
    // Item 18 shares group 3 with the slot's item 17, so only the group's 3.6 seconds apply and
    // the 9 are ignored. The label shows 4, not the 3 that cutting off would give.
    send(18, 9, 3.6);
    EXPECT_EQ(label->GetText(), "4") << "another item of its group";
    EXPECT_EQ(slot->itemCD, 4000);
    // Now both times concern the slot's own item, and the longer one wins: 8.6 over 1, together
    // with the full length of 9000 that belongs to it.
    send(17, 8.6, 1);
    EXPECT_EQ(label->GetText(), "9");
    EXPECT_EQ(slot->itemCD, 9000);
}

TEST_F(FightTimeTest, NumbersOfOnePairPushEachOther) {
    auto number = [&](float start, int64_t target) {
        auto* item = game.world.NewObject("number")->AddComponent<DamageNumberItem>();
        item->playStartTime = start, item->sourceId = 1, item->targetId = target, item->collision = true;
        DamageNumberManager::AddItem(item);
        return item;
    };
    DamageNumberItem *first = number(0, 2), *other = number(0.1f, 3), *second = number(0.3f, 2),
                     *third = number(0.6f, 2);
    // Each later number of the pair 1 and 2 lifts the earlier ones by 50: first is pushed by
    // second and third, second by third alone. The number for target 3 belongs to another pair and
    // stays.
    EXPECT_EQ(first->offset.y, 100);
    EXPECT_EQ(second->offset.y, 50);
    EXPECT_EQ(third->offset.y, 0);
    EXPECT_EQ(other->offset.y, 0);
    // With third gone, second is the latest of its pair; a number at 1.2 comes 0.9 after it,
    // against the steps of 0.3 that pushed before.
    DestroyNow(&third->Owner());
    number(1.2f, 2);
    EXPECT_EQ(second->offset.y, 50) << "too long after it";
    // The container is static and outlives the world, so items have to leave it as they are
    // destroyed.
    game.world.Shutdown();
    EXPECT_TRUE(DamageNumberManager::container.IsEmpty());
}

TEST_F(FightTimeTest, TimersSayWhatIsLeft) {
    // The spell message gives its start, 7 seconds ago, in milliseconds but its duration in
    // seconds; the buff times are in seconds throughout.
    game.Lua().DoString(
        "function send(name, body) ZQ.AppFacade.instance:LuaSendMessageCommand(name, body) end\n"
        "function buffs(name, now) local list = {}\n"
        "for i, left in ipairs { 12.5, -0.5, -1.5, 3.5 } do list[i] = { name = 'B' .. i, time = now, lastTime = left } "
        "end\n"
        "send(name, list) end\n"
        "function spell(now) send('PLAYER_START_SPELL', { startTime = (now - 7) * 1000, spellTime = 5 }) end");
    Text* list = Label("Buffs", nullptr);
    auto* buffs = list->Owner().AddComponent<Orvane::Panel::BuffLabel>();
    game.Lua().CallFunction("buffs", std::string("UPDATE_TARGET_BUFFS"), manager->GameTime());
    EXPECT_TRUE(buffs->buffList.empty()) << "somebody else's";
    game.Lua().CallFunction("buffs", std::string("UPDATE_PLAYER_BUFFS"), manager->GameTime());
    buffs->EachFrame(0);
    // Of the times left, -0.5 becomes 0 and stays in the text, while -1.5 becomes -1 and drops
    // out, although B3 remains in buffList.
    EXPECT_EQ(list->GetText(), "B1<12> B2<0> B4<3> ") << "cut off towards 0";
    list->Owner().SetActive(false);
    game.Lua().CallFunction("send", std::string("UPDATE_PLAYER_BUFFS"), 7);
    EXPECT_EQ(buffs->buffList.size(), 4u) << "hidden, it hears nothing";

    SceneObject* bars[2];
    for (auto& bar : bars) bar = game.world.NewObject("Bar", nullptr, true);
    Text *spell = Label("Label", bars[0]), *pause = Label("Label", bars[1]);
    auto* speller = bars[0]->AddComponent<Orvane::Panel::SkillSpellBar>();
    auto* pauser = bars[1]->AddComponent<Orvane::Panel::SkillGCDBar>();
    EXPECT_FALSE(bars[0]->Active() || bars[1]->Active()) << "until something runs";
    // The spell began 7 seconds ago and lasts 5, so the shown progress has to stop at 5.00.
    game.Lua().CallFunction("spell", manager->GameTime());
    speller->EachFrame(0);
    EXPECT_EQ(spell->GetText(), "5.00/5.00");
    game.Lua().CallFunction("send", std::string("PLAYER_STOP_SPELL"), 0);
    EXPECT_FALSE(bars[0]->Active());
    game.Lua().CallFunction("send", std::string("PLAYER_UPDATE_SKILL_GCD"), manager->GameTime() + 9.5);
    pauser->EachFrame(0);
    EXPECT_THAT(pause->GetText(), testing::StartsWith("GCD : 9."));
    game.Lua().CallFunction("send", std::string("PLAYER_UPDATE_SKILL_GCD"), manager->GameTime() - 1);
    pauser->EachFrame(0);
    EXPECT_FALSE(bars[1]->Active());
}

TEST_F(FightTimeTest, TheNearestReviveMarkLiesOnTop) {
    auto* ui = static_cast<ZQ::Mgr::UIManager*>(game.Add("ZQ.Mgr.UIManager"));
    ui->worldToUIMatrix = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1}, {0, 0, 0, 0}};  // as deep as z
    SceneObject* object = game.world.NewObject("Marks", nullptr, true);
    auto* panel = object->AddComponent<ZQ::Panel::ReviveSkillPanel>();
    std::map<float, ZQ::Panel::ReviveTargetItem*> marks;
    // 0.5 and 50 lie on the limits, 0.51 and 49.9 just within them, so a change from a strict to
    // an inclusive comparison would show.
    for (float depth : {10.0f, 0.5f, 50.0f, 0.51f, 49.9f, 20.0f, -5.0f}) {
        auto* mark = marks[depth] =
            game.world.NewObject("mark", object, true)->AddComponent<ZQ::Panel::ReviveTargetItem>();
        mark->trans = &mark->GetTransform(), mark->sortPanel = panel;
        mark->offset = {0, 0, 0}, mark->targetPosition = {0, 0, depth};
        // Adding twice must register once: seven marks less the one destroyed later leave the 6
        // counted at the end.
        panel->AddTarget(mark), panel->AddTarget(mark);
    }
    for (int i = 0; i < 2; ++i) panel->EachLateFrame(0);  // sorted by the distances of the last frame
    // The map runs from the smallest depth up, so places count down from 6 for -5 to 0 for 50.
    // Marks out of range are scaled to 0 but keep their place in the order.
    int place = 6;
    for (auto& [depth, mark] : marks) {
        EXPECT_EQ(mark->Owner().SiblingIndex(), place--) << depth;
        EXPECT_EQ(mark->GetTransform().LocalScale().x, depth > 0.5f && depth < 50 ? 1 : 0) << depth;
    }
    marks[10]->visible = false;
    DestroyNow(&marks[20]->Owner());
    panel->EachLateFrame(0);
    EXPECT_EQ(panel->targetList.size(), 6u);
    EXPECT_EQ(marks[10]->GetTransform().LocalScale().x, 0);
}

// --- a lesson, a painting, gaps --------------------------------------------------------------------------------------

struct LessonTest : InterfaceTest {};

TEST_F(LessonTest, EveryTapGoesToTheOneControl) {
    std::vector<std::string> told;
    auto* button = Picture("Button", {0, 0, 100, 50})->Owner().AddComponent<UIButton>();
    button->actionClick = [&] { told.push_back("button"); };
    auto* filter = Picture("Lesson", {0, 0, 800, 600})->Owner().AddComponent<GuideEventFilter>();
    filter->actionPointDown = [&] { told.push_back("down"); }, filter->actionPointUp = [&] { told.push_back("up"); };
    filter->actionClick = [&] { told.push_back("click"); };
    filter->SetGuideTarget(&button->Owner());
    Frame();
    // The point is far outside the button's 100 x 50, so the click can reach the button only
    // through the filter, which passes it on before its own click callback.
    Tap({700, 500});
    EXPECT_THAT(told, testing::ElementsAre("down", "up", "button", "click"));
    DestroyNow(&button->Owner());
    told.clear();
    Tap({700, 500});
    filter->SetGuideTarget(nullptr);
    EXPECT_THAT(told, testing::ElementsAre("down", "up", "click")) << "nobody there to be released";
}

TEST_F(LessonTest, FiltersThatPointAtEachOtherComeToAnEnd) {
    int clicks = 0;
    SceneObject& layer = Picture("Lesson", {0, 0, 800, 600})->Owner();
    for (int i = 0; i < 3; ++i) {
        auto* filter = layer.AddComponent<GuideEventFilter>();
        filter->actionClick = [&] { ++clicks; };
        // The layer is its own target: a click passed on returns to all three filters, so the
        // calls would grow as 3, 9, 27 unless the passing on is stopped.
        filter->SetGuideTarget(&layer);
    }
    layer.GetComponent<GuideEventFilter>()->InvokePointClick();
    EXPECT_LT(clicks, 100) << "three more at each level would be billions";
}

TEST_F(LessonTest, PaintsWithRoundStrokes) {
    SceneObject* panel = Box("Panel", {0, 0, 400, 400});
    Box("PaintBoard", {0, 0, 300, 300}, panel)->AddComponent<Image>();
    Box("Background", {0, 0, 200, 100}, panel);
    auto* board = panel->AddComponent<PaintBoard>();
    auto painted = [&] {
        int count = 0;
        // Pixels are four bytes each with alpha last, so stepping from 3 by 4 counts those that
        // are not fully transparent.
        for (size_t i = 3; i < board->pixels.size(); i += 4) count += board->pixels[i] != 0;
        return count;
    };
    board->paintColor = {1, 0, 0, 1};
    // The counts equal the grid points strictly nearer than the brush size: for 3, the squared
    // distances 0, 1, 2, 4, 5 and 8 give 1 + 4 + 4 + 4 + 8 + 4 = 25, while including distance 3
    // itself would give 29.
    for (auto [size, count] : {std::pair(0, 0), {1, 1}, {3, 25}}) {
        board->ClearBoard();
        board->brushSize = size;
        board->DrawCircle({60, 110});
        EXPECT_EQ(painted(), count) << size;
    }
    // -1e30 does not fit into an int, so coordinates have to be limited before they become pixel
    // numbers.
    board->DrawCircle({-1e30f, 5}), board->DrawLine({290, 290}, {500, 500});  // cut off at the edges
    board->showColor = {0, 0, 1, 1};
    board->SetShowPic();
    // The 200 x 100 picture is cut from the centre of the 300 x 300 board, 50 in and 100 up, so
    // the dot at 60, 110 lands on 10, 10. Its red is replaced by showColor.
    EXPECT_EQ(board->showText->GetPixel(10, 10), (Color{0, 0, 1, 1})) << "its middle";
    EXPECT_EQ(board->showText->GetPixel(100, 50), (Color{0, 0, 0, 0}));
}

TEST_F(LessonTest, APanelThatHidesLetsGoOfThePaintingFinger) {
    SceneObject* panel = Box("Panel", {0, 0, 100, 100});
    Box("PaintBoard", {0, 0, 100, 100}, panel)->AddComponent<Image>();
    auto* board = panel->AddComponent<PaintBoard>();
    int strokes = 0;
    board->actionRelease = [&] { ++strokes; };
    auto first = Make<PointerEventData>(), second = Make<PointerEventData>();
    board->OnPointerDown(*first), board->OnPointerDown(*second), board->OnPointerUp(*second);
    EXPECT_EQ(strokes, 0) << "one finger paints";
    // Hiding drops the first finger although it never came up; otherwise the second could not
    // start a stroke here.
    panel->SetActive(false), panel->SetActive(true);
    board->OnPointerDown(*second), board->OnPointerUp(*second);
    EXPECT_EQ(strokes, 1);
}

TEST_F(LessonTest, SmallPartsFollowTheirRectangles) {
    auto *one = Sprite::Whole(Texture::Make(2, 2)), *two = Sprite::Whole(Texture::Make(4, 4));
    auto *atlas = Box("Atlas", {0, 0, 10, 10})->AddComponent<UIImageAtlas>(),
         *other = Box("Atlas", {0, 0, 10, 10})->AddComponent<UIImageAtlas>();
    auto* image = Box("Raw", {0, 0, 10, 10})->AddComponent<RawImage>();
    EXPECT_FALSE(atlas->SetSprite("one", image)) << "there is none";
    atlas->AddSprite("one", one), atlas->AddSprite("two", two);
    // The sprite was added through atlas and is found through other, so the two share one table.
    // The texture is that of the sprite added last, even when an earlier name is asked for.
    EXPECT_TRUE(other->SetSprite("one", image));
    EXPECT_EQ(image->GetTexture(), two->texture.Get()) << "all share the last one";

    SceneObject* strip = Box("Strip", {0, 0, 800, 100});
    SceneObject *left = Box("Left", {0, 0, 800, 100}, strip), *right = Box("Right", {0, 0, 800, 100}, strip);
    left->Rectangle()->SetAnchoredPosition({-790, 0}), right->Rectangle()->SetAnchoredPosition({10, 0});
    auto* runs = strip->AddComponent<LoopMoveBg>();
    // The speed is in world units; scaling it makes a step of 1 second move 20 local units. Left
    // goes from -790 to -810, past its width of 800, and re-enters at 800, while right goes from
    // 10 to -10.
    runs->moveSpeed = 20 * strip->GetTransform().WorldScale().x;
    runs->EachFixedStep(1);
    EXPECT_EQ(left->Rectangle()->AnchoredPosition().x, 800) << "comes in again";
    EXPECT_NEAR(right->Rectangle()->AnchoredPosition().x, -10, 0.01f);

    SceneObject* target = Box("Target", {0, 0, 300, 200});
    auto* grows = Box("Grows", {0, 0, 10, 10})->AddComponent<AdjustScaleBySizeDelta>();
    grows->target = target->Rectangle(), grows->proportion = vec2(0.01f);
    grows->WhenStarted();
    // A change of 0.05 is too small to be taken over: 300.05 x 0.01 would be 3.0005, outside the
    // tolerance, but the scale stays at 3. At 300.5 it follows.
    for (auto [width, scale] : {std::pair(300.05f, 3.0f), {300.5f, 3.005f}}) {
        target->Rectangle()->SetSizeDelta({width, 200});
        grows->EachFrame(0);
        EXPECT_NEAR(grows->GetTransform().LocalScale().x, scale, 1e-4f) << width;
    }

    auto* told = Material::Make("UI/Default");
    auto* mask = target->AddComponent<MaskParticle>();
    mask->materialList = {told, nullptr, told};
    target->GetTransform().SetPosition({5, 6, 0});
    mask->EachFixedStep(0);
    EXPECT_EQ(told->GetFloat("_MaxX"), mask->maxX);
    EXPECT_GT(mask->maxX, mask->minX);
}

TEST_F(LessonTest, WhatHasNoScaleTakesNoRoom) {
    auto* row = Box("Row", {0, 0, 400, 100})->AddComponent<ScaleAwareHorizontalLayout>();
    SceneObject* boxes[3];
    for (auto& box : boxes) box = Box("Box", {0, 0, 100, 100}, &row->Owner());
    Frame();
    float second = boxes[1]->GetTransform().Position().x;
    boxes[1]->GetTransform().SetLocalScale(vec3(0));
    Frame();
    EXPECT_EQ(boxes[2]->GetTransform().Position().x, second);
    // Even a scale of 0.0001 takes the full width of 100: the layout leaves out what is scaled to
    // 0 and does not shrink the room with the scale.
    boxes[1]->GetTransform().SetLocalScale(vec3(0.0001f));
    Frame();
    EXPECT_EQ(boxes[2]->GetTransform().Position().x, second + 100);
}

/*
 * Checks the controls from the side of the people who use them: that scripts can reach their
 * members by name, and that a panel written as a template file works with a script and fingers.
 * The second part turns a short text with placeholders into full JSON, builds a template from it
 * and places a copy on the screen. A Lua script then connects the controls to recorders that write
 * to one table, touches set them off, and the order in that table is the main result. Pictures
 * come from the fixture, which the world asks for assets by name.
 */
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/interpreter.h"
#include "engine/ui/interface_test.h"
#include "support/script_surface.h"
#include "ui/controls/button.h"
#include "ui/controls/dropdown.h"
#include "ui/controls/input_fields.h"
#include "ui/controls/rich_text.h"
#include "ui/controls/tabs.h"
#include "ui/controls/tweens.h"

using namespace engine;

// MissingForScripts gets type names with member names and returns those that scripts cannot reach.
// Comparing with an empty list makes a failure print exactly the missing names. A member that
// scripts are meant to use belongs in this list, spelled as scripts write it.
TEST(ControlsSurface, ScriptsReachEveryMember) {
    // Shared by GridAndLoop and GridAndLoopDynamic, so that a script can treat both alike. What
    // the second has beyond that stands in an entry of its own further down; a type may appear
    // more than once.
    const std::vector<std::string> grid = {"onInitializeItem",
                                           "mScroll",
                                           "cell_x",
                                           "cell_y",
                                           "cullContent",
                                           "minIndex",
                                           "maxIndex",
                                           "arrangeType",
                                           "startConner",
                                           "isLoopMode",
                                           "ConstraintCount",
                                           "InitChildItems",
                                           "ClearChild",
                                           "RePosition",
                                           "ResetPosition",
                                           "SetMinMaxIndex",
                                           "RefreshChildData",
                                           "getRealShouldPos",
                                           "getIndexWithRealIndex",
                                           "WrapChildPosWithRealIndex"};
    // Tweens between two values share these names; those with ends3 can also be given their ends
    // through SetFromPos and SetToPos.
    const std::vector<std::string> ends = {"from", "to"}, ends3 = {"from", "to", "SetFromPos", "SetToPos"};
    EXPECT_THAT(
        MissingForScripts({
            {"SceneObjectGrayState", {"SetGray", "ProcessChange", "goColorList", "isGray"}},
            {"UIInputField",
             {"OnSelect", "OnDeselect", "MyValidateInput", "actionSelect", "actionDeselect", "keyBoardHeight", "text"}},
            {"UIItemSplitField", {"Add", "Minus", "maxValue"}},
            {"UIButton", {"autoTween",        "longPressTime", "clickCd",          "btnText",           "actionPress",
                          "actionRelease",    "actionClick",   "actionLongPress",  "actionDoubleClick", "actionExit",
                          "actionMultiClick", "eventData",     "uiBtnPressSprite", "OnPointerClick",    "OnPointerExit",
                          "OnPointerDown",    "OnPointerUp",   "ReleasePoint",     "PauseTween",        "SetState",
                          "interactable"}},
            {"UIRaycastFilterButton", {"level", "actionClick"}},
            {"BaseTween",
             {"_curve",      "_loop",           "_style",       "_duration",     "_delay",       "ignoreTimeScale",
              "_updateType", "tweenGroupId",    "isEnablePlay", "isDisableKill", "onStart",      "onComplete",
              "onKill",      "ignoreAutoTween", "Play",         "PauseTween",    "PlayForwards", "PlayBackwards",
              "Kill",        "ResetTween"}},
            {"AlphaTween", ends},
            {"CanvasGroupTween", ends},
            {"PositionTween", ends3},
            {"RotationTween", ends3},
            {"ScaleTween", ends},
            {"ScaleTweenEx", ends3},
            {"SizeDeltaTween", ends3},
            {"ShakeTween", {"strengh", "vibrota"}},
            {"MoveTween", {"_add", "BackTween", "ResetPosition"}},
            {"MovePosition", {"target", "from", "to"}},
            {"TweenGroup",
             {"tweenGroupId", "onStart", "onComplete", "Play", "PlayForwards", "PlayBackwards", "Kill", "ResetTween"}},
            {"TweenPlayType", {"Normal", "Yoyo", "Incremental", "Reset"}},
            {"UISelectable", {"brightObject", "darkObject", "content", "NotifyObject"}},
            {"UITab",
             {"actionClick", "actionPublic", "actionSelectedClick", "actionDisableClick", "group", "isEnable", "isOn",
              "Set", "SetGroup", "RegisterTabGroup", "UnRegisterTabGroup", "AddContent", "ClearContent"}},
            {"UITabGroup", {"tabList", "RegisterTab", "UnRegisterTab", "NotifyUITabOn"}},
            {"UIToggle", {"actionChange", "isOn", "Set"}},
            {"UIDropdown",
             {"defaultImage", "actionClick", "actionCancel", "AddOptionByString", "AddOption", "ClearOption",
              "GetOptionCount"}},
            {"UIMissionList",
             {"missionPrefab", "missionDropdownPrefab", "subMissionPrefab", "AddMissionItem", "AddMissionDropdownItem",
              "AddSubmissionItem", "Clear"}},
            {"PlayImageGif", {"duration", "isOpen", "addSprite"}},
            {"UIFmodEmitter", {"trigger", "Event"}},
            {"UIFmodEmitter.TriggerType",
             {"none", "enable", "disable", "beginDrag", "drag", "endDrag", "down", "up", "click"}},
            {"GridAndLoop", grid},
            {"GridAndLoopDynamic", grid},
            {"GridAndLoopDynamic",
             {"customNewChildItem", "destroyChildItem", "overLine", "isCacheItem", "firstLoopItem"}},
            {"GridAndLoopAdapt",
             {"customNewChildItem",
              "onDestroyChildItem",
              "onUpdateItem",
              "onChildEnterViewPort",
              "onChildExitViewPort",
              "onRefreshComplete",
              "startCorner",
              "isLoopMode",
              "minIndex",
              "maxIndex",
              "spacing",
              "cullOffset",
              "minSize",
              "childCount",
              "SetItemSeed",
              "InitChildItems",
              "ClearChild",
              "CheckWrapContent",
              "SetWrapLimit",
              "ResetTopRealIndex",
              "LocationToRealIndexOnTop",
              "RefreshChildData",
              "Reposition",
              "ResetPosition",
              "SetContentToCurTrail",
              "SetContentToCurTop",
              "CheckScrollInTop",
              "CheckScrollInTrail"}},
            {"UILoopScroll", {"templateItems", "initOnCreate", "SetTemplateItems", "Init", "OnBeginDrag", "OnDrag"}},
            {"UIScrollSelect",
             {"contentRect", "targetRect", "itemText", "curve_scale", "curve_color", "itemNum", "selectColor",
              "otherColor", "SetRange", "GetCurrentValue", "OnBeginDrag", "OnDrag", "OnEndDrag"}},
            {"AnnularScroll",
             {"maxElementPerPage", "cellHeight", "offset", "smoothness", "OnBeginDrag", "OnEndDrag", "RecalEndPos",
              "SetPositionDirectly", "SetPositionToEndPosDirectly"}},
            {"CenterOnChild",
             {"onCenterCallBack", "onCenterFinshed", "centerMode", "speed", "stopSpeed", "centeredObject", "reCenter",
              "CenterOn", "OnEndDrag", "OnBeginDrag"}},
            {"ScrollViewEffect",
             {"leftAalpha", "rightAlpha", "middleAlpha", "leftPos", "rightPos", "middlePos", "leftScale", "rightScale",
              "middleScale", "hideOther", "CacheContents"}},
            {"GradientText",
             {"SetLeftColor", "SetRightColor", "SetTopColor", "SetBottomColor", "leftColor", "rightColor", "topColor",
              "bottomColor", "UseHorizontal", "UseVertical", "ModifyMesh"}},
            {"TextBurning", {"PlayBurning", "speed"}},
            {"UIRollText",
             {"isAutoRoll", "dirType", "speed", "delayRollTime", "refreshInterval", "isStop", "SetContentFit",
              "ResetContentFit", "SetSidePos", "EnableResetParams", "DisableResetParams", "ResetShow", "OnUILuaShow",
              "OnUILuaHide"}},
            {"ScrollViewDrag", {"callBackOnBeginDrag", "callBackOnDrag", "callBackOnEndDrag"}},
            {"RichText",
             {"text", "SetVerticesDirty", "GetImagesPool", "preferredWidth", "preferredHeight", "onHrefClick",
              "customAddAtlas", "customGetSprite", "customClearAtlas", "offsetPosX", "offsetPosY", "textOffsetPosY",
              "isUseFontSizeHeight", "OnPointerClick", "OnPointerDown", "OnPointerUp"}},
        }),
        testing::IsEmpty());
}

/// A panel as a template file holds it, with pictures of the sample game, driven by a script and by fingers.
struct PanelTest : InterfaceTest {
    // Keeps one sprite for a name, so repeated requests give the same object. A Ref turns false
    // when its sprite is destroyed, and the picture is then loaded again.
    std::map<std::string, Ref<Sprite>> sprites;
    // Maps picture names to four border widths. Without the file this is an empty object, and
    // sprites simply have no borders.
    Json slices = Json::Parse(ReadFile("base/pictures/ui/slices.json").value_or("{}"), "slices.json");

    // Answers the world's search for assets. A plain name such as "panel" is read from the folder
    // of interface pictures, one with a slash from the pictures of the game. The result is null if
    // no texture can be made.
    Sprite* PictureOf(const std::string& name) {
        // The reference stays valid because a map does not move its entries. After a failure the
        // entry remains empty, so the next request tries again.
        auto& sprite = sprites[name];
        if (sprite) return sprite.Get();
        std::string error;
        std::string folder = name.find('/') == std::string::npos ? "base/pictures/ui/" : "content/pictures/";
        Texture* texture = Texture::FromPicture(ReadFile(folder + name + ".png").value_or(""), error);
        if (!texture) return nullptr;
        sprite = Sprite::Whole(texture);
        sprite->name = name;
        // The file lists the sides in another order than the sprite: [1, 2, 3, 4] becomes {1, 4,
        // 3, 2}. A picture without an entry keeps its border as it is.
        if (auto& border = slices[name]; border.IsArray())
            sprite->border = {border[size_t(0)].Float(), border[size_t(3)].Float(), border[size_t(2)].Float(),
                              border[size_t(1)].Float()};
        return sprite.Get();
    }
};

// Not valid JSON until the test has filled it in: ROWS becomes the grid's items, and TEXT(...) a
// child named "text" with that wording, which paths such as "btnText": "text" rely on. The wording
// may not hold a closing parenthesis, since the search stops at the first one. A parenthesis
// followed directly by a double quote would end the raw string. Three columns of 100 fill the
// grid's width of 300; its 15 items make five lines, more than the height of 330 shows, and are
// used again for the 50 entries.
static const char* const shopPanel = R"({
  "name": "Shop", "rect": {"size": [740, 540]}, "components": [{"type": "engine.Image", "sprite": "panel", "type_": 0}],
  "children": [
    {"name": "tabs", "rect": {"position": [-180, 205], "size": [300, 60]}, "components": [{"type": "UITabGroup"}], "children": [
      {"name": "bag", "rect": {"position": [-75, 0], "size": [140, 56]}, "components": [
        {"type": "engine.Image", "sprite": "tab_off"}, {"type": "UITab", "group": "..", "content": ["/Shop/goods"], "brightObject": ["on"]}],
        "children": [{"name": "on", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "tab_on", "raycastTarget": false}]}, TEXT(背包)]},
      {"name": "chat", "rect": {"position": [75, 0], "size": [140, 56]}, "components": [
        {"type": "engine.Image", "sprite": "tab_off"}, {"type": "UITab", "group": "..", "content": ["/Shop/talk"], "brightObject": ["on"]}],
        "children": [{"name": "on", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "tab_on", "raycastTarget": false}]}, TEXT(聊天)]}]},
    {"name": "goods", "rect": {"position": [-180, 0], "size": [300, 330]}, "components": [
      {"type": "engine.Image", "sprite": "panel_dark"}, {"type": "engine.RectMask"}, {"type": "engine.ScrollView", "content": "rows", "horizontal": false, "movementType": "Clamped"}],
      "children": [{"name": "rows", "rect": {"anchorMin": [0, 1], "anchorMax": [0, 1], "pivot": [0, 1]},
        "components": [{"type": "GridAndLoop", "cell_x": 100, "cell_y": 100, "ConstraintCount": 3, "maxIndex": 50}], "children": [ROWS]}]},
    {"name": "talk", "rect": {"position": [-180, 0], "size": [300, 330]}, "components": [{"type": "engine.Image", "sprite": "panel_dark"}], "children": [
      {"name": "text", "rect": {"size": [260, 290]}, "components": [{"type": "RichText", "fontSize": 22, "lineSpacing": 1.3, "verticalOverflow": "Overflow"}]}]},
    {"name": "buy", "rect": {"position": [180, 140], "size": [240, 76]}, "components": [
      {"type": "engine.Image", "sprite": "button_teal"},
      {"type": "UIButton", "btnText": "text", "transition": "SpriteSwap", "spriteState": {"pressedSprite": "button_teal_pressed"}},
      {"type": "ScaleTween", "to": 1.08, "_duration": 0.1}], "children": [TEXT(购买)]},
    {"name": "drop", "rect": {"position": [180, 50], "size": [240, 76]}, "components": [
      {"type": "engine.Image", "sprite": "button_coral"}, {"type": "SceneObjectGrayState", "goColorList": [{"go": "."}]}, {"type": "UIButton", "btnText": "text"}],
      "children": [TEXT(丢弃)]},
    {"name": "sound", "rect": {"position": [100, -40], "size": [96, 52]}, "components": [
      {"type": "engine.Image", "sprite": "toggle_off"}, {"type": "UIToggle", "brightObject": ["on"]}],
      "children": [{"name": "on", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "toggle_on", "raycastTarget": false}]}]},
    {"name": "count", "rect": {"position": [180, -120], "size": [240, 60]}, "components": [
      {"type": "engine.Image", "sprite": "input"}, {"type": "UIItemSplitField", "textComponent": "text", "maxValue": 99}], "children": [TEXT()]}
  ]})";

TEST_F(PanelTest, WorksFromATemplateFile) {
    Ref<Font> font = ChineseFont();
    // Set before the template is made, because its texts name no font of their own.
    Text::defaultFont = font;
    // Sprites in the template are just names, so this has to be in place before FromJson. The type
    // asked for is ignored, as pictures are the only assets the panel names.
    world.findAsset = [this](const std::string& path, const Type&) -> Object* { return PictureOf(path); };
    std::string file = shopPanel, rows;
    // Commas go in front of every item but the first, as JSON allows none at the end. Item 4 gets
    // slot_gold, because 4 % 3 = 1. Print fills "{}" and leaves the other braces alone, so the
    // JSON needs no escapes.
    for (int i = 0; i < 15; ++i)
        rows += Print(
            "{}{\"name\": \"item {}\", \"rect\": {\"size\": [90, 90]}, \"components\": [{\"type\": \"engine.Image\", "
            "\"sprite\": \"slot_{}\"}], \"children\": [TEXT()]}",
            i ? "," : "", i, (const char*[]){"blue", "gold", "green"}[i % 3]);
    // The items contain TEXT() themselves, so they must be put in before the loop below replaces
    // those marks.
    file = Replace(Replace(file, "ROWS", rows), ", \"type_\": 0", "");
    // Replaces the first mark until none is left; what is put in contains no mark, so the loop
    // ends. The wording starts 5 characters in, after "TEXT(". For an empty TEXT() it has length
    // 0, and the 6 characters of the mark are still replaced as a whole.
    for (size_t at; (at = file.find("TEXT(")) != std::string::npos;) {
        size_t end = file.find(')', at);
        std::string text = file.substr(at + 5, end - at - 5);
        file.replace(
            at, end + 1 - at,
            Print(
                R"({"name": "text", "rect": {"stretch": true}, "components": [{"type": "engine.Text", "text": "{}", "fontSize": 26, "alignment": "MiddleCenter", "raycastTarget": false}]})",
                text));
    }
    // Runs before the listener is added, so that what is logged from the template onwards is what
    // counts.
    Frame();
    std::vector<std::string> complaints;
    // Whatever is more than information counts as a complaint: a wrong path, an unknown field or a
    // script error should not pass unnoticed just because the panel still looks right.
    int listener = AddLogListener([&](const LogLine& line) {
        if (line.level != LogLevel::Info) complaints.push_back(line.text);
    });
    // The rest of the test needs the template, so it stops here if there is none.
    Template* made = Template::FromJson(world, Json::Parse(file, "shop.prefab", JsonRules::Written), "shop.prefab");
    ASSERT_TRUE(made);
    // Made before the panel, so it lies behind it and shows the panel's transparent edges in the
    // saved pictures.
    Picture("ground", {0, 0, 800, 600}, {0.35f, 0.5f, 0.6f, 1});
    SceneObject* panel = Instantiate(*made->Root(), root);
    // The template does not say how images are drawn. Those whose sprite has a border are sliced,
    // so that corners keep their size when a small picture fills a large rectangle.
    for (Image* image : panel->GetComponentsBelow<Image>(true))
        if (image->GetSprite() && image->GetSprite()->border != vec4(0)) image->SetType(ImageType::Sliced);

    Interpreter lua;
    lua.Globals().Set("panel", panel);
    // The script returns this one sprite for any name, so both badges in the text show the same
    // picture.
    lua.Globals().Set("smile", PictureOf("badge"));
    // tell makes a function that adds its word and its arguments to the table, so a link with the
    // argument item_7 is noted as "link item_7". The toggle passes a boolean, which table.concat
    // does not accept, hence the tostring. The grid's callback is set before RePosition, which
    // fills the items through it; indices start at 0, so the text is one higher. Likewise
    // customGetSprite is set before the text that needs it. The drop button gets a click recorder
    // although it is disabled, to show that it stays silent.
    lua.DoString(R"(
        local function part(path, class) return panel:Find(path):GetComponent(class) end
        told = {}
        local function tell(text) return function(...) told[#told + 1] = text .. table.concat({...}, " ") end end

        local rows = part("goods/rows", GridAndLoop)
        rows.onInitializeItem = function(item, place, index) item:Find("text"):GetComponent(engine.Text).text = tostring(index + 1) end
        rows:RePosition()

        local talk = part("talk/text", RichText)
        talk.customGetSprite = function(name, atlas) return smile end
        talk.onHrefClick:Add(tell("link "))
        talk.text = "小明：快看<#badge^26>我的\n<a=item_7><color=#ffd060>[烈焰之剑]</color></a>，<uline color=#60ffb0>限时</uline>出售！\n<uline>下划线也会跟着文字一起换行显示</uline><#badge>"

        part("buy", UIButton).actionClick = tell("buy")
        part("buy", UIButton).actionLongPress = tell("long")
        part("drop", SceneObjectGrayState):ProcessChange()
        part("drop", UIButton):SetState(false)
        part("drop", UIButton).actionClick = tell("drop")
        part("sound", UIToggle).actionChange = function(on) tell("sound ")(tostring(on)) end
        part("tabs/chat", UITab).actionClick = tell("chat")
        part("count", UIItemSplitField).text = "7"
        part("count", UIItemSplitField):Add()
        part("buy", ScaleTween).onStart = tell("bounce")
    )");
    // Gives the layout and the texts set by the script time to settle before the picture is saved
    // and positions are read.
    Frame(), Frame();
    Save("panel_bag");
    // Looks the position up when it is called, so a touch goes to where the control is at that
    // moment.
    auto at = [&](const char* path) { return vec2(panel->Find(path)->GetTransform().Position()); };
    // The first tap meets a disabled button and must leave no line. The toggle starts off, so its
    // first line says true.
    Tap(at("drop")), Tap(at("sound"));
    // The button is held for eight frames: time for its tween to start and for the pressed picture
    // to show, but too short for the long press, which would add a line of its own.
    Touch(TouchPhase::Began, at("buy"));
    for (int i = 0; i < 8; ++i) Frame();
    // A second finger changes the tab while the first still holds the button. The press has to
    // survive this, so "chat" is noted before "buy".
    Touch(TouchPhase::Began, at("tabs/chat"), 1), Touch(TouchPhase::Ended, at("tabs/chat"), 1);
    Save("panel_chat");
    // The click comes with the release. The tween's way back does not call onStart, so "bounce"
    // stands in the list once.
    Touch(TouchPhase::Ended, at("buy"));
    // The chat tab has just switched this text on, so it can be hit now.
    RichText* talk = panel->Find("talk/text")->GetComponent<RichText>();
    // The place is looked up in the text that the vertices were made from, not in the source with
    // its tags, where the same character has another index.
    size_t sword = talk->Generator().Text().find(u'剑');
    // A character has four vertices, so number 10 would begin at vertex 40. The first one is a
    // corner of the character, and the step of 5 to the right and 5 down lands inside it. Vertices
    // are local to the text and must be turned into world positions for a touch.
    Tap(vec2(talk->GetTransform().PointToWorld(talk->Generator().Vertices()[sword * 4].position + vec3(5, -5, 0))));
    // The listener writes to a local vector and must be gone before that is.
    RemoveLogListener(listener);
    EXPECT_THAT(complaints, testing::IsEmpty());
    // The order is part of the check. Missing lines matter as well: there is none for the disabled
    // button and none for a long press.
    EXPECT_THAT(lua.Globals().Get<LuaTable>("told").List<std::string>(),
                testing::ElementsAre("sound true", "bounce", "chat", "buy", "link item_7"));
    // The script wrote 7 and called Add once; the limit of 99 is far away.
    EXPECT_EQ(panel->Find("count/text")->GetComponent<Text>()->GetText(), "8");
    // Item 4 still carries index 4, since the grid has not been scrolled, and shows one more than
    // that.
    EXPECT_EQ(panel->Find("goods/rows/item 4/text")->GetComponent<Text>()->GetText(), "5");
    // The default is shared by all texts in the program, while the font belongs to this test, so
    // it may not stay set for the next one.
    Text::defaultFont = nullptr;
}

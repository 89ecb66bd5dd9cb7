#include <map>

#include "engine/base/files.h"
#include "engine/script/interpreter.h"
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/slider.h"

namespace engine {

/// A panel as a template file, with a look at it in $PICTURES.
struct PanelTest : InterfaceTest {
    std::map<std::string, Ref<Asset>> assets;
    Json slices = Json::Parse(*ReadFile("base/pictures/ui/slices.json"), "slices.json");

    PanelTest() {
        world.Get<Graphics>().SetSize(1334, 750);
        root->AddComponent<CanvasScaler>();
        assets["font"] = ChineseFont();
        Text::defaultFont = static_cast<Font*>(assets["font"].Get());
        world.findAsset = [this](const std::string& path, const Type& type) -> Object* {
            Ref<Asset>& known = assets[path];
            if (known || !type.IsA(TypeFor<Sprite>())) return known.Get();
            std::string error, bytes = ReadFile("base/pictures/ui/" + path + ".png").value_or("");
            Texture* texture = Texture::FromPicture(bytes, error);
            if (!texture) return nullptr;
            Sprite* sprite = Sprite::Whole(texture);
            sprite->name = path;
            const Json& border = slices[path];
            for (int i = 0; i < 4 && border.IsArray(); ++i) sprite->border[i] = border[size_t(i)].Float();
            known = sprite;
            return sprite;
        };
    }
    ~PanelTest() override { Text::defaultFont = nullptr; }
    SceneObject* Open(const char* text) {
        Template* panel = Template::FromJson(world, Json::Parse(text, "panel.prefab"), "panel.prefab");
        return Instantiate(*panel->Root(), root);
    }
};

constexpr const char* samplePanel = R"({
"name": "Bag", "rect": {"size": [960, 620]},
"components": [{"type": "engine.Image", "sprite": "panel", "imageType": "Sliced"}],
"children": [
 {"name": "Ribbon", "rect": {"anchor": [0.5, 1], "size": [420, 84], "position": [0, -6]},
  "components": [{"type": "engine.Image", "sprite": "ribbon", "imageType": "Sliced"}],
  "children": [{"name": "Title", "rect": {"stretch": true},
    "components": [{"type": "engine.Text", "text": "背包 <size=22>12/40</size>", "fontSize": 34, "fontStyle": "Bold", "alignment": "MiddleCenter"}]}]},
 {"name": "Items", "rect": {"anchor": [0, 0], "pivot": [0, 0], "position": [40, 40], "size": [470, 500]},
  "components": [{"type": "engine.Image", "sprite": "panel_dark", "imageType": "Sliced"},
                 {"type": "engine.ScrollView", "content": "View/Grid", "viewport": "View", "horizontal": false, "verticalScrollbar": "Bar"}],
  "children": [
   {"name": "View", "rect": {"anchorMin": [0, 0], "anchorMax": [1, 1], "offsetMin": [12, 12], "offsetMax": [-40, -12]},
    "components": [{"type": "engine.RectMask"}],
    "children": [{"name": "Grid", "rect": {"anchorMin": [0, 1], "anchorMax": [1, 1], "pivot": [0.5, 1], "size": [0, 100]},
      "components": [{"type": "engine.GridLayoutGroup", "cellSize": [96, 96], "spacing": [8, 8], "padding": {"left": 4, "top": 4, "right": 4, "bottom": 4}},
                     {"type": "engine.SizeFitter", "verticalFit": "PreferredSize"}]}]},
   {"name": "Bar", "rect": {"anchorMin": [1, 0], "anchorMax": [1, 1], "offsetMin": [-32, 12], "offsetMax": [-12, -12]},
    "components": [{"type": "engine.Image", "sprite": "scroll_track", "imageType": "Sliced"},
                   {"type": "engine.ScrollBar", "handleRect": "Thumb", "direction": "BottomToTop", "targetGraphic": "Thumb"}],
    "children": [{"name": "Thumb", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "scroll_thumb", "imageType": "Sliced"}]}]}]},
 {"name": "Side", "rect": {"anchor": [1, 1], "pivot": [1, 1], "position": [-40, -80], "size": [360, 500]},
  "components": [{"type": "engine.VerticalLayoutGroup", "spacing": 16, "childControlWidth": true, "childControlHeight": true, "childForceExpandWidth": true}],
  "children": [
   {"name": "Hint", "rect": {}, "components": [{"type": "engine.Text", "fontSize": 22, "color": [0.35, 0.25, 0.2, 1],
      "text": "拖动列表可以查看更多物品。<color=#D05030>传说</color>物品不能出售，请小心保管！"}]},
   {"name": "Name", "rect": {}, "components": [{"type": "engine.Image", "sprite": "input", "imageType": "Sliced"},
      {"type": "engine.LayoutElement", "preferredHeight": 56}, {"type": "engine.InputField", "textComponent": "Text", "placeholder": "Hint"}],
    "children": [{"name": "Text", "rect": {"anchorMin": [0, 0], "anchorMax": [1, 1], "offsetMin": [20, 8], "offsetMax": [-20, -8]},
        "components": [{"type": "engine.Text", "fontSize": 24, "alignment": "MiddleLeft", "color": [0.2, 0.15, 0.1, 1]}]},
      {"name": "Hint", "rect": {"anchorMin": [0, 0], "anchorMax": [1, 1], "offsetMin": [20, 8], "offsetMax": [-20, -8]},
        "components": [{"type": "engine.Text", "fontSize": 24, "alignment": "MiddleLeft", "text": "输入名称…", "color": [0.2, 0.15, 0.1, 0.5]}]}]},
   {"name": "Volume", "rect": {}, "components": [{"type": "engine.Image", "sprite": "slider_track", "imageType": "Sliced"},
      {"type": "engine.LayoutElement", "preferredHeight": 32}, {"type": "engine.Slider", "fillRect": "Way/Fill", "handleRect": "Way/Knob", "targetGraphic": "Way/Knob", "value": 0.6}],
    "children": [{"name": "Way", "rect": {"anchorMin": [0, 0], "anchorMax": [1, 1], "offsetMin": [16, 2], "offsetMax": [-16, -2]}, "children": [
        {"name": "Fill", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "slider_fill", "imageType": "Sliced"}]},
        {"name": "Knob", "rect": {"size": [56, 28]}, "components": [{"type": "engine.Image", "sprite": "slider_knob", "preserveAspect": false}]}]}]},
   {"name": "Row", "rect": {}, "components": [{"type": "engine.HorizontalLayoutGroup", "spacing": 20, "childAlignment": "MiddleLeft"}, {"type": "engine.LayoutElement", "preferredHeight": 104}],
    "children": [
      {"name": "Music", "rect": {"size": [104, 56]}, "components": [{"type": "engine.Image", "sprite": "toggle_off"}, {"type": "engine.Toggle", "graphic": "On", "isOn": true}],
       "children": [{"name": "On", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "toggle_on"}]}]},
      {"name": "Skill", "rect": {"size": [100, 100]}, "components": [{"type": "engine.Image", "sprite": "mask_circle"}, {"type": "engine.Mask"}],
       "children": [
         {"name": "Picture", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "sprite": "gradient_dusk"}]},
         {"name": "Cooldown", "rect": {"stretch": true}, "components": [{"type": "engine.Image", "color": [0, 0, 0, 0.6], "imageType": "Filled", "fillMethod": "Radial360", "fillOrigin": 2, "fillAmount": 0.7, "fillClockwise": false}]},
         {"name": "Seconds", "rect": {"stretch": true}, "components": [{"type": "engine.Text", "text": "7", "fontSize": 40, "alignment": "MiddleCenter"}]}]},
      {"name": "Health", "rect": {"size": [96, 32]}, "components": [{"type": "engine.Image", "sprite": "bar_health", "imageType": "Filled", "fillMethod": "Horizontal", "fillAmount": 0.75}]}]},
   {"name": "Buttons", "rect": {}, "components": [{"type": "engine.HorizontalLayoutGroup", "spacing": 12, "childControlWidth": true, "childControlHeight": true, "childForceExpandWidth": true}, {"type": "engine.LayoutElement", "preferredHeight": 72}],
    "children": [
      {"name": "Sell", "rect": {}, "components": [{"type": "engine.Image", "sprite": "button_normal", "imageType": "Sliced"},
          {"type": "engine.Button", "transition": "SpriteSwap", "spriteState": {"pressedSprite": "button_pressed", "disabledSprite": "button_disabled"}, "interactable": false}],
       "children": [{"name": "Label", "rect": {"stretch": true}, "components": [{"type": "engine.Text", "text": "出售", "fontSize": 28, "alignment": "MiddleCenter"}]}]},
      {"name": "Use", "rect": {}, "components": [{"type": "engine.Image", "sprite": "button_coral", "imageType": "Sliced"},
          {"type": "engine.Button", "transition": "SpriteSwap", "spriteState": {"pressedSprite": "button_coral_pressed"}}],
       "children": [{"name": "Label", "rect": {"stretch": true}, "components": [{"type": "engine.Text", "text": "使用", "fontSize": 28, "alignment": "MiddleCenter"}]}]}]}]}
]})";

TEST_F(PanelTest, APanelFileIsDrawnAndPlayed) {
    SceneObject* bag = Open(samplePanel);
    ASSERT_TRUE(bag);
    SceneObject* grid = bag->Find("Items/View/Grid");
    const char* slots[] = {"slot_white", "slot_green", "slot_blue", "slot_violet", "slot_gold"};
    for (int i = 0; i < 40; ++i) {
        auto* slot = Picture(Print("slot {}", i), {0, 0, 96, 96}, {}, grid);
        slot->SetSprite(static_cast<Sprite*>(world.findAsset(slots[i % 5], TypeFor<Sprite>())));
        auto* count = Box("count", {0, 0, 90, 92}, &slot->Owner())->AddComponent<Text>();
        count->SetText(Print("{}", i + 1)), count->SetFontSize(20), count->SetAlignment(TextAnchor::LowerRight);
    }
    Frame();
    Save("panel");

    // The grid: four columns of 96 and 8 between, ten rows; the bar shows how much is seen.
    EXPECT_EQ(grid->Rectangle()->Size().y, 10 * 104);
    EXPECT_NEAR(bag->Find("Items/Bar")->GetComponent<ScrollBar>()->Size(), 476.0f / 1040, 0.01f);
    // Children of the column have their wished heights, one below the other.
    SceneObject* side = bag->Find("Side");
    float top = 0;
    for (SceneObject* child : side->Children()) {
        Rect area = child->Rectangle()->Rectangle();
        EXPECT_NEAR(-(child->Rectangle()->AnchoredPosition().y + area.y + area.height), top, 0.01f) << child->name;
        EXPECT_FLOAT_EQ(area.width, 360);
        top += area.height + 16;
    }
    EXPECT_GT(side->Find("Hint")->Rectangle()->Size().y, 40);  // wrapped

    // Drag the list, press a button, write a name.
    Touch(TouchPhase::Began, {400, 300});
    for (int i = 1; i <= 20; ++i) Touch(TouchPhase::Moved, {400, 300 + 10 * float(i)});
    Touch(TouchPhase::Ended, {400, 500});
    Tap(vec2(side->Find("Name")->GetTransform().Position()));
    input.FeedText("小明的背包");
    Touch(TouchPhase::Began, vec2(side->Find("Buttons/Use")->GetTransform().Position()));
    for (int i = 0; i < 20; ++i) Frame();
    Frame();
    Save("panel_played");
    EXPECT_EQ(side->Find("Buttons/Use")->GetComponent<Image>()->ShownSprite()->name, "button_coral_pressed");
    EXPECT_EQ(side->Find("Name/Text")->GetComponent<Text>()->GetText(), "小明的背包");
    EXPECT_GT(grid->Rectangle()->AnchoredPosition().y, 150);
}
}  // namespace engine

#include "engine/script/interpreter.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/input_field.h"
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/slider.h"

namespace engine {

struct ScriptsTest : InterfaceTest {
    Interpreter lua;
    std::string Run(const std::string& text) {
        auto results = lua.DoString(text);
        return results.empty() ? "" : results[0].Text();
    }
};

TEST_F(ScriptsTest, DriveEveryControl) {
    Picture("button", {100, 100, 100, 100})->Owner().AddComponent<Button>();
    Picture("toggle", {300, 100, 100, 100})->Owner().AddComponent<Toggle>();
    Picture("slider", {500, 100, 100, 100})->Owner().AddComponent<Slider>();
    SceneObject* list = Box("list", {100, 300, 100, 100});
    list->AddComponent<ScrollView>()->content = Box("content", {0, -200, 100, 300}, list)->Rectangle();
    Box("field", {300, 300, 100, 100})->AddComponent<InputField>();
    Box("dropdown", {500, 300, 100, 100})->AddComponent<Dropdown>();
    Run(R"(
        heard = {}
        local function hear(what) return function(value) heard[#heard + 1] = what .. ":" .. tostring(value) end end
        local function get(name, type) return engine.SceneObject.FindActive("UICanvas/" .. name):GetComponent(type) end
        button, toggle, slider = get("button", engine.Button), get("toggle", engine.Toggle), get("slider", engine.Slider)
        list, field, dropdown = get("list", engine.ScrollView), get("field", engine.InputField), get("dropdown", engine.Dropdown)
        button.onClick:Add(hear("click"))
        button.onClick:Add(function() error("a broken listener") end)
        button.onClick:Add(hear("second"))
        toggle.onValueChanged:Add(hear("toggle"))
        slider.onValueChanged:Add(hear("slider"))
        list.onValueChanged:Add(function(place) hear("list")(place.y) end)
        field.onValueChanged:Add(hear("field"))
        dropdown.onValueChanged:Add(hear("dropdown"))
        slider.maxValue, slider.wholeNumbers = 10, true
        dropdown:AddOptions({"a", "b", "c"})
        field.onValidateInput = function(text, caret, typed) return typed == 32 and 95 or typed end
    )");
    Tap({150, 150});
    Tap({350, 150});
    Run("slider.value = 99; dropdown.value = 1; list.verticalNormalizedPosition = 0; field:ActivateInputField()");
    input.FeedText("你 好");
    Frame(), Frame();
    EXPECT_EQ(Run("return table.concat(heard, ' ')"),
              "list:1 click:nil second:nil toggle:true slider:10 dropdown:1 field:你_好 list:0");

    // Events handed on, as by a tutorial's layer: with the same data, to an object that no finger is on.
    EXPECT_EQ(Run(R"(
        heard = {}
        local events = engine.EventSystem.current
        local data = events:NewEvent()
        data.position = {x = 350, y = 150}
        local hits = events:RaycastAll(data)
        assert(hits[1].object == toggle.object)
        assert(engine.EventSystem.HandlerOf(toggle.object, engine.UiEvent.PointerClick) == toggle.object)
        engine.EventSystem.Execute(toggle.object, engine.UiEvent.PointerClick, data)
        return heard[1])"),
              "toggle:false");
    EXPECT_THROW(
        Run("engine.EventSystem.Execute(toggle.object, engine.UiEvent.Move, engine.EventSystem.current:NewEvent())"),
        ScriptError);

    // A control that is gone says so.
    DestroyNow(&canvas->Owner());
    EXPECT_THROW(Run("slider.value = 1"), ScriptError);
}

TEST_F(ScriptsTest, OddObjectsAndNumbersHarmNothing) {
    Text::defaultFont = ChineseFont();
    Run(R"(
        local root = engine.SceneObject.FindActive("UICanvas")
        local plain = engine.SceneObject.New("plain", root, false)
        for _, kind in ipairs{"Image", "Text", "RawImage", "Button", "InputField", "Dropdown", "Slider", "ScrollView", "ScrollBar", "Toggle",
                              "GridLayoutGroup", "VerticalLayoutGroup", "SizeFitter", "RectMask", "Mask", "CanvasGroup"} do
            assert(plain:AddComponent(engine[kind]), kind)
            local object = engine.SceneObject.New(kind, root)
            local control = object:AddComponent(engine[kind])
            pcall(function() control.color = {r = 0/0, g = 1e30, b = -1, a = 1} end)
            pcall(function() control.fontSize, control.text = 1000000, string.rep("长", 3000) end)
            pcall(function() control.imageType = engine.ImageType.Tiled end)
            pcall(function() control.value, control.size = 0/0, 0/0 end)
            pcall(function() control.cellSize, control.spacing = {x = 0/0, y = 0}, {x = 0/0, y = -1} end)
            engine.SceneObject.New("child", object):AddComponent(engine.Image)
            object.rectangle.size = {x = kind == "Text" and 100 or 0/0, y = 1e30}
        end)");
    for (int i = 0; i < 3; ++i) Tap({400, 300});
    Text::defaultFont = nullptr;
}
}  // namespace engine

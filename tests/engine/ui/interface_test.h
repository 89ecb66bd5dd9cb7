#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_system.h"

namespace engine {

/// A world with a screen of 800 x 600, a canvas whose units are pixels, and an event system.
struct InterfaceTest : testing::Test {
    World world;
    Input& input = world.Get<Input>();
    UiSystem& ui = world.Get<UiSystem>();
    SceneObject* root = nullptr;
    Canvas* canvas = nullptr;

    InterfaceTest() {
        world.Get<Graphics>().SetSize(800, 600);
        root = world.NewObject("UICanvas", nullptr, true);
        canvas = root->AddComponent<Canvas>();
        world.NewObject("EventSystem", root)->AddComponent<EventSystem>();
    }
    void Frame(double seconds = 0.02) { world.Frame(seconds); }

    /// A rectangle whose lower left corner lies at this place of its parent.
    SceneObject* Box(const std::string& name, Rect place, SceneObject* parent = nullptr) {
        SceneObject* object = world.NewObject(name, parent ? parent : root, true);
        RectTransform& rect = *object->Rectangle();
        rect.SetAnchorMin(vec2(0)), rect.SetAnchorMax(vec2(0));
        rect.SetSizeDelta({place.width, place.height});
        rect.SetAnchoredPosition(vec2(place.x, place.y) + vec2(place.width, place.height) * 0.5f);
        return object;
    }
    Image* Picture(const std::string& name, Rect place, Color color = {}, SceneObject* parent = nullptr) {
        Image* image = Box(name, place, parent)->AddComponent<Image>();
        image->SetColor(color);
        return image;
    }
    static Font* ChineseFont() {
        Font* font = Font::FromFile("/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
        EXPECT_TRUE(font) << "install fonts-wqy-microhei";
        return font;
    }

    void Touch(TouchPhase phase, vec2 place, int finger = 0) {
        input.FeedTouch(finger, phase, place);
        Frame();
    }
    void Tap(vec2 place) { Touch(TouchPhase::Began, place), Touch(TouchPhase::Ended, place); }

    image::Picture Screen() {
        Graphics& graphics = world.Get<Graphics>();
        return {graphics.Width(), graphics.Height(), graphics.ReadScreen()};
    }
    /// Into $PICTURES, for people's eyes.
    void Save(const std::string& name) {
        if (const char* folder = std::getenv("PICTURES")) Screen().Save(std::string(folder) + "/" + name + ".png");
    }
};
}  // namespace engine

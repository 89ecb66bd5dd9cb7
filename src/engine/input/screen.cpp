#include "engine/input/screen.h"

#include "engine/graphics/graphics.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Screen::Screen(World& world) : world_(world) {
    std::string held = world.Get<Phone>().Settings()["orientation"].Text("left");
    Hold(held == "right"      ? ScreenOrientation::LandscapeRight
         : held == "portrait" ? ScreenOrientation::Portrait
                              : ScreenOrientation::LandscapeLeft);
}
Screen& Screen::Current() {
    return World::Current().Get<Screen>();
}

int Screen::Width() const {
    return world_.Get<Graphics>().Width();
}
int Screen::Height() const {
    return world_.Get<Graphics>().Height();
}

ScreenOrientation Screen::Orientation() const {
    if (Height() > Width()) return ScreenOrientation::Portrait;
    return wanted_ == ScreenOrientation::LandscapeLeft || wanted_ == ScreenOrientation::LandscapeRight ? wanted_
                                                                                                       : side_;
}

bool Screen::Turned() const {
    return Width() == turnedTo_[0] && Height() == turnedTo_[1];
}

void Screen::SetOrientation(ScreenOrientation orientation) {
    if (orientation == ScreenOrientation::None) return;
    wanted_ = orientation;
    Graphics& graphics = world_.Get<Graphics>();
    bool upright = graphics.Height() > graphics.Width(), wantsUpright = orientation == ScreenOrientation::Portrait;
    if (orientation == ScreenOrientation::AutoRotation) wantsUpright = upright != Turned();  // as it was made
    if (upright == wantsUpright) return;
    bool back = Turned();
    graphics.SetSize(graphics.Height(), graphics.Width());
    turnedTo_[0] = back ? 0 : Width(), turnedTo_[1] = back ? 0 : Height();
}

void Screen::Hold(ScreenOrientation held) {
    if (held == ScreenOrientation::None || held == ScreenOrientation::AutoRotation) return;
    held_ = held;
    if (held != ScreenOrientation::Portrait) side_ = held;
}

DESCRIBE(ScreenOrientation) {
    type.Value("None", ScreenOrientation::None);
    type.Value("Portrait", ScreenOrientation::Portrait);
    type.Value("LandscapeLeft", ScreenOrientation::LandscapeLeft);
    type.Value("LandscapeRight", ScreenOrientation::LandscapeRight);
    type.Value("AutoRotation", ScreenOrientation::AutoRotation);
}

/// Scripts read engine.Screen.width and so on.
struct ScriptScreen {
    static int Width() { return Screen::Current().Width(); }
    static int Height() { return Screen::Current().Height(); }
    static ScreenOrientation Orientation() { return Screen::Current().Orientation(); }
    static void SetOrientation(ScreenOrientation orientation) { Screen::Current().SetOrientation(orientation); }
    static ScreenOrientation Held() { return Screen::Current().Held(); }
    static void Hold(ScreenOrientation held) { Screen::Current().Hold(held); }
};
DESCRIBE(ScriptScreen) {
    type.Name("engine.Screen");
    type.Summary("The screen in pixels, and which way up it is.");
    type.StaticProperty<&ScriptScreen::Width>("width");
    type.StaticProperty<&ScriptScreen::Height>("height");
    type.StaticProperty<&ScriptScreen::Orientation, &ScriptScreen::SetOrientation>("orientation");
    type.StaticProperty<&ScriptScreen::Held, &ScriptScreen::Hold>("held");
}
}  // namespace engine

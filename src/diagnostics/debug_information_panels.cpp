/*
 * Turns the present state of the device, the screen, the input, the scenes and the clock into rows
 * of title and text. DebugFactsPanel gives its panels a common frame, a heading and then a box,
 * and leaves the rows to DrawFacts in the derived class. Figures become text through TextOf or
 * Format before DrawItem gets them. The panels keep no figures between frames, but two of them
 * also write: the compass panel turns DeviceFacts::compassEnabled on and off, and the time panel
 * sets the clock's timeScale. The static object behind a panel class ties that class to its name
 * in text.
 */
#include <algorithm>
#include <cmath>

#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/device_facts.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"

/// What the device and the engine say about themselves, read anew in each frame. What this system doesn't know of shows
/// as "False", 0 or nothing.
using engine::Device;
using engine::Gui;
using engine::Input;
using engine::World;
using ZQ::Utility::Format;

// The two vector overloads win over the template below because C++ prefers a plain function where
// both fit equally well. They fix the figures to one decimal.
static std::string TextOf(engine::vec2 v) {
    return Format("({0:F1}, {1:F1})", v.x, v.y);
}
static std::string TextOf(engine::vec3 v) {
    return Format("({0:F1}, {1:F1}, {2:F1})", v.x, v.y, v.z);
}
// Takes whatever is no vector, such as numbers and truth values, and leaves its form to Format.
template <class T>
static std::string TextOf(const T& value) {
    return Format("{0}", value);
}

/// A heading and a box of rows.
class DebugFactsPanel : public DebugScrollPanel {
protected:
    // A derived panel passes its heading here and has nothing else to set up.
    explicit DebugFactsPanel(const char* heading) : heading_(heading) {}
    // Called while the box is open, so an implementation only adds rows and needs no frame of its
    // own.
    virtual void DrawFacts(Gui& gui) = 0;

private:
    // Final, so that a derived panel can't replace the heading and the box by accident; it can
    // only fill in DrawFacts.
    void DrawContent(Gui& gui) final {
        gui.Label(heading_);
        // The name keeps the box alive until DrawFacts has returned. A nameless temporary would
        // end before the first row.
        auto box = gui.Box();
        DrawFacts(gui);
    }
    // Only the pointer is kept, so the text must outlive the panel. The string literals passed by
    // the classes below do.
    const char* heading_;
};

class DebugSystemInfomationPanel final : public DebugFactsPanel {
public:
    DebugSystemInfomationPanel() : DebugFactsPanel("<b>System Information</b>") {}

private:
    // The level runs from 0 to 1, and a negative one means that it isn't known. With "charging"
    // true, 0.5 gives "Charging" and 1 gives "Full"; with it false the answer is "Discharging",
    // even at 1. If the setting is no truth value, the answer is "Unknown" whatever the level.
    static const char* BatteryStatus(float level) {
        const engine::Json& charging = engine::Phone::Current().Settings()["charging"];
        if (level < 0 || !charging.IsBool()) return "Unknown";
        return !charging.Bool() ? "Discharging" : level < 1 ? "Charging" : "Full";
    }
    void DrawFacts(Gui& gui) override {
        const DeviceFacts::Answers& asked = DeviceFacts::Asked();
        const bool phone = engine::Phone::Current().hasActivity;  // who would tell the place, and vibrate
        // The order must follow the numbers of Device::Platform(), which is used as the index. The
        // clamp below keeps the index inside the array: a number above 3 shows "Other".
        static constexpr const char* families[] = {"Android", "IPhone", "Mac", "Other"};
        DrawItem(gui, "Device Unique ID:", Device::Id());
        DrawItem(gui, "Device Name:", Device::Name());
        DrawItem(gui, "Device Type:", DeviceFacts::Kind());
        DrawItem(gui, "Device Model:", Device::Model());
        DrawItem(gui, "Processor Type:", asked.processor);
        DrawItem(gui, "Processor Count:", TextOf(DeviceFacts::ProcessorCount()));
        DrawItem(gui, "Processor Frequency:", Format("{0} MHz", asked.megahertz));
        DrawItem(gui, "Memory Size:", Format("{0} MB", Device::MemorySize()));
        DrawItem(gui, "Operating System Family:", families[std::clamp(int(Device::Platform()), 0, 3)]);
        DrawItem(gui, "Operating System:", Device::System());
        DrawItem(gui, "Battery Status:", BatteryStatus(asked.battery));
        // The level is a fraction, so 0.42 shows as 42%. A negative one is caught first, or it
        // would appear as a negative percentage.
        DrawItem(gui, "Battery Level:", asked.battery < 0 ? "Unavailable" : Format("{0:0}%", asked.battery * 100));
        DrawItem(gui, "Supports Audio:", TextOf(DeviceFacts::HasSoundCard()));
        DrawItem(gui, "Supports Location Service:", TextOf(phone));
        DrawItem(gui, "Supports Accelerometer:", TextOf(DeviceFacts::HasSensor("acceleration")));
        DrawItem(gui, "Supports Gyroscope:", TextOf(DeviceFacts::HasSensor("attitude")));
        DrawItem(gui, "Supports Vibration:", TextOf(phone));
    }
};
static const DebugPanelClass<DebugSystemInfomationPanel> systemPanel("DebugSystemInfomationPanel");

// Indexed by the orientation's number, both for the screen and for the way the device is held, so
// a change of order affects two panels. Both clamp to 0..4; a new orientation needs its name here
// and a higher upper bound there.
static constexpr const char* sides[] = {"None", "Portrait", "LandscapeLeft", "LandscapeRight", "AutoRotation"};

// Shows the size that the game draws for, taken from Screen, next to the size of the window, taken
// from the graphics device. The two are asked separately and may differ.
class DebugScreenInfomationPanel final : public DebugFactsPanel {
public:
    DebugScreenInfomationPanel() : DebugFactsPanel("<b>Screen Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        auto& screen = World::Current().Get<engine::Screen>();
        auto& graphics = World::Current().Get<engine::Graphics>();
        auto [width, height] = graphics.Device().WindowSize();
        // Built once because it serves twice: as the current resolution and, further down, in
        // place of an empty list of resolutions.
        std::string resolution =
            Format("{0} x {1} @ {2}Hz", screen.Width(), screen.Height(), DeviceFacts::RefreshRate());
        DrawItem(gui, "Current Resolution", resolution);
        DrawItem(gui, "Screen Width", Format("{0} px", screen.Width()));
        DrawItem(gui, "Screen Height", Format("{0} px", screen.Height()));
        // A width of 0 is taken to mean that there is no window; the height isn't tested.
        DrawItem(gui, "Window", width ? Format("{0} x {1}", width, height) : "none");
        DrawItem(gui, "Screen DPI", Format("{0:0.00}", DeviceFacts::ScreenDpi()));
        DrawItem(gui, "Screen Orientation", sides[std::clamp(int(screen.Orientation()), 0, 4)]);
        DrawItem(gui, "Is Full Screen", TextOf(DeviceFacts::IsFullScreen()));
        DrawItem(gui, "Sleep Timeout", DeviceFacts::SleepTimeout());
        DrawItem(gui, "Cursor Visible", TextOf(DeviceFacts::IsCursorVisible()));
        DrawItem(gui, "Cursor Lock State", DeviceFacts::CursorLock());
        // Equal sides count as wide, so 1000 x 1000 shows both landscape rows as true and portrait
        // as false.
        const bool wide = screen.Width() >= screen.Height();  // turns between its two wide sides, else not at all
        DrawItem(gui, "Auto Landscape Left", TextOf(wide));
        DrawItem(gui, "Auto Landscape Right", TextOf(wide));
        DrawItem(gui, "Auto Portrait", TextOf(!wide));
        DrawItem(gui, "Auto Portrait Upside Down", "False");
        const std::string resolutions = DeviceFacts::Resolutions();
        DrawItem(gui, "Support Resolutions", resolutions.empty() ? resolution : resolutions);
    }
};
static const DebugPanelClass<DebugScreenInfomationPanel> screenPanel("DebugScreenInfomationPanel");

class DebugSummaryInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugSummaryInputInfomationPanel() : DebugFactsPanel("<b>Input Summary Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        const Input& input = Input::Current();
        DrawItem(gui, "Back Button Leaves App:", "False");  // the game's scripts get it
        // Held() is asked here, while the screen panel shows Orientation(), so the two rows may
        // differ.
        DrawItem(gui, "Device Orientation:", sides[std::clamp(int(engine::Screen::Current().Held()), 0, 4)]);
        DrawItem(gui, "Mouse Present:", TextOf(input.HasMouse()));
        // The position has two parts and is shown with three, the last one always 0: (12, 30)
        // becomes (12.0, 30.0, 0.0).
        DrawItem(gui, "Mouse Position:", TextOf(engine::vec3(input.MousePosition(), 0)));
        DrawItem(gui, "Mouse Scroll Delta:", TextOf(input.Wheel()));
        // A finger on the screen counts as a held key here. The next row asks only AnyKeyDown()
        // and doesn't add touches itself.
        DrawItem(gui, "Any Key:", TextOf(input.AnyKey() || input.TouchCount()));
        DrawItem(gui, "Any Key Down:", TextOf(input.AnyKeyDown()));
        DrawItem(gui, "Input String:", input.Text());
        DrawItem(gui, "IME Is Selected:", TextOf(DeviceFacts::IsWriting()));
        DrawItem(gui, "IME Composition Mode:", "Auto");  // on while a text is edited
        DrawItem(gui, "Compensate Sensors:", "False");   // their figures stay as they were measured
        // What is still composed stays with the system's input method.
        DrawItem(gui, "Composition Cursor Position:", TextOf(engine::vec2(0)));
        DrawItem(gui, "Composition String:", "");
    }
};
static const DebugPanelClass<DebugSummaryInputInfomationPanel> inputPanel("DebugSummaryInputInfomationPanel");

class DebugTouchInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugTouchInputInfomationPanel() : DebugFactsPanel("<b>Input Touch Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        // The order must follow the numbers of touch.phase, which is the index below.
        static constexpr const char* phases[] = {"Began", "Moved", "Stationary", "Ended", "Canceled"};
        const auto& touches = Input::Current().Touches();
        // A touch is a place and a finger, however hard it presses, and is no mouse to anybody.
        const bool supported = DeviceFacts::HasTouchScreen();
        DrawItem(gui, "Touch Supported:", TextOf(supported));
        DrawItem(gui, "Touch Pressure Supported:", "False");
        DrawItem(gui, "Stylus Touch Supported:", "False");
        DrawItem(gui, "Simulate Mouse With Touches:", "False");
        // Follows the touch screen alone: where there is one, several touches at once are taken as
        // supported.
        DrawItem(gui, "Multi Touch Enabled:", TextOf(supported));
        DrawItem(gui, "Touch Count:", TextOf(int(touches.size())));
        std::string all;
        // The first argument is the separator, which stays empty until something has been written,
        // so no "; " leads or trails. The position {1} appears twice in an entry. A touch at (10,
        // 20) that moved by (1, 0) reads "(10.0, 20.0), (1.0, 0.0), (10.0, 20.0), 1, Moved".
        for (const engine::Touch& touch : touches)
            all += Format("{0}{1}, {2}, {1}, 1, {3}", all.empty() ? "" : "; ", TextOf(touch.position),
                          TextOf(touch.delta), phases[std::clamp(int(touch.phase), 0, 4)]);
        DrawItem(gui, "Touches:", all);
    }
};
static const DebugPanelClass<DebugTouchInputInfomationPanel> touchPanel("DebugTouchInputInfomationPanel");

class DebugAccelerationInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugAccelerationInputInfomationPanel() : DebugFactsPanel("<b>Input Acceleration Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        const Input& input = Input::Current();
        // Made into text once, so that the plain reading and the event below show the same
        // figures.
        const std::string now = TextOf(input.Acceleration());
        const bool measures = DeviceFacts::HasSensor("acceleration");  // once a frame
        DrawItem(gui, "Acceleration:", now);
        DrawItem(gui, "Acceleration Event Count:", measures ? "1" : "0");
        // With a sensor, the one event of the frame is the current reading and the real time that
        // the frame took. Without a sensor the row is empty, in keeping with the count of 0 above.
        DrawItem(gui,
                 "Acceleration Events:", measures ? Format("{0}, {1}", now, engine::Clock::Current().realDelta) : "");
    }
};
static const DebugPanelClass<DebugAccelerationInputInfomationPanel> accelerationPanel(
    "DebugAccelerationInputInfomationPanel");

class DebugCompassInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugCompassInputInfomationPanel() : DebugFactsPanel("<b>Input Compass Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        // A reference, so the buttons change the shared switch itself. It is static and keeps its
        // state when this panel goes away.
        bool& on = DeviceFacts::compassEnabled;
        {
            auto row = gui.Row({gui.rest, gui.rest});
            if (gui.Button("Enable", 30)) on = true;
            if (gui.Button("Disable", 30)) on = false;
        }
        // Must stand between the buttons and the reading. Without a heading sensor it takes back a
        // press on "Enable" in the same frame, so the rows below never show an enabled compass
        // that can't measure.
        on &= DeviceFacts::HasSensor("heading");
        // The heading is in degrees, and sin and cos want radians: 90 becomes about 1.571.
        float heading = on ? DeviceFacts::Heading() : 0, angle = heading * 3.14159265f / 180;
        DrawItem(gui, "Enabled:", TextOf(on));
        DrawItem(gui, "Heading Accuracy:", "0");
        DrawItem(gui, "Magnetic Heading:", TextOf(heading));
        // A heading of 0 points along z, (0, 0, 1), and one of 90 along x, (1, 0, 0). When off,
        // the vector is all zero, which tells it from a true heading of 0.
        DrawItem(gui, "Raw Vector:", TextOf(on ? engine::vec3(std::sin(angle), 0, std::cos(angle)) : engine::vec3(0)));
        // The wall clock counts milliseconds, and the row shows seconds. It is divided as a double
        // to keep the fraction; a float couldn't tell neighbouring seconds apart at this size.
        DrawItem(gui, "Timestamp:", TextOf(on ? double(engine::WallClock()) / 1000 : 0));
        DrawItem(gui, "True Heading:", TextOf(heading));
    }
};
static const DebugPanelClass<DebugCompassInputInfomationPanel> compassPanel("DebugCompassInputInfomationPanel");

class DebugSceneInfomationPanel final : public DebugFactsPanel {
public:
    DebugSceneInfomationPanel() : DebugFactsPanel("<b>Scene Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        World& world = World::Current();
        const engine::Scene& scene = world.ActiveScene();
        const std::vector<std::string> names = DeviceFacts::SceneNames();
        // Found by name, so of several equal names the first one counts. With the names "Start"
        // and "Main", an active "Main" has the index 1; a scene that isn't in the list shows -1.
        const auto place = std::find(names.begin(), names.end(), scene.name);
        DrawItem(gui, "Scene Count:", TextOf(int(world.Scenes().size())));
        DrawItem(gui, "Scene Count In Build Settings:", TextOf(int(names.size())));
        DrawItem(gui, "Active Scene Name:", scene.name);
        DrawItem(gui, "Active Scene Path:", scene.path);
        DrawItem(gui, "Active Scene Build Index:", TextOf(place == names.end() ? -1 : int(place - names.begin())));
        DrawItem(gui, "Active Scene Is Dirty:", "False");  // nobody edits it here
        DrawItem(gui, "Active Scene Is Loaded:", TextOf(scene.Loaded()));
        DrawItem(gui, "Active Scene Is Valid:", TextOf(scene.Alive()));
        DrawItem(gui, "Active Scene Root Count:", TextOf(int(scene.Roots().size())));
    }
};
static const DebugPanelClass<DebugSceneInfomationPanel> scenePanel("DebugSceneInfomationPanel");

// Sets the game's speed and shows both kinds of time: the one that follows timeScale and the real
// one.
class DebugTimeInfomationPanel final : public DebugFactsPanel {
public:
    DebugTimeInfomationPanel() : DebugFactsPanel("<b>Time Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        // Not const, because the slider below writes to it.
        engine::Clock& clock = engine::Clock::Current();
        {
            auto row = gui.Row({TITLE_WIDTH, gui.rest, BUTTON_WIDTH});
            gui.Label("Time Scale");
            // The slider's answer goes straight back into the clock, so moving it changes the
            // speed of the running game. The label and the rows below already use the new scale in
            // this frame.
            clock.timeScale = gui.Slider("Time Scale", clock.timeScale, 0, 1);
            gui.Label(TextOf(clock.timeScale));
        }
        // The times are narrowed to float for display only. A float holds about seven digits, so
        // after 100000 seconds the milliseconds in these rows are no longer exact.
        DrawItem(gui, "Realtime Since Startup", TextOf(float(clock.realTime)));
        // Measured in the game's time, so it stands still while that does.
        DrawItem(gui, "Time Since Level Load", TextOf(float(clock.time - World::Current().Get<LevelClock>().loaded)));
        DrawItem(gui, "Time", TextOf(float(clock.time)));
        DrawItem(gui, "Fixed Time", TextOf(float(clock.fixedTime)));
        DrawItem(gui, "Unscaled Time", TextOf(float(clock.realTime)));
        // Steps follow the game's time, which may run slower than the real one.
        const float scale = clock.timeScale > 0 ? clock.timeScale : 1;
        // The game's time since the last step, divided by the scale, is the real time since that
        // step. With real time 100, time 50, fixed time 49.99 and scale 0.5, that is 0.01 / 0.5 =
        // 0.02, so the row shows about 99.98.
        DrawItem(gui, "Fixed Unscaled Time", TextOf(float(clock.realTime - (clock.time - clock.fixedTime) / scale)));
        DrawItem(gui, "Delta Time", TextOf(clock.delta));
        DrawItem(gui, "Fixed Delta Time", TextOf(clock.fixedDelta));
        DrawItem(gui, "Unscaled Delta Time", TextOf(clock.realDelta));
        // How far apart steps lie in real time: 0.02 at half speed gives 0.04.
        DrawItem(gui, "Fixed Unscaled Delta Time", TextOf(clock.fixedDelta / scale));
        DrawItem(gui, "Smooth Delta Time", TextOf(clock.smoothDelta));
        DrawItem(gui, "Maximum Delta Time", TextOf(clock.longestDelta));
        DrawItem(gui, "Maximum Particle Delta Time", TextOf(clock.longestDelta));
        DrawItem(gui, "Frame Count", TextOf(clock.frame));
        DrawItem(gui, "Rendered Frame Count", TextOf(clock.frameEnds));
        DrawItem(gui, "Capture Framerate", "0");       // frames follow the clock that drives them
        DrawItem(gui, "In Fixed Time Step", "False");  // panels are drawn behind all steps
    }
};
static const DebugPanelClass<DebugTimeInfomationPanel> timePanel("DebugTimeInfomationPanel");

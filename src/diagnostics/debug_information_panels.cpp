#include <algorithm>
#include <cmath>
#include <memory>
#include <thread>

#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/device_facts.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/phone/device.h"
#include "engine/scene/world.h"
#include "platform/device_info.h"

/// What the device and the engine say about themselves, read anew in each frame. What this system doesn't know of shows
/// as "False", 0 or nothing.
using engine::Device;
using engine::Gui;
using engine::Input;
using engine::World;
using ZQ::Utility::Format;

static std::string TextOf(engine::vec2 v) {
    return Format("({0:F1}, {1:F1})", v.x, v.y);
}
static std::string TextOf(engine::vec3 v) {
    return Format("({0:F1}, {1:F1}, {2:F1})", v.x, v.y, v.z);
}
template <class T>
static std::string TextOf(const T& value) {
    return Format("{0}", value);
}

/// A heading and a box of rows.
class DebugFactsPanel : public DebugScrollPanel {
protected:
    explicit DebugFactsPanel(const char* heading) : heading_(heading) {}
    virtual void DrawFacts(Gui& gui) = 0;

private:
    void DrawContent(Gui& gui) final {
        gui.Label(heading_);
        auto box = gui.Box();
        DrawFacts(gui);
    }
    const char* heading_;
};

class DebugSystemInfomationPanel final : public DebugFactsPanel {
public:
    DebugSystemInfomationPanel() : DebugFactsPanel("<b>System Information</b>") {}

private:
    /// A line of the machine's description, as "model name : ...".
    static std::string OfProcessor(std::string_view name) {
        static const std::string text = engine::ReadFile("/proc/cpuinfo").value_or("");
        for (const std::string& line : engine::Split(text, '\n'))
            if (size_t colon = line.find(": "); line.starts_with(name) && colon != std::string::npos)
                return line.substr(colon + 2);
        return {};
    }
    void DrawFacts(Gui& gui) override {
        static constexpr const char* families[] = {"Android", "IPhone", "Mac", "Other"};
        DrawItem(gui, "Device Unique ID:", Device::Id());
        DrawItem(gui, "Device Name:", Device::Name());
        DrawItem(gui, "Device Type:", "Handheld");
        DrawItem(gui, "Device Model:", Device::Model());
        DrawItem(gui, "Processor Type:", OfProcessor("model name"));
        DrawItem(gui, "Processor Count:", TextOf(int(std::thread::hardware_concurrency())));
        double frequency = 0;
        engine::Parse(OfProcessor("cpu MHz"), frequency);
        DrawItem(gui, "Processor Frequency:", Format("{0} MHz", int(frequency)));
        DrawItem(gui, "Memory Size:", Format("{0} MB", Device::MemorySize()));
        DrawItem(gui, "Operating System Family:", families[std::clamp(int(Device::Platform()), 0, 3)]);
        DrawItem(gui, "Operating System:", Device::System());
        double now = World::Current().clock.realTime;  // the phone notes each question
        if (asked_ < 0 || now - asked_ > 5) battery_ = ZQ::Utility::DeviceInfo::GetBatteryLife(), asked_ = now;
        DrawItem(gui, "Battery Status:", battery_ < 0 ? "Unknown" : battery_ < 1 ? "Discharging" : "Full");
        DrawItem(gui, "Battery Level:", battery_ < 0 ? "Unavailable" : Format("{0:0}%", battery_ * 100));
        DrawItem(gui, "Supports Audio:", "True");
        DrawItem(gui, "Supports Location Service:", "True");
        DrawItem(gui, "Supports Accelerometer:", "True");
        DrawItem(gui, "Supports Gyroscope:", "True");
        DrawItem(gui, "Supports Vibration:", "True");
    }
    double asked_ = -1;
    float battery_ = -1;
};
static const DebugPanelClass<DebugSystemInfomationPanel> systemPanel("DebugSystemInfomationPanel");

static constexpr const char* sides[] = {"None", "Portrait", "LandscapeLeft", "LandscapeRight", "AutoRotation"};

class DebugScreenInfomationPanel final : public DebugFactsPanel {
public:
    DebugScreenInfomationPanel() : DebugFactsPanel("<b>Screen Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        auto& screen = World::Current().Get<engine::Screen>();
        auto& graphics = World::Current().Get<engine::Graphics>();
        auto [width, height] = graphics.Device().WindowSize();
        std::string resolution =
            Format("{0} x {1} @ {2}Hz", screen.Width(), screen.Height(), DeviceFacts::RefreshRate());
        DrawItem(gui, "Current Resolution", resolution);
        DrawItem(gui, "Screen Width", Format("{0} px", screen.Width()));
        DrawItem(gui, "Screen Height", Format("{0} px", screen.Height()));
        DrawItem(gui, "Window", width ? Format("{0} x {1}", width, height) : "none");
        DrawItem(gui, "Screen DPI", Format("{0:0.00}", DeviceFacts::ScreenDpi()));
        DrawItem(gui, "Screen Orientation", sides[std::clamp(int(screen.Orientation()), 0, 4)]);
        DrawItem(gui, "Is Full Screen", TextOf(DeviceFacts::IsFullScreen()));
        DrawItem(gui, "Sleep Timeout", "Never Sleep");
        DrawItem(gui, "Cursor Visible", TextOf(Input::Current().HasMouse()));
        DrawItem(gui, "Cursor Lock State", "None");
        bool wide = screen.Width() >= screen.Height();
        DrawItem(gui, "Auto Landscape Left", TextOf(wide));
        DrawItem(gui, "Auto Landscape Right", TextOf(wide));
        DrawItem(gui, "Auto Portrait", TextOf(!wide));
        DrawItem(gui, "Auto Portrait Upside Down", "False");
        DrawItem(gui, "Support Resolutions", resolution);
    }
};
static const DebugPanelClass<DebugScreenInfomationPanel> screenPanel("DebugScreenInfomationPanel");

class DebugSummaryInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugSummaryInputInfomationPanel() : DebugFactsPanel("<b>Input Summary Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        const Input& input = Input::Current();
        DrawItem(gui, "Back Button Leaves App:", "False");
        DrawItem(gui, "Device Orientation:", sides[std::clamp(int(engine::Screen::Current().Held()), 0, 4)]);
        DrawItem(gui, "Mouse Present:", TextOf(input.HasMouse()));
        DrawItem(gui, "Mouse Position:", TextOf(engine::vec3(input.MousePosition(), 0)));
        DrawItem(gui, "Mouse Scroll Delta:", TextOf(input.Wheel()));
        DrawItem(gui, "Any Key:", TextOf(input.AnyKeyDown() || input.TouchCount() || input.Button(0)));
        DrawItem(gui, "Any Key Down:", TextOf(input.AnyKeyDown()));
        DrawItem(gui, "Input String:", input.Text());
        DrawItem(gui, "IME Is Selected:", "False");
        DrawItem(gui, "IME Composition Mode:", "Auto");
        DrawItem(gui, "Compensate Sensors:", "True");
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
        static constexpr const char* phases[] = {"Began", "Moved", "Stationary", "Ended", "Canceled"};
        const auto& touches = Input::Current().Touches();
        DrawItem(gui, "Touch Supported:", "True");
        DrawItem(gui, "Touch Pressure Supported:", "False");
        DrawItem(gui, "Stylus Touch Supported:", "False");
        DrawItem(gui, "Simulate Mouse With Touches:", "True");
        DrawItem(gui, "Multi Touch Enabled:", "True");
        DrawItem(gui, "Touch Count:", TextOf(int(touches.size())));
        std::string all;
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
        std::string now = TextOf(Input::Current().Acceleration());
        DrawItem(gui, "Acceleration:", now);
        DrawItem(gui, "Acceleration Event Count:", "1");
        DrawItem(gui, "Acceleration Events:", Format("{0}, {1}", now, engine::Clock::Current().realDelta));
    }
};
static const DebugPanelClass<DebugAccelerationInputInfomationPanel> accelerationPanel(
    "DebugAccelerationInputInfomationPanel");

class DebugCompassInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugCompassInputInfomationPanel() : DebugFactsPanel("<b>Input Compass Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        bool& on = DeviceFacts::compassEnabled;
        {
            auto row = gui.Row({gui.rest, gui.rest});
            if (gui.Button("Enable", 30)) on = true;
            if (gui.Button("Disable", 30)) on = false;
        }
        float heading = on ? DeviceFacts::Heading() : 0, angle = heading * 3.14159265f / 180;
        DrawItem(gui, "Enabled:", TextOf(on));
        DrawItem(gui, "Heading Accuracy:", "0");
        DrawItem(gui, "Magnetic Heading:", TextOf(heading));
        DrawItem(gui, "Raw Vector:", TextOf(on ? engine::vec3(std::sin(angle), 0, std::cos(angle)) : engine::vec3(0)));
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
        DrawItem(gui, "Scene Count:", TextOf(int(world.Scenes().size())));
        DrawItem(gui, "Scene Count In Build Settings:", TextOf(DeviceFacts::SceneCount()));
        DrawItem(gui, "Active Scene Name:", scene.name);
        DrawItem(gui, "Active Scene Path:", scene.path);
        DrawItem(gui, "Active Scene Build Index:", "-1");  // scenes are known by name
        DrawItem(gui, "Active Scene Is Dirty:", "False");
        DrawItem(gui, "Active Scene Is Loaded:", TextOf(scene.Loaded()));
        DrawItem(gui, "Active Scene Is Valid:", "True");
        DrawItem(gui, "Active Scene Root Count:", TextOf(int(scene.Roots().size())));
    }
};
static const DebugPanelClass<DebugSceneInfomationPanel> scenePanel("DebugSceneInfomationPanel");

class DebugTimeInfomationPanel final : public DebugFactsPanel {
public:
    DebugTimeInfomationPanel() : DebugFactsPanel("<b>Time Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        engine::Clock& clock = engine::Clock::Current();
        {
            auto row = gui.Row({TITLE_WIDTH, gui.rest, BUTTON_WIDTH});
            gui.Label("Time Scale");
            clock.timeScale = gui.Slider("Time Scale", clock.timeScale, 0, 1);
            gui.Label(TextOf(clock.timeScale));
        }
        DrawItem(gui, "Realtime Since Startup", TextOf(clock.realTime));
        DrawItem(gui, "Time Since Level Load", TextOf(clock.time - *levelLoaded_));
        DrawItem(gui, "Time", TextOf(clock.time));
        DrawItem(gui, "Fixed Time", TextOf(clock.fixedTime));
        DrawItem(gui, "Unscaled Time", TextOf(clock.realTime));
        DrawItem(gui, "Fixed Unscaled Time", TextOf(clock.realTime));
        DrawItem(gui, "Delta Time", TextOf(clock.delta));
        DrawItem(gui, "Fixed Delta Time", TextOf(clock.fixedDelta));
        DrawItem(gui, "Unscaled Delta Time", TextOf(clock.realDelta));
        DrawItem(gui, "Fixed Unscaled Delta Time", TextOf(clock.fixedDelta));
        DrawItem(gui, "Smooth Delta Time", TextOf(clock.smoothDelta));
        DrawItem(gui, "Maximum Delta Time", TextOf(clock.longestDelta));
        DrawItem(gui, "Maximum Particle Delta Time", TextOf(clock.longestDelta));
        DrawItem(gui, "Frame Count", TextOf(clock.frame));
        DrawItem(gui, "Rendered Frame Count", TextOf(clock.frameEnds));
        DrawItem(gui, "Capture Framerate", "0");
        DrawItem(gui, "In Fixed Time Step", "False");
    }
    /// The world keeps its listener for longer than this panel lives.
    void OnPanelEnable() override {
        if (levelLoaded_) return;
        levelLoaded_ = std::make_shared<double>(0);
        World::Current().sceneLoaded.Add(
            [time = levelLoaded_](engine::Scene*) { *time = engine::Clock::Current().time; });
    }
    std::shared_ptr<double> levelLoaded_;
};
static const DebugPanelClass<DebugTimeInfomationPanel> timePanel("DebugTimeInfomationPanel");

#include <algorithm>
#include <thread>

#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/phone/device.h"
#include "engine/scene/world.h"

/// What the device and the engine say about themselves, read anew in each frame. Rows whose figure this system doesn't
/// have are left out.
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
        DrawItem(gui, "Device Model:", Device::Model());
        DrawItem(gui, "Processor Type:", OfProcessor("model name"));
        DrawItem(gui, "Processor Count:", TextOf(int(std::thread::hardware_concurrency())));
        double frequency = 0;
        engine::Parse(OfProcessor("cpu MHz"), frequency);
        DrawItem(gui, "Processor Frequency:", Format("{0} MHz", int(frequency)));
        DrawItem(gui, "Memory Size:", Format("{0} MB", Device::MemorySize()));
        DrawItem(gui, "Operating System Family:", families[std::clamp(int(Device::Platform()), 0, 3)]);
        DrawItem(gui, "Operating System:", Device::System());
    }
};
static const DebugPanelClass<DebugSystemInfomationPanel> systemPanel("DebugSystemInfomationPanel");

class DebugScreenInfomationPanel final : public DebugFactsPanel {
public:
    DebugScreenInfomationPanel() : DebugFactsPanel("<b>Screen Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        static constexpr const char* sides[] = {"None", "Portrait", "LandscapeLeft", "LandscapeRight", "AutoRotation"};
        auto& screen = World::Current().Get<engine::Screen>();
        auto& graphics = World::Current().Get<engine::Graphics>();
        auto [width, height] = graphics.Device().WindowSize();
        DrawItem(gui, "Current Resolution", Format("{0} x {1}", screen.Width(), screen.Height()));
        DrawItem(gui, "Screen Width", Format("{0} px", screen.Width()));
        DrawItem(gui, "Screen Height", Format("{0} px", screen.Height()));
        DrawItem(gui, "Window", width ? Format("{0} x {1}", width, height) : "none");
        DrawItem(gui, "Screen Orientation", sides[std::clamp(int(screen.Orientation()), 0, 4)]);
    }
};
static const DebugPanelClass<DebugScreenInfomationPanel> screenPanel("DebugScreenInfomationPanel");

class DebugSummaryInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugSummaryInputInfomationPanel() : DebugFactsPanel("<b>Input Summary Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        const Input& input = Input::Current();
        DrawItem(gui, "Mouse Present:", TextOf(input.HasMouse()));
        DrawItem(gui, "Mouse Position:", TextOf(engine::vec3(input.MousePosition(), 0)));
        DrawItem(gui, "Mouse Scroll Delta:", TextOf(input.Wheel()));
        DrawItem(gui, "Any Key Down:", TextOf(input.AnyKeyDown()));
        DrawItem(gui, "Input String:", input.Text());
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
        DrawItem(gui, "Touch Count:", TextOf(int(touches.size())));
        std::string all;
        for (const engine::Touch& touch : touches)
            all += Format("{0}{1}, {2}, {3}", all.empty() ? "" : "; ", TextOf(touch.position), TextOf(touch.delta),
                          phases[std::clamp(int(touch.phase), 0, 4)]);
        DrawItem(gui, "Touches:", all);
    }
};
static const DebugPanelClass<DebugTouchInputInfomationPanel> touchPanel("DebugTouchInputInfomationPanel");

class DebugAccelerationInputInfomationPanel final : public DebugFactsPanel {
public:
    DebugAccelerationInputInfomationPanel() : DebugFactsPanel("<b>Input Acceleration Information</b>") {}

private:
    void DrawFacts(Gui& gui) override { DrawItem(gui, "Acceleration:", TextOf(Input::Current().Acceleration())); }
};
static const DebugPanelClass<DebugAccelerationInputInfomationPanel> accelerationPanel(
    "DebugAccelerationInputInfomationPanel");

class DebugSceneInfomationPanel final : public DebugFactsPanel {
public:
    DebugSceneInfomationPanel() : DebugFactsPanel("<b>Scene Information</b>") {}

private:
    void DrawFacts(Gui& gui) override {
        World& world = World::Current();
        const engine::Scene& scene = world.ActiveScene();
        DrawItem(gui, "Scene Count:", TextOf(int(world.Scenes().size())));
        DrawItem(gui, "Active Scene Name:", scene.name);
        DrawItem(gui, "Active Scene Path:", scene.path);
        DrawItem(gui, "Active Scene Is Loaded:", TextOf(scene.Loaded()));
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
        DrawItem(gui, "Time", TextOf(clock.time));
        DrawItem(gui, "Fixed Time", TextOf(clock.fixedTime));
        DrawItem(gui, "Delta Time", TextOf(clock.delta));
        DrawItem(gui, "Fixed Delta Time", TextOf(clock.fixedDelta));
        DrawItem(gui, "Unscaled Delta Time", TextOf(clock.realDelta));
        DrawItem(gui, "Smooth Delta Time", TextOf(clock.smoothDelta));
        DrawItem(gui, "Maximum Delta Time", TextOf(clock.longestDelta));
        DrawItem(gui, "Frame Count", TextOf(clock.frame));
    }
};
static const DebugPanelClass<DebugTimeInfomationPanel> timePanel("DebugTimeInfomationPanel");

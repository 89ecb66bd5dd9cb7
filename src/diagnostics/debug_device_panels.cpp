/*
 * Draws seven read-only or nearly read-only lists of facts, each by a panel class whose
 * DrawContent opens a Section and adds rows to it. Values come from the device, the graphics
 * capabilities, the render pipeline's asset, the input and the folders; rows without a source show
 * a constant. The quality, gyroscope and location panels handle their buttons before they read the
 * values concerned, so that the rows below a press already use what it set. The panels share no
 * state with one another.
 */
#include <GLES3/gl32.h>

#include "core/app_facade.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/device_facts.h"
#include "engine/base/files.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "platform/device_info.h"
#include "platform/small_managers.h"
#include "render/pipeline/render_pipeline.h"

/// The debug window's facts about the running program, the graphics device, the picture's quality, two sensors and the
/// folders. All is read anew in each frame; three of them can switch something.
namespace {
using ZQ::Utility::Format;
using ZQ::Utility::FormatArgument;

/// A title and rows in a box, until its end.
class Section {
public:
    // box_ is filled by Titled, which draws the title first and then opens the box, so the title
    // stands above the frame. The box stays open as long as the Section lives, and whatever is
    // drawn meanwhile falls inside it.
    Section(engine::Gui& gui, const char* title) : gui_(gui), box_(Titled(gui, title)) {}
    void Row(std::string_view title, const FormatArgument& value) { DebugPanel::DrawItem(gui_, title, value.Text()); }
    // Shows one decimal for each part: (0, 1.25, 9.81) has 9.8 at its end. It ends in the other
    // Row, which draws the text.
    void Row(std::string_view title, engine::vec3 value) {
        Row(title, Format("({0:F1}, {1:F1}, {2:F1})", value.x, value.y, value.z));
    }

private:
    static engine::Gui::Scope Titled(engine::Gui& gui, const char* title) {
        gui.Label(Format("<b>{0}</b>", title));
        return gui.Box();
    }
    engine::Gui& gui_;
    engine::Gui::Scope box_;
};

/// "Enable" and "Disable" side by side: 1, -1, or 0 when neither was pressed.
int SwitchButtons(engine::Gui& gui) {
    auto row = gui.Row({engine::Gui::rest, engine::Gui::rest});
    // Both buttons are called before the choice, so "Disable" is drawn even in the frame in which
    // "Enable" is pressed. Should both report a press, "Enable" wins.
    bool on = gui.Button("Enable", 30), off = gui.Button("Disable", 30);
    return on ? 1 : off ? -1 : 0;
}

class DebugEnvironmentInfomationPanel final : public DebugScrollPanel {
    void DrawContent(engine::Gui& gui) override {
        using engine::Device;
        // The order is that of the reachability numbers 0, 1 and 2, by which the row below picks
        // its text.
        static constexpr const char* reachabilities[] = {"NotReachable", "ReachableViaCarrierDataNetwork",
                                                         "ReachableViaLocalAreaNetwork"};
        Section section(gui, "Environment Information");
        section.Row("Product Name:", DeviceFacts::ProductName());
        section.Row("Company Name:", DeviceFacts::CompanyName());
        section.Row("Game Identifier:", Device::ApplicationId());
        section.Row("Application Version:", Device::ApplicationVersion());
        section.Row("Engine Version:", DeviceFacts::engineVersion);
        section.Row("Platform:", DeviceFacts::PlatformName());
        section.Row("System Language:", engine::Phone::Current().Settings()["language"].Text("ChineseSimplified"));
        // This row and the next are constants that keep their place in the list; nothing is read
        // for them.
        section.Row("Cloud Project Id:", "");
        section.Row("Build Guid:", "");
        section.Row("Target Frame Rate:", -1);  // that of the display
        // The clamp keeps the index inside the three names: -1 shows the first and 7 the last.
        section.Row("Internet Reachability:", reachabilities[std::clamp(engine::Phone::Current().reachability, 0, 2)]);
        section.Row("Background Loading Priority:", "Normal");  // what the system gives each thread
        section.Row("Is Playing:", true);
        section.Row("Splash Screen Is Finished:", true);  // before any scene is shown
        section.Row("Run In Background:", true);
        section.Row("Install Name:", "");
        section.Row("Install Mode:", "Unknown");
        section.Row("Sandbox Type:", "Unknown");
        section.Row("Is Mobile Platform:",
                    Device::Platform() == engine::Platform::Android || Device::Platform() == engine::Platform::IPhone);
        section.Row("Is Console Platform:", false);
        section.Row("Is Editor:", false);
        section.Row("Is Focused:", engine::World::Current().Focused());
    }
};
const DebugPanelClass<DebugEnvironmentInfomationPanel> environmentPanel("DebugEnvironmentInfomationPanel");

class DebugGraphicsInfomationPanel final : public DebugScrollPanel {
    static std::string GetShaderLevelString(int level) {
        // The tens are the main number and the units the second: 45 gives "Shader Model 4.5" and
        // 35 gives "Shader Model 3.5".
        return Format("Shader Model {0}.{1}", level / 10, level % 10);
    }
    void DrawContent(engine::Gui& gui) override {
        using Facts = DeviceFacts;
        const engine::gpu::Capabilities& able = engine::Graphics::Current().Device().capabilities();
        // May be null while no pipeline asset is set; the last row checks for that and then shows
        // false.
        auto* asset = KalvoRenderPipeline::asset.Get();
        Section section(gui, "Graphics Information");
        // OpenGL ES describes the device and its maker by text in its core, so the two number rows
        // stay at 0 and the names beside them carry the information.
        section.Row("Device ID:", 0);
        section.Row("Device Name:", Facts::GraphicsName());
        section.Row("Device Vendor ID:", 0);
        section.Row("Device Vendor:", Facts::GraphicsVendor());
        section.Row("Device Type:", Facts::GraphicsType());
        section.Row("Device Version:", Facts::GraphicsVersion());
        section.Row("Memory Size:", Format("{0} MB", Facts::GraphicsMemory()));
        section.Row("Multi Threaded:", false);  // commands are executed when they are issued
        // The level is not asked of the device but derived from one ability: with compute shaders
        // it is 45, without them 35.
        section.Row("Shader Level:", GetShaderLevelString(able.compute ? 45 : 35));
        const int level = Facts::GraphicsLevel();
        section.Row("NPOT Support:", level >= 30 ? "Full" : "None");
        section.Row("Max Texture Size:", able.maxTextureSize);
        section.Row("Max Cubemap Size:", Facts::GraphicsLimit(GL_MAX_CUBE_MAP_TEXTURE_SIZE));
        // Copying directly between images belongs to the core of OpenGL ES from 3.2 on, hence the
        // higher bound than in the rows that ask for 30.
        section.Row("Copy Texture Support:",
                    level >= 32 ? "Basic, Copy3D, DifferentTypes, TextureToRT, RTToTexture" : "None");
        section.Row("Supported Render Target Count:", Facts::GraphicsLimit(GL_MAX_DRAW_BUFFERS));
        section.Row("Supports Sparse Textures:", Facts::HasGraphicsExtension("GL_EXT_sparse_texture"));
        // Judged by the limit: a largest size above 0 means that such textures exist. The row for
        // 2D arrays works the same way with the number of layers.
        section.Row("Supports 3D Textures:", Facts::GraphicsLimit(GL_MAX_3D_TEXTURE_SIZE) > 0);
        section.Row("Supports 3D Render Textures:", level >= 30);
        section.Row("Supports 2D Array Textures:", Facts::GraphicsLimit(GL_MAX_ARRAY_TEXTURE_LAYERS) > 0);
        // One question answers both shadow rows: whether the device can draw into a depth image of
        // the format D24.
        const bool depth = engine::Graphics::Current().Device().Renderable(engine::gpu::Format::D24);
        section.Row("Supports Shadows:", depth);
        section.Row("Supports Raw Shadow Depth Sampling:", depth);
        section.Row("Supports Render To Cubemap:", level >= 30);
        section.Row("Supports Compute Shader:", able.compute);
        section.Row("Supports Instancing:", able.instancing);
        section.Row("Supports Image Effects:", level >= 30);
        // Cube map arrays are in the core of OpenGL ES from 3.2 on; a device that has them merely
        // as an extension is shown with false here.
        section.Row("Supports Cubemap Array Textures:", level >= 32);
        section.Row("Supports Motion Vectors:", false);    // no pass writes them
        section.Row("Graphics UV Starts At Top:", false);  // the lowest row is the first
        section.Row("Uses Reversed ZBuffer:", asset && asset->forceReversedZBuffer);
    }
};
const DebugPanelClass<DebugGraphicsInfomationPanel> graphicsPanel("DebugGraphicsInfomationPanel");

class DebugQualityInfomationPanel final : public DebugScrollPanel {
    // Handed to QualityLevels::Set with the next change of level; ticking it alone applies
    // nothing. The panel keeps it between draws.
    bool m_ApplyExpensiveChanges = false;

    void DrawLevels(engine::Gui& gui) {
        Section section(gui, "Quality Level");
        const std::vector<std::string> names = QualityLevels::Names();
        int current = QualityLevels::Current();
        // A negative number means that no named level is current. It is caught here because as a
        // size_t it would be an index far beyond the names.
        section.Row("Current Quality Level:", current < 0 ? "" : names[size_t(current)]);
        m_ApplyExpensiveChanges =
            gui.Toggle("Apply expensive changes on quality level change.", m_ApplyExpensiveChanges);
        int chosen = gui.Grid(names, current, 3);
        // The grid gives back the current number when nothing was pressed, so the level is set
        // once for each change and not in every frame.
        if (chosen != current) QualityLevels::Set(chosen, m_ApplyExpensiveChanges);
    }
    void DrawContent(engine::Gui& gui) override {
        // Comes before the asset is looked up, so that no pointer taken before a change of level
        // is used after it.
        DrawLevels(gui);
        const engine::gpu::Capabilities& able = engine::Graphics::Current().Device().capabilities();
        // Made once, at the first draw, and never deleted, so the reference stays valid up to the
        // end of the program. Its values are shown while the pipeline has no asset.
        static const KalvoRenderPipelineAsset& fallback = *new DefaultPipelineAsset;
        auto* chosen = KalvoRenderPipeline::asset.Get();
        const KalvoRenderPipelineAsset& asset = chosen ? *chosen : fallback;
        {
            // Each section has a block of its own: its box must close before the next title is
            // drawn, or the next section would stand inside this one. The last one may run to the
            // end of the method.
            Section section(gui, "Rendering Information");
            section.Row("Active Color Space:", "Linear");
            section.Row("Desired Color Space:", "Linear");
            section.Row("Max Queued Frames:", 0);  // the driver's own choice
            section.Row("Pixel Light Count:", asset.additionalLightsPerObjectLimit);
            section.Row("Master Texture Limit:", 0);
            // Tells what the device can do, not what a texture uses: a maximum of 1 is the same as
            // no anisotropic filtering.
            section.Row("Anisotropic Filtering:", able.maxAnisotropy > 1 ? "Enable" : "Disable");
            section.Row("Anti Aliasing:", int(asset.msaaQuality));
            section.Row("Realtime Reflection Probes:", false);
            section.Row("Billboards Face Camera Position:", true);
        }
        {
            Section section(gui, "Shadows Information");
            section.Row("Shadow Projection:", "StableFit");
            section.Row("Shadow Distance:", asset.shadowDistance);
            section.Row("Shadow Near Plane Offset:", 0.0f);
            section.Row("Shadow Cascades:", asset.cascadesCount);
            section.Row("Shadow Cascade 2 Split:", asset.MainLightShadowDistance);
            // Uses the row for three numbers, so a value of 0.3 appears as "(0.3, 1.0, 1.0)",
            // while the row above shows the plain number.
            section.Row("Shadow Cascade 4 Split:", engine::vec3(asset.MainLightShadowDistance, 1, 1));
        }
        Section section(gui, "Other Information");
        section.Row("VSync Count:", DeviceFacts::SwapInterval());
        // From here to the end the rows are constants; the swap interval above is the one value
        // that is asked for.
        section.Row("LOD Bias:", 1.0f);
        section.Row("Maximum LOD Level:", 0);
        section.Row("Particle Raycast Budget:", 0);
        section.Row("Async Upload Time Slice:", "0 ms");
        section.Row("Async Upload Buffer Size:", "0 MB");
        section.Row("Soft Vegetation:", false);
    }
};
const DebugPanelClass<DebugQualityInfomationPanel> qualityPanel("DebugQualityInfomationPanel");

class DebugGyroscopeInputInfomationPanel final : public DebugScrollPanel {
    void DrawContent(engine::Gui& gui) override {
        auto& input = engine::Input::Current();
        Section section(gui, "Input Gyroscope Information");
        // 0 leaves the switch alone, 1 turns it on and -1 turns it off. The rows follow
        // afterwards, so "Enabled" shows the new state at once.
        if (int pressed = SwitchButtons(gui)) input.gyroscopeEnabled = pressed > 0;
        const engine::vec3 still(0);  // the phone tells how it is held, not how fast it turns
        section.Row("Enabled:", input.gyroscopeEnabled);
        // The real time of the last frame stands for the interval, so it changes with the frame
        // rate.
        section.Row("Update Interval:", engine::Clock::Current().realDelta);
        section.Row("Attitude:", engine::ToEuler(input.Attitude()));
        // Zero while the switch is off, so that no reading appears beside "Enabled: False".
        section.Row("Gravity:", input.gyroscopeEnabled ? input.Acceleration() : still);
        section.Row("Rotation Rate:", still);
        section.Row("Rotation Rate Unbiased:", still);
        section.Row("User Acceleration:", still);
    }
};
const DebugPanelClass<DebugGyroscopeInputInfomationPanel> gyroscopePanel("DebugGyroscopeInputInfomationPanel");

class DebugLocationInputInfomationPanel final : public DebugScrollPanel {
    void DrawContent(engine::Gui& gui) override {
        using ZQ::Utility::DeviceInfo;
        Section section(gui, "Input Location Information");
        if (int pressed = SwitchButtons(gui)) {
            if (pressed > 0) DeviceInfo::StartLocation(1000, 1);
            if (pressed < 0) DeviceInfo::StopLocation();
            // Asked() is read right below; without this call it could still give the answers from
            // before the start or stop.
            DeviceFacts::AskAgain();
        }
        const DeviceFacts::Answers& asked = DeviceFacts::Asked();
        auto* receiver = ZQ::AppFacade::androidReceiver();
        // The position is a text with latitude and longitude split by a comma. Without a receiver
        // the list is empty, which the size check below turns into "not known".
        const auto place = receiver ? engine::Split(receiver->lastLocation, ',') : std::vector<std::string>();
        float latitude = 0, longitude = 0;
        // The size is checked first, so place[1] is not touched for a text such as "48.5" that has
        // no comma. "48.5,11.25" passes all three checks and gives 48.5 and 11.25.
        const bool known = place.size() > 1 && engine::Parse(place[0], latitude) && engine::Parse(place[1], longitude);
        section.Row("Is Enabled By User:", asked.mayLocate);
        // Being stopped comes first: a position received earlier still fills the coordinate rows,
        // but the status does not call it running.
        section.Row("Status:", !asked.locating ? "Stopped" : known ? "Running" : "Initializing");
        section.Row("Horizontal Accuracy:", 0.0f);
        section.Row("Vertical Accuracy:", 0.0f);
        section.Row("Longitude:", longitude);
        section.Row("Latitude:", latitude);
        section.Row("Altitude:", 0.0f);
        // known is true only if there was a receiver to read from, so the pointer needs no check
        // of its own here. A locatedAt of 1500 is shown as 1.5.
        section.Row("Timestamp:", known ? double(receiver->locatedAt) / 1000 : 0.0);
    }
};
const DebugPanelClass<DebugLocationInputInfomationPanel> locationPanel("DebugLocationInputInfomationPanel");

class DebugPathInfomationPanel final : public DebugScrollPanel {
    void DrawContent(engine::Gui& gui) override {
        const engine::Folders& folders = engine::TheFolders();
        Section section(gui, "Path Information");
        section.Row("Data Path:", folders.package);
        section.Row("Persistent Data Path:", folders.data);
        // The same folder as in "Data Path"; the folders have one entry for both.
        section.Row("Streaming Assets Path:", folders.package);
        section.Row("Temporary Cache Path:", folders.cache);
    }
};
const DebugPanelClass<DebugPathInfomationPanel> pathPanel("DebugPathInfomationPanel");
}  // namespace

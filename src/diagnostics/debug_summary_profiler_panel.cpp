#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/debug_tool.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/audio/sound_data.h"
#include "engine/base/frame_samples.h"
#include "engine/base/live_objects.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"
#include "ui/manager/ui_manager.h"

using engine::Gui;
using Framework::ResourceManager;
using ZQ::Utility::Format;

/// The client's memory on one page, with what frees some. Figures that need a walk over all objects, or the system, are
/// read once a second.
class DebugSummaryProfilerPanel final : public DebugScrollPanel {
    static std::string Megabytes(int64_t bytes) { return Format("{0:0.000} MB", DebugToolUtil::ToMB(bytes)); }
    void Read() {
        double now = engine::Clock::Current().realTime;
        if (lastRead_ >= 0 && now - lastRead_ <= 1) return;
        lastRead_ = now;
        allocated_ = sounds_ = 0;
        for (const engine::Object* object : engine::LiveObjects()) {
            int64_t size = ObjectSize::Of(*object);
            allocated_ += size;
            if (dynamic_cast<const engine::SoundAsset*>(object)) sounds_ += size;
        }
        mostSounds_ = std::max(mostSounds_, sounds_);
        m_MemoryStats = DebugToolUtil::GetMemoryStats();
    }
    void OnPanelDisable() override { EnableBinaryLog(false); }
    void EnableBinaryLog(bool on) {
        if (on == recording_) return;
        recording_ = on;
        if (on) return engine::FrameSamples::Begin();
        std::string file = debugDir() + "Profiler_" + TimeForFile() + ".raw";
        if (engine::FrameSamples::End(file)) engine::Log("Saved {}", file);
    }
    /// The overlay of an outside profiler, where the game's channel has one.
    static void DrawOverlaySwitch(Gui& gui) {
        auto* ui = ZQ::AppFacade::uiManager();
        if (!ui || !ui->profilerOverlay) return;
        const bool on = ui->profilerOverlay->Owner().ActiveSelf(), wanted = DrawToggle(gui, "Overlay Enabled", on);
        if (wanted == on) return;
        ui->SetProfilerOverlay(wanted);
        if (wanted) DebugTool::instance()->SetMinimize(true);  // it has to be reached
    }
    void DrawContent(Gui& gui) override {
        Read();
        gui.Label("<b>Profiler Information</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Supported", "True");
            DrawItem(gui, "Enabled", engine::FrameSamples::Recording() ? "True" : "False");
            EnableBinaryLog(DrawToggle(gui, "Enable Binary Log", recording_));
            if (DrawItemButton(gui, "Managed Used Size", Megabytes(DebugToolUtil::HeapUsed()), "GC Collect"))
                DebugToolUtil::TrimHeap();
            DrawItem(gui, "Managed Heap Size", Megabytes(DebugToolUtil::HeapSize()));
            int64_t unused = DebugToolUtil::HeapSize() - DebugToolUtil::HeapUsed();
            DrawItem(gui, "Used Heap Size", Megabytes(allocated_));
            DrawItem(gui, "Total Allocated Memory", Megabytes(allocated_));
            DrawItem(gui, "Total Reserved Memory", Megabytes(allocated_ + unused));
            DrawItem(gui, "Total Unused Reserved Memory", Megabytes(unused));
            DrawItem(gui, "Temp Allocator Size", Megabytes(0));  // the frame has none of its own
            int seconds = int(ResourceManager::defaultAssetCacheTime());
            int wanted = IntSlider(gui, "Default Asset Cache Time", seconds, 0, 3600);
            if (wanted != seconds) ResourceManager::SetDefaultAssetCacheTime(float(wanted));
            DrawOverlaySwitch(gui);
        }
        gui.Label("<b>Lua</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Lua Destroyed Objects",
                     Format("{0}/{1}", DebugToolUtil::GetLuaDestroyedObjectCount(),
                            DebugToolUtil::GetLuaTotalObjectCount()));
            if (DrawItemButton(gui, "Lua Memory Size", Format("{0:0.000} MB", DebugToolUtil::GetLuaMemoryMB()),
                               "GC Collect"))
                DebugToolUtil::LuaGC();
            int pause = DebugToolUtil::luaGCPause(), step = DebugToolUtil::luaGCStepmul();
            if (int value = IntSlider(gui, "Lua GC Pause", pause, 100, 200); value != pause)
                DebugToolUtil::SetLuaGCPause(value);
            if (int value = IntSlider(gui, "Lua GC Stepmul", step, 100, 1000); value != step)
                DebugToolUtil::SetLuaGCStepmul(value);
        }
        gui.Label("<b>FMOD</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Current Memory", Format("{0:0.000MB}", DebugToolUtil::ToMB(sounds_)));
            DrawItem(gui, "Max Memory", Format("{0:0.000MB}", DebugToolUtil::ToMB(mostSounds_)));
        }
        gui.Label("<b>Android</b>");
        {
            auto box = gui.Box();
            for (auto& [name, value] : m_MemoryStats) {
                int64_t kilobytes = 0;
                DrawItem(gui, name, engine::Parse(value, kilobytes) ? Megabytes(kilobytes * 1024) : value);
            }
        }
        if (gui.Button("Clear Memory", 30)) {
            DebugToolUtil::LuaGC();
            ResourceManager::ClearMemory();
            DebugToolUtil::TrimHeap();
        }
    }

    bool recording_ = false;
    double lastRead_ = -1;
    int64_t allocated_ = 0, sounds_ = 0, mostSounds_ = 0;
    std::vector<std::pair<std::string, std::string>> m_MemoryStats;
};
static const DebugPanelClass<DebugSummaryProfilerPanel> summaryPanel("DebugSummaryProfilerPanel");

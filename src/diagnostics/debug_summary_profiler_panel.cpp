#include "assets/resource_manager.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/audio/sound_data.h"
#include "engine/base/frame_samples.h"
#include "engine/base/live_objects.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"

using engine::Gui;
using Framework::ResourceManager;
using ZQ::Utility::Format;

/// The client's memory on one page, with what frees some. Figures that need a walk over all objects, or the system, are
/// read once a second.
class DebugSummaryProfilerPanel final : public DebugScrollPanel {
    static std::string Megabytes(int64_t bytes) { return Format("{0:0.000} MB", DebugToolUtil::ToMB(bytes)); }
    void Read() {
        double now = engine::Clock::Current().realTime;
        if (m_LastRead >= 0 && now - m_LastRead <= 1) return;
        m_LastRead = now;
        m_Allocated = m_Sounds = 0;
        for (const engine::Object* object : engine::LiveObjects()) {
            int64_t size = ObjectSize::Of(*object);
            m_Allocated += size;
            if (dynamic_cast<const engine::SoundAsset*>(object)) m_Sounds += size;
        }
        m_MostSounds = std::max(m_MostSounds, m_Sounds);
        m_MemoryStats = DebugToolUtil::GetMemoryStats();
    }
    void OnPanelDisable() override { EnableBinaryLog(false); }
    void EnableBinaryLog(bool on) {
        if (on == m_Recording) return;
        m_Recording = on;
        if (on) return engine::FrameSamples::Begin();
        std::string file = debugDir() + "Profiler_" + TimeForFile() + ".json";
        if (engine::FrameSamples::End(file)) engine::Log("Saved {}", file);
    }
    void DrawContent(Gui& gui) override {
        Read();
        gui.Label("<b>Profiler Information</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Enabled", engine::FrameSamples::Recording() ? "True" : "False");
            EnableBinaryLog(DrawToggle(gui, "Enable Binary Log", m_Recording));
            if (DrawItemButton(gui, "Managed Used Size", Megabytes(DebugToolUtil::HeapUsed()), "GC Collect"))
                DebugToolUtil::TrimHeap();
            DrawItem(gui, "Managed Heap Size", Megabytes(DebugToolUtil::HeapSize()));
            DrawItem(gui, "Total Allocated Memory", Megabytes(m_Allocated));
            int seconds = int(ResourceManager::defaultAssetCacheTime());
            int wanted = IntSlider(gui, "Default Asset Cache Time", seconds, 0, 3600);
            if (wanted != seconds) ResourceManager::SetDefaultAssetCacheTime(float(wanted));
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
        gui.Label("<b>Audio</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Current Memory", Format("{0:0.000MB}", DebugToolUtil::ToMB(m_Sounds)));
            DrawItem(gui, "Max Memory", Format("{0:0.000MB}", DebugToolUtil::ToMB(m_MostSounds)));
        }
        gui.Label("<b>Process</b>");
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

    bool m_Recording = false;
    double m_LastRead = -1;
    int64_t m_Allocated = 0, m_Sounds = 0, m_MostSounds = 0;
    std::vector<std::pair<std::string, std::string>> m_MemoryStats;
};
static const DebugPanelClass<DebugSummaryProfilerPanel> summaryPanel("DebugSummaryProfilerPanel");

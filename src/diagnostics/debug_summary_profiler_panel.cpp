#include <climits>
#include <memory>
#include <stdexcept>

#include "assets/resource_manager.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/audio/sound_data.h"
#include "engine/base/live_objects.h"
#include "engine/base/log.h"
#include "engine/base/samples.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"

using engine::Gui;
using Framework::ResourceManager;
using ZQ::Utility::Format;

/// The frame's stages, and what runs between them, as samples: the longest one of a frame tells why it was slow.
class StageSamples {
public:
    StageSamples() {
        engine::World& world = engine::World::Current();
        for (size_t i = 0; i < std::size(names); ++i) {
            auto stage = engine::Stage(i);
            calls_.push_back(world.At(
                stage, [times = times_, i] { times->Begin(i); }, INT_MIN));
            calls_.push_back(world.At(
                stage, [times = times_, i] { times->End(i); }, INT_MAX));
        }
        engine::Samples::Start();
    }
    ~StageSamples() {
        if (engine::World::Exists())
            for (int call : calls_) engine::World::Current().RemoveAt(call);
    }
    StageSamples(const StageSamples&) = delete;

private:
    /// What runs before a stage, and the stage; by `Stage`.
    static constexpr const char* names[][2] = {{"between frames", "Input"},
                                               {"clocks", "Arrivals"},
                                               {"scene loads, queued calls", "Physics"},
                                               {"fixed steps", "Pointer"},
                                               {"before Clips", "Clips"},
                                               {"before NavigationPropose", "NavigationPropose"},
                                               {"each frame's calls and routines", "Animators"},
                                               {"figures, late calls", "NavigationWrite"},
                                               {"before AfterFrame", "AfterFrame"},
                                               {"destruction", "Layout"},
                                               {"before Draw", "Draw"},
                                               {"before Overlays", "Overlays"},
                                               {"before Present", "Present"},
                                               {"before FrameEnd", "FrameEnd"}};
    static_assert(std::size(names) == size_t(engine::Stage::Count));
    struct Times {
        int64_t frame = 0, from = 0, last = 0;
        void Begin(size_t stage) {
            from = engine::Samples::Now();
            if (last) engine::Samples::Add(names[stage][0], last, from);
            if (stage == 0) frame = from;
        }
        void End(size_t stage) {
            if (!from) return;  // switched on in the middle of it
            last = engine::Samples::Now();
            engine::Samples::Add(names[stage][1], from, last);
            if (stage + 1 == std::size(names) && frame) engine::Samples::Add("frame", frame, last);
        }
    };
    std::shared_ptr<Times> times_ = std::make_shared<Times>();
    std::vector<int> calls_;
};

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
        if (on == bool(m_Stages)) return;
        if (on) {
            m_Stages = std::make_unique<StageSamples>();
            return;
        }
        m_Stages.reset();
        std::string file = debugDir() + "Profiler_" + TimeForFile() + ".json";
        if (!engine::Samples::Stop(file)) throw std::runtime_error("can't write " + file);
        engine::Log("Saved {}", file);
    }
    void DrawContent(Gui& gui) override {
        Read();
        gui.Label("<b>Profiler Information</b>");
        {
            auto box = gui.Box();
            DrawItem(gui, "Enabled", engine::Samples::On() ? "True" : "False");
            EnableBinaryLog(DrawToggle(gui, "Enable Binary Log", bool(m_Stages)));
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

    std::unique_ptr<StageSamples> m_Stages;
    double m_LastRead = -1;
    int64_t m_Allocated = 0, m_Sounds = 0, m_MostSounds = 0;
    std::vector<std::pair<std::string, std::string>> m_MemoryStats;
};
static const DebugPanelClass<DebugSummaryProfilerPanel> summaryPanel("DebugSummaryProfilerPanel");

#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "diagnostics/resource_profilers.h"
#include "engine/gui/gui_layer.h"

/// The measuring mode takes the place of the game: the client loads the level "profiler", where a developer chooses by
/// patterns which bundles are loaded, shown and let go of in turn. Each has a line with its times in a log file of the
/// data folder. The bundles are those in "bundles" of the data folder.
/// The preference "doProfiler" switches it on for the next start; its screen switches it off. See docs/measuring.md.
/// Threads: main thread.
namespace ZQ::Mgr {
class ResourcesManager;
}

namespace ZQ::Profiler {

enum class RES_TYPE : int32_t { RT_EFFECT, RT_MODEL, RT_SIMPLE_MODEL, RT_ANIM_MODEL, RT_LEVEL };

class CustomProfilerManager {
public:
    static inline int32_t xstep = 10, zstep = 10;  // metres between the copies of a resource under stress
    static inline std::map<RES_TYPE, std::unique_ptr<BaseProfiler>> profilerTypes;
    static inline int32_t Frame = 0;  // resources measured so far: begins each line
    static inline std::string ProfilerTag = "___ID-1___ID";
    static inline Ref<Mgr::ResourcesManager> resManager;
    static inline bool doProfiler = false, isInit = false;

    static void ReadConfig();
    static void SetConfig(bool value);
    static bool IsProfiler() { return doProfiler; }
    static bool IsInit() { return isInit; }
    static void InitResManager();
    static void Init();
    /// The one that is open under the name, else a file that begins anew.
    static LogWriter& OpenLog(const std::string& name);
    static void CloseAllLog() { writers.clear(); }
    /// Each frame: marks it in the samples with the resource's number.
    static void Update();
    static void SetTag(int number) { ProfilerTag = Utility::Format("{0}{1}{0}", "___ID", number); }
    static void ClearTag() { SetTag(-1); }

private:
    static inline std::map<std::string, LogWriter> writers;
};

/// A line of the screen: which bundles to measure as what.
struct ProfilerData {
    std::string prefix, postfix;  // kept for the scene's format; nothing selects by them
    std::string pattern;          // searched for in the bundles' names
    RES_TYPE type = RES_TYPE::RT_EFFECT;
    std::string log;          // the file
    int32_t interval = 3000;  // milliseconds that each stays
    std::string name;
    bool value = true, press = false;
};

/// On the profiler scene: brings its entries.
class ProfilerInit final : public engine::Component {
public:
    std::vector<ProfilerData> data;
    void WhenCreated() override;
};

class ProfilerStart final : public engine::Component {
public:
    static inline bool isProfiling = false;
    std::vector<ProfilerData> Data;
    std::vector<std::string> allbundles, names;
    float width = 300, height = 80;
    int fontSize = 40;

    void Draw(engine::Gui& gui);
    engine::Routine Run();

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    void Init();
    void TakeNames(const std::vector<std::string>& bundles);
    engine::Routine MeasureBundles(size_t entry);
    engine::Routine MeasureAvatars(size_t entry);
    int drawing_ = 0;
};
}  // namespace ZQ::Profiler

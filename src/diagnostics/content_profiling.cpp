#include "diagnostics/content_profiling.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/profiler.h"
#include "core/utility/prefs_util.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/regex.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "update/file_list.h"

namespace ZQ::Profiler {
using Manager = CustomProfilerManager;

// --- the manager ----------------------------------------------------------------------------------------------------

void Manager::ReadConfig() {
    doProfiler = Utility::PrefsUtil::GetBool("doProfiler");
}
void Manager::SetConfig(bool value) {
    if (value == doProfiler) return;
    doProfiler = value;
    Utility::PrefsUtil::SetBool("doProfiler", value);
}

void Manager::InitResManager() {
    if (resManager) return;
    AppFacade* facade = AppFacade::instance();
    for (const char* manager : {"ResourcesManager", "AsyncRequestManager", "SpawnPool"})
        facade->AddManager(&Core::Facade::OwnManagerType(manager));
    resManager = AppFacade::resManager();
    if (!resManager) return;
    resManager->handler = engine::Make<Mgr::ResourcesManagerHandler>();
    resManager->InitResourcesManager();
}

void Manager::Init() {
    isInit = true;
    ReadConfig();
    InitResManager();
    profilerTypes[RES_TYPE::RT_EFFECT] = std::make_unique<EffectProfiler>();
    profilerTypes[RES_TYPE::RT_MODEL] = std::make_unique<ModelProfiler>();
    profilerTypes[RES_TYPE::RT_SIMPLE_MODEL] = std::make_unique<SimpleModelProfiler>();
    profilerTypes[RES_TYPE::RT_ANIM_MODEL] = std::make_unique<AvatarModelProfiler>();
    profilerTypes[RES_TYPE::RT_LEVEL] = std::make_unique<LevelProfiler>();
    for (auto& [type, profiler] : profilerTypes) profiler->Init();
}

LogWriter& Manager::OpenLog(const std::string& name) {
    return writers.try_emplace(name, Utility::Format("{0}/{1}", engine::TheFolders().data, name)).first->second;
}

void Manager::Update() {
    for (auto& [type, profiler] : profilerTypes) profiler->Update();
    Framework::ProfilerEx::Scope sample(ProfilerTag);
}

// --- the scene ------------------------------------------------------------------------------------------------------

void ProfilerInit::WhenCreated() {
    Owner().AddComponent<ProfilerStart>()->Data = data;
}

void ProfilerStart::WhenStarted() {
    if (Manager::IsInit()) return DestroyNow(&Owner());
    Init();
    Owner().KeepAcrossScenes();
    drawing_ = GetWorld().Get<engine::GuiLayer>().Add([this](engine::Gui& gui) { Draw(gui); });
}
void ProfilerStart::WhenDestroyed() {
    if (!drawing_) return;
    GetWorld().Get<engine::GuiLayer>().Remove(drawing_);
    Manager::isInit = isProfiling = false;  // for the next world
    Manager::CloseAllLog();
    Manager::profilerTypes.clear();
}
void ProfilerStart::EachFrame(float) {
    Manager::Update();
}

void ProfilerStart::Init() {
    Manager::Init();
    std::string path = engine::TheFolders().data + "/bundles/bundles";
    if (engine::Bundle* bundle = engine::Bundle::Open(path)) {
        auto* list = bundle->Load<engine::ManifestAsset>("AssetBundleManifest");
        if (list && list->manifest) {
            std::vector<std::string> bundles;
            for (std::string_view name : list->manifest->Bundles()) bundles.emplace_back(name);
            TakeNames(bundles);
        }
        bundle->Unload(true);
    }
    if (allbundles.empty())
        engine::Error("there is nothing to measure: put the package's folder \"bundles\" into {}",
                      engine::TheFolders().data);
}

/// "fx/hit.tex.bundle" is measured as "fx/hit.tex" and called "hit"; names with fewer dots stay whole.
void ProfilerStart::TakeNames(const std::vector<std::string>& bundles) {
    allbundles = names = bundles;
    for (size_t i = 0; i < bundles.size(); ++i) {
        if (bundles[i].find('/') == std::string::npos) continue;
        std::string last = engine::NameOf(bundles[i]);
        if (last.find('.') == last.rfind('.')) continue;
        names[i] = last.substr(0, last.find('.'));
        allbundles[i] = engine::Replace(bundles[i], ".bundle", "");
    }
}

// --- its screen -----------------------------------------------------------------------------------------------------

/// Text that is no number leaves the value as it was.
static void NumberField(engine::Gui& gui, std::string_view id, int32_t& value) {
    std::string text = engine::Print("{}", value);
    if (gui.Field(id, text)) engine::Parse(text, value);
}

void ProfilerStart::Draw(engine::Gui& gui) {
    if (isProfiling) return;
    const float unit = float(fontSize) / 20, cell = width / unit;  // a line's letters are 20 units with their room
    auto scale = gui.Scale(unit);
    engine::Rect place{0, 0, gui.Size().x, gui.Size().y};
    auto window = gui.Window("ProfilerStart", place, "");
    {
        auto row = gui.Row({cell, cell, cell, cell, cell});
        Manager::SetConfig(gui.Toggle("性能Button", Manager::IsProfiler()));
        gui.Label("采样时间(ms)");
        gui.Label("正则表示式");
        NumberField(gui, "xstep", Manager::xstep);
        NumberField(gui, "zstep", Manager::zstep);
    }
    for (size_t i = 0; i < Data.size(); ++i) {
        ProfilerData& entry = Data[i];
        auto row = gui.Row({cell, cell, 4 * cell});
        entry.value = gui.Toggle(entry.name, entry.value);
        if (entry.type == RES_TYPE::RT_ANIM_MODEL) entry.value = false;  // avatars are measured by other means
        NumberField(gui, engine::Print("interval {}", i), entry.interval);
        gui.Field(engine::Print("pattern {}", i), entry.pattern);
    }
    auto row = gui.Row({cell});
    if (gui.Button("开始", height / unit)) StartRoutine(Run());
}

// --- a run ----------------------------------------------------------------------------------------------------------

engine::Routine ProfilerStart::Run() {
    isProfiling = true;
    for (size_t i = 0; i < Data.size(); ++i) {
        if (!Data[i].value) continue;
        if (!Mgr::IsSafeFileName(Data[i].log)) {
            engine::Error("the entry \"{}\" isn't measured: its log \"{}\" has to be the name of a file in {}",
                          Data[i].name, Data[i].log, engine::TheFolders().data);
            continue;
        }
        engine::Routine measuring = Data[i].type == RES_TYPE::RT_ANIM_MODEL ? MeasureAvatars(i) : MeasureBundles(i);
        co_await measuring;
    }
    Manager::ClearTag();
    isProfiling = false;
    Manager::CloseAllLog();
}

engine::Routine ProfilerStart::MeasureBundles(size_t entry) {
    const ProfilerData data = Data[entry];
    BaseProfiler& profiler = *Manager::profilerTypes[data.type];
    LogWriter& writer = Manager::OpenLog(data.log);
    const engine::Regex pattern(data.pattern);
    for (size_t i = 0; i < allbundles.size(); ++i) {
        if (!pattern.Matches(allbundles[i])) continue;
        engine::Routine begin = profiler.Begin(allbundles[i], names[i], data.press, {});
        co_await begin;
        co_await engine::Seconds(float(data.interval) / 1000);
        profiler.End(data.press, writer);
        co_await engine::Seconds(0.3f);
        writer.Flush();
    }
    writer.Flush();
}

engine::Routine ProfilerStart::MeasureAvatars(size_t entry) {
    const ProfilerData data = Data[entry];
    BaseProfiler& profiler = *Manager::profilerTypes[data.type];
    LogWriter& writer = Manager::OpenLog(data.log);
    engine::Interpreter lua;
    for (const std::string& path : Const::LuaConst::searchPaths())
        lua.AddSearchPath(Const::LuaConst::scriptFolder() + path);
    std::vector<engine::Value> results = lua.DoFile("data/avatar_data");
    std::vector<engine::LuaTable> avatars;
    if (!results.empty() && results[0].IsTable())
        results[0].Table().ForEach(
            [&](lua_State* L, int, int value) { avatars.push_back(engine::Read<engine::Value>(L, value).Table()); });
    for (size_t i = 0; i < avatars.size(); ++i) {
        engine::Routine begin = profiler.Begin("", "", data.press, avatars[i]);
        co_await begin;
        co_await engine::Seconds(float(data.interval) / 1000);
        profiler.End(data.press, writer);
        writer.Flush();
        co_await engine::Seconds(0.3f);
    }
}

DESCRIBE(RES_TYPE) {
    type.Value("RT_EFFECT", RES_TYPE::RT_EFFECT);
    type.Value("RT_MODEL", RES_TYPE::RT_MODEL);
    type.Value("RT_SIMPLE_MODEL", RES_TYPE::RT_SIMPLE_MODEL);
    type.Value("RT_ANIM_MODEL", RES_TYPE::RT_ANIM_MODEL);
    type.Value("RT_LEVEL", RES_TYPE::RT_LEVEL);
}
DESCRIBE(ProfilerData) {
    using Self = ProfilerData;
    type.Fields<&Self::prefix, &Self::postfix, &Self::pattern, &Self::type, &Self::log, &Self::interval, &Self::name,
                &Self::value, &Self::press>();
}
DESCRIBE(ProfilerInit) {
    type.Name("ZQ.Utility.ProfilerInit");
    type.Base<engine::Component>();
    type.Fields<&ProfilerInit::data>();
}
DESCRIBE(ProfilerStart) {
    type.Base<engine::Component>();
}
}  // namespace ZQ::Profiler

#include "diagnostics/resource_profilers.h"

#include <chrono>

#include "assets/resources_manager.h"
#include "diagnostics/content_profiling.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/animation/animator.h"
#include "engine/animation/clip_player.h"
#include "engine/base/files.h"
#include "engine/base/live_objects.h"
#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/particles/particle_system.h"
#include "engine/scene/template.h"
#include "presentation/avatar_model_loader.h"
#include "presentation/model_view.h"
#include "presentation/simple_model_loader.h"

namespace ZQ::Profiler {
using engine::vec3;

static constexpr double megabyte = 1048576;
static const vec3 measuredPlace(0, 0, 35);

// --- the log --------------------------------------------------------------------------------------------------------

LogWriter::LogWriter(std::string path) : path_(std::move(path)), waiting_("\xEF\xBB\xBF") {
    if (engine::FileExists(path_)) engine::Delete(path_);  // never a folder of that name
}
void LogWriter::Flush() {
    std::string text = std::exchange(waiting_, {});
    if (text.empty() || engine::AppendFile(path_, text) || std::exchange(failed_, true)) return;
    engine::Error("{} can't be written", path_);
}

// --- what all kinds do ----------------------------------------------------------------------------------------------

double BaseProfiler::Now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

engine::Routine BaseProfiler::Begin(std::string bundleName, std::string label, bool stress, engine::LuaTable) {
    CustomProfilerManager::SetTag(++CustomProfilerManager::Frame);
    press = stress;
    name = label;
    bundlePath = bundleName;
    co_await engine::Seconds(0.1f);
    LoadRes(bundleName);
    co_await engine::NextFrame();
}

void BaseProfiler::LoadRes(const std::string& bundleName) {
    double start = Now();
    request = CustomProfilerManager::resManager ? Framework::ResourceManager::LoadBundle(bundleName) : nullptr;
    if (auto* bundle = request ? dynamic_cast<engine::Bundle*>(request->res()) : nullptr) {
        const auto& any = engine::TypeFor<engine::Asset>();
        if (bundle->Has(bundleName, any) || bundle->Has(engine::SplitAssetPath(bundleName).name, any)) {
            auto whole = std::exchange(request, CustomProfilerManager::resManager->LoadAsset(bundleName));
            whole->Dispose();
        } else {  // a whole folder's: all that is in it
            bundle->LoadAll(any);
        }
    }
    loadTime = float(Now() - start);
}

void BaseProfiler::End(bool stress, LogWriter&) {
    press = stress;
    double start = Now();
    if (request) request->Dispose();
    request = nullptr;
    unLoadTime = float(Now() - start);
    Framework::ResourceManager::ClearMemory();
    DebugToolUtil::TrimHeap();
    auto milliseconds = [](float seconds) { return int32_t(seconds * 1000); };
    log = Utility::Format("{0},{1},{2},{3},{4},{5},{6},{7},{8}", CustomProfilerManager::Frame, press, name, bundlePath,
                          milliseconds(loadTime), milliseconds(iniTime), milliseconds(unLoadTime), 0, 0);
}

/// One, or all of a bundle.
std::vector<SceneObject*> BaseProfiler::Templates() const {
    std::vector<SceneObject*> found;
    if (SceneObject* only = request ? request->sceneObject() : nullptr) found.push_back(only);
    if (auto* bundle = request ? dynamic_cast<engine::Bundle*>(request->res()) : nullptr)
        for (engine::Asset* asset : bundle->LoadAll(engine::TypeFor<engine::Template>()))
            if (SceneObject* root = static_cast<engine::Template*>(asset)->Root()) found.push_back(root);
    return found;
}

void BaseProfiler::Copy(const SceneObject& original) {
    const int xstep = std::max(CustomProfilerManager::xstep, 1), zstep = std::max(CustomProfilerManager::zstep, 1);
    for (int x = -30; x <= 30; x += xstep)
        for (int z = 40; z <= 100; z += zstep)
            objs.push_back(engine::Instantiate(original, vec3(x, 0, z), engine::identity));
}
void BaseProfiler::DestroyObjects() {
    DestroyNow(sceneObject.Get());
    for (auto& copy : objs) DestroyNow(copy.Get());
    objs.clear();
}
engine::Transform& BaseProfiler::NewHolder(const char* holderName) {
    sceneObject = engine::World::Current().NewObject(holderName);
    sceneObject->GetTransform().SetPosition(measuredPlace);
    return sceneObject->GetTransform();
}

// --- models and effects ---------------------------------------------------------------------------------------------

engine::Routine ModelProfiler::Begin(std::string bundleName, std::string label, bool stress, engine::LuaTable none) {
    engine::Routine load = BaseProfiler::Begin(bundleName, label, stress, none);
    co_await load;
    double start = Now();
    const std::vector<SceneObject*> templates = Templates();
    if (templates.size() == 1) sceneObject = engine::Instantiate(*templates[0], measuredPlace, engine::identity);
    if (templates.size() > 1) {
        engine::Transform& holder = NewHolder("Bundle");
        for (SceneObject* original : templates) engine::Instantiate(*original, &holder.Owner());
    }
    for (SceneObject* original : templates)
        if (press) Copy(*original);
    iniTime = float(Now() - start);
    Count();
    co_await engine::NextFrame();
}
void ModelProfiler::End(bool stress, LogWriter& writer) {
    DestroyObjects();
    BaseProfiler::End(stress, writer);
    AppendCounts();
    writer.WriteLine(log);
}

void EffectProfiler::Count() {
    particaleCount = animatorCount = 0;
    if (sceneObject) {
        particaleCount = int(sceneObject->GetComponentsBelow<engine::ParticleSystem>().size());
        animatorCount = int(sceneObject->GetComponentsBelow<engine::Animator>().size());
        for (auto* player : sceneObject->GetComponentsBelow<engine::ClipPlayer>())
            animatorCount += int(player->clips.size());
    }
    double particles = 0, textures = 0, animators = 0;
    for (engine::Object* object : engine::LiveObjects()) {
        if (dynamic_cast<engine::ParticleSystem*>(object)) particles += double(ObjectSize::Of(*object));
        if (dynamic_cast<engine::Texture*>(object)) textures += double(ObjectSize::Of(*object));
        if (dynamic_cast<engine::Animator*>(object)) animators += double(ObjectSize::Of(*object));
    }
    particleMemory = float(particles / megabyte);
    textureMemory = float(textures / megabyte);
    animationMemory = float(animators / megabyte);
}
void EffectProfiler::AppendCounts() {
    AppendLog(particaleCount, animatorCount, particleMemory, textureMemory, animationMemory);
}

// --- figures --------------------------------------------------------------------------------------------------------

/// The loaders belong to a model view: the holder gets one.
static FwGame::ModelView* ViewOn(engine::Transform& holder) {
    auto* view = holder.Owner().AddComponent<FwGame::ModelView>();
    view->Initialize(0, &holder, nullptr);
    return view;
}

engine::Routine SimpleModelProfiler::Begin(std::string bundleName, std::string, bool stress, engine::LuaTable) {
    press = stress;
    bundlePath.clear();
    view_ = ViewOn(NewHolder("Simple"));
    name = sceneObject->name;
    double start = Now();
    // "character/30001/...": the second part is the model's number.
    std::vector<std::string> parts = engine::Split(bundleName, '/');
    int32_t id = 0;
    if (parts.size() > 1 && engine::Parse(parts[1], id))
        view_->ChangeSimpleModel({.modelId = id, .animatorInfo = Utility::Format("{0}_ani", id)});
    auto loaded = [this] { return !view_ || view_->IsAllTaskFinished(); };
    co_await engine::Until(loaded);
    if (press && sceneObject) Copy(*sceneObject);
    iniTime = float(Now() - start);
}
void SimpleModelProfiler::End(bool stress, LogWriter& writer) {
    if (view_) view_->DestroyAllModel();
    DestroyObjects();
    BaseProfiler::End(stress, writer);
    writer.WriteLine(log);
}

engine::Routine AvatarModelProfiler::Begin(std::string, std::string, bool stress, engine::LuaTable avatar) {
    press = stress;
    name.clear(), bundlePath.clear();
    view_ = ViewOn(NewHolder("Avatar"));
    double start = Now();
    if (avatar)
        view_->ChangeAvatarModel(avatar, Utility::Format("{0}_ani", avatar.Get("physique", 0)), false, 1, false);
    auto loaded = [this] { return !view_ || view_->IsAllTaskFinished(); };
    co_await engine::Until(loaded);
    if (press && sceneObject) Copy(*sceneObject);
    iniTime = float(Now() - start);
}
void AvatarModelProfiler::End(bool stress, LogWriter& writer) {
    if (view_) view_->DestroyAllModel();
    DestroyObjects();
    BaseProfiler::End(stress, writer);
    writer.WriteLine(log);
}

// --- levels ---------------------------------------------------------------------------------------------------------

engine::Routine LevelProfiler::Begin(std::string bundleName, std::string label, bool stress, engine::LuaTable none) {
    engine::Routine load = BaseProfiler::Begin(bundleName, label, stress, none);
    co_await load;
    co_await engine::NextFrame();
}
void LevelProfiler::LoadRes(const std::string& bundleName) {
    std::string level = engine::NameOf(bundleName);
    if (auto dot = level.rfind('.'); dot != level.npos) level.resize(dot);
    if (level == "profiler" || !CustomProfilerManager::resManager) return;
    double start = Now();
    CustomProfilerManager::resManager->LoadLevel(level, false);
    loadTime = float(Now() - start);
}
void LevelProfiler::End(bool stress, LogWriter& writer) {
    BaseProfiler::End(stress, writer);
    const int64_t reserved = DebugToolUtil::HeapSize(), used = DebugToolUtil::HeapUsed();
    auto megabytes = [](int64_t bytes) { return float(double(bytes) / megabyte); };
    AppendLog(megabytes(reserved), megabytes(used), megabytes(reserved - used), megabytes(reserved));
    writer.WriteLine(log);
}
}  // namespace ZQ::Profiler

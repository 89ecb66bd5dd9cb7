#pragma once
#include <string>
#include <vector>

#include "assets/task_queue.h"
#include "core/utility/format.h"

/// What the measuring mode (content_profiling.h) does with one resource: `Begin` loads and shows it, `End` lets go of
/// it, and writes its line into the log. One object for each kind, used again and again. Threads: main thread.
/// Errors: what can't be loaded is in the loader's log, and has its line all the same.
namespace ZQ::FwGame {
class AvatarModelLoader;
class ModelView;
class SimpleModelLoader;
}  // namespace ZQ::FwGame

namespace ZQ::Profiler {

using engine::Ptr;
using engine::Ref;
using engine::SceneObject;

/// Lines for a file, which is begun anew, with a byte order mark.
class LogWriter {
public:
    explicit LogWriter(std::string path);
    ~LogWriter() { Flush(); }
    void WriteLine(const std::string& line) { waiting_ += line + "\n"; }
    /// What can't be written is complained of once, and dropped.
    void Flush();

private:
    std::string path_, waiting_;
    bool failed_ = false;
};

class BaseProfiler {
public:
    std::string name, bundlePath;  // as the line has them
    Ptr<Framework::BaseRequest> request;
    float loadTime = 0, iniTime = 0, unLoadTime = 0;  // seconds
    bool press = false;                               // with many copies at once

    virtual ~BaseProfiler() = default;
    virtual void Init() {}
    /// `parameter`: an avatar's description, for avatars.
    virtual engine::Routine Begin(std::string bundleName, std::string label, bool press, engine::LuaTable parameter);
    virtual void LoadRes(const std::string& bundleName);
    virtual void End(bool press, LogWriter& writer);
    virtual void Update() {}

protected:
    template <class... T>
    void AppendLog(const T&... values) {
        ((log += Utility::Format(",{0}", values)), ...);
    }
    std::vector<SceneObject*> Templates() const;
    /// Copies on a grid in front of the camera, behind the one that is measured.
    void Copy(const SceneObject& original);
    void DestroyObjects();
    engine::Transform& NewHolder(const char* holderName);
    static double Now();

    std::string log;
    std::vector<Ref<SceneObject>> objs;  // the copies
    Ref<SceneObject> sceneObject;        // the measured one
};

class ModelProfiler : public BaseProfiler {
public:
    engine::Routine Begin(std::string bundleName, std::string label, bool press, engine::LuaTable parameter) override;
    void End(bool press, LogWriter& writer) override;

protected:
    /// Between the shown object and its first frame.
    virtual void Count() {}
    virtual void AppendCounts() {}
};

/// Also counts particle systems and animators, and what all that are loaded take in memory.
class EffectProfiler final : public ModelProfiler {
protected:
    void Count() override;
    void AppendCounts() override;

private:
    int particaleCount = 0, animatorCount = 0;
    float particleMemory = 0, textureMemory = 0, animationMemory = 0;  // megabytes
};

class SimpleModelProfiler final : public BaseProfiler {
public:
    engine::Routine Begin(std::string bundleName, std::string label, bool press, engine::LuaTable parameter) override;
    void End(bool press, LogWriter& writer) override;

private:
    Ref<FwGame::ModelView> view_;
};

class AvatarModelProfiler final : public BaseProfiler {
public:
    engine::Routine Begin(std::string bundleName, std::string label, bool press, engine::LuaTable parameter) override;
    void End(bool press, LogWriter& writer) override;

private:
    Ref<FwGame::ModelView> view_;
};

class LevelProfiler final : public BaseProfiler {
public:
    engine::Routine Begin(std::string bundleName, std::string label, bool press, engine::LuaTable parameter) override;
    void LoadRes(const std::string& bundleName) override;
    void End(bool press, LogWriter& writer) override;
};
}  // namespace ZQ::Profiler

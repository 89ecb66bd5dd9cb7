#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/base/json.h"
#include "engine/base/workers.h"
#include "engine/scene/clock.h"
#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"

/// The running game: scenes, clocks, routines, and the frame, whose order is the function `Frame` itself.
/// One world at a time is current; the program has one, tests make their own.
/// Threads: main thread, but for `Queue`.
/// Example:
///     World world;
///     world.LoadScene("init");
///     while (!world.QuitAsked()) world.Frame(secondsSinceLastFrame);
namespace engine {

class Scene final : public NamedObject {
public:
    const std::vector<SceneObject*>& Roots() const { return roots_; }
    bool Loaded() const { return loaded_; }
    Json settings;     // lighting, fog, lightmaps: read by who draws the scene
    std::string path;  // of its source, for messages

private:
    friend class World;
    friend class SceneObject;
    friend class TreeBuilder;
    std::vector<SceneObject*> roots_;
    bool loaded_ = false;
};

/// A scene on its way. It appears at the beginning of a frame, the next one at the earliest.
class SceneLoad : public Steppable {
public:
    float progress = 0;
    Ref<Scene> scene;  // when done; none when it failed or is gone
    std::string error;
    /// Held back while false: read, but not shown.
    bool allowed = true;
    bool Step() override { return !done_; }
    bool Over() override { return done_; }
    bool Done() const override { return done_; }
    /// Reads and shows it inside this call, with those that were asked for before.
    bool StepByHand() override;
    const std::string& Name() const { return name_; }

private:
    friend class World;
    std::string name_;
    bool additive_ = false, done_ = false;
    Ptr<class SceneRead> read_;
};

/// A scene's text being read from its folder or bundle.
class SceneRead : public Steppable {
public:
    virtual float Progress() const = 0;
    /// After `Done`; finishes the read at once before it.
    virtual const Json* Result(std::string& error) = 0;
};
class SceneSource {
public:
    virtual ~SceneSource() = default;
    /// Names match without regard to case. None when it doesn't have the scene.
    virtual Ptr<SceneRead> Read(const std::string& name) = 0;
    virtual bool Has(const std::string& name) = 0;
};

/// The places of a frame where engine subsystems and services do their work; see World::Frame for their order.
enum class Stage {
    Input,
    Arrivals,
    Physics,
    Pointer,
    Clips,
    NavigationPropose,
    Animators,
    NavigationWrite,
    AfterFrame,
    Layout,
    Draw,
    Overlays,  // onto the finished picture
    Present,   // hands it to the window
    FrameEnd,
    Count
};

class World {
public:
    World();
    ~World();
    World(const World&) = delete;
    World& operator=(const World&) = delete;
    static World& Current();
    static bool Exists();

    Clock clock;
    /// One frame, `seconds` of real time after the last one.
    void Frame(double seconds);

    /// Adds a call to a stage, in order of `order`, then of adding. The owner removes it, or it lives as long as the
    /// world.
    int At(Stage stage, std::function<void()> call, int order = 0);
    void RemoveAt(int id);
    /// Ends what was marked: the frame at its fixed points, the interface between two presses of one frame.
    void DestroyMarked();
    /// From any thread: runs it on the main thread in a later frame, in order.
    void Queue(std::function<void()> call);

    /// Something that takes real time beside the frame: reads, requests, connections. A stepped run waits for it.
    void AddBusy(std::function<bool()> busy) { busy_.push_back(std::move(busy)); }
    bool Busy() const;

    /// An engine subsystem of this world, made at first use from `T(World&)`.
    template <class T>
    T& Get() {
        auto& system = systems_[typeid(T)];
        if (!system) {
            auto made = std::make_shared<T>(*this);  // may ask for others while it is made
            systemOrder_.push_back(made);
            systems_[typeid(T)] = made;
            return *made;
        }
        return *static_cast<T*>(system.get());
    }

    /// The subsystem if it was ever made; for who lets go of something at the end.
    template <class T>
    T* Made() const {
        auto system = systems_.find(typeid(T));
        return system == systems_.end() ? nullptr : static_cast<T*>(system->second.get());
    }

    /// What all cores compute together, once a frame, right after the animators' stage.
    ParallelStage parallel;

    // --- objects ---
    /// Active at once, in the active scene or under `parent`.
    SceneObject* NewObject(std::string name, SceneObject* parent = nullptr, bool rectangle = false);
    /// An object without a parent goes over to another scene, and ends with that one.
    void MoveToScene(SceneObject& root, Scene& scene);
    /// Among active objects of all scenes, persistent ones included: by name, or by path "UICanvas/Camera".
    SceneObject* Find(std::string_view path) const;
    SceneObject* FindTagged(std::string_view tag) const;
    std::vector<SceneObject*> AllTagged(std::string_view tag) const;
    /// The first active one.
    template <class T>
    T* FindComponent(bool inactive = false) const {
        T* found = nullptr;
        EachRoot([&](SceneObject& root) { return !found && (found = root.GetComponentBelow<T>(inactive)); });
        return found;
    }
    Component* FindComponent(const Type& type) const;
    /// Visits all top objects, persistent ones last, until `visit` answers true.
    template <class F>
    void EachRoot(F&& visit) const {
        for (size_t s = 0; s < scenes_.size(); ++s)
            for (size_t i = 0; i < scenes_[s]->roots_.size(); ++i)
                if (visit(*scenes_[s]->roots_[i])) return;
        for (size_t i = 0; i < persistent_.size(); ++i)
            if (visit(*persistent_[i])) return;
    }

    // --- scenes ---
    /// Destroys the scenes that are there, with all their destruction calls, before the first created call of the new
    /// one.
    Ptr<SceneLoad> LoadScene(const std::string& name, bool additive = false);
    bool CanLoadScene(const std::string& name);
    /// At the end of the frame. False when no such scene is loaded.
    bool UnloadScene(const std::string& name);
    Scene* FindScene(std::string_view name) const;
    const std::vector<Scene*>& Scenes() const { return scenes_; }
    Scene& ActiveScene();  // an empty one is made when there is none
    void SetActiveScene(Scene& scene);
    Event<Scene*> sceneLoaded, activeSceneChanged;
    /// Asked in order, later ones first.
    void AddSceneSource(std::shared_ptr<SceneSource> source) { sources_.push_back(std::move(source)); }

    /// How files name assets: installed by `Resources`. None: the reference is complained of and left out.
    std::function<Object*(const std::string& path, const Type& wanted)> findAsset;

    // --- application ---
    void Quit() { quitAsked_ = true; }
    bool QuitAsked() const { return quitAsked_; }
    /// Told to every component, in order of creation.
    void SetFocused(bool focused);
    void SetPaused(bool paused);
    bool Focused() const { return focused_; }
    /// Runs the quitting calls, then destroys everything. The destructor does it otherwise.
    void Shutdown();
    bool ShuttingDown() const { return shuttingDown_; }

private:
    friend class Component;
    friend class SceneLoad;
    friend class SceneObject;
    friend class TreeBuilder;
    friend struct ComponentCalls;
    struct StageCall {
        int id, order;
        std::shared_ptr<std::function<void()>> call;
    };
    struct HostedRun {
        Ref<Component> host;
        Ptr<RoutineRun> run;
    };
    struct DelayedCall {
        Ref<Component> owner;
        double due;
        int64_t notBefore;  // frame
        std::function<void()> call;
    };
    enum { toldCalls, frameCalls, lateCalls, stepCalls, callLists };

    void RunStage(Stage stage);
    void RunQueued();
    void FinishSceneLoads(const SceneLoad* now = nullptr);
    void StartDue();
    void FixedSteps();
    template <int list, void (Component::*call)(float)>
    void EachOf(float seconds);
    template <class... A>
    void TellAll(void (Component::*call)(A...), A... value);
    void RunRoutines(Moment moment);
    void RunDelayed();
    void CloseHoles();
    void MarkForDestruction(Object* object);
    void Register(Component* component);
    void Forget(Component* component);
    void DestroyScene(Scene* scene);
    static void DestroyAll(const std::vector<SceneObject*>& objects);
    Scene* NewScene(const std::string& name);

    std::vector<StageCall> stages_[int(Stage::Count)];
    int lastStageId_ = 0;
    std::unordered_map<std::type_index, std::shared_ptr<void>> systems_;
    std::vector<std::shared_ptr<void>> systemOrder_;
    std::vector<Scene*> scenes_;
    std::vector<SceneObject*> persistent_;
    Ref<Scene> activeScene_;
    std::vector<std::shared_ptr<SceneSource>> sources_;
    std::vector<Ptr<SceneLoad>> loads_;
    static constexpr int ranks = 8;                    // see Type::Rank
    std::vector<Component*> calls_[callLists][ranks];  // in order of creation; a destroyed one leaves a hole
    size_t holes_ = 0;
    std::vector<Ref<Component>> toStart_;
    std::vector<HostedRun> runs_;
    std::vector<DelayedCall> delayed_;
    std::vector<Ref<Object>> marked_;
    std::vector<std::function<bool()>> busy_;
    std::mutex queueLock_;
    std::vector<std::function<void()>> queue_;
    double owedStepTime_ = 0;
    bool focused_ = true, paused_ = false, quitAsked_ = false, shuttingDown_ = false;
    World* outer_ = nullptr;  // the world that was current before this one
};

/// Calls a described method by its name, as the phone, clips and delayed calls do. Throws ScriptError when the class
/// has none, when the arguments don't fit, and for what the method itself throws.
Value CallByName(Instance& instance, const std::string& method, const std::vector<Value>& arguments = {});
/// The same for described fields and properties.
void SetByName(Instance& instance, const std::string& member, const Value& value);

/// Static members of a class that stands above the caller, by the class's full name.
Value CallStaticByName(const std::string& type, const std::string& method, const std::vector<Value>& arguments = {});
Value ReadStaticByName(const std::string& type, const std::string& member);
void SetStaticByName(const std::string& type, const std::string& member, const Value& value);
}  // namespace engine

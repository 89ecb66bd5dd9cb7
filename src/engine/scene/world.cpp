/*
 * Runs a world of scenes, objects and components, frame by frame. Frame sets the clock and goes
 * through the stages in a fixed order, with loads, queued calls, fixed steps, starts, component
 * calls, routines, delayed calls and destruction between them. Components stand in lists by kind
 * of call and rank; one that leaves makes a hole, which is closed at the frame's end, when the
 * frame's walks over the lists are done. Scene loads finish one after the other in the order of
 * asking, and calls by name go through a Lua interpreter.
 */
#include "engine/scene/world.h"

#include <algorithm>
#include <chrono>

#include "engine/base/frame_samples.h"
#include "engine/base/log.h"
#include "engine/scene/calls.h"
#include "engine/scene/object_limit.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/interpreter.h"

namespace engine {

// The innermost living world; each one puts back the one outside it, so they have to end in the
// reverse order of their making.
static World* currentWorld = nullptr;

World& World::Current() {
    ENSURE(currentWorld, "there is no world");
    return *currentWorld;
}
bool World::Exists() {
    return currentWorld != nullptr;
}
Clock& Clock::Current() {
    return World::Current().clock;
}

static int64_t (*wallClock)() = nullptr;
int64_t WallClock() {
    using namespace std::chrono;
    return wallClock ? wallClock() : duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}
void SetWallClock(int64_t (*clock)()) {
    wallClock = clock;
}

/// What the first world found in the changeable static fields of all described classes.
class FirstStatics {
public:
    FirstStatics() {
        for (const Type* type : AllTypes())
            for (const auto& field : type->fields)
                if (field->address && !field->readOnly) {
                    kept_.push_back({field.get(), std::make_unique<AnyValue>(*field->kind)});
                    field->kind->copy(kept_.back().value->Get(), field->address, CopyMap());
                }
    }
    void PutBack() const {
        for (const Kept& kept : kept_) kept.field->kind->copy(kept.field->address, kept.value->Get(), CopyMap());
    }

private:
    struct Kept {
        const Field* field;
        std::unique_ptr<AnyValue> value;
    };
    std::vector<Kept> kept_;
};

World::World() : outer_(currentWorld) {
    if (!outer_) {                                    // one inside another shares its classes
        static const auto* first = new FirstStatics;  // outlives the other statics
        // The first world only writes back what was just read; each later outermost one undoes
        // what earlier worlds left in the static fields.
        first->PutBack();
    }
    currentWorld = this;
}

World::~World() {
    // The objects go first, while the systems they may call on in their last calls are still
    // there.
    Shutdown();
    while (!systemOrder_.empty()) {  // the last made goes first: it may use the others
        FreeEnded();
        for (auto it = systems_.begin(); it != systems_.end(); ++it)
            if (it->second == systemOrder_.back()) {
                systems_.erase(it);
                break;
            }
        systemOrder_.pop_back();
    }
    FreeEnded();
    // Not before: the ends of objects and systems can still ask for World::Current().
    currentWorld = outer_;
}

template <class... A>
void World::TellAll(void (Component::*call)(A...), A... value) {
    // By index and with the size read anew, since a call may add components and move the list's
    // memory; unlike in EachOf, new ones further on are told too. Holes are skipped.
    for (auto& list : calls_[toldCalls])
        for (size_t i = 0; i < list.size(); ++i)
            if (Component* component = list[i]) ComponentCalls::Guarded(*component, call, value...);
}

void World::Shutdown() {
    if (shuttingDown_) return;
    TellAll(&Component::WhenQuitting);
    shuttingDown_ = true;
    do {
        while (!scenes_.empty()) DestroyScene(scenes_.back());
        DestroyAll(persistent_);
    } while (!scenes_.empty());  // the last ones may have left something behind
    // The member is emptied first, as what LetGo sets off may reach for the list.
    for (auto& hosted : std::exchange(runs_, {})) hosted.run->LetGo();
    delayed_.clear();
    FreeEnded();
}

// --- the frame ------------------------------------------------------------------------------------------------------

/// The many quick calls would hide those that cost something.
static void SampleSlow(const Component& component, int64_t start) {
    int64_t end = Ticks();
    if (SecondsOf(end - start) < 1e-4) return;
    FrameSamples::Add(TypeOf(component).name, component.Alive() ? component.Owner().Describe() : "", start, end);
}

template <int which, void (Component::*call)(float)>
void World::EachOf(float seconds) {
    static constexpr const char* names[] = {"", "Each frame", "Each late frame", "Each fixed step"};
    FrameSamples::Scope sample(names[which]);
    const bool sampled = FrameSamples::Recording();
    CallScope scope;
    size_t counts[ranks];  // what is made meanwhile begins with the next frame
    // Counted for all ranks before the first call: a component of a later rank made by one of an
    // earlier rank waits, though its list hasn't had its turn yet. The lists only grow or get
    // holes meanwhile, so the indices stay good.
    for (int rank = 0; rank < ranks; ++rank) counts[rank] = calls_[which][rank].size();
    for (int rank = 0; rank < ranks; ++rank) {
        auto& list = calls_[which][rank];
        for (size_t i = 0; i < counts[rank]; ++i) {
            Component* component = list[i];
            if (!component || !(component->running_ & component->started_)) continue;
            int64_t start = sampled ? Ticks() : 0;
            // One try for each component, so the others still get their call when one fails.
            try {
                (component->*call)(seconds);
            } catch (const std::exception& error) {
                ComponentCalls::Report(*component, error);
            }
            if (sampled) [[unlikely]]
                SampleSlow(*component, start);
        }
    }
}

void World::Frame(double seconds) {
    ++clock.frame;
    SetFrameForReports(clock.frame);
    const std::string number = FrameSamples::Recording() ? Print("{}", clock.frame) : std::string();
    FrameSamples::Scope sample("Frame", number);
    seconds = std::max(0.0, seconds);
    clock.realTime += seconds;
    clock.realDelta = float(seconds);
    // The cap comes before the scale: with longestDelta 0.1 and timeScale 2 a frame of 0.5 seconds
    // counts as 0.2, while realDelta stays 0.5.
    clock.delta = std::min(float(seconds), clock.longestDelta) * clock.timeScale;
    clock.time += double(clock.delta);
    // A fifth of the way to the new value: from 0.02 with a delta of 0.04 to 0.024.
    clock.smoothDelta += (clock.delta - clock.smoothDelta) * 0.2f;

    RunStage(Stage::Input);
    RunStage(Stage::Arrivals);
    FinishSceneLoads();
    RunQueued();
    FixedSteps();
    RunStage(Stage::Pointer);
    RunStage(Stage::Clips);
    RunStage(Stage::NavigationPropose);
    // Ahead of EachOf, which passes over components that haven't started.
    StartDue();
    EachOf<frameCalls, &Component::EachFrame>(clock.delta);
    RunRoutines(Moment::Frame);
    RunDelayed();
    RunStage(Stage::Animators);
    {
        FrameSamples::Scope parallelSample("Figures and particles");
        parallel.Run();
    }
    RunStage(Stage::NavigationWrite);
    EachOf<lateCalls, &Component::EachLateFrame>(clock.delta);
    RunStage(Stage::AfterFrame);
    // Before Layout and Draw, so that what was marked up to here is gone when they run.
    DestroyMarked();
    RunStage(Stage::Layout);
    RunStage(Stage::Draw);
    RunStage(Stage::Overlays);
    RunStage(Stage::Present);
    RunStage(Stage::FrameEnd);
    ++clock.frameEnds;
    RunRoutines(Moment::FrameEnd);
    DestroyMarked();
    // Only here, since closing holes shifts the indices that EachOf counts on.
    CloseHoles();
    FreeEnded();
}

void World::FixedSteps() {
    constexpr int most = 20;  // of the longest frame at ordinary speed: all are done, however slow the machine
    // What is less than a step stays owed: steps of 0.02 and a delta of 0.05 give two steps and
    // leave 0.01, which counts towards the next frame.
    owedStepTime_ += double(clock.delta);
    float frameDelta = clock.delta;
    const int64_t start = Ticks();
    // A fixedDelta of zero would never pay the debt off, so it means no steps.
    for (int done = 0; owedStepTime_ >= double(clock.fixedDelta) && clock.fixedDelta > 0; ++done) {
        // Both are asked: quick steps may go on past twenty, and slow ones are all done up to
        // twenty.
        if (done >= most && SecondsOf(Ticks() - start) > 1) {
            Warn("the fixed steps of a frame take more than a second at {} times the game's speed: the rest falls out",
                 clock.timeScale);
            // Carried over, the debt would make the next frame slower still.
            owedStepTime_ = 0;
            break;
        }
        owedStepTime_ -= double(clock.fixedDelta);
        clock.fixedTime += double(clock.fixedDelta);
        // Calls in a step read the step's length from clock.delta; the frame's own is put back
        // below.
        clock.delta = clock.fixedDelta;
        StartDue();
        EachOf<stepCalls, &Component::EachFixedStep>(clock.fixedDelta);
        RunStage(Stage::Physics);
        ++clock.fixedSteps;
        RunRoutines(Moment::FixedStep);
    }
    clock.delta = frameDelta;
}

int World::At(Stage stage, std::function<void()> call, int order) {
    auto& calls = stages_[int(stage)];
    // upper_bound puts it behind those of the same order, so equals run in the order in which they
    // were added.
    auto place =
        std::upper_bound(calls.begin(), calls.end(), order, [](int value, auto& entry) { return value < entry.order; });
    // Shared, because RunStage copies the entries: the copy takes no captured data along, and a
    // call that is removed while it runs stays alive to its end.
    calls.insert(place, {++lastStageId_, order, std::make_shared<std::function<void()>>(std::move(call))});
    return lastStageId_;
}
void World::RemoveAt(int id) {
    for (auto& calls : stages_) std::erase_if(calls, [id](auto& entry) { return entry.id == id; });
}
/// What fails is logged, and the frame goes on.
template <class F>
static void Attempt(F&& call) {
    CallScope scope;
    try {
        call();
    } catch (const std::exception& error) {
        LogException(error);
    }
}
void World::RunStage(Stage stage) {
    auto& calls = stages_[int(stage)];
    if (calls.empty()) return;
    static constexpr const char* names[int(Stage::Count)] = {
        "Input",     "Arrivals",          "Physics",     "Pointer", "Clips", "Navigation proposes",
        "Animators", "Navigation writes", "After frame", "Layout",  "Draw",  "Overlays",
        "Present",   "Frame end"};
    FrameSamples::Scope sample(names[int(stage)]);
    struct Spare {  // its memory serves each stage in turn
        explicit Spare(World&) {}
        std::vector<StageCall> calls;
    };
    auto& spare = Get<Spare>().calls;
    // Taken out while in use: a stage run inside this one finds an empty list and not the one
    // being walked.
    auto now = std::move(spare);
    now = calls;  // calls may add and remove others
    for (auto& entry : now) Attempt(*entry.call);
    now.clear();
    spare = std::move(now);
}

bool World::Busy() const {
    return std::any_of(busy_.begin(), busy_.end(), [](auto& busy) { return busy(); });
}

void World::Queue(std::function<void()> call) {
    std::lock_guard guard(queueLock_);
    queue_.push_back(std::move(call));
}
void World::RunQueued() {
    std::vector<std::function<void()>> now;
    {
        // Only the swap is under the lock, so a queued call may queue another; that one waits for
        // the next RunQueued.
        std::lock_guard guard(queueLock_);
        now.swap(queue_);
    }
    for (auto& call : now) Attempt(call);
}

void World::StartDue() {
    // Those that become due meanwhile begin with the next step or frame.
    auto due = std::exchange(toStart_, {});
    for (auto& entry : due) {
        Component* component = entry.Get();
        if (!component || !component->running_ || component->started_) continue;
        // Set before the call, so that WhenStarted comes only once even if it fails or the
        // component is listed twice.
        component->started_ = true;
        ComponentCalls::Guarded(*component, &Component::WhenStarted);
    }
}

void World::RunRoutines(Moment moment) {
    if (runs_.empty()) return;
    FrameSamples::Scope sample("Routines");
    CallScope scope;
    // Every wait is judged before any routine goes on: then it does not matter who started first.
    std::vector<Ptr<RoutineRun>> due;
    for (size_t i = 0; i < runs_.size(); ++i) {
        auto& hosted = runs_[i];
        if (!hosted.run->Done() && hosted.run->WaitsFor() == moment && hosted.run->WaitOver())
            due.push_back(hosted.run);
    }
    bool ended = false;
    for (auto& run : due) run->Advance(), ended |= run->Done();
    // Example: A waits for B and stands before it in the list, B waits for C. C ends above; the
    // first pass lets B go on, and if B ends with that, the second pass finds A.
    while (ended) {  // a run that waited for one of its own goes on in the step in which that one ends
        ended = false;
        for (size_t i = 0; i < runs_.size(); ++i) {
            // A copy, as Advance may start others and move runs_ in memory.
            Ptr<RoutineRun> run = runs_[i].run;
            if (run->Done() || !run->WaitedRunEnded()) continue;
            run->Advance();
            ended |= run->Done();
        }
    }
    // A run whose host is gone is over too, even in the middle of a wait.
    auto isOver = [](const HostedRun& hosted) { return hosted.run->Done() || !hosted.host; };
    std::vector<HostedRun> over;  // what goes with them may start others
    std::ranges::copy_if(runs_, std::back_inserter(over), isOver);
    std::erase_if(runs_, isOver);
    for (auto& hosted : over) hosted.run->LetGo();
}

void World::RunDelayed() {
    std::vector<DelayedCall> due;
    std::erase_if(delayed_, [&](DelayedCall& delayed) {
        if (!delayed.owner) return true;
        // The game's time and the frame must both have come, so even a delay of zero can be held
        // for a later frame.
        if (delayed.due > clock.time || delayed.notBefore > clock.frame) return false;
        // Moved out and run only after the erasing, since a call may add to delayed_.
        due.push_back(std::move(delayed));
        return true;
    });
    // After a long frame a delay of 0.1 goes before one of 0.3 that was asked for earlier in the
    // same frame; equal times keep their order in the list.
    std::stable_sort(due.begin(), due.end(), [](auto& a, auto& b) { return a.due < b.due; });
    CallScope scope;
    // Asked again, as an earlier call may have destroyed the owner.
    for (auto& delayed : due)
        if (Component* owner = delayed.owner.Get()) ComponentCalls::Attempt(*owner, delayed.call);
}

// --- the lists ------------------------------------------------------------------------------------------------------

void World::Register(Component* component) {
    uint16_t own = ComponentCalls::Own(*component);
    constexpr uint16_t wanted[callLists] = {ComponentCalls::Told, ComponentCalls::EachFrame,
                                            ComponentCalls::EachLateFrame, ComponentCalls::EachFixedStep};
    // Kept in the component, as Forget has to find the same list again.
    component->rank_ = uint8_t(TypeOf(*component).Rank());
    for (int which = 0; which < callLists; ++which) {
        if (!(own & wanted[which])) continue;
        auto& list = calls_[which][component->rank_];
        component->places_[which] = int(list.size());
        list.push_back(component);
    }
}
void World::Forget(Component* component) {
    if (!(ComponentCalls::Own(*component) & (ComponentCalls::Regular | ComponentCalls::Told))) return;
    for (int which = 0; which < callLists; ++which) {
        int& place = component->places_[which];
        // A hole and not an erase: the lists may be walked at this moment, and the other
        // components' places stay right.
        if (place >= 0) calls_[which][component->rank_][size_t(place)] = nullptr, ++holes_;
        place = -1;
    }
}
void World::CloseHoles() {
    size_t all = 0;
    for (auto& lists : calls_)
        for (auto& list : lists) all += list.size();
    // Closed only from 64 holes on, and when they are at least a quarter: 100 in 1000 places stay,
    // 250 go.
    if (holes_ < 64 || holes_ * 4 < all) return;
    holes_ = 0;
    for (int which = 0; which < callLists; ++which) {
        for (auto& list : calls_[which]) {
            std::erase(list, nullptr);
            // Without the new places a later Forget would blank another component's entry.
            for (size_t i = 0; i < list.size(); ++i) list[i]->places_[which] = int(i);
        }
    }
}

void World::MarkForDestruction(Object* object) {
    marked_.push_back(object);
}
void World::DestroyMarked() {
    // With what their calls destroy; but for one that always makes its successor there is the next frame.
    for (int round = 0; round < 1000 && !marked_.empty(); ++round) {
        // What is marked during these calls lands in the emptied list and has its turn in the next
        // round.
        auto now = std::exchange(marked_, {});
        for (auto& object : now) DestroyNow(object.Get());
    }
}

void World::SetFocused(bool focused) {
    if (std::exchange(focused_, focused) != focused) TellAll(&Component::WhenFocused, focused);
}
void World::SetPaused(bool paused) {
    if (std::exchange(paused_, paused) != paused) TellAll(&Component::WhenPaused, paused);
}

// --- objects --------------------------------------------------------------------------------------------------------

SceneObject* World::NewObject(std::string name, SceneObject* parent, bool rectangle) {
    // Both checks stand before the object is made, so what they refuse leaves nothing half hung in
    // the tree.
    EnsureFewObjects();
    SceneObject::EnsureRoom(parent, nullptr);
    auto* object = new SceneObject(*this, std::move(name), rectangle, false);
    object->parent_ = parent;
    if (parent) {
        parent->children_.push_back(object);
    } else {
        object->scene_ = &ActiveScene();
        object->scene_->roots_.push_back(object);
    }
    object->place_->TreeChanged();
    object->UpdateActive(parent ? parent->active_ : true);
    return object;
}

static SceneObject* FindActive(SceneObject& object, std::string_view name, std::string_view rest) {
    if (!object.ActiveSelf()) return nullptr;
    if (object.name == name) {
        if (rest.empty()) return &object;
        // A miss here doesn't end the search: for "Town/Door" a Town without an active Door is
        // passed over, and another one deeper down may still fit.
        if (SceneObject* found = object.Find(rest); found && found->Active()) return found;
    }
    for (SceneObject* child : object.Children())
        if (SceneObject* found = FindActive(*child, name, rest)) return found;
    return nullptr;
}
void World::MoveToScene(SceneObject& root, Scene& scene) {
    if (root.Parent() || root.dying_) return;
    root.LeaveParent();
    root.scene_ = &scene;
    scene.roots_.push_back(&root);
}
SceneObject* World::Find(std::string_view path) const {
    if (path.starts_with('/')) path.remove_prefix(1);
    auto slash = path.find('/');
    std::string_view rest = slash == std::string_view::npos ? std::string_view() : path.substr(slash + 1);
    SceneObject* found = nullptr;
    EachRoot([&](SceneObject& root) { return (found = FindActive(root, path.substr(0, slash), rest)) != nullptr; });
    return found;
}
std::vector<SceneObject*> World::AllTagged(std::string_view tag) const {
    std::vector<SceneObject*> all;
    EachRoot([&](SceneObject& root) {
        root.Walk(
            [&](SceneObject& object) {
                if (object.tag == tag && object.Active()) all.push_back(&object);
                return false;
            },
            false);
        return false;
    });
    return all;
}
SceneObject* World::FindTagged(std::string_view tag) const {
    SceneObject* found = nullptr;
    EachRoot([&](SceneObject& root) {
        return root.Walk([&](SceneObject& object) { return object.tag == tag && (found = &object); }, false);
    });
    return found;
}
Component* World::FindComponent(const Type& type) const {
    Component* found = nullptr;
    EachRoot([&](SceneObject& root) {
        return root.Walk([&](SceneObject& object) { return (found = object.GetComponent(type)) != nullptr; }, false);
    });
    return found;
}

// --- scenes ---------------------------------------------------------------------------------------------------------

Scene* World::NewScene(const std::string& name) {
    auto* scene = new Scene;
    scene->name = name;
    scenes_.push_back(scene);
    return scene;
}

// Never none: when the active scene is gone the first one left takes over, or a new one without a
// name. activeSceneChanged isn't raised for that.
Scene& World::ActiveScene() {
    if (Scene* scene = activeScene_.Get()) return *scene;
    activeScene_ = scenes_.empty() ? NewScene("") : scenes_.front();
    return *activeScene_;
}
void World::SetActiveScene(Scene& scene) {
    if (activeScene_ == &scene) return;
    activeScene_ = &scene;
    activeSceneChanged(&scene);
}
Scene* World::FindScene(std::string_view name) const {
    for (Scene* scene : scenes_)
        if (EqualNoCase(scene->name, name)) return scene;
    return nullptr;
}

bool World::CanLoadScene(const std::string& name) {
    return std::any_of(sources_.begin(), sources_.end(), [&](auto& source) { return source->Has(name); });
}

Ptr<SceneLoad> World::LoadScene(const std::string& name, bool additive) {
    auto load = Make<SceneLoad>();
    load->name_ = name;
    load->additive_ = additive;
    // From the back, so the last source in the list wins where several have the name.
    for (size_t i = sources_.size(); i-- > 0 && !load->read_;) load->read_ = sources_[i]->Read(name);
    // A missing scene is queued all the same and fails in its turn, in FinishSceneLoads.
    if (!load->read_) load->error = Print("no scene \"{}\" in the package or in an open bundle", name);
    loads_.push_back(load);
    return load;
}

bool SceneLoad::StepByHand() {
    if (!done_) World::Current().FinishSceneLoads(this);
    return false;
}

void World::FinishSceneLoads(const SceneLoad* now) {
    // In the order of asking: a later load waits for the earlier ones.
    while (!loads_.empty() && !(now && now->done_)) {
        Ptr<SceneLoad> load = loads_.front();
        const Json* source = nullptr;
        if (load->read_) {
            // Reading fills the first nine tenths, so a half read scene shows 0.45; 1 comes at the
            // end. A load that isn't allowed yet stays at 0.9 and holds up those behind it.
            load->progress = std::min(0.9f, load->read_->Progress() * 0.9f);
            // With a load given in now, neither this one nor those in front of it are waited for:
            // Result is asked at once.
            if (!now && !load->read_->Done()) return;
            load->progress = 0.9f;
            if (!now && !load->allowed) return;
            source = load->read_->Result(load->error);
        }
        // Off the list before anything is destroyed or built: calls from there may come back into
        // this function and must not find this load again.
        loads_.erase(loads_.begin());
        if (!source) {
            Error("{}", load->error);
            load->progress = 1;
            load->done_ = true;
            continue;
        }
        if (!load->additive_) {
            while (!scenes_.empty()) DestroyScene(scenes_.back());
            DestroyMarked();
        }
        Scene* scene = NewScene((*source)["name"].Text(load->name_));
        scene->path = load->name_;
        scene->settings = (*source)["settings"];
        scene->loaded_ = true;
        load->scene = scene;
        Attempt([&] {
            if (!load->additive_) SetActiveScene(*scene);
        });
        // Listeners and the scene's own components may load another one in its place at once.
        if (load->scene) Attempt([&] { BuildScene(*this, *scene, *source, load->name_); });
        // Also reached when building failed or the scene is gone already, so that nobody waits
        // forever.
        load->progress = 1;
        load->done_ = true;
        if (load->scene) Attempt([&] { sceneLoaded(scene); });
    }
}

void World::DestroyAll(const std::vector<SceneObject*>& objects) {
    // A script may ask for it in the destruction calls of one of them, which then leaves the list by itself. The calls
    // may also make new objects; those of one that always makes its successor would never end.
    size_t rest = objects.size() + 1000;
    bool outer = ComponentCalls::asleep;
    for (size_t i = objects.size(); i > 0;) {
        SceneObject* object = objects[i - 1];
        // Its destruction is running further out and takes it off the list there, so the loop only
        // steps past it.
        if (object->dying_) {
            --i;
            continue;
        }
        // With 3 objects at the start 1003 may go before this. Then rest wraps round to a huge
        // number, so the warning comes once, and asleep stays set for what is left.
        if (rest-- == 0) {
            Warn("{} comes back whenever it is destroyed; it is left out with the rest of its scene",
                 object->Describe());
            ComponentCalls::asleep = true;
        }
        DestroyNow(object);
        // The calls may have changed the list, so the search starts again from its end.
        i = objects.size();
    }
    ComponentCalls::asleep = outer;
}
void World::DestroyScene(Scene* scene) {
    // The list is the scene's own and shrinks as its roots go, so the scene itself comes last.
    DestroyAll(scene->roots_);
    std::erase(scenes_, scene);
    DestroyNow(scene);
}
bool World::UnloadScene(const std::string& name) {
    // Of several with the name the first that isn't on its way out already.
    auto found =
        std::ranges::find_if(scenes_, [&](Scene* other) { return other->loaded_ && EqualNoCase(other->name, name); });
    if (found == scenes_.end()) return false;
    Scene* scene = *found;
    // A second call with the same name then finds the next scene, not this one.
    scene->loaded_ = false;
    // Not a bare pointer, as a load may have replaced the scene by the time the queue runs.
    auto id = Ref<Scene>(scene);
    auto roots = scene->roots_;  // while the world ends, they go at once
    for (SceneObject* root : roots) Destroy(root);
    Queue([this, id] {
        if (Scene* scene = id.Get()) DestroyScene(scene);
    });
    return true;
}

// --- calls by name --------------------------------------------------------------------------------------------------

/// The functions that scripts call serve here, too, in a small interpreter of their own.
static LuaFunction ByName(const char* function) {
    // Never deleted, since the static functions made with it are used for as long as the program
    // runs.
    static Interpreter* caller = new Interpreter;
    return caller->DoString(function)[0].Function();
}
Value CallByName(Instance& instance, const std::string& method, const std::vector<Value>& arguments) {
    if (TypeOf(instance).FindMethods(method).empty())
        throw ScriptError(Print("{} has no method \"{}\"", TypeOf(instance).name, method));
    // Made at the first call and kept. The object serves twice, to look up the method and as its
    // first argument.
    static LuaFunction call = ByName("return function(object, method, ...) return object[method](object, ...) end");
    return call.Call<Value>(&instance, method, Rest{arguments});
}
void SetByName(Instance& instance, const std::string& member, const Value& value) {
    static LuaFunction set = ByName("return function(object, member, value) object[member] = value end");
    set.Call(&instance, member, value);
}
static const Type* TypeNamed(const std::string& name) {
    const Type* type = FindType(name);
    ENSURE(type, "there is no class {}", name);
    return type;
}
Value CallStaticByName(const std::string& name, const std::string& method, const std::vector<Value>& arguments) {
    // No object goes in front of the arguments here: a static method gets them alone.
    static LuaFunction call = ByName("return function(class, method, ...) return class[method](...) end");
    return call.Call<Value>(TypeNamed(name), method, Rest{arguments});
}
Value ReadStaticByName(const std::string& name, const std::string& member) {
    static LuaFunction read = ByName("return function(class, member) return class[member] end");
    return read.Call<Value>(TypeNamed(name), member);
}
void SetStaticByName(const std::string& name, const std::string& member, const Value& value) {
    static LuaFunction set = ByName("return function(class, member, value) class[member] = value end");
    set.Call(TypeNamed(name), member, value);
}
}  // namespace engine

// Each line puts an entry with a count into the list that starts at WalkedCollection::first;
// "engine::World::systems_" splits into "World" and "systems_". The owner is the current world,
// and there is none without one.
GROWS(engine::World::systems_);
GROWS(engine::World::systemOrder_);
GROWS(engine::World::scenes_);
GROWS(engine::World::persistent_);
GROWS(engine::World::sources_);
GROWS(engine::World::loads_);
GROWS(engine::World::toStart_);
GROWS(engine::World::runs_);
GROWS(engine::World::delayed_);
GROWS(engine::World::marked_);
GROWS(engine::World::busy_);
GROWS(engine::World::queue_);

#pragma once
#include <functional>
#include <string>

#include "engine/base/object.h"
#include "engine/scene/routine.h"

/// Components give scene objects their behaviour. The engine calls the operations below on complete objects.
///
///     class MapLamp : public engine::Component {
///     public:
///         void WhenCreated() override { light = Owner().GetComponent<Light>(); }
///         void EachFrame(float seconds) override { ... }
///     };
///     DESCRIBE(MapLamp) { type.Base<engine::Component>(); type.Field<&MapLamp::range>("range"); }
///
/// Order: Created → Enabled → Started → EachFrame... → Disabled → Destroyed → Ended. Created, Enabled run inside the
/// call that adds the component or activates its object; Started before its first frame or fixed step.
/// An error in one of them is logged with the object's path, and the frame goes on with the next component.
/// Constructors only initialise: the object is not there yet. Threads: main thread.
namespace engine {

class SceneObject;
class Transform;
class World;
class Type;

class Component : public Object {
public:
    Component() = default;

    SceneObject& Owner() const { return *owner_; }
    /// None only before it was added; stays readable inside the destruction calls.
    SceneObject* OwnerOrNone() const { return owner_; }
    Transform& GetTransform() const;
    World& GetWorld() const;
    std::string GetName() const override;
    void SetName(const std::string& name) override;
    std::string Describe() const override;

    bool Enabled() const { return enabled_; }
    void SetEnabled(bool enabled);
    /// Enabled, and its object active with all its parents.
    bool ActiveAndEnabled() const { return running_; }
    /// True inside the destruction calls: tells "disabled because dying" from "disabled".
    bool Dying() const { return dying_; }

    /// Runs it to its first wait at once. None when the object is inactive, with a warning.
    Ptr<RoutineRun> StartRoutine(const Routine& routine) { return StartRoutine(routine.Shared()); }
    Ptr<RoutineRun> StartRoutine(Ptr<Steppable> routine);
    void StopRoutines();

    /// Calls later, at least one frame from now, also while the object is inactive; never after the component's end.
    void CallLater(float seconds, std::function<void()> call);
    /// By the name under which the method is described, without arguments.
    void CallLater(float seconds, const std::string& method);
    void CancelCalls();

    // --- what the engine calls; all may be left out ---
    /// For a base whose work no class below it shall have to call: before its WhenCreated, after its WhenDestroyed.
    virtual void BeforeCreated() {}
    virtual void AfterDestroyed() {}
    virtual void WhenCreated() {}
    virtual void WhenEnabled() {}
    virtual void WhenStarted() {}
    virtual void EachFrame(float seconds) {}
    virtual void EachLateFrame(float seconds) {}
    virtual void EachFixedStep(float seconds) {}
    virtual void WhenDisabled() {}
    /// Only after WhenCreated.
    virtual void WhenDestroyed() {}
    /// Always, last, even for one that never was active: gives back what files or copies gave it.
    virtual void WhenEnded() {}
    virtual void WhenFocused(bool focused) {}
    virtual void WhenPaused(bool paused) {}
    virtual void WhenQuitting() {}

protected:
    void BeDestroyed(bool later) override;

private:
    friend class SceneObject;
    friend class World;
    friend struct ComponentCalls;
    friend class TreeBuilder;
    // In this order, with what an object is, all of it fits into one cache line.
    bool enabled_ = true;  // its own switch
    bool created_ = false, started_ = false;
    bool running_ = false;  // active and enabled, Enabled has been called
    bool dying_ = false, marked_ = false;
    uint8_t rank_ = 0;  // its class's, see Type::Rank
    SceneObject* owner_ = nullptr;
    uint16_t calls_ = 0;                // that its class has of its own, see calls.h
    int places_[4] = {-1, -1, -1, -1};  // in the world's call lists of its rank
};
}  // namespace engine

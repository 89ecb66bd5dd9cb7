#include "engine/scene/component.h"

#include <cstring>
#include <iterator>

#include "engine/base/log.h"
#include "engine/scene/calls.h"
#include "engine/scene/world.h"

namespace engine {

void ComponentCalls::Report(const Component& component, const std::exception& error) {
    LogException(error, component.Describe());
}

uint16_t ComponentCalls::FindOwn(const Component& component) {
    // Asked of a class once: all its complete objects have the same table of virtual operations.
    struct Entry {
        const void* table;
        uint16_t calls;
    };
    static Entry known[1024];
    auto tableOf = [](const Component& one) { return *reinterpret_cast<void* const* const*>(&one); };
    auto* table = tableOf(component);
    Entry& entry = known[reinterpret_cast<uintptr_t>(table) / 16 % std::size(known)];
    if (entry.table == table) return entry.calls;
    static const auto* plain = new Component;
    uint16_t calls = Known;
    auto look = [&]<class F>(uint16_t call, F operation) {
        uintptr_t place;  // in the table, by the ABI that both compilers follow; the lowest bit marks virtual ones
        std::memcpy(&place, &operation, sizeof place);
        place = (place & ~uintptr_t(1)) / sizeof(void*);
        if (table[place] != tableOf(*plain)[place]) calls |= call;
    };
    look(Created, &Component::BeforeCreated);
    look(Created, &Component::WhenCreated);
    look(Enabled, &Component::WhenEnabled);
    look(Started, &Component::WhenStarted);
    look(EachFrame, &Component::EachFrame);
    look(EachLateFrame, &Component::EachLateFrame);
    look(EachFixedStep, &Component::EachFixedStep);
    look(Disabled, &Component::WhenDisabled);
    look(Destroyed, &Component::WhenDestroyed);
    look(Destroyed, &Component::AfterDestroyed);
    look(Ended, &Component::WhenEnded);
    look(Told, &Component::WhenFocused);
    look(Told, &Component::WhenPaused);
    look(Told, &Component::WhenQuitting);
    entry = {table, calls};
    return calls;
}

void ComponentCalls::Wake(Component& c) {
    if (asleep || c.dying_ || c.owner_->prototype_) return;
    uint16_t own = Own(c);
    if (!c.created_) {
        c.created_ = true;
        if (own & (Regular | Told)) c.owner_->world_->Register(&c);
        if (own & Created) Guarded(c, &Component::BeforeCreated), Guarded(c, &Component::WhenCreated);
    }
    if (c.enabled_ && c.owner_->active_ && !c.running_ && !c.dying_) {
        c.running_ = true;
        if (!c.started_ && own & (Regular | Started)) c.owner_->world_->toStart_.push_back(&c);
        if (own & Enabled) Guarded(c, &Component::WhenEnabled);
    }
}

void ComponentCalls::Sleep(Component& c) {
    if (!c.running_) return;
    c.running_ = false;
    if (Own(c) & Disabled) Guarded(c, &Component::WhenDisabled);
}

void ComponentCalls::EndCalls(Component& c) {
    Sleep(c);
    c.StopRoutines();
    if (c.created_ && Own(c) & Destroyed) Guarded(c, &Component::WhenDestroyed), Guarded(c, &Component::AfterDestroyed);
}
void ComponentCalls::TellEnd(Component& c) {
    if (Own(c) & Ended) Guarded(c, &Component::WhenEnded);
}

Transform& Component::GetTransform() const {
    return *owner_->place_;
}
World& Component::GetWorld() const {
    return *owner_->world_;
}

std::string Component::GetName() const {
    return owner_ ? owner_->name : std::string();
}
void Component::SetName(const std::string& name) {
    if (owner_) owner_->name = name;
}
std::string Component::Describe() const {
    return owner_ ? Print("{}:{}", owner_->Describe(), TypeOf(*this).name) : TypeOf(*this).name;
}

void Component::SetEnabled(bool enabled) {
    if (enabled == enabled_) return;
    enabled_ = enabled;
    if (!owner_ || !owner_->active_) return;
    if (enabled)
        ComponentCalls::Wake(*this);
    else
        ComponentCalls::Sleep(*this);
}

Ptr<RoutineRun> Component::StartRoutine(Ptr<Steppable> routine) {
    if (!owner_ || !owner_->Active() || dying_) {
        Warn("{}: a routine can't start on an inactive object", Describe());
        return nullptr;
    }
    for (SceneObject* above = owner_; above && !above->active_; above = above->parent_) above->early_ = true;
    auto run = Make<RoutineRun>(std::move(routine), Describe());
    owner_->world_->runs_.push_back({this, run});
    CallScope scope;
    run->Advance();
    return run;
}

void Component::StopRoutines() {
    if (!owner_ || owner_->world_->runs_.empty()) return;
    for (auto& hosted : owner_->world_->runs_)
        if (hosted.host == this) hosted.run->Stop();
}

void Component::CallLater(float seconds, std::function<void()> call) {
    World& world = GetWorld();
    world.delayed_.push_back({this, world.clock.time + double(seconds), world.clock.frame + 1, std::move(call)});
}
void Component::CallLater(float seconds, const std::string& method) {
    CallLater(seconds, [this, method] { CallByName(*this, method); });
}
void Component::CancelCalls() {
    for (auto& delayed : GetWorld().delayed_)
        if (delayed.owner == this) delayed.owner = nullptr;
}

void Component::BeDestroyed(bool later) {
    if (dying_) return;
    if (!owner_) return End();
    if (owner_->place_ == this) return Warn("{}: an object keeps its transform; destroy the object", Describe());
    if (later) {
        if (!marked_) owner_->world_->MarkForDestruction(this);
        marked_ = true;
        return;
    }
    dying_ = true;
    ComponentCalls::EndCalls(*this);
    ComponentCalls::TellEnd(*this);
    std::erase(owner_->components_, this);
    owner_->world_->Forget(this);
    End();
}
}  // namespace engine

#include "engine/content/spawn_pool.h"

#include <algorithm>

#include "engine/base/limit.h"
#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// --- one template ---------------------------------------------------------------------------------------------------

TemplatePool::TemplatePool(std::string name, SceneObject* original, Ptr<Counted> handle)
    : name(std::move(name)), original_(original), handle_(std::move(handle)) {}
TemplatePool::~TemplatePool() {
    Dispose();
}

void TemplatePool::SetOwner(SpawnPool* owner) {
    if (SpawnPool* before = owner_.Get()) std::erase(before->owned_, this);
    owner_ = owner;
    if (owner) owner->owned_.push_back(this);
}
SceneObject* TemplatePool::Home() const {
    return owner_ ? &owner_->Owner() : nullptr;
}

void TemplatePool::StartPreload() {
    Limit(preloadAmount, 1000, "preloadAmount");
    toPreload_ = std::max(0, preloadAmount - int(spawned_.size() + despawned_.size()));
    int frames = std::max(1, preloadFrames);
    aFrame_ = (toPreload_ + frames - 1) / frames;
    if (frames == 1) Upkeep(Clock::Current().time);
}

SceneObject* TemplatePool::Create(bool active, SceneObject* parent) {
    SceneObject* original = original_.Get();
    if (!original) {
        Error("the template \"{}\" was unloaded while its pool is in use", name);
        return nullptr;
    }
    // Parked copies must not wake while they are made.
    bool wasActive = original->ActiveSelf();
    if (wasActive != active) original->SetActive(active);
    SceneObject* made = Instantiate(*original, parent);
    if (wasActive != active) original->SetActive(wasActive);
    return made;
}

void TemplatePool::Upkeep(double time) {
    for (int i = 0; i < aFrame_ && toPreload_ > 0; ++i, --toPreload_) {
        SceneObject* made = Create(false, Home());
        if (!made)
            toPreload_ = 1;  // without its template it will never have more
        else
            despawned_.push_back(made);
    }
    if (!cullDespawned || time < lastCull_ + double(cullDelay)) return;
    lastCull_ = time;
    std::erase_if(despawned_, [](auto& instance) { return !instance; });
    std::erase_if(spawned_, [](auto& instance) { return !instance; });
    for (int i = 0; i < cullMaxPerPass && !despawned_.empty() && int(spawned_.size() + despawned_.size()) > cullAbove;
         ++i) {
        Destroy(despawned_.front().Get());
        despawned_.erase(despawned_.begin());
    }
}

SceneObject* TemplatePool::Spawn(SceneObject* parent) {
    if (limitInstances) {
        std::erase_if(spawned_, [](auto& instance) { return !instance; });
        if (int(spawned_.size()) >= limitAmount) return nullptr;
    }
    if (!parent) parent = Home();
    SceneObject* instance = nullptr;
    while (!instance && !despawned_.empty()) {
        instance = despawned_.back().Get();  // one that was destroyed elsewhere is passed over
        despawned_.pop_back();
    }
    if (instance) {
        instance->SetParent(parent, false);
        if (const SceneObject* original = original_.Get(); original && !original->Rectangle()) {
            const Transform& place = original->GetTransform();
            instance->GetTransform().SetLocal(place.LocalPosition(), place.LocalRotation(), place.LocalScale());
        }
    } else if (!(instance = Create(true, parent))) {
        return nullptr;
    }
    if (owner_ && owner_->matchPoolScale) instance->GetTransform().SetLocalScale(vec3(1));
    spawned_.push_back(instance);
    Ref<SceneObject> alive = instance;
    instance->SetActive(true);
    return alive.Get();
}

bool TemplatePool::Despawn(SceneObject* instance, SceneObject* parent) {
    auto found = std::ranges::find_if(spawned_, [&](auto& other) { return other == instance; });
    if (!instance || found == spawned_.end()) return false;
    spawned_.erase(found);
    // Its calls may spawn another one, give this one back again, or end the pool.
    Ptr<TemplatePool> alive(this);
    Ref<SceneObject> sleeping = instance, below = parent;
    parking_.push_back(sleeping);
    instance->SetActive(false);
    if (std::erase(parking_, sleeping) == 0 || !sleeping) return true;
    instance->SetParent(below ? below.Get() : Home(), false);
    despawned_.push_back(sleeping);
    return true;
}
bool TemplatePool::Keeps(const SceneObject* instance) const {
    auto same = [&](auto& other) { return other.Get() == instance; };
    return std::ranges::any_of(despawned_, same) || std::ranges::any_of(parking_, same);
}

std::vector<SceneObject*> TemplatePool::Alive(const std::vector<Ref<SceneObject>>& list) {
    std::vector<SceneObject*> alive;
    for (auto& instance : list)
        if (instance) alive.push_back(instance.Get());
    return alive;
}

void TemplatePool::Dispose() {
    SetOwner(nullptr);
    toPreload_ = 0;
    for (auto* list : {&spawned_, &parking_})
        for (auto& instance : std::exchange(*list, {})) Destroy(instance.Get());
    Renew(nullptr, nullptr);
}
void TemplatePool::Renew(SceneObject* original, Ptr<Counted> handle) {
    for (auto& instance : std::exchange(despawned_, {})) Destroy(instance.Get());
    original_ = original;
    if (auto old = std::exchange(handle_, std::move(handle)))
        if (auto* disposable = dynamic_cast<Disposable*>(old.Get())) disposable->Dispose();
}

// --- the pool -------------------------------------------------------------------------------------------------------

static std::vector<Ref<SpawnPool>>& AllSpawnPools() {
    static std::vector<Ref<SpawnPool>> all;
    return all;
}
std::vector<SpawnPool*> SpawnPool::All() {
    std::vector<SpawnPool*> alive;
    for (auto& pool : AllSpawnPools())
        if (pool) alive.push_back(pool.Get());
    return alive;
}
SpawnPool* SpawnPool::FindPool(const std::string& wanted) {
    for (SpawnPool* pool : All())
        if (pool->poolName == wanted) return pool;
    return nullptr;
}

void SpawnPool::WhenCreated() {
    if (poolName.empty()) poolName = Owner().name;
    std::erase_if(AllSpawnPools(), [](auto& pool) { return !pool; });
    AllSpawnPools().push_back(this);
}
void SpawnPool::EachFrame(float) {
    double time = Clock::Current().time;
    auto now = owned_;
    for (TemplatePool* pool : now)
        if (std::ranges::find(owned_, pool) != owned_.end()) pool->Upkeep(time);
}
void SpawnPool::WhenEnded() {
    std::erase_if(AllSpawnPools(), [this](auto& pool) { return !pool || pool == this; });
    for (auto& pool : std::exchange(pools_, {})) pool->Dispose();
    while (!owned_.empty()) owned_.back()->SetOwner(nullptr);
}

TemplatePool* SpawnPool::Find(const std::string& name) const {
    for (auto& pool : pools_)
        if (pool->name == name) return pool.Get();
    return nullptr;
}
TemplatePool* SpawnPool::Add(Ptr<TemplatePool> pool) {
    if (!pool) throw ScriptError("SpawnPool.Add wants a template pool");
    if (TemplatePool* there = Find(pool->name)) {
        Warn("{} has a template pool \"{}\" already; it stays", poolName, pool->name);
        if (there != pool.Get()) pool->Dispose();
        return there;
    }
    pools_.push_back(pool);
    pool->SetOwner(this);
    pool->StartPreload();
    return pool.Get();
}
void SpawnPool::Remove(const std::string& name) {
    auto found = std::ranges::find(pools_, name, [](auto& pool) -> const std::string& { return pool->name; });
    if (found == pools_.end()) return;
    auto pool = *found;
    pools_.erase(found);
    pool->Dispose();
}

SceneObject* SpawnPool::Spawn(const std::string& name, SceneObject* parent) {
    TemplatePool* pool = Find(name);
    return pool ? pool->Spawn(parent) : nullptr;
}
void SpawnPool::Despawn(SceneObject* instance, SceneObject* parent) {
    if (!instance) return;
    for (TemplatePool* pool : owned_)
        if (pool->Despawn(instance, parent)) return;
    for (TemplatePool* pool : owned_)
        if (pool->Keeps(instance)) return;
    Destroy(instance);
}
void SpawnPool::ClearUnused() {
    auto now = pools_;
    for (auto& pool : now)
        if (pool->Spawned().empty()) Remove(pool->name);
}

static Ptr<TemplatePool> NewTemplatePool(const std::string& name, SceneObject* original, Ptr<Counted> handle) {
    return engine::Make<TemplatePool>(name, original, handle);
}
static SceneObject* SpawnByName(SpawnPool& pool, const std::string& name, std::optional<SceneObject*> parent) {
    return pool.Spawn(name, parent.value_or(nullptr));
}
static void DespawnInto(SpawnPool& pool, SceneObject* instance, std::optional<SceneObject*> parent) {
    pool.Despawn(instance, parent.value_or(nullptr));
}
DESCRIBE(TemplatePool) {
    type.Base<Counted>();
    type.Summary("Instances of one template.");
    type.State<&TemplatePool::name>("name").readOnly = true;
    type.States<&TemplatePool::preloadAmount, &TemplatePool::preloadFrames, &TemplatePool::limitInstances,
                &TemplatePool::limitAmount, &TemplatePool::cullDespawned, &TemplatePool::cullAbove,
                &TemplatePool::cullDelay, &TemplatePool::cullMaxPerPass>();
    type.Property<&TemplatePool::PreloadingDone>("preloadingDone");
    type.Property<&TemplatePool::Spawned>("spawned");
    type.Property<&TemplatePool::Despawned>("despawned");
    type.Static<&NewTemplatePool>("New");
}
DESCRIBE(SpawnPool) {
    type.Base<Component>();
    type.Summary("Hands out copies of templates and takes them back.");
    type.Fields<&SpawnPool::poolName, &SpawnPool::matchPoolScale>();
    type.Property<&SpawnPool::TemplatePools>("templatePools");
    type.Methods<&SpawnPool::Has, &SpawnPool::Add, &SpawnPool::Remove>();
    type.Method<&SpawnByName>("Spawn");
    type.Method<&DespawnInto>("Despawn");
    type.Methods<&SpawnPool::ClearUnused>();
    type.Static<&SpawnPool::FindPool>("Find");
}
}  // namespace engine

GROWS(engine::SpawnPool::pools_);
GROWS(engine::SpawnPool::owned_);

#pragma once
#include <string>
#include <vector>

#include "engine/base/disposable.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"

/// Copies of templates that are handed out, taken back and handed out again. A spawn pool is a component with a name;
/// it holds one template pool for each template, and its object is where parked instances lie.
///
///     auto* pool = object->AddComponent<SpawnPool>();
///     auto sparks = Make<TemplatePool>("fx/spark.prefab", original, loadHandle);   // keeps the template loaded
///     sparks->preloadAmount = 20, sparks->preloadFrames = 5;                       // four a frame
///     pool->Add(sparks);
///     SceneObject* spark = pool->Spawn("fx/spark.prefab", parent);
///     pool->Despawn(spark);
///
/// Threads: main thread.
namespace engine {

class SpawnPool;

class TemplatePool final : public Counted, public Disposable {
public:
    /// `handle` is disposed when the pool ends. The name is what instances are spawned by.
    TemplatePool(std::string name, SceneObject* original, Ptr<Counted> handle = nullptr);
    ~TemplatePool() override;

    std::string name;
    int preloadAmount = 0;
    int preloadFrames = 1;        // over which the preloading spreads
    bool limitInstances = false;  // at most `limitAmount` are spawned at a time
    int limitAmount = 100;
    bool cullDespawned = true;  // destroys idle instances beyond `cullAbove`, `cullMaxPerPass` at a time
    int cullAbove = 50, cullMaxPerPass = 5;
    float cullDelay = 60;  // seconds between two passes

    /// One that isn't entered under its name may still belong to a spawn pool, whose object keeps its instances.
    void SetOwner(SpawnPool* owner);
    void StartPreload();
    bool PreloadingDone() const { return toPreload_ <= 0; }

    /// Active, with the template's placement. None when the template is gone or the limit is reached.
    SceneObject* Spawn(SceneObject* parent = nullptr);
    /// False for an object that it didn't spawn.
    bool Despawn(SceneObject* instance, SceneObject* parent = nullptr);
    /// Destroys all its instances, spawned ones too, and lets go of the template.
    void Dispose() override;

    /// None when its bundle was unloaded.
    const SceneObject* Original() const { return original_.Get(); }
    /// Goes on with the template read anew. Idle copies of the old one go: their meshes and pictures went with it.
    void Renew(SceneObject* original, Ptr<Counted> handle);
    std::vector<SceneObject*> Spawned() const { return Alive(spawned_); }
    std::vector<SceneObject*> Despawned() const { return Alive(despawned_); }

private:
    friend class SpawnPool;
    bool Keeps(const SceneObject* instance) const;
    static std::vector<SceneObject*> Alive(const std::vector<Ref<SceneObject>>& list);
    SceneObject* Home() const;
    SceneObject* Create(bool active, SceneObject* parent);
    void Upkeep(double time);

    Ref<SceneObject> original_;
    Ptr<Counted> handle_;
    Ref<SpawnPool> owner_;
    std::vector<Ref<SceneObject>> spawned_, despawned_;  // the latest last
    std::vector<Ref<SceneObject>> parking_;              // being put to sleep right now, which runs their calls
    int toPreload_ = 0, aFrame_ = 0;
    double lastCull_ = 0;
};

class SpawnPool final : public Component {
public:
    /// By which the registry knows it; the object's name at first.
    std::string poolName;
    bool matchPoolScale = false;  // instances take the pool's scale: their own becomes 1

    /// All living ones, in order of creation.
    static std::vector<SpawnPool*> All();
    static SpawnPool* FindPool(const std::string& poolName);

    const std::vector<Ptr<TemplatePool>>& TemplatePools() const { return pools_; }
    TemplatePool* Find(const std::string& name) const;
    bool Has(const std::string& name) const { return Find(name) != nullptr; }
    /// Enters it under its name and begins its preloading. A name in use keeps its pool, and the new one is let go.
    TemplatePool* Add(Ptr<TemplatePool> pool);
    /// Destroys a template pool with its instances.
    void Remove(const std::string& name);

    /// None without such a template pool.
    SceneObject* Spawn(const std::string& name, SceneObject* parent = nullptr);
    /// Parks it below `parent`, or below the pool's own object. Destroys one that no template pool knows.
    void Despawn(SceneObject* instance, SceneObject* parent = nullptr);
    /// Destroys the template pools that have nothing spawned.
    void ClearUnused();

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenEnded() override;

private:
    friend class TemplatePool;
    std::vector<Ptr<TemplatePool>> pools_;
    std::vector<TemplatePool*> owned_;  // these and the unnamed ones: all that are kept up
};
}  // namespace engine

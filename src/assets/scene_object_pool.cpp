/*
 * Makes copies of loaded templates and keeps used ones hidden for the next caller. A call for a
 * path first looks for a parked copy; failing that, a task loads the template and copies it at
 * once, or over later frames under a per-frame cap. Task and request hold each other, and the
 * finished instance carries the request in a component, so the pool can get from an object back to
 * its task. Giving back resets and hides the instance, then files its request under the path as
 * asked for. Instance callbacks can run in the middle of these steps, so liveness is checked again
 * after them.
 */
#include "assets/scene_object_pool.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "core/profiler.h"
#include "effects/components/material_render_params.h"
#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"

namespace Framework {
using engine::quat;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;

// Both the parking stamp and the expiry check in Clear read this one clock, so the two times can
// be compared.
static double PoolTime() {
    return engine::Clock::Current().time;
}

// --- making one instance --------------------------------------------------------------------------------------------

std::string InstantiateTask::GetSubModel(std::string& path) {
    // "a/tank.prefab:body/gun" leaves "a/tank.prefab" in path and answers "body/gun". Without a
    // colon the path stays as it is and the answer is empty. Later colons remain in the part.
    size_t colon = path.find(':');
    if (colon == path.npos) return {};
    std::string part = path.substr(colon + 1);
    path.resize(colon);
    return part;
}
// The full wish stays in requested because parked instances are filed under it: two parts of one
// template share path, yet must not be handed out for each other.
void InstantiateTask::Init(const std::string& wanted, float cache) {
    requested = path = wanted;
    subModel = GetSubModel(path);
    cacheTime = cache;
}
Ptr<InstantiateTask> InstantiateTask::Create(const std::string& path, Transform* parent, bool worldPositionStays,
                                             float cacheTime) {
    auto task = engine::Make<InstantiateTask1>();
    task->Init(path, cacheTime);
    task->parent = parent;
    task->worldPositionStays = worldPositionStays;
    return task;
}
Ptr<InstantiateTask> InstantiateTask::Create(const std::string& path, vec3 position, const quat& rotation,
                                             Transform* parent, float cacheTime) {
    auto task = engine::Make<InstantiateTask2>();
    task->Init(path, cacheTime);
    task->position = position;
    task->rotation = rotation;
    task->parent = parent;
    return task;
}

// Call it once, after Load. If the load has already made the instance, the request is attached to
// it here; otherwise Instantiate attaches it later through m_InstantiateRequest. The member also
// closes a circle between task and request that lasts until Destroy empties it.
void InstantiateTask::SetRequest(Ptr<BaseRequest> instantiateRequest) {
    m_InstantiateRequest = instantiateRequest;
    if (auto* object = dynamic_cast<SceneObject*>(res.Get())) DisposeOnDestroy::Add(object, instantiateRequest);
    Release();
}

// Takes one place under the frame's cap. With a maximum of 2 and a count of 2 the answer is false;
// a hurried task gets true and leaves the count at 2.
bool InstantiateTask::CheckInstantiateCount() {
    if (hurry_) return true;
    if (currentInstantiate >= ResourceManager::maxInstantiatePerFrame) return false;
    ++currentInstantiate;
    return true;
}

// Null while no asset is held, when the asset gives no object, or when the part isn't found. A
// part is tried as a child path first and then searched for further down. Peek uses the null to
// recognise instances whose template has gone.
SceneObject* InstantiateTask::GetTemplate() const {
    SceneObject* whole = assetRequest ? assetRequest->sceneObject() : nullptr;
    if (!whole || subModel.empty()) return whole;
    SceneObject* part = whole->Find(subModel);
    return part ? part : whole->FindBelow(subModel);
}

// The copy is held by a weak reference, since its creation callbacks may destroy it before this
// method goes on.
void InstantiateTask::Instantiate() {
    SceneObject* original = GetTemplate();
    if (!original) return SetError("asset not exist");
    Ref<SceneObject> instance = InstantiateTemplate(*original);
    if (!instance) return SetError("the instance destroyed itself while it was made");
    // Its own creation calls gave the request up: it would never be let go.
    if (refCount <= 0) return ObjectEx::Destroy(instance.Get());
    // Empty during a synchronous load, where Begin makes the request only after Load has returned;
    // SetRequest then does the attaching.
    if (m_InstantiateRequest) DisposeOnDestroy::Add(instance.Get(), m_InstantiateRequest);
    SetDone(instance.Get());
}

// Ignores the cap, as the caller wants the instance when the call returns. A failed asset passes
// its error on to this task.
void InstantiateTask::LoadSync() {
    assetRequest = ResourceManager::LoadAsset(path, &engine::TypeFor<SceneObject>(), cacheTime);
    if (assetRequest->isError()) return SetError(assetRequest->error());
    Instantiate();
}

// The local handle keeps the asset request alive across the waits, because Destroy may empty the
// member meanwhile. A request that still isn't done after the wait ends the routine without a
// result. Once loaded, the copy is put off frame by frame until the cap has room.
engine::Routine InstantiateTask::LoadAsync() {
    Ptr<BaseRequest> asset = assetRequest =
        ResourceManager::LoadAssetAsync(path, &engine::TypeFor<SceneObject>(), cacheTime);
    co_await asset;
    if (!asset->isDone()) co_return;
    if (asset->isError()) {
        SetError(asset->error());
        co_return;
    }
    while (!CheckInstantiateCount()) co_await engine::NextFrame();
    Instantiate();
}

// The flag has to be set before the base class waits: the routine's loop reads it, and would
// otherwise go on waiting for a later frame while the caller blocks.
void InstantiateTask::WaitForLoad() {
    hurry_ = true;
    BaseTask::WaitForLoad();
}

// The member is emptied before the asset is disposed of, so a nested call finds nothing left to
// dispose of. Dropping m_InstantiateRequest breaks the circle between task and request.
void InstantiateTask::Destroy() {
    BaseTask::Destroy();
    if (auto asset = std::exchange(assetRequest, nullptr)) asset->Dispose();
    m_InstantiateRequest = nullptr;
}

// Needs the final parent to be set. A wanted world scale of 2 below a parent of scale 4 becomes a
// local 0.5. An axis on which the parent's scale is 0 can't be divided and keeps the wanted value.
static void SetWorldScale(Transform& place, vec3 scale) {
    vec3 above = place.Parent() ? place.Parent()->WorldScale() : vec3(1);
    for (int i = 0; i < 3; ++i)
        if (above[i] != 0) scale[i] /= above[i];
    place.SetLocalScale(scale);
}
// Keeping the world place matters only below a parent and for templates without a rectangle. The
// copy then gets the template's world position and rotation, and its scale is corrected for the
// parent afterwards.
SceneObject* InstantiateTask1::InstantiateTemplate(const SceneObject& original) {
    Transform* above = parent.Get();
    if (!above || !worldPositionStays || original.Rectangle())
        return engine::Instantiate(original, above ? &above->Owner() : nullptr);
    SceneObject* made = engine::Instantiate(original, original.GetTransform().Position(),
                                            original.GetTransform().Rotation(), &above->Owner());
    SetWorldScale(made->GetTransform(), original.GetTransform().WorldScale());
    return made;
}
// Position and rotation are relative to the parent, and converted to world values for the engine
// call; without a parent they are world values already. Peek sets local values for parked
// instances, which comes to the same place.
SceneObject* InstantiateTask2::InstantiateTemplate(const SceneObject& original) {
    Transform* above = parent.Get();
    if (!above) return engine::Instantiate(original, position, rotation, nullptr);
    return engine::Instantiate(original, above->PointToWorld(position), above->Rotation() * rotation, &above->Owner());
}

// --- handing out ----------------------------------------------------------------------------------------------------

Transform* SceneObjectPool::root() {
    // Made on first use, and again if it has been destroyed, since m_Root is only a weak
    // reference. The disable mode is applied once to the root, and parked children are hidden
    // through it.
    if (m_RootName.empty()) return nullptr;
    if (!m_Root) {
        SceneObject* object = engine::World::Current().NewObject(m_RootName);
        object->KeepAcrossScenes();
        if (m_DisableMode == DisableMode::Disable)
            object->SetActive(false);
        else if (m_DisableMode == DisableMode::Position)
            object->GetTransform().SetLocalPosition(INVALID_POSITION);
        else
            object->GetTransform().SetLocalScale(vec3(0));
        m_Root = &object->GetTransform();
    }
    return m_Root.Get();
}

// Loading comes before the request is made, so that a synchronous load has its instance ready when
// SetRequest looks for it.
Ptr<BaseRequest> SceneObjectPool::Begin(const Ptr<InstantiateTask>& task, bool async) {
    task->Load(async);
    auto request = engine::Make<BaseRequest>(task);
    task->SetRequest(request);
    return request;
}
// The caller gets the bare object; its request lives on in the component that the instance
// carries, where FindRequest finds it. Null means that the load or the copy failed.
SceneObject* SceneObjectPool::Finish(const Ptr<InstantiateTask>& task) {
    auto request = Begin(task, false);
    SceneObject* object = request->sceneObject();
    if (!object) request->Dispose();  // no instance carries it
    return object;
}

// The cache time reaches only a newly made task; a parked instance keeps the one it was made with.
SceneObject* SceneObjectPool::Instantiate(const std::string& path, Transform* parent, bool worldPositionStays,
                                          float cache) {
    if (auto parked = Peek(path, parent, worldPositionStays)) return parked->sceneObject();
    return Finish(InstantiateTask::Create(path, parent, worldPositionStays, cache));
}
SceneObject* SceneObjectPool::Instantiate(const std::string& path, vec3 position, const quat& rotation,
                                          Transform* parent, float cache) {
    if (auto parked = Peek(path, position, rotation, parent)) return parked->sceneObject();
    return Finish(InstantiateTask::Create(path, position, rotation, parent, cache));
}
// For a parked instance the answer is its original request, which is already done, so callers must
// not count on a later frame passing first.
Ptr<BaseRequest> SceneObjectPool::InstantiateAsync(const std::string& path, Transform* parent, bool worldPositionStays,
                                                   float cache) {
    if (auto parked = Peek(path, parent, worldPositionStays)) return parked;
    return Begin(InstantiateTask::Create(path, parent, worldPositionStays, cache), true);
}
Ptr<BaseRequest> SceneObjectPool::InstantiateAsync(const std::string& path, vec3 position, const quat& rotation,
                                                   Transform* parent, float cache) {
    FunctionProfiler::Scope sample("InstantiateAsync", path);
    if (auto parked = Peek(path, position, rotation, parent)) return parked;
    return Begin(InstantiateTask::Create(path, position, rotation, parent, cache), true);
}

// An object may carry several such holders, for instance for assets loaded on its behalf. Only a
// request whose task is an InstantiateTask marks it as an instance that can be parked.
Ptr<BaseRequest> SceneObjectPool::FindRequest(SceneObject* object) {
    if (!object) return nullptr;
    for (auto* holder : object->GetComponents<DisposeOnDestroy>()) {
        auto* request = holder->GetDisposable<BaseRequest>();
        if (request && dynamic_cast<InstantiateTask*>(request->task().Get())) return request;
    }
    return nullptr;
}

// Takes the latest parked first. Each request is removed from the list before its instance is
// touched, so calls made while it is shown can't be handed the same one. Dead entries are dropped
// on the way.
Ptr<BaseRequest> SceneObjectPool::Peek(const std::string& path) {
    for (auto& parked : m_Name2Requests) {
        if (parked.path != path) continue;
        while (!parked.requests.empty()) {
            auto request = std::move(parked.requests.back());
            parked.requests.pop_back();
            SceneObject* object = request->sceneObject();
            if (!object) continue;  // destroyed from outside, perhaps with its scene
            // The cast needs no check because Recycle parks only requests whose task is an
            // InstantiateTask.
            auto* task = static_cast<InstantiateTask*>(request->task().Get());
            if (!task->GetTemplate()) {  // a clear of the loader took its meshes and pictures along
                ObjectEx::Destroy(object);
                continue;
            }
            // Cleared before Enable, whose callbacks may give the instance straight back: Recycle
            // would ignore it while the flag is set.
            task->parked = false;
            Enable(*object);
            return request;
        }
        break;
    }
    return nullptr;
}
Ptr<BaseRequest> SceneObjectPool::Peek(const std::string& path, Transform* parent, bool worldPositionStays) {
    auto request = Peek(path);
    // Each step may run calls of the instance, which may end it.
    SceneObject* object = request ? request->sceneObject() : nullptr;
    // An instance wanted below the pool's own root lies there already and needs no move.
    if (!object || (parent && parent == m_Root.Get())) return request;
    // Below a root that is far away or has no size it has no place to keep: it stands where a new one would.
    bool lost = !m_RootName.empty() && m_DisableMode != DisableMode::Disable;
    object->SetParent(parent ? &parent->Owner() : nullptr, worldPositionStays && !lost);
    // Only a lost world place is left to repair, by copying the template's, as InstantiateTask1
    // does for new instances. Rectangles are left out there too. The object is asked for again
    // because SetParent may have ended it.
    if (!worldPositionStays || !lost || object->Rectangle() || !request->sceneObject()) return request;
    auto* original = static_cast<InstantiateTask*>(request->task().Get())->GetTemplate();
    const Transform& place = original->GetTransform();
    object->GetTransform().SetPosition(place.Position());
    object->GetTransform().SetRotation(place.Rotation());
    SetWorldScale(object->GetTransform(), place.WorldScale());
    return request;
}
Ptr<BaseRequest> SceneObjectPool::Peek(const std::string& path, vec3 position, const quat& rotation,
                                       Transform* parent) {
    auto request = Peek(path, parent, false);
    if (SceneObject* object = request ? request->sceneObject() : nullptr) {
        object->GetTransform().SetLocalPosition(position);
        object->GetTransform().SetLocalRotation(rotation);
    }
    return request;
}

// --- giving back ----------------------------------------------------------------------------------------------------

void SceneObjectPool::Recycle(SceneObject* object) {
    if (ResourceManager::quitting || !object) return;
    if (object->IsPrototype())
        return engine::Error(
            "\"{}\" is the original that copies are made of, not an instance: dispose of the request that loaded it",
            object->name);
    if (auto request = FindRequest(object))
        Recycle(request);
    else
        ObjectEx::Destroy(object);
}

// Unfinished or failed requests are disposed of, and requests of other kinds of task are left
// alone. A finished instance is either destroyed, if a component forbids reuse, or hidden and
// parked.
void SceneObjectPool::Recycle(Ptr<BaseRequest> request) {
    if (ResourceManager::quitting || !request || request->disposed()) return;
    if (!request->isDone() || request->isError()) return request->Dispose();
    // Holds the task for the whole call: callbacks during Disable may dispose of the request, and
    // the raw pointer is still used after them.
    Ptr<BaseTask> held = request->task();
    auto* task = dynamic_cast<InstantiateTask*>(held.Get());
    if (!task) return;
    SceneObject* object = request->sceneObject();
    if (!object) return request->Dispose();
    if (object->GetComponentBelow<ISceneObjectPoolDontRecycle>(true)) return ObjectEx::Destroy(object);
    // Given back twice, here or to another pool, it must not be handed out twice.
    if (std::exchange(task->parked, true)) return;
    Disable(*object);  // its calls may ask for another one: this one lies here only afterwards
    if (!request->sceneObject()) return;
    // Looked up only after Disable, whose callbacks may have changed the list and made an earlier
    // iterator invalid.
    auto parked = std::ranges::find(m_Name2Requests, task->requested, &Parked::path);
    if (parked == m_Name2Requests.end()) parked = m_Name2Requests.insert(parked, Parked{task->requested, {}});
    parked->requests.push_back(request);
    task->recycleTime = PoolTime();
}

// With a root, moving the instance below it is enough, as the root itself is inactive, far away or
// of no size. Without one the mode is applied to the instance.
void SceneObjectPool::Disable(SceneObject& object) {
    ChangeModelMaterialRenderParams(object);  // it finds active objects only
    if (Transform* home = root()) return object.SetParent(&home->Owner(), false);
    if (m_DisableMode == DisableMode::Disable)
        object.SetActive(false);
    else if (m_DisableMode == DisableMode::Position)
        object.GetTransform().SetLocalPosition(INVALID_POSITION);
    else
        object.GetTransform().SetLocalScale(vec3(0));
}
// Without a root, undoes what Disable did, but with fixed values: position 0 or scale 1, because
// the earlier ones were overwritten. Parameters are reset last, when the object is active again
// and can be found.
void SceneObjectPool::Enable(SceneObject& object) {
    if (!m_RootName.empty()) return;  // it shows when it leaves the root
    if (m_DisableMode == DisableMode::Disable)
        object.SetActive(true);
    else if (m_DisableMode == DisableMode::Position)
        object.GetTransform().SetLocalPosition(vec3(0));
    else
        object.GetTransform().SetLocalScale(vec3(1));
    ChangeModelMaterialRenderParams(object);
}

void SceneObjectPool::ChangeModelMaterialRenderParams(SceneObject& object) {
    for (auto* params : object.GetComponentsBelow<MaterialRenderParams>()) params->ResetParams();
}

// Parked at 10 with a time of 5, an instance stays at 14.9 and goes at 15; a time of 0 takes
// everything. Paths left without instances lose their entry afterwards.
void SceneObjectPool::Clear(float time) {
    if (ResourceManager::quitting) return;
    double now = PoolTime();
    for (auto& parked : m_Name2Requests) {
        std::erase_if(parked.requests, [&](auto& request) {
            auto* task = static_cast<InstantiateTask*>(request->task().Get());
            if (task && now < task->recycleTime + double(time)) return false;
            ObjectEx::Destroy(request->sceneObject());
            return true;
        });
    }
    std::erase_if(m_Name2Requests, [](auto& parked) { return parked.requests.empty(); });
}
// The list is swapped out first, so whatever gets parked during the destruction lands in a fresh
// one and doesn't disturb the loop.
void SceneObjectPool::Clear() {
    if (ResourceManager::quitting) return;
    for (auto& parked : std::exchange(m_Name2Requests, {}))
        for (size_t i = parked.requests.size(); i-- > 0;) ObjectEx::Destroy(parked.requests[i]->sceneObject());
}
// Has to be called regularly for instances to expire. A cacheTime of 0 clears them at the next
// call.
void SceneObjectPool::Update() {
    if (cacheTime >= 0) Clear(cacheTime);
}

size_t SceneObjectPool::ParkedCount() const {
    size_t count = 0;
    for (auto& parked : m_Name2Requests) count += parked.requests.size();
    return count;
}

// These wrappers give scripts an optional cache time, with -1 when it is left out, and a plain
// function for each overload.
static SceneObject* InstantiateUnder(SceneObjectPool& pool, const std::string& path, Transform* parent, bool stays,
                                     std::optional<float> cache) {
    return pool.Instantiate(path, parent, stays, cache.value_or(-1));
}
static SceneObject* InstantiateAt(SceneObjectPool& pool, const std::string& path, vec3 position, quat rotation,
                                  Transform* parent, std::optional<float> cache) {
    return pool.Instantiate(path, position, rotation, parent, cache.value_or(-1));
}
static Ptr<BaseRequest> InstantiateAsyncUnder(SceneObjectPool& pool, const std::string& path, Transform* parent,
                                              bool stays, std::optional<float> cache) {
    return pool.InstantiateAsync(path, parent, stays, cache.value_or(-1));
}
static Ptr<BaseRequest> InstantiateAsyncAt(SceneObjectPool& pool, const std::string& path, vec3 position, quat rotation,
                                           Transform* parent, std::optional<float> cache) {
    return pool.InstantiateAsync(path, position, rotation, parent, cache.value_or(-1));
}
DESCRIBE(SceneObjectPool::DisableMode) {
    type.Name("Framework.SceneObjectPool.DisableMode");
    type.Value("Disable", SceneObjectPool::DisableMode::Disable);
    type.Value("Position", SceneObjectPool::DisableMode::Position);
    type.Value("Scale", SceneObjectPool::DisableMode::Scale);
}
DESCRIBE(SceneObjectPool) {
    type.Base<engine::Counted>();
    type.Summary("Instances of templates, parked and handed out again.");
    type.States<&SceneObjectPool::cacheTime>();
    type.Properties<&SceneObjectPool::root>();
    type.Property<&SceneObjectPool::ParkedCount>("parkedCount");
    type.Method<&InstantiateUnder>("Instantiate");
    type.Method<&InstantiateAt>("Instantiate");
    type.Method<&InstantiateAsyncUnder>("InstantiateAsync");
    type.Method<&InstantiateAsyncAt>("InstantiateAsync");
    // Recycle and Clear are overloaded, so the casts choose which one each entry binds.
    type.Method<(void(SceneObjectPool::*)(Ptr<BaseRequest>)) & SceneObjectPool::Recycle>("Recycle");
    type.Method<(void(SceneObjectPool::*)(SceneObject*)) & SceneObjectPool::Recycle>("Recycle");
    type.Method<(void(SceneObjectPool::*)(float)) & SceneObjectPool::Clear>("Clear");
    type.Method<(void(SceneObjectPool::*)()) & SceneObjectPool::Clear>("Clear");
    type.Statics<&SceneObjectPool::FindRequest>();
    type.Methods<&SceneObjectPool::Dispose, &SceneObjectPool::Update>();
}
}  // namespace Framework

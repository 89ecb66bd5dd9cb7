#pragma once
#include <functional>
#include <list>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/disposable.h"
#include "engine/scene/asset.h"
#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"

/// Small objects that come and go with the player's place: where they belong, a grid of blocks that finds the near
/// ones, and who looks. `scene_stream.h` shows and hides them. Threads: main thread.
/// For scripts and files all of it is called DynamicScene.
namespace DynamicScenes {

using engine::Ptr;
using engine::Ref;
using engine::vec3;

/// What streams in a scene, as its authors laid it out.
class SceneObjectsMap : public engine::Asset {
public:
    struct DynamicObjectInfo {
        int groupId = 0;   // the pool of its instance
        int objectId = 0;  // itself
        vec3 boundsCenter{0}, position{0}, rotation{0}, scale{1};
    };
    struct BlockObjectInfo {
        std::vector<DynamicObjectInfo> infoList;
    };
    /// Instances that lie ready in the scene.
    struct StaticObjects {
        int groupId = 0;
        std::vector<Ref<engine::SceneObject>> list;
    };
    engine::vec2 mapOffset{0};  // where block (0, 0) begins
    engine::vec2 mapSize{256}, cellSize{16}, viewCellSize{3};
    std::vector<BlockObjectInfo> BlockMap;
};

struct SceneInfo {
    engine::Bounds Bounds;
    std::string ResPath;  // names the pool
    vec3 Position{0}, Rotation{0}, Size{1};
    int Id = 0;
};

/// One streamed object, shown or not.
class SceneObject : public engine::Counted {
public:
    enum class CreateFlag { None = 0, New = 1, Old = 2, OutofBounds = 3 };
    enum class CreatingProcessFlag { None = 0, IsPrepareCreate = 1, IsPrepareDestroy = 2 };
    using Hook = engine::Callback<void(SceneObject*)>;

    explicit SceneObject(SceneInfo info) : curPos(info.Position), m_TargetInfo(std::move(info)) {}
    const SceneInfo& TargetInfo() const { return m_TargetInfo; }
    const engine::Bounds& Bounds() const { return m_TargetInfo.Bounds; }
    engine::SceneObject* LoadTemplate() const { return m_LoadedObject.Get(); }
    void AttachObject(engine::SceneObject* instance);
    /// Puts its instance in place and switches it on.
    bool OnShow(engine::SceneObject* parent);
    void OnHide();
    void SetActive(bool active);

    void RegisitOnLoaded(Hook hook) { onLoaded = std::move(hook); }
    void UnregisitOnLoaded() { onLoaded = nullptr; }
    void RegisitOnReleased(Hook hook) { onRelease = std::move(hook); }
    void UnregisitOnReleased() { onRelease = nullptr; }

    CreateFlag Flag = CreateFlag::None;
    CreatingProcessFlag ProcessFlag = CreatingProcessFlag::None;
    float Weight = 0;
    vec3 curPos{0};

private:
    SceneInfo m_TargetInfo;
    Ref<engine::SceneObject> m_LoadedObject;
    Hook onLoaded, onRelease;
};

/// Largest first, by a comparison that answers above 0 for a larger one.
template <class T>
class PriorityQueue {
public:
    using Comparer = std::function<int(const T&, const T&)>;
    explicit PriorityQueue(Comparer comparer = [](const T& a, const T& b) { return a < b   ? -1
                                                                                   : b < a ? 1
                                                                                           : 0; })
        : comparer_(std::move(comparer)) {}
    int Count() const { return int(heap_.size()); }
    void Push(T value) {
        heap_.push_back(std::move(value));
        std::push_heap(heap_.begin(), heap_.end(), Less());
    }
    const T& Top() const {
        if (heap_.empty()) throw engine::ScriptError("优先队列为空");
        return heap_.front();
    }
    T Pop() {
        Top();
        std::pop_heap(heap_.begin(), heap_.end(), Less());
        T value = std::move(heap_.back());
        heap_.pop_back();
        return value;
    }

private:
    auto Less() const {
        return [this](const T& a, const T& b) { return comparer_(a, b) < 0; };
    }
    Comparer comparer_;
    std::vector<T> heap_;
};

/// Who decides what is near.
class SceneDetectorBase : public engine::Asset {
public:
    Ref<engine::Transform> detectorTrans;
    virtual bool UseCameraCulling() const { return false; }
    virtual bool IsDetected(const engine::Bounds& bounds) const = 0;
    virtual int GetDetectedCode(float x, float y, float z, bool ignoreY) const { return -1; }
    virtual vec3 Position() const { return detectorTrans ? detectorTrans->Position() : vec3(0); }
    virtual void Dispose() { detectorTrans = nullptr; }
    virtual void Init() {}
};
class SceneDectectorPos : public SceneDetectorBase {
public:
    bool IsDetected(const engine::Bounds& bounds) const override {
        return detectorTrans && bounds.Contains(detectorTrans->Position());
    }
};

/// Streamed objects by squares of the map.
class SceneBlockList {
public:
    using Handler = std::function<void(const Ptr<SceneObject>&)>;
    explicit SceneBlockList(const SceneObjectsMap& map);
    void Add(const Ptr<SceneObject>& object);
    /// The first of its block with the same id.
    void Remove(const SceneObject* object);
    bool Contains(const SceneObject* object) const;
    void Clear() { m_Nodes.clear(); }
    SceneObject* FindSceneObj(int id, vec3 position) const;
    void RegistFinishAction(engine::Callback<void()> action) { triggerComplete.push_back(std::move(action)); }
    /// Hands over what lies in the detector's block and the eight around it; near the edge some comes more than once.
    void Trigger(const SceneDetectorBase& detector, const Handler& handler);

    std::pair<int, int> Blcok2FromWorldPos(float x, float z) const;
    uint32_t BlockNumber(int bx, int bz) const { return uint32_t(bz) + uint32_t(bx) * uint32_t(m_Cols); }
    uint32_t GetBlockKey(const SceneInfo& info) const;

private:
    using Block = std::list<Ptr<SceneObject>>;
    std::unordered_map<uint32_t, Block> m_Nodes;
    engine::vec2 offset_, cell_;
    int m_Cols = 0;
    std::vector<engine::Callback<void()>> triggerComplete;
};
}  // namespace DynamicScenes

#pragma once
#include <deque>
#include <map>
#include <memory>

#include "core/ui_page.h"
#include "scene/block_grid.h"
#include "scene/dynamic_terrain.h"

/// Shows streamed objects near the player with instances that lie ready in the scene, and takes them back. Nothing is
/// made or destroyed on the way. Threads: main thread.
/// A record is None, then New when it came near, Old after a look round, OutofBounds when it wasn't near in the next
/// one, and None again once its instance went back.
namespace DynamicScenes {

/// Instances of one group.
class ResCacehHungry {
public:
    explicit ResCacehHungry(std::vector<Ref<engine::SceneObject>> objects)
        : m_Objects(objects.begin(), objects.end()) {}
    /// None when there is none left.
    engine::SceneObject* Load();
    void UnLoad(engine::SceneObject* instance);

private:
    std::deque<Ref<engine::SceneObject>> m_Objects;
};
using CacheTable = std::map<std::string, ResCacehHungry>;

class SceneLoadBase : public engine::Asset {
public:
    int m_MaxCreateCount = 0;                          // so many hidden ones wait before any goes back
    int m_MinCreateCount = 0;                          // so many may keep their instances; 0: all go back at once
    float m_MaxRefreshTime = 0, m_MaxDestroyTime = 0;  // seconds between looks, and between goings back
    bool m_Asyn = false;                               // one change a frame

    void Init(SceneBlockList* tree, engine::Component* host);
    void CacheInit(CacheTable table) { m_Cache = std::move(table); }
    void AddSceneBlockObject(const SceneInfo& info);
    void RefreshRight() { m_RefreshTime = m_MaxRefreshTime; }
    void RefreshDetector(SceneDetectorBase& detector, float seconds);
    void RegistRefreshFinishedCallback(engine::Callback<void()> action);
    SceneObject* FindSceneObjectById(int id) const;
    void Dispose();

protected:
    virtual bool OnShow(SceneObject& object) = 0;
    virtual void OnHide(SceneObject& object) = 0;
    std::list<Ptr<SceneObject>> m_LoadedObjectLinkedList;
    CacheTable m_Cache;

private:
    using Record = Ptr<SceneObject>;
    void TriggerHandle(const Record& object);
    void DoCreateInternal(const Record& object);
    void MarkOutofBoundsObjs();
    void OutOfBoundsObjsDispose();
    void CreateObject(const Record& object);
    void DestroyObject(const Record& object);
    void ProcessObjectAsyn(const Record& object, bool create);
    /// Again, too, after its host was hidden in the middle.
    void Work();
    engine::Routine AsynTaskProcess();

    SceneBlockList* m_Tree = nullptr;
    Ref<engine::Component> host_;
    float m_RefreshTime = 0, m_DestroyRefreshTime = 0;
    vec3 m_OldRefreshPosition{0};
    PriorityQueue<Record> m_PreDestroyObjectQueue{[](const Record& a, const Record& b) {
        return a->Weight > b->Weight ? 1 : a->Weight < b->Weight ? -1 : 0;
    }};
    std::deque<Record> m_ProcessTaskQueue;
    bool m_IsTaskRunning = false, m_IsInitialized = false;
    Ptr<engine::RoutineRun> work_;
    std::vector<engine::Callback<void()>> RefreshComplete;
    SceneDetectorBase* m_CurrentDetector = nullptr;
};

/// Takes instances from the pool of the record's group, or from a record that was near before.
class SceneLoadHungry : public SceneLoadBase {
protected:
    bool OnShow(SceneObject& object) override;
    void OnHide(SceneObject& object) override;
};

/// What a scene has to put in to stream: data, pools, and who looks and loads.
class Example : public ZQ::Core::UIPage {
public:
    static inline Ref<Example> instance;
    std::vector<SceneObjectsMap::StaticObjects> objectPoolMap;
    Ref<SceneObjectsMap> data;
    Ref<DynamicTerrain::TerrainData> terriainData;
    Ref<SceneLoadBase> m_Controller;
    Ref<SceneDetectorBase> detector;
    Ref<DynamicTerrainBase> teriain;
    Ref<engine::Transform> mainPlayerTrans;

    SceneObject* FindSceneObjectById(int id) const;
    SceneObject* FindSceneObjectByInfo(int id, vec3 position) const;
    /// Whether the detector has jumped, so that it must look at once.
    bool SkipBlock(const SceneDetectorBase& from);

    const ZQ::Core::MessageTable& Handlers() const override;
    void WhenCreated() override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    void OnPlayerCreated(ZQ::Core::IMessage& message);
    void OnPlayerGone() { mainPlayerTrans = nullptr; }
    std::unique_ptr<SceneBlockList> m_Tree;
    vec3 oldPos{0};
};
}  // namespace DynamicScenes

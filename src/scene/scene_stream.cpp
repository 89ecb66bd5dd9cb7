/*
 * Shows and hides the small objects of a scene as the player moves, by lending them instances from
 * pools. Each frame Example passes the player's transform to the detector and calls the loader,
 * which from time to time asks the block tree what is near. Records that are reached go to the
 * front of a list and the others age until they leave it. SceneLoadHungry then attaches or returns
 * the instances, at once or, with m_Asyn, through a queue that a routine works off. The loader
 * needs Init before it looks, and Dispose while the tree still exists.
 */
#include "scene/scene_stream.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"

namespace DynamicScenes {
using Flag = SceneObject::CreateFlag;
using Process = SceneObject::CreatingProcessFlag;

// Takes from the front while UnLoad adds at the back, so the instance that has lain longest is
// used next. Empty references are dropped on the way.
engine::SceneObject* ResCacehHungry::Load() {
    while (!m_Objects.empty()) {
        auto first = m_Objects.front();
        m_Objects.pop_front();
        if (first) return first.Get();
    }
    return nullptr;
}
void ResCacehHungry::UnLoad(engine::SceneObject* instance) {
    instance->SetActive(false);
    m_Objects.push_back(instance);
}

// --- what is near ---------------------------------------------------------------------------------------------------

void SceneLoadBase::Init(SceneBlockList* tree, engine::Component* host) {
    // A repeated Init is ignored until Dispose has reset the flag.
    if (m_IsInitialized) return;
    m_IsInitialized = true;
    m_Tree = tree;
    host_ = host;
    // The inner max keeps the bounds of clamp in order even if the maximum is negative. With a
    // maximum of 5, a minimum of 8 becomes 5.
    m_MinCreateCount = std::clamp(m_MinCreateCount, 0, std::max(m_MaxCreateCount, 0));
    // Starts with a full timer, so the first call with the detector away from the stored position
    // looks without a wait.
    m_RefreshTime = m_MaxRefreshTime;
    // In the async mode the callbacks stay in RefreshComplete, where AsynTaskProcess calls them.
    // Otherwise the exchange empties the list as they move to the tree, so none is registered
    // twice.
    if (!m_Asyn)  // those that came before the tree
        for (auto& action : std::exchange(RefreshComplete, {})) m_Tree->RegistFinishAction(std::move(action));
}
void SceneLoadBase::AddSceneBlockObject(const SceneInfo& info) {
    if (!m_IsInitialized || !m_Tree) return;
    auto object = engine::Make<SceneObject>(info);
    m_Tree->Add(object);
    // An object added within reach is shown now instead of at the next look. Before the first look
    // there is no detector, and the record simply waits in the tree.
    if (m_CurrentDetector && m_CurrentDetector->IsDetected(info.Bounds)) DoCreateInternal(object);
}
void SceneLoadBase::RegistRefreshFinishedCallback(engine::Callback<void()> action) {
    if (m_Asyn || !m_Tree)
        RefreshComplete.push_back(std::move(action));
    else
        m_Tree->RegistFinishAction(std::move(action));
}
// Searches the records that are New or Old. One that is out of bounds has left this list, even if
// it still holds its instance.
SceneObject* SceneLoadBase::FindSceneObjectById(int id) const {
    for (auto& object : m_LoadedObjectLinkedList)
        if (object->TargetInfo().Id == id) return object.Get();
    return nullptr;
}
// Drops records and pools together without hiding anything, so no instance goes back to a pool
// here. Afterwards Init can be called again.
void SceneLoadBase::Dispose() {
    if (m_Tree) m_Tree->Clear();
    m_Tree = nullptr;
    m_CurrentDetector = nullptr;
    m_ProcessTaskQueue.clear();
    m_LoadedObjectLinkedList.clear();
    while (m_PreDestroyObjectQueue.Count()) m_PreDestroyObjectQueue.Pop();
    m_Cache.clear();
    m_IsInitialized = m_IsTaskRunning = false;
    if (auto run = std::exchange(work_, nullptr)) run->Stop();
    m_OldRefreshPosition = vec3(0);
}

void SceneLoadBase::RefreshDetector(SceneDetectorBase& detector, float seconds) {
    vec3 at = detector.Position();
    if (!m_IsInitialized) return;
    // Comes before the position test, so that a queue left over from a stopped routine goes on
    // while the player stands still.
    Work();
    // The position is that of the last look, not of the last frame. While the detector is there,
    // neither of the two timers runs.
    if (at == m_OldRefreshPosition) return;
    m_RefreshTime += seconds;
    if (m_RefreshTime > m_MaxRefreshTime) {
        m_OldRefreshPosition = at;
        m_RefreshTime = 0;
        m_CurrentDetector = &detector;
        // Must run before the marking: it turns reached records New, and MarkOutofBoundsObjs takes
        // those that are still Old for gone.
        m_Tree->Trigger(detector, [this](const Record& object) { TriggerHandle(object); });
        MarkOutofBoundsObjs();
    }
    // With a maximum of 10 and a minimum of 4, nothing goes back while 9 wait. From 10 on the time
    // is counted, and once it exceeds m_MaxDestroyTime the queue is cut down to 4.
    int waiting = m_PreDestroyObjectQueue.Count();
    if (waiting < m_MaxCreateCount || waiting <= m_MinCreateCount) return;
    m_DestroyRefreshTime += seconds;
    if (m_DestroyRefreshTime <= m_MaxDestroyTime) return;
    m_DestroyRefreshTime = 0;
    OutOfBoundsObjsDispose();
}
void SceneLoadBase::TriggerHandle(const Record& object) {
    switch (object->Flag) {
        case Flag::None:
            return DoCreateInternal(object);
        // It still has its instance, so it only returns to the list. Its entry in the leaving
        // queue stays behind, and OutOfBoundsObjsDispose passes over it because the flag has
        // changed.
        case Flag::OutofBounds:
            object->Flag = Flag::New;
            return m_LoadedObjectLinkedList.push_front(object);
        case Flag::Old:
            object->Flag = Flag::New;
            // Weight grows with every look that finds the record again; the queue of leaving
            // records is ordered by it.
            ++object->Weight;
            return;
        case Flag::New:
            return;
    }
}
void SceneLoadBase::DoCreateInternal(const Record& object) {
    m_LoadedObjectLinkedList.push_front(object);
    CreateObject(object);
}
// Ages the list by one step. A record reached in this look goes from New to Old; one that was
// already Old was not reached and leaves.
void SceneLoadBase::MarkOutofBoundsObjs() {
    std::vector<Record> leaving;
    for (auto it = m_LoadedObjectLinkedList.begin(); it != m_LoadedObjectLinkedList.end();) {
        if ((*it)->Flag != Flag::Old) {
            (*it++)->Flag = Flag::Old;
            continue;
        }
        (*it)->Flag = Flag::OutofBounds;
        leaving.push_back(*it);
        it = m_LoadedObjectLinkedList.erase(it);
    }
    // Done after the walk, so that nothing hiding sets off can change the list under the iterator.
    for (auto& object : leaving) {
        if (m_MinCreateCount)
            m_PreDestroyObjectQueue.Push(object);
        else
            DestroyObject(object);
    }
}
void SceneLoadBase::OutOfBoundsObjsDispose() {
    while (m_PreDestroyObjectQueue.Count() > m_MinCreateCount) {
        Record object = m_PreDestroyObjectQueue.Pop();
        // One that came near again since it was queued is taken out of the queue but not hidden.
        if (object->Flag == Flag::OutofBounds) DestroyObject(object);
    }
}

// --- shown and hidden -----------------------------------------------------------------------------------------------

void SceneLoadBase::CreateObject(const Record& object) {
    if (!object || object->Flag != Flag::None) return;
    // With m_Asyn the change is only queued, so the flag below runs ahead of the instance: a
    // record can be New before it has anything to show.
    if (m_Asyn)
        ProcessObjectAsyn(object, true);
    else if (object->ProcessFlag == Process::IsPrepareDestroy)
        object->ProcessFlag = Process::None;
    else
        OnShow(*object);
    object->Flag = Flag::New;
}
void SceneLoadBase::DestroyObject(const Record& object) {
    if (!object || object->Flag == Flag::None) return;
    if (m_Asyn)
        ProcessObjectAsyn(object, false);
    else if (object->ProcessFlag == Process::IsPrepareCreate)
        object->ProcessFlag = Process::None;
    else
        OnHide(*object);
    // From here on the next look that reaches the record treats it as a fresh one and creates it
    // again.
    object->Flag = Flag::None;
}
void SceneLoadBase::ProcessObjectAsyn(const Record& object, bool create) {
    Process wanted = create ? Process::IsPrepareCreate : Process::IsPrepareDestroy;
    if (object->ProcessFlag == wanted) return;
    // The two cancel out, but the queue entry stays and is skipped later. If a record is asked
    // for, dropped and asked for again before its turn, it stands in the queue twice: the first
    // entry does the work and the second finds None.
    if (object->ProcessFlag != Process::None) {  // the opposite was still to come
        object->ProcessFlag = Process::None;
        return;
    }
    object->ProcessFlag = wanted;
    m_ProcessTaskQueue.push_back(object);
    Work();
}
void SceneLoadBase::Work() {
    // A run that ended in the middle leaves m_IsTaskRunning true, so the run itself is asked as
    // well; otherwise the queue would never be taken up again.
    const bool stopped = work_ && work_->Done();
    if (m_ProcessTaskQueue.empty() || (m_IsTaskRunning && !stopped) || !host_ || !host_->Owner().Active()) return;
    work_ = nullptr;
    work_ = host_->StartRoutine(AsynTaskProcess());
}
engine::Routine SceneLoadBase::AsynTaskProcess() {
    // The loader may go while the routine waits for the end of a frame, so self is tested before
    // any member is touched again.
    Ref<SceneLoadBase> self = this;
    m_IsTaskRunning = true;
    while (self && !m_ProcessTaskQueue.empty()) {
        Record object = m_ProcessTaskQueue.front();
        m_ProcessTaskQueue.pop_front();
        // Cleared before the work, so that a request made from now on is queued anew instead of
        // being taken for one still to come.
        Process due = std::exchange(object->ProcessFlag, Process::None);
        // A cancelled entry costs no frame: of three entries with one cancelled, the rest take two
        // frames.
        if (due == Process::None) continue;
        if (due == Process::IsPrepareCreate)
            OnShow(*object);
        else
            OnHide(*object);
        co_await engine::FrameEnd();
    }
    if (!self) co_return;
    m_IsTaskRunning = false;
    // Runs over a copy, because a callback may register another one and so move the vector's
    // storage.
    for (auto& action : std::vector(RefreshComplete)) action();
}

// Looks for an instance in three places: the one the record still holds, the pool of its group,
// and last an Old record of the same group that gives its own away.
bool SceneLoadHungry::OnShow(SceneObject& object) {
    const std::string& path = object.TargetInfo().ResPath;
    auto pool = m_Cache.find(path);
    if (!object.LoadTemplate() && pool != m_Cache.end()) object.AttachObject(pool->second.Load());
    if (!object.LoadTemplate()) {
        auto giver = std::ranges::find_if(m_LoadedObjectLinkedList, [&](auto& other) {
            return other->Flag == Flag::Old && other->TargetInfo().ResPath == path && other->LoadTemplate();
        });
        if (giver != m_LoadedObjectLinkedList.end()) {
            // The copy keeps the giver alive once erase has destroyed the list's pointer to it.
            Ptr<SceneObject> other = *giver;
            m_LoadedObjectLinkedList.erase(giver);
            engine::SceneObject* instance = other->LoadTemplate();
            other->OnHide();
            // As None and out of the list, the giver starts over if this same look reaches it
            // later, and then needs an instance of its own.
            other->Flag = Flag::None;
            object.AttachObject(instance);
        } else {
            engine::Error("还是没找到{}", path);
        }
    }
    return object.OnShow(nullptr);
}
void SceneLoadHungry::OnHide(SceneObject& object) {
    // Read before OnHide, since afterwards the record may no longer know its instance. A record
    // that never got one has nothing to return.
    engine::SceneObject* instance = object.LoadTemplate();
    if (!instance) return;
    object.OnHide();  // the fade lets go of it first
    auto pool = m_Cache.find(object.TargetInfo().ResPath);
    if (pool != m_Cache.end()) pool->second.UnLoad(instance);
}

// --- the host -------------------------------------------------------------------------------------------------------

const ZQ::Core::MessageTable& Example::Handlers() const {
    static const ZQ::Core::MessageTable table{{"MAIN_PLAYER_CREATE", &Example::OnPlayerCreated},
                                              {"MAIN_PLAYER_DESTROY", &Example::OnPlayerGone}};
    return table;
}
void Example::OnPlayerCreated(ZQ::Core::IMessage& message) {
    engine::Instance* body = message.body().AnyInstance();
    auto* object = dynamic_cast<engine::SceneObject*>(body);
    // The body may be the player's object or its transform. With anything else the casts give null
    // and the streaming pauses until a player is known.
    mainPlayerTrans = object ? &object->GetTransform() : dynamic_cast<engine::Transform*>(body);
}
void Example::WhenCreated() {
    instance = this;
}
void Example::WhenStarted() {
    if (!data || !m_Controller) return engine::Warn("{} streams nothing: it has no map or no loader", Owner().name);
    // The player may have been there before the scene.
    if (auto* player = ZQ::Entites::EntityMainPlayer::p.Get(); player && player->positionAgent && !mainPlayerTrans)
        mainPlayerTrans = &player->positionAgent->GetTransform();
    // Comes before Init, which keeps a bare pointer to the tree. Example owns it, and
    // WhenDestroyed disposes of the loader before the tree goes.
    m_Tree = std::make_unique<SceneBlockList>(*data);
    if (detector) detector->Init();
    m_Controller->Init(m_Tree.get(), this);
    if (teriain) teriain->Init(terriainData.Get());
    CacheTable pools;
    // The group number as text is the key, the same text that becomes the ResPath of the records:
    // group 12 is found under "12". try_emplace keeps the first pool of a group.
    for (auto& pool : objectPoolMap)
        if (!pools.try_emplace(std::to_string(pool.groupId), pool.list).second)
            engine::Warn("{} has two pools for group {}; the second is left out", Owner().name, pool.groupId);
    // Gathers each group without a pool once, so there is one warning for a group and not one for
    // each of its objects.
    std::vector<int> without;
    for (auto& block : data->BlockMap) {
        for (auto& one : block.infoList) {
            std::string path = std::to_string(one.groupId);
            if (!pools.contains(path)) {
                if (std::ranges::find(without, one.groupId) == without.end()) without.push_back(one.groupId);
                continue;
            }
            // The box measures one unit each way whatever the object's size: a centre at x = 10
            // gives 9.5 to 10.5.
            engine::Bounds box{one.boundsCenter - vec3(0.5f), one.boundsCenter + vec3(0.5f)};
            m_Tree->Add(
                engine::Make<SceneObject>(SceneInfo{box, path, one.position, one.rotation, one.scale, one.objectId}));
        }
    }
    for (int group : without)
        engine::Warn("{} has no pool for group {}; its objects are left out", Owner().name, group);
    // Nothing has been shown so far, as the first look comes with EachFrame. The pools must be in
    // place by then, or OnShow would find no instance.
    m_Controller->CacheInit(std::move(pools));
}
// Compares with the position of the previous call and stores the new one, so a second call in the
// same frame returns false. Call it once a frame.
bool Example::SkipBlock(const SceneDetectorBase& from) {
    vec3 at = from.Position();
    if (at == oldPos || !data) return false;
    vec3 way = oldPos - at;
    oldPos = at;
    return std::abs(std::max(way.x, way.z)) > data->viewCellSize.x;
}
void Example::EachFrame(float seconds) {
    // Passed on every frame, so that the detector and the terrain also learn when the player is
    // gone, and both then rest.
    if (detector) detector->detectorTrans = mainPlayerTrans;
    if (teriain) teriain->Detector = mainPlayerTrans;
    if (detector && detector->detectorTrans && m_Controller && m_Tree) {
        // Has to precede RefreshDetector: it fills the timer, and the time added there takes it
        // past the limit in this very frame.
        if (SkipBlock(*detector)) m_Controller->RefreshRight();
        m_Controller->RefreshDetector(*detector, seconds);
    }
    if (teriain && teriain->Detector) teriain->Update();
}
void Example::WhenDestroyed() {
    // Another Example may have taken the place since, and then must keep it.
    if (instance.Get() == this) instance = nullptr;
    if (m_Controller) m_Controller->Dispose();
    if (detector) detector->Dispose();
    if (teriain) teriain->Dispose();
}
SceneObject* Example::FindSceneObjectById(int id) const {
    return m_Controller ? m_Controller->FindSceneObjectById(id) : nullptr;
}
// Asks the tree, which also holds records that aren't shown, while the search by id alone covers
// the loader's list.
SceneObject* Example::FindSceneObjectByInfo(int id, vec3 position) const {
    return m_Tree ? m_Tree->FindSceneObj(id, position) : nullptr;
}

DESCRIBE(SceneLoadBase) {
    // The described name has DynamicScene without the final s of the C++ namespace, here and for
    // the two types below.
    type.Name("DynamicScene.SceneLoadBase");
    type.Base<engine::Asset>();
    type.Fields<&SceneLoadBase::m_MaxCreateCount, &SceneLoadBase::m_MinCreateCount, &SceneLoadBase::m_MaxRefreshTime,
                &SceneLoadBase::m_MaxDestroyTime, &SceneLoadBase::m_Asyn>();
    type.Methods<&SceneLoadBase::RefreshRight, &SceneLoadBase::RegistRefreshFinishedCallback,
                 &SceneLoadBase::FindSceneObjectById>();
}
DESCRIBE(SceneLoadHungry) {
    type.Name("DynamicScene.SceneLoadHungry");
    type.Base<SceneLoadBase>();
}
DESCRIBE(Example) {
    type.Name("DynamicScene.Example");
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Streams the small objects of a scene round the player.");
    type.Fields<&Example::objectPoolMap, &Example::data, &Example::terriainData, &Example::m_Controller,
                &Example::detector, &Example::teriain>();
    type.States<&Example::mainPlayerTrans>();
    type.Statics<&Example::instance>();
    type.Methods<&Example::FindSceneObjectById, &Example::FindSceneObjectByInfo>();
}
}  // namespace DynamicScenes

GROWS(DynamicScenes::Example::objectPoolMap);

/*
 * Ties streamed objects to the instances that show them, and sorts them into square blocks so that
 * the near ones are found without a walk through all. An object's block follows from the centre of
 * its bounds, worked out anew by Add and Remove, so its info must stay the same while it is in the
 * grid. Trigger goes from the detector's position to a block, hands that block and its neighbours
 * to a handler, and then runs the finish actions. In this namespace SceneObject is the streamed
 * entry, and engine::SceneObject its instance.
 */
#include "scene/block_grid.h"

#include <algorithm>
#include <cmath>

#include "engine/script/describe.h"

namespace DynamicScenes {

// --- one object -----------------------------------------------------------------------------------------------------

void SceneObject::AttachObject(engine::SceneObject* instance) {
    if (instance == m_LoadedObject.Get()) return;
    // The hook runs while the old instance is still attached, so it can fetch it through
    // LoadTemplate and take it back. Below, `onLoaded` waits until the new one is in place for the
    // same reason.
    if (!instance) onRelease(this);
    m_LoadedObject = instance;
    if (instance) onLoaded(this);
}
bool SceneObject::OnShow(engine::SceneObject* parent) {
    // Having no instance yet counts as success, so true doesn't mean that something is visible.
    if (!m_LoadedObject) return true;
    // Switched off while it moves, so that it is never active halfway between its old place and
    // the new one.
    if (m_LoadedObject->ActiveSelf()) m_LoadedObject->SetActive(false);
    if (parent) m_LoadedObject->SetParent(parent);
    engine::Transform& place = m_LoadedObject->GetTransform();
    // Uses `curPos`, not the authored position: an object that SetActive(false) has moved away
    // stays away when its instance arrives.
    place.SetPosition(curPos);
    place.SetEuler(m_TargetInfo.Rotation);
    place.SetLocalScale(m_TargetInfo.Size);
    m_LoadedObject->SetActive(true);
    Flag = CreateFlag::New;
    return true;
}
void SceneObject::OnHide() {
    Weight = 0;
    // With nothing attached this returns at once, and `onRelease` doesn't run.
    AttachObject(nullptr);
}
void SceneObject::SetActive(bool active) {
    // Hides by distance: the instance stays switched on, but is moved to 10000 on each axis.
    // `curPos` is kept even without an instance, for OnShow to use later.
    curPos = active ? m_TargetInfo.Position : vec3(10000);
    if (m_LoadedObject) m_LoadedObject->GetTransform().SetPosition(curPos);
}

// --- the grid -------------------------------------------------------------------------------------------------------

constexpr int lastBlock = 15;  // along each side; blocks beyond are kept, and never near

SceneBlockList::SceneBlockList(const SceneObjectsMap& map) : offset_(map.mapOffset), cell_(map.cellSize) {
    // Blocks along z: 256 / 16 gives 16. The inner max keeps a cell smaller than 1, cut to 0, from
    // dividing by zero.
    m_Cols = cell_.y > 0 ? int(map.mapSize.y) / std::max(int(cell_.y), 1) : 0;
}
std::pair<int, int> SceneBlockList::Blcok2FromWorldPos(float x, float z) const {
    auto block = [](float way, float size) {
        // Rounds down, so places just before the offset get -1, not 0: with cells of 16 and no
        // offset, x = 40 gives 2 and z = -3 gives -1.
        float value = size > 0 ? std::floor(way / size) : 1e9f;
        // Turning a float that doesn't fit into an int is undefined, so the range is checked
        // first; NaN fails both comparisons and takes the far value.
        return value > -1e9f && value < 1e9f ? int(value) : 1000000000;  // what is no number is far away, too
    };
    return {block(x - offset_.x, cell_.x), block(z - offset_.y, cell_.y)};
}
uint32_t SceneBlockList::GetBlockKey(const SceneInfo& info) const {
    vec3 center = info.Bounds.Center();
    auto [bx, bz] = Blcok2FromWorldPos(center.x, center.z);
    // A centre at x = 40, z = 50 with cells of 16 lies in block (2, 3), number 3 + 2 * 16 = 35.
    // Bounds that reach into other blocks don't count there.
    return BlockNumber(bx, bz);
}
void SceneBlockList::Add(const Ptr<SceneObject>& object) {
    // Duplicates aren't checked. The newest goes in front, so of two with the same id, Remove and
    // FindSceneObj meet it first.
    if (object) m_Nodes[GetBlockKey(object->TargetInfo())].push_front(object);
}
void SceneBlockList::Remove(const SceneObject* object) {
    auto block = object ? m_Nodes.find(GetBlockKey(object->TargetInfo())) : m_Nodes.end();
    if (block == m_Nodes.end()) return;
    auto found =
        std::ranges::find_if(block->second, [&](auto& one) { return one->TargetInfo().Id == object->TargetInfo().Id; });
    // This gives up the grid's hold on the entry, which may be the last one; `object` may be gone
    // afterwards.
    if (found != block->second.end()) block->second.erase(found);
}
bool SceneBlockList::Contains(const SceneObject* object) const {
    // Compares pointers, unlike Remove, and walks through every block.
    return std::ranges::any_of(m_Nodes, [&](auto& block) {
        return std::ranges::any_of(block.second, [&](auto& one) { return one.Get() == object; });
    });
}
SceneObject* SceneBlockList::FindSceneObj(int id, vec3 position) const {
    // The position only picks the block: it must lie in the same one as the centre of the object's
    // bounds, or the answer is null. The grid still owns what is returned.
    auto [bx, bz] = Blcok2FromWorldPos(position.x, position.z);
    auto block = m_Nodes.find(BlockNumber(bx, bz));
    if (block == m_Nodes.end()) return nullptr;
    for (auto& one : block->second)
        if (one->TargetInfo().Id == id) return one.Get();
    return nullptr;
}
void SceneBlockList::Trigger(const SceneDetectorBase& detector, const Handler& handler) {
    if (!handler) return;
    vec3 at = detector.Position();
    auto [bx, bz] = Blcok2FromWorldPos(at.x, at.z);
    for (int dx = -1; dx <= 1; ++dx) {
        for (int dz = -1; dz <= 1; ++dz) {
            // Clamping makes blocks repeat: from (0, 0), the offsets -1 and 0 both end at 0, so
            // that block comes four times. Handlers must bear this.
            auto block =
                m_Nodes.find(BlockNumber(std::clamp(bx + dx, 0, lastBlock), std::clamp(bz + dz, 0, lastBlock)));
            if (block == m_Nodes.end()) continue;
            // The list is walked in place, so the handler must not Remove the object it is given.
            for (auto& object : block->second) handler(object);
        }
    }
    // Runs after every pass, even when nothing was near, but not when the handler is empty.
    for (auto& action : triggerComplete) action();
}

DESCRIBE(SceneObjectsMap::DynamicObjectInfo) {
    using T = SceneObjectsMap::DynamicObjectInfo;
    type.Name("DynamicScene.SceneObjectsMap.DynamicObjectInfo");
    type.Fields<&T::groupId, &T::objectId, &T::boundsCenter, &T::position, &T::rotation, &T::scale>();
}
DESCRIBE(SceneObjectsMap::BlockObjectInfo) {
    type.Name("DynamicScene.SceneObjectsMap.BlockObjectInfo");
    type.Fields<&SceneObjectsMap::BlockObjectInfo::infoList>();
}
DESCRIBE(SceneObjectsMap::StaticObjects) {
    type.Name("DynamicScene.SceneObjectsMap.StaticObjects");
    type.Fields<&SceneObjectsMap::StaticObjects::groupId, &SceneObjectsMap::StaticObjects::list>();
}
DESCRIBE(SceneObjectsMap) {
    type.Name("DynamicScene.SceneObjectsMap");
    type.Base<engine::Asset>();
    type.Summary("Where the streamed objects of a scene stand.");
    type.Fields<&SceneObjectsMap::mapOffset, &SceneObjectsMap::mapSize, &SceneObjectsMap::cellSize,
                &SceneObjectsMap::viewCellSize, &SceneObjectsMap::BlockMap>();
}
DESCRIBE(SceneInfo) {
    type.Name("DynamicScene.SceneInfo");
    type.Fields<&SceneInfo::Bounds, &SceneInfo::ResPath, &SceneInfo::Position, &SceneInfo::Rotation, &SceneInfo::Size,
                &SceneInfo::Id>();
}
DESCRIBE(SceneObject) {
    type.Name("DynamicScene.SceneObject");
    type.Base<engine::Counted>();
    type.Properties<&SceneObject::LoadTemplate, &SceneObject::TargetInfo, &SceneObject::Bounds>();
    type.States<&SceneObject::Weight, &SceneObject::curPos>();
    // AttachObject, OnShow and OnHide aren't described here, nor are the two flags.
    type.Methods<&SceneObject::SetActive, &SceneObject::RegisitOnLoaded, &SceneObject::UnregisitOnLoaded,
                 &SceneObject::RegisitOnReleased, &SceneObject::UnregisitOnReleased>();
}
DESCRIBE(SceneDetectorBase) {
    type.Name("DynamicScene.SceneDetectorBase");
    type.Base<engine::Asset>();
    type.States<&SceneDetectorBase::detectorTrans>();
}
DESCRIBE(SceneDectectorPos) {
    type.Name("DynamicScene.SceneDectectorPos");
    type.Base<SceneDetectorBase>();
}
}  // namespace DynamicScenes

/*
 * Sorts a scene's renderers into a tree of keys, then turns each leaf into one joined mesh.
 * CollectBatchObjs fills batchRoot and meshStats together, FilterMeshRenders uses the counts to
 * take renderers out of the tree, and CombineSceneObjects builds objects from what is left.
 * Filtering has to come before combining, which clears the counts. Removal works out the keys
 * anew, so grid settings, materials and positions must not change between collecting and
 * filtering.
 */
#include "render/batch_manager.h"

#include <algorithm>
#include <cmath>

#include "core/app_facade.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::TreeNode {

// Slots 12 and 7 give "<12><7>"; the brackets keep 1, 23 apart from 12, 3. Order counts, and null
// materials add nothing.
std::string BatchRoot::GetKey(MeshRenderer& renderer) const {
    std::string key;
    for (auto& material : renderer.SharedMaterials())
        if (material) key += engine::Print("<{}>", material.Slot());
    return key;
}

std::string ShadowNode::GetKey(MeshRenderer& renderer) const {
    Mgr::BatchManager* manager = AppFacade::batchManager();
    if (!manager || !manager->enableGridBatch) return "0_0";
    auto cell = [](float place, int size) {
        int whole = int(std::floor(place));
        // Keeps the remainder below from dividing by zero.
        size = std::max(size, 1);
        // From zero upwards this is the middle of the cell: with size 100, both 130 and 199 give
        // 150.
        return whole + size / 2 - whole % size;
    };
    engine::vec3 at = renderer.GetTransform().Position();
    return engine::Print("{}_{}", cell(at.x, manager->batchGridWidth), cell(at.z, manager->batchGridHeight));
}
}  // namespace ZQ::TreeNode

namespace ZQ::Mgr {

using engine::MeshRenderer;
using engine::SceneObject;

void BatchManager::ResetConfig() {
    enableBatch = true, enableGridBatch = false;
    sharedMeshDuplicateLimit = 2147483647;
    batchGridWidth = batchGridHeight = 100;
}
// Each step overwrites the times of the one before, so the two fields describe the latest step
// alone.
void BatchManager::ProfileStart(const std::string&) {
    profileTimeStart = float(GetWorld().clock.realTime);
}
void BatchManager::ProfileEnd(const std::string&) {
    profileTimeEnd = float(GetWorld().clock.realTime);
}

// One material with a queue above 2500 keeps the whole renderer out. Null materials and an empty
// list pass.
bool BatchManager::BatchCheck(MeshRenderer& renderer) const {
    return renderer.Owner().Active() && renderer.Owner().tag != NO_BATCH_TAG &&
           std::ranges::all_of(renderer.SharedMaterials(),
                               [](auto& material) { return !material || material->RenderQueue() <= 2500; });
}
void BatchManager::StatsMesh(MeshRenderer& renderer) {
    if (engine::Mesh* mesh = renderer.GetMesh()) meshStats[mesh].emplace_back(&renderer);
}

// Starts afresh on each call. Without a scene the tree is empty but present, so the later steps
// still run.
void BatchManager::CollectBatchObjs() {
    ProfileStart("collect");
    batchRoot = std::make_unique<TreeNode::BatchRoot>();
    meshStats.clear();
    if (batchScene)
        for (SceneObject* root : batchScene->Roots())
            for (MeshRenderer* renderer : root->GetComponentsBelow<MeshRenderer>())
                if (BatchCheck(*renderer)) batchRoot->Insert(*renderer), StatsMesh(*renderer);
    ProfileEnd("collect");
}

// The limit itself counts: with a limit of 3, a mesh with three renderers is left out. The signed
// 64-bit comparison keeps a negative limit from turning into a huge unsigned one.
void BatchManager::FilterMeshRenders() {
    if (!batchRoot) return;
    for (auto& [mesh, renderers] : meshStats)
        if (int64_t(renderers.size()) >= sharedMeshDuplicateLimit)
            for (auto& renderer : renderers)
                if (renderer) batchRoot->Remove(*renderer);
}

void BatchManager::CombineSceneObjects() {
    if (!batchRoot) return;
    ProfileStart("combine");
    CombineBatchNode(*batchRoot, 0, nullptr);
    ProfileEnd("combine");
}

void BatchManager::OnCreateBatchRoot(SceneObject& root) {
    meshStats.clear();
    // Done before any child is made, so the whole tree of objects grows inside the scene it stands
    // for.
    if (batchScene) GetWorld().MoveToScene(root, *batchScene);
}

/// One mesh for each place in the lists of materials, below `root`; the renderers that it stands for are switched off.
static void CombineStill(const std::vector<engine::Ref<SceneObject>>& objects, engine::Transform& root) {
    // Vertices are brought into the space of `root`, because the joined renderer sits on that
    // object.
    engine::Ref<engine::Mesh> joined = engine::Mesh::Make(root.Owner().name);
    engine::mat4 toRoot = root.ToLocal();
    std::vector<engine::SubMesh> parts;
    MeshRenderer* first = nullptr;
    size_t most = 0;
    for (auto& object : objects)
        if (auto* renderer = object ? object->GetComponent<MeshRenderer>() : nullptr)
            most = std::max(most, std::max<size_t>(renderer->SharedMaterials().size(), 1));
    // Each pass gathers one place of the material lists and becomes one submesh. A list without
    // materials counts as one place.
    for (size_t place = 0; place < most; ++place) {
        auto begin = uint32_t(joined->data.indices.size());
        for (auto& object : objects) {
            auto* renderer = object ? object->GetComponent<MeshRenderer>() : nullptr;
            engine::Mesh* mesh = renderer ? renderer->GetMesh() : nullptr;
            if (!mesh || mesh->data.subMeshes.empty() ||
                place >= std::max<size_t>(renderer->SharedMaterials().size(), 1))
                continue;
            if (!first) first = renderer;
            const engine::SubMesh& part = mesh->Part(int(place));
            engine::MeshData data = mesh->data;
            // Only the indices are cut down to this part; the vertices are copied whole for each
            // place.
            data.indices.assign(mesh->data.indices.begin() + part.firstIndex,
                                mesh->data.indices.begin() + part.firstIndex + part.indexCount);
            data.subMeshes.clear(), data.blendShapes.clear();
            // The joined renderer gets a lightmap index but no scale and offset, so these go into
            // the coordinates: with scale 0.5 and offset 0.25, 1 becomes 0.75.
            if (renderer->lightmapIndex >= 0)
                for (engine::vec2& uv : data.uv1)
                    uv = uv * engine::vec2(renderer->lightmapScaleOffset) +
                         engine::vec2(renderer->lightmapScaleOffset.z, renderer->lightmapScaleOffset.w);
            engine::Ref<engine::Mesh> piece = engine::Mesh::Make("piece", std::move(data));
            joined->Append(*piece, toRoot * object->GetTransform().ToWorld());
            engine::DestroyNow(piece.Get());
        }
        // Pieces of 36 and 24 indices give a first part of 0 to 60, and the next begins at 60. An
        // empty part is kept too, so that parts and materials stay in step.
        parts.push_back({begin, uint32_t(joined->data.indices.size()) - begin, ""});
    }
    // Nothing was joined, so the objects keep their renderers and parents.
    if (!first) return engine::DestroyNow(joined.Get());
    joined->data.subMeshes = parts;
    joined->Changed();
    auto* whole = root.Owner().AddComponent<MeshRenderer>();
    whole->SetMesh(joined.Get());
    // The leaf's keys make materials, received shadows and lightmap index agree, so the first
    // renderer can speak for all. Cast shadows and layer are no keys; the first one's values are
    // used.
    whole->SetSharedMaterials(first->SharedMaterials());
    whole->receiveShadows = first->receiveShadows, whole->castShadows = first->castShadows;
    whole->lightmapIndex = first->lightmapIndex;
    whole->Owner().SetLayer(first->Owner().Layer());
    // Comes last, since the loops above read the objects' transforms and an early return must
    // leave them as they were.
    for (auto& object : objects)
        if (auto* renderer = object ? object->GetComponent<MeshRenderer>() : nullptr) {
            renderer->SetEnabled(false);
            object->GetTransform().SetParent(&root);
        }
}

// A leaf makes no object of its own but joins its meshes onto the parent's. Other nodes get an
// object named by tag, place and the key their parent filed them under, such as "Shadow1[True]"
// for receiving shadows when "Shadow0[False]" exists beside it.
void BatchManager::CombineBatchNode(TreeNode::IMeshRenderNode& node, int index, engine::Transform* parent) {
    if (auto* leaf = dynamic_cast<TreeNode::SceneObjectNode*>(&node)) {
        if (parent) CombineStill(leaf->objList, *parent);
        return;
    }
    SceneObject* made = GetWorld().NewObject(engine::Print("{}{}[{}]", node.tag(), index, node.name()),
                                             parent ? &parent->Owner() : nullptr);
    if (!parent) OnCreateBatchRoot(*made);
    int place = 0;
    for (TreeNode::IMeshRenderNode* child : node.Children()) CombineBatchNode(*child, place++, &made->GetTransform());
}

// Lets scripts call StartBatch with or without a name; the name has no effect.
static void StartBatchOf(BatchManager& manager, std::optional<std::string> name) {
    manager.StartBatch();
}
DESCRIBE(BatchManager) {
    using Self = BatchManager;
    type.Base<Core::UIPage>();
    type.Summary("Joins the still meshes of a scene.");
    type.Fields<&Self::enableBatch, &Self::enableGridBatch, &Self::sharedMeshDuplicateLimit, &Self::batchGridWidth,
                &Self::batchGridHeight>();
    type.Methods<&Self::ResetConfig>();
    type.Method<&StartBatchOf>("StartBatch");
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::BatchManager::meshStats);

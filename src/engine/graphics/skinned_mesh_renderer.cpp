/*
 * Draws a mesh bent by blend shapes and bones. `Shaped` adds the weighted shapes to a copy of the
 * mesh, and `UpdatePose` turns the bones' transforms into matrices in a `SkinPose` that renderers
 * with the same bones and bind poses share. `LocalBounds` and `AddItems` build on that pose, while
 * `Bake` applies it on the processor and writes a plain mesh. Nearly all results are cached
 * against the mesh's version or the bones' move counts, so changes must show in those numbers to
 * be noticed.
 */
#include "engine/graphics/skinned_mesh_renderer.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// Drops what was derived from the old mesh, since versions of two meshes may be equal and wouldn't
// reveal the exchange. `bones` stay as they are; call `BindBones` when the new mesh has others.
void SkinnedMeshRenderer::SetMesh(Mesh* mesh) {
    mesh_ = mesh;
    weights_.clear();
    weightsChanged_ = true;
    bindPoseOf_ = 0;
    boneBoxes_.clear();
    warned_ = false;
}
void SkinnedMeshRenderer::BindBones(SceneObject& root) {
    bones.clear();
    Mesh* mesh = mesh_.Get();
    if (!mesh) return;
    for (const std::string& name : mesh->data.boneNames) {
        SceneObject* bone = root.name == name ? &root : root.FindBelow(name);
        // A bone that isn't found still takes its place, because `bones` and the mesh's bind poses
        // are matched by index.
        bones.push_back(bone ? &bone->GetTransform() : nullptr);
    }
}
void SkinnedMeshRenderer::WhenEnabled() {
    Renderer::WhenEnabled();
    GetWorld().Get<SkinPoses>().Add(*this);
}
void SkinnedMeshRenderer::WhenDisabled() {
    // `SkinPoses` holds a bare pointer to this renderer and follows it at each frame's beginning.
    GetWorld().Get<SkinPoses>().Remove(*this);
    Renderer::WhenDisabled();
}
void SkinnedMeshRenderer::WhenEnded() {
    // The shaped copy was made here for this renderer alone; `mesh_` is not destroyed.
    Destroy(shaped_.Get());
    Renderer::WhenEnded();
}

// --- blend shapes ----------------------------------------------------------------------------------------------------

int SkinnedMeshRenderer::BlendShapeCount() const {
    return mesh_ ? int(mesh_->data.blendShapes.size()) : 0;
}
int SkinnedMeshRenderer::FindBlendShape(const std::string& name) const {
    for (int i = 0; i < BlendShapeCount(); ++i)
        if (mesh_->data.blendShapes[size_t(i)].name == name) return i;
    return -1;
}
float SkinnedMeshRenderer::BlendShape(int index) const {
    return index >= 0 && size_t(index) < weights_.size() ? weights_[size_t(index)] : 0;
}
void SkinnedMeshRenderer::SetBlendShape(int index, float weight) {
    if (index < 0 || index >= BlendShapeCount()) return;
    // The list grows only as far as the highest index set; `BlendShape` reports 0 for those beyond
    // it.
    if (weights_.size() <= size_t(index)) weights_.resize(size_t(index) + 1);
    if (std::exchange(weights_[size_t(index)], weight) != weight) weightsChanged_ = true;
}
// Returns the mesh itself when no weight counts, also when none was ever set, and otherwise a copy
// that is rebuilt after a change of weights or of the mesh. Callers must not modify the result, as
// it may be the shared original.
Mesh* SkinnedMeshRenderer::Shaped() {
    Mesh* mesh = mesh_.Get();
    if (!mesh || std::all_of(weights_.begin(), weights_.end(), [](float w) { return w == 0; })) return mesh;
    if (shaped_ && !weightsChanged_ && shapedOf_ == mesh->Version()) return shaped_.Get();
    weightsChanged_ = false;
    shapedOf_ = mesh->Version();
    if (!shaped_) shaped_ = Mesh::Make(mesh->name + " (shaped)");
    MeshData& data = shaped_->data;
    data = mesh->data;
    data.blendShapes.clear();
    for (size_t s = 0; s < weights_.size() && s < mesh->data.blendShapes.size(); ++s) {
        float weight = weights_[s] / 100;
        const auto& shape = mesh->data.blendShapes[s];
        if (weight == 0) continue;
        // Weight 50 adds half of each offset. A shape may lack normals or tangents, so the shorter
        // list decides, and only x, y and z are touched, which leaves a tangent's w alone.
        auto add = [&](auto& to, const std::vector<vec3>& by) {
            for (size_t i = 0; i < std::min(to.size(), by.size()); ++i)
                for (int c = 0; c < 3; ++c) to[i][c] += by[i][c] * weight;
        };
        add(data.positions, shape.positions), add(data.normals, shape.normals), add(data.tangents, shape.tangents);
    }
    shaped_->Changed();
    data.levels = mesh->data.levels, data.levelIndices = mesh->data.levelIndices;  // they allow for its shapes
    return shaped_.Get();
}

// --- pose ------------------------------------------------------------------------------------------------------------

/// From the nearest object above that has the first bone below it.
void SkinnedMeshRenderer::FindBones() {
    // Needs at least one bone name, which `UpdatePose` checks. If no object above fits, `bones`
    // stays empty and the next `UpdatePose` searches again.
    const std::string& first = mesh_->data.boneNames[0];
    for (SceneObject* object = Owner().Parent(); object; object = object->Parent())
        if (object->name == first || object->FindBelow(first)) return BindBones(*object);
}

// Folds a value into a running key. The order counts, so the same bones in another order lead to a
// different key.
static void Mix(uint64_t& state, uint64_t value) {
    state = (state ^ value) * 0x9E3779B97F4A7C15u;
    state ^= state >> 29;
}
// Works with two keys: `who` names the bones and bind poses and picks the shared pose, `moves`
// tells the state of those bones. The matrices are made again only when the pose was last made
// from another state, so of several parts that share it the first does the work and the others
// return early.
void SkinnedMeshRenderer::UpdatePose() {
    Mesh* mesh = mesh_.Get();
    if (!mesh) return void(pose_ = nullptr);
    if (bones.empty() && !mesh->data.boneNames.empty()) FindBones();
    size_t count = mesh->data.bindPoses.size();
    // Parts of figures get theirs a moment after they were made.
    int64_t frame = GetWorld().clock.frame;
    if (bones.size() >= count)
        unboundSince_ = -1;
    else if (unboundSince_ < 0)
        unboundSince_ = frame;
    // Lacking bones since frame 10, it warns from frame 13 on, and once only until `SetMesh`
    // allows it again.
    if (unboundSince_ >= 0 && frame > unboundSince_ + 2 && !warned_) {
        warned_ = true;
        Warn("{}: {} bones for the {} of mesh \"{}\"; the others stand still. Bind them with BindBones", Describe(),
             bones.size(), count, mesh->name);
    }
    // Hashing all the matrices is slow, so it happens once per version of the mesh.
    if (bindPoseOf_ != mesh->Version()) {
        bindPoseOf_ = mesh->Version();
        bindPose_ = count;
        for (const mat4& bone : mesh->data.bindPoses)
            for (int i = 0; i < 16; ++i) Mix(bindPose_, std::bit_cast<uint32_t>((&bone[0].x)[i]));
    }
    // Each camera and each split of a shadow asks for it.
    Transform* root = rootBone.Get();
    if (!root) root = &GetTransform();
    uint64_t who = bindPose_, moves = 0;
    bool anyMissing = bones.size() < count;
    for (size_t i = 0; i < count && i < bones.size(); ++i) {
        Transform* bone = bones[i].Get();
        anyMissing |= !bone;
        Mix(who, uint64_t(uintptr_t(bone))), Mix(moves, bone ? bone->MoveCount() : 0);
    }
    // The root matters only where a bone is missing. Leaving it out otherwise lets parts with
    // different roots share a pose.
    if (anyMissing) Mix(who, uint64_t(uintptr_t(root))), Mix(moves, root->MoveCount());
    Mix(moves, who);
    if (who != poseKey_ || !pose_) pose_ = GetWorld().Get<SkinPoses>().Share(poseKey_ = who);
    if (pose_->madeFrom == moves) return;
    pose_->madeFrom = moves;
    pose_->bones.resize(count);
    for (size_t i = 0; i < count; ++i) {
        Transform* bone = i < bones.size() ? bones[i].Get() : nullptr;
        // The bind pose leads from the mesh at rest into the bone's space, and the bone from there
        // into the world. Without a bone, the vertices are placed as if the mesh belonged to the
        // root.
        pose_->bones[i] = bone ? bone->ToWorld() * mesh->data.bindPoses[i] : root->ToWorld();
    }
    pose_->Changed();
}

/// Encloses the bones: each carries a share of the mesh that reaches as far from it as at rest.
Bounds SkinnedMeshRenderer::LocalBounds() {
    Mesh* mesh = mesh_.Get();
    BoundsChanged();  // bones move without the renderer's object
    if (!mesh) return Bounds();
    if (mesh->data.bindPoses.empty()) return mesh->GetBounds().Moved(GetTransform().ToWorld());
    // From here on `pose_` is set and has one matrix for each bind pose, which the loop over
    // `boneBoxes_` relies on.
    UpdatePose();
    // The rest box, moved by every bone, holds each vertex: they are mixtures of these positions. Bones far from a limb
    // would make it too large, so a bone's box is the part of the mesh that it moves.
    if (boneBoxes_.size() == mesh->data.bindPoses.size() && boxesOf_ == mesh->Version()) {
        // Neither the boxes nor the pose have changed since the last call.
        if (boundsOf_ == pose_->madeFrom) return poseBounds_;
    } else {
        boxesOf_ = mesh->Version();
        boneBoxes_.assign(mesh->data.bindPoses.size(), Bounds::Empty());
        for (size_t i = 0; i < mesh->data.boneWeights.size(); ++i)
            for (int k = 0; k < 4; ++k)
                if (auto& w = mesh->data.boneWeights[i]; w.weight[k] > 0.01f && w.bone[k] < boneBoxes_.size())
                    boneBoxes_[w.bone[k]].Add(mesh->data.positions[i]);
    }
    boundsOf_ = pose_->madeFrom;
    Bounds all = Bounds::Empty();
    for (size_t i = 0; i < pose_->bones.size(); ++i)
        if (!boneBoxes_[i].IsEmpty()) all.Add(boneBoxes_[i].Moved(pose_->bones[i]));
    // No vertex hangs on a bone: the rest bounds at the renderer's own place have to do.
    return poseBounds_ = all.IsEmpty() ? mesh->GetBounds().Moved(GetTransform().ToWorld()) : all;
}

void SkinnedMeshRenderer::AddItems(const vec3&, std::vector<DrawItem>& items) {
    Mesh* mesh = Shaped();
    if (!mesh) return;
    // Without bind poses or weights the mesh is drawn rigid.
    if (mesh->data.bindPoses.empty() || mesh->data.boneWeights.empty()) return AddMesh(*mesh, nullptr, items);
    if (HasOwnBounds() || !pose_) UpdatePose();  // else it came with the bounds
    AddMesh(*mesh, pose_.Get(), items);
}

// Bends the vertices as the pose does and leaves out shapes, bones and weights, so the result
// stands by itself. `into` has to be another mesh than the source, whose weights are still read
// after `into` has lost its own.
void SkinnedMeshRenderer::Bake(Mesh& into) {
    Mesh* mesh = Shaped();
    if (!mesh) {
        into.data = {};
        return into.Changed();
    }
    into.data = mesh->data;
    into.data.blendShapes.clear(), into.data.bindPoses.clear(), into.data.boneNames.clear(),
        into.data.boneWeights.clear();
    if (!mesh->data.boneWeights.empty() && !mesh->data.bindPoses.empty()) {
        UpdatePose();
        mat4 toLocal = GetTransform().ToLocal();
        // A copy, because other parts of the figure may share the pose.
        std::vector<mat4> pose = pose_->bones;
        // The pose leads into the world; this brings it back into the renderer's space.
        for (mat4& bone : pose) bone = toLocal * bone;
        for (size_t i = 0; i < into.data.positions.size(); ++i) {
            const BoneWeights& weights = mesh->data.boneWeights[i];
            mat4 skin(0);
            for (int k = 0; k < 4; ++k)
                if (weights.weight[k] > 0 && weights.bone[k] < pose.size())
                    skin += pose[weights.bone[k]] * weights.weight[k];
            into.data.positions[i] = vec3(skin * vec4(into.data.positions[i], 1));
            if (!into.data.normals.empty()) into.data.normals[i] = Normalized(glm::mat3(skin) * into.data.normals[i]);
            if (!into.data.tangents.empty())
                into.data.tangents[i] =
                    vec4(Normalized(glm::mat3(skin) * vec3(into.data.tangents[i])), into.data.tangents[i].w);
        }
    }
    into.Changed();
}

// `BindBones` takes a reference; a script may pass null, which does nothing.
static void BindToObject(SkinnedMeshRenderer& renderer, SceneObject* root) {
    if (root) renderer.BindBones(*root);
}
static void BakeInto(SkinnedMeshRenderer& renderer, Mesh* mesh) {
    if (mesh) renderer.Bake(*mesh);
}
DESCRIBE(SkinnedMeshRenderer) {
    type.Base<Renderer>();
    type.Summary("Shows a mesh that bends with its bones.");
    type.SavedProperty<&SkinnedMeshRenderer::GetMesh, &SkinnedMeshRenderer::SetMesh>("mesh");
    type.Fields<&SkinnedMeshRenderer::bones, &SkinnedMeshRenderer::rootBone>();
    type.Method<&BindToObject>("BindBones");
    type.Method<&BakeInto>("Bake");
    type.Method<&SkinnedMeshRenderer::BlendShape>("GetBlendShape");
    type.Methods<&SkinnedMeshRenderer::SetBlendShape, &SkinnedMeshRenderer::FindBlendShape>();
    type.Property<&SkinnedMeshRenderer::BlendShapeCount>("blendShapeCount");
}
}  // namespace engine

GROWS(engine::SkinnedMeshRenderer::bones);
GROWS(engine::SkinnedMeshRenderer::weights_);
GROWS(engine::SkinnedMeshRenderer::boneBoxes_);

#pragma once
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/world.h"

/// Joins the still meshes of a scene: those with the same materials, shadows, grid cell and lightmap become one mesh,
/// so that they take one draw. Their renderers are switched off and their objects stay, below the objects of the tree.
/// Scripts see the settings; nothing is joined until the three steps are called. Threads: main thread.
/// Example: batches.batchScene = &world.ActiveScene(); batches.CollectBatchObjs(); batches.FilterMeshRenders();
///          batches.CombineSceneObjects();
namespace ZQ::TreeNode {

using engine::MeshRenderer;

class IMeshRenderNode {
public:
    virtual ~IMeshRenderNode() = default;
    virtual std::string tag() const { return "TreeNode"; }
    virtual std::string name() const { return nodeName; }
    virtual void SetName(const std::string& name) { nodeName = name; }
    virtual void Insert(MeshRenderer& renderer) = 0;
    virtual void Remove(MeshRenderer& renderer) = 0;
    /// In the order of their keys.
    virtual std::vector<IMeshRenderNode*> Children() const = 0;

protected:
    std::string nodeName;
};

/// Sorts renderers by a key into children.
template <class Key, class Child>
class MeshRenderNode : public IMeshRenderNode {
public:
    std::map<Key, std::unique_ptr<Child>> children;
    virtual Key GetKey(MeshRenderer& renderer) const = 0;
    virtual std::unique_ptr<Child> CreateNode() const { return std::make_unique<Child>(); }

    void Insert(MeshRenderer& renderer) override {
        Key key = GetKey(renderer);
        auto& child = children[key];
        if (!child) {
            child = CreateNode();
            if constexpr (std::is_same_v<Key, std::string>)
                child->SetName(key);
            else if constexpr (std::is_same_v<Key, bool>)
                child->SetName(key ? "True" : "False");
            else
                child->SetName(std::to_string(key));
        }
        child->Insert(renderer);
    }
    void Remove(MeshRenderer& renderer) override {
        if (auto child = children.find(GetKey(renderer)); child != children.end()) child->second->Remove(renderer);
    }
    std::vector<IMeshRenderNode*> Children() const override {
        std::vector<IMeshRenderNode*> all;
        for (auto& [key, child] : children) all.push_back(child.get());
        return all;
    }
};

class SceneObjectNode final : public IMeshRenderNode {
public:
    std::vector<engine::Ref<engine::SceneObject>> objList;
    std::string tag() const override { return {}; }
    std::string name() const override { return {}; }
    void SetName(const std::string&) override {}
    void Insert(MeshRenderer& renderer) override { objList.emplace_back(&renderer.Owner()); }
    void Remove(MeshRenderer& renderer) override {
        std::erase_if(objList, [&](auto& object) { return object == &renderer.Owner(); });
    }
    std::vector<IMeshRenderNode*> Children() const override { return {}; }
};
class LightMapNode final : public MeshRenderNode<int, SceneObjectNode> {
public:
    std::string tag() const override { return "LightMap"; }
    int GetKey(MeshRenderer&) const override { return 1; }
};
class GridNode final : public MeshRenderNode<int, LightMapNode> {
public:
    std::string tag() const override { return "Grid"; }
    int GetKey(MeshRenderer& renderer) const override { return renderer.lightmapIndex; }
};
class ShadowNode final : public MeshRenderNode<std::string, GridNode> {
public:
    std::string tag() const override { return "Shadow"; }
    std::string GetKey(MeshRenderer& renderer) const override;
};
class MaterialNode final : public MeshRenderNode<bool, ShadowNode> {
public:
    std::string tag() const override { return "Mat"; }
    bool GetKey(MeshRenderer& renderer) const override { return renderer.receiveShadows; }
};
class BatchRoot final : public MeshRenderNode<std::string, MaterialNode> {
public:
    std::string tag() const override { return "BatchRoot"; }
    std::string GetKey(MeshRenderer& renderer) const override;
};
}  // namespace ZQ::TreeNode

namespace ZQ::Mgr {

class BatchManager final : public Core::UIPage {
public:
    static constexpr const char* NO_BATCH_TAG = "NotBatch";  // keeps an object out
    bool PROFILE_ON = false;
    bool enableBatch = true, enableGridBatch = false;
    int sharedMeshDuplicateLimit = 2147483647;        // meshes of so many renderers are drawn as instances and left out
    int batchGridWidth = 100, batchGridHeight = 100;  // metres along x and z
    engine::Ref<engine::Scene> batchScene;
    std::unique_ptr<TreeNode::BatchRoot> batchRoot;
    std::unordered_map<engine::Mesh*, std::vector<engine::Ref<engine::MeshRenderer>>> meshStats;
    float profileTimeStart = 0, profileTimeEnd = 0;

    void ResetConfig();
    /// Scripts call it when a scene is there; it joins nothing.
    void StartBatch() {}

    void CollectBatchObjs();
    bool BatchCheck(engine::MeshRenderer& renderer) const;
    void StatsMesh(engine::MeshRenderer& renderer);
    void FilterMeshRenders();
    void CombineSceneObjects();
    void CombineBatchNode(TreeNode::IMeshRenderNode& node, int index, engine::Transform* parent);
    void OnCreateBatchRoot(engine::SceneObject& root);
    void ProfileStart(const std::string& info);
    void ProfileEnd(const std::string& info);
    void ShowAllMeshInScene() {}
};
}  // namespace ZQ::Mgr

#pragma once
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/mesh_renderer.h"
#include "scene/scene_records.h"

/// Many copies of a few things, such as stones, mushrooms and flowers: each group is one draw a frame of those copies
/// that the camera can see. Threads: main thread.

struct InstanceObjData {
    int objCount = 0;
    engine::Ref<engine::Mesh> objMesh;
    engine::Ref<engine::Material> objMaterial;
    std::vector<engine::mat4> objMatrix;
    std::vector<engine::vec4> objLightmapUV;
    std::vector<float> objWind;
    std::vector<engine::vec4> objWorldBounds;  // spheres: middle and radius
};

/// A source may say "places" instead of matrices and bounds: x, y, z, the turn in degrees and the scale of each copy. Where
/// the scene's lightmap shows a map from above, from the origin on, "lightmapSide" is how many metres it shows: each copy
/// has the light of its place.
class InstanceObjInfo : public engine::Asset {
public:
    struct Places {
        engine::Ref<engine::Mesh> mesh;
        engine::Ref<engine::Material> material;
        std::vector<float> places;  // five numbers a copy
        float lightmapSide = 0;
    };
    std::vector<InstanceObjData> objDatas;
    std::vector<Places> groups;
    /// Makes groups of `groups`; once.
    void Complete();
};

class InstanceObjSystem : public engine::Component {
public:
    using List = std::vector<engine::Ref<engine::SceneObject>>;
    engine::Ref<InstanceObjInfo> info;
    bool mainCullingOrthographic = false;
    float shadowCameraZOffset = 0;  // how far ahead the culling camera stands
    float smallest = 0.012f;        // copies whose radius is a smaller part of their distance aren't drawn
    std::vector<int> noShadowGroupIndex;
    int FirstRenderIndex = -1;  // the opaque group that is drawn first
    int opaque = 2100, cutout = 2400;
    List deleteOnPlayList;                                    // what was there for the authors
    engine::Ref<engine::Texture> lightmapColor, lightmapDir;  // baked light; none: the scene's first lightmap

    // --- for authors: what stands in a scene one by one becomes copies (instanced_authoring.cpp) ---
    engine::Ref<engine::Shader> shader;   // only what shows it is taken
    engine::Ref<engine::Transform> root;  // only what stands below; none: the whole scene
    bool addition = false;                // keeps what `info` has
    engine::vec2 exChange{0};             // whole numbers: two groups that change places
    void SaveAllInstancObjs();
    void ExChangeItem();

    void SetCulling();
    bool IsNoShadow(int group) const;
    engine::Material* ChangeMaterial(int group);
    int VisibleCount() const;
    /// Finds what is to be seen and gathers its data; each frame does it before drawing.
    void Look();

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenEnded() override;

private:
    struct Group {
        InstanceObjData data;     // as `info` had it at the start
        std::vector<int> copies;  // those to be seen
        std::vector<engine::mat4> matrixs;
        std::vector<engine::vec4> lightmapUVs;
        std::vector<float> winds;
        bool changed = false, sent = false;  // since it was gathered; to the material
        engine::Ref<engine::Material> material;
        engine::PropertyBlock block;
    };
    void CreateObjData(const std::vector<engine::MeshRenderer*>& copies, engine::Material* material);
    InstanceObjData* FindExist(const engine::MeshRenderer& copy, const engine::Material* material);
    static engine::vec4 GetBoundingSphere(engine::MeshRenderer& copy);
    void Cull();
    void Draw(int index, Group& group);
    engine::Routine DeleteItem();
    std::vector<Group> groups_;
    struct Sphere {
        engine::vec4 place;
        int group, copy;
    };
    std::vector<Sphere> spheres_;
    std::vector<uint8_t> cullingResults;
    engine::Ref<engine::Camera> culling;
    int initOpaque = 0, initCutout = 0;
    engine::Ref<engine::Texture> baked_;  // that the copies have
};

/// Sets baked light on renderers that lost it.
class LightmapInfoBuilder : public engine::Component {
public:
    std::vector<CustomLightmapData> lightDataInfo;
    void ReBuildLightmapData();
    void WhenStarted() override { ReBuildLightmapData(); }
};

#pragma once
#include <string>
#include <vector>

#include "effects/components/character_alpha_ctrl.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/skinned_mesh_renderer.h"

/// Afterimages: while it is open, frozen copies of the figure stay behind, every so many seconds or metres, and fade.
/// Example, from scripts: ghost.lifeTime = 0.32; ghost.isAddCharacterAlphaCtrl = true; ghost:Open()
class GhostShadow final : public engine::Component {
public:
    enum class GhostShadowType { Time, Distance };
    engine::Ref<engine::Transform> parent;  // of the copies; none: the top of the scene
    bool isOpen = false;
    GhostShadowType shadowType = GhostShadowType::Time;
    int shadowTypeInt = 0;        // decides about `shadowType` in `Open`
    bool isEveryNewMesh = false;  // else old copies show their old pose again
    bool isFirstCreate = true;
    float nextCreateIntervalTime = 0.1f;
    float lifeTime = 0.3f;
    float intervalDis = 0.2f;
    float destroyTime = 20;  // unused copies are kept that long
    float scaleFactor = 1;
    bool isAddCharacterAlphaCtrl = false;
    std::string mainColorName = "_Color", shaderName;
    bool isNeedAlterAlpha = true;
    float alpha = 0;  // 0 to 255; 0: as the material has it
    float lightIntensity = -1;

    void Open();
    void Close() { isOpen = false; }
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    struct ShadowData {
        engine::Ref<engine::SceneObject> go;
        engine::Ref<engine::Mesh> baked;
        engine::Ref<CharacterAlphaCtrl> characterAlphaCtrl;
        bool isSkinnedMesh = false, isUse = false;
        bool fades = false;  // had both switches when it was made
        double hideTime = 0, overDestoryTime = 0;
    };
    void CreateMesh();
    ShadowData& Choose(bool skinned, const std::function<void(ShadowData&)>& make);
    void Place(ShadowData& shadow, engine::Transform& source);
    static void Recycle(ShadowData& shadow);
    static void Dispose(ShadowData& shadow);
    double lastCreateTime = 0;
    engine::vec3 lastPos{0};
    std::vector<engine::Ref<engine::MeshRenderer>> meshFilters;
    std::vector<engine::Ref<engine::SkinnedMeshRenderer>> skinnedMeshRenderers;
    std::vector<ShadowData> shadowDatas;
};

/// Destroys its object at a time that the template sets, unless it belongs to a `GhostShadow`.
class GhostShadowItem final : public engine::Component {
public:
    bool isStart = false;
    float overTime = 0;  // in game time
    engine::Ref<GhostShadow> ghostShadow;
    void EachFrame(float seconds) override;
};

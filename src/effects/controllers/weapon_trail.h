#pragma once
#include <string>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/trail_renderer.h"
#include "engine/scene/scene_object.h"

/// The ribbon that a blade sweeps: two points on the weapon leave a history, and a smooth band is drawn through it. One
/// manager keeps the histories of all active trails side by side and works them out on all cores.
/// Example, in a template:
///     {"type": "XWeaponTrail", "PointStart": "Base", "PointEnd": "Tip", "MyMaterial": "effect/materials/slash.mat"}
class XWeaponTrail final : public engine::Component {
public:
    bool CheckDistance = false, UseWith2D = false;  // these four are kept for the content
    std::string SortingLayerName;
    int SortingOrder = 0;
    engine::Ref<engine::Transform> PointStart, PointEnd;
    int MaxFrame = 14;     // of history, 30 at most
    int Granularity = 60;  // samples along the ribbon, 120 at most
    engine::Color MyColor;
    engine::Ref<engine::Material> MyMaterial;
    int index = -1;  // its place in the manager

    void Activate() { Owner().SetActive(true); }
    void Deactivate() { Owner().SetActive(false); }
    void ResetInit() {}
    /// Shrinks towards the weapon, then hides itself. The named colour's alpha goes with it.
    void StopSmoothly(float fadeTime, const std::string& colorName = {}, float startAlpha = 0);
    /// Of the property that `StopSmoothly` named.
    void SetOperatorMaterialAlpha(engine::Color color);

    void WhenEnabled() override;
    void WhenDisabled() override;
};

class XWeaponTrailManager final : public engine::Component {
public:
    static constexpr int kMostFrames = 30, kMostSamples = 120;
    static XWeaponTrailManager* instance();
    static bool hasInstance() { return bool(m_Instance); }

    void Add(XWeaponTrail& trail);
    void Remove(XWeaponTrail& trail);
    void StopSmoothly(int slot, float fadeTime, const std::string& colorName, float startAlpha);
    void SetColor(int slot, engine::Color color);
    int Count() const { return int(m_Renderers.size()); }
    /// The band as it was drawn last, three points a sample: for tests and tools.
    const engine::Mesh* Ribbon(int slot) const;

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenEnded() override;

private:
    struct FrameData {
        engine::vec3 position{0}, normal{0};  // the blade's middle; from its base to its tip
        float distance = 0;                   // along the history, from the newest on
    };
    /// What the workers touch: only what is theirs.
    struct XWeaponTrailData {
        int maxFrame = 0, granularity = 0;
        float fadeT = 1, halfTrailWidth = 0;
        engine::vec3 base{0}, tip{0};
        FrameData frames[kMostFrames];
        void Advance();
        void Draw(engine::MeshData& mesh) const;
        FrameData At(float distance) const;
    };
    struct XWeaponTrainlRenderer {
        engine::Ref<XWeaponTrail> weaponTrail;
        engine::Ref<engine::Material> material;
        engine::Ref<engine::Mesh> mesh;
        bool isFading = false;
        float fadeElapsedime = 0, fadeTime = 1, fadeT = 1, startFadingAlpha = 0;
        std::string colorName;
    };
    void ApplyQueues();
    size_t Prepare();
    void Finish();
    void RemoveSlot(size_t slot);
    void Fade(XWeaponTrainlRenderer& renderer, float seconds);

    static inline engine::Ref<XWeaponTrailManager> m_Instance;
    std::vector<engine::Ref<XWeaponTrail>> m_XWeaponTrailToAdd;
    std::vector<int> m_XWeaponTrailToRemove;
    std::vector<XWeaponTrainlRenderer> m_Renderers;
    std::vector<XWeaponTrailData> m_Datas;
    std::vector<engine::Ref<engine::Mesh>> m_MeshPool;
    int work_ = 0;
};

/// A trail renderer on a pooled effect draws no streak from where the effect was before.
class TrailRendererHelper final : public engine::Component {
public:
    void WhenCreated() override;
    void WhenEnabled() override;

private:
    engine::Routine Restart();
    engine::Ref<engine::TrailRenderer> mTrail;
    float mTime = 0;
};

/// The same for all trails below it, with a delay before they draw.
class ResetTrailRendererPos final : public engine::Component {
public:
    float delay = 0;
    void WhenCreated() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void ClearAll(bool mayDraw);
    std::vector<engine::Ref<engine::TrailRenderer>> trailRenderers;
    double curTime = 0;
    bool isEnable = false;
};

/// Switches the weapon trails below it with itself.
class DiliezhanSkillCtrl final : public engine::Component {
public:
    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    std::vector<engine::Ref<XWeaponTrail>> xWeaponTrails;
};

#pragma once
#include <vector>

#include "effects/controllers/bone_names.h"
#include "engine/graphics/line_renderer.h"
#include "engine/particles/particle_system.h"

/// Lines between two places that move: bolts, arcs, and sparks at both ends. Each stands beside a line renderer, and
/// draws it anew each frame while both ends are there.
/// The effect view finds the ends (description key "zhangxinleiInfo": "start", "target").
class ZhangXinLeiBase : public engine::Component, public EffectBoneNames {
public:
    using vec3 = engine::vec3;
    engine::Ref<engine::Transform> start, target;
    float yOffset = 0;
    vec3 startOffsetPos{0}, targetOffsetPos{0};  // in the ends' own spaces
    int equipId = 0;                             // whose weapon bones are meant

    // --- of this frame ---
    engine::Ref<engine::LineRenderer> _lineRender;
    std::vector<vec3> _linePosList;
    vec3 startOffset{0}, targetOffset{0};  // in the ends' own spaces
    vec3 startPos{0}, targetPos{0};        // in the world

    virtual void OnSelfAwake();
    virtual void OnSelfOnEnable();
    virtual void OnSelfOnDisable() { start = target = nullptr; }
    virtual void OnSelfDestroy() { start = target = nullptr; }
    virtual void OnSelfUpdate();
    virtual void OnNullOver() {}
    virtual void CollectLinPos() {}
    virtual void SetLindRendererPos();

    void WhenCreated() final { OnSelfAwake(); }
    void WhenEnabled() final { OnSelfOnEnable(); }
    void WhenDisabled() final { OnSelfOnDisable(); }
    void WhenDestroyed() final { OnSelfDestroy(); }
    void EachFrame(float seconds) final;

protected:
    /// Drops ends that are hidden or gone; where the two are now.
    bool FindEnds();
    void ShowLine(bool shown);
};

/// A jagged bolt, new each frame.
class ZhangXinLei final : public ZhangXinLeiBase {
public:
    float detail = 1;        // what is moved less isn't split any more
    float displacement = 2;  // of the middle
    void CollectLinPos() override;

private:
    void CollectPos(vec3 a, vec3 b, float way);
};

/// An arc that bulges to one side.
class DeathMermaidCtrl final : public ZhangXinLeiBase {
public:
    vec3 centerOffsetPos{8, 0, 0};
    int segmentNum = 10;
    void CollectLinPos() override;
};

/// No line: objects at both ends.
class ZhangXinLei_Extra final : public ZhangXinLeiBase {
public:
    std::vector<engine::Ref<engine::Transform>> startParticleObjs, targetParticlesObjs;
    void OnSelfOnEnable() override;
    void OnSelfUpdate() override;

private:
    void ShowParts(bool shown);
};

/// A straight line from here to another object.
class DrawLineMgr final : public engine::Component {
public:
    engine::Ref<engine::LineRenderer> line;
    engine::Ref<engine::Transform> p1;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
};

/// One flickering line of distant lightning; `Effect_Lightning_a` sets its time.
class Effect_Lightning_b final : public engine::Component {
public:
    std::vector<engine::vec3> offsetV;  // how far each point jumps
    float CDTime = 1;                   // dark
    float prob = 0.5f;                  // that it shows itself
    float countingTime = 0;             // bright
    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    engine::Ref<engine::LineRenderer> lineRenderer;
    std::vector<engine::vec3> defPoss;
    float cd = 0, ct = 0;
};

/// Lets a group of them flash now and then.
class Effect_Lightning_a final : public engine::Component {
public:
    bool isAct = true;
    float CDTime = 1;        // dark; 0: the first flash stays
    float countingTime = 1;  // bright
    engine::Ref<engine::SceneObject> lightning;
    std::vector<engine::Ref<engine::ParticleSystem>> effects;
    std::vector<engine::Ref<Effect_Lightning_b>> lightnings;
    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    float cd = 0, ct = 0;
};

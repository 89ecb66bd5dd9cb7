#pragma once
#include <vector>

#include "effects/players/lightweight_particles.h"
#include "engine/graphics/renderer.h"

/// Components that effect artists put on their templates: which thing lies over which, pictures that scroll, parts that
/// show by chance. Effects on the interface have orders relative to 20000, see `UiSortingAnchor`.

/// An effect of order 20000 + k lies k above the order that scripts pass, which is that of its panel.
class UiSortingAnchor final : public engine::Component {
public:
    static constexpr int SORT_INDEX_BASE = 20000;
    int sortIndex = SORT_INDEX_BASE, offsetSortIndex = 0;
    bool isUseStartOrder = false;  // counts from the order that the renderer has
    bool isAllowCustom = false;
    engine::Ref<engine::Renderer> r;
    engine::Ref<LightweightParticleSystem> lps;

    void SetSortingOrder();
    void SetSortingOrder(int index);
    void WhenCreated() override;

private:
    void FindParts();
    int rStartOrder = 0, lpsStartOrder = 0, cacheSortIndex = 0;
    bool cacheIndex = false;
};

class CurveUvAnimation final : public engine::Component {
public:
    float fTilingX = 1, fTilingY = 1, fStartOffsetX = 0, fStartOffsetY = 0, fScrollSpeedX = 0, fScrollSpeedY = 0;
    float fDurationTime = 0;  // above 0 the speed follows `scrollCurve`
    engine::Curve scrollCurve = engine::Curve::Line(0, 0, 1, 1);
    float offsetX = 0, offsetY = 0;
    bool IsEnable() const { return isEnable; }
    void SetIsEnable(bool on);
    void UpdateFrame();
    void WhenCreated() override;
    void EachFrame(float seconds) override { UpdateFrame(); }

private:
    bool isEnable = true;
};

class NewRendererSortingingOrder final : public engine::Component {
public:
    bool isSingleRender = true;
    int m_ChangeSortingOrder = 0;
    void WhenCreated() override;
    void WhenEnabled() override { Shift(); }
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void Shift();
    struct Original {
        engine::Ref<engine::Renderer> renderer;
        int order = 0;
        bool known = false;
    };
    std::vector<Original> renderers;
    int curSortingOrder = 0;
};

/// Unloads assets with its object.
class ObjectDestroyer final : public engine::Component {
public:
    std::vector<engine::Ref<engine::Object>> objs;
    void WhenDestroyed() override;
};

class RandomShow final : public engine::Component {
public:
    struct showGroup {
        std::vector<engine::Ref<engine::SceneObject>> objs;
    };
    std::vector<showGroup> showList;
    int minShowNumPerBranch = 1, maxShowNumPerBranch = 1;
    void WhenEnabled() override;
    void WhenDisabled() override;
};

class RenderQueueView final : public engine::Component {
public:
    int _lastQueue = 3000, offetQueue = 1;
    void Init();
    void WhenStarted() override;

private:
    std::vector<engine::Ref<engine::Renderer>> _renderers;
};
class RenderQueueModifier final : public engine::Component {
public:
    int offetQueue = 1;
    std::vector<engine::Ref<engine::Renderer>> _renderers;
    void Init();
    void WhenCreated() override;
    void WhenStarted() override { Init(); }
};

/// A mark of the content.
class ReplaceEffectCtrl final : public engine::Component {
public:
    bool isRealSkill = false;
};

class ScaleCurve final : public engine::Component {
public:
    engine::Curve x, y, z;
    float constTime = 1, multi = 1, time = 0;
    void WhenEnabled() override { time = 0; }
    void EachFrame(float seconds) override;
};

class SortOrderChange final : public engine::Component {
public:
    int order = 0;
    std::vector<engine::Ref<engine::Renderer>> renderers;
    void FindAllRenderer();
    void WhenStarted() override;
    void WhenDestroyed() override { renderers.clear(); }
};

class UVAnimation final : public engine::Component {
public:
    bool pauseTimer = false;  // stands still with the game
    engine::vec2 uvDefaultTiling{1}, uvDefaultOffset{0}, uvOffsetSpeed{0};
    engine::Color matDefaultColor;
    bool bIsLoop = false;  // else it stops after one round
    void WhenCreated() override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    void Apply();
    engine::Ref<engine::Renderer> _renderer;
    engine::Ref<engine::Material> _mat;
    engine::vec2 m_offset{0}, m_tiling{1};
};

/*
 * Declares a timed player that keeps its shader values as tracks, one list per kind of value, next
 * to the property block they are written to. A track pairs the name of a shader property with a
 * first value and its curves or gradient; its SetValue gets the block by reference and the moment
 * as two floats. The player fills in the hooks of WaitAgaindUpdate for waiting, running and
 * ending. The config types at the end only hold data.
 */
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "effects/players/timed_player.h"
#include "engine/base/curve.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/renderer.h"

/// Plays the values of one renderer's shader along curves, and may turn the object to the camera. In a template:
///     {"type": "Framework.CustomPlayEffects", "m_LifeTime": 0.6, "m_Looping": false,
///      "allColor": [{"name": "_TintColor", "isOpen": true, "values": "ffc850:1.6 f0682a"}]}
namespace Framework {

class CustomPlayEffectsMateriaItem {
public:
    std::string name;  // of the shader's property
    bool appointInitValue = false;
    bool isOpen = false;
};
struct CustomPlayEffectsMaterialFloat : CustomPlayEffectsMateriaItem {
    float init = 0;
    engine::Curve values;
    void SetValue(engine::PropertyBlock& block, float loop, float running) const;
};
// SetValue is not virtual: this one hides that of the float track, and through a reference to the
// base the base's version would run, which knows no limit.
struct CustomPlayEffectsMaterialRange : CustomPlayEffectsMaterialFloat {
    engine::vec2 limit{0, 1};
    void SetValue(engine::PropertyBlock& block, float loop, float running) const;
};
struct CustomPlayEffectsMaterialVector : CustomPlayEffectsMateriaItem {
    engine::vec4 init{0};
    engine::Curve valuesX, valuesY, valuesZ, valuesW;
    void SetValue(engine::PropertyBlock& block, float loop, float running) const;
};
struct CustomPlayEffectsMaterialColor : CustomPlayEffectsMateriaItem {
    engine::Color init;
    engine::Gradient values;
    void SetValue(engine::PropertyBlock& block, float loop, float running) const;
};
struct CustomPlayEffectsMaterialTexture : CustomPlayEffectsMateriaItem {
    engine::vec2 offsetInit{0}, tilingInit{1};
    engine::Curve offsetValuesX, offsetValuesY, tilingValuesX, tilingValuesY;  // without keys: 0 and 1
    engine::vec2 randomOffsetInit{0};                                          // least and most
    // SetValue is const and can't change this, so a new value has to be set outside it, as in
    // Start, which is not const.
    engine::vec2 start{0};
    void Start();
    void SetValue(engine::PropertyBlock& block, float loop, float running) const;
};

class CustomPlayEffects final : public WaitAgaindUpdate {
public:
    enum class RendererMode { Mesh, Billboard, StretchedBillboard };
    engine::Ref<engine::Renderer> mRenderer;  // none: the one on this object
    // The lists hold tracks by value, so each kind needs its own: a range track put into allFloat
    // would be cut down to its float part and lose its limit.
    std::vector<CustomPlayEffectsMaterialFloat> allFloat;
    std::vector<CustomPlayEffectsMaterialRange> allRange;
    std::vector<CustomPlayEffectsMaterialVector> allVector;
    std::vector<CustomPlayEffectsMaterialColor> allColor;
    std::vector<CustomPlayEffectsMaterialTexture> allTexture;
    int m_SortingOrder = 0;
    RendererMode m_RendererMode = RendererMode::Mesh;
    float billboardRotation = 0;
    engine::vec3 stretchedBillboardAddRotation{90, 0, 0}, stretchedBillboardRotationAxis{1, 0, 0};
    bool isUI = false;
    int uiLayerMask = 0;
    bool isResetSortingOrder = false;  // stays one above its canvas

    RendererMode rendererMode() const { return m_RendererMode; }
    // Hands out the player's own block, not a copy; the reference is good only as long as the
    // player lives. Inside this class the bare name means this method, so the type is written with
    // engine::.
    engine::PropertyBlock& PropertyBlock() { return propertyBlock; }
    engine::Camera* GetCamera();
    void NowDisable();
    /// Holds the renderer to the order.
    void SetSortingOrder(int order);

    // These three are static: they can be called without a player and take what they need as
    // arguments.
    static engine::vec3 ProjectOnPlane(engine::vec3 v, engine::vec3 n);
    static engine::quat VectorRotation(engine::vec3 a, engine::vec3 b);
    static engine::quat AxisAlignedXZRotation(engine::vec3 xAxis, engine::vec3 zAxis);

    void OnStart() override;
    void AgainPlay() override;
    void Wait() override { ShowRenderer(false); }
    void EndWait() override;
    void Run() override;
    void End() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

private:
    void FindRenderer();
    void ShowRenderer(bool shown);
    void Face();
    void ApplyBlock();
    void ResetSortingOrder();
    engine::PropertyBlock propertyBlock;
    bool isStart = false, checking_ = false;
    double nextCheck_ = 0;
    int tmpSortingOrder = 0;
    engine::Ref<engine::Camera> uiCamera, mainCamera, minValueCamera;
};

/// What authoring tools offer for a shader; the players don't read it.
struct CustomPlayEffectsConfigItem {
    // The assignment kinds lie ten above the plain ones, as with Range 3 and RangeAssignment 13;
    // Texture has no such partner. As the numbers are written out, a new kind can go in without
    // shifting the others.
    enum class PropType {
        Color = 0,
        Vector = 1,
        Float = 2,
        Range = 3,
        Texture = 4,
        ColorAssignment = 10,
        VectorAssignment = 11,
        FloatAssignment = 12,
        RangeAssignment = 13
    };
    std::string name, displayName;
    PropType propType = PropType::Color;
    engine::vec2 rangeLimit{0, 1};
};
class CustomPlayEffectsConfigAsset final : public engine::Asset {
public:
    engine::Ref<engine::Shader> shader;
    std::vector<CustomPlayEffectsConfigItem> items;
};
}  // namespace Framework

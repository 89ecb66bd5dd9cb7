#pragma once
#include <string>
#include <vector>

#include "effects/controllers/weapon_trail.h"
#include "engine/base/curve.h"

/// A step of a fade: waits, then goes from one alpha to another.
struct MatAlphaOutData {
    float fadeStartTime = 0.8f;  // below 0: it never begins
    float fadeOutTime = 0.4f;
    float startAlpha = 0, endAlpha = 0;
    bool isUseCurAlphaAsStartAlpha = false;
    bool isAlpha255 = false;  // the two are given in 0..255
    float Start() const { return isAlpha255 ? startAlpha / 255 : startAlpha; }
    float End() const { return isAlpha255 ? endAlpha / 255 : endAlpha; }
};

/// Fades an effect's material after a while, once or in steps, whenever the effect is enabled.
class MatAlphaOut final : public engine::Component {
public:
    enum class MatAlphaOutType {
        ParticleSystem,
        XWeaponTrail,
        ParticleSystem_And_XWeaponTrail,
        MeshRenderer,
        MeshRenderer_ParticleSystem_And_XWeaponTrail
    };
    enum class MatColorNameType { _Color, _TintColor };
    float fadeStartTime = 0.8f, fadeOutTime = 0.4f;  // without steps
    MatAlphaOutType type = MatAlphaOutType::ParticleSystem;
    MatColorNameType matColorNameType = MatColorNameType::_Color;
    std::string matColorName;  // instead of that
    std::vector<MatAlphaOutData> matAlphaOutDatas;

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    struct MatData {
        engine::Ref<engine::Material> mat;
        engine::Ref<XWeaponTrail> xWeaponTrail;
        engine::Color originalColor;
        float curAlpha = 1, endAlpha = 0;
    };
    void Take(engine::Material* material, XWeaponTrail* trail = nullptr);
    void SetAll(float part);
    void NextStep();
    std::vector<MatData> matDatas;
    float curTime = 0, fadeCurTime = 0;
    bool isStartFadeOut = false, isOver = false, stepRuns_ = false;
    size_t curMatAlphaOutIndex = 0;
};

/// Colours as particles have them, which other things show: one, one of two, a gradient, or one between two gradients.
struct ColorRange {
    enum class Mode { Color, TwoColors, Gradient, TwoGradients };
    Mode mode = Mode::Color;
    engine::Gradient min, max;  // what has only one uses `max`
    /// `chance` chooses between the two.
    engine::Color Evaluate(float time, float chance) const;
};

/// Plays a gradient on a mesh's material once after each enabling.
class ColorCurveController final : public engine::Component {
public:
    std::string colorString = "_TintColor";
    float constTime = 1;
    ColorRange colorlerp;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;

private:
    engine::Ref<engine::Material> mat;
    float time = 0, chance_ = 0;
};

#include "effects/components/mat_alpha_out.h"

#include <algorithm>

#include "effects/parts.h"
#include "engine/base/random.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/particles/particle_system.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/convert_gradient.h"
#include "engine/script/describe.h"

using engine::Color;

// --- fades -----------------------------------------------------------------------------------------------------------

void MatAlphaOut::Take(engine::Material* material, XWeaponTrail* trail) {
    if (!material || !material->HasProperty(matColorName)) return;
    matDatas.push_back({material, trail, material->GetColor(matColorName)});
}
void MatAlphaOut::WhenCreated() {
    using Type = MatAlphaOutType;
    if (matColorName.empty()) matColorName = matColorNameType == MatColorNameType::_Color ? "_Color" : "_TintColor";
    bool all = type == Type::MeshRenderer_ParticleSystem_And_XWeaponTrail;
    bool both = all || type == Type::ParticleSystem_And_XWeaponTrail;
    auto* mesh = all || type == Type::MeshRenderer ? Owner().GetComponent<engine::MeshRenderer>() : nullptr;
    auto* particles = both || type == Type::ParticleSystem ? Owner().GetComponent<engine::ParticleSystem>() : nullptr;
    if (mesh)
        Take(mesh->OwnMaterial());
    else if (particles)
        Take(particles->OwnMaterial());
    if (!both && type != Type::XWeaponTrail) return;
    for (auto* trail : Owner().GetComponentsBelow<XWeaponTrail>()) {
        if (!trail->MyMaterial) continue;
        trail->MyMaterial = trail->MyMaterial->Copy();
        Take(trail->MyMaterial.Get(), trail);
    }
}
void MatAlphaOut::WhenEnabled() {
    isOver = stepRuns_ = false;
    curMatAlphaOutIndex = 0;
    for (MatData& data : matDatas) {
        if (data.mat) data.mat->SetColor(matColorName, data.originalColor);
        data.curAlpha = data.originalColor.a, data.endAlpha = 0;
        if (data.xWeaponTrail) data.xWeaponTrail->Activate();
    }
    curTime = fadeCurTime = 0;
    isStartFadeOut = true;
}
void MatAlphaOut::WhenDisabled() {
    for (MatData& data : matDatas) {
        if (data.mat) data.mat->SetColor(matColorName, data.originalColor);
        if (data.xWeaponTrail) data.xWeaponTrail->Deactivate(), data.xWeaponTrail->ResetInit();
    }
}
void MatAlphaOut::SetAll(float part) {
    for (MatData& data : matDatas) {
        Color c = data.originalColor;
        if (data.mat)
            data.mat->SetColor(matColorName, {c.r, c.g, c.b, engine::Lerp(data.curAlpha, data.endAlpha, part)});
    }
}
void MatAlphaOut::EachFrame(float seconds) {
    if (isOver) return;
    if (!matAlphaOutDatas.empty()) {
        stepRuns_ &= curMatAlphaOutIndex < matAlphaOutDatas.size();  // a script may have taken its step away
        if (!stepRuns_) NextStep();
        if (!stepRuns_) return;
    }
    bool steps = !matAlphaOutDatas.empty();
    float start = steps ? matAlphaOutDatas[curMatAlphaOutIndex].fadeStartTime : fadeStartTime;
    float length = steps ? matAlphaOutDatas[curMatAlphaOutIndex].fadeOutTime : fadeOutTime;
    if (start < 0) return;
    curTime += seconds;
    if (curTime < start || (!steps && !isStartFadeOut)) return;
    fadeCurTime += seconds;
    bool through = length <= 0 || fadeCurTime >= length;
    SetAll(through ? 1 : fadeCurTime / length);
    if (!through) return;
    if (steps)
        stepRuns_ = false, ++curMatAlphaOutIndex;
    else
        isStartFadeOut = false, isOver = true;
}
void MatAlphaOut::NextStep() {
    curTime = fadeCurTime = 0;
    if (curMatAlphaOutIndex >= matAlphaOutDatas.size()) {
        isOver = true;
        return;
    }
    const MatAlphaOutData& step = matAlphaOutDatas[curMatAlphaOutIndex];
    for (MatData& data : matDatas) {
        data.endAlpha = step.End();
        if (!step.isUseCurAlphaAsStartAlpha) data.curAlpha = step.Start();
    }
    stepRuns_ = true;
}

// --- gradients -------------------------------------------------------------------------------------------------------

Color ColorRange::Evaluate(float time, float chance) const {
    bool overTime = mode == Mode::Gradient || mode == Mode::TwoGradients;
    float t = overTime ? time : 0;
    Color b = max.Evaluate(t);
    if (mode == Mode::Color || mode == Mode::Gradient) return b;
    Color a = min.Evaluate(t);
    return {engine::Lerp(a.r, b.r, chance), engine::Lerp(a.g, b.g, chance), engine::Lerp(a.b, b.b, chance),
            engine::Lerp(a.a, b.a, chance)};
}
void ColorCurveController::WhenEnabled() {
    time = 0;
    chance_ = engine::TheRandom().Float();
}
void ColorCurveController::EachFrame(float seconds) {
    if (!mat)
        if (auto* renderer = Owner().GetComponent<engine::MeshRenderer>()) mat = renderer->OwnMaterial();
    if (!mat || time > constTime) return;
    time += seconds;
    mat->SetColor(colorString, colorlerp.Evaluate(constTime > 0 ? std::min(time / constTime, 1.0f) : 1, chance_));
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(MatAlphaOutData) {
    using T = MatAlphaOutData;
    type.Fields<&T::fadeStartTime, &T::fadeOutTime, &T::startAlpha, &T::endAlpha, &T::isUseCurAlphaAsStartAlpha,
                &T::isAlpha255>();
}
DESCRIBE(MatAlphaOut::MatAlphaOutType) {
    using Type = MatAlphaOut::MatAlphaOutType;
    type.Value("ParticleSystem", Type::ParticleSystem);
    type.Value("XWeaponTrail", Type::XWeaponTrail);
    type.Value("ParticleSystem_And_XWeaponTrail", Type::ParticleSystem_And_XWeaponTrail);
    type.Value("MeshRenderer", Type::MeshRenderer);
    type.Value("MeshRenderer_ParticleSystem_And_XWeaponTrail", Type::MeshRenderer_ParticleSystem_And_XWeaponTrail);
}
DESCRIBE(MatAlphaOut::MatColorNameType) {
    type.Value("_Color", MatAlphaOut::MatColorNameType::_Color);
    type.Value("_TintColor", MatAlphaOut::MatColorNameType::_TintColor);
}
DESCRIBE(MatAlphaOut) {
    using T = MatAlphaOut;
    type.Base<engine::Component>();
    type.Fields<&T::fadeStartTime, &T::fadeOutTime, &T::matColorNameType, &T::matColorName, &T::matAlphaOutDatas>();
    type.Field<&T::type>("MatAlphaOutType");
}
DESCRIBE(ColorRange::Mode) {
    type.Value("Color", ColorRange::Mode::Color);
    type.Value("TwoColors", ColorRange::Mode::TwoColors);
    type.Value("Gradient", ColorRange::Mode::Gradient);
    type.Value("TwoGradients", ColorRange::Mode::TwoGradients);
}
DESCRIBE(ColorRange) {
    type.Fields<&ColorRange::mode, &ColorRange::min, &ColorRange::max>();
}
DESCRIBE(ColorCurveController) {
    using T = ColorCurveController;
    type.Base<engine::Component>();
    type.Fields<&T::colorString, &T::constTime, &T::colorlerp>();
}

GROWS(MatAlphaOut::matAlphaOutDatas);
GROWS(MatAlphaOut::matDatas);

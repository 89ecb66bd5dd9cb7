/*
 * Turns passing time into curve values for shader properties, lights and transforms. A frame's
 * seconds enter at OnUpdate, which hands them to the method of the present phase; that one moves
 * the times on and calls Wait, EndWait, Run or End, where the players do their own work. Effect
 * players gather their values in one property block and pass it to the renderer, while light and
 * transform players write to their target in SetValue. AgainPlay has to set phase and times before
 * the first value is shown. Sorting orders are handled beside the clock, from a canvas or an added
 * offset.
 */
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "effects/players/custom_play_effects.h"
#include "effects/players/custom_players.h"
#include "engine/base/random.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/convert_gradient.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"

namespace Framework {
using engine::Color;
using engine::Curve;
using engine::quat;
using engine::TheRandom;
using engine::vec2;
using engine::vec3;
using engine::vec4;

static Color Times(Color a, Color b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}
// A curve without keys gives `without`: 0 where the result is added, 1 where it is a factor, so an
// empty curve leaves the initial value as it is.
static float At(const Curve& curve, float time, float without = 0) {
    return curve.keys.empty() ? without : curve.Evaluate(time);
}
static vec3 At(const Curve& x, const Curve& y, const Curve& z, float time, float without = 0) {
    return {At(x, time, without), At(y, time, without), At(z, time, without)};
}
static float Between(vec2 leastAndMost) {
    return TheRandom().Float(leastAndMost.x, leastAndMost.y);
}

// --- the clock -------------------------------------------------------------------------------------------------------

void WaitAgaindUpdate::OnUpdate(float seconds) {
    if (!isRun) return;
    // The first update without a phase just starts the player; the seconds of that frame are not
    // counted.
    if (funcEnum == FuncEnum::NULL_)
        OnStart();
    else
        func(seconds);
}
void WaitAgaindUpdate::func(float seconds) {
    switch (funcEnum) {
        case FuncEnum::UpdateWait:
            return UpdateWait(seconds);
        case FuncEnum::UpdateRun:
            return UpdateRun(seconds);
        case FuncEnum::UpdateAgain:
            return UpdateAgain(seconds);
        case FuncEnum::NULL_:
            return;
    }
}
// What exceeds the delay is carried into the run. With a delay of 0.5 and frames of 0.3, the
// second frame reaches 0.6, so both times begin at 0.1 and EndWait can show that moment in the
// same frame.
void WaitAgaindUpdate::UpdateWait(float seconds) {
    nowTime += seconds;
    if (nowTime == 0) allTime = 0;
    if (nowTime < m_Delay) return Wait();
    nowTime -= m_Delay;
    allTime = nowTime;
    // The phase changes before EndWait, because an override may call func, which would otherwise
    // come back here.
    funcEnum = FuncEnum::UpdateRun;
    EndWait();
}
// Run is called while the life time lasts; the update that reaches its end calls End, or nothing
// when looping. With a life time of 1, a step from 0.9 to 1.1 leaves 0.1 that already counts
// towards the pause.
void WaitAgaindUpdate::UpdateRun(float seconds) {
    nowTime += seconds;
    allTime = nowTime == 0 ? 0 : allTime + seconds;
    if (nowTime < m_LifeTime) return Run();
    nowTime -= m_LifeTime;
    if (nowTime == 0) allTime = 0;
    if (m_Looping)
        funcEnum = FuncEnum::UpdateAgain;
    else
        End();
}
// The loop time measures the pause here, while the running time is not moved on. The update that
// ends the pause changes the phase without calling Run; the next update does that, with the time
// left over added.
void WaitAgaindUpdate::UpdateAgain(float seconds) {
    nowTime += seconds;
    if (nowTime == 0) allTime = 0;
    if (nowTime < m_Interval) return;
    nowTime -= m_Interval;
    if (nowTime == 0) allTime = 0;
    funcEnum = FuncEnum::UpdateRun;
}
void WaitAgaindUpdate::AgainPlay() {
    isRun = true;
    funcEnum = FuncEnum::UpdateWait;
    SetTimeZero();
}
// With isRun off, OnUpdate returns at once until AgainPlay switches it on again.
void WaitAgaindUpdate::Stop() {
    isRun = false;
    funcEnum = FuncEnum::UpdateWait;
    SetTimeZero();
}
// The times go to zero before Run, so that the last call of Run works with the beginning of the
// curves and not with their end.
void WaitAgaindUpdate::End() {
    SetTimeZero();
    Run();
    isRun = false;
}

// --- shader values ---------------------------------------------------------------------------------------------------

void CustomPlayEffectsMaterialFloat::SetValue(engine::PropertyBlock& block, float, float running) const {
    // The curve is read in parts of the life time: with a life time of 2 and 3 seconds run, it is
    // asked for 1.5, and its wrap mode decides what that gives.
    block.SetFloat(name, init + At(values, running));
}
void CustomPlayEffectsMaterialRange::SetValue(engine::PropertyBlock& block, float, float running) const {
    // The lower limit is applied last. With limits 0 and 1, an init of 0.8 and a curve value of
    // 0.5 make 1.3, which is set as 1.
    block.SetFloat(name, std::max(std::min(init + At(values, running), limit.y), limit.x));
}
void CustomPlayEffectsMaterialVector::SetValue(engine::PropertyBlock& block, float, float running) const {
    block.SetVector(name, init + vec4(At(valuesX, valuesY, valuesZ, running), At(valuesW, running)));
}
// Unlike the other values, a colour follows the loop time, so its gradient begins anew with each
// loop. It multiplies the initial colour: a white, opaque gradient changes nothing.
void CustomPlayEffectsMaterialColor::SetValue(engine::PropertyBlock& block, float loop, float) const {
    using engine::gpu::LinearToSrgb;
    Color start{LinearToSrgb(init.r), LinearToSrgb(init.g), LinearToSrgb(init.b), init.a};  // colours are drawn linear
    block.SetColor(name, Times(start, values.Evaluate(loop)));
}
// Drawn once per AgainPlay and then kept, so the random offset stays the same through the loops of
// one play.
void CustomPlayEffectsMaterialTexture::Start() {
    start.x = Between(randomOffsetInit), start.y = Between(randomOffsetInit);
}
// Tiling goes into x and y, offset into z and w. The tiling curves are factors and the offset
// curves are added, hence the different values for empty curves.
void CustomPlayEffectsMaterialTexture::SetValue(engine::PropertyBlock& block, float, float running) const {
    block.SetVector(
        name + "_ST",
        {tilingInit.x * At(tilingValuesX, running, 1), tilingInit.y * At(tilingValuesY, running, 1),
         start.x + At(offsetValuesX, running) + offsetInit.x, start.y + At(offsetValuesY, running) + offsetInit.y});
}

// A renderer that is already set is kept; otherwise the one on this object is taken. The other
// methods do nothing to the renderer as long as there is none.
void CustomPlayEffects::FindRenderer() {
    if (!mRenderer) mRenderer = Owner().GetComponent<engine::Renderer>();
}
void CustomPlayEffects::ShowRenderer(bool shown) {
    if (mRenderer) mRenderer->SetEnabled(shown);
}
void CustomPlayEffects::ApplyBlock() {
    if (mRenderer) mRenderer->SetValues(&propertyBlock);
}
void CustomPlayEffects::SetSortingOrder(int order) {
    m_SortingOrder = order;
    if (mRenderer) mRenderer->sortingOrder = order;
}
/// One check at a time: it goes on until there is a canvas.
void CustomPlayEffects::ResetSortingOrder() {
    checking_ = false;
    if (!isResetSortingOrder) return;
    // The nearest canvas above counts, and the effect is placed one order higher than it: under a
    // canvas of order 4 it gets 5.
    for (engine::SceneObject* above = Owner().Parent(); above; above = above->Parent())
        if (auto* canvas = above->GetComponent<engine::Canvas>()) return SetSortingOrder(canvas->SortingOrder() + 1);
    // Without a canvas the order from before the first reset is used, and EachFrame asks again
    // after 0.1 on the real-time clock, since the object may be hung below a canvas later.
    SetSortingOrder(tmpSortingOrder);
    checking_ = true;
    nextCheck_ = GetWorld().clock.realTime + 0.1;
}

// The first enabling goes through OnStart, which plays as well; later ones play again from the
// beginning. The order is looked up each time, because the object may have moved to another canvas
// while it was off.
void CustomPlayEffects::WhenEnabled() {
    if (isStart)
        AgainPlay();
    else
        OnStart();
    ResetSortingOrder();
}
// After the delay the clock stands still while the renderer is not visible, so an effect goes on
// where it was when it comes into view again.
void CustomPlayEffects::EachFrame(float seconds) {
    if (checking_ && GetWorld().clock.realTime >= nextCheck_) ResetSortingOrder();
    // The delay hides the renderer, and has to pass all the same.
    if (funcEnum == FuncEnum::UpdateWait || (mRenderer && mRenderer->Visible())) OnUpdate(seconds);
}
void CustomPlayEffects::OnStart() {
    FindRenderer();
    // The rest happens once; a later call does no more than look for the renderer.
    if (std::exchange(isStart, true)) return;
    // Has to be kept before ResetSortingOrder, which overwrites m_SortingOrder with the order
    // taken from a canvas.
    tmpSortingOrder = m_SortingOrder;
    SetSortingOrder(m_SortingOrder);
    ResetSortingOrder();
    AgainPlay();
}
void CustomPlayEffects::AgainPlay() {
    isRun = true;
    // Without a delay the wait is skipped, and the update at the end of this method sets the first
    // values right away.
    funcEnum = m_Delay > 0 ? FuncEnum::UpdateWait : FuncEnum::UpdateRun;
    SetTimeZero();
    FindRenderer();
    // With a delay the renderer is left alone here; EndWait shows it.
    if (m_Delay <= 0) ShowRenderer(true);
    // Has to come before OnUpdate, which may already write the texture offsets into the block.
    for (auto& item : allTexture) item.Start();
    OnUpdate(0);
}
void CustomPlayEffects::EndWait() {
    // The values are set before the renderer is shown, so that it does not appear with those of an
    // earlier play.
    UpdateRun(0);
    ShowRenderer(true);
}
void CustomPlayEffects::Run() {
    // Items whose isOpen was switched off meanwhile would otherwise stay in the block with their
    // old values.
    propertyBlock.Clear();
    Face();
    float loop = LoopPart(), running = RunningPart();
    auto set = [&](auto& items) {
        for (auto& item : items)
            if (item.isOpen) item.SetValue(propertyBlock, loop, running);
    };
    set(allFloat), set(allRange), set(allVector), set(allColor), set(allTexture);
    ApplyBlock();
}
// Puts the values back to the beginning and hides the renderer, also when a player that does not
// loop reaches the end of its life time.
void CustomPlayEffects::End() {
    SetTimeZero();
    Run();
    isRun = false;
    ShowRenderer(false);
}
// Calls func and not OnUpdate, so that it also works on a player that is no longer running. In the
// run phase this sets the values for time zero at once.
void CustomPlayEffects::NowDisable() {
    SetTimeZero();
    func(0);
}
void CustomPlayEffects::WhenDisabled() {
    NowDisable();
    End();
    // End has filled the block once more through Run, so it can be emptied only after it. The
    // renderer then keeps no values of this player.
    propertyBlock.Clear();
    ApplyBlock();
}
void CustomPlayEffects::WhenDestroyed() {
    End();
    propertyBlock.Clear();
    ApplyBlock();
}

// Turns the object towards the camera before the values are applied. Meshes keep their own
// rotation, and so does everything else while there is no camera.
void CustomPlayEffects::Face() {
    if (m_RendererMode == RendererMode::Mesh) return;
    engine::Camera* camera = GetCamera();
    if (!camera) return;
    auto& place = GetTransform();
    // A billboard takes over the camera's rotation, and billboardRotation turns it within the
    // picture plane.
    if (m_RendererMode == RendererMode::Billboard)
        return place.SetRotation(camera->GetTransform().Rotation() * engine::AngleAxis(billboardRotation, {0, 0, 1}));
    // A stretched billboard stays bound to an axis: the parent's forward direction, or z without a
    // parent. It turns about that axis until it faces the camera.
    vec3 axis = place.Parent() ? place.Parent()->Forward() : vec3(0, 0, 1);
    vec3 view = engine::Normalized(camera->GetTransform().Position() - place.Position());
    float along = glm::dot(axis, view);
    if (std::abs(along) >= 0.9999f) along = 0.9998f;
    // Splits the view into a part along the axis and the way across it. Axis (0, 0, 1) and view
    // (0.6, 0, 0.8) give the part (0, 0, 0.8), the way (0.6, 0, 0) and up (0, 0.48, 0). For a
    // negative `along` the part points against the axis, so the factors are swapped to keep up on
    // the same side.
    vec3 part = axis * along, way = view - part, up = along > 0 ? glm::cross(part, way) : glm::cross(way, part);
    place.SetRotation(engine::LookRotation(way, up) * engine::AngleAxis(180, {1, 0, 0}));
}
// For UI the order is: the camera found earlier, the world camera of the nearest canvas that has
// one, then a camera below the topmost object. If none fits, UI effects use the main camera like
// the others. The result may be null.
engine::Camera* CustomPlayEffects::GetCamera() {
    if (isUI) {
        if (uiCamera) return uiCamera.Get();
        for (engine::SceneObject* above = Owner().Parent(); above; above = above->Parent())
            if (auto* canvas = above->GetComponent<engine::Canvas>(); canvas && canvas->WorldCamera())
                return canvas->WorldCamera();
        engine::SceneObject* root = &Owner();
        while (root->Parent()) root = root->Parent();
        auto cameras = root->GetComponentsBelow<engine::Camera>();
        // Without a mask the object's own layer is wanted: layer 5 gives 1 << 5 = 32. A camera has
        // to draw every wanted layer, unless it is the sole one, which is taken whatever it draws.
        uint32_t wanted = uiLayerMask ? uint32_t(uiLayerMask) : 1u << Owner().Layer();
        for (auto* camera : cameras)
            if (cameras.size() == 1 || (uint32_t(camera->cullingMask) & wanted) == wanted)
                return (uiCamera = camera).Get();
    }
    if (!mainCamera) mainCamera = engine::Camera::Main();
    if (mainCamera) return mainCamera.Get();
    if (!minValueCamera) {
        auto& all = GetWorld().Get<engine::Rendering>().Cameras();
        // Takes the camera with the greatest depth, and of equal ones the first. It is kept and
        // used as long as there is no main camera.
        auto last = std::max_element(all.begin(), all.end(), [](auto* a, auto* b) { return a->depth < b->depth; });
        if (last != all.end()) minValueCamera = *last;
    }
    return minValueCamera.Get();
}

vec3 CustomPlayEffects::ProjectOnPlane(vec3 v, vec3 n) {
    return engine::ProjectOnPlane(v, n);
}
quat CustomPlayEffects::VectorRotation(vec3 a, vec3 b) {
    a = engine::Normalized(a), b = engine::Normalized(b);
    vec3 half = engine::Normalized(a + b), axis = glm::cross(a, half);
    return glm::normalize(quat(glm::dot(a, half), axis.x, axis.y, axis.z));
}
// Finds the quaternion from two columns of its rotation matrix, which have to be at right angles.
// From b = z² - x² and a = x·z follow e as its x, `part` as its z and g as its y. For the axes (0,
// 1, 0) and (1, 0, 0), b is 0 and a is 0.25, and all four parts become 0.5.
quat CustomPlayEffects::AxisAlignedXZRotation(vec3 xAxis, vec3 zAxis) {
    vec3 x = engine::Normalized(xAxis), z = engine::Normalized(zAxis);
    float b = (z.z - x.x) / 2, a = (z.x + x.z) / 4;
    float e = std::sqrt(std::max((std::sqrt(b * b + 4 * a * a) - b) / 2, 0.0f));
    // e is a divisor below, and so is g further down; where one of them is zero, the identity is
    // given instead.
    if (e == 0) return engine::identity;
    float part = a / e, g = (part * z.y / 2 + e * x.y / 2) / (e * e + part * part);
    if (g == 0) return engine::identity;
    return quat((z.x / 2 - e * part) / g, e, g, part);
}

// --- lights and places -----------------------------------------------------------------------------------------------

void ValuePlayer::WhenEnabled() {
    isStart = true;
    AgainPlay();
}
// The base begins with the wait even if the delay is 0. OnUpdate(0) then passes through UpdateWait
// and EndWait into the run, so the first value is set within this call, and the random offsets
// have to be drawn before it.
void ValuePlayer::AgainPlay() {
    WaitAgaindUpdate::AgainPlay();
    DrawChance();
    OnUpdate(0);
}
void ValuePlayer::EndWait() {
    // UpdateWait has already changed the phase, so this goes on with the run and not with the
    // wait.
    if (funcEnum != FuncEnum::NULL_) func(0);
}
// Rests on the values at the end of the curves, whereas Over goes back to those at their
// beginning.
void ValuePlayer::End() {
    SetValue(1, true);
    isRun = false;
    SetTimeZero();
}
void ValuePlayer::Over() {
    SetValue(0, true);
    isRun = false;
    SetTimeZero();
}

// The light is looked up when first needed, and without one nothing happens. Curves are added to
// range and intensity, but the gradient multiplies the colour.
void CustomPlayLight::SetValue(float time, bool) {
    if (!m_light) m_light = Owner().GetComponent<engine::Light>();
    engine::Light* light = m_light.Get();
    if (!light) return;
    if (isOpenRange) light->range = initRange + At(valuesRange, time);
    if (isOpenIntensity) light->intensity = initIntensity + At(valuesIntensity, time);
    if (isOpenColor) light->color = Times(initColor, valuesColor.Evaluate(time));
}

// Drawn anew by AgainPlay and kept through the loops, so the object does not jump between two
// frames.
void CustomPlayTransform::DrawChance() {
    randomPosition.x = Between(randomPositionX), randomPosition.y = Between(randomPositionY);
    randomPosition.z = Between(randomPositionZ);
    randomRotation.x = Between(randomRotationX), randomRotation.y = Between(randomRotationY);
    randomRotation.z = Between(randomRotationZ);
    randomScale.x = Between(randomScaleX), randomScale.y = Between(randomScaleY);
    randomScale.z = Between(randomScaleZ);
}
void CustomPlayTransform::SetValue(float time, bool isDisable) {
    auto& place = GetTransform();
    if (isOpenPosition)
        place.SetLocalPosition(randomPosition + initPosition +
                               At(valuesPositionX, valuesPositionY, valuesPositionZ, time));
    if (isOpenRotation) {
        quat start = engine::FromEuler(randomRotation + initRotation);
        auto* player = Owner().GetComponent<CustomPlayEffects>();
        // Face overwrites the rotation of billboards. A plain billboard therefore gets its turn
        // about z through billboardRotation, and a stretched one gets none from here.
        if (!player || player->rendererMode() == CustomPlayEffects::RendererMode::Mesh) {
            place.SetLocalRotation(start *
                                   engine::FromEuler(At(valuesRotationX, valuesRotationY, valuesRotationZ, time)));
        } else if (player->rendererMode() == CustomPlayEffects::RendererMode::Billboard) {
            player->billboardRotation =
                engine::ToEuler(start * engine::AngleAxis(At(valuesRotationZ, time), {0, 0, 1})).z;
            // At the end no further frame may apply the new angle, so the effect player is made to
            // set its values now; this also puts its clock to zero.
            if (isDisable) player->NowDisable();
        }
    }
    // The scale curves are factors: init 2 with a random 0.5 and a curve value of 0.5 gives 1.25.
    if (isOpenScale)
        place.SetLocalScale((randomScale + initScale) * At(valuesScaleX, valuesScaleY, valuesScaleZ, time, 1));
}

// --- sorting orders --------------------------------------------------------------------------------------------------

void RendererSortingOrder::Set(engine::Renderer& renderer, int order) {
    // An effect player writes its own m_SortingOrder to the renderer when it starts, so both have
    // to agree.
    if (auto* player = renderer.Owner().GetComponent<CustomPlayEffects>()) player->m_SortingOrder = order;
    renderer.sortingOrder = order;
}
// Renderers are looked up each frame, so those added later are moved too. The sum always starts
// from the remembered order: 3 with a change of 10 stays 13 and does not grow from frame to frame.
void RendererSortingOrder::EachFrame(float) {
    for (auto* renderer : Owner().GetComponentsBelow<engine::Renderer>()) {
        auto known = std::find_if(orderOriginallyItem.begin(), orderOriginallyItem.end(),
                                  [&](const Original& item) { return item.renderer == renderer; });
        if (known == orderOriginallyItem.end()) {
            auto* player = renderer->Owner().GetComponent<CustomPlayEffects>();
            orderOriginallyItem.push_back({renderer, player ? player->m_SortingOrder : renderer->sortingOrder});
            // push_back may move the items in memory, so the iterator has to be taken again.
            known = orderOriginallyItem.end() - 1;
        }
        Set(*renderer, known->order + m_ChangeSortingOrder);
    }
}
// Gives the remembered orders back to the renderers that still exist. The list is kept, so the
// next enabling starts from the same orders.
void RendererSortingOrder::WhenDisabled() {
    for (auto& item : orderOriginallyItem)
        if (item.renderer) Set(*item.renderer, item.order);
}

// --- descriptions ----------------------------------------------------------------------------------------------------

template <class T>
static void DescribeItem(engine::Describer<T>& type) {
    // The fields that the material items have in common; their own descriptions add the rest.
    type.template Fields<&T::name, &T::isOpen, &T::appointInitValue>();
}
DESCRIBE(CustomPlayEffectsMaterialFloat) {
    using T = CustomPlayEffectsMaterialFloat;
    DescribeItem(type);
    type.Fields<&T::init, &T::values>();
}
DESCRIBE(CustomPlayEffectsMaterialRange) {
    using T = CustomPlayEffectsMaterialRange;
    DescribeItem(type);
    type.Fields<&T::init, &T::values, &T::limit>();
}
DESCRIBE(CustomPlayEffectsMaterialVector) {
    using T = CustomPlayEffectsMaterialVector;
    DescribeItem(type);
    type.Fields<&T::init, &T::valuesX, &T::valuesY, &T::valuesZ, &T::valuesW>();
}
DESCRIBE(CustomPlayEffectsMaterialColor) {
    using T = CustomPlayEffectsMaterialColor;
    DescribeItem(type);
    type.Fields<&T::init, &T::values>();
}
// `start` is not listed, because Start draws it anew for each play.
DESCRIBE(CustomPlayEffectsMaterialTexture) {
    using T = CustomPlayEffectsMaterialTexture;
    DescribeItem(type);
    type.Fields<&T::offsetInit, &T::tilingInit, &T::offsetValuesX, &T::offsetValuesY, &T::tilingValuesX,
                &T::tilingValuesY, &T::randomOffsetInit>();
}
DESCRIBE(WaitAgaindUpdate) {
    using T = WaitAgaindUpdate;
    type.Base<engine::Component>();
    type.Fields<&T::m_Delay, &T::m_Interval, &T::m_LifeTime, &T::m_Looping>();
}
DESCRIBE(CustomPlayEffects::RendererMode) {
    using Mode = CustomPlayEffects::RendererMode;
    type.Value("Mesh", Mode::Mesh);
    type.Value("Billboard", Mode::Billboard);
    type.Value("StretchedBillboard", Mode::StretchedBillboard);
}
// Lists the settings; the property block, the cameras found and the state of the order checks come
// about while playing.
DESCRIBE(CustomPlayEffects) {
    using T = CustomPlayEffects;
    type.Base<WaitAgaindUpdate>();
    type.Fields<&T::mRenderer, &T::allFloat, &T::allRange, &T::allVector, &T::allColor, &T::allTexture,
                &T::m_SortingOrder, &T::m_RendererMode, &T::billboardRotation, &T::stretchedBillboardAddRotation,
                &T::stretchedBillboardRotationAxis, &T::isUI, &T::uiLayerMask, &T::isResetSortingOrder>();
}
DESCRIBE(CustomPlayEffectsConfigItem::PropType) {
    using Type = CustomPlayEffectsConfigItem::PropType;
    type.Value("Color", Type::Color);
    type.Value("Vector", Type::Vector);
    type.Value("Float", Type::Float);
    type.Value("Range", Type::Range);
    type.Value("Texture", Type::Texture);
    type.Value("ColorAssignment", Type::ColorAssignment);
    type.Value("VectorAssignment", Type::VectorAssignment);
    type.Value("FloatAssignment", Type::FloatAssignment);
    type.Value("RangeAssignment", Type::RangeAssignment);
}
DESCRIBE(CustomPlayEffectsConfigItem) {
    using T = CustomPlayEffectsConfigItem;
    type.Fields<&T::name, &T::displayName, &T::propType, &T::rangeLimit>();
}
DESCRIBE(CustomPlayEffectsConfigAsset) {
    type.Base<engine::Asset>();
    type.Fields<&CustomPlayEffectsConfigAsset::shader, &CustomPlayEffectsConfigAsset::items>();
}
DESCRIBE(CustomPlayLight) {
    using T = CustomPlayLight;
    type.Base<WaitAgaindUpdate>();
    type.Fields<&T::m_light, &T::isOpenRange, &T::initRange, &T::valuesRange, &T::isOpenIntensity, &T::initIntensity,
                &T::valuesIntensity, &T::isOpenColor, &T::initColor, &T::valuesColor>();
}
// The ranges are listed, but not the offsets drawn from them, which DrawChance replaces at each
// play.
DESCRIBE(CustomPlayTransform) {
    using T = CustomPlayTransform;
    type.Base<WaitAgaindUpdate>();
    type.Fields<&T::isOpenPosition, &T::initPosition, &T::valuesPositionX, &T::valuesPositionY, &T::valuesPositionZ,
                &T::randomPositionX, &T::randomPositionY, &T::randomPositionZ, &T::isOpenRotation, &T::initRotation,
                &T::valuesRotationX, &T::valuesRotationY, &T::valuesRotationZ, &T::randomRotationX, &T::randomRotationY,
                &T::randomRotationZ, &T::isOpenScale, &T::initScale, &T::valuesScaleX, &T::valuesScaleY,
                &T::valuesScaleZ, &T::randomScaleX, &T::randomScaleY, &T::randomScaleZ>();
}
DESCRIBE(RendererSortingOrder) {
    type.Base<engine::Component>();
    type.Fields<&RendererSortingOrder::m_ChangeSortingOrder>();
}
DESCRIBE(RendererSortingOrderOriginallyItem) {
    type.Base<engine::Component>();
    type.Fields<&RendererSortingOrderOriginallyItem::orderChangeSortingOrder>();
}
}  // namespace Framework

GROWS(Framework::CustomPlayEffects::allFloat);
GROWS(Framework::CustomPlayEffects::allRange);
GROWS(Framework::CustomPlayEffects::allVector);
GROWS(Framework::CustomPlayEffects::allColor);
GROWS(Framework::CustomPlayEffects::allTexture);
GROWS(Framework::RendererSortingOrder::orderOriginallyItem);

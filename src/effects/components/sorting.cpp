#include "effects/components/sorting.h"

#include <algorithm>

#include "core/game_log.h"
#include "effects/parts.h"
#include "engine/base/random.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::Show;
using engine::Renderer;
using engine::TheRandom;
using engine::vec2;
using engine::vec4;
using engine::gpu::Name;

static const Name kMainPlace{"_MainTex_ST"};  // scale, offset

static std::vector<engine::Ref<Renderer>> RenderersBelow(const engine::SceneObject& object, bool inactive = false) {
    std::vector<engine::Ref<Renderer>> all;
    for (auto* renderer : object.GetComponentsBelow<Renderer>(inactive)) all.push_back(renderer);
    return all;
}

// --- orders ----------------------------------------------------------------------------------------------------------

void UiSortingAnchor::WhenCreated() {
    auto begin = [&](int& own, int& start) {
        start = own;
        if (!isUseStartOrder) own = sortIndex;
        cacheSortIndex = sortIndex;
        cacheIndex = true;
    };
    if (!r) r = Owner().GetComponent<Renderer>();
    if (r && !cacheIndex) begin(r->sortingOrder, rStartOrder);
    if (!lps) lps = Owner().GetComponent<LightweightParticleSystem>();
    if (lps && !cacheIndex) begin(lps->sortingOrder, lpsStartOrder);
}
void UiSortingAnchor::FindParts() {
    if (!r && (r = Owner().GetComponent<Renderer>())) rStartOrder = r->sortingOrder;
    if (!lps && (lps = Owner().GetComponent<LightweightParticleSystem>())) lpsStartOrder = lps->sortingOrder;
}
void UiSortingAnchor::SetSortingOrder() {
    if (!r || !lps) WhenCreated();
    SetSortingOrder(sortIndex);
}
void UiSortingAnchor::SetSortingOrder(int index) {
    if (!std::exchange(cacheIndex, true)) cacheSortIndex = sortIndex;
    FindParts();
    if (cacheSortIndex < SORT_INDEX_BASE && !isUseStartOrder) return;
    auto place = [&](int& order, int start) {
        order = index + offsetSortIndex + (isUseStartOrder ? start : cacheSortIndex - SORT_INDEX_BASE);
        sortIndex = order;
    };
    if (r) place(r->sortingOrder, rStartOrder);
    if (lps) place(lps->sortingOrder, lpsStartOrder);
}

void NewRendererSortingingOrder::WhenCreated() {
    if (isSingleRender)
        renderers.push_back({Owner().GetComponent<Renderer>()});
    else
        for (auto& renderer : RenderersBelow(Owner())) renderers.push_back({renderer});
}
void NewRendererSortingingOrder::Shift() {
    curSortingOrder = m_ChangeSortingOrder;
    for (Original& item : renderers) {
        if (!item.renderer) continue;
        if (!std::exchange(item.known, true)) item.order = item.renderer->sortingOrder;
        item.renderer->sortingOrder = item.order + curSortingOrder;
    }
}
void NewRendererSortingingOrder::EachFrame(float) {
    if (m_ChangeSortingOrder != curSortingOrder) Shift();
}
void NewRendererSortingingOrder::WhenDisabled() {
    for (Original& item : renderers) {
        if (item.renderer && item.known) item.renderer->sortingOrder = item.order;
        if (isSingleRender) item.known = false;  // it may come back with another one
    }
}

void RenderQueueView::WhenStarted() {
    _renderers = RenderersBelow(Owner());
    Init();
}
void RenderQueueView::Init() {
    _lastQueue -= offetQueue;
    for (auto& renderer : _renderers)
        if (renderer) renderer->sortingOrder = _lastQueue;
}
void RenderQueueModifier::WhenCreated() {
    if (_renderers.empty()) _renderers = RenderersBelow(Owner());
}
void RenderQueueModifier::Init() {
    for (auto& renderer : _renderers)
        if (renderer) renderer->sortingOrder = offetQueue;
}
void SortOrderChange::FindAllRenderer() {
    renderers = RenderersBelow(Owner(), true);
    std::erase_if(renderers, [](auto& renderer) { return !renderer->SharedMaterial(); });
}
void SortOrderChange::WhenStarted() {
    for (auto& renderer : renderers)
        if (renderer) renderer->sortingOrder = order;
}

// --- pictures that scroll --------------------------------------------------------------------------------------------

template <class F>
static void EachOwnMaterial(const engine::SceneObject& object, F&& call) {
    if (auto* renderer = object.GetComponent<Renderer>())
        for (auto& material : renderer->OwnMaterials())
            if (material) call(*material);
}
void CurveUvAnimation::WhenCreated() {
    EachOwnMaterial(Owner(), [&](engine::Material& material) {
        vec4 place = material.GetVector(kMainPlace);
        material.SetVector(kMainPlace, {fTilingX, fTilingY, place.z, place.w});
    });
}
void CurveUvAnimation::SetIsEnable(bool on) {
    isEnable = on;
    if (on) SetEnabled(true);
}
void CurveUvAnimation::UpdateFrame() {
    if (!isEnable) return SetEnabled(false);
    if (fDurationTime < 0) return ZQ::Utility::GameLog::Log("'fDurationTime' is wrong!");
    auto& clock = GetWorld().clock;
    float way = fDurationTime == 0 ? clock.delta : scrollCurve.Evaluate(float(clock.realTime / double(fDurationTime)));
    offsetX += fScrollSpeedX * way, offsetY += fScrollSpeedY * way;
    EachOwnMaterial(Owner(), [&](engine::Material& material) {
        material.SetVector(kMainPlace, {fTilingX, fTilingY, fStartOffsetX + offsetX, fStartOffsetY + offsetY});
    });
}

void UVAnimation::WhenCreated() {
    _renderer = Owner().GetComponent<Renderer>();
    if (!_renderer) return SetEnabled(false);
    if (engine::Material* material = _renderer->OwnMaterial()) material->SetColor("_TintColor", matDefaultColor);
}
void UVAnimation::WhenStarted() {
    if (_renderer) _mat = _renderer->OwnMaterial();
    m_offset = uvDefaultOffset, m_tiling = uvDefaultTiling;
    Apply();
}
void UVAnimation::Apply() {
    if (_mat) _mat->SetVector(kMainPlace, vec4(m_tiling, m_offset));
}
void UVAnimation::EachFrame(float seconds) {
    if (uvOffsetSpeed == vec2(0)) return;
    float passed = pauseTimer ? seconds : GetWorld().clock.realDelta;
    for (int axis = 0; axis < 2; ++axis) {
        m_offset[axis] += uvOffsetSpeed[axis] * passed;
        if (std::abs(m_offset[axis]) <= 1) continue;
        if (bIsLoop)
            m_offset[axis] -= m_offset[axis] > 0 ? 1 : -1;
        else
            SetEnabled(false);
    }
    Apply();
}
void UVAnimation::WhenDestroyed() {
    engine::DestroyNow(_mat.Get());
}

// --- parts -----------------------------------------------------------------------------------------------------------

void ObjectDestroyer::WhenDestroyed() {
    for (auto& asset : objs) engine::Destroy(asset.Get());
    objs.clear();
}

void RandomShow::WhenEnabled() {
    if (minShowNumPerBranch > maxShowNumPerBranch) std::swap(minShowNumPerBranch, maxShowNumPerBranch);
    for (auto& group : showList) {
        int size = int(group.objs.size());
        if (size < minShowNumPerBranch || size == 0) continue;
        for (int left = TheRandom().Int(minShowNumPerBranch, std::min(size, maxShowNumPerBranch)); left > 0; --left)
            Show(group.objs[size_t(TheRandom().Int(0, size))], true);
    }
}
void RandomShow::WhenDisabled() {
    for (auto& group : showList)
        for (auto& object : group.objs) Show(object, false);
}

void ScaleCurve::EachFrame(float seconds) {
    time += seconds;
    float t = constTime > 0 ? time / constTime : 1;
    GetTransform().SetLocalScale(engine::vec3(x.Evaluate(t), y.Evaluate(t), z.Evaluate(t)) * multi);
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(UiSortingAnchor) {
    using T = UiSortingAnchor;
    type.Base<engine::Component>();
    type.Summary("Lays an effect over its panel.");
    type.Fields<&T::sortIndex, &T::offsetSortIndex, &T::isUseStartOrder, &T::isAllowCustom, &T::r, &T::lps>();
    type.Method<static_cast<void (T::*)()>(&T::SetSortingOrder)>("SetSortingOrder");
    type.Method<static_cast<void (T::*)(int)>(&T::SetSortingOrder)>("SetSortingOrder");
}
DESCRIBE(CurveUvAnimation) {
    using T = CurveUvAnimation;
    type.Base<engine::Component>();
    type.Fields<&T::fTilingX, &T::fTilingY, &T::fStartOffsetX, &T::fStartOffsetY, &T::fScrollSpeedX, &T::fScrollSpeedY,
                &T::fDurationTime, &T::scrollCurve>();
    type.SavedProperty<&T::IsEnable, &T::SetIsEnable>("isEnable");
    type.Methods<&T::UpdateFrame>();
}
DESCRIBE(NewRendererSortingingOrder) {
    using T = NewRendererSortingingOrder;
    type.Base<engine::Component>();
    type.Fields<&T::isSingleRender, &T::m_ChangeSortingOrder>();
}
DESCRIBE(ObjectDestroyer) {
    type.Base<engine::Component>();
    type.Fields<&ObjectDestroyer::objs>();
}
DESCRIBE(RandomShow::showGroup) {
    type.Fields<&RandomShow::showGroup::objs>();
}
DESCRIBE(RandomShow) {
    using T = RandomShow;
    type.Base<engine::Component>();
    type.Fields<&T::showList, &T::minShowNumPerBranch, &T::maxShowNumPerBranch>();
}
DESCRIBE(RenderQueueView) {
    type.Base<engine::Component>();
    type.Fields<&RenderQueueView::_lastQueue, &RenderQueueView::offetQueue>();
    type.Methods<&RenderQueueView::Init>();
}
DESCRIBE(RenderQueueModifier) {
    type.Base<engine::Component>();
    type.Fields<&RenderQueueModifier::offetQueue, &RenderQueueModifier::_renderers>();
    type.Methods<&RenderQueueModifier::Init>();
}
DESCRIBE(ReplaceEffectCtrl) {
    type.Base<engine::Component>();
    type.Fields<&ReplaceEffectCtrl::isRealSkill>();
}
DESCRIBE(ScaleCurve) {
    using T = ScaleCurve;
    type.Base<engine::Component>();
    type.Fields<&T::x, &T::y, &T::z, &T::constTime, &T::multi>();
}
DESCRIBE(SortOrderChange) {
    type.Base<engine::Component>();
    type.Fields<&SortOrderChange::order, &SortOrderChange::renderers>();
    type.Methods<&SortOrderChange::FindAllRenderer>();
}
DESCRIBE(UVAnimation) {
    using T = UVAnimation;
    type.Base<engine::Component>();
    type.Fields<&T::pauseTimer, &T::uvDefaultTiling, &T::uvDefaultOffset, &T::uvOffsetSpeed, &T::matDefaultColor,
                &T::bIsLoop>();
}

GROWS(NewRendererSortingingOrder::renderers);
GROWS(ObjectDestroyer::objs);
GROWS(RandomShow::showList);
GROWS(RenderQueueView::_renderers);
GROWS(RenderQueueModifier::_renderers);
GROWS(SortOrderChange::renderers);

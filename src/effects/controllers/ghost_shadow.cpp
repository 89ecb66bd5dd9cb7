#include "effects/controllers/ghost_shadow.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "effects/parts.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::Now;

void GhostShadow::WhenStarted() {
    for (auto* renderer : Owner().GetComponentsBelow<engine::MeshRenderer>()) meshFilters.push_back(renderer);
    for (auto* renderer : Owner().GetComponentsBelow<engine::SkinnedMeshRenderer>())
        skinnedMeshRenderers.push_back(renderer);
}
void GhostShadow::Open() {
    isOpen = isFirstCreate = true;
    lastPos = GetTransform().Position();
    lastCreateTime = Now(*this);
    shadowType = shadowTypeInt == 1 ? GhostShadowType::Distance : GhostShadowType::Time;
    for (ShadowData& shadow : shadowDatas)
        if (shadow.isUse) Recycle(shadow);
}
void GhostShadow::EachFrame(float) {
    double now = Now(*this);
    for (ShadowData& shadow : shadowDatas) {
        if (!shadow.isUse && now >= shadow.overDestoryTime)
            Dispose(shadow);
        else if (shadow.isUse && now >= shadow.hideTime)
            Recycle(shadow);
    }
    std::erase_if(shadowDatas, [](const ShadowData& shadow) { return !shadow.go; });
    if (!isOpen) return;
    engine::vec3 here = GetTransform().Position();
    bool due = shadowType == GhostShadowType::Time ? now - lastCreateTime >= double(nextCreateIntervalTime)
                                                   : glm::distance(here, lastPos) >= intervalDis;
    if (!isFirstCreate && !due) return;
    isFirstCreate = false;
    lastCreateTime = now, lastPos = here;
    CreateMesh();
}

/// A free copy of this kind, or a new one.
GhostShadow::ShadowData& GhostShadow::Choose(bool skinned, const std::function<void(ShadowData&)>& make) {
    if (!isEveryNewMesh)
        for (ShadowData& shadow : shadowDatas)
            if (!shadow.isUse && shadow.go && shadow.isSkinnedMesh == skinned) return shadow;
    ShadowData shadow;
    shadow.isSkinnedMesh = skinned;
    make(shadow);
    if (isAddCharacterAlphaCtrl) {
        auto* fade = shadow.go->GetOrAddComponent<CharacterAlphaCtrl>();
        fade->fadeOutTime = lifeTime;
        fade->mainColorName = mainColorName, fade->shaderName = shaderName;
        fade->isNeedAlterAlpha = isNeedAlterAlpha, fade->lightIntensity = lightIntensity;
        fade->UpdateParams(true);
    }
    shadow.characterAlphaCtrl = shadow.go->GetComponent<CharacterAlphaCtrl>();
    shadow.fades = isNeedAlterAlpha && isAddCharacterAlphaCtrl;
    shadow.go->SetActive(false);
    shadowDatas.push_back(std::move(shadow));
    return shadowDatas.back();
}
void GhostShadow::CreateMesh() {
    engine::SceneObject* under = parent ? &parent->Owner() : nullptr;
    for (auto& source : skinnedMeshRenderers) {
        if (!source || !source->GetMesh()) continue;
        ShadowData& shadow = Choose(true, [&](ShadowData& made) {
            made.baked = engine::Mesh::Make("afterimage");
            source->Bake(*made.baked);
            made.go = GetWorld().NewObject("afterimage", under);
            auto* renderer = made.go->AddComponent<engine::MeshRenderer>();
            renderer->SetMesh(made.baked.Get());
            renderer->SetSharedMaterials(source->SharedMaterials());
            renderer->castShadows = false;
        });
        Place(shadow, source->GetTransform());
    }
    for (auto& source : meshFilters) {
        if (!source) continue;
        ShadowData& shadow = Choose(false, [&](ShadowData& made) {
            made.go = engine::Instantiate(source->Owner(), under);
            if (auto* ghost = made.go->GetComponent<GhostShadow>()) ghost->SetEnabled(false);
        });
        Place(shadow, source->GetTransform());
    }
}
void GhostShadow::Place(ShadowData& shadow, engine::Transform& source) {
    shadow.go->SetLayer(Owner().Layer(), true);
    auto& place = shadow.go->GetTransform();
    place.SetLocalScale(source.LocalScale() * scaleFactor);
    place.SetPosition(source.Position());
    place.SetRotation(source.Rotation());
    if (shadow.isUse) return;
    shadow.go->SetActive(true);
    if (shadow.characterAlphaCtrl) {
        if (shadow.fades) shadow.characterAlphaCtrl->Open();
        if (alpha > 0) shadow.characterAlphaCtrl->SetAlpha(alpha);
    }
    shadow.isUse = true;
    shadow.hideTime = Now(*this) + double(lifeTime), shadow.overDestoryTime = Now(*this) + double(destroyTime);
}
void GhostShadow::Recycle(ShadowData& shadow) {
    if (shadow.characterAlphaCtrl && shadow.fades) shadow.characterAlphaCtrl->Close();
    effects::Show(shadow.go, false);
    shadow.isUse = false;
    shadow.hideTime = 0;
}
void GhostShadow::Dispose(ShadowData& shadow) {
    engine::Destroy(shadow.go.Get());
    engine::Destroy(shadow.baked.Get());
    shadow.go = nullptr;
}
void GhostShadow::WhenDisabled() {
    for (ShadowData& shadow : shadowDatas) Dispose(shadow);
    shadowDatas.clear();
}

void GhostShadowItem::EachFrame(float) {
    if (!isStart || Now(*this) < double(overTime)) return;
    isStart = false;
    if (!ghostShadow) engine::DestroyNow(&Owner());
}

DESCRIBE(GhostShadow::GhostShadowType) {
    type.Value("Time", GhostShadow::GhostShadowType::Time);
    type.Value("Distance", GhostShadow::GhostShadowType::Distance);
}
DESCRIBE(GhostShadow) {
    using T = GhostShadow;
    type.Base<engine::Component>();
    type.Summary("Leaves fading copies of its figure behind.");
    type.Fields<&T::parent, &T::isOpen, &T::shadowType, &T::shadowTypeInt, &T::isEveryNewMesh, &T::isFirstCreate,
                &T::nextCreateIntervalTime, &T::lifeTime, &T::intervalDis, &T::destroyTime, &T::scaleFactor,
                &T::isAddCharacterAlphaCtrl, &T::mainColorName, &T::shaderName, &T::isNeedAlterAlpha, &T::alpha,
                &T::lightIntensity>();
    type.Methods<&T::Open, &T::Close>();
}
DESCRIBE(GhostShadowItem) {
    type.Base<engine::Component>();
    type.Fields<&GhostShadowItem::isStart, &GhostShadowItem::overTime, &GhostShadowItem::ghostShadow>();
}

GROWS(GhostShadow::meshFilters);
GROWS(GhostShadow::skinnedMeshRenderers);
GROWS(GhostShadow::shadowDatas);

#pragma once
#include "engine/scene/component.h"

/// Says which part of a model a renderer is. Renderers without it are no part: fades and highlights pass them over.
class MeshRenderInfo final : public engine::Component {
public:
    enum class MeshRType { None, MainModel, Body, Head, Arm, Leg, Foot, Wing, Weapons, EquipEffect };
    MeshRType meshType = MeshRType::MainModel;

    /// Whether fades and highlights of the whole model change it.
    bool OfModel() const { return meshType != MeshRType::None && meshType != MeshRType::EquipEffect; }
    bool OfEquipEffect() const { return meshType == MeshRType::EquipEffect; }
};

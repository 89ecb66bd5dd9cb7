#pragma once
#include <vector>

#include "engine/graphics/renderer.h"

/// The renderers of a model by what their marker (MeshRenderInfo) says: enabled ones, on inactive objects, too. Those
/// without a marker are never dressed.
namespace ZQ::FwGame {

enum class ModelPart { Body, EquipEffect, Marked };  // its own looks; those of its equipment's effects; both
std::vector<engine::Ref<engine::Renderer>> RenderersOf(engine::SceneObject& model, ModelPart part);
/// Says of a template that didn't come whose it would have been.
void WarnOfMissing(const engine::SceneObject* figure, const std::string& path);
}  // namespace ZQ::FwGame

#include "presentation/model_renderers.h"

#include "effects/components/mesh_render_info.h"
#include "engine/base/log.h"
#include "engine/scene/scene_object.h"

namespace ZQ::FwGame {

void WarnOfMissing(const engine::SceneObject* figure, const std::string& path) {
    engine::Warn(
        "{}: \"{}\" can't be had, and the figure goes without it. Mend the number in its description, or make it",
        figure ? figure->Describe() : "a figure", path);
}

std::vector<engine::Ref<engine::Renderer>> RenderersOf(engine::SceneObject& model, ModelPart part) {
    std::vector<engine::Ref<engine::Renderer>> found;
    for (auto* renderer : model.GetComponentsBelow<engine::Renderer>(true)) {
        auto* info = renderer->Enabled() ? renderer->Owner().GetComponent<MeshRenderInfo>() : nullptr;
        if (info &&
            (part == ModelPart::EquipEffect ? info->OfEquipEffect()
                                            : info->OfModel() || (part == ModelPart::Marked && info->OfEquipEffect())))
            found.push_back(renderer);
    }
    return found;
}
}  // namespace ZQ::FwGame

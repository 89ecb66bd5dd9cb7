/*
 * Narrows a camera's draw items to those whose tag value equals that of one material, then puts
 * that material on all that remain; without a material it does nothing.
 */
#include "engine/graphics/replacement_shader.h"

#include "engine/script/describe.h"

namespace engine {

void ReplacementShader::Replace(std::vector<DrawItem>& items, size_t first) const {
    Material* wanted = material.Get();
    if (!wanted) return;
    const gpu::Name name{tag};
    const std::string value = tag.empty() ? "" : wanted->GetTag(name);
    auto away = [&](const DrawItem& item) {
        return !tag.empty() && (!item.material || item.material->GetTag(name) != value);
    };
    // This has to come before the loop below, which overwrites the materials that the tags are
    // read from.
    items.erase(std::remove_if(items.begin() + std::ptrdiff_t(first), items.end(), away), items.end());
    for (size_t i = first; i < items.size(); ++i) items[i].material = wanted, items[i].queue = -1;
}

DESCRIBE(ReplacementShader) {
    type.Base<Component>();
    type.Summary("Its camera draws everything with one material.");
    type.Fields<&ReplacementShader::material, &ReplacementShader::tag>();
}
}  // namespace engine

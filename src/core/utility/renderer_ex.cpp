/*
 * Edits the material list of a renderer and looks shaders up by name. A material edit fetches the
 * list, changes it locally and takes effect only when SetSharedMaterials hands it back. Shader
 * lookup asks the engine first, then the reserve that Init filled.
 */
#include "core/utility/renderer_ex.h"

#include <stdexcept>

#include "engine/scene/walked_collections.h"

void RendererEx::AddMaterial(engine::Renderer& renderer, engine::Material* material) {
    auto materials = renderer.SharedMaterials();
    materials.push_back(material);
    renderer.SetSharedMaterials(materials);
}

void RendererEx::RemoveMaterialAt(engine::Renderer& renderer, int32_t index) {
    auto materials = renderer.SharedMaterials();
    if (index < 0 || size_t(index) >= materials.size()) throw std::out_of_range("RemoveMaterialAt: index");
    materials.erase(materials.begin() + index);
    renderer.SetSharedMaterials(materials);
}

void RendererEx::RemoveMaterialByName(engine::Renderer& renderer, const std::string& name) {
    auto materials = renderer.SharedMaterials();
    // Empty slots never match and so keep their place. For "Wood" both "Wood" and "Wood
    // (Instance)" go.
    auto matches = [&](const engine::Ref<engine::Material>& material) {
        return material && (material->name == name || material->name == name + " (Instance)");
    };
    if (std::erase_if(materials, matches)) renderer.SetSharedMaterials(materials);
}

void RendererEx::ReplaceMaterial(engine::Renderer& renderer, int32_t index, engine::Material* material) {
    auto materials = renderer.SharedMaterials();
    // Must come before the cast below, which would turn -1 into a huge place and skip the
    // replacement without an error.
    if (index < 0) throw std::out_of_range("ReplaceMaterial: index");
    if (size_t(index) < materials.size()) materials[size_t(index)] = material;
    renderer.SetSharedMaterials(materials);
}

void Framework::ShaderEx::Init(engine::Bundle& bundle) {
    // A second call replaces the reserve of the first instead of adding to it.
    m_Shaders.clear();
    for (engine::Asset* asset : bundle.LoadAll(engine::TypeFor<engine::Shader>()))
        if (auto* shader = dynamic_cast<engine::Shader*>(asset)) m_Shaders.push_back(shader);
}

engine::Shader* Framework::ShaderEx::Find(const std::string& name) {
    if (engine::Shader* shader = engine::Shader::Find(name)) return shader;
    // If several shaders share the name, the one loaded first wins.
    for (const auto& shader : m_Shaders)
        if (shader && shader->name == name) return shader.Get();
    return nullptr;
}

GROWS(Framework::ShaderEx::m_Shaders);

#pragma once
#include <string>
#include <vector>

#include "engine/content/bundle.h"
#include "engine/graphics/renderer.h"

/// Changes to the list of materials that renderers share, and shaders by name.
/// Threads: main thread. Errors: std::out_of_range for a place outside the list; the renderer then keeps its materials.
class RendererEx {
public:
    static void AddMaterial(engine::Renderer& renderer, engine::Material* material);
    static void RemoveMaterialAt(engine::Renderer& renderer, int32_t index);
    /// Those of this name, and a renderer's own copies of them.
    static void RemoveMaterialByName(engine::Renderer& renderer, const std::string& name);
    /// A place behind the last one changes nothing.
    static void ReplaceMaterial(engine::Renderer& renderer, int32_t index, engine::Material* material);
};

namespace Framework {

class ShaderEx {
public:
    /// Takes the bundle's shaders as a reserve for names that nothing else answers.
    static void Init(engine::Bundle& bundle);
    static engine::Shader* Find(const std::string& name);

private:
    static inline std::vector<engine::Ref<engine::Shader>> m_Shaders;
};

}  // namespace Framework

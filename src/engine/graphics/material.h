#pragma once
#include <string>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/device/program.h"
#include "engine/graphics/texture.h"

/// A shader with its values. Several renderers share one; a change shows on all of them.
/// Property names that the shader doesn't declare are kept and may be read back; `HasProperty` asks the shader.
/// While it has a texture of its own at _NormalTex, the keyword _NormalTex_SET is on, and so for every other name: a
/// shader that declares the keyword saves itself reading a default.
/// Example:
///     Material* glass = Material::Make("Kalvo/Standard/SimplePBR");
///     glass->SetColor("_Color", {0.8f, 0.9f, 1, 0.4f});
///     glass->SetRenderQueue(3000);
namespace engine {

class Json;

/// A shader asset: a name that materials look up, and the compiled passes behind it.
class Shader : public Asset {
public:
    gpu::Shader* Gpu() const;  // the magenta stand-in when its file is broken
    /// By the name inside the file; none when no loaded file has it.
    static Shader* Find(const std::string& name);
};

class Material : public Asset {
public:
    Material() = default;
    static Material* Make(const std::string& shaderName);
    Material* Copy() const;                      // same name; owned by the caller
    void CopyValuesFrom(const Material& other);  // values and keywords, not the shader
    void CopyAllFrom(const Material& other);     // but for its name

    const std::string& ShaderName() const { return shaderName_; }
    void SetShader(const std::string& name);
    gpu::Shader& GpuShader() const;

    bool HasProperty(const std::string& name) const;
    float GetFloat(gpu::Name name) const;
    void SetFloat(gpu::Name name, float value) { values.SetFloat(name, value); }
    vec4 GetVector(gpu::Name name) const;
    void SetVector(gpu::Name name, vec4 value) { values.SetVector(name, value); }
    Color GetColor(gpu::Name name) const;
    void SetColor(gpu::Name name, Color value) { values.SetColor(name, {value.r, value.g, value.b, value.a}); }
    Texture* GetTexture(gpu::Name name) const;
    void SetTexture(gpu::Name name, Texture* texture);
    void EnableKeyword(gpu::Name keyword, bool on = true) { keywords.Set(keyword, on); }

    /// -1 for the shader's own.
    int RenderQueue() const;
    void SetRenderQueue(int queue) { queue_ = queue; }
    std::string GetTag(gpu::Name tag) const;  // the material's own first, then the shader's
    void SetTag(gpu::Name tag, const std::string& value);
    bool instancing = false;

    /// Whether its shader is there and this pass compiles with the keywords of now. What isn't there fails nothing: a
    /// pass that the shader doesn't have draws nothing.
    bool Works(int pass = 0);
    /// For who draws: textures are looked up anew, as they may have been changed or closed.
    const gpu::PropertyTable& ReadyValues();
    gpu::PropertyTable values;
    gpu::KeywordSet keywords;

    /// {"shader": "...", "values": {"_Color": [1,1,1,1], "_MainTex": "town/wall.png"}, "keywords": [], "queue": 3000}
    static Material* FromJson(const Json& json, const std::string& path);

private:
    std::string shaderName_;
    mutable gpu::Shader* shader_ = nullptr;
    mutable uint32_t world_ = 0;  // where it was found, see Graphics::gone
    int queue_ = -1;
    std::vector<std::pair<gpu::Name, Ref<Texture>>> textures_;
    std::vector<std::pair<gpu::Name, std::string>> tags_;
};

/// The same name, from a script: one that no shader reads is a slip of the pen, and told once.
const std::string& KnownValue(const std::string& name);
}  // namespace engine

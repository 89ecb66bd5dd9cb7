#include "engine/graphics/material.h"

#include <set>

#include "engine/base/log.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"

namespace engine {

gpu::Shader* Shader::Gpu() const {
    // Looked up on each call, so this asset keeps no device pointer that could go stale.
    auto& shaders = Graphics::Current().Shaders();
    gpu::Shader* found = shaders.Find(name);
    return found ? found : shaders.Fallback();
}

Shader* Shader::Find(const std::string& name) {
    if (!Graphics::Current().Shaders().Find(name)) return nullptr;
    // Asking twice for a name gives the same asset while its Ref holds; empty entries are skipped,
    // and then a new asset is added.
    static std::vector<Ref<Shader>> known;  // one asset for each name
    for (auto& shader : known)
        if (shader && shader->name == name) return shader.Get();
    auto* shader = new Shader;
    shader->name = name;
    known.push_back(shader);
    return shader;
}

// The name isn't checked here: a wrong one shows at the first GpuShader call, as a warning and the
// fallback.
Material* Material::Make(const std::string& shaderName) {
    auto* material = new Material;
    material->name = shaderName;
    material->SetShader(shaderName);
    return material;
}

Material* Material::Copy() const {
    auto* copy = new Material;
    copy->name = name;
    copy->CopyAllFrom(*this);
    return copy;
}
void Material::CopyAllFrom(const Material& other) {
    SetShader(other.shaderName_);
    queue_ = other.queue_;
    tags_ = other.tags_;
    instancing = other.instancing;
    CopyValuesFrom(other);
}

// ReadyValues keeps these three in step, so they are copied together. A texture id in values
// without its entry in textures_ would no longer be updated or removed there.
void Material::CopyValuesFrom(const Material& other) {
    values = other.values;
    keywords = other.keywords;
    textures_ = other.textures_;
}

// Values, keywords and textures stay as they are and apply to the new shader where its names
// match. The lookup waits for GpuShader.
void Material::SetShader(const std::string& name) {
    shaderName_ = name;
    shader_ = nullptr;
}

gpu::Shader& Material::GpuShader() const {
    // The pointer counts only while Graphics::gone is what it was at the lookup; after that the
    // name is looked up again. The fallback is kept in the same way, so a missing shader is warned
    // of once for each lookup and not at each draw.
    if (shader_ && world_ == Graphics::gone) return *shader_;
    auto& shaders = Graphics::Current().Shaders();
    world_ = Graphics::gone;
    shader_ = shaders.Find(shaderName_);
    if (!shader_) {
        Warn("{}: there is no shader \"{}\"{}; it is drawn in magenta", Describe(), shaderName_,
             DidYouMean(shaderName_, shaders.Names()));
        shader_ = shaders.Fallback();
    }
    return *shader_;
}

bool Material::Works(int pass) {
    gpu::Shader& shader = GpuShader();
    if (shader.IsStandIn()) return false;
    // Tested before Get, which therefore is asked only for passes that the shader has.
    if (pass < 0 || size_t(pass) >= shader.file().passes.size()) return true;
    ReadyValues();  // they are part of the choice among its programs
    return !shader.Get(pass, Graphics::Current().keywords, keywords).IsStandIn();
}

bool Material::HasProperty(const std::string& property) const {
    return GpuShader().file().Property(property) != nullptr;
}

float Material::GetFloat(gpu::Name property) const {
    // The material's own value hides the shader's default; once it is removed from values the
    // default shows again.
    return values.Has(property) ? values.GetFloat(property) : GpuShader().defaults().GetFloat(property);
}
vec4 Material::GetVector(gpu::Name property) const {
    return values.Has(property) ? values.GetVector(property) : GpuShader().defaults().GetVector(property);
}
Color Material::GetColor(gpu::Name property) const {
    vec4 v = GetVector(property);
    return {v.x, v.y, v.z, v.w};
}

// Finds only what SetTexture stored: it gives null where the shader's default applies, unlike
// GetFloat and GetVector.
Texture* Material::GetTexture(gpu::Name property) const {
    for (auto& [name, texture] : textures_)
        if (name == property) return texture.Get();
    return nullptr;
}
void Material::SetTexture(gpu::Name property, Texture* texture) {
    // A null texture keeps its entry instead of erasing it, as ReadyValues goes through these
    // entries to find the ids it must take out of values.
    for (auto& [name, held] : textures_) {
        if (name == property) return void(held = texture);
    }
    textures_.emplace_back(property, texture);
}

const gpu::PropertyTable& Material::ReadyValues() {
    auto tell = [&](gpu::Name property, bool set) { keywords.Set(property.text() + "_SET", set); };
    // Example: a texture newly set at _MainTex has an id that values lacks, so the id goes in and
    // _MainTex_SET goes on. The next call finds the same id and does nothing. Once the texture is
    // set to null the id is empty, so the value is removed and the keyword goes off.
    for (auto& [name, held] : textures_) {
        Texture* texture = held.Get();
        gpu::TextureId id = texture ? texture->Gpu() : gpu::TextureId();
        if (id) {
            if (values.GetTexture(name) != id) values.SetTexture(name, id), tell(name, true);
        } else if (values.Has(name)) {
            values.Remove(name), tell(name, false);  // the shader's default shows
        }
    }
    return values;
}

int Material::RenderQueue() const {
    return queue_ >= 0 ? queue_ : GpuShader().file().queue;
}
std::string Material::GetTag(gpu::Name tag) const {
    // An own tag wins even when its text is empty.
    for (auto& [name, value] : tags_)
        if (name == tag) return value;
    return GpuShader().file().Tag(tag).text();
}
void Material::SetTag(gpu::Name tag, const std::string& value) {
    for (auto& [name, held] : tags_) {
        if (name == tag) return void(held = value);
    }
    tags_.emplace_back(tag, value);
}

Material* Material::FromJson(const Json& json, const std::string& path) {
    auto* material = Make(json["shader"].Text("Kalvo/Standard/SimplePBR"));
    material->path = path;
    // "town/brick.old.json" becomes "brick.old". Without a slash rfind gives npos, and npos + 1 is
    // 0, so the whole path is taken; without a dot nothing is cut off.
    material->name = path.substr(path.rfind('/') + 1);
    material->name = material->name.substr(0, material->name.rfind('.'));
    World& world = World::Current();
    const gpu::ShaderFile& shader = material->GpuShader().file();
    static const std::vector<std::string> parts{"shader", "values", "keywords", "queue", "instancing", "comment"};
    for (auto& [key, value] : json.Members())
        if (std::ranges::find(parts, key) == parts.end())
            Warn("{}:{}: materials have no \"{}\"{}", path, value.line, key, DidYouMean(key, parts));
    // The names that the file may use: each property, for a texture also its _ST vector, and the
    // keywords of the shader and its passes. They serve the warnings only; an unknown name is set
    // all the same.
    std::vector<std::string> properties, keywords;
    for (auto& property : shader.properties) {
        properties.push_back(property.name.text());
        if (property.kind == gpu::ShaderProperty::Kind::Texture) properties.push_back(property.name.text() + "_ST");
    }
    for (gpu::Name keyword : shader.keywords) keywords.push_back(keyword.text());
    for (auto& pass : shader.passes)
        for (gpu::Name keyword : pass.keywords) keywords.push_back(keyword.text());
    bool known = !material->GpuShader().IsStandIn();  // else all of it is unknown, and said already
    for (auto& [key, value] : json["values"].Members()) {
        if (known && std::ranges::find(properties, key) == properties.end())
            Warn("{}:{}: the shader \"{}\" has no property \"{}\"{}", path, value.line, shader.name, key,
                 DidYouMean(key, properties));
        if (value.IsNumber()) {
            material->SetFloat(key, value.Float());
        } else if (value.IsArray()) {
            // A short list keeps the rest of 0, 0, 0, 1, so [1, 0.5] becomes 1, 0.5, 0, 1. Numbers
            // after the fourth are ignored.
            vec4 parts(0, 0, 0, 1);
            for (size_t i = 0; i < 4 && i < value.size(); ++i) parts[int(i)] = value[i].Float();
            auto* property = material->GpuShader().file().Property(key);
            if (property && property->kind == gpu::ShaderProperty::Kind::Color)
                material->values.SetColor(key, parts);
            else
                material->SetVector(key, parts);
        } else if (value.IsText()) {
            // Without a findAsset function the picture counts as not found. The cast relies on
            // findAsset giving back only the type it is asked for.
            auto* texture =
                world.findAsset ? static_cast<Texture*>(world.findAsset(value.Text(), TypeFor<Texture>())) : nullptr;
            if (!texture)
                Warn("{}:{}: there is no picture \"{}\"; the shader's own stands in", path, value.line, value.Text());
            material->SetTexture(key, texture);
        } else {
            Warn("{}:{}: \"{}\" wants a number, a list or a picture's path", path, value.line, key);
        }
    }
    for (const Json& keyword : json["keywords"]) {
        if (known && std::ranges::find(keywords, keyword.Text()) == keywords.end())
            Warn("{}:{}: the shader \"{}\" has no keyword \"{}\"{}", path, keyword.line, shader.name, keyword.Text(),
                 DidYouMean(keyword.Text(), keywords));
        material->EnableKeyword(keyword.Text());
    }
    // A missing "queue" gives -1, which RenderQueue reads as the shader's own; a missing
    // "instancing" takes over the shader's setting now.
    material->SetRenderQueue(int(json["queue"].Int(-1)));
    material->instancing = json["instancing"].Bool(material->GpuShader().file().instancing);
    return material;
}

DESCRIBE(Shader) {
    type.Base<Asset>();
    type.Statics<&Shader::Find>();
}
const std::string& KnownValue(const std::string& name) {
    static std::set<std::string, std::less<>> seen;  // known, or told
    // Entered before the search, so a name costs one walk through the shaders and at most one
    // warning, however often a script sets it.
    if (!seen.insert(name).second) return name;
    std::vector<std::string> all;
    gpu::Shaders& shaders = Graphics::Current().Shaders();
    for (const std::string& shader : shaders.Names()) {
        const gpu::ShaderFile& file = shaders.Find(shader)->file();
        if (file.Property(name) || shaders.Find(shader)->Names(name)) return name;
        for (auto& property : file.properties) all.push_back(property.name.text());
    }
    WarnScript(Print("no shader has a value \"{}\"{}", name, DidYouMean(name, all)));
    // The argument itself comes back, so the call can stand inside a setter's; the reference lives
    // no longer than the argument does.
    return name;
}
// The getters don't ask KnownValue, so reading an unknown name brings no warning.
static float GetMaterialFloat(Material& m, const std::string& name) {
    return m.GetFloat(name);
}
static void SetMaterialFloat(Material& m, const std::string& name, float value) {
    m.SetFloat(KnownValue(name), value);
}
static vec4 GetMaterialVector(Material& m, const std::string& name) {
    return m.GetVector(name);
}
static void SetMaterialVector(Material& m, const std::string& name, vec4 value) {
    m.SetVector(KnownValue(name), value);
}
static Color GetMaterialColor(Material& m, const std::string& name) {
    return m.GetColor(name);
}
static void SetMaterialColor(Material& m, const std::string& name, Color value) {
    m.SetColor(KnownValue(name), value);
}
static Texture* GetMaterialTexture(Material& m, const std::string& name) {
    return m.GetTexture(name);
}
static void SetMaterialTexture(Material& m, const std::string& name, Texture* value) {
    m.SetTexture(KnownValue(name), value);
}
// Keywords too are passed on without a check of the name.
static void SetMaterialKeyword(Material& m, const std::string& name, bool on) {
    m.EnableKeyword(name, on);
}
DESCRIBE(Material) {
    type.Base<Asset>();
    type.Summary("A shader with its values.");
    type.Property<&Material::ShaderName, &Material::SetShader>("shader");
    type.Property<&Material::RenderQueue, &Material::SetRenderQueue>("renderQueue");
    type.States<&Material::instancing>();
    type.Methods<&Material::HasProperty>();
    type.Method<&GetMaterialFloat>("GetFloat");
    type.Method<&SetMaterialFloat>("SetFloat");
    type.Method<&GetMaterialVector>("GetVector");
    type.Method<&SetMaterialVector>("SetVector");
    type.Method<&GetMaterialColor>("GetColor");
    type.Method<&SetMaterialColor>("SetColor");
    type.Method<&GetMaterialTexture>("GetTexture");
    type.Method<&SetMaterialTexture>("SetTexture");
    type.Method<&SetMaterialKeyword>("SetKeyword");
    type.Statics<&Material::Make>();
}
}  // namespace engine

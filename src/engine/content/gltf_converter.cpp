#include <tiny_gltf.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <map>
#include <numeric>
#include <set>
#include <stdexcept>

#include "engine/base/bytes.h"
#include "engine/base/json.h"
#include "engine/base/text.h"
#include "engine/content/clip_data.h"
#include "engine/content/converters.h"
#include "engine/content/mesh_optimizer.h"
#include "engine/content/picture_data.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/mesh_data.h"

/// glTF 2.0 to our own assets. glTF is right-handed with the model facing +z; ours is left-handed with the model facing
/// +z too, so x changes its sign: the model's right hand goes from -x to +x. Mirroring turns the front of every
/// triangle, and glTF shows fronts counter-clockwise where we show them clockwise: the corners are written in the other
/// order. glTF counts texture coordinates from a picture's upper edge, we from its lower one: v becomes 1 - v.
///
/// A file gives these assets. A kind with a single asset names it after the file, "tree.glb" holds the mesh "tree";
/// otherwise they keep their own names, made unique: "hero.glb:Sword".
///     model      JSON: {"nodes": [{"name", "parent" (a position, -1 for none), "position", "rotation" (x, y, z, w),
///                "scale", "mesh", "materials": [asset paths, one for each sub-mesh]}]}, parents before their children
///     mesh       MeshData; a skinned one has its bones' names, and its own node's placement doesn't matter
///     clip       ClipData, a single one under both names; the extras of an animation may hold "loop" and
///                "events": [{"time", "function", "text", "number"}]
///     material   JSON: {"color", "texture", "normalTexture", "metallicRoughnessTexture", "occlusionTexture",
///                "emissionTexture", "emission", "metallic", "roughness", "occlusion", "textureTransform" (scale and
///                offset), "alpha" ("opaque", "mask", "blend"), "cutoff", "doubleSided", "values", "keywords"}; the
///                last two come from the material's extras and are those of a .mat file
///     texture    embedded pictures; others are assets of their own
namespace engine {
namespace {

struct GltfFault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

template <class T>
const T& GltfPart(const std::vector<T>& list, int64_t index, const char* what) {
    if (index < 0 || static_cast<size_t>(index) >= list.size())
        throw GltfFault(Print("{} {} doesn't exist", what, index));
    return list[static_cast<size_t>(index)];
}

glm::vec3 Mirrored(glm::vec3 v) {
    return {-v.x, v.y, v.z};
}
glm::mat4 Mirrored(const glm::mat4& m) {
    auto out = m;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            if ((i == 0) != (j == 0)) out[i][j] = -m[i][j];
    return out;
}

Json Numbers(std::initializer_list<double> numbers) {
    Json::Array list;
    for (double number : numbers) list.emplace_back(std::round(number * 1e6) / 1e6 + 0.0);  // never -0
    return list;
}

/// The vertices of one primitive before they join their mesh.
struct GltfPiece {
    MeshData mesh;
    bool bumpy = false;  // its material has a normal map
};

class GltfFile {
public:
    GltfFile(ConvertJob& owner) : job_(owner) {}
    void Convert();

private:
    void Load();
    std::vector<float> Floats(int accessor, size_t width) const;
    std::vector<uint32_t> Indices(int accessor) const;
    void ReadComponents(int bufferView, uint64_t offset, int componentType, bool normalized, size_t width, size_t count,
                        float* out, const std::vector<uint32_t>* places) const;
    template <class V>
    void Vertices(const tinygltf::Primitive& part, const char* name, std::vector<V>& out, size_t count) const;

    void NameNodes();
    std::vector<std::string> Names(const char* what, const std::vector<std::string>& own) const;
    std::string PathOf(int node) const;

    void Pictures();
    void Materials();
    void TextureTransform(const tinygltf::Material& material, Json& json);
    void Meshes();
    void Clips();
    void Model();
    std::string TexturePath(int texture);
    bool IsPictured(const tinygltf::Material& material);
    MeshData ReadMeshOf(const tinygltf::Mesh& source, const tinygltf::Skin* skin) const;
    GltfPiece ReadPrimitive(const tinygltf::Primitive& part, const tinygltf::Mesh& source, size_t bones) const;
    std::vector<glm::vec4> ReadColours(const tinygltf::Primitive& part, size_t count) const;
    std::vector<BoneWeights> ReadBoneWeights(const tinygltf::Primitive& part, const std::string& mesh, size_t count,
                                             size_t bones) const;
    BlendShape ReadBlendShape(const std::map<std::string, int>& deltas, std::string name, size_t count) const;
    std::vector<uint32_t> ReadTriangles(const tinygltf::Primitive& part, const std::string& mesh, size_t count) const;
    void ReadCurves(const tinygltf::Animation& animation, const tinygltf::AnimationChannel& channel,
                    const std::string& name, ClipData& clip) const;

    ConvertJob& job_;
    tinygltf::Model gltf_;
    std::vector<std::string> nodeNames_, materialNames_, pictureNames_;
    std::map<int, bool> pictured_;                          // by the image
    std::vector<int> parents_, order_;                      // order: parents before children, only what the scene shows
    std::map<std::pair<int, int>, std::string> meshNames_;  // of a mesh with a skin (or -1)
};

void GltfFile::Load() {
    tinygltf::TinyGLTF loader;
    // Embedded pictures are kept as they are; separate ones are assets of their own.
    loader.SetImageLoader(
        [](tinygltf::Image* image, int, std::string*, std::string*, int, int, const unsigned char* bytes, int size,
           void*) {
            image->image.assign(bytes, bytes + size);
            return true;
        },
        nullptr);
    static constexpr auto normal =
        +[](const std::string& path) { return std::filesystem::path(path).lexically_normal().generic_string(); };
    loader.SetFsCallbacks(
        {[](const std::string& path, void* user) {
             auto* converter = ConverterOf(path);
             std::string content;
             return !(converter && converter->kind == "texture") &&
                    static_cast<ConvertJob*>(user)->ReadOther(path, content);
         },
         [](const std::string& path, void*) { return normal(path); },
         [](std::vector<unsigned char>* out, std::string*, const std::string& path, void* user) {
             std::string content;
             if (!static_cast<ConvertJob*>(user)->ReadOther(path, content)) return false;
             out->assign(content.begin(), content.end());
             return true;
         },
         [](std::string*, const std::string&, const std::vector<unsigned char>&, void*) { return false; }, &job_});
    auto folder = normal(std::filesystem::path(job_.path).parent_path().generic_string());
    std::string error, warning;
    bool binary = job_.bytes.starts_with("glTF");
    bool loaded = binary ? loader.LoadBinaryFromMemory(&gltf_, &error, &warning, BytesOf(job_.bytes).data(),
                                                       static_cast<unsigned>(job_.bytes.size()), folder)
                         : loader.LoadASCIIFromString(&gltf_, &error, &warning, job_.bytes.data(),
                                                      static_cast<unsigned>(job_.bytes.size()), folder);
    if (!loaded) throw GltfFault("can't be read as a glTF 2.0 file: " + std::string(Trim(error)));
    static const std::set<std::string> understood{"KHR_mesh_quantization", "KHR_texture_transform",
                                                  "KHR_materials_emissive_strength", "KHR_materials_unlit",
                                                  "KHR_lights_punctual"};
    for (auto& extension : gltf_.extensionsRequired)
        if (!understood.count(extension))
            throw GltfFault(Print("needs the extension {}, which isn't understood: export it without", extension));
}

void GltfFile::ReadComponents(int bufferView, uint64_t offset, int componentType, bool normalized, size_t width,
                              size_t count, float* out, const std::vector<uint32_t>* places) const {
    auto& view = GltfPart(gltf_.bufferViews, bufferView, "buffer view");
    auto& buffer = GltfPart(gltf_.buffers, view.buffer, "buffer").data;
    auto size = tinygltf::GetComponentSizeInBytes(static_cast<uint32_t>(componentType));
    if (size <= 0) throw GltfFault(Print("component type {} doesn't exist", componentType));
    uint64_t element = width * static_cast<uint64_t>(size),
             stride = view.byteStride && !places ? view.byteStride : element;
    uint64_t end = view.byteOffset + view.byteLength;
    if (count &&
        (end > buffer.size() || offset > view.byteLength || (count - 1) * stride + element > view.byteLength - offset))
        throw GltfFault("an accessor reaches beyond its buffer");
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* from = buffer.data() + view.byteOffset + offset + i * stride;
        float* to = out + (places ? (*places)[i] : i) * width;
        for (size_t c = 0; c < width; ++c, from += size) {
            auto read = [&]<class T>(T value) {
                std::memcpy(&value, from, sizeof value);
                if constexpr (std::is_integral_v<T>)
                    if (normalized)
                        return std::max(static_cast<float>(value) / static_cast<float>(std::numeric_limits<T>::max()),
                                        -1.0f);
                return static_cast<float>(value);
            };
            switch (componentType) {
                case TINYGLTF_COMPONENT_TYPE_BYTE:
                    to[c] = read(int8_t());
                    break;
                case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
                    to[c] = read(uint8_t());
                    break;
                case TINYGLTF_COMPONENT_TYPE_SHORT:
                    to[c] = read(int16_t());
                    break;
                case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
                    to[c] = read(uint16_t());
                    break;
                case TINYGLTF_COMPONENT_TYPE_FLOAT:
                    to[c] = read(float());
                    break;
                default:
                    throw GltfFault("numbers of this type belong into indices only");
            }
        }
    }
}

std::vector<float> GltfFile::Floats(int index, size_t width) const {
    auto& accessor = GltfPart(gltf_.accessors, index, "accessor");
    if (tinygltf::GetNumComponentsInType(static_cast<uint32_t>(accessor.type)) != static_cast<int>(width))
        throw GltfFault(Print("accessor {} doesn't have {} numbers an element", index, width));
    if (accessor.count > 100'000'000) throw GltfFault("an accessor is too long");
    std::vector<float> out(accessor.count * width);
    if (accessor.bufferView >= 0)
        ReadComponents(accessor.bufferView, accessor.byteOffset, accessor.componentType, accessor.normalized, width,
                       accessor.count, out.data(), nullptr);
    if (accessor.sparse.isSparse) {
        auto& sparse = accessor.sparse;
        auto count = static_cast<size_t>(std::max(sparse.count, 0));
        if (count > accessor.count) throw GltfFault("a sparse accessor replaces more than it has");
        std::vector<float> places(count);
        if (sparse.indices.componentType == TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT)
            throw GltfFault("a sparse accessor has 32-bit places, which aren't understood");
        ReadComponents(sparse.indices.bufferView, static_cast<uint64_t>(sparse.indices.byteOffset),
                       sparse.indices.componentType, false, 1, count, places.data(), nullptr);
        std::vector<uint32_t> order(places.begin(), places.end());
        for (auto place : order)
            if (place >= accessor.count) throw GltfFault("a sparse accessor reaches beyond its end");
        ReadComponents(sparse.values.bufferView, static_cast<uint64_t>(sparse.values.byteOffset),
                       accessor.componentType, accessor.normalized, width, count, out.data(), &order);
    }
    return out;
}

std::vector<uint32_t> GltfFile::Indices(int index) const {
    auto& accessor = GltfPart(gltf_.accessors, index, "accessor");
    if (accessor.componentType != TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT) {
        auto floats = Floats(index, 1);  // 16 bits are exact
        return {floats.begin(), floats.end()};
    }
    auto& view = GltfPart(gltf_.bufferViews, accessor.bufferView, "buffer view");
    auto& buffer = GltfPart(gltf_.buffers, view.buffer, "buffer").data;
    if (view.byteOffset + view.byteLength > buffer.size() || accessor.byteOffset > view.byteLength ||
        accessor.count > (view.byteLength - accessor.byteOffset) / 4)
        throw GltfFault("an accessor reaches beyond its buffer");
    std::vector<uint32_t> out(accessor.count);
    if (!out.empty()) std::memcpy(out.data(), buffer.data() + view.byteOffset + accessor.byteOffset, out.size() * 4);
    return out;
}

template <class V>
void GltfFile::Vertices(const tinygltf::Primitive& part, const char* name, std::vector<V>& out, size_t count) const {
    auto found = part.attributes.find(name);
    if (found == part.attributes.end()) return;
    size_t width = sizeof(V) / sizeof(float);
    auto floats = Floats(found->second, width);
    if (floats.size() != count * width) throw GltfFault(Print("{} has another length than POSITION", name));
    out.resize(count);
    if (count) std::memcpy(out.data(), floats.data(), floats.size() * sizeof(float));
}

/// A name in the file as a part of an asset's path.
static std::string Plain(const std::string& name) {
    return Replace(Replace(name, "/", "_"), ":", "_");
}

std::vector<std::string> GltfFile::Names(const char* what, const std::vector<std::string>& own) const {
    if (own.size() == 1) return {job_.Name()};
    std::vector<std::string> out;
    std::set<std::string> taken;
    for (size_t i = 0; i < own.size(); ++i) {
        auto name = own[i].empty() ? Print("{}{}", what, i) : Plain(own[i]);
        auto unique = name;
        for (int n = 1; !taken.insert(ToLower(unique)).second; ++n) unique = Print("{}_{}", name, n);
        out.push_back(unique);
    }
    return out;
}

void GltfFile::NameNodes() {
    std::vector<std::string> own;
    for (auto& node : gltf_.nodes) own.push_back(node.name);
    if (own.size() == 1)
        nodeNames_ = {own[0].empty() ? job_.Name() : own[0]};
    else
        nodeNames_ = Names("node", own);

    parents_.assign(gltf_.nodes.size(), -1);
    std::vector<int> roots;
    if (!gltf_.scenes.empty())
        roots = GltfPart(gltf_.scenes, std::max(gltf_.defaultScene, 0), "scene").nodes;
    else {
        std::set<int> children;
        for (auto& node : gltf_.nodes) children.insert(node.children.begin(), node.children.end());
        for (int i = 0; i < static_cast<int>(gltf_.nodes.size()); ++i)
            if (!children.count(i)) roots.push_back(i);
    }
    std::vector<bool> seen(gltf_.nodes.size());
    for (std::vector<int> open(roots.rbegin(), roots.rend()); !open.empty();) {
        int node = open.back();
        open.pop_back();
        auto& children = GltfPart(gltf_.nodes, node, "node").children;
        if (seen[static_cast<size_t>(node)])
            throw GltfFault(Print("node \"{}\" has two parents or is its own", nodeNames_[static_cast<size_t>(node)]));
        seen[static_cast<size_t>(node)] = true;
        order_.push_back(node);
        for (auto child = children.rbegin(); child != children.rend(); ++child) {
            GltfPart(gltf_.nodes, *child, "node");
            parents_[static_cast<size_t>(*child)] = node;
            open.push_back(*child);
        }
    }
}

std::string GltfFile::PathOf(int node) const {
    std::string path = nodeNames_[static_cast<size_t>(node)];
    while ((node = parents_[static_cast<size_t>(node)]) >= 0) path = nodeNames_[static_cast<size_t>(node)] + "/" + path;
    return path;
}

void GltfFile::Pictures() {
    std::vector<std::string> own;
    for (auto& image : gltf_.images)
        if (!image.image.empty()) own.push_back(image.name);
    auto names = Names("picture", own);
    std::set<int> linear;  // those that hold no colours
    for (auto& material : gltf_.materials)
        for (int texture : {material.normalTexture.index, material.occlusionTexture.index,
                            material.pbrMetallicRoughness.metallicRoughnessTexture.index})
            if (texture >= 0) linear.insert(GltfPart(gltf_.textures, texture, "texture").source);
    for (size_t i = 0, embedded = 0; i < gltf_.images.size(); ++i) {
        auto& image = gltf_.images[i];
        if (image.image.empty()) {
            pictureNames_.emplace_back();
            continue;
        }
        pictureNames_.push_back(names[embedded++]);
        image::PictureFile picture;
        std::string error;
        if (!image::ReadPictureFile(image.image, picture, error))
            throw GltfFault(Print("its picture \"{}\" {}", pictureNames_.back(), error));
        job_.Add({pictureNames_.back(),
                  "texture",
                  WritePicture(picture, linear.contains(int(i)) ? "{\"linear\": true}" : ""),
                  {}});
    }
}

std::string GltfFile::TexturePath(int texture) {
    if (texture < 0) return {};
    int source = GltfPart(gltf_.textures, texture, "texture").source;
    if (source < 0) return {};
    auto& image = GltfPart(gltf_.images, source, "image");
    if (!image.image.empty()) return job_.path + ":" + pictureNames_[static_cast<size_t>(source)];
    std::string uri;
    for (size_t i = 0; i < image.uri.size(); ++i) {
        int code = 0;
        if (image.uri[i] == '%' && i + 2 < image.uri.size() &&
            std::sscanf(image.uri.c_str() + i + 1, "%2x", reinterpret_cast<unsigned*>(&code)) == 1)
            uri += static_cast<char>(code), i += 2;
        else
            uri += image.uri[i];
    }
    return (std::filesystem::path(job_.path).parent_path() / uri).lexically_normal().generic_string();
}

/// Whether one would see its texture slip: it has holes, or its colours differ by more than a grain's.
bool GltfFile::IsPictured(const tinygltf::Material& material) {
    int texture = material.pbrMetallicRoughness.baseColorTexture.index;
    if (texture < 0) return false;
    if (material.alphaMode != "OPAQUE") return true;
    int source = GltfPart(gltf_.textures, texture, "texture").source;
    if (source < 0) return false;
    if (auto known = pictured_.find(source); known != pictured_.end()) return known->second;
    auto& image = GltfPart(gltf_.images, source, "image");
    std::string other, error;
    std::span<const uint8_t> file = image.image;
    if (file.empty() && job_.ReadOther(TexturePath(texture), other))
        file = {reinterpret_cast<const uint8_t*>(other.data()), other.size()};
    image::PictureFile picture;
    if (!image::ReadPictureFile(file, picture, error) || picture.wide) return pictured_[source] = true;
    const std::span<const uint8_t> pixels = picture.pixels.Span();
    double sum = 0, squares = 0, count = 0;
    for (size_t i = 0; i + 3 < pixels.size(); i += 4, ++count) {
        double bright = (pixels[i] + pixels[i + 1] + pixels[i + 2]) / 765.0;
        sum += bright, squares += bright * bright;
    }
    constexpr double kGrain = 0.05;
    return pictured_[source] = squares / count - sum * sum / (count * count) > kGrain * kGrain;
}

/// A value of an "extras" object as JSON; texts that are an asset's path are noted.
Json JsonExtra(const tinygltf::Value& value, std::vector<SourceReference>& references) {
    if (value.IsNumber()) return value.GetNumberAsDouble();
    if (value.IsString()) {
        auto text = value.Get<std::string>();
        if (text.find('.') != text.npos) references.push_back({text, "texture"});
        return text;
    }
    if (value.IsArray()) {
        Json::Array list;
        for (size_t i = 0; i < value.ArrayLen(); ++i) list.push_back(JsonExtra(value.Get(int(i)), references));
        return list;
    }
    if (!value.IsObject()) return value.IsBool() && value.Get<bool>();
    Json object = Json::Object();
    for (auto& key : value.Keys()) object.Set(key, JsonExtra(value.Get(key), references));
    return object;
}

/// Scale and offset of the colour's picture, seen from its lower edge.
void GltfFile::TextureTransform(const tinygltf::Material& material, Json& json) {
    auto find = [](const tinygltf::ExtensionMap& extensions) {
        auto found = extensions.find("KHR_texture_transform");
        return found == extensions.end() ? tinygltf::Value() : found->second;
    };
    auto numbers = [](const tinygltf::Value& transform, const char* key, float otherwise) {
        glm::vec2 out(otherwise);
        if (!transform.Has(key)) return out;
        for (int i = 0; i < 2; ++i) out[i] = float(transform.Get(key).Get(i).GetNumberAsDouble());
        return out;
    };
    auto moves = [&](const tinygltf::Value& transform) {
        return std::pair(numbers(transform, "scale", 1), numbers(transform, "offset", 0));
    };
    auto& surface = material.pbrMetallicRoughness;
    auto transform = find(surface.baseColorTexture.extensions);
    auto [scale, offset] = moves(transform);
    if (transform.Has("rotation") && transform.Get("rotation").GetNumberAsDouble() != 0)
        job_.Warning(0, Print("material \"{}\" turns its picture; that is left out: turn the texture coordinates",
                              material.name));
    for (auto* other : {&material.normalTexture.extensions, &surface.metallicRoughnessTexture.extensions,
                        &material.emissiveTexture.extensions, &material.occlusionTexture.extensions})
        if (other->contains("KHR_texture_transform") && moves(find(*other)) != std::pair(scale, offset))
            job_.Warning(0, Print("material \"{}\" places its pictures differently; all lie as the colour's does",
                                  material.name));
    if (scale != glm::vec2(1) || offset != glm::vec2(0))
        json.Set("textureTransform", Numbers({scale.x, scale.y, offset.x, 1 - scale.y - offset.y}));
}

void GltfFile::Materials() {
    std::vector<std::string> own;
    for (auto& material : gltf_.materials) own.push_back(material.name);
    materialNames_ = Names("material", own);
    for (size_t i = 0; i < gltf_.materials.size(); ++i) {
        auto& material = gltf_.materials[i];
        auto& surface = material.pbrMetallicRoughness;
        ConvertedAsset asset{materialNames_[i], "material", {}, {}};
        Json json;
        // Materials name colours as people pick them, glTF linear ones.
        auto srgb = [](double linear) { return double(gpu::LinearToSrgb(float(linear))); };
        if (auto& c = surface.baseColorFactor; c.size() == 4)
            json.Set("color", Numbers({srgb(c[0]), srgb(c[1]), srgb(c[2]), c[3]}));
        for (auto [key, texture] : {std::pair("texture", surface.baseColorTexture.index),
                                    {"normalTexture", material.normalTexture.index},
                                    {"metallicRoughnessTexture", surface.metallicRoughnessTexture.index},
                                    {"occlusionTexture", material.occlusionTexture.index},
                                    {"emissionTexture", material.emissiveTexture.index}})
            if (auto path = TexturePath(texture); !path.empty()) {
                json.Set(key, path);
                asset.references.push_back({path, "texture"});
            }
        if (auto& c = material.emissiveFactor; c.size() == 3 && c[0] + c[1] + c[2] > 0) {
            // A plain 1 would be no brighter than a white wall.
            double strength = 2;
            if (auto extension = material.extensions.find("KHR_materials_emissive_strength");
                extension != material.extensions.end() && extension->second.Has("emissiveStrength"))
                strength = extension->second.Get("emissiveStrength").GetNumberAsDouble();
            json.Set("emission", Numbers({srgb(c[0] * strength), srgb(c[1] * strength), srgb(c[2] * strength)}));
        }
        TextureTransform(material, json);
        json.Set("occlusion", material.occlusionTexture.index < 0 ? 0 : material.occlusionTexture.strength);
        for (auto* key : {"values", "keywords"})
            if (material.extras.Has(key)) json.Set(key, JsonExtra(material.extras.Get(key), asset.references));
        json.Set("metallic", surface.metallicFactor);
        json.Set("roughness", surface.roughnessFactor);
        json.Set("alpha", ToLower(material.alphaMode));
        json.Set("cutoff", material.alphaCutoff);
        json.Set("doubleSided", material.doubleSided);
        asset.bytes = json.Compact();
        job_.Add(std::move(asset));
    }
}

/// Puts the vertices into the order of `places`, each list that is there.
template <class T>
void Reorder(std::vector<T>& list, const std::vector<uint32_t>& places) {
    if (list.empty()) return;
    std::vector<T> out;
    out.reserve(places.size());
    for (auto place : places) out.push_back(list[place]);
    list = std::move(out);
}

void AddFlatNormals(MeshData& mesh) {
    auto places = mesh.indices;
    Reorder(mesh.positions, places), Reorder(mesh.uv0, places), Reorder(mesh.uv1, places), Reorder(mesh.uv2, places);
    Reorder(mesh.colours, places), Reorder(mesh.boneWeights, places);
    for (auto& shape : mesh.blendShapes)
        Reorder(shape.positions, places), Reorder(shape.normals, places), Reorder(shape.tangents, places);
    mesh.tangents.clear();
    std::iota(mesh.indices.begin(), mesh.indices.end(), 0u);
    mesh.normals.resize(mesh.positions.size());
    for (size_t i = 0; i + 2 < mesh.positions.size(); i += 3) {
        auto normal = glm::cross(mesh.positions[i + 1] - mesh.positions[i], mesh.positions[i + 2] - mesh.positions[i]);
        if (glm::length(normal) > 0) normal = glm::normalize(normal);
        for (size_t corner = 0; corner < 3; ++corner) mesh.normals[i + corner] = normal;
    }
}

/// Along the picture's rows on the surface; the bitangent points to the picture's upper edge.
void AddTangents(MeshData& mesh) {
    std::vector<glm::vec3> right(mesh.positions.size()), up(mesh.positions.size());
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        auto a = mesh.indices[i], b = mesh.indices[i + 1], c = mesh.indices[i + 2];
        auto ab = mesh.positions[b] - mesh.positions[a], ac = mesh.positions[c] - mesh.positions[a];
        auto uvB = mesh.uv0[b] - mesh.uv0[a], uvC = mesh.uv0[c] - mesh.uv0[a];
        float area = uvB.x * uvC.y - uvC.x * uvB.y;
        if (area == 0) continue;
        auto u = (ab * uvC.y - ac * uvB.y) / area, v = (ac * uvB.x - ab * uvC.x) / area;
        for (auto corner : {a, b, c}) right[corner] += u, up[corner] += v;
    }
    mesh.tangents.resize(mesh.positions.size());
    for (size_t i = 0; i < mesh.positions.size(); ++i) {
        auto normal = mesh.normals[i], tangent = right[i] - normal * glm::dot(normal, right[i]);
        if (glm::length(tangent) < 1e-12f)
            tangent = glm::cross(normal, std::abs(normal.y) < 0.9f ? glm::vec3(0, 1, 0) : glm::vec3(1, 0, 0));
        if (glm::length(tangent) > 0) tangent = glm::normalize(tangent);
        mesh.tangents[i] = {tangent, glm::dot(glm::cross(normal, tangent), up[i]) < 0 ? -1.0f : 1.0f};
    }
}

/// Ours are as people pick them, glTF's linear.
std::vector<glm::vec4> GltfFile::ReadColours(const tinygltf::Primitive& part, size_t count) const {
    std::vector<glm::vec4> colours;
    auto found = part.attributes.find("COLOR_0");
    if (found == part.attributes.end()) return colours;
    if (GltfPart(gltf_.accessors, found->second, "accessor").type == TINYGLTF_TYPE_VEC4) {
        Vertices(part, "COLOR_0", colours, count);
    } else {
        std::vector<glm::vec3> opaque;
        Vertices(part, "COLOR_0", opaque, count);
        for (auto& c : opaque) colours.emplace_back(c, 1.0f);
    }
    for (auto& c : colours)
        for (int i = 0; i < 3; ++i) c[i] = gpu::LinearToSrgb(c[i]);
    return colours;
}

/// The four strongest of up to eight.
std::vector<BoneWeights> GltfFile::ReadBoneWeights(const tinygltf::Primitive& part, const std::string& mesh,
                                                   size_t count, size_t bones) const {
    std::vector<std::array<std::pair<float, uint32_t>, 8>> all(count);
    for (int set = 0; set < 2; ++set) {
        std::vector<glm::vec4> joints, weights;
        Vertices(part, set ? "JOINTS_1" : "JOINTS_0", joints, count);
        Vertices(part, set ? "WEIGHTS_1" : "WEIGHTS_0", weights, count);
        for (size_t i = 0; i < std::min(joints.size(), weights.size()); ++i)
            for (int k = 0; k < 4; ++k)
                all[i][static_cast<size_t>(set * 4 + k)] = {weights[i][k], static_cast<uint32_t>(joints[i][k])};
    }
    std::vector<BoneWeights> strongest;
    for (auto& influences : all) {
        std::ranges::stable_sort(influences, std::greater(), [](auto& one) { return one.first; });
        BoneWeights out;
        float sum = 0;
        for (size_t k = 0; k < 4; ++k) sum += std::max(influences[k].first, 0.0f);
        for (size_t k = 0; k < 4; ++k) {
            if (influences[k].first <= 0) break;
            if (influences[k].second >= bones)
                throw GltfFault(Print("mesh \"{}\" is moved by joint {} of {}", mesh, influences[k].second, bones));
            out.bone[k] = static_cast<uint16_t>(influences[k].second), out.weight[k] = influences[k].first / sum;
        }
        if (sum <= 0) out.weight[0] = 1;
        strongest.push_back(out);
    }
    return strongest;
}

std::string ShapeName(const tinygltf::Mesh& mesh, size_t number) {
    if (mesh.extras.Has("targetNames"))
        if (auto& names = mesh.extras.Get("targetNames"); names.IsArray() && number < names.ArrayLen())
            if (auto& name = names.Get(static_cast<int>(number)); name.IsString() && !name.Get<std::string>().empty())
                return name.Get<std::string>();
    return Print("shape{}", number);
}

BlendShape GltfFile::ReadBlendShape(const std::map<std::string, int>& deltas, std::string name, size_t count) const {
    tinygltf::Primitive moved;
    moved.attributes = deltas;
    BlendShape shape;
    shape.name = std::move(name);
    Vertices(moved, "POSITION", shape.positions, count);
    Vertices(moved, "NORMAL", shape.normals, count);
    Vertices(moved, "TANGENT", shape.tangents, count);
    shape.positions.resize(count);
    for (auto* list : {&shape.positions, &shape.normals, &shape.tangents})
        for (auto& v : *list) v = Mirrored(v);
    return shape;
}

/// Lists, strips and fans as a list, wound our way.
std::vector<uint32_t> GltfFile::ReadTriangles(const tinygltf::Primitive& part, const std::string& mesh,
                                              size_t count) const {
    std::vector<uint32_t> corners, triangles;
    if (part.indices >= 0)
        corners = Indices(part.indices);
    else
        corners.resize(count), std::iota(corners.begin(), corners.end(), 0u);
    for (auto corner : corners)
        if (corner >= count) throw GltfFault(Print("mesh \"{}\" uses vertex {} of {}", mesh, corner, count));
    auto triangle = [&](size_t a, size_t b, size_t c) {
        for (auto i : {a, c, b}) triangles.push_back(corners[i]);
    };
    int mode = part.mode < 0 ? TINYGLTF_MODE_TRIANGLES : part.mode;
    if (mode == TINYGLTF_MODE_TRIANGLES)
        for (size_t i = 0; i + 2 < corners.size(); i += 3) triangle(i, i + 1, i + 2);
    else if (mode == TINYGLTF_MODE_TRIANGLE_STRIP)
        for (size_t i = 0; i + 2 < corners.size(); ++i) triangle(i, i + 1 + i % 2, i + 2 - i % 2);
    else if (mode == TINYGLTF_MODE_TRIANGLE_FAN)
        for (size_t i = 1; i + 1 < corners.size(); ++i) triangle(0, i, i + 1);
    return triangles;
}

GltfPiece GltfFile::ReadPrimitive(const tinygltf::Primitive& part, const tinygltf::Mesh& source, size_t bones) const {
    GltfPiece piece;
    auto& mesh = piece.mesh;
    auto position = part.attributes.find("POSITION");
    if (position == part.attributes.end())
        throw GltfFault(Print("mesh \"{}\" has a part without positions", source.name));
    auto count = GltfPart(gltf_.accessors, position->second, "accessor").count;
    Vertices(part, "POSITION", mesh.positions, count);
    Vertices(part, "NORMAL", mesh.normals, count);
    Vertices(part, "TANGENT", mesh.tangents, count);
    Vertices(part, "TEXCOORD_0", mesh.uv0, count);
    Vertices(part, "TEXCOORD_1", mesh.uv1, count);
    Vertices(part, "TEXCOORD_2", mesh.uv2, count);
    for (auto* uvs : {&mesh.uv0, &mesh.uv1, &mesh.uv2})
        for (auto& uv : *uvs) uv.y = 1 - uv.y;
    mesh.colours = ReadColours(part, count);
    if (bones) mesh.boneWeights = ReadBoneWeights(part, source.name, count, bones);
    for (size_t i = 0; i < part.targets.size(); ++i)
        mesh.blendShapes.push_back(ReadBlendShape(part.targets[i], ShapeName(source, i), count));
    mesh.indices = ReadTriangles(part, source.name, count);

    for (auto& v : mesh.positions) v = Mirrored(v);
    for (auto& v : mesh.normals) v = Mirrored(v);
    for (auto& v : mesh.tangents) v.x = -v.x, v.w = -v.w;
    if (part.material >= 0) piece.bumpy = GltfPart(gltf_.materials, part.material, "material").normalTexture.index >= 0;
    if (mesh.normals.empty()) AddFlatNormals(mesh);
    if (piece.bumpy && mesh.tangents.empty() && !mesh.uv0.empty()) AddTangents(mesh);
    mesh.subMeshes = {{0, static_cast<uint32_t>(mesh.indices.size()),
                       part.material >= 0 ? materialNames_[static_cast<size_t>(part.material)] : ""}};
    return piece;
}

/// Appends a list; one that only the other parts have is filled up with `missing`.
template <class T>
void AppendVertices(std::vector<T>& out, const std::vector<T>& more, size_t before, size_t added, T missing) {
    if (out.empty() && more.empty()) return;
    out.resize(before, missing);
    out.insert(out.end(), more.begin(), more.end());
    out.resize(before + added, missing);
}

MeshData GltfFile::ReadMeshOf(const tinygltf::Mesh& source, const tinygltf::Skin* skin) const {
    MeshData mesh;
    if (skin) {
        if (skin->joints.empty() || skin->joints.size() > 65535)
            throw GltfFault(Print("skin \"{}\" has {} joints", skin->name, skin->joints.size()));
        std::vector<float> poses;
        if (skin->inverseBindMatrices >= 0) poses = Floats(skin->inverseBindMatrices, 16);
        mesh.bindPoses.resize(skin->joints.size(), glm::mat4(1));
        if (!poses.empty()) {
            if (poses.size() < skin->joints.size() * 16)
                throw GltfFault(Print("skin \"{}\" has too few bind matrices", skin->name));
            for (size_t i = 0; i < mesh.bindPoses.size() * 16; ++i) mesh.bindPoses[i / 16][i / 4 % 4][i % 4] = poses[i];
        }
        for (auto& pose : mesh.bindPoses) pose = Mirrored(pose);
        for (int joint : skin->joints) mesh.boneNames.push_back(GltfPart(nodeNames_, joint, "joint"));
    }
    for (auto& part : source.primitives) {
        if (part.mode >= 0 && part.mode < TINYGLTF_MODE_TRIANGLES) {
            job_.Warning(0, Print("mesh \"{}\" has points or lines, which are left out", source.name));
            continue;
        }
        auto piece = ReadPrimitive(part, source, mesh.bindPoses.size()).mesh;
        auto before = mesh.positions.size(), added = piece.positions.size();
        mesh.positions.insert(mesh.positions.end(), piece.positions.begin(), piece.positions.end());
        AppendVertices(mesh.normals, piece.normals, before, added, glm::vec3(0, 1, 0));
        AppendVertices(mesh.tangents, piece.tangents, before, added, glm::vec4(1, 0, 0, 1));
        AppendVertices(mesh.uv0, piece.uv0, before, added, glm::vec2(0));
        AppendVertices(mesh.uv1, piece.uv1, before, added, glm::vec2(0));
        AppendVertices(mesh.uv2, piece.uv2, before, added, glm::vec2(0));
        AppendVertices(mesh.colours, piece.colours, before, added, glm::vec4(1));
        AppendVertices(mesh.boneWeights, piece.boneWeights, before, added, BoneWeights{});
        if (mesh.blendShapes.size() < piece.blendShapes.size()) mesh.blendShapes.resize(piece.blendShapes.size());
        for (size_t i = 0; i < mesh.blendShapes.size(); ++i) {
            static const BlendShape none;
            auto& shape = mesh.blendShapes[i];
            auto& more = i < piece.blendShapes.size() ? piece.blendShapes[i] : none;
            if (shape.name.empty()) shape.name = more.name;
            shape.positions.resize(before),
                shape.positions.insert(shape.positions.end(), more.positions.begin(), more.positions.end());
            shape.positions.resize(before + added);
            AppendVertices(shape.normals, more.normals, before, added, glm::vec3(0));
            AppendVertices(shape.tangents, more.tangents, before, added, glm::vec3(0));
        }
        auto part0 = piece.subMeshes[0];
        part0.firstIndex = static_cast<uint32_t>(mesh.indices.size());
        for (auto index : piece.indices) mesh.indices.push_back(index + static_cast<uint32_t>(before));
        mesh.subMeshes.push_back(part0);
    }
    if (!mesh.positions.empty()) mesh.boundsMin = mesh.boundsMax = mesh.positions[0];
    for (auto& v : mesh.positions)
        mesh.boundsMin = glm::min(mesh.boundsMin, v), mesh.boundsMax = glm::max(mesh.boundsMax, v);
    return mesh;
}

void GltfFile::Meshes() {
    std::vector<std::pair<int, int>> pairs;
    std::vector<std::string> own;
    auto add = [&](int mesh, int skin) {
        if (std::ranges::find(pairs, std::pair(mesh, skin)) != pairs.end()) return;
        pairs.emplace_back(mesh, skin);
        own.push_back(GltfPart(gltf_.meshes, mesh, "mesh").name);
    };
    for (int node : order_)
        if (auto& n = gltf_.nodes[static_cast<size_t>(node)]; n.mesh >= 0) add(n.mesh, n.skin);
    auto names = Names("mesh", own);
    for (size_t i = 0; i < pairs.size(); ++i) {
        meshNames_[pairs[i]] = names[i];
        auto* skin = pairs[i].second >= 0 ? &GltfPart(gltf_.skins, pairs[i].second, "skin") : nullptr;
        const tinygltf::Mesh& source = gltf_.meshes[static_cast<size_t>(pairs[i].first)];
        MeshData mesh = ReadMeshOf(source, skin);
        bool solid = !skin && std::ranges::all_of(source.primitives, [&](const tinygltf::Primitive& part) {
            if (part.material < 0) return true;
            auto& material = GltfPart(gltf_.materials, part.material, "material");
            return material.alphaMode == "OPAQUE" && !material.doubleSided;
        });
        bool pictured = std::ranges::any_of(source.primitives, [&](const tinygltf::Primitive& part) {
            return part.material >= 0 && IsPictured(GltfPart(gltf_.materials, part.material, "material"));
        });
        OptimizeMesh(mesh, {solid, pictured});
        job_.Add({names[i], "mesh", WriteMesh(mesh), {}});
    }
}

/// Places and turns in our axes.
void MirrorValues(ClipCurve& curve) {
    for (auto* list : {&curve.values, &curve.arrivals, &curve.departures})
        for (size_t at = 0; at < list->size(); at += curve.width) {
            if (curve.width == 4)
                (*list)[at + 1] *= -1, (*list)[at + 2] *= -1;
            else if (curve.property == "localPosition")
                (*list)[at] *= -1;
        }
}
/// q and -q are one rotation: the near one is taken, or the way between them leads around.
void TakeNearTurns(ClipCurve& curve, bool step) {
    for (size_t at = 4; at + 3 < curve.values.size(); at += 4) {
        float dot = 0;
        for (size_t c = 0; c < 4; ++c) dot += curve.values[at + c] * curve.values[at + c - 4];
        if (dot >= 0) continue;
        for (auto* list : {&curve.values, &curve.arrivals, &curve.departures})
            if (!list->empty() && !(step && list == &curve.departures))
                for (size_t c = 0; c < 4; ++c) (*list)[at + c] *= -1;
    }
}

/// One curve, or one for each blend shape of a mesh.
void GltfFile::ReadCurves(const tinygltf::Animation& animation, const tinygltf::AnimationChannel& channel,
                          const std::string& name, ClipData& clip) const {
    if (channel.target_node < 0) return;
    auto& node = GltfPart(gltf_.nodes, channel.target_node, "node");
    auto& sampler = GltfPart(animation.samplers, channel.sampler, "sampler");
    const bool cubic = sampler.interpolation == "CUBICSPLINE", step = sampler.interpolation == "STEP";
    ClipCurve curve;
    curve.path = PathOf(channel.target_node);
    curve.times = Floats(sampler.input, 1);
    std::vector<std::string> shapes;
    if (channel.target_path == "translation") {
        curve.property = "localPosition", curve.width = 3;
    } else if (channel.target_path == "rotation") {
        curve.property = "localRotation", curve.width = 4;
    } else if (channel.target_path == "scale") {
        curve.property = "localScale", curve.width = 3;
    } else if (channel.target_path == "weights" && node.mesh >= 0) {
        auto& mesh = GltfPart(gltf_.meshes, node.mesh, "mesh");
        size_t count = mesh.primitives.empty() ? 0 : mesh.primitives[0].targets.size();
        for (size_t i = 0; i < count; ++i) shapes.push_back("blendShape." + ShapeName(mesh, i));
        curve.width = uint32_t(count);
    } else {
        return;
    }

    const size_t width = curve.width, keys = curve.times.size();
    if (width == 0 || keys == 0) return;
    auto numbers = Floats(sampler.output, shapes.empty() ? width : 1);
    if (numbers.size() != keys * width * (cubic ? 3 : 1) || !std::ranges::is_sorted(curve.times))
        throw GltfFault(Print("animation \"{}\" has a curve whose keys and values don't fit", name));
    // Cubic curves lie as arrival, value, departure for each key.
    auto column = [&](size_t place) {
        std::vector<float> out;
        for (size_t key = 0; key < keys; ++key)
            for (size_t c = 0; c < width; ++c) out.push_back(numbers[(cubic ? key * 3 + place : key) * width + c]);
        return out;
    };
    curve.values = column(1);
    if (cubic) curve.arrivals = column(0), curve.departures = column(2);
    if (step)
        curve.arrivals.assign(curve.values.size(), 0),
            curve.departures.assign(curve.values.size(), std::numeric_limits<float>::infinity());
    clip.length = std::max(clip.length, curve.times.back());
    if (shapes.empty()) {
        MirrorValues(curve);
        if (width == 4) TakeNearTurns(curve, step);
        clip.curves.push_back(std::move(curve));
        return;
    }
    for (size_t i = 0; i < width; ++i) {
        ClipCurve one{.path = curve.path, .property = shapes[i], .width = 1, .times = curve.times};
        for (auto [from, to] : {std::pair(&curve.values, &one.values),
                                {&curve.arrivals, &one.arrivals},
                                {&curve.departures, &one.departures}})
            for (size_t at = i; at < from->size(); at += width) to->push_back((*from)[at]);
        clip.curves.push_back(std::move(one));
    }
}

/// "loop" and "events" of an animation's extras.
void ReadClipExtras(const tinygltf::Value& extras, ClipData& clip) {
    if (extras.Has("loop")) {
        auto& loop = extras.Get("loop");
        clip.loop = (loop.IsBool() && loop.Get<bool>()) || (loop.IsNumber() && loop.GetNumberAsInt());
    }
    if (!extras.Has("events") || !extras.Get("events").IsArray()) return;
    for (size_t i = 0; i < extras.Get("events").ArrayLen(); ++i) {
        auto& event = extras.Get("events").Get(static_cast<int>(i));
        auto number = [&](const char* key) {
            return event.Has(key) && event.Get(key).IsNumber() ? float(event.Get(key).GetNumberAsDouble()) : 0;
        };
        auto text = [&](const char* key) {
            return event.Has(key) && event.Get(key).IsString() ? event.Get(key).Get<std::string>() : std::string();
        };
        clip.events.push_back({number("time"), text("function"), text("text"), number("number")});
    }
    std::ranges::stable_sort(clip.events, {}, &ClipEvent::time);
}

void GltfFile::Clips() {
    std::vector<std::string> own;
    for (auto& animation : gltf_.animations) own.push_back(animation.name);
    auto names = Names("clip", own);
    for (size_t i = 0; i < gltf_.animations.size(); ++i) {
        auto& animation = gltf_.animations[i];
        ClipData clip;
        for (auto& channel : animation.channels) ReadCurves(animation, channel, names[i], clip);
        ReadClipExtras(animation.extras, clip);
        job_.Add({names[i], "clip", WriteClip(clip), {}});
        // An only clip bears the file's name; who made it knows it by its own.
        std::string known = Plain(animation.name);
        if (own.size() == 1 && !known.empty() && !EqualNoCase(known, names[i]))
            job_.Add({known, "clip", job_.assets.back().bytes, {}, true});
    }
}

void GltfFile::Model() {
    ConvertedAsset asset{job_.Name(), "model", {}, {}};
    Json::Array nodes;
    std::vector<int> places(gltf_.nodes.size(), -1);
    int written = 0;
    for (int index : order_) {
        auto& node = gltf_.nodes[static_cast<size_t>(index)];
        int parent = parents_[static_cast<size_t>(index)];
        Json& json = nodes.emplace_back();
        json.Set("name", nodeNames_[static_cast<size_t>(index)]);
        json.Set("parent", parent < 0 ? -1 : places[static_cast<size_t>(parent)]);
        places[static_cast<size_t>(index)] = written++;

        glm::dvec3 position(0), scale(1);
        glm::dquat rotation(1, 0, 0, 0);
        if (node.matrix.size() == 16) {
            glm::dmat3 axes;
            for (int c = 0; c < 3; ++c) {
                for (int r = 0; r < 3; ++r) axes[c][r] = node.matrix[static_cast<size_t>(c * 4 + r)];
                scale[c] = glm::length(axes[c]);
            }
            if (glm::dot(glm::cross(axes[0], axes[1]), axes[2]) < 0) scale.x = -scale.x;
            for (int c = 0; c < 3; ++c)
                axes[c] = scale[c] != 0 ? axes[c] / scale[c] : glm::dvec3(c == 0, c == 1, c == 2);
            rotation = glm::quat_cast(axes);
            position = {node.matrix[12], node.matrix[13], node.matrix[14]};
        }
        if (auto& v = node.translation; v.size() == 3) position = {v[0], v[1], v[2]};
        if (auto& v = node.scale; v.size() == 3) scale = {v[0], v[1], v[2]};
        if (auto& v = node.rotation; v.size() == 4) rotation = glm::dquat(v[3], v[0], v[1], v[2]);
        json.Set("position", Numbers({-position.x, position.y, position.z}));
        json.Set("rotation", Numbers({rotation.x, -rotation.y, -rotation.z, rotation.w}));
        json.Set("scale", Numbers({scale.x, scale.y, scale.z}));

        if (node.mesh >= 0) {
            auto path = job_.path + ":" + meshNames_[{node.mesh, node.skin}];
            json.Set("mesh", path);
            asset.references.push_back({path, "mesh"});
            Json materials = Json::Array();
            for (auto& part : gltf_.meshes[static_cast<size_t>(node.mesh)].primitives) {
                if (part.mode >= 0 && part.mode < TINYGLTF_MODE_TRIANGLES) continue;
                auto material =
                    part.material >= 0 ? job_.path + ":" + materialNames_[static_cast<size_t>(part.material)] : "";
                materials.Add(material);
                if (!material.empty()) asset.references.push_back({material, "material"});
            }
            json.Set("materials", std::move(materials));
        }
    }
    Json json;
    json.Set("nodes", std::move(nodes));
    asset.bytes = json.Compact();
    job_.assets.insert(job_.assets.begin(), std::move(asset));  // the main asset
}

void GltfFile::Convert() {
    Load();
    NameNodes();
    Pictures();
    Materials();
    Meshes();
    Clips();
    Model();
}
}  // namespace

void ConvertGltf(ConvertJob& job) {
    try {
        GltfFile(job).Convert();
    } catch (const GltfFault& fault) {
        job.Error(0, fault.what());
    }
}
}  // namespace engine

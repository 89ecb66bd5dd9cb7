#include "diagnostics/object_size.h"

#include <algorithm>
#include <bit>

#include "core/utility/format.h"
#include "engine/audio/sound_data.h"
#include "engine/base/live_objects.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/script/type.h"
#include "engine/ui/text.h"

using namespace engine;
using ZQ::Utility::Format;

template <class T>
static int64_t BytesOf(const std::vector<T>& list) {
    return int64_t(list.size() * sizeof(T));
}

static int64_t MeshBytes(const MeshData& data) {
    int64_t bytes = BytesOf(data.positions) + BytesOf(data.normals) + BytesOf(data.tangents) + BytesOf(data.uv0) +
                    BytesOf(data.uv1) + BytesOf(data.uv2) + BytesOf(data.colours) + BytesOf(data.boneWeights) +
                    BytesOf(data.indices) + BytesOf(data.bindPoses);
    for (const BlendShape& shape : data.blendShapes)
        bytes += BytesOf(shape.positions) + BytesOf(shape.normals) + BytesOf(shape.tangents);
    return bytes;
}
static int64_t TextureBytes(const Texture& texture) {
    auto bytes = int64_t(texture.Pixels().size());
    if (texture.IsTarget()) {
        auto* graphics = Graphics::Existing();
        auto id = const_cast<Texture&>(texture).Gpu();  // a target is there since it was made
        const auto* desc = graphics && graphics->HasDevice() ? graphics->Device().Describe(id) : nullptr;
        bytes = int64_t(texture.Width()) * texture.Height() * (desc ? gpu::PixelSize(desc->format) : 4);
    }
    return texture.mipmaps ? bytes * 4 / 3 : bytes;
}
static int64_t ShaderBytes(const Shader& shader) {
    int64_t bytes = 0;
    for (const gpu::ShaderPass& pass : shader.Gpu()->file().passes)
        bytes += int64_t(sizeof pass + pass.vertex.text.size() + pass.fragment.text.size() + pass.compute.text.size());
    return bytes;
}
/// What the described members take: the class is at least as large.
static int64_t ClassBytes(const Object& object, size_t least) {
    int64_t bytes = int64_t(least);
    for (const Type* type = &TypeOf(object); type; type = type->base)
        for (const auto& field : type->fields)
            if (field->offset >= 0) bytes = std::max(bytes, int64_t(field->offset) + int64_t(field->kind->size));
    return bytes;
}

int64_t ObjectSize::Of(const Object& object) {
    auto* named = dynamic_cast<const NamedObject*>(&object);
    int64_t name = named ? int64_t(named->name.size()) : 0;
    if (auto* place = dynamic_cast<const SceneObject*>(&object))
        return name + int64_t(sizeof(SceneObject)) + BytesOf(place->Children()) + BytesOf(place->Components());
    if (dynamic_cast<const Component*>(&object)) return name + ClassBytes(object, sizeof(Component));
    if (auto* texture = dynamic_cast<const Texture*>(&object)) return name + TextureBytes(*texture);
    if (auto* mesh = dynamic_cast<const Mesh*>(&object)) return name + MeshBytes(mesh->data);
    if (auto* sound = dynamic_cast<const SoundAsset*>(&object))
        return name + (sound->data ? BytesOf(sound->data->samples) + int64_t(sound->data->ogg.size()) : 0);
    if (auto* clip = dynamic_cast<const ClipAsset*>(&object)) {
        int64_t bytes = 0;
        for (const ClipCurve& curve : clip->clip.curves)
            bytes += int64_t(sizeof(ClipCurve)) + BytesOf(curve.times) + BytesOf(curve.values) +
                     BytesOf(curve.arrivals) + BytesOf(curve.departures);
        return name + bytes;
    }
    if (auto* shader = dynamic_cast<const Shader*>(&object)) return name + ShaderBytes(*shader);
    if (auto* font = dynamic_cast<const Font*>(&object)) return name + BytesOf(font->Glyphs().Atlas().pixels);
    if (auto* text = dynamic_cast<const TextAsset*>(&object)) return name + int64_t(text->text.size());
    return name + ClassBytes(object, sizeof(Object));
}
std::vector<Object*> ObjectSize::All() {
    if (auto* graphics = Graphics::Existing(); graphics && graphics->HasDevice())
        for (const std::string& name : graphics->Shaders().Names()) Shader::Find(name);
    return LiveObjects();
}
int64_t ObjectSize::Total() {
    int64_t bytes = 0;
    for (const Object* object : LiveObjects()) bytes += Of(*object);
    return bytes;
}

std::string ObjectSize::Describe(const Object* object) {
    if (auto* clip = dynamic_cast<const ClipAsset*>(object)) return Format("{0:0.00}s", clip->Length());
    if (auto* sound = dynamic_cast<const SoundAsset*>(object))
        return sound->data ? Format("{0:0.00}s", sound->data->Length()) : std::string();
    if (auto* material = dynamic_cast<const Material*>(object)) return material->ShaderName();
    if (auto* mesh = dynamic_cast<const Mesh*>(object)) return Format("{0}vs", int64_t(mesh->data.positions.size()));
    if (auto* texture = dynamic_cast<const Texture*>(object)) {
        const gpu::TextureDesc& desc = texture->Description();
        const std::string flat = Format("{0} {1}x{2}", gpu::NameOf(desc.format), desc.width, desc.height);
        if (desc.kind == gpu::TextureKind::Volume) return Format("{0}x{1}", flat, desc.layers);
        if (desc.kind == gpu::TextureKind::Cube)
            return Format("{0}x{1}", flat, texture->mipmaps ? std::bit_width(unsigned(desc.width)) : 1);
        return flat;
    }
    return {};
}

std::string ObjectSize::ShortName(const Type& type) {
    return type.name.substr(type.name.rfind('.') + 1);
}
std::string ObjectSize::NameOf(const Object& object) {
    if (!object.Alive()) return ShortName(TypeOf(object)) + "(Destroyed)";
    auto* asset = dynamic_cast<const Asset*>(&object);
    return asset && asset->name.empty() ? asset->path : object.GetName();
}

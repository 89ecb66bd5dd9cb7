#pragma once
#include <glm/mat4x4.hpp>
#include <glm/vec4.hpp>
#include <span>

#include "engine/graphics/device/names.h"
#include "engine/graphics/device/types.h"

/// Shader values by name: a material's, a renderer's own, or the global ones.
/// Setting a value that was there before with the same length allocates nothing. A value read in another shape than it
/// was set is cut or filled with 0.
/// Example: globals.SetVector("_Time", {t / 20, t, t * 2, t * 3});
namespace engine::gpu {

class PropertyTable {
public:
    enum class Kind : uint8_t { None, Float, Vector, Color, Matrix, Texture, Buffer };

    void SetFloat(Name name, float value) { Put(name, Kind::Float, 1, &value, 1); }
    void SetInt(Name name, int32_t value) { SetFloat(name, float(value)); }
    void SetVector(Name name, const glm::vec4& value) { Put(name, Kind::Vector, 4, &value.x, 1); }
    /// An sRGB colour; shaders get it linear. Its parts may lie above 1.
    void SetColor(Name name, const glm::vec4& value);
    void SetMatrix(Name name, const glm::mat4& value) { Put(name, Kind::Matrix, 16, &value[0].x, 1); }
    void SetFloats(Name name, std::span<const float> values) {
        Put(name, Kind::Float, 1, values.data(), values.size());
    }
    void SetVectors(Name name, std::span<const glm::vec4> values) {
        Put(name, Kind::Vector, 4, values.empty() ? nullptr : &values[0].x, values.size());
    }
    void SetMatrices(Name name, std::span<const glm::mat4> values) {
        Put(name, Kind::Matrix, 16, values.empty() ? nullptr : &values[0][0].x, values.size());
    }
    /// The texture stays its owner's; once it is gone the name reads as not set.
    void SetTexture(Name name, TextureId texture) { PutId(name, Kind::Texture, texture.value); }
    void SetBuffer(Name name, BufferId buffer) { PutId(name, Kind::Buffer, buffer.value); }

    bool Has(Name name) const { return Find(name); }
    float GetFloat(Name name, float missing = 0) const;
    glm::vec4 GetVector(Name name, const glm::vec4& missing = {}) const;  // of a colour: as it was set
    glm::mat4 GetMatrix(Name name) const;
    TextureId GetTexture(Name name) const;
    BufferId GetBuffer(Name name) const;
    std::vector<glm::vec4> GetVectors(Name name) const;

    void Remove(Name name);
    void Clear();
    /// Sets everything that `other` has.
    void Merge(const PropertyTable& other);
    /// Sets what `other` has of this name, if anything.
    void Take(const PropertyTable& other, Name name);
    std::vector<Name> Names() const;  // in the order of their first setting
    bool empty() const { return entries_.empty(); }

    /// Changes with every change; two tables with the same stamp have the same values.
    uint64_t stamp() const { return version_; }

    struct Entry {
        Name name;
        Kind kind = Kind::None;
        uint8_t width = 0;             // numbers of one element
        uint32_t count = 0;            // elements
        uint32_t start = 0, room = 0;  // in `data`
    };
    const Entry* Find(Name name) const;
    const std::vector<Entry>& Entries() const { return entries_; }
    Kind KindOf(Name name) const {
        auto* e = Find(name);
        return e ? e->kind : Kind::None;
    }
    /// What the shader gets (a colour is linear here).
    const float* Values(const Entry& entry) const { return &data_[entry.start + (entry.kind == Kind::Color ? 4 : 0)]; }

private:
    void Put(Name name, Kind kind, uint8_t width, const float* values, size_t count);
    void PutId(Name name, Kind kind, uint32_t id);
    void Take(const PropertyTable& other, const Entry& entry);
    Entry& Reserve(Name name, Kind kind, size_t room);
    void Touch();
    void Index();

    std::vector<Entry> entries_;
    std::vector<uint32_t> index_;  // open addressing, entry + 1; a power of two, at most half full
    std::vector<float> data_;
    std::vector<uint32_t> ids_;
    uint64_t version_ = 0;
};

float SrgbToLinear(float value);
float LinearToSrgb(float value);
}  // namespace engine::gpu

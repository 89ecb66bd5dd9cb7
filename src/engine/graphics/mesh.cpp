/*
 * Holds triangle data that callers edit freely, repairs it and uploads it for drawing. Make and
 * Changed lead to Settle, which raises the version, lets Check replace or drop what can't be
 * drawn, and then sets the bounds and a missing sub-mesh. Gpu compares the version with the one it
 * last uploaded and packs new buffers when they differ, so an edit without a new version isn't
 * seen. Append works on the raw data and needs Changed afterwards. The two Recalculate functions
 * raise the version themselves and need indices that lie within the vertices.
 */
#include "engine/graphics/mesh.h"

#include <cmath>
#include <cstring>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Mesh* Mesh::Make(std::string name, MeshData data) {
    auto* mesh = new Mesh;
    mesh->name = std::move(name);
    mesh->data = std::move(data);
    // Settle and not Changed, which would clear coarser levels that came with the data.
    mesh->Settle();
    return mesh;
}
const SubMesh& Mesh::Part(int index, float error) const {
    const MeshLevel* best = nullptr;
    // The levels must be sorted by rising error, as the search stops at the first that is too
    // coarse. With errors 0.01, 0.05 and 0.2, an error of 0.1 picks the second and 0.005 the full
    // mesh.
    for (auto& level : data.levels) {
        if (level.error > error) break;
        best = &level;
    }
    return best ? best->parts[size_t(std::clamp(index, 0, SubMeshCount() - 1))] : Part(index);
}

/// Afterwards no draw reads past an end, and no place is without a number.
void Mesh::Check() {
    size_t count = data.positions.size();
    auto complain = [&](const std::string& fault) {
        if (!std::exchange(complained_, true)) Warn("{}: {}", Describe(), fault);
    };
    auto check = [&](auto& list, const char* what) {
        // Empty means that the mesh has no such attribute. A list of another length is dropped
        // whole, because Gpu reads every list with the index of the position.
        if (list.empty() || list.size() == count) return;
        complain(Print("{} {} for {} vertices; left out", list.size(), what, count));
        list.clear();
    };
    check(data.normals, "normals"), check(data.tangents, "tangents"), check(data.colours, "colours");
    check(data.uv0, "texture coordinates"), check(data.uv1, "texture coordinates"),
        check(data.uv2, "texture coordinates");
    check(data.boneWeights, "bone weights");

    size_t lost = 0;
    // One sum tests all three parts: a NaN or an infinity in one makes it non-finite, since
    // opposite infinities add up to NaN.
    for (vec3& place : data.positions)
        if (!std::isfinite(place.x + place.y + place.z)) place = vec3(0), ++lost;
    if (lost) complain(Print("{} of {} vertices have no numbers for a place; they lie at 0, 0, 0", lost, count));

    // With 300 bind poses the limit is 256, and a weight for bone 260 moves to bone 0.
    auto bones = uint32_t(std::min(data.bindPoses.size(), kMostBones));
    size_t unbound = 0;
    for (BoneWeights& weights : data.boneWeights)
        for (uint16_t& bone : weights.bone)
            if (bones && bone >= bones) bone = 0, ++unbound;
    if (unbound)
        complain(Print("{} weights are for bones beyond the first {}, of {}; the first bone moves their vertices",
                       unbound, bones, data.bindPoses.size()));

    size_t wrong = 0;
    // The last group may have fewer than three indices, hence the min. Without vertices the loop
    // is skipped: index 0 would be out of range too, and Gpu uploads nothing then.
    for (size_t i = 0; i < data.indices.size() && count; i += 3) {
        std::span corners(&data.indices[i], std::min<size_t>(3, data.indices.size() - i));
        if (std::ranges::all_of(corners, [&](uint32_t index) { return index < count; })) continue;
        ++wrong;
        // Collapsed and not erased, so the index ranges of the sub-meshes still fit.
        std::ranges::fill(corners, 0u);  // a point shows nothing
    }
    if (wrong) complain(Print("{} triangles have corners beyond the {} vertices; they are left out", wrong, count));
    for (SubMesh& part : data.subMeshes) {
        // The start is cut first, as the count depends on it. Of 90 indices, a part from 60 with
        // 60 keeps 30, and one that starts at 120 becomes empty.
        part.firstIndex = std::min(part.firstIndex, uint32_t(data.indices.size()));
        part.indexCount = std::min(part.indexCount, uint32_t(data.indices.size()) - part.firstIndex);
    }
}

void Mesh::Changed() {
    data.levels.clear(), data.levelIndices.clear();
    Settle();
}
void Mesh::Settle() {
    ++version_;
    // Has to come before the bounds, which a place without numbers would spoil.
    Check();
    Bounds bounds = Bounds::Empty();
    for (vec3 position : data.positions) bounds.Add(position);
    SetBounds(data.positions.empty() ? Bounds() : bounds);
    // Existing sub-meshes are not grown: who adds indices by hand must set their ranges too, or
    // clear the list to get one over everything.
    if (data.subMeshes.empty() && !data.indices.empty())
        data.subMeshes.push_back({0, uint32_t(data.indices.size()), ""});
}

void Mesh::SetBounds(const Bounds& bounds) {
    // Compared before the new bounds are stored. Until GetBounds has been called nobody can hold
    // old ones from it, so resized stays.
    if (asked_ && (bounds.min != data.boundsMin || bounds.max != data.boundsMax)) ++resized;
    data.boundsMin = bounds.min, data.boundsMax = bounds.max;
}

void Mesh::Append(const Mesh& other, const mat4& place) {
    const MeshData from = other.data;  // it may be this one
    auto first = uint32_t(data.positions.size());
    size_t count = first + from.positions.size();
    // Normals need the inverse transpose to stay upright on their surfaces under uneven scale. A
    // negative determinant means that `place` mirrors.
    glm::mat3 turn(place), normals = glm::inverse(glm::transpose(turn));
    bool mirrored = glm::determinant(turn) < 0;
    for (vec3 point : from.positions) data.positions.push_back(vec3(place * vec4(point, 1)));
    // Keeps each list as long as the positions. If this mesh has 4 vertices without uv0 and the
    // other 3 with it, the list gets 4 zeros and then the 3 values. If neither has any, it stays
    // empty.
    auto add = [&](auto& to, const auto& list, auto missing, auto&& moved) {
        if (to.empty() && list.empty()) return;
        to.resize(first, missing);
        for (const auto& value : list) to.push_back(moved(value));
        to.resize(count, missing);
    };
    auto same = [](const auto& value) { return value; };
    add(data.normals, from.normals, vec3(0), [&](vec3 n) { return Normalized(normals * n); });
    add(data.tangents, from.tangents, vec4(0),
        [&](vec4 t) { return vec4(Normalized(turn * vec3(t)), mirrored ? -t.w : t.w); });
    add(data.uv0, from.uv0, vec2(0), same), add(data.uv1, from.uv1, vec2(0), same),
        add(data.uv2, from.uv2, vec2(0), same);
    add(data.colours, from.colours, vec4(1), same);
    for (size_t i = 0; i + 2 < from.indices.size(); i += 3) {
        // Mirroring turns a triangle's front to the back, so two corners are swapped to undo it.
        // After 4 vertices of its own, triangle 0, 1, 2 is added as 4, 5, 6, or mirrored as 4, 6,
        // 5.
        for (size_t corner : {0, mirrored ? 2 : 1, mirrored ? 1 : 2})
            data.indices.push_back(first + from.indices[i + corner]);
    }
    data.subMeshes = {{0, uint32_t(data.indices.size()), ""}};
}

void Mesh::RecalculateNormals() {
    data.normals.assign(data.positions.size(), vec3(0));
    for (size_t i = 0; i + 2 < data.indices.size(); i += 3) {
        uint32_t a = data.indices[i], b = data.indices[i + 1], c = data.indices[i + 2];
        // Left at its length, which is twice the triangle's area, so large triangles count for
        // more in the sum. Only corners that share an index are smoothed together.
        vec3 normal = glm::cross(data.positions[b] - data.positions[a], data.positions[c] - data.positions[a]);
        for (uint32_t corner : {a, b, c}) data.normals[corner] += normal;
    }
    for (vec3& normal : data.normals) normal = Normalized(normal);
    // Places and indices are unchanged, so bounds and levels stay valid and a new upload is
    // enough.
    ++version_;
}

void Mesh::RecalculateTangents() {
    // Tangents are built on the normals, so call RecalculateNormals first where there are none.
    if (data.uv0.empty() || data.normals.empty()) return;
    std::vector<vec3> along(data.positions.size(), vec3(0)), across(data.positions.size(), vec3(0));
    for (size_t i = 0; i + 2 < data.indices.size(); i += 3) {
        uint32_t a = data.indices[i], b = data.indices[i + 1], c = data.indices[i + 2];
        vec3 e1 = data.positions[b] - data.positions[a], e2 = data.positions[c] - data.positions[a];
        vec2 d1 = data.uv0[b] - data.uv0[a], d2 = data.uv0[c] - data.uv0[a];
        // Twice the signed area in the picture. At 0 the corners lie on one line there and give no
        // direction, and the division below would fail. With d1 = (1, 0) and d2 = (0, 1) it is 1,
        // so u is e1 and v is e2.
        float area = d1.x * d2.y - d2.x * d1.y;
        if (area == 0) continue;
        vec3 u = (e1 * d2.y - e2 * d1.y) / area, v = (e2 * d1.x - e1 * d2.x) / area;
        for (uint32_t corner : {a, b, c}) along[corner] += u, across[corner] += v;
    }
    data.tangents.resize(data.positions.size());
    for (size_t i = 0; i < data.tangents.size(); ++i) {
        // Taking away the part along the normal leaves the tangent at right angles to it. The sign
        // in w tells which way the third axis points: -1 where the picture is mirrored.
        vec3 n = data.normals[i], t = Normalized(along[i] - n * glm::dot(n, along[i]));
        data.tangents[i] = vec4(t, glm::dot(glm::cross(n, t), across[i]) < 0 ? -1.0f : 1.0f);
    }
    ++version_;
}

/// Whether all numbers lie between `least` and 1.
template <class Vector>
static bool AllWithin(const std::vector<Vector>& list, float least) {
    // The test is negated so that a NaN fails it as well. An empty list passes, so callers ask for
    // that apart.
    return std::ranges::all_of(list, [&](const Vector& v) {
        for (int i = 0; i < Vector::length(); ++i)
            if (!(v[i] >= least - 1e-4f && v[i] <= 1.0001f)) return false;
        return true;
    });
}
/// Ten bits for each part, two for the side that `w` tells.
static uint32_t PackedDirection(vec4 v) {
    // Negative numbers are kept in two's complement: -1 becomes -511, and & 1023 makes it 513.
    // Without the mask its upper bits would run into the neighbouring parts; those of w are
    // shifted out.
    auto part = [](float value, float most) {
        return uint32_t(int32_t(std::lround(std::clamp(value, -1.0f, 1.0f) * most)));
    };
    return (part(v.x, 511) & 1023) | (part(v.y, 511) & 1023) << 10 | (part(v.z, 511) & 1023) << 20 | part(v.w, 1) << 30;
}

gpu::GeometryId Mesh::Gpu() {
    if (shown_ == version_ && geometry_.Tried()) return geometry_;
    shown_ = version_;
    gpu::Device& device = Graphics::Current().Device();
    // The old geometry is let go before the buffers it was made from are replaced.
    geometry_ = {device, {}};
    if (data.positions.empty()) return {};

    // One stream with what the mesh has, side by side, in as few bytes as show no difference.
    gpu::GeometryDesc desc;
    desc.name = Describe();
    uint32_t stride = 0;
    // Each attribute starts where the last one ended: a position, a packed normal and one packed
    // uv lie at 0, 12 and 16, with a stride of 20. The loop that writes the bytes must keep this
    // order and these sizes.
    auto place = [&](gpu::Semantic semantic, int count, gpu::Scalar scalar, uint32_t size) {
        desc.attributes.push_back({semantic, uint8_t(count), scalar, uint16_t(stride)});
        stride += size;
    };
    bool unitNormals = AllWithin(data.normals, -1), unitTangents = AllWithin(data.tangents, -1);
    const std::vector<vec2>* pictures[] = {&data.uv0, &data.uv1, &data.uv2};
    // Set only for the lists that aren't empty; the writing loop skips the others before it reads
    // this.
    bool unitUvs[3];
    place(gpu::Semantic::Position, 3, gpu::Scalar::Float, 12);
    if (!data.normals.empty())
        unitNormals ? place(gpu::Semantic::Normal, 4, gpu::Scalar::Direction, 4)
                    : place(gpu::Semantic::Normal, 3, gpu::Scalar::Float, 12);
    if (!data.tangents.empty())
        unitTangents ? place(gpu::Semantic::Tangent, 4, gpu::Scalar::Direction, 4)
                     : place(gpu::Semantic::Tangent, 4, gpu::Scalar::Float, 16);
    if (!data.colours.empty()) place(gpu::Semantic::Color, 4, gpu::Scalar::ByteNormal, 4);
    for (int i = 0; i < 3; ++i) {
        if (pictures[i]->empty()) continue;
        auto semantic = gpu::Semantic(int(gpu::Semantic::Uv0) + i);
        // One coordinate outside 0 to 1, as in a repeated picture, puts the whole list into
        // floats, as ShortNormal can't hold it.
        unitUvs[i] = AllWithin(*pictures[i], 0);
        unitUvs[i] ? place(semantic, 2, gpu::Scalar::ShortNormal, 4) : place(semantic, 2, gpu::Scalar::Float, 8);
    }
    if (!data.boneWeights.empty()) {
        static_assert(kMostBones <= 256);
        place(gpu::Semantic::BoneIndices, 4, gpu::Scalar::Byte, 4);
        place(gpu::Semantic::BoneWeights, 4, gpu::Scalar::ShortNormal, 8);
    }
    std::vector<uint8_t> bytes(stride * data.positions.size());
    uint8_t* at = bytes.data();
    auto put = [&](const auto& value) { std::memcpy(at, &value, sizeof value), at += sizeof value; };
    // The added half rounds to the nearest step: 0.5 becomes 32768.
    auto share = [&](float value) { put(uint16_t(std::clamp(value, 0.0f, 1.0f) * 65535 + 0.5f)); };
    for (size_t i = 0; i < data.positions.size(); ++i) {
        put(data.positions[i]);
        if (!data.normals.empty()) unitNormals ? put(PackedDirection(vec4(data.normals[i], 0))) : put(data.normals[i]);
        if (!data.tangents.empty()) unitTangents ? put(PackedDirection(data.tangents[i])) : put(data.tangents[i]);
        if (!data.colours.empty()) {
            for (int c = 0; c < 4; ++c) *at++ = uint8_t(std::clamp(data.colours[i][c], 0.0f, 1.0f) * 255 + 0.5f);
        }
        for (int k = 0; k < 3; ++k) {
            if (pictures[k]->empty()) continue;
            vec2 uv = (*pictures[k])[i];
            unitUvs[k] ? (share(uv.x), share(uv.y)) : put(uv);
        }
        if (data.boneWeights.empty()) continue;
        for (uint16_t bone : data.boneWeights[i].bone) *at++ = uint8_t(bone);
        for (float weight : data.boneWeights[i].weight) share(weight);
    }
    vertices_ = {device, device.CreateBuffer({gpu::BufferKind::Vertex, bytes.size(), false, desc.name}, bytes.data())};
    desc.streams.push_back({vertices_, stride});
    if (!data.indices.empty()) {
        // 16 bits reach up to 65535, the last index of 65536 vertices.
        desc.wideIndices = data.positions.size() > 65536;
        std::vector<uint32_t> wide(data.indices);
        // The coarser levels use the same vertices, so their indices follow the full mesh's in one
        // buffer.
        wide.insert(wide.end(), data.levelIndices.begin(), data.levelIndices.end());
        std::vector<uint16_t> narrow;
        if (!desc.wideIndices) narrow.assign(wide.begin(), wide.end());
        indices_ = {device, device.CreateBuffer(
                                {gpu::BufferKind::Index, wide.size() * (desc.wideIndices ? 4u : 2u), false, desc.name},
                                desc.wideIndices ? (const void*)wide.data() : narrow.data())};
        desc.indices = indices_;
    }
    return geometry_ = {device, device.CreateGeometry(desc)};
}

DESCRIBE(Mesh) {
    type.Base<Asset>();
    type.Summary("Triangles with what shaders need of them.");
    type.Property<&Mesh::SubMeshCount>("subMeshCount");
}
}  // namespace engine

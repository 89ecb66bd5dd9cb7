#pragma once
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <span>
#include <string>
#include <vector>

/// The bytes of a "mesh" asset as plain numbers.
/// Left-handed, y up, z forward; a triangle's front shows its corners clockwise, so cross(b - a, c - a) points out of
/// it. Texture coordinates count from the lower left corner, as textures keep their lowest row first: v = 1 is a
/// picture's top. `ReadMesh` answers only sound meshes: every index, bone and length lies in its range, so a renderer
/// checks nothing. Example: MeshData mesh; if (!ReadMesh(bytes.Span(), mesh)) return Warn("{} is damaged", name);
///
/// The bytes, little-endian: format u32, then the fields in the order below; lists and texts begin with a u32 count.
namespace engine {

struct SubMesh {
    uint32_t firstIndex = 0, indexCount = 0;  // three for each triangle
    std::string material;                     // the name it had in the model's file
};

/// Up to four bones, the strongest first; the weights sum to one.
struct BoneWeights {
    uint16_t bone[4] = {};
    float weight[4] = {};
};

/// What is added to each vertex at full strength.
struct BlendShape {
    std::string name;
    std::vector<glm::vec3> positions, normals, tangents;  // normals and tangents may be missing
};

/// The same surface with fewer triangles, for when it is seen from afar.
struct MeshLevel {
    float error = 0;             // how far it lies beside the full one, in the mesh's own measure
    std::vector<SubMesh> parts;  // one for each sub-mesh; their indices count on behind those of the full one
};

struct MeshData {
    std::vector<glm::vec3> positions;
    // Each of these is empty or has one for each position.
    std::vector<glm::vec3> normals;
    std::vector<glm::vec4> tangents;  // w: the bitangent is cross(normal, tangent) * w
    std::vector<glm::vec2> uv0, uv1, uv2;
    std::vector<glm::vec4> colours;  // r, g, b, a from 0 to 1
    std::vector<BoneWeights> boneWeights;
    std::vector<uint32_t> indices;
    std::vector<SubMesh> subMeshes;
    std::vector<MeshLevel> levels;  // the finest first
    std::vector<uint32_t> levelIndices;
    std::vector<glm::mat4> bindPoses;    // one a bone: from the mesh to the bone at rest
    std::vector<std::string> boneNames;  // the scene objects that move it, by name
    std::vector<BlendShape> blendShapes;
    glm::vec3 boundsMin{0}, boundsMax{0};
};

bool ReadMesh(std::span<const uint8_t> bytes, MeshData& mesh);
std::string WriteMesh(const MeshData& mesh);
/// Round its origin, of `rings` bands from pole to pole and twice as many around.
MeshData SphereMesh(float radius, int rings = 8);
}  // namespace engine

/*
 * Turns skinned clips into plain vertex positions at build time, reads them back at run time and
 * packs them into a texture for the GPU. ConvertHerd drives the baking: it converts the model,
 * poses the node tree once a frame, skins the mesh on the CPU and hands each clip to
 * WriteVertexClip. The "vertexclip" reader undoes that layout field by field, so the two must
 * change together. VertexFrames::For then squeezes the clips of one mesh into a single sheet, with
 * one box around all of them rather than one a clip.
 */
#include "crowd/vertex_clip.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>
#include <map>

#include "engine/base/bytes.h"
#include "engine/content/asset_reader.h"
#include "engine/content/clip_data.h"
#include "engine/content/converters.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using namespace engine;

// --- clips ----------------------------------------------------------------------------------------------------------

MAnimationData::MAnimationData(const std::vector<std::vector<vec3>>& frames,
                               const std::vector<std::vector<mat4>>& motions, const std::vector<std::string>& paths)
    : length(frames.empty() ? 0 : uint16_t(frames[0].size())), frameCount(int32_t(frames.size())) {
    // Places() finds a frame by multiplying with length, so every frame must have as many vertices
    // as the first.
    for (auto& frame : frames) vs.insert(vs.end(), frame.begin(), frame.end());
    // Without paths the motions are dropped too: Motions() steps by exposed.size(), which would be
    // 0.
    if (paths.empty()) return;
    exposed = paths;
    for (auto& frame : motions) motion.insert(motion.end(), frame.begin(), frame.end());
}
// Does not check the frame: it must lie in 0 to frameCount - 1. GetNearestFrame is the way in for
// numbers that may lie outside.
const std::vector<vec3>& MAnimationData::GetP(int32_t frame) {
    temp.resize(length);
    std::copy_n(Places(frame), length, temp.begin());
    return temp;
}
const std::vector<mat4>& MAnimationData::GetM(int32_t frame) {
    tempm4.resize(exposed.size());
    std::copy_n(Motions(frame), exposed.size(), tempm4.begin());
    return tempm4;
}
// Past the end it falls back to the first frame, not the last: with 30 frames, 29 gives 29 and 30
// gives 0.
const std::vector<vec3>& MAnimationData::GetNearestFrame(int32_t frame) {
    return GetP(frame >= 0 && frame < frameCount ? frame : 0);
}

// --- frames for the GPU ---------------------------------------------------------------------------------------------

constexpr int sheetWidth = 2048;

VertexFrames::~VertexFrames() {
    for (auto& sheet : sheets_)
        if (sheet->texture) Destroy(sheet->texture.Get());
}
const VertexFrames::Sheet& VertexFrames::For(Mesh& mesh, const std::vector<Ref<MAnimationData>>& clips) {
    // Sheets whose mesh is gone are dropped before the search, and their textures are destroyed by
    // hand.
    std::erase_if(sheets_, [](auto& sheet) {
        if (!sheet->mesh && sheet->texture) Destroy(sheet->texture.Get());
        return !sheet->mesh;
    });
    // The mesh alone is the key. The clips count only in the call that builds the sheet; later
    // calls get the same sheet whatever clips they pass.
    for (auto& sheet : sheets_)
        if (sheet->mesh == &mesh) return *sheet;
    auto sheet = std::make_unique<Sheet>();
    sheet->mesh = &mesh, sheet->bounds = Bounds::Empty();
    size_t frames = 0, vertices = mesh.data.positions.size();
    for (auto& clip : clips) {
        // Skipped clips get an entry as well, so that an index into clips is also one into first.
        // Example: 30 frames, a null clip and 20 frames give 0, 30, 30.
        sheet->first.push_back(int32_t(frames));
        if (!clip || clip->length != vertices) continue;
        frames += size_t(clip->frameCount);
        for (const vec3& place : clip->vs) sheet->bounds.Add(place);
    }
    // A flat model has no extent along one axis; the tiny minimum keeps the division below from
    // being one by zero.
    vec3 from = sheet->bounds.min, size = glm::max(sheet->bounds.Size(), vec3(1e-6f));
    // Two texels a vertex, rounded up to whole rows. Example: 60 frames of 500 vertices need 60000
    // texels, so 30 rows. The width is even, so a vertex's pair never splits over two rows. One
    // row remains even when no clip fits the mesh.
    size_t rows = std::max<size_t>((frames * vertices * 2 + sheetWidth - 1) / sheetWidth, 1);
    std::vector<uint8_t> pixels(rows * sheetWidth * 4);
    uint8_t* out = pixels.data();
    // Must skip the same clips as the loop above, or the numbers in first point at wrong frames.
    // Vertex v of frame f begins at texel (f * vertices + v) * 2.
    for (auto& clip : clips)
        for (const vec3& place : clip && clip->length == vertices ? clip->vs : std::vector<vec3>()) {
            for (int axis = 0; axis < 3; ++axis) {  // the higher byte, then the lower one
                // Maps the box onto 0 to 65535. Example: with a minimum of -1 and a size of 4, the
                // place 0 becomes 16384, stored as the bytes 64 and 0.
                auto number = uint32_t(std::lround((place[axis] - from[axis]) / size[axis] * 65535));
                *out++ = uint8_t(number >> 8), *out++ = uint8_t(number);
            }
            // Three axes fill six of the pair's eight bytes; the last two stay 0.
            out += 2;
        }
    sheet->texture = Texture::FromPixels(sheetWidth, int(rows), std::move(pixels), true);
    // Blending neighbouring texels would mix the high and low bytes of different vertices into
    // meaningless places.
    sheet->texture->SetFilter(gpu::Filter::Point);
    // Held by pointer, so a sheet returned earlier stays where it is when the list grows.
    sheets_.push_back(std::move(sheet));
    return *sheets_.back();
}

// --- baking ---------------------------------------------------------------------------------------------------------

namespace {
struct Node {
    std::string name, path;
    int parent = -1;
    vec3 position{0}, scale{1};
    quat rotation = identity;
};

// Parents must come before their children in the list: the path here and the matrix in Posed both
// take the parent's finished result by index.
std::vector<Node> ReadNodes(const Json& model) {
    std::vector<Node> nodes;
    for (const Json& written : model["nodes"]) {
        Node node;
        node.name = written["name"].Text(), node.parent = int(written["parent"].Int(-1));
        auto vector = [&](const char* key, vec3 otherwise) {
            const Json& list = written[key];
            return vec3(list[size_t(0)].Float(otherwise.x), list[1].Float(otherwise.y), list[2].Float(otherwise.z));
        };
        node.position = vector("position", vec3(0)), node.scale = vector("scale", vec3(1));
        const Json& turn = written["rotation"];
        // The file has the order x, y, z, w, while the constructor takes w first. A missing
        // rotation becomes the identity.
        node.rotation = quat(turn[3].Float(1), turn[size_t(0)].Float(), turn[1].Float(), turn[2].Float());
        node.path = node.parent < 0 ? node.name : nodes[size_t(node.parent)].path + "/" + node.name;
        nodes.push_back(node);
    }
    return nodes;
}
// Gives each node's matrix in the model's space at a time. The nodes come by value, so the curves
// change a copy: what no curve moves keeps its rest pose, and nothing leaks from one frame into
// the next.
std::vector<mat4> Posed(std::vector<Node> nodes, const ClipData& clip, float time) {
    for (const ClipCurve& curve : clip.curves)
        for (Node& node : nodes) {
            if (node.path != curve.path) continue;
            float value[4] = {};
            curve.Sample(time, value);
            if (curve.property == "localPosition") node.position = {value[0], value[1], value[2]};
            if (curve.property == "localScale") node.scale = {value[0], value[1], value[2]};
            if (curve.property == "localRotation") node.rotation = quat(value[3], value[0], value[1], value[2]);
        }
    std::vector<mat4> placed;
    for (const Node& node : nodes) {
        // A sampled rotation need not have unit length, and mat4_cast would turn the excess into
        // scale.
        mat4 local = glm::mat4_cast(glm::normalize(node.rotation));
        // Scaling the columns applies the scale before the rotation; the position comes last.
        for (int axis = 0; axis < 3; ++axis) local[axis] *= node.scale[axis];
        local[3] = vec4(node.position, 1);
        placed.push_back(node.parent < 0 ? local : placed[size_t(node.parent)] * local);
    }
    return placed;
}

// Stores places as 16-bit fractions of the clip's own box. In a box 2 units wide a step is about
// 0.00003 units. The motion matrices stay whole floats.
std::string WriteVertexClip(const MAnimationData& clip) {
    Bounds bounds = Bounds::Empty();
    for (const vec3& place : clip.vs) bounds.Add(place);
    vec3 size = glm::max(bounds.Size(), vec3(1e-6f));
    std::vector<uint16_t> places;
    for (const vec3& place : clip.vs)
        for (int axis = 0; axis < 3; ++axis)
            places.push_back(uint16_t(std::lround((place[axis] - bounds.min[axis]) / size[axis] * 65535)));
    ByteWriter out;
    // The order of these writes is the format; the "vertexclip" reader repeats it exactly.
    out.Number(uint32_t(clip.length)), out.Number(uint32_t(clip.frameCount));
    out.Number(uint32_t(clip.exposed.size()));
    for (auto& path : clip.exposed) out.Text(path);
    out.Number(bounds.min), out.Number(size);
    out.Array(places), out.Array(clip.motion);
    return std::move(out.out);
}

void ConvertHerd(ConvertJob& job) {
    int line = 0;
    std::string error;
    if (!CheckJson(job.bytes, line, error)) return job.Error(line, error);
    Json json = Json::Parse(job.bytes, job.path, JsonRules::Written);
    // The model is converted in a job of its own, so that its assets can be picked from and don't
    // land among the herd's.
    ConvertJob model;
    model.path = json["model"].Text();
    model.readFile = job.readFile;
    if (!job.ReadOther(model.path, model.bytes)) return job.Error(0, Print("there is no model \"{}\"", model.path));
    ConvertGltf(model);
    for (auto& fault : model.errors) job.errors.push_back(fault);
    std::map<std::string, const ConvertedAsset*> clips;
    const ConvertedAsset *body = nullptr, *tree = nullptr;
    for (auto& asset : model.assets) {
        if (asset.kind == "clip") clips[asset.name] = &asset;
        // The first mesh stands in until one with the wanted name turns up.
        if (asset.kind == "mesh" && (!body || asset.name == json["mesh"].Text())) body = &asset;
        if (asset.kind == "model") tree = &asset;
    }
    MeshData mesh;
    auto bytes = [](const std::string& text) {
        return std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size());
    };
    if (!tree || !body || !ReadMesh(bytes(body->bytes), mesh) || mesh.boneWeights.empty())
        return job.Error(json["mesh"].line, Print("{} has no mesh with bones \"{}\"", model.path, json["mesh"].Text()));
    // MAnimationData keeps its vertex count in 16 bits.
    if (mesh.positions.size() > 0xFFFF) return job.Error(0, "a crowd's model has at most 65535 vertices");

    std::vector<Node> nodes = ReadNodes(Json::Parse(tree->bytes, model.path, JsonRules::Written));
    auto find = [&](std::string_view name) {
        auto found = std::ranges::find(nodes, name, &Node::name);
        return found == nodes.end() ? -1 : int(found - nodes.begin());
    };
    std::vector<int> bones, shown;
    // A bone without a node becomes -1 and is passed over while skinning. An exposed node that is
    // missing ends the conversion instead.
    for (auto& name : mesh.boneNames) bones.push_back(find(name));
    std::vector<std::string> exposed;
    for (const Json& name : json["exposed"]) {
        shown.push_back(find(name.Text()));
        exposed.push_back(name.Text());
        if (shown.back() < 0) return job.Error(name.line, Print("{} has no node \"{}\"", model.path, name.Text()));
    }
    float rate = json["rate"].Float(30);
    for (auto& [name, source] : json["clips"].Members()) {
        auto found = clips.find(source.Text());
        ClipData clip;
        if (found == clips.end() || !ReadClip(bytes(found->second->bytes), clip)) {
            std::vector<std::string> names;
            for (auto& [known, clip] : clips) names.push_back(known);
            job.Error(source.line,
                      Print("{} has no clip \"{}\"{}", model.path, source.Text(), DidYouMean(source.Text(), names)));
            // Goes on with the next clip, so that one build reports every wrong name.
            continue;
        }
        std::vector<std::vector<vec3>> frames;
        std::vector<std::vector<mat4>> motions;
        // At least two frames, because the time below divides by count - 1 for a clip that doesn't
        // loop.
        int count = std::max(int(std::lround(clip.length * rate)), 2);
        for (int frame = 0; frame < count; ++frame) {
            // A looping clip leaves out its end, which is its beginning again. Example: with 30
            // frames over 1 second, frame 29 is at 29/30 s in a loop and at 1 s otherwise.
            std::vector<mat4> placed = Posed(nodes, clip, clip.length * float(frame) / float(count - !clip.loop));
            auto& places = frames.emplace_back(mesh.positions.size(), vec3(0));
            for (size_t i = 0; i < places.size(); ++i)
                for (int k = 0; k < 4; ++k) {
                    size_t bone = mesh.boneWeights[i].bone[k];
                    float weight = mesh.boneWeights[i].weight[k];
                    // Linear blend skinning: the bind pose takes the vertex into the bone's space,
                    // the posed node brings it back, and the weights add up the results.
                    if (weight > 0 && bone < bones.size() && bones[bone] >= 0)
                        places[i] += weight * vec3(placed[size_t(bones[bone])] *
                                                   (mesh.bindPoses[bone] * vec4(mesh.positions[i], 1)));
                }
            auto& motion = motions.emplace_back();
            // One matrix for each exposed node, in the order of exposed, as the constructor and
            // Motions() expect.
            for (int node : shown) motion.push_back(placed[size_t(node)]);
        }
        job.Add({name, "vertexclip", WriteVertexClip(MAnimationData(frames, motions, exposed)), {}});
    }
    // The baked places replace the bones. This has to wait until after the loop, which still skins
    // with them.
    mesh.boneWeights.clear(), mesh.bindPoses.clear(), mesh.boneNames.clear(), mesh.blendShapes.clear();
    mesh.uv1.resize(mesh.positions.size());
    // Vertex 7 gets {7, 0}. A float holds each number up to 65535 exactly.
    for (size_t i = 0; i < mesh.uv1.size(); ++i) mesh.uv1[i] = {float(i), 0};
    job.assets.insert(job.assets.begin(), {body->name, "mesh", WriteMesh(mesh), {}});
}
const bool herds = AddConverter({".herd", "mesh", ConvertHerd});
}  // namespace

namespace engine {
ASSET_READER("vertexclip", MAnimationData) {
    ByteReader in(read.bytes.Span());
    auto* clip = new MAnimationData;
    clip->length = uint16_t(in.Number<uint32_t>()), clip->frameCount = int32_t(in.Number<uint32_t>());
    for (uint32_t i = in.Count(4); i > 0; --i) clip->exposed.emplace_back(in.Text());
    auto from = in.Number<vec3>(), size = in.Number<vec3>();
    std::vector<uint16_t> places;
    in.Array(places), in.Array(clip->motion);
    // A negative frame count would turn into a huge size; as 0 it is refused below.
    size_t count = size_t(clip->length) * size_t(std::max(clip->frameCount, 0));
    // Places() and Motions() index without checks, so the sizes have to agree here.
    if (in.Failed() || count == 0 || places.size() != count * 3 ||
        clip->motion.size() != clip->exposed.size() * size_t(clip->frameCount))
        throw std::runtime_error("it is damaged");
    clip->vs.resize(count);
    // The inverse of WriteVertexClip: with from -1 and size 4, the number 16384 gives about
    // 0.00002 for a place that was 0.
    for (size_t i = 0; i < count; ++i)
        for (int axis = 0; axis < 3; ++axis)
            clip->vs[i][axis] = from[axis] + size[axis] * float(places[i * 3 + size_t(axis)]) / 65535;
    clip->name = read.name;
    return clip;
}
}  // namespace engine

DESCRIBE(MAnimationData) {
    type.Base<Asset>();
    type.Property<&MAnimationData::frameCount>("frameCount");
}
DESCRIBE(MAnimatorData) {
    type.Base<Component>();
    type.Summary("The baked clips of a crowd's model.");
    type.Fields<&MAnimatorData::default_animation, &MAnimatorData::animations, &MAnimatorData::baseMesh>();
}

GROWS(MAnimatorData::animations);
GROWS(VertexFrames::sheets_);

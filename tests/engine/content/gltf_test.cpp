/*
 * Builds small glTF files in memory, runs the converter on them and checks the meshes, clips,
 * materials and messages that come out. GltfMaker packs lists of numbers into one buffer, with a
 * bufferView and an accessor for each; the JSON refers to them by number, so the order of the Add
 * calls matters. Convert wraps a test's own JSON around them and returns the finished job, in
 * which AssetOf and MeshOf look up results by kind and name. Expected places, turns and directions
 * are mirrored in x against the file. The last test leaves glTF aside and feeds damaged bytes to
 * the mesh reader.
 */
#include <gmock/gmock.h>

#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <random>

#include "engine/base/bytes.h"
#include "engine/base/json.h"
#include "engine/base/text.h"
#include "engine/content/clip_data.h"
#include "engine/content/converters.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/mesh_data.h"

namespace engine {
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
/// A glTF file whose lists are given as numbers: $0, $1... in the JSON stand for accessors.
class GltfMaker {
public:
    // Appends floats as a new accessor and returns its number. The count is in elements, not
    // floats: nine numbers as VEC3 give 9 / 3 = 3. A type that isn't in the table makes at()
    // throw.
    int Add(std::vector<float> numbers, const char* type) {
        static const std::map<std::string, size_t> widths{
            {"SCALAR", 1}, {"VEC2", 2}, {"VEC3", 3}, {"VEC4", 4}, {"MAT4", 16}};
        std::string bytes(reinterpret_cast<char*>(numbers.data()), numbers.size() * 4);
        return Add(bytes, 5126, numbers.size() / widths.at(type), type);
    }
    // Only the first letter of the type is looked at: S means one number per element, anything
    // else is taken as four. Twelve shorts as VEC4 therefore count as 3 elements; use it for
    // SCALAR and VEC4 alone.
    int AddShorts(std::vector<uint16_t> numbers, const char* type = "SCALAR") {
        return Add({reinterpret_cast<char*>(numbers.data()), numbers.size() * 2}, 5123,
                   numbers.size() / (type[0] == 'S' ? 1 : 4), type);
    }
    // `rest` is the tail of the top-level JSON object, without the outer braces. The path matters
    // twice: its stem names the results and its folder is where data.bin is looked for. The job
    // that is returned still holds a readFile that points at this maker, so it may be called only
    // while the maker lives.
    ConvertJob Convert(const std::string& rest, const std::string& path = "menda/hero.gltf") {
        ConvertJob job;
        job.path = path;
        job.bytes = Print(
            R"({"asset":{"version":"2.0"},"buffers":[{"uri":"data.bin","byteLength":{}}],"bufferViews":[{}],"accessors":[{}],{}})",
            data.size(), Join(views, ","), Join(accessors, ","), rest);
        // Answers to the joined path only, so a conversion works just when the uri was resolved
        // against the folder of the glTF file. Any other name returns false and leaves the content
        // alone.
        job.readFile = [this](const std::string& name, std::string& content) {
            return name == "menda/data.bin" && (content = data, true);
        };
        ConvertGltf(job);
        return job;
    }
    std::string data;

private:
    // The view is written before the bytes are appended, because data.size() is then still the
    // offset at which this list will begin.
    int Add(const std::string& bytes, int component, size_t count, const char* type) {
        views.push_back(Print(R"({"buffer":0,"byteOffset":{},"byteLength":{}})", data.size(), bytes.size()));
        accessors.push_back(Print(R"({"bufferView":{},"componentType":{},"count":{},"type":"{}"})", views.size() - 1,
                                  component, count, type));
        data += bytes;
        // Fills up to a multiple of four, so that a list of floats after a list of shorts starts
        // aligned: three shorts take 6 bytes and the next list begins at 8. The view keeps the
        // unpadded length.
        data.resize((data.size() + 3) / 4 * 4);
        return static_cast<int>(accessors.size()) - 1;
    }
    std::vector<std::string> views, accessors;
};

// The first match or null. The pointer leads into the job's own list, so it is good only as long
// as the job lives and its assets don't change.
const ConvertedAsset* AssetOf(const ConvertJob& job, std::string_view kind, std::string_view name) {
    for (auto& asset : job.assets)
        if (asset.kind == kind && asset.name == name) return &asset;
    return nullptr;
}

// A missing or unreadable mesh fails the test here, with the converter's errors in the message,
// and the caller still gets a MeshData. The asset is tested first so that a null one isn't read.
MeshData MeshOf(const ConvertJob& job, std::string_view name) {
    MeshData mesh;
    auto* asset = AssetOf(job, "mesh", name);
    EXPECT_TRUE(asset && ReadMesh(BytesOf(asset->bytes), mesh)) << name << " " << Join(job.errors, "\n");
    return mesh;
}
}  // namespace

TEST(Gltf, AModelThatFacesItsFrontFacesOurs) {
    GltfMaker file;
    // A triangle that faces +z: the model's front. Its right hand reaches to -x there, to +x with us.
    file.Add({0, 0, 1, 1, 0, 1, 0, 1, 1}, "VEC3");
    file.Add({0, 0, 1, 0, 0, 1, 0, 0, 1}, "VEC3");
    file.Add({0, 1, 1, 1, 0, 0}, "VEC2");
    // The first part has normals, texture coordinates and a material. The second is a triangle
    // strip with places alone, so its normals must be made and its material slot stays empty.
    auto job = file.Convert(
        R"("meshes":[{"name":"Body","primitives":[{"attributes":{"POSITION":0,"NORMAL":1,"TEXCOORD_0":2},"material":0},
                                                                       {"attributes":{"POSITION":0},"mode":5}]}],
        "images":[{"uri":"tex/skin%20a.png"}],"textures":[{"source":0}],"materials":[{"name":"Skin","normalTexture":{"index":0}}],
        "nodes":[{"name":"Root","children":[1]},{"name":"Arm","mesh":0,"translation":[1,2,3],"rotation":[0,0.7071068,0,0.7071068]}],"scenes":[{"nodes":[0]}],"scene":0)");
    ASSERT_THAT(job.errors, ElementsAre());
    auto mesh = MeshOf(job, "hero");
    ASSERT_EQ(mesh.subMeshes.size(), 2u);
    EXPECT_EQ(mesh.subMeshes[0].material, "hero") << "its only material is named after the file";
    EXPECT_EQ(mesh.boundsMin, glm::vec3(-1, 0, 1));
    // Mirroring x alone would turn the product of the edges from +z to -z: (-1,0,0) × (0,1,0) =
    // (0,0,-1). It stays +z only if the winding of each triangle is reversed too.
    for (size_t i = 0; i < mesh.indices.size(); i += 3) {
        auto a = mesh.positions[mesh.indices[i]], b = mesh.positions[mesh.indices[i + 1]],
             c = mesh.positions[mesh.indices[i + 2]];
        EXPECT_EQ(glm::cross(b - a, c - a), glm::vec3(0, 0, 1)) << "the front shows its corners clockwise";
        EXPECT_EQ(mesh.normals[mesh.indices[i]], glm::vec3(0, 0, 1)) << "the second part's are made";
    }
    // The picture's right is +x in the file and its upper edge +y; v = 1 at the upper edge with us.
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(mesh.uv0[i].y, mesh.positions[i].y);
    // The file has no tangents, so these are computed. u grows towards the file's +x, which is -x
    // here. The normal crossed with that tangent gives (0,-1,0), so w has to be -1 for the second
    // direction to point up, the way v grows.
    EXPECT_EQ(glm::vec3(mesh.tangents[0]), glm::vec3(-1, 0, 0));
    EXPECT_EQ(glm::cross(mesh.normals[0], glm::vec3(mesh.tangents[0])) * mesh.tangents[0].w, glm::vec3(0, 1, 0));

    EXPECT_EQ(job.assets[0].kind, "model");
    // Mirroring x negates the x of the place and the y of the turn, while w stays. The parent is
    // the index of Root in the node list, and there is one material entry for each of the two
    // parts.
    EXPECT_THAT(
        job.assets[0].bytes,
        HasSubstr(
            R"({"name":"Arm","parent":0,"position":[-1,2,3],"rotation":[0,-0.707107,0,0.707107],"scale":[1,1,1],"mesh":"menda/hero.gltf:hero","materials":["menda/hero.gltf:hero",""]})"));
    // The %20 in the uri is decoded to a space and the path is joined to the folder of the glTF
    // file.
    EXPECT_EQ(AssetOf(job, "material", "hero")->references.at(0).path, "menda/tex/skin a.png");
}

TEST(Gltf, SkinsBlendShapesAndClips) {
    GltfMaker file;
    file.Add({0, 0, 0, 1, 0, 0, 0, 1, 0}, "VEC3");
    file.AddShorts({1, 0, 0, 0, 0, 1, 0, 0, 1, 1, 0, 0}, "VEC4");
    // The first vertex has 0.2 on joint 1 and 0.6 on joint 0, which don't add up to one. Sorted
    // and normalised, joint 0 comes first with 0.6 / 0.8 = 0.75.
    file.Add({0.2f, 0.6f, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}, "VEC4");
    // glTF writes matrices column by column, so 5, 6, 7 is the shift of the first one; mirrored,
    // it becomes -5, 6, 7.
    file.Add({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, "MAT4");
    file.Add({0, 0, 0, 0, 0, 0, 2, 3, 4}, "VEC3");
    file.AddShorts({0, 1, 2});
    file.Add({0, 1}, "SCALAR");                                      // 6: times
    file.Add({1, 0, 0, 3, 0, 0}, "VEC3");                            // 7: places
    file.Add({0, 0, 0, 1, 0, -0.7071068f, 0, -0.7071068f}, "VEC4");  // 8: +90° about y, written with the far sign
    // A cubic key is three numbers: the tangent coming in, the value and the tangent going out.
    // The values are thus 0 and 1 with flat tangents, which gives 0.5 halfway.
    file.Add({0, 0, 0, 0, 1, 0}, "SCALAR");                          // 9: a cubic weight
    auto job = file.Convert(
        R"("meshes":[{"name":"Body","extras":{"targetNames":["Smile"]},"primitives":[{"indices":5,"targets":[{"POSITION":4}],
            "attributes":{"POSITION":0,"JOINTS_0":1,"WEIGHTS_0":2}}]}],
        "skins":[{"joints":[1,2],"inverseBindMatrices":3}],
        "nodes":[{"name":"Body","mesh":0,"skin":0},{"name":"Hips","children":[2]},{"name":"Spine"}],"scenes":[{"nodes":[0,1]}],
        "animations":[{"name":"Wave","extras":{"loop":true,"events":[{"time":0.5,"function":"OnHit","number":2}]},
            "samplers":[{"input":6,"output":7},{"input":6,"output":8},{"input":6,"output":9,"interpolation":"CUBICSPLINE"},{"input":6,"output":7,"interpolation":"STEP"}],
            "channels":[{"sampler":0,"target":{"node":2,"path":"translation"}},{"sampler":1,"target":{"node":2,"path":"rotation"}},
                        {"sampler":2,"target":{"node":0,"path":"weights"}},{"sampler":3,"target":{"node":1,"path":"scale"}}]},{"name":"Rest","samplers":[],"channels":[]}])");
    ASSERT_THAT(job.errors, ElementsAre());
    auto mesh = MeshOf(job, "hero");
    EXPECT_THAT(mesh.boneNames, ElementsAre("Hips", "Spine"));
    EXPECT_EQ(mesh.bindPoses[0][3], glm::vec4(-5, 6, 7, 1));
    EXPECT_EQ(mesh.blendShapes[0].name, "Smile");
    float shifted = 0;
    // Vertices are recognised by their place, not their number, so the test doesn't depend on
    // their order in the result. Only one vertex is shifted, by 2 in the file's x, so the sum over
    // all of them must be -2.
    for (size_t i = 0; i < 3; ++i) {
        shifted += mesh.blendShapes[0].positions[i].x;
        if (mesh.positions[i] != glm::vec3(0)) continue;
        EXPECT_EQ(mesh.boneWeights[i].bone[0], 0) << "the strongest comes first";
        EXPECT_FLOAT_EQ(mesh.boneWeights[i].weight[0], 0.75f);
    }
    EXPECT_EQ(shifted, -2);

    ClipData clip;
    // "Wave" is found under its own name because "Rest" stands beside it; an only clip would take
    // the name of the file.
    ASSERT_TRUE(ReadClip(BytesOf(AssetOf(job, "clip", "Wave")->bytes), clip));
    EXPECT_TRUE(clip.loop);
    EXPECT_EQ(clip.events.at(0).function, "OnHit");
    float v[4];
    // Samples into the shared v and returns its first number; the other components stay in v for
    // whoever needs them.
    auto at = [&](size_t curve, float time) {
        clip.curves[curve].Sample(time, v);
        return v[0];
    };
    EXPECT_EQ(clip.curves[0].path, "Hips/Spine");
    // A quarter of the way from 1 to 3 is 1.5, mirrored to -1.5.
    EXPECT_EQ(at(0, 0.25f), -1.5f);
    // A turn to the model's left stays one: from +z, its front, to its left hand, +x there and -x here.
    clip.curves[1].Sample(0.5f, v);
    // glm's quaternion takes w first, while the curve gives it last. The second key is the same
    // turn as its negated form, so halfway lies 45° and both parts are 0.7071 in size; blending
    // the raw signs would go the long way round.
    auto front = glm::quat(v[3], v[0], v[1], v[2]) * glm::vec3(0, 0, 1);
    EXPECT_NEAR(front.x, -0.7071f, 0.001f);
    EXPECT_NEAR(front.z, 0.7071f, 0.001f);
    EXPECT_EQ(clip.curves[2].property, "blendShape.Smile");
    EXPECT_EQ(at(2, 0.5f), 0.5f);
    // The keys are 1 and 3, so a linear curve would be at 2.8 here. The 1 also shows that a scale
    // isn't mirrored as a place is.
    EXPECT_EQ(at(3, 0.9f), 1) << "a stepped curve waits for its next key";
}

TEST(Gltf, AnOnlyClipHasTheFilesNameAndItsOwn) {
    auto names = [](const std::string& clips) {
        GltfMaker file;
        file.Add({0}, "SCALAR");
        auto job = file.Convert(R"("nodes":[{"name":"Hips"}],"animations":[)" + clips + "]");
        std::vector<std::string> all;
        // A "?" after the name marks a spare asset, so one list shows both the names and which of
        // them are spare.
        for (auto& asset : job.assets)
            if (asset.kind == "clip") all.push_back(asset.name + (asset.spare ? "?" : ""));
        return all;
    };
    EXPECT_THAT(names(R"({"name":"Rig|Run","samplers":[],"channels":[]})"), ElementsAre("hero", "Rig|Run?"));
    // A name that differs from the file's only in case adds no spare.
    EXPECT_THAT(names(R"({"name":"Hero","samplers":[],"channels":[]})"), ElementsAre("hero"));
    EXPECT_THAT(names(R"({"samplers":[],"channels":[]})"), ElementsAre("hero"));
}

TEST(Gltf, MaterialsShineAndPlaceTheirPictures) {
    GltfMaker file;
    // Nothing in the JSON refers to this number; it only keeps the buffer and the accessor list
    // from being empty.
    file.Add({0}, "SCALAR");
    auto job = file.Convert(R"("extensionsUsed":["KHR_texture_transform"],"images":[{"uri":"a.png"}],
        "textures":[{"source":0}],"nodes":[],"materials":[{"name":"Lamp","emissiveFactor":[1,0.5,0],"extensions":{"KHR_materials_emissive_strength":{"emissiveStrength":4}},
         "extras":{"keywords":["_TOON"],"values":{"_Rim":2}},
         "pbrMetallicRoughness":{"baseColorFactor":[0.2158605,1,0,0.5],"baseColorTexture":{"index":0,
            "extensions":{"KHR_texture_transform":{"scale":[2,4],"offset":[0.25,0.5]}}}}}])");
    ASSERT_THAT(job.errors, ElementsAre());
    EXPECT_THAT(job.warnings, ElementsAre());
    auto* lamp = AssetOf(job, "material", "hero");
    ASSERT_TRUE(lamp);
    auto json = Json::Parse(lamp->bytes, "lamp");
    EXPECT_NEAR(json["color"][size_t(0)].Float(), 0.5f, 0.002f)
        << "glTF's colours are linear, ours as people pick them";
    EXPECT_EQ(json["color"][3].Float(), 0.5f) << "but not how much shows through";
    // Four times and twice as bright as white.
    EXPECT_NEAR(gpu::SrgbToLinear(json["emission"][size_t(0)].Float()), 4, 0.01f);
    EXPECT_NEAR(gpu::SrgbToLinear(json["emission"][1].Float()), 2, 0.01f);
    // The file counts from the upper edge: its v of 0 is ours of 1, and both land on the same spot.
    std::vector<float> transform;
    // With v = 1 - t, where t is the file's, the file's 4t + 0.5 becomes 1 - (4(1 - v) + 0.5) = 4v
    // - 3.5. The scale stays and only the offset in v changes.
    for (auto& number : json["textureTransform"]) transform.push_back(number.Float());
    EXPECT_THAT(transform, ElementsAre(2, 4, 0.25f, 1 - 4 - 0.5f));
    EXPECT_EQ(json["keywords"][size_t(0)].Text(), "_TOON");
    EXPECT_EQ(json["values"]["_Rim"].Float(), 2);
}

TEST(Gltf, SaysWhatIsWrong) {
    struct {
        std::string rest, error;
    } cases[] = {
        {R"("meshes":[{"primitives":[{"attributes":{"POSITION":0},"indices":1}]}],"nodes":[{"mesh":0}])",
         "uses vertex 9 of 3"},
        {R"("meshes":[{"primitives":[{"attributes":{"POSITION":7}}]}],"nodes":[{"mesh":0}])",
         "accessor 7 doesn't exist"},
        {R"("nodes":[{"children":[1]},{"children":[0]}],"scenes":[{"nodes":[0]}])", "has two parents or is its own"},
        {R"("nodes":[{"mesh":3}])", "mesh 3 doesn't exist"},
        {R"("extensionsRequired":["KHR_draco_mesh_compression"],"extensionsUsed":["KHR_draco_mesh_compression"],"nodes":[])",
         "export it without"},
    };
    // Each case gets the same two accessors: 0 holds three places, 1 the indices 0, 1, 9.
    // ElementsAre with a single matcher also demands that there is one error and no more that
    // follow from it.
    for (auto& [rest, error] : cases) {
        GltfMaker file;
        file.Add({0, 0, 0, 1, 0, 0, 0, 1, 0}, "VEC3");
        file.AddShorts({0, 1, 9});
        EXPECT_THAT(file.Convert(rest).errors, ElementsAre(HasSubstr(error)));
    }
    GltfMaker elsewhere;
    elsewhere.Add({0}, "SCALAR");
    // The maker knows only menda/data.bin, so from another folder the buffer can't be found.
    EXPECT_THAT(elsewhere.Convert("\"nodes\":[]", "other/hero.gltf").errors,
                ElementsAre(HasSubstr("File not found : data.bin")));
}

TEST(MeshData, DamagedBytesAreRefused) {
    MeshData mesh;
    mesh.positions = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}};
    mesh.normals.resize(3), mesh.boneWeights.resize(3), mesh.indices = {0, 1, 2};
    mesh.subMeshes = {{0, 3, "Skin"}}, mesh.bindPoses = {glm::mat4(1)}, mesh.boneNames = {"Hips"};
    mesh.blendShapes = {{"Smile", mesh.positions, {}, {}}};
    auto bytes = WriteMesh(mesh);
    MeshData read;
    ASSERT_TRUE(ReadMesh(BytesOf(bytes), read));
    EXPECT_EQ(WriteMesh(read), bytes);
    // Every shorter piece must be refused, the empty one included; there is no length at which the
    // rest could pass as optional.
    for (size_t i = 0; i < bytes.size(); ++i) EXPECT_FALSE(ReadMesh(BytesOf(bytes).first(i), read)) << i;
    // The fixed seed makes a failing round come back on the next run.
    std::mt19937 random(5);
    for (int round = 0; round < 20000; ++round) {
        auto bad = bytes;
        // Changes one to three bytes, since n starts at 0 to 2 and the loop includes 0. About a
        // third of them become 0xff, which makes counts and indices very large.
        for (int n = random() % 3; n >= 0; --n)
            bad[random() % bad.size()] = static_cast<char>(random() % 3 ? random() : 0xff);
        // Damage may go unnoticed, in a coordinate for example. What was accepted must still be
        // sound: the loops index without checks of their own and rely on the reader having refused
        // ranges, vertices and bones that don't exist.
        if (!ReadMesh(BytesOf(bad), read)) continue;
        for (auto& part : read.subMeshes)
            for (auto i = part.firstIndex; i < part.firstIndex + part.indexCount; ++i) {
                ASSERT_LT(read.indices[i], read.positions.size());
                ASSERT_TRUE(read.boneWeights.empty() ||
                            read.boneWeights[read.indices[i]].bone[0] < read.bindPoses.size());
            }
    }
}
}  // namespace engine

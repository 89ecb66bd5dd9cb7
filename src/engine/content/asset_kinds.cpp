#include "engine/content/asset_kinds.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/content/asset_reader.h"
#include "engine/content/picture_data.h"
#include "engine/content/shader_sources.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// --- plain data -----------------------------------------------------------------------------------------------------

ASSET_READER("text", TextAsset) {
    auto* asset = new TextAsset;
    asset->text = read.bytes.Text();
    return asset;
}

ASSET_PREPARER("clip", ClipData) {
    if (!ReadClip(read.bytes.Span(), data)) throw AssetFault("the clip is damaged");
}
ASSET_READER("clip", ClipAsset) {
    auto* asset = new ClipAsset;
    // The curves are moved out, so the prepared data is empty of them afterwards and serves one
    // asset only.
    asset->clip = std::move(read.Prepared<ClipData>());
    return asset;
}

ASSET_READER("manifest", ManifestAsset) {
    std::string error;
    // The bytes are given away here. A null manifest means failure, with the reason in `error`; it
    // is thrown before the asset is made, so nothing has to be freed.
    auto manifest = Manifest::Read(std::move(read.bytes), error);
    if (!manifest) throw AssetFault(error);
    auto* asset = new ManifestAsset;
    asset->manifest = std::move(manifest);
    return asset;
}

namespace {
/// References inside records: paths of other assets.
class RecordReferences : public References {
public:
    explicit RecordReferences(AssetRead& read) : read_(read) {}
    // A reference is written as a path; the type of the field decides as what that path is looked
    // up.
    Object* Find(const Json& written, const Type& wanted) override { return read_.FindAny(written.Text(), wanted); }
    // A complaint is only a warning with path and line, so by itself it doesn't stop the record
    // from loading.
    void Complain(int line, const std::string& text) override { Warn("{}:{}: {}", read_.path, line, text); }

private:
    AssetRead& read_;
};
}  // namespace

ASSET_PREPARER("data", Json) {
    ReadJsonAsset(read, data);
}
// The "type" of the JSON names the class to make, and all other members fill its fields.
ASSET_READER("data", Asset) {
    Json json = std::move(read.Prepared<Json>());
    std::string name = json["type"].Text();
    const Type* type = FindType(name);
    // The class must be known, be an Asset and have a maker. The later cast to Asset relies on the
    // second test, the call of `make` on the third.
    if (!type || !type->IsA(TypeFor<Asset>()) || !type->make) {
        // Gathers by the same conditions as above, so that a suggested name is one that would have
        // been accepted.
        std::vector<std::string> known;
        for (const Type* other : AllTypes())
            if (other->IsA(TypeFor<Asset>()) && other->make) known.push_back(other->name);
        throw AssetFault(Print("no record class \"{}\"{}", name, DidYouMean(name, known)));
    }
    // "type" chose the class and isn't one of its fields, so it goes before the fields are read.
    json.Remove("type");
    auto* record = static_cast<Asset*>(type->make());
    RecordReferences references(read);
    FieldsFromJson(*type, json, static_cast<Instance*>(record), references);
    return record;
}

// --- pictures -------------------------------------------------------------------------------------------------------

namespace {
// What the preparer hands to the reader. `pixels` has two bytes for each pixel if `wide`,
// otherwise four; the lowest row comes first, except in cubes, which keep the order of the
// picture.
struct PreparedPicture {
    int width = 0, height = 0;
    bool wide = false;
    std::vector<uint8_t> pixels;
    Json settings;
};
// Finds the written word among the choices, in small or capital letters: "Point" gives the value
// of "point". A missing key gives `otherwise` silently, an unknown word gives it with a warning
// that lists the choices.
template <class T>
T ChoiceOf(const Json& settings, const char* key, const std::string& path,
           std::initializer_list<std::pair<const char*, T>> choices, T otherwise) {
    const Json& json = settings[key];
    std::vector<std::string> names;
    for (auto& [name, value] : choices) {
        if (EqualNoCase(json.Text(), name)) return value;
        names.emplace_back(name);
    }
    if (settings.Has(key))
        Warn("{}.json:{}: \"{}\" takes {}, not \"{}\"{}", path, json.line, key, Join(names, ", "), json.Text(),
             DidYouMean(json.Text(), names));
    return otherwise;
}
}  // namespace

/// The settings of a picture, all of them optional:
///     {"linear": false, "mipmaps": true, "filter": "point" | "bilinear" | "trilinear",
///      "wrap": "repeat" | "clamp" | "mirror",
///      "border": [left, bottom, right, top], "pivot": [0.5, 0.5], "pixelsPerUnit": 100, "area": [x, y, width, height],
///      "cube": false}
/// A grey PNG of 16 bits keeps them, and is always linear: a height map.
/// A cube's picture holds its six sides, one below the other: +x, -x, +y, -y, +z, -z, as seen from inside.
ASSET_PREPARER("texture", PreparedPicture) {
    PictureData picture;
    if (!ReadPicture(std::move(read.bytes), picture)) throw AssetFault("the picture is damaged");
    if (!picture.settings.empty())
        data.settings = Json::Parse(picture.settings, read.path + ".json", JsonRules::Written);
    data.width = int(picture.width), data.height = int(picture.height), data.wide = picture.wide;
    auto from = picture.Pixels();
    // The six sides must fill the picture exactly: 256 wide needs 1536 high. Its rows are copied
    // as they are, without the turning below. A wide picture doesn't come here even if its
    // settings say "cube".
    if (data.settings["cube"].Bool() && !data.wide) {
        if (data.height != data.width * 6)
            throw AssetFault(
                Print("a cube's picture is six times as high as wide, not {} x {}", data.width, data.height));
        data.pixels.assign(from.begin(), from.end());
        return;
    }
    // Textures keep their lowest row first.
    size_t row = size_t(picture.width) * (picture.wide ? 2 : 4);
    data.pixels.reserve(from.size());
    // Copies whole rows from the last to the first. With 4 x 3 pixels of four bytes a row has 16,
    // so bytes 32 to 47 go first, then 16 to 31, then 0 to 15. The test comes before the decrement
    // because `y` is unsigned and could never fall below zero.
    for (size_t y = picture.height; y-- > 0;)
        data.pixels.insert(data.pixels.end(), from.begin() + ptrdiff_t(y * row),
                           from.begin() + ptrdiff_t((y + 1) * row));
}
ASSET_READER("texture", Texture) {
    auto& picture = read.Prepared<PreparedPicture>();
    const Json& settings = picture.settings;
    bool linear = settings["linear"].Bool();
    // `wide` is asked before "cube", in step with the preparer: it has turned the rows of a wide
    // picture and has not checked its height for six sides.
    auto* texture = picture.wide ? Texture::FromHeights(picture.width, picture.height, std::move(picture.pixels))
                    : settings["cube"].Bool()
                        ? Texture::CubeFromPixels(picture.width, std::move(picture.pixels), linear)
                        : Texture::FromPixels(picture.width, picture.height, std::move(picture.pixels), linear);
    using gpu::Filter, gpu::Wrap;
    // Pictures are shown smaller than they are, on panels too: without smaller levels they flicker and fray.
    texture->mipmaps = settings["mipmaps"].Bool(!EqualNoCase(settings["filter"].Text(), "point"));
    // Must follow the choice of mipmaps, since the default depends on it: trilinear with smaller
    // levels, bilinear without. If "mipmaps" isn't written, only the filter "point" turns them
    // off.
    texture->SetFilter(
        ChoiceOf(settings, "filter", read.path,
                 {{"point", Filter::Point}, {"bilinear", Filter::Bilinear}, {"trilinear", Filter::Trilinear}},
                 texture->mipmaps ? Filter::Trilinear : Filter::Bilinear));
    texture->SetWrap(ChoiceOf(settings, "wrap", read.path,
                              {{"repeat", Wrap::Repeat}, {"clamp", Wrap::Clamp}, {"mirror", Wrap::Mirror}},
                              Wrap::Repeat));
    return texture;
}
/// Magenta and black squares.
static Texture* MakeMissingPicture() {
    auto* texture = Texture::Make(64, 64);
    // Squares of 8 pixels, eight in each direction: pixel (0, 0) has the sum 0 and is magenta,
    // pixel (8, 0) has 1 and is black, pixel (8, 8) has 2 and is magenta again.
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            texture->SetPixel(x, y, (x / 8 + y / 8) % 2 ? Color{0, 0, 0, 1} : Color{1, 0, 1, 1});
    texture->SetFilter(gpu::Filter::Point);
    return texture;
}
// Makes a new picture for each call, unlike FallbackFor, which gives out one for the whole world.
ASSET_STAND_IN("texture", Texture) {
    return MakeMissingPicture();
}

ASSET_PREPARER("sprite", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("sprite", Sprite) {
    // A sprite shares its path with its picture: asked for as a Texture, the same path gives the
    // picture that the sprite shows.
    auto* texture = read.Find<Texture>(read.path);
    if (!texture) throw AssetFault("its picture is missing");
    const Json& settings = read.Prepared<Json>();
    auto* sprite = Sprite::Whole(texture);
    // Reads one number of a list, with a default for each place, so that "pivot" and "border" may
    // be left out.
    auto number = [&](const char* key, size_t i, float otherwise) { return settings[key][i].Float(otherwise); };
    sprite->pivot = {number("pivot", 0, 0.5f), number("pivot", 1, 0.5f)};
    sprite->border = {number("border", 0, 0), number("border", 1, 0), number("border", 2, 0), number("border", 3, 0)};
    // The lower limit keeps the number above zero: a written 0 or -5 becomes 0.001.
    sprite->pixelsPerUnit = std::max(0.001f, settings["pixelsPerUnit"].Float(100));
    // Without an "area" the sprite keeps the one that `Whole` gave it.
    if (settings.Has("area"))
        sprite->area = {number("area", 0, 0), number("area", 1, 0), number("area", 2, 0), number("area", 3, 0)};
    return sprite;
}
ASSET_STAND_IN("sprite", Sprite) {
    return Sprite::Whole(MakeMissingPicture());
}

namespace {
struct MissingPictures {  // as long-lived as their world
    // The sprite is made from the texture, so `texture` has to stay declared before `sprite`:
    // members are initialized in the order of their declaration.
    explicit MissingPictures(World&) : texture(MakeMissingPicture()), sprite(Sprite::Whole(texture.Get())) {}
    // The sprite goes first, as it refers to the texture.
    ~MissingPictures() { DestroyNow(sprite.Get()), DestroyNow(texture.Get()); }
    Ref<Texture> texture;
    Ref<Sprite> sprite;
};
}  // namespace
// --- meshes, materials, shaders -------------------------------------------------------------------------------------

ASSET_PREPARER("mesh", MeshData) {
    if (!ReadMesh(read.bytes.Span(), data)) throw AssetFault("the mesh is damaged");
}
ASSET_READER("mesh", Mesh) {
    return Mesh::Make(read.name, std::move(read.Prepared<MeshData>()));
}
/// A cube that fills a metre.
static Mesh* MakeMissingMesh() {
    MeshData data;
    // Each side has four corners of its own, 24 in all, because corners shared between sides could
    // have only one normal. Half of `side` is the axis, and odd sides face its positive direction:
    // side 3 is the one at y = 0.5, where bit 0 of `corner` moves along z and bit 1 along x.
    for (int side = 0; side < 6; ++side) {
        int axis = side / 2;
        float sign = side % 2 ? 1.0f : -1.0f;
        auto first = uint32_t(data.positions.size());
        for (int corner = 0; corner < 4; ++corner) {
            vec3 place(0), normal(0);
            normal[axis] = sign;
            place[axis] = sign * 0.5f;
            place[(axis + 1) % 3] = corner & 1 ? 0.5f : -0.5f;
            place[(axis + 2) % 3] = corner & 2 ? 0.5f : -0.5f;
            data.positions.push_back(place), data.normals.push_back(normal);
            data.uv0.push_back({corner & 1 ? 1.0f : 0.0f, corner & 2 ? 1.0f : 0.0f});
        }
        // The two orders wind the triangles so that the cross product of their edges points along
        // the normal on both kinds of sides. With one order for all, half of the cube would face
        // inwards. `first` moves the indices to this side's corners: side 1 begins at 4.
        for (uint32_t i : sign > 0 ? std::array{0, 1, 2, 2, 1, 3} : std::array{0, 2, 1, 1, 2, 3})
            data.indices.push_back(first + i);
    }
    return Mesh::Make("missing", std::move(data));
}
ASSET_STAND_IN("mesh", Mesh) {
    return MakeMissingMesh();
}

ASSET_PREPARER("shader", ShaderSources) {
    if (!ReadShaderSources(read.bytes.Span(), data)) throw AssetFault("the shader is damaged");
}
ASSET_READER("shader", Shader) {
    auto& sources = read.Prepared<ShaderSources>();
    // Answers the compiler's questions for included files from the prepared sources alone; a path
    // that isn't among them gives nothing.
    auto reader = [&](const std::string& path) -> std::optional<std::string> {
        auto* text = sources.Find(path);
        return text ? std::optional(*text) : std::nullopt;
    };
    // The first of the files is the shader itself.
    auto* compiled = Graphics::Current().Shaders().Add(sources.files[0].text, sources.files[0].path, reader,
                                                       std::string(shaderIncludeFolder));
    // The asset keeps only the name. The compiled shader stays with the graphics, where WarmUp too
    // finds it by name.
    auto* shader = new Shader;
    shader->name = compiled->name();
    return shader;
}

namespace {
/// What glTF says of a surface, in the words of the standard shader.
Json StandardMaterial(const Json& surface) {
    Json values = Json::Object(), keywords = Json::Array(), json = Json::Object();
    // Copies a property under its new name only if it is written, so that `values` holds no entry
    // for what the surface leaves open.
    auto take = [&](const char* from, const char* to) {
        if (surface.Has(from)) values.Set(to, surface[from]);
    };
    take("color", "_Color"), take("texture", "_MainTex"), take("normalTexture", "_NormalTex");
    take("metallicRoughnessTexture", "_PBRTex"), take("metallic", "_Metal"), take("roughness", "_Roughness");
    take("occlusion", "_Occlusion"), take("textureTransform", "_MainTex_ST");
    // Often one picture holds occlusion, metal and roughness together. If both entries name the
    // same one, `_PBRTex` already has it, and no second texture is set.
    if (surface["occlusionTexture"].Text() != surface["metallicRoughnessTexture"].Text())
        take("occlusionTexture", "_OcclusionTex");
    // The keyword and the texture both hang on "emission"; an "emissionTexture" alone has no
    // effect.
    if (surface.Has("emission"))
        take("emission", "_EmissionColor"), take("emissionTexture", "_EmissionTex"), keywords.Add("EMISSION_ON");
    // A missing roughness counts as 1, fully rough, so a plain surface gets no reflections. A
    // metallic of 0 with a roughness of 0.5 does get them.
    if (surface["metallic"].Float() > 0 || surface["roughness"].Float(1) < 0.6f ||
        surface.Has("metallicRoughnessTexture"))
        keywords.Add("REFLECTION_ON");
    if (surface["doubleSided"].Bool()) values.Set("_Cull", 0);
    std::string alpha = surface["alpha"].Text();
    int queue = -1;
    // Only a mask takes over its cutoff. Alpha of any other kind than "mask" and "blend" leaves
    // the queue at -1.
    if (alpha == "mask") {
        take("cutoff", "_Cutoff");
        keywords.Add("ALPHA_TEST_ON");
        queue = 2450;
    } else if (alpha == "blend") {
        values.Set("_SrcBlend", 5), values.Set("_DstBlend", 10),
            values.Set("_ZWrite", 0);  // source alpha over what is there
        queue = 3000;
    }
    // What the file sets by the shader's own names comes last, so that it wins over what was
    // derived above, such as `_Cull`.
    for (auto& [key, value] : surface["values"].Members()) values.Set(key, value);
    for (const Json& keyword : surface["keywords"]) keywords.Add(keyword);
    json.Set("values", std::move(values));
    json.Set("keywords", std::move(keywords));
    json.Set("queue", queue);
    return json;
}
}  // namespace

ASSET_PREPARER("material", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("material", Material) {
    Json json = std::move(read.Prepared<Json>());
    // Tells the two ways of writing a material apart. One with a "shader", or with "values" and no
    // "metallic", is already in the engine's form. All others describe a surface and are
    // translated; if such a one has "values" as well, StandardMaterial merges them in.
    if (!json.Has("shader") && (!json.Has("values") || json.Has("metallic"))) json = StandardMaterial(json);
    auto* material = Material::FromJson(json, read.path);
    material->name = read.name;
    return material;
}
static Material* MakeMissingMaterial() {
    auto* material = Material::Make("Kalvo/Standard/SimplePBR");
    material->SetColor("_Color", {1, 0, 1, 1});
    return material;
}
ASSET_STAND_IN("material", Material) {
    return MakeMissingMaterial();
}

ASSET_PREPARER("variants", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("variants", ShaderVariants) {
    auto* asset = new ShaderVariants;
    const Json& json = read.Prepared<Json>();
    asset->level = int(json["level"].Int());
    for (const Json& written : json["variants"]) {
        // A pass that isn't written becomes -1, which WarmUp takes for all passes that aren't
        // compute passes.
        ShaderVariants::Variant variant{
            written["shader"].Text(), {}, int(written["pass"].Int(-1)), int(written["kind"].Int())};
        for (const Json& keyword : written["keywords"]) variant.keywords.push_back(keyword.Text());
        asset->variants.push_back(std::move(variant));
    }
    return asset;
}

// Asks for each listed variant once, so that it is compiled before it is first drawn. The mark is
// set before the work begins, so later calls return at once, even if a shader was missing the
// first time.
void ShaderVariants::WarmUp() {
    if (std::exchange(warm_, true)) return;
    auto& graphics = Graphics::Current();
    for (auto& variant : variants) {
        gpu::Shader* shader = graphics.Shaders().Find(variant.shader);
        if (!shader) {
            Warn("{}: there is no shader \"{}\" to compile", Describe(), variant.shader);
            continue;
        }
        gpu::KeywordSet keywords;
        for (auto& keyword : variant.keywords) keywords.Set(keyword, true);
        const auto& passes = shader->file().passes;
        // A single pass is asked for with the variant's own keywords and its kind, and with no
        // global ones. A number beyond the shader's passes is passed over.
        if (variant.pass >= 0) {
            if (size_t(variant.pass) < passes.size()) shader->Get(variant.pass, {}, keywords, uint8_t(variant.kind));
            continue;
        }
        // Here the global keywords count as they are at this moment, so those that the scene will
        // use should be set before the call.
        for (size_t pass = 0; pass < passes.size(); ++pass) {
            auto& written = passes[pass];
            if (written.compute.empty()) shader->Get(int32_t(pass), graphics.keywords, keywords);
        }
    }
}

// --- trees ----------------------------------------------------------------------------------------------------------

ASSET_PREPARER("template", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("template", Template) {
    return Template::FromJson(*read.world, read.Prepared<Json>(), read.path);
}
namespace {
/// What stand-ins of templates show; as long-lived as their world.
struct MissingTemplate {
    explicit MissingTemplate(World&) : mesh(MakeMissingMesh()), material(MakeMissingMaterial()) {}
    // The template goes before the mesh and the material that its renderer shows.
    ~MissingTemplate() { DestroyNow(whole.Get()), DestroyNow(mesh.Get()), DestroyNow(material.Get()); }
    Ref<Mesh> mesh;
    Ref<Material> material;
    Ref<Template> whole;  // for templates that name one which isn't there
};
/// A magenta cube where the template's tree would have stood.
Template* MakeMissingTemplate() {
    World& world = World::Current();
    auto* made = Template::FromJson(
        world,
        Json::Parse(R"({"name": "missing template", "components": [{"type": "engine.MeshRenderer"}]})", "stand-in"),
        "");
    // Mesh and material are set by hand, as the JSON could name them only by a path. All missing
    // templates of a world share these two.
    auto& parts = world.Get<MissingTemplate>();
    if (auto* renderer = made->Root()->GetComponent<MeshRenderer>()) {
        renderer->SetMesh(parts.mesh.Get());
        renderer->SetSharedMaterial(parts.material.Get());
    }
    return made;
}
}  // namespace
ASSET_STAND_IN("template", Template) {
    return MakeMissingTemplate();
}
// Compares for the very type: a class derived from Sprite, Texture or Template gets null, like
// every other type. The world owns what is returned, so callers must not destroy it.
Object* FallbackFor(World& world, const Type& wanted) {
    if (&wanted == &TypeFor<Sprite>()) return world.Get<MissingPictures>().sprite.Get();
    if (&wanted == &TypeFor<Texture>()) return world.Get<MissingPictures>().texture.Get();
    if (&wanted == &TypeFor<Template>()) {
        auto& missing = world.Get<MissingTemplate>();
        // Made at the first request and not in the constructor, because MakeMissingTemplate itself
        // asks the world for this MissingTemplate.
        if (!missing.whole) missing.whole = MakeMissingTemplate();
        return missing.whole.Get();
    }
    return nullptr;
}

namespace {
// True if the mesh has bones or blend shapes and so needs the skinned renderer. This loads the
// mesh; one that can't be found counts as rigid.
bool MovesItsVertices(AssetRead& read, const std::string& path) {
    auto* mesh = read.Find<Mesh>(path);
    return mesh && (!mesh->data.boneNames.empty() || !mesh->data.blendShapes.empty());
}
}  // namespace

/// A model becomes a template: an object of the file's name with the model's nodes below it.
ASSET_PREPARER("model", Json) {
    ReadJsonAsset(read, data);
}
// Turns the flat list of nodes, each with the index of its parent, into nested JSON and makes a
// template of that. The first loop checks the depth, the second builds the tree from behind, and
// the bones are bound last.
ASSET_READER("model", Template) {
    const Json& nodes = read.Prepared<Json>()["nodes"];
    // Trees are built and destroyed by recursion.
    constexpr int deepest = 250;
    std::vector<int> depths(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i) {
        // A parent with a lower index has its depth already. Parents -1, 0, 1 give the depths 0,
        // 1, 2. A node that names itself or a later one as its parent counts as a top node, which
        // also rules out circles.
        int64_t parent = nodes[i]["parent"].Int(-1);
        if (parent >= 0 && size_t(parent) < i) depths[i] = depths[size_t(parent)] + 1;
        if (depths[i] > deepest) throw AssetFault(Print("its nodes lie more than {} deep below one another", deepest));
    }
    std::vector<Json> made(nodes.size());
    Json::Array tops;
    // Parents come before their children: from behind, each is complete when it moves into its parent.
    for (size_t i = nodes.size(); i-- > 0;) {
        const Json& node = nodes[i];
        Json object = Json::Object();
        object.Set("name", node["name"]);
        for (const char* key : {"position", "rotation", "scale"}) object.Set(key, node[key]);
        if (node.Has("mesh")) {
            Json renderer = Json::Object();
            renderer.Set("type", MovesItsVertices(read, node["mesh"].Text()) ? "engine.SkinnedMeshRenderer"
                                                                             : "engine.MeshRenderer");
            renderer.Set("mesh", node["mesh"]);
            renderer.Set("materials", node["materials"]);
            object.Set("components", Json::Array{std::move(renderer)});
        }
        // The children came in from last to first, so they are turned round. If nodes 1 and 2
        // belong to node 0, its list is 2, 1 here and becomes 1, 2 as in the file.
        if (made[i].size()) {
            Json::Array children(made[i].Items().rbegin(), made[i].Items().rend());
            object.Set("children", std::move(children));
        }
        // The same test as in the first loop; if the two differed, the depth checked there would
        // not be that of the tree built here.
        int64_t parent = node["parent"].Int(-1);
        if (parent >= 0 && size_t(parent) < i)
            made[size_t(parent)].Add(std::move(object));
        else
            tops.push_back(std::move(object));
    }
    // The top nodes were gathered from behind as well.
    std::reverse(tops.begin(), tops.end());
    Json root = Json::Object();
    root.Set("name", read.name);
    root.Set("children", std::move(tops));
    auto* model = Template::FromJson(*read.world, root, read.path);
    // Bones are nodes of the same tree and may lie anywhere in it, so binding has to wait until
    // the whole tree exists.
    for (auto* skin : model->Root()->GetComponentsBelow<SkinnedMeshRenderer>(true)) skin->BindBones(*model->Root());
    return model;
}
ASSET_STAND_IN("model", Template) {
    return MakeMissingTemplate();
}

// --- for scripts ----------------------------------------------------------------------------------------------------

DESCRIBE(TextAsset) {
    type.Base<Asset>();
    type.Summary("A text, or any bytes.");
    // Both names reach the same member: scripts may take it as text or as bytes, and can change it
    // through neither.
    type.State<&TextAsset::text>("text").readOnly = true;
    type.State<&TextAsset::text>("bytes").readOnly = true;
}
DESCRIBE(ClipAsset) {
    type.Base<Asset>();
    type.Summary("Curves that move the properties of scene objects.");
    type.Property<&ClipAsset::Length>("length");
    type.Property<&ClipAsset::Loops>("loop");
}
DESCRIBE(ManifestAsset) {
    type.Base<Asset>();
}
DESCRIBE(ShaderVariants) {
    type.Base<Asset>();
    type.Summary("Shaders to be compiled before a scene appears.");
    type.Property<&ShaderVariants::IsWarmedUp>("isWarmedUp");
    type.Methods<&ShaderVariants::WarmUp>();
}
}  // namespace engine

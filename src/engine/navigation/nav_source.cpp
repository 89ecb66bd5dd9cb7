#include <algorithm>
#include <map>

#include "engine/base/text.h"
#include "engine/content/asset_reader.h"
#include "engine/content/converters.h"
#include "engine/navigation/nav_mesh.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

/// NAME.navmesh sources: the scene's colliders are made as the game makes them, and baked by the same code.
namespace engine {

namespace {
/// The few assets that colliders need, straight from their sources.
class ColliderSources {
public:
    ColliderSources(World& world, ConvertJob& job) : world_(world), job_(job) {
        world.findAsset = [this](const std::string& path, const Type& wanted) { return Find(path, wanted); };
    }

    /// Scenes and templates with nothing but their tree and colliders.
    Json Bare(const Json& object) {
        Json bare = Json::Object();
        for (auto& [key, value] : object.Members()) {
            if (key == "components") {
                Json::Array kept;
                for (const Json& component : value)
                    if (Counts(component["type"].Text())) kept.push_back(component);
                bare.Set(key, std::move(kept));
            } else if (key == "children") {
                Json::Array children;
                for (const Json& child : value) children.push_back(Bare(child));
                bare.Set(key, std::move(children));
            } else {
                bare.Set(key, value);
            }
        }
        return bare;
    }

    Object* Find(const std::string& path, const Type& wanted) {
        std::string file = path.substr(0, path.rfind(':'));
        std::string name = path.size() > file.size() ? path.substr(file.size() + 1) : "";
        if (&wanted == &TypeFor<Template>()) return FindTemplate(file);
        std::string kind = &wanted == &TypeFor<Mesh>() ? "mesh" : &wanted == &TypeFor<HeightGrid>() ? "heights" : "";
        for (ConvertedAsset& asset : Converted(file)) {
            if (asset.kind != kind || (!name.empty() && !EqualNoCase(asset.name, name))) continue;
            Object*& made = made_[file + ":" + asset.name];
            return made ? made : made = Read(asset, file);
        }
        return nullptr;
    }

private:
    static bool Counts(const std::string& name) {
        const Type* type = FindType(name);
        if (!type) type = FindType("engine." + name);
        return type && type->IsA(TypeFor<Collider>());
    }
    Object* FindTemplate(const std::string& file) {
        Object*& made = made_[file];
        if (made) return made;
        Json json = Json::Object();
        std::string text;
        if (ToLower(file).ends_with(".prefab") && job_.ReadOther(file, text))
            json = Bare(Json::Parse(text, file, JsonRules::Written));
        return made = Template::FromJson(world_, json, file);  // a model's tree has no colliders
    }
    std::vector<ConvertedAsset>& Converted(const std::string& file) {
        auto [known, isNew] = converted_.try_emplace(file);
        const Converter* converter = ConverterOf(file);
        ConvertJob part;
        if (!isNew || !converter || !converter->convert || !job_.ReadOther(file, part.bytes)) return known->second;
        part.path = file;
        part.readFile = [this](const std::string& path, std::string& content) { return job_.ReadOther(path, content); };
        converter->convert(part);
        known->second = std::move(part.assets);
        return known->second;
    }
    Object* Read(ConvertedAsset& asset, const std::string& file) {
        AssetRead read;
        read.name = asset.name, read.path = file, read.kind = asset.kind, read.world = &world_;
        read.bytes = Bytes(asset.bytes.size());
        std::copy(asset.bytes.begin(), asset.bytes.end(), read.bytes.data());
        for (auto* preparer = AssetPreparer::first; preparer; preparer = preparer->next)
            if (asset.kind == preparer->kind) preparer->prepare(read);
        for (auto* reader = AssetReader::first; reader; reader = reader->next)
            if (asset.kind == reader->kind) return reader->read(read);
        return nullptr;
    }
    World& world_;
    ConvertJob& job_;
    std::map<std::string, std::vector<ConvertedAsset>> converted_;
    std::map<std::string, Object*> made_;
};

void ConvertNavMesh(ConvertJob& job) {
    std::lock_guard guard(MainThreadsPlace());
    try {
        Json json = Json::Parse(job.bytes, job.path, JsonRules::Written);
        std::string scene = json["scene"].Text(), text;
        if (!job.ReadOther(scene, text))
            return job.Error(json["scene"].line, Print("there is no scene \"{}\": write its path as in "
                                                       "\"level/town/town.lvl\"",
                                                       scene));
        NavMeshSettings settings;
        settings.radius = json["radius"].Float(settings.radius),
        settings.height = json["height"].Float(settings.height);
        settings.climb = json["climb"].Float(settings.climb), settings.slope = json["slope"].Float(settings.slope);
        if (json.Has("layers")) settings.layers = 0;
        for (const Json& layer : json["layers"]) settings.layers |= 1u << (layer.Int() & 31);

        World world;
        ColliderSources sources(world, job);
        Json tree = Json::Object();
        tree.Set("children", Json::Parse(text, scene, JsonRules::Written)["objects"]);
        auto* all = Template::FromJson(world, sources.Bare(tree), scene);
        TriangleSoup soup;
        AddColliders(*all->Root(), settings.layers, soup);
        if (soup.triangles.empty())
            job.Warning(0, Print("{} has no colliders on these layers: nobody will find a way there", scene));
        auto* mesh = NavMesh::Bake(soup, settings);
        job.Add({job.Name(), "navmesh", mesh->Write(), {}});
        DestroyNow(mesh);
        DestroyNow(all);
    } catch (const std::exception& error) {
        job.Error(0, error.what());
    }
}
const bool registered = AddConverter({".navmesh", "navmesh", ConvertNavMesh});
}  // namespace
}  // namespace engine

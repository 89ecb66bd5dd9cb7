#pragma once
#include <memory>
#include <string>

#include "engine/base/json.h"
#include "engine/scene/asset.h"
#include "engine/scene/world.h"

/// Templates: trees of scene objects kept aside for copies, and the JSON files that templates and scenes are written
/// in.
///
///     {"name": "Lamp", "layer": 4, "tag": "", "position": [1, 0, 2], "rotation": [0, 90, 0], "scale": [1, 1, 1],
///      "components": [{"type": "MapLamp", "range": 5, "door": "../Door", "picture": "ui/lamp.png"}],
///      "children": [{"name": "Glow", "active": false}, {"template": "props/cage.prefab", "position": [0, 2, 0],
///                                                      "parts": {"Bars/Door": {"active": false}}}]}
///
/// "parts" changes what a template brings inside; its components get the new values, and "children" are added to it.
/// A rotation is three angles or a quaternion [x, y, z, w]. On the interface "rect": {"anchorMin", "anchorMax",
/// "anchor", "pivot", "position", "size", "offsetMin", "offsetMax", "depth", "stretch"} stands in for the position.
/// References to objects are paths: "../Door" from the object itself, "/Town/Door" from the file's top; references to
/// assets are their paths. A scene is {"name", "settings", "objects": [...]}.
/// What can't be used is complained of with file, line and cure, and the rest loads. Threads: main thread.
namespace engine {

class Template final : public Asset {
public:
    Template() = default;
    ~Template() override;
    /// The tree that copies are made of. It runs no calls and lies in no scene. None when a script destroyed it.
    SceneObject* Root() const { return root_.Get(); }
    static Template* FromJson(World& world, const Json& json, const std::string& path);

protected:
    void BeDestroyed(bool later) override;

private:
    Ref<SceneObject> root_;
};

/// A deep copy with inner references pointing into the copy; saved fields are copied, run-time ones begin anew. The
/// created calls of active objects run inside. Keeps the original's name and local placement.
/// Raises an error for a tree that is copied into itself over and over, and where a million objects are there already.
SceneObject* Instantiate(const SceneObject& original, SceneObject* parent = nullptr);
SceneObject* Instantiate(const SceneObject& original, vec3 position, const quat& rotation,
                         SceneObject* parent = nullptr);
/// A copy that is a prototype itself, for who keeps one of a live object.
SceneObject* CopyAsPrototype(const SceneObject& original);

void BuildScene(World& world, Scene& scene, const Json& json, const std::string& path);
/// The tree as a file would hold it.
Json TreeToJson(const SceneObject& root);

/// Scenes as files "scenes/<name>.scene" below a folder.
class SceneFolder : public SceneSource {
public:
    explicit SceneFolder(std::string folder) : folder_(std::move(folder)) {}
    Ptr<SceneRead> Read(const std::string& name) override;
    bool Has(const std::string& name) override;

private:
    std::string FindFile(const std::string& name) const;
    std::string folder_;
};

/// A scene's text that is there already.
Ptr<SceneRead> SceneFromText(const std::string& text, const std::string& path);
}  // namespace engine

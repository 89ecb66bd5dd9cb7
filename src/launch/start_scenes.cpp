/*
 * Checks the two scenes that the start depends on while they are being read. A scene passes when a
 * search through its object tree finds the needed component or a template; otherwise a notice is
 * shown and a one-object scene with just that component is built from text.
 */
#include "launch/start_scenes.h"

#include "core/notice.h"
#include "engine/base/text.h"

namespace ZQ {

/// Whether an object of the scene, or one below it, has the component, or comes from a template that may have it.
static bool HoldsComponent(const engine::Json& objects, std::string_view type) {
    // Goes depth first and stops at the first hit. A template counts as one because its components
    // aren't listed here; an empty list gives false.
    for (const engine::Json& object : objects) {
        if (object.Has("template")) return true;
        for (const engine::Json& component : object["components"])
            if (component["type"].Text() == type) return true;
        if (HoldsComponent(object["children"], type)) return true;
    }
    return false;
}

engine::Ptr<engine::SceneRead> StartScenes::Read(const std::string& name) {
    engine::Ptr<engine::SceneRead> read = SceneFolder::Read(name);
    // "INIT" is treated as "Init": the fixed spelling goes into messages and JSON, while the built
    // scene still gets the name as requested.
    const char* scene = engine::EqualNoCase(name, "splash") ? "splash"
                        : engine::EqualNoCase(name, "Init") ? "Init"
                                                            : nullptr;
    if (!scene || (!read && engine::World::Current().CanLoadScene(name))) return read;  // a bundle may have it

    const std::string component = scene == std::string_view("splash") ? "SplashVideo" : "ZQ.Utility.Init";
    std::string problem = engine::Print("{}.scene is missing in the package; install the client again", scene);
    if (const engine::Json* json = read ? read->Result(problem) : nullptr) {
        if (HoldsComponent((*json)["objects"], component)) return read;
        problem = engine::Print(
            "{}.scene has no component \"{}\", which carries the start on; add it, or install the client again", scene,
            component);
    }
    Core::Notice::Show(problem);
    return engine::SceneFromText(
        engine::Print(R"({"name": "{}", "objects": [{"name": "Start", "components": [{"type": "{}"}]}]})", scene,
                      component),
        name);
}
}  // namespace ZQ

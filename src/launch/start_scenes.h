#pragma once
#include "engine/scene/template.h"

/// The package's scenes, of which no start can do without "splash" and "Init". When one of these two is missing,
/// damaged or without the component that carries the start on, a bare stand-in takes its place: the game goes on, and a
/// notice on the screen names the file and the cure. All other scenes are read as they are. Example:
/// world.AddSceneSource(std::make_shared<ZQ::StartScenes>(engine::TheFolders().package + "/scenes"));
namespace ZQ {

class StartScenes final : public engine::SceneFolder {
public:
    using SceneFolder::SceneFolder;
    engine::Ptr<engine::SceneRead> Read(const std::string& name) override;
};
}  // namespace ZQ

#pragma once
#include <string>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/device/image.h"

/// What designers place in a scene and players never see - paths, curves, areas - drawn over a picture of it.
/// Example: Overlay overlay; overlay.Take(*object); overlay.Draw(picture, camera); picture.Save("paths.png");
namespace tools {

struct Overlay {
    struct Line {
        std::string name;
        std::vector<engine::vec3> points;  // in the world
        std::vector<engine::vec3> dots;    // what a designer moves
        engine::Color color;
    };
    std::vector<Line> lines;

    /// All of the object and of what lies below it, without switched-off branches.
    void Take(const engine::SceneObject& object);
    engine::Bounds Extent() const;
    void Draw(engine::image::Picture& picture, const engine::Camera& camera) const;
};
}  // namespace tools

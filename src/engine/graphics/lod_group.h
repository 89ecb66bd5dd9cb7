#pragma once
#include <vector>

#include "engine/graphics/renderer.h"

/// Shows one of several versions of an object, by the part of the picture's height that it takes for the main camera.
/// Example, in a template: {"type": "engine.LodGroup", "size": 3, "levels": [
///     {"screenHeight": 0.3, "renderers": ["Fine"]}, {"screenHeight": 0.02, "renderers": ["Plain"]}]}
namespace engine {

class LodGroup : public Component {
public:
    struct Level {
        float screenHeight = 0;  // from here on it is shown, until a finer one is
        float fadeWidth = 0;     // kept for who reads it: levels change at once
        std::vector<Ref<Renderer>> renderers;
    };
    float size = 1;             // of the object, in metres
    std::vector<Level> levels;  // the finest first; below the last nothing is shown
    int Shown() const { return shown_; }

    void WhenEnabled() override { shown_ = -2; }
    void EachLateFrame(float seconds) override;

private:
    int shown_ = -2;  // -1: none
};
}  // namespace engine

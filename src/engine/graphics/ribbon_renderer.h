#pragma once
#include <vector>

#include "engine/base/curve.h"
#include "engine/graphics/dynamic_mesh.h"
#include "engine/graphics/renderer.h"

/// What lines and trails have in common: a band through points that faces the camera, with a width and a colour along
/// its way. A derived class fills `points_` and calls `AddRibbon` for each camera.
namespace engine {

class RibbonRenderer : public Renderer {
public:
    float startWidth = 1, endWidth = 1;
    Curve width;  // over the length, times `startWidth`; without keys the two widths count
    Color startColor, endColor;
    Gradient gradient;  // instead of the two colours when it has keys

protected:
    struct RibbonPoint {
        vec3 position{0};  // in the world
        float along = 0;   // the way from the first point
    };
    /// Half the greatest width on all sides.
    Bounds Widened(Bounds bounds) const;
    /// `tile`: the picture repeats each unit of length instead of lying over the whole once.
    void AddRibbon(vec3 camera, bool loop, bool tile, std::vector<DrawItem>& items);
    std::vector<RibbonPoint> ribbon_;

private:
    DynamicMesh mesh_;
};
}  // namespace engine

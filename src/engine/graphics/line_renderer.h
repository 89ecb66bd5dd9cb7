#pragma once
#include "engine/graphics/ribbon_renderer.h"

/// A line through points, as wide as told, facing the camera.
/// Example: line->SetPoints({{0, 0, 0}, {0, 2, 5}}); line->startWidth = line->endWidth = 0.1f;
namespace engine {

class LineRenderer : public RibbonRenderer {
public:
    int PointCount() const { return int(points_.size()); }
    void SetPointCount(int count);
    vec3 Point(int index) const;           // zero outside
    void SetPoint(int index, vec3 point);  // ignored outside
    const std::vector<vec3>& Points() const { return points_; }
    void SetPoints(const std::vector<vec3>& points) { points_ = points, BoundsChanged(); }

    bool inWorld = true;  // points in the world, or in the object's own space
    bool loop = false;
    bool tile = false;  // the picture repeats each unit of length

    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;

protected:
    Bounds LocalBounds() override;
    bool BoundsInWorld() const override { return inWorld; }

private:
    std::vector<vec3> points_;
};
}  // namespace engine

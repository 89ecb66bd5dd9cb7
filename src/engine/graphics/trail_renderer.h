#pragma once
#include "engine/graphics/ribbon_renderer.h"

/// A band along the way that the object went lately.
/// Example: trail->time = 0.6f; trail->startWidth = 0.2f; trail->endWidth = 0;
namespace engine {

class TrailRenderer : public RibbonRenderer {
public:
    float time = 5;            // seconds that a point stays; 0 drops all of them
    float minDistance = 0.1f;  // between two points
    bool emitting = true;      // makes new points; old ones fade on
    bool autoDestroy = false;  // destroys the object when the last point is gone

    void Clear() { points_.clear(), BoundsChanged(); }
    int PointCount() const { return int(points_.size()); }
    vec3 Point(int index) const;  // the oldest is 0

    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;
    void WhenEnabled() override;
    void EachLateFrame(float seconds) override;

protected:
    Bounds LocalBounds() override;
    bool BoundsInWorld() const override { return true; }

private:
    struct Mark {
        vec3 position;
        double born;
    };
    std::vector<Mark> points_;  // the oldest first
};
}  // namespace engine

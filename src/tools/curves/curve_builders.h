#pragma once
#include <vector>

#include "effects/controllers/recorded_paths.h"
#include "engine/graphics/mesh.h"
#include "engine/scene/component.h"

/// Smooth curves through nodes that designers place: the ways of effects and creatures. See docs/tools.md.
/// Sampled evenly by section, not by length. Main thread.

template <class Point>  // vec2 or vec3
class CurveNodes : public engine::Component {
public:
    std::vector<Point> nodeList;
    bool drawGizmos = true;  // shown in pictures of the scene
    int smooth = 6;          // samples a section
    float scale = 1;         // of the points that are exported

    void AddNode(Point point) { nodeList.push_back(point); }
    void InsertNode(int index, Point point);  // past the end: appends
    void RemoveNode(int index);
    void ClearNodes() { nodeList.clear(); }
    static std::vector<Point> CalculateCurve(const std::vector<Point>& points, int smooth, bool curveClose);
    /// In the x-y plane, by degrees against the clock.
    static Point ChangePointByAngle(Point point, float angle);
    std::vector<Point> GetMovePathLuaPoints() const;
};

/// In a plane, and shown as a flat ribbon by the object's mesh renderer.
class CurveMeshBuilder final : public CurveNodes<engine::vec2> {
public:
    using Points = std::vector<engine::vec2>;
    CurveMeshBuilder() { smooth = 5; }
    int PositionIndex = 0;  // four builders feed one effect
    float width = 0.2f, uvTiling = 1;

    struct CurveSegment2D {
        engine::vec2 point1{0}, point2{0};
        engine::vec2 SegmentVector() const { return point2 - point1; }
    };
    void WhenCreated() override { BuildMesh(); }
    void WhenEnded() override;
    void Init();
    /// False with fewer than two nodes.
    bool BuildMesh();
    static std::vector<CurveSegment2D> GetSegments(const Points& points);
    /// Of each point the upper and the lower edge.
    static Points GetVertices(const Points& points, float expands);
    Points GetVerticesUV(const Points& points) const;
    /// Of the lines through both; false when they are nearly parallel.
    static bool TryCalculateLinesIntersection(const CurveSegment2D& segment1, const CurveSegment2D& segment2,
                                              engine::vec2& intersection, float angleLimit);
    engine::Mesh* GetMesh() const { return _mesh.Get(); }

    /// Four ways, each a quarter turn further, for the effect of its position.
    void ExportHeiLongBoPoint(const std::vector<HeiLongBo*>& components) const;
    /// There and back, flat and rising to `height`.
    void ExportYouhunPoint(Youhun* component, float height) const;

private:
    engine::Ref<engine::Mesh> _mesh;
};

class Curve3DMeshBuilder final : public CurveNodes<engine::vec3> {};

/// Writes all curves into both halves ("0" and "1") of a dragon effect.
class CurveAllBuilder final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> heilongboEffectTemplate;
    std::vector<engine::Ref<CurveMeshBuilder>> builders;
    void ExportAllPath();
};

/// The same for souls: one curve each.
class CurveAllBuilder_Youhun final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> youhunEffectTemplate;
    std::vector<engine::Ref<CurveMeshBuilder>> builders;
    float height = 2;
    void ExportAllPath();
};

namespace tools {
/// In order of the tree, without switched-off branches; in templates too, which are never active as a whole.
template <class T>
void AddActive(const engine::SceneObject& object, std::vector<T*>& found) {
    if (!object.ActiveSelf()) return;
    for (T* component : object.GetComponents<T>()) found.push_back(component);
    for (engine::SceneObject* child : object.Children()) AddActive(*child, found);
}
}  // namespace tools

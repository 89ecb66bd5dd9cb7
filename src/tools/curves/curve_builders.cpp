/*
 * Samples smooth curves through placed nodes, shows them as a flat ribbon and copies them into
 * effects. CalculateCurve feeds both uses: BuildMesh widens its points into edges, texture
 * coordinates and triangles, while GetMovePathLuaPoints scales them for the exports. The two
 * ExportAllPath methods look up effects below a template and hand them to their builders. Exports
 * sample the nodes afresh and need no mesh, but the ribbon shows changed nodes only after
 * BuildMesh runs again.
 */
#include "tools/curves/curve_builders.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <stdexcept>

#include "engine/base/text.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "tools/curves/curves.h"

using engine::SceneObject;
using engine::vec2;
using engine::vec3;

// --- nodes -----------------------------------------------------------------------------------------------------------

template <class Point>
void CurveNodes<Point>::InsertNode(int index, Point point) {
    nodeList.insert(nodeList.begin() + std::clamp(index, 0, int(nodeList.size())), point);
}
template <class Point>
void CurveNodes<Point>::RemoveNode(int index) {
    if (index >= 0 && index < int(nodeList.size())) nodeList.erase(nodeList.begin() + index);
}
// Each section is a cubic from p1 to p2, with its direction at both ends taken from the
// neighbours. An open curve repeats its end nodes where a neighbour is missing; a closed one wraps
// round and gains a section from the last node to the first. Fewer than two nodes or a negative
// smooth give no points.
template <class Point>
std::vector<Point> CurveNodes<Point>::CalculateCurve(const std::vector<Point>& points, int smooth, bool curveClose) {
    int count = int(points.size()), sections = curveClose ? count : count - 1;
    std::vector<Point> result;
    if (count < 2 || smooth < 0) return result;
    // An upper bound, in 64 bits so that a huge smooth can't overflow: four open nodes with smooth
    // 5 count as 3 * 6 = 18, while 3 * 5 + 1 = 16 points come out.
    int64_t samples = int64_t(sections) * (smooth + int64_t(1));
    if (samples > mostCurvePoints)
        throw std::out_of_range("a curve of " + std::to_string(samples) + " points is too long");
    result.reserve(size_t(samples));
    auto node = [&](int i) { return points[size_t(curveClose ? (i + count) % count : std::clamp(i, 0, count - 1))]; };
    for (int i = 0; i < sections; ++i) {
        Point p0 = node(i - 1), p1 = node(i), p2 = node(i + 1), p3 = node(i + 2);
        Point c1 = 0.5f * (p2 - p0), c2 = p0 - 2.5f * p1 + 2.0f * p2 - 0.5f * p3;
        Point c3 = 0.5f * (-p0 + 3.0f * p1 - 3.0f * p2 + p3);
        float t = 0, step = 1 / float(smooth);
        // Sample 0 of a section falls on the end of the section before, so only the very first is
        // kept. With smooth 0 the step is infinite, but no sample uses it.
        for (int sample = 0; sample <= smooth; ++sample, t += step)
            if (sample > 0 || result.empty()) result.push_back(p1 + t * (c1 + t * (c2 + t * c3)));
    }
    return result;
}
template <class Point>
Point CurveNodes<Point>::ChangePointByAngle(Point point, float angle) {
    // The factor turns degrees into radians. x and y are saved because both results need the old
    // values: (1, 0) by 90 gives about (0, 1).
    float a = angle * 0.017453292f, x = point.x, y = point.y;
    point.x = std::cos(a) * x - std::sin(a) * y;
    point.y = std::sin(a) * x + std::cos(a) * y;
    return point;
}
template <class Point>
std::vector<Point> CurveNodes<Point>::GetMovePathLuaPoints() const {
    std::vector<Point> points = CalculateCurve(nodeList, smooth, false);
    for (Point& point : points) point *= scale;
    return points;
}
template class CurveNodes<vec2>;
template class CurveNodes<vec3>;

// --- the ribbon ------------------------------------------------------------------------------------------------------

void CurveMeshBuilder::Init() {
    // WhenCreated gets here through BuildMesh, so a missing renderer shows at once. The mesh is
    // made only the first time and refilled later.
    auto* renderer = Owner().GetComponent<engine::MeshRenderer>();
    if (!renderer) throw std::runtime_error("a CurveMeshBuilder shows its curve by a MeshRenderer: add one beside it");
    if (!_mesh) _mesh = engine::Mesh::Make("CurveMesh");
    renderer->SetMesh(_mesh.Get());
}
void CurveMeshBuilder::WhenEnded() {
    engine::Destroy(_mesh.Get());
}
bool CurveMeshBuilder::BuildMesh() {
    Init();
    engine::MeshData& data = _mesh->data;
    // Emptied first, so a curve that lost its nodes doesn't keep its former ribbon.
    data = {};
    Points curve = CalculateCurve(nodeList, smooth, false);
    if (curve.size() >= 2) {
        for (vec2 point : GetVertices(curve, width / 2)) data.positions.push_back({point, 0});
        data.uv0 = GetVerticesUV(curve);
        // j and j + 1 are the two edges at one point, j + 2 and j + 3 those at the next, and two
        // triangles fill the piece between. Three points give six vertices and so four triangles.
        for (uint32_t j = 0; j + 2 < data.positions.size(); j += 2)
            data.indices.insert(data.indices.end(), {j, j + 2, j + 1, j + 1, j + 2, j + 3});
        _mesh->RecalculateNormals();
    }
    _mesh->Changed();
    return nodeList.size() >= 2;
}
std::vector<CurveMeshBuilder::CurveSegment2D> CurveMeshBuilder::GetSegments(const Points& points) {
    std::vector<CurveSegment2D> segments;
    for (size_t i = 1; i < points.size(); ++i) segments.push_back({points[i - 1], points[i]});
    return segments;
}
// Shifts every segment sideways to both sides and joins neighbours where the shifted lines cross,
// which keeps the width round corners. Side 0 is left of the way and takes the even places, side 1
// the odd ones. For (0, 0), (1, 0), (1, 1) and expands 0.1, side 0 runs (0, 0.1), (0.9, 0.1),
// (0.9, 1).
CurveMeshBuilder::Points CurveMeshBuilder::GetVertices(const Points& points, float expands) {
    std::vector<CurveSegment2D> segments = GetSegments(points);
    Points vertices(points.size() * 2);
    for (int side = 0; side < 2; ++side) {
        auto edge = [&](size_t k) {
            vec2 way = segments[k].SegmentVector();
            float length = glm::length(way);
            vec2 out = length > 0 ? vec2(-way.y, way.x) * ((side ? -expands : expands) / length) : vec2(0);
            return CurveSegment2D{segments[k].point1 + out, segments[k].point2 + out};
        };
        for (size_t k = 0; k < segments.size(); ++k) {
            CurveSegment2D now = edge(k);
            vec2 corner = now.point1;
            // Nearly parallel lines cross far away or nowhere; corner is then left untouched and
            // stays at the start of this edge.
            if (k > 0) TryCalculateLinesIntersection(edge(k - 1), now, corner, 0.1f);
            vertices[k * 2 + size_t(side)] = corner;
            vertices[k * 2 + size_t(side) + 2] = now.point2;  // stays where the last one ends
        }
    }
    return vertices;
}
// u follows the length walked, not the number of the point, so uneven samples don't stretch the
// texture. Pieces of length 1 and 3 with uvTiling 2 give u 0, 0.5 and 2. The pairs must keep the
// order of GetVertices.
CurveMeshBuilder::Points CurveMeshBuilder::GetVerticesUV(const Points& points) const {
    Points result;
    float total = 0, done = 0;
    for (auto& segment : GetSegments(points)) total += glm::length(segment.SegmentVector());
    for (size_t i = 0; i < points.size(); ++i) {
        if (i > 0) done += glm::length(points[i] - points[i - 1]);
        float u = i == 0 ? 0 : i + 1 == points.size() || total == 0 ? uvTiling : uvTiling * done / total;
        result.push_back({u, 1}), result.push_back({u, 0});
    }
    return result;
}
bool CurveMeshBuilder::TryCalculateLinesIntersection(const CurveSegment2D& segment1, const CurveSegment2D& segment2,
                                                     vec2& intersection, float angleLimit) {
    vec2 a = segment1.SegmentVector(), b = segment2.SegmentVector();
    float determinant = a.y * b.x - a.x * b.y;
    float angle = engine::Angle(vec3(a, 0), vec3(b, 0));
    if (determinant == 0 || angle < angleLimit || angle > 180 - angleLimit) return false;
    vec2 between = segment2.point1 - segment1.point1;
    // Both segments count as endless lines. For (0, 0.1) to (1, 0.1) and (0.9, 0) to (0.9, 1) the
    // determinant is -1 and the factor -0.9 / -1 = 0.9, which gives (0.9, 0.1).
    intersection = segment1.point1 + a * ((between.y * b.x - between.x * b.y) / determinant);
    return true;
}

// --- into effects ----------------------------------------------------------------------------------------------------

void CurveMeshBuilder::ExportHeiLongBoPoint(const std::vector<HeiLongBo*>& components) const {
    // Positions 0 to 3 belong to effect 0, 4 to 7 to effect 1, and so on.
    int place = PositionIndex / 4;
    if (place < 0 || place >= int(components.size()))
        throw std::out_of_range(
            engine::Print("position {} wants effect {}, and there are {}", PositionIndex, place, components.size()));
    std::vector<HeiLongBoPathData> datas(4);
    for (int i = 0; i < 4; ++i) {
        datas[size_t(i)].index = i;
        for (vec2 point : GetMovePathLuaPoints()) {
            // Turned while still in the curve's plane, whose y then becomes z: (1, 0) by 90 ends
            // at about (0, 0, 1).
            vec2 turned = ChangePointByAngle(point, float(i) * 90);
            datas[size_t(i)].paths.push_back({turned.x, 0, turned.y});
        }
    }
    components[size_t(place)]->datas = std::move(datas);
}
void CurveMeshBuilder::ExportYouhunPoint(Youhun* component, float height) const {
    if (!component) return;
    Points points = GetMovePathLuaPoints();
    auto record = [&](float high) {
        HeiLongBoPathData data;
        for (size_t k = 0; k < points.size(); ++k)
            data.paths.push_back({points[k].x, high / float(points.size()) * float(k), points[k].y});
        return data;
    };
    component->data = record(0), component->haveHeightData = record(height);
    // record reads points by reference, so from here on it records the way back, with heights
    // counted from the new first point.
    std::reverse(points.begin(), points.end());
    component->backData = record(0), component->backHaveHeightData = record(height);
}

template <class T>
static std::vector<T*> EffectsBelow(const SceneObject* root, const char* what) {
    if (!root) throw std::runtime_error(std::string("there is no ") + what);
    std::vector<T*> found;
    tools::AddActive(*root, found);
    return found;
}
static CurveMeshBuilder& Existing(const engine::Ref<CurveMeshBuilder>& builder) {
    if (!builder) throw std::runtime_error("one of the builders is missing");
    return *builder;
}
// Without builders an unset template is no error. A builder finds its effect by its PositionIndex,
// not by its place in the list.
void CurveAllBuilder::ExportAllPath() {
    if (builders.empty()) return;
    if (!heilongboEffectTemplate) throw std::runtime_error("there is no heilongboEffectTemplate");
    for (const char* half : {"0", "1"}) {
        auto effects = EffectsBelow<HeiLongBo>(heilongboEffectTemplate->Find(half),
                                               engine::Print("child \"{}\" in the effect's template", half).c_str());
        for (auto& builder : builders) Existing(builder).ExportHeiLongBoPoint(effects);
    }
}
// Builder i fills the active effect i in tree order. Surplus effects keep their data; a surplus
// builder throws after those before it were written.
void CurveAllBuilder_Youhun::ExportAllPath() {
    if (builders.empty()) return;
    auto effects = EffectsBelow<Youhun>(youhunEffectTemplate.Get(), "youhunEffectTemplate");
    for (size_t i = 0; i < builders.size(); ++i) {
        if (i >= effects.size())
            throw std::out_of_range(engine::Print("{} curves for {} effects", builders.size(), effects.size()));
        Existing(builders[i]).ExportYouhunPoint(effects[i], height);
    }
}

// CurveNodes is not named as a base, so the members that come from it are listed along with the
// type's own.
DESCRIBE(CurveMeshBuilder) {
    type.Base<engine::Component>();
    type.Fields<&CurveMeshBuilder::nodeList, &CurveMeshBuilder::PositionIndex, &CurveMeshBuilder::drawGizmos,
                &CurveMeshBuilder::smooth, &CurveMeshBuilder::width, &CurveMeshBuilder::uvTiling,
                &CurveMeshBuilder::scale>();
    type.Methods<&CurveMeshBuilder::BuildMesh, &CurveMeshBuilder::GetMovePathLuaPoints, &CurveMeshBuilder::RemoveNode,
                 &CurveMeshBuilder::ClearNodes>();
}
DESCRIBE(Curve3DMeshBuilder) {
    type.Base<engine::Component>();
    type.Fields<&Curve3DMeshBuilder::nodeList, &Curve3DMeshBuilder::drawGizmos, &Curve3DMeshBuilder::smooth,
                &Curve3DMeshBuilder::scale>();
    type.Methods<&Curve3DMeshBuilder::GetMovePathLuaPoints, &Curve3DMeshBuilder::RemoveNode,
                 &Curve3DMeshBuilder::ClearNodes>();
}
DESCRIBE(CurveAllBuilder) {
    type.Base<engine::Component>();
    type.Fields<&CurveAllBuilder::heilongboEffectTemplate, &CurveAllBuilder::builders>();
    type.Methods<&CurveAllBuilder::ExportAllPath>();
}
DESCRIBE(CurveAllBuilder_Youhun) {
    type.Base<engine::Component>();
    type.Fields<&CurveAllBuilder_Youhun::youhunEffectTemplate, &CurveAllBuilder_Youhun::builders,
                &CurveAllBuilder_Youhun::height>();
    type.Methods<&CurveAllBuilder_Youhun::ExportAllPath>();
}

GROWS(CurveAllBuilder::builders);
GROWS(CurveAllBuilder_Youhun::builders);

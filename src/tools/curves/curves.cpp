/*
 * Computes points on two kinds of curve. Bezier keeps the straight lines between neighbouring
 * anchors and narrows them down to a single point on each request; the lines hold copies, so every
 * change of the anchors has to end in CreateLine. CatmulRom adds a control point at either end and
 * blends four controls at a time.
 */
#include "tools/curves/curves.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <stdexcept>

using engine::vec3;

static bool SamePoint(vec3 a, vec3 b) {
    // Compares the squared distance, so points closer than about 0.00001 count as the same.
    return glm::dot(a - b, a - b) < 9.99999944e-11f;
}

vec3 LineBezier::GetPoint(float t) const {
    return StartPoint + (EndPoint - StartPoint) * std::clamp(t, 0.0f, 1.0f);
}
bool LineBezier::isMe(vec3 point) const {
    return SamePoint(point, StartPoint) || SamePoint(point, EndPoint);
}

namespace Framework {

static constexpr auto fewestAnchors = "当前曲线锚点数量已经最低，不能移除锚点";

Bezier::Bezier(Anchors anchors) {
    if (!anchors || anchors->size() < 2) throw std::invalid_argument("实例化贝塞尔曲线至少需要2个点");
    CreateLine(std::move(anchors));
}
void Bezier::CreateLine(Anchors points) {
    // n anchors give n - 1 lines. Whoever else changes the shared list must call this too, or
    // GetPoint goes on with the old places.
    m_Points = std::move(points);
    createdLine.clear();
    for (size_t i = 1; i < m_Points->size(); ++i) createdLine.push_back({(*m_Points)[i - 1], (*m_Points)[i]});
}
void Bezier::AddPoint(vec3 point) {
    m_Points->push_back(point);
    CreateLine(m_Points);
}
void Bezier::AddPointAt(int index, vec3 point) {
    if (index < 0 || index >= int(m_Points->size())) throw std::out_of_range("索引超出范围");
    m_Points->insert(m_Points->begin() + index, point);
    CreateLine(m_Points);
}
void Bezier::RemovePoint(vec3 point) {
    // Asked before the search, so with two anchors it throws even if the point is not among them.
    // With more, an unknown point is ignored.
    if (m_Points->size() < 3) throw std::logic_error(fewestAnchors);
    auto found = std::find_if(m_Points->begin(), m_Points->end(), [&](vec3 one) { return SamePoint(one, point); });
    if (found != m_Points->end()) RemovePointAt(int(found - m_Points->begin()));
}
void Bezier::RemovePointAt(int index) {
    if (m_Points->size() < 3) throw std::logic_error(fewestAnchors);
    if (index < 0 || index >= int(m_Points->size())) throw std::out_of_range("索引超出范围");
    m_Points->erase(m_Points->begin() + index);
    CreateLine(m_Points);
}
void Bezier::UpdatePoint(int index, vec3 point) {
    if (index < 0) throw std::invalid_argument("坐标索引参数错误（取值必须大于0）");
    if (index >= int(m_Points->size())) throw std::invalid_argument("坐标索引参数错误（取值必须x小于曲线顶点的个数）");
    (*m_Points)[size_t(index)] = point;
    CreateLine(m_Points);
}
std::vector<LineBezier> Bezier::CaculateResoultLine(const std::vector<LineBezier>& lines, float t) {
    std::vector<LineBezier> result;
    for (size_t i = 1; i < lines.size(); ++i) result.push_back({lines[i - 1].GetPoint(t), lines[i].GetPoint(t)});
    return result;
}
// Each round joins the points at t on neighbouring lines, which leaves one line fewer. Anchors (0,
// 0), (1, 2), (2, 0) at 0.5 give the line (0.5, 1) to (1.5, 1), and its middle (1, 1) is the
// result.
vec3 Bezier::GetPoint(float t) const {
    std::vector<LineBezier> lines = createdLine;
    while (lines.size() > 1) lines = CaculateResoultLine(lines, t);
    if (lines.empty()) throw std::logic_error("Program Error : Current Line Count is:   0");
    return lines[0].GetPoint(t);
}
}  // namespace Framework

std::vector<vec3> CatmulRom::PathControlPointGenerator(const std::vector<vec3>& points) {
    if (points.size() < 2) throw std::out_of_range("a curve needs two points");
    std::vector<vec3> list{vec3(0)};
    list.insert(list.end(), points.begin(), points.end());
    size_t last = list.size();
    // The added ends mirror the neighbour: x of 0, 1, 3 becomes -1, 0, 1, 3, 5. If the first and
    // last points coincide, both ends are taken from across the join instead, so the curve closes
    // smoothly.
    list.push_back(list[last - 1] * 2.0f - list[last - 2]);
    list[0] = list[1] * 2.0f - list[2];
    if (SamePoint(list[1], list[last - 1])) list[0] = list[last - 2], list[last] = list[2];
    return list;
}
vec3 CatmulRom::Interp(const std::vector<vec3>& controls, float t) {
    int sections = int(controls.size()) - 3;
    float along = t * float(sections);
    // Written as a negation so that NaN is refused as well.
    if (sections < 1 || !(along >= 0)) throw std::out_of_range("there is no such point on the curve");
    // The limit keeps t 1 in the last section: five controls make two sections, so along 2 gives a
    // 1 and u 1, the last point itself.
    int a = int(std::min(std::floor(along), float(sections - 1)));
    float u = along - float(a);
    const vec3 *p = &controls[size_t(a)], p0 = p[0], p1 = p[1], p2 = p[2], p3 = p[3];
    vec3 point = 0.5f * ((-p0 + 3.0f * p1 - 3.0f * p2 + p3) * (u * u * u) +
                         (2.0f * p0 - 5.0f * p1 + 4.0f * p2 - p3) * (u * u) + (-p0 + p2) * u + 2.0f * p1);
    if (p0.x == p1.x && p1.x == p2.x) point.x = p0.x;  // a flat piece stays exactly flat
    if (p0.y == p1.y && p1.y == p2.y) point.y = p0.y;
    return point;
}
std::vector<vec3> CatmulRom::PointList(const std::vector<vec3>& points, int pointSize) {
    std::vector<vec3> list;
    if (points.empty()) return list;
    // Steps of the whole curve, not of a section: four points with pointSize 5 give 20 steps and
    // 21 samples over three sections.
    int64_t count = int64_t(pointSize) * int64_t(points.size());
    if (count > mostCurvePoints) throw std::out_of_range("a curve of " + std::to_string(count) + " points is too long");
    std::vector<vec3> controls = PathControlPointGenerator(points);
    for (int64_t i = 0; i <= count; ++i) list.push_back(Interp(controls, float(i) / float(count)));
    return list;
}

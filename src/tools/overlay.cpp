/*
 * Turns components into coloured polylines and paints them onto a finished picture. Take walks the
 * object tree and adds one Line for each component it draws, already in world space; Extent
 * measures these lines, so that a camera can be placed over them; Draw projects them through a
 * camera and hands each piece to Stroke, which blends the pixels on the CPU. Take has to come
 * first, since the other two only read the lines. Nothing tests depth against the scene, so a line
 * shows even where a wall stands before it.
 */
#include "tools/overlay.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/physics/collider.h"
#include "engine/tween/tween_path.h"
#include "tools/curves/curve_builders.h"
#include "tools/curves/draw_lines.h"

namespace tools {
using engine::Color;
using engine::vec2;
using engine::vec3;

// --- what there is to draw -------------------------------------------------------------------------------------------

static constexpr Color creatures{1, 0.8f, 0.15f, 1}, curves{0.25f, 0.85f, 1, 1}, areas{1, 0.35f, 0.3f, 1};

static Overlay::Line PathLine(const engine::TweenPath& path) {
    Overlay::Line line{path.id.empty() ? path.Owner().name : path.id, {}, path.wayPoints, creatures};
    engine::Transform* parent = path.GetTransform().Parent();
    if (path.localMove && parent)
        for (vec3& point : line.dots) point = parent->PointToWorld(point);
    // The object's own position comes ahead of the way points, so the list is never empty and a
    // closed path returns to the object. Three way points on a closed path make five points.
    std::vector<vec3> whole{path.GetTransform().Position()};
    whole.insert(whole.end(), line.dots.begin(), line.dots.end());
    if (path.closePath) whole.push_back(whole[0]);
    line.points =
        path.pathType == engine::PathType::Linear || whole.size() < 2 ? whole : CatmulRom::PointList(whole, 16);
    return line;
}
template <class Builder>
static Overlay::Line BuilderLine(const Builder& builder) {
    Overlay::Line line{builder.Owner().name, {}, {}, curves};
    // Nodes may be vec2 or vec3: flat ones get z 0 in the builder's own space before they go to
    // the world.
    auto place = [&](const auto& points, std::vector<vec3>& to) {
        for (auto point : points) {
            vec3 inside(point.x, point.y, 0);
            if constexpr (std::is_same_v<decltype(point), vec3>) inside.z = point.z;
            to.push_back(builder.GetTransform().PointToWorld(inside));
        }
    };
    place(Builder::CalculateCurve(builder.nodeList, builder.smooth, false), line.points);
    place(builder.nodeList, line.dots);
    return line;
}
static Overlay::Line AreaLine(const engine::BoxCollider& box) {
    Overlay::Line line{box.Owner().name, {}, {}, areas};
    // Bits 1, 4 and 2 of a corner pick its side in x, y and z: 5 is +x, +y, -z. This order draws
    // all 12 edges as one line of 16 points, going over three of them twice.
    for (int i : {0, 1, 3, 2, 0, 4, 5, 7, 6, 4, 5, 1, 3, 7, 6, 2}) {
        vec3 side(i & 1 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f);
        line.points.push_back(box.GetTransform().PointToWorld(box.Center() + box.Size() * side));
    }
    return line;
}

void Overlay::Take(const engine::SceneObject& object) {
    if (!object.ActiveSelf()) return;
    for (engine::Component* component : object.Components()) {
        if (auto* path = dynamic_cast<engine::TweenPath*>(component)) {
            lines.push_back(PathLine(*path));
        } else if (auto* flat = dynamic_cast<CurveMeshBuilder*>(component)) {
            if (flat->drawGizmos) lines.push_back(BuilderLine(*flat));
        } else if (auto* curve = dynamic_cast<Curve3DMeshBuilder*>(component)) {
            if (curve->drawGizmos) lines.push_back(BuilderLine(*curve));
        } else if (auto* drawn = dynamic_cast<Framework::CurveDrawLine*>(component)) {
            drawn->Draw();
            lines.push_back({object.name, drawn->points, *drawn->curvePoint, drawn->curveColor});
        } else if (auto* box = dynamic_cast<engine::BoxCollider*>(component)) {
            if (box->IsTrigger()) lines.push_back(AreaLine(*box));
        }
    }
    for (engine::SceneObject* child : object.Children()) Take(*child);
}
engine::Bounds Overlay::Extent() const {
    auto all = engine::Bounds::Empty();
    for (const Line& line : lines) {
        for (vec3 point : line.points) all.Add(point);
        for (vec3 point : line.dots) all.Add(point);
    }
    return all;
}

// --- onto the picture ------------------------------------------------------------------------------------------------

/// A stroke with round ends and soft edges.
static void Stroke(engine::image::Picture& picture, vec2 a, vec2 b, float width, Color color) {
    float reach = width / 2 + 1;
    auto within = [](float value, int size) { return int(std::clamp(value, 0.0f, float(size))); };
    int left = within(std::min(a.x, b.x) - reach, picture.width),
        right = within(std::max(a.x, b.x) + reach, picture.width);
    int low = within(std::min(a.y, b.y) - reach, picture.height),
        high = within(std::max(a.y, b.y) + reach, picture.height);
    vec2 way = b - a;
    float length2 = glm::dot(way, way);
    const float parts[3] = {color.r, color.g, color.b};
    for (int y = low; y < high; ++y)
        for (int x = left; x < right; ++x) {
            vec2 at = vec2(float(x), float(y)) + 0.5f - a;
            // When a equals b there is no length to divide by: t stays 0 and the stroke becomes a
            // round dot, which Draw relies on for its dots.
            float t = length2 > 0 ? std::clamp(glm::dot(at, way) / length2, 0.0f, 1.0f) : 0;
            // With width 4 a pixel is fully covered up to 1.5 from the middle line, half at 2 and
            // not at all from 2.5.
            float alpha = color.a * std::clamp(width / 2 + 0.5f - glm::length(at - way * t), 0.0f, 1.0f);
            uint8_t* pixel = &picture.pixels[(size_t(y) * size_t(picture.width) + size_t(x)) * 4];
            for (int i = 0; i < 3; ++i)
                pixel[i] = uint8_t(std::lround(float(pixel[i]) + (parts[i] * 255 - float(pixel[i])) * alpha));
        }
}

void Overlay::Draw(engine::image::Picture& picture, const engine::Camera& camera) const {
    float width = std::max(2.0f, float(picture.height) / 200);
    for (const Line& line : lines)
        for (bool edge : {true, false}) {  // a dark edge keeps it visible on any ground
            Color color = edge ? Color{0.05f, 0.05f, 0.1f, 1} : line.color;
            // The edge is one width thicker, half of it on either side: at height 540 a line of
            // 2.7 lies on one of 5.4.
            float extra = edge ? width : 0;
            auto stroke = [&](vec3 from, vec3 to, float thick) {
                vec3 a = camera.WorldToScreen(from), b = camera.WorldToScreen(to);
                // A piece with an end at or behind the near plane is dropped whole, since its
                // projection would be of no use.
                if (a.z > camera.nearPlane && b.z > camera.nearPlane) Stroke(picture, a, b, thick + extra, color);
            };
            for (size_t i = 1; i < line.points.size(); ++i) stroke(line.points[i - 1], line.points[i], width);
            for (vec3 dot : line.dots) stroke(dot, dot, width * 2.5f);
            if (!line.points.empty()) stroke(line.points[0], line.points[0], width * 4);  // where it begins
        }
}
}  // namespace tools

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/base/maths.h"

/// Curves through or along a few points. Wrong calls throw errors derived from std::exception, and change nothing.
/// Example: Framework::Bezier curve(std::make_shared<std::vector<vec3>>(corners)); place = curve.GetPoint(0.5f);

class ILinerPath {
public:
    virtual ~ILinerPath() = default;
    virtual engine::vec3 GetPoint(float t) const = 0;  // t from 0 to 1
    virtual std::vector<engine::vec3> GetPoints() const = 0;
};

/// More points than this on one curve are a mistake; sampling it says so.
constexpr int64_t mostCurvePoints = 1 << 20;

struct LineBezier {
    engine::vec3 StartPoint{0}, EndPoint{0};
    engine::vec3 GetPoint(float t) const;
    bool isMe(engine::vec3 point) const;  // one of its ends
};

namespace Framework {
/// Of any degree: from the first anchor to the last one, drawn towards those between.
class Bezier final : public ILinerPath {
public:
    /// Shares the list, which all changes go into.
    using Anchors = std::shared_ptr<std::vector<engine::vec3>>;
    explicit Bezier(Anchors anchors);
    void CreateLine(Anchors points);
    void AddPoint(engine::vec3 point);
    void AddPointAt(int index, engine::vec3 point);  // before the one that is there
    void RemovePoint(engine::vec3 point);            // the first there
    void RemovePointAt(int index);
    void UpdatePoint(int index, engine::vec3 point);
    engine::vec3 GetPoint(float t) const override;
    static std::vector<LineBezier> CaculateResoultLine(const std::vector<LineBezier>& lines, float t);
    /// None: ask for each.
    std::vector<engine::vec3> GetPoints() const override { return {}; }

private:
    Anchors m_Points;
    std::vector<LineBezier> createdLine;
};
}  // namespace Framework

/// Through all its points, sampled once.
class CatmulRom final : public ILinerPath {
public:
    CatmulRom(const std::vector<engine::vec3>& points, int pointSize) : m_Points(PointList(points, pointSize)) {}
    static std::vector<engine::vec3> PointList(const std::vector<engine::vec3>& points, int pointSize);
    static std::vector<engine::vec3> PathControlPointGenerator(const std::vector<engine::vec3>& points);
    static engine::vec3 Interp(const std::vector<engine::vec3>& controls, float t);
    engine::vec3 GetPoint(float progress) const override {
        return Interp(PathControlPointGenerator(m_Points), progress);
    }
    std::vector<engine::vec3> GetPoints() const override { return m_Points; }

private:
    std::vector<engine::vec3> m_Points;
};

#pragma once
#include <memory>

#include "engine/scene/scene_object.h"
#include "tools/curves/curves.h"

/// Curves whose control points are scene objects that designers move: sampled while they are moved, and written as one
/// numbered entry of cfg_CurveDrawLine.lua by the manager above them. Main thread.
namespace Framework {

class CurveDrawLine : public engine::Component {
public:
    int MaxCount = 0;                              // control points wanted: made and removed each frame
    engine::Ref<engine::SceneObject> controlItem;  // copied for a new one
    std::vector<engine::Ref<engine::Transform>> controlList;
    engine::Color curveColor{0, 1, 0, 1};
    float speed = 2, timer = 0;
    int pathIndex = 0;

    Bezier::Anchors curvePoint = std::make_shared<std::vector<engine::vec3>>();  // where the control points were last
    std::vector<engine::vec3> points;                                            // the curve as it was sampled last
    std::shared_ptr<ILinerPath> line;

    void EachFrame(float seconds) override;
    virtual void InitCurve() {}
    virtual void CaculateCurve() {}
    void Draw() { InitCurve(), CaculateCurve(); }
    engine::vec3 GetPoint(float t) const;

protected:
    void TakePlaces();
};

class BezierDrawLine final : public CurveDrawLine {
public:
    int part = 20;  // steps of the whole curve
    void InitCurve() override;
    void CaculateCurve() override;
};

class CatmulRomDrawLine final : public CurveDrawLine {
public:
    int part = 20;  // steps a control point
    void InitCurve() override;
    void CaculateCurve() override;
};

class CurveDrawLineManager final : public engine::Component {
public:
    int pathIndex = 0;  // of the entry
    std::vector<engine::Ref<CurveDrawLine>> lines;
    std::vector<std::vector<engine::vec3>> pointsList;
    void ExportLua();
};

/// On a control point: draws its line anew soon after it was moved.
class CurvePointMove final : public engine::Component {
public:
    engine::Ref<CurveDrawLine> line;  // none: the nearest above
    void WhenEnabled() override;
    void EachFrame(float seconds) override;

private:
    engine::vec3 curPos{0};
    float timer = 0;
    bool isUpdate = false;
};

struct CurveDrawLineExporter {
    static std::string luaConfigPath();
    static void ExportPath(int pathId, const std::vector<std::vector<engine::vec3>>& lists);
    static std::string ObjectToLuaString(int pathId, const std::vector<std::vector<engine::vec3>>& lists);
};
}  // namespace Framework

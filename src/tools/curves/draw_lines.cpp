/*
 * Keeps curves in step with control points that are scene objects, and writes those points to a
 * Lua data file. EachFrame brings their number to MaxCount, InitCurve takes their places and
 * builds the curve, and CaculateCurve samples it into points. A control point that was moved calls
 * Draw, which does the last two. The manager gathers the active lines below it and writes their
 * control points, not the samples, as one entry.
 */
#include "tools/curves/draw_lines.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <stdexcept>

#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "tools/curves/curve_builders.h"
#include "tools/curves/lua_data_file.h"
#include "tools/number_text.h"

namespace Framework {
using engine::SceneObject;
using engine::vec3;
using tools::NumberText;

// --- lines -----------------------------------------------------------------------------------------------------------

void CurveDrawLine::EachFrame(float) {
    if (int(controlList.size()) == MaxCount) return;
    size_t wanted = size_t(std::clamp(MaxCount, 0, 1000));
    while (controlList.size() > wanted) {
        // The last ones go first. A control whose object is already gone only loses its place in
        // the list.
        if (controlList.back()) engine::DestroyNow(&controlList.back()->Owner());
        controlList.pop_back();
    }
    while (controlList.size() < wanted) {
        // A copy that holds this line would draw one itself, and copy again.
        if (!controlItem || GetTransform().IsChildOf(&controlItem->GetTransform())) {
            engine::Warn("{} has no controlItem to copy for its control points, or lies in it", Describe());
            break;
        }
        SceneObject* made = engine::Instantiate(*controlItem, &Owner());
        bool follows = !controlList.empty() && controlList.back();
        // A new control starts on the one before it, or at the parent's origin if there is none.
        made->GetTransform().SetLocalPosition(follows ? controlList.back()->LocalPosition() : vec3(0));
        made->SetActive(true);
        controlList.push_back(&made->GetTransform());
    }
    // Takes the number really reached, so a missing controlItem is not warned about again each
    // frame. It has to come before InitCurve, which throws for a Bezier with fewer than two
    // controls and would otherwise be tried again every frame.
    MaxCount = int(controlList.size());
    InitCurve();
}
vec3 CurveDrawLine::GetPoint(float t) const {
    if (!line) throw std::logic_error("the line has no curve yet");
    return line->GetPoint(t);
}
void CurveDrawLine::TakePlaces() {
    // Refills the same list instead of replacing it, since a Bezier shares it. Places are in world
    // space, and controls that are gone are skipped.
    curvePoint->clear();
    for (auto& control : controlList)
        if (control) curvePoint->push_back(control->Position());
}

void BezierDrawLine::InitCurve() {
    TakePlaces();
    line = std::make_shared<Bezier>(curvePoint);
}
void BezierDrawLine::CaculateCurve() {
    if (part > mostCurvePoints) throw std::out_of_range("a curve of " + std::to_string(part) + " points is too long");
    points.clear();
    // part 20 gives 21 points, both ends included; part 0 gives just the start, without dividing
    // by zero.
    for (int i = 0; i <= part; ++i) points.push_back(GetPoint(part > 0 ? float(i) / float(part) : 0));
}
void CatmulRomDrawLine::InitCurve() {
    TakePlaces();
    // The sampling happens right here, so a changed part shows only after the next InitCurve;
    // CaculateCurve merely copies the result.
    line = std::make_shared<CatmulRom>(*curvePoint, part);
}
void CatmulRomDrawLine::CaculateCurve() {
    if (line) points = line->GetPoints();
}

void CurvePointMove::WhenEnabled() {
    if (!line) line = Owner().GetComponentAbove<CurveDrawLine>();
    // Noted on enabling, so that only later moves count.
    curPos = GetTransform().Position();
}
void CurvePointMove::EachFrame(float seconds) {
    timer += seconds;
    // A move noticed in one frame is drawn in the next. The flag is cleared before Draw, so a Draw
    // that throws is not repeated until the point moves again.
    if (isUpdate) {
        isUpdate = false;
        if (line) line->Draw();
    }
    vec3 place = GetTransform().Position();
    // While a point is dragged, a move is noticed at most every 0.1 seconds. The timer runs on
    // while it rests, so the first move afterwards is noticed at once.
    if (timer < 0.1f || engine::Near(place, curPos)) return;
    timer = 0, curPos = place, isUpdate = true;
}

// --- the data file ---------------------------------------------------------------------------------------------------

void CurveDrawLineManager::ExportLua() {
    std::vector<CurveDrawLine*> found;
    tools::AddActive(Owner(), found);
    lines.assign(found.begin(), found.end());
    pointsList.clear();
    // These are the places taken by each line's last InitCurve; no new ones are taken here.
    for (CurveDrawLine* line : found) pointsList.push_back(*line->curvePoint);
    CurveDrawLineExporter::ExportPath(pathIndex, pointsList);
}
std::string CurveDrawLineExporter::luaConfigPath() {
    return tools::ProjectPath(tools::TheProject().dataPath + "/Src/Lua/Config/data/cfg_CurveDrawLine.lua");
}
void CurveDrawLineExporter::ExportPath(int pathId, const std::vector<std::vector<vec3>>& lists) {
    tools::LuaDataFile file(luaConfigPath(), "cfg_CurveDrawLine", false);
    file.PutByFirstValue(ObjectToLuaString(pathId, lists));
    file.Save();
}
std::string CurveDrawLineExporter::ObjectToLuaString(int pathId, const std::vector<std::vector<vec3>>& lists) {
    std::string text = "\t{pathId=" + NumberText(pathId) + ",paths={";
    for (auto& list : lists) {
        std::string places;
        float length = 0;
        for (size_t i = 0; i < list.size(); ++i) {
            vec3 p = list[i];
            // length adds up the straight distances between the control points, not the way along
            // the curve: (0, 0, 0), (3, 4, 0), (3, 4, 2) give 5 + 2 = 7. An empty list gives
            // length 0 and an empty path.
            if (i > 0) length += glm::length(p - list[i - 1]), places += ',';
            places += "Vector3(" + NumberText(p.x) + "," + NumberText(p.y) + "," + NumberText(p.z) + ")";
        }
        // The comma after the last list may stay, as Lua allows one at the end of a table.
        text += "{length=" + NumberText(length) + ",path={" + places + "}},";
    }
    return text + "}},";
}

DESCRIBE(CurveDrawLine) {
    type.Base<engine::Component>();
    type.Fields<&CurveDrawLine::MaxCount, &CurveDrawLine::controlItem, &CurveDrawLine::controlList,
                &CurveDrawLine::curveColor, &CurveDrawLine::speed, &CurveDrawLine::pathIndex>();
    type.States<&CurveDrawLine::points>();
    type.Methods<&CurveDrawLine::Draw, &CurveDrawLine::GetPoint>();
}
DESCRIBE(BezierDrawLine) {
    type.Base<CurveDrawLine>();
    type.Fields<&BezierDrawLine::part>();
}
DESCRIBE(CatmulRomDrawLine) {
    type.Base<CurveDrawLine>();
    type.Fields<&CatmulRomDrawLine::part>();
}
DESCRIBE(CurveDrawLineManager) {
    type.Base<engine::Component>();
    type.Fields<&CurveDrawLineManager::pathIndex>();
    type.Methods<&CurveDrawLineManager::ExportLua>();
}
DESCRIBE(CurvePointMove) {
    type.Base<engine::Component>();
    type.Fields<&CurvePointMove::line>();
}
}  // namespace Framework

GROWS(Framework::CurveDrawLine::controlList);
GROWS(Framework::CurveDrawLine::points);
GROWS(Framework::CurveDrawLineManager::lines);
GROWS(Framework::CurveDrawLineManager::pointsList);

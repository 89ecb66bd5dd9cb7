/*
 * Turns paths of points into timed Lua entries and puts them into data files. Each ExportAllPath
 * gathers points and durations stage by stage, and StageLine makes a stage into one line with the
 * times from GetPathDatas. The plane version edits a file that it shares with ExportPath, where
 * the key in brackets picks the line, while the version in space starts its file anew at the path
 * that setExportPathFile stored. CurveMeshExporter writes untimed points and their length into a
 * file of its own.
 */
#include "tools/curves/move_paths.h"

#include <glm/geometric.hpp>
#include <stdexcept>

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "tools/number_text.h"

using engine::Print;
using engine::vec2;
using engine::vec3;
using tools::LuaDataFile;
using tools::NumberText;

// The first pass measures the legs, since a leg's share of the time needs the total; the second
// hands out the seconds. Points (0,0), (3,4), (3,9) with duration 4 have lengths 0, 5, 5, so they
// take 0, 2, 2 seconds and start at 0, 0, 2. An entry tells of the leg that ends at its point, so
// the first has no length.
template <class Point>
std::vector<PathPoint<Point>> GetPathDatas(std::span<const Point> points, float duration) {
    std::vector<PathPoint<Point>> datas;
    float total = 0, start = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        datas.push_back({.point = points[i], .lastDis = i ? glm::length(points[i] - points[i - 1]) : 0});
        total += datas[i].lastDis;
    }
    for (auto& data : datas) {
        data.startTime = start;
        data.durationTime = total > 0 ? data.lastDis / total * duration : 0;
        start += data.durationTime;
    }
    return datas;
}
// The template's body stands here and not in the header, so other sources can link only to these
// two kinds of points.
template std::vector<PathPoint<vec2>> GetPathDatas(std::span<const vec2>, float);
template std::vector<PathPoint<vec3>> GetPathDatas(std::span<const vec3>, float);

template <class Point>
static std::string PathText(const std::vector<Point>& points, float duration) {
    std::string text;
    // Rounds only the text: the start times were summed from unrounded seconds, so errors of
    // rounding don't add up.
    auto value = [&](const char* name, float number) { text += name, text += NumberText(tools::ThreePlaces(number)); };
    for (auto& data : GetPathDatas<Point>(points, duration)) {
        value(text.empty() ? "{startTime=" : ",{startTime=", data.startTime);
        value(",durationTime=", data.durationTime);
        value(",x=", data.point.x), value(",y=", data.point.y);
        if constexpr (std::is_same_v<Point, vec3>) value(",z=", data.point.z);
        text += '}';
    }
    return text;
}
template <class Point>
static std::string PathsText(const std::vector<std::vector<Point>>& paths, float duration) {
    std::string text;
    // A path without points still gives "{},", so the paths after it keep their places.
    for (auto& path : paths) text += "{" + PathText(path, duration) + "},";
    return text;
}
template <class Point>
static std::string StageLine(size_t stage, const PathsByStage<Point>& points, const std::vector<float>& durations) {
    // The keys count from 1, so stage 0 becomes [1]. With fewer durations than stages, at()
    // throws.
    return Print("\t[{}]={", stage + 1) + PathsText(points[stage], durations.at(stage)) + "},";
}

// --- what the collectors hand over -----------------------------------------------------------------------------------

template <class Point, class Stages>
static void Collect(const Stages& stages, PathsByStage<Point>& points, std::vector<float>& durations) {
    for (auto& stage : stages) {
        auto& paths = points.emplace_back();
        for (auto& builder : stage.builders) {
            // The stage is already in points, so its number in the message counts from 1, like the
            // key in the file.
            if (!builder) throw std::runtime_error(Print("stage {} names a missing builder", points.size()));
            paths.push_back(builder->GetMovePathLuaPoints());
        }
        durations.push_back(stage.duration);
    }
}
void CurveAllBuilder_MovePath::ExportAllPath() {
    PathsByStage<vec2> points;
    std::vector<float> durations;
    Collect(datas, points, durations);
    CurveMeshExporterLuaData::ExportDebugPathInfo(points, durations);
}
void Curve3DAllBuilder_MovePath::ExportAllPath() {
    PathsByStage<vec3> points;
    std::vector<float> durations;
    // Has to come first: a missing builder throws here, before the next line empties the file.
    // That line also sets the path which ExportDebugPathInfo opens.
    Collect(datas, points, durations);
    Curve3DMeshExporterLuaData::setExportPathFile(Owner().name);
    Curve3DMeshExporterLuaData::ExportDebugPathInfo(points, durations);
}

// --- the files -------------------------------------------------------------------------------------------------------

std::string Curve3DMeshExporterLuaData::luaConfigDirPath() {
    // No slash follows dataPath: "assets" gives "assets../../../Data/effect", where the first ".."
    // takes back the name "assets.." and the second leaves the project's folder. A slash at the
    // end of dataPath would lead one folder higher.
    return tools::ProjectPath(tools::TheProject().dataPath + "../../../Data/effect");
}
void Curve3DMeshExporterLuaData::setExportPathFile(const std::string& fileName) {
    luaConfigPath = luaConfigDirPath() + "/do_move_" + tools::FileNamePart(fileName) + "_path.lua";
    tools::WriteWhole(luaConfigPath, LuaDataFile::Skeleton("data"));  // whatever was there
    engine::Error("文件路径:{}", luaConfigPath);
}
void Curve3DMeshExporterLuaData::ExportDebugPathInfo(const PathsByStage<vec3>& points,
                                                     const std::vector<float>& durations) {
    LuaDataFile file(luaConfigPath, "data");
    // Drops the lines just read, so that no stage of an earlier export stays behind.
    file.tableLines = engine::Split(LuaDataFile::Skeleton("data"), '\n');
    for (size_t i = 0; i < points.size(); ++i) file.Put(LuaDataFile::none, StageLine(i, points, durations));
    file.Save();
}
std::string Curve3DMeshExporterLuaData::GetObjectPathString(const std::vector<vec3>& points, float duration) {
    return PathText(points, duration);
}

std::string CurveMeshExporterLuaData::luaConfigPath() {
    return Curve3DMeshExporterLuaData::luaConfigDirPath() + "/do_move_path_data.lua";
}
/// The last line that `is` says yes to.
template <class Is>
static size_t LastLine(const LuaDataFile& file, Is is) {
    // The index is tested before it is lowered, so the walk ends at 0 without wrapping.
    for (size_t i = file.tableLines.size(); i-- > 0;)
        if (is(file.tableLines[i])) return i;
    return LuaDataFile::none;
}
void CurveMeshExporterLuaData::ExportDebugPathInfo(const PathsByStage<vec2>& points,
                                                   const std::vector<float>& durations) {
    LuaDataFile file(luaConfigPath(), "data");
    for (size_t i = 0; i < points.size(); ++i) {
        size_t at = LastLine(file, [&](const std::string& line) {
            // Takes the key between the first brackets: "[2]={" gives 2, which fits i = 1. Without
            // a '[' the second search begins at npos and finds nothing, so the line is passed
            // over. An effect exported under a plain number is found here too.
            size_t open = line.find('['), close = line.find(']', open);
            int32_t number = 0;
            return close != std::string::npos &&
                   engine::Parse(std::string_view(line).substr(open + 1, close - open - 1), number) &&
                   number == int32_t(i) + 1;
        });
        file.Put(at, StageLine(i, points, durations));
    }
    file.Save();
}
void CurveMeshExporterLuaData::ExportPath(const std::string& effect, int, float duration,
                                          const std::vector<std::vector<vec2>>& paths) {
    LuaDataFile file(luaConfigPath(), "data");
    // The prefix ends in "]=", so effect 1 doesn't replace effect 12. The effect goes in as it
    // stands and has to be a valid Lua key.
    std::string begin = "\t[" + effect + "]=";
    // The duration written here doesn't time the points: allDurationTime does, and until a caller
    // sets it, their times are 0.
    std::string line =
        begin + "{duration=" + NumberText(duration) + ",pathInfos={" + PathsText(paths, allDurationTime) + "}},";
    file.Put(LastLine(file, [&](const std::string& other) { return other.starts_with(begin); }), std::move(line));
    file.Save();
    engine::Error("导出:{}", file.path);
}
std::string CurveMeshExporterLuaData::GetObjectPathString(const std::vector<vec2>& points, float duration) {
    return PathText(points, duration);
}

std::string CurveMeshExporter::luaConfigPath() {
    return tools::ProjectPath(tools::TheProject().dataPath + "/Src/Lua/Config/data/cfg_HeiLongBo.lua");
}
void CurveMeshExporter::ExportPath(int position, const std::vector<vec2>& points) {
    LuaDataFile file(luaConfigPath(), "cfg_HeiLongBo", false);
    std::string text;
    float length = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        if (i > 0) length += glm::length(points[i] - points[i - 1]), text += ',';
        // The plane's y becomes the third coordinate, with 0 for the second.
        text += "Vector3(" + NumberText(points[i].x) + ",0," + NumberText(points[i].y) + ")";
    }
    // The position comes first because PutByFirstValue compares up to the first comma: a second
    // export for the same position replaces its line.
    file.PutByFirstValue("\t{position=" + NumberText(position) + ",length=" + NumberText(length) + ",paths={" + text +
                         "}},");
    file.Save();
}

DESCRIBE(CurveMovePathStageData) {
    type.Fields<&CurveMovePathStageData::duration, &CurveMovePathStageData::builders>();
}
DESCRIBE(Curve3DMovePathStageData) {
    type.Fields<&Curve3DMovePathStageData::duration, &Curve3DMovePathStageData::builders>();
}
DESCRIBE(CurveAllBuilder_MovePath) {
    type.Base<engine::Component>();
    type.Fields<&CurveAllBuilder_MovePath::datas>();
    type.Methods<&CurveAllBuilder_MovePath::ExportAllPath>();
}
DESCRIBE(Curve3DAllBuilder_MovePath) {
    type.Base<engine::Component>();
    type.Fields<&Curve3DAllBuilder_MovePath::datas>();
    type.Methods<&Curve3DAllBuilder_MovePath::ExportAllPath>();
}

GROWS(CurveAllBuilder_MovePath::datas);
GROWS(Curve3DAllBuilder_MovePath::datas);

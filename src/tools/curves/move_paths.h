#pragma once
#include <span>

#include "tools/curves/curve_builders.h"
#include "tools/curves/lua_data_file.h"

/// Ways that effects fly along, as data files for the scripts: each point with the second at which the piece leaves for
/// it and the seconds that the leg takes, at one speed all the way.

struct CurveMovePathStageData {
    float duration = 0;
    std::vector<engine::Ref<CurveMeshBuilder>> builders;
};
struct Curve3DMovePathStageData {
    float duration = 0;
    std::vector<engine::Ref<Curve3DMeshBuilder>> builders;
};
/// Stages in a plane, into Data/effect/do_move_path_data.lua.
class CurveAllBuilder_MovePath final : public engine::Component {
public:
    std::vector<CurveMovePathStageData> datas;
    void ExportAllPath();
};
/// Stages in space, into a file named after the object: Data/effect/do_move_NAME_path.lua.
class Curve3DAllBuilder_MovePath final : public engine::Component {
public:
    std::vector<Curve3DMovePathStageData> datas;
    void ExportAllPath();
};

template <class Point>
struct PathPoint {
    float startTime = 0, durationTime = 0;
    Point point{0};
    float lastDis = 0;
};
/// A path without length takes no time.
template <class Point>
std::vector<PathPoint<Point>> GetPathDatas(std::span<const Point> points, float duration);
template <class Point>
using PathsByStage = std::vector<std::vector<std::vector<Point>>>;

struct Curve3DMeshExporterLuaData {
    static std::string luaConfigDirPath();
    static inline std::string luaConfigPath;
    static void setExportPathFile(const std::string& fileName);
    /// Takes the place of all that was in the file.
    static void ExportDebugPathInfo(const PathsByStage<engine::vec3>& points, const std::vector<float>& durations);
    static std::string GetObjectPathString(const std::vector<engine::vec3>& points, float duration);
};
struct CurveMeshExporterLuaData {
    static std::string luaConfigPath();
    static inline float allDurationTime = 0;
    /// One line a stage; stages that aren't told stay.
    static void ExportDebugPathInfo(const PathsByStage<engine::vec2>& points, const std::vector<float>& durations);
    /// One line an effect, whose points are timed by `allDurationTime`.
    static void ExportPath(const std::string& effect, int stage, float duration,
                           const std::vector<std::vector<engine::vec2>>& paths);
    static std::string GetObjectPathString(const std::vector<engine::vec2>& points, float duration);
};
/// The flat list of effects' ways.
struct CurveMeshExporter {
    static std::string luaConfigPath();
    static void ExportPath(int position, const std::vector<engine::vec2>& points);
};

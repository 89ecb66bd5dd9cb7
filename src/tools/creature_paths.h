#pragma once
#include <map>

#include "engine/scene/component.h"
#include "engine/tween/tween_path.h"

/// Writes the paths of a scene's small creatures as data for the scripts: every TweenPath below it, numbered from 1,
/// into "../data/animalsPath/animals_KIND_path.lua", seen from where the program runs.
namespace ZQ::PathEditor {

enum class PathType { Bird = 1, Fish, Bat, Butterfly, FireBoll };
using PathData = engine::TweenPathSettings;
std::string ToString(const PathData& path);

class CustomExportPath final : public engine::Component {
public:
    PathType pathType = PathType::Bird;
    void ExportAllPath() { DictToluaFile(GetCurDictPath()); }
    using Paths = std::vector<std::pair<std::string, PathData>>;  // by key, in order
    Paths GetCurDictPath() const;
    void DictToluaFile(const Paths& paths) const;
    /// False, with a logged error, when it can't be written; an older file then stays.
    static bool SaveStringToFile(const std::string& path, const std::string& text);
};
}  // namespace ZQ::PathEditor

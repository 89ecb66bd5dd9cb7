/*
 * Exports the tween paths found from a component's owner as a Lua table. GetCurDictPath numbers
 * the paths from 1 and logs them; DictToluaFile turns such a list into a script and saves it under
 * the name that `pathType` selects. Log and script both take their settings from EachSetting, so a
 * setting added there appears in both, under the same name and in the same place.
 */
#include "tools/creature_paths.h"

#include "core/game_log.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"
#include "tools/curves/curve_builders.h"
#include "tools/curves/lua_data_file.h"
#include "tools/number_text.h"

namespace ZQ::PathEditor {
using engine::vec3;
using tools::NumberText;

static std::string PointText(vec3 point) {
    return NumberText(point.x) + ", " + NumberText(point.y) + ", " + NumberText(point.z);
}
/// All settings before the two last ones, in the files' order.
template <class Visit>
static void EachSetting(const PathData& path, Visit visit) {
    // Enums are cast to int because they aren't arithmetic: ToString would append one as text
    // instead of printing its number.
    visit("autoPlay", path.autoPlay), visit("autoKill", path.autoKill), visit("speedBased", path.speedBased);
    visit("duration", path.duration), visit("delay", path.delay), visit("ease", int(path.ease));
    visit("loops", path.loops), visit("loopType", int(path.loopType)), visit("id", path.id);
    visit("updateType", int(path.updateType)), visit("pathType", int(path.pathType));
    visit("pathResolution", path.pathResolution), visit("closePath", path.closePath);
    visit("localMove", path.localMove), visit("pathMode", path.pathMode), visit("lockRotation", path.lockRotation);
    visit("orientation", int(path.orientation)), visit("lookAhead", path.lookAhead);
}

std::string ToString(const PathData& path) {
    std::string text;
    EachSetting(path, [&](const char* name, const auto& value) {
        text += std::string(name) + ":";
        // A bool counts as arithmetic too, so it has to be asked for first, or it would go out as
        // a number.
        if constexpr (std::is_same_v<decltype(value), const bool&>)
            text += value ? "True" : "False";
        else if constexpr (std::is_arithmetic_v<std::remove_cvref_t<decltype(value)>>)
            text += NumberText(value);
        else
            text += value;
        text += ", ";
    });
    text += "lookAtPos:(" + PointText(path.lookAtPos) + ")  ,wayPoints :";
    for (vec3 point : path.wayPoints) text += "(" + PointText(point) + "), ";
    return text;
}

/// Between double quotes in a script.
static std::string Quoted(const std::string& text) {
    std::string quoted = "\"";
    for (char c : text) {
        // Lua takes a backslash for the start of an escape and allows no raw line break between
        // quotes. The text a"b goes out as "a\"b".
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c == '\n' ? "\\n" : c == '\r' ? "\\r" : c == '\0' ? "\\0" : std::string(1, c);
    }
    return quoted + "\"";
}

CustomExportPath::Paths CustomExportPath::GetCurDictPath() const {
    std::vector<engine::TweenPath*> found;
    tools::AddActive(Owner(), found);
    Paths paths;
    for (engine::TweenPath* path : found) {
        // The size is taken before the path joins, so the first key is 1; the log line comes after
        // and shows the same number.
        paths.emplace_back(std::to_string(paths.size() + 1), *path);
        engine::Log("index : {} {}", paths.size(), ToString(*path));
    }
    return paths;
}
void CustomExportPath::DictToluaFile(const Paths& paths) const {
    std::string text =
        "--[[Notice: This lua config file is auto generate by PathEditor，don't modify it manually! --]]\n\n"
        "local data = {\n";
    for (auto& [key, path] : paths) {
        // The key stands without quotes, so Lua takes it for a number: the first row begins [1] =
        // {["key"] = 1. Lua allows the comma that is left behind the last entry of a table.
        text += "\t[" + key + "] = {[\"key\"] = " + key + ", ";
        EachSetting(path, [&](const char* name, const auto& value) {
            text += std::string("[\"") + name + "\"] = ";
            if constexpr (std::is_same_v<decltype(value), const std::string&>)
                text += Quoted(value);
            else
                text += NumberText(value + 0);  // true is 1
            text += ", ";
        });
        text += "[\"lookAtPos\"] = {" + PointText(path.lookAtPos) + "},[\"wayPoints\"] = {";
        for (vec3 point : path.wayPoints) text += "{" + PointText(point) + "}, ";
        text += "},},\n";
    }
    constexpr const char* names[] = {"", "bird", "fish", "bat", "butterfly", "fireboll"};
    int kind = int(pathType);
    // Has to come before `names` is indexed, whose empty first entry lets kind 2 pick `fish`
    // directly. A wrong kind throws and writes nothing, while a failed save is logged.
    if (kind < 1 || kind > 5) throw std::out_of_range(engine::Print("there is no kind {} of creatures", kind));
    SaveStringToFile(tools::ProjectPath(engine::Print("../data/animalsPath/animals_{}_path.lua", names[kind])),
                     text + "}\n\nreturn data");
}
bool CustomExportPath::SaveStringToFile(const std::string& path, const std::string& text) {
    try {
        return tools::WriteWhole(path, text), true;
    } catch (const std::exception&) {
        Utility::GameLog::LogError("Save file " + path + " Error!");
        return false;
    }
}

// A new kind needs a line here, and in DictToluaFile an entry in `names` and a higher bound than
// 5.
DESCRIBE(PathType) {
    type.Name("ZQ.PathEditor.PathType");
    type.Value("Bird", PathType::Bird);
    type.Value("Fish", PathType::Fish);
    type.Value("Bat", PathType::Bat);
    type.Value("Butterfly", PathType::Butterfly);
    type.Value("FireBoll", PathType::FireBoll);
}
DESCRIBE(CustomExportPath) {
    type.Base<engine::Component>();
    type.Fields<&CustomExportPath::pathType>();
    type.Methods<&CustomExportPath::ExportAllPath>();
}
}  // namespace ZQ::PathEditor

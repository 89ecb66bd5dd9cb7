/*
 * Edits Lua data files line by line: the constructor reads a file into a list of lines, after
 * writing an empty table if there is none, the Put methods replace or insert lines, and Save
 * writes them all back. Edits stay in memory until Save. Everything is written through WriteWhole,
 * which also notes the path in the shared project.
 */
#include "tools/curves/lua_data_file.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/script/limits.h"

namespace tools {

Project& TheProject() {
    static Project project;
    return project;
}
std::string ProjectPath(const std::string& path) {
    return std::filesystem::absolute(std::filesystem::path(TheProject().folder) / path).lexically_normal().string();
}
std::string FileNamePart(std::string name) {
    // The cast matters where char is signed: the bytes of UTF-8 letters would be negative there,
    // pass for control characters and turn into '_'.
    for (char& c : name)
        if (c == '/' || c == '\\' || uint8_t(c) < ' ') c = '_';
    return name;
}
void WriteWhole(const std::string& path, const std::string& text) {
    engine::CheckScriptsPath(path, true);  // in a game a script may have asked for it
    if (!engine::WriteFile(path, text)) throw std::runtime_error(path + " can't be written: " + std::strerror(errno));
    auto& written = TheProject().written;
    if (std::find(written.begin(), written.end(), path) == written.end()) written.push_back(path);
}

std::string LuaDataFile::Skeleton(std::string_view table) {
    return engine::Print("--此文件由工具生成，请勿手动修改！\nlocal {} =\n{\n}\nreturn {}", table, table);
}
LuaDataFile::LuaDataFile(std::string file, std::string_view table, bool makeFolder) : path(std::move(file)) {
    // Checked before WriteWhole, which would make the folder.
    if (!makeFolder && !engine::FolderExists(engine::FolderOf(path)))
        throw std::runtime_error("there is no folder " + engine::FolderOf(path));
    if (!engine::FileExists(path)) WriteWhole(path, Skeleton(table));
    auto text = engine::ReadFile(path);
    if (!text) throw std::runtime_error(path + " can't be read: " + std::strerror(errno));
    tableLines = engine::Split(*text, '\n');
    for (std::string& line : tableLines)
        if (line.ends_with('\r')) line.pop_back();
    // Drops the empty piece behind the final newline, which Save puts back. The check below then
    // finds "}" in the last line but one, where Put inserts.
    if (!tableLines.empty() && tableLines.back().empty()) tableLines.pop_back();
    if (tableLines.size() < 2 || tableLines[tableLines.size() - 2] != "}")
        throw std::runtime_error(path + " doesn't end with \"}\" and \"return\": put it right, or delete it");
}
void LuaDataFile::Put(size_t at, std::string line) {
    if (at < tableLines.size())
        tableLines[at] = std::move(line);
    else
        tableLines.insert(tableLines.end() - 2, std::move(line));
}
void LuaDataFile::PutByFirstValue(std::string line) {
    // The comma belongs to the prefix, so "{position=1," doesn't match "{position=12,". The line
    // needs a comma: without one the prefix is empty and fits the first line.
    std::string_view begin = std::string_view(line).substr(0, line.find(',') + 1);
    auto same = [&](const std::string& other) { return other.starts_with(begin); };
    size_t at = size_t(std::find_if(tableLines.begin(), tableLines.end(), same) - tableLines.begin());
    Put(at, std::move(line));
}
void LuaDataFile::Save() const {
    WriteWhole(path, engine::Join(tableLines, "\n") + "\n");
}

float ThreePlaces(float value) {
    // For example, 0.0625 gives 62.5, then 62, then 0.062.
    return float(std::nearbyint(double(value) * 1000) / 1000);
}
}  // namespace tools

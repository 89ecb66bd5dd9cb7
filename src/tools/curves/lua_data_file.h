#pragma once
#include <string>
#include <string_view>
#include <vector>

/// The scripts' data files that the tools write: a table with an entry a line.
///     --此文件由工具生成，请勿手动修改！
///     local data =
///     {
///         [1]={...},
///     }
///     return data
/// Files are replaced as a whole. What can't be read or written throws std::runtime_error with path and reason.
/// Main thread.
namespace tools {

/// The project that designers work in. Files for the scripts lie beside it, where the tools' own paths lead to.
struct Project {
    std::string folder = ".";          // where relative paths begin
    std::string dataPath = "assets";   // the engine's data folder in it
    std::vector<std::string> written;  // files, to tell the user
};
Project& TheProject();
/// From the project's folder on. "a/b/../c" loses its steps back before anything asks the disk.
std::string ProjectPath(const std::string& path);
/// A name from a scene as part of a file's name: it can't lead into another folder.
std::string FileNamePart(std::string name);
/// Writes it as a whole, with its folder.
void WriteWhole(const std::string& path, const std::string& text);

class LuaDataFile {
public:
    static std::string Skeleton(std::string_view table);
    /// Reads it, or begins a new one. Without `makeFolder` a missing folder is an error.
    LuaDataFile(std::string path, std::string_view table, bool makeFolder = true);
    /// Replaces line `at`; none: the line comes behind the last entry.
    static constexpr size_t none = size_t(-1);
    void Put(size_t at, std::string line);
    /// Replaces the first line that begins as this one does up to its first comma.
    void PutByFirstValue(std::string line);
    void Save() const;

    const std::string path;
    std::vector<std::string> tableLines;
};

/// In three decimal places: the nearest, of two equally near ones the even.
float ThreePlaces(float value);
}  // namespace tools

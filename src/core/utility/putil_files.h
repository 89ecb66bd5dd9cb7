#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/script/script_ref.h"

/// Files by whole paths, and the mapping of resource names to the names that they are stored under.
/// Threads: main thread for the scripts; the file operations themselves hold nothing shared.
/// Errors: logged, with an empty answer, unless the operation says that it throws. Files outside of the game's folders
/// are such an error where a script asks.
namespace ZQ::Utility {

class PUtilFiles {
public:
    static std::string GetLuaRootPath();
    static bool CheckFileExit(const std::string& path);
    /// Makes a missing folder when asked to, and answers false all the same: it was not there.
    static bool CheckDirectory(const std::string& path, bool autoCreat);
    /// The path with each part spelled as the disk has it; a path that does not exist comes back as it is.
    static std::string GetExactPathName(const std::string& pathName);
    static std::optional<std::string> LoadStringFromFile(const std::string& filePath);
    /// The same for a file that needn't be there, as in a first start: a missing one is no line in the log.
    static std::optional<std::string> LoadIfThere(const std::string& filePath);
    /// Files are replaced as a whole: after a crash the old or the new content is there. False, with an error in the log,
    /// means that the old one stands.
    static bool SaveBytesToFile(const std::string& filePath, std::string_view data, bool createDir);
    static bool SaveStringToFile(const std::string& filePath, std::string_view data);
    /// Throws when not all of it could be written; the file is then as it was.
    static void AppendStringToFile(const std::string& filePath, std::string_view data);
    static int64_t GetFileSize(const std::string& filePath);
    static std::string ChangePath(const std::string& path);
    static std::string RestorePath(const std::string& path) { return path; }

    /// The name without its folders up to the last backslash and without its extension.
    static std::string GetFileName(const std::string& path);
    /// All files below the folder, those directly in it first. Throws for a missing folder; links to folders are left
    /// out.
    static void GetFilesRecursion(const std::string& pathname, std::vector<std::string>& list);
    static std::vector<std::string> GetTestPicAllName();
    /// 2 for the interface, 1 for levels, 0 for the rest.
    static int32_t GetAssetType(const std::string& key);
};

}  // namespace ZQ::Utility

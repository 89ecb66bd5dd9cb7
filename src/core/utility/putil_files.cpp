/*
 * Reads, writes and lists files for the program and its scripts, and maps resource names through
 * two tables of characters kept in the shared state. Loading and saving ask MayUse before they
 * touch the disk, and report failure through the log and an empty or false answer; appending and
 * listing throw instead. LoadIfThere builds on LoadStringFromFile, SaveStringToFile on
 * SaveBytesToFile. The description at the end makes the functions known to scripts, with a wrapper
 * where a script needs another signature.
 */
#include "core/utility/putil_files.h"

#include <cerrno>
#include <filesystem>
#include <stdexcept>
#include <system_error>

#include "core/game_log.h"
#include "core/lua_manager.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"

namespace ZQ::Utility {

/// The updaters read and write here, too, long after a script has set where.
static bool MayUse(const std::string& path, bool writes) {
    // An empty refusal means permission; otherwise the text is the reason, and callers needn't log
    // it again.
    const std::string refusal = engine::RefusalInGame(path, writes);
    if (!refusal.empty()) GameLog::LogWarning(refusal);
    return refusal.empty();
}

std::string PUtilFiles::GetLuaRootPath() {
    return Const::LuaConst::scriptFolder();
}

bool PUtilFiles::CheckFileExit(const std::string& path) {
    return engine::FileExists(path);
}

bool PUtilFiles::CheckDirectory(const std::string& path, bool autoCreat) {
    if (engine::FolderExists(path)) return true;
    if (autoCreat && MayUse(path, true)) engine::MakeFolders(path);
    return false;
}

std::string PUtilFiles::GetExactPathName(const std::string& pathName) {
    namespace fs = std::filesystem;
    // With an error code, a path that can't be examined counts as missing instead of throwing.
    std::error_code error;
    if (pathName.empty() || !fs::exists(pathName, error)) return pathName;
    fs::path exact;
    // Builds the path from the front, looking up each part in the folder found so far. With
    // "/Data/Maps" on a disk that ignores case, "/data/maps" keeps its root, then gains "Data" and
    // "Maps".
    for (const fs::path& part : fs::path(pathName)) {
        fs::path spelled = part;
        if (!exact.empty() && !part.empty() && part != "." && part != "..") {
            // Only a disk that ignores case can hold it under another spelling.
            bool asWritten = false;
            std::string other;
            // An exact match wins over one that differs in case, so where both "a" and "A" exist
            // the path keeps its own. A folder that can't be opened gives no entries, and the part
            // stays as written.
            for (const fs::directory_entry& entry : fs::directory_iterator(exact, error)) {
                const std::string name = entry.path().filename().string();
                asWritten |= name == part.string();
                if (engine::EqualNoCase(name, part.string())) other = name;
            }
            if (!asWritten && !other.empty()) spelled = other;
        }
        exact /= spelled;
    }
    return exact.string();
}

std::optional<std::string> PUtilFiles::LoadStringFromFile(const std::string& filePath) {
    // Comes before the permission, so a missing file is reported as missing even where reading
    // would be refused.
    if (!engine::FileExists(filePath)) {
        GameLog::LogWarning(Format("File {0} not exist!", filePath));
        return std::nullopt;
    }
    if (!MayUse(filePath, false)) return std::nullopt;
    // An empty file gives an empty text, not nullopt. The UTF-8 byte order mark is cut off, as
    // parsers would take its three bytes for content.
    auto text = engine::ReadFile(filePath);
    if (!text)
        GameLog::LogError(Format("Load file {0} error!", filePath));
    else if (text->starts_with("\xEF\xBB\xBF"))
        text->erase(0, 3);
    return text;
}

std::optional<std::string> PUtilFiles::LoadIfThere(const std::string& filePath) {
    // Only the missing file is silent; a refusal or a failed read is still logged.
    return engine::FileExists(filePath) ? LoadStringFromFile(filePath) : std::nullopt;
}

/// The folder that the file goes into is there; bare names go into the current one.
static bool HasFolder(const std::string& filePath) {
    const std::string folder = engine::FolderOf(filePath);
    return folder.empty() || engine::FolderExists(folder);
}

bool PUtilFiles::SaveBytesToFile(const std::string& filePath, std::string_view data, bool createDir) {
    // The order matters: a refused path is neither looked at nor written. Without createDir a
    // missing folder ends it before WriteFile.
    if (MayUse(filePath, true) && (createDir || HasFolder(filePath)) && engine::WriteFile(filePath, data)) return true;
    GameLog::LogError(Format("Save file {0} Error!", filePath));
    return false;
}

bool PUtilFiles::SaveStringToFile(const std::string& filePath, std::string_view data) {
    return SaveBytesToFile(filePath, data, false);
}

void PUtilFiles::AppendStringToFile(const std::string& filePath, std::string_view data) {
    const bool may = MayUse(filePath, true);
    // Set beforehand so that the exception has a cause even when no write was tried: EACCES for a
    // refusal, ENOENT for a missing folder. It has to follow MayUse, whose logging may change
    // errno.
    errno = may ? ENOENT : EACCES;
    if (!may || !HasFolder(filePath) || !engine::AppendFile(filePath, data))
        throw std::system_error(errno, std::generic_category(), filePath);
}

int64_t PUtilFiles::GetFileSize(const std::string& filePath) {
    return engine::FileSize(filePath);
}

std::string PUtilFiles::ChangePath(const std::string& path) {
    if (!PUtil::hasInit) {
        GameLog::LogError("PUtil 没初始化---------------");
        return path;
    }
    GameLog::Log("PUtil ChangePath---" + path);
    // Without the second table names are stored as they are.
    if (!PUtil::rdwordb) return path;
    std::string changed = path;
    // Each character found in the first table becomes the one at the same place in the second.
    // With "abc" and "xyz", "cab.png" turns into "zxy.png".
    for (char& c : changed) {
        // The first dot ends the mapping, which keeps the extension.
        if (c == '.') break;
        size_t at = PUtil::rdworda.find(c);
        // find gives npos for an unknown character, which fails this test as well as a place
        // beyond a shorter second table; both leave the character alone.
        if (at < PUtil::rdwordb->size()) c = (*PUtil::rdwordb)[at];
    }
    return changed;
}

std::string PUtilFiles::GetFileName(const std::string& path) {
    // Only the last extension goes: "ui\icon.big.png" gives "icon.big". Forward slashes don't
    // separate here, so "gui/icon.png" gives "gui/icon".
    const std::string name = path.substr(0, path.rfind('.'));
    return name.substr(name.rfind('\\') + 1);  // without one all of it
}

static void NeedFolder(const std::string& path) {
    if (!engine::FolderExists(path)) throw std::runtime_error("Could not find a part of the path \"" + path + "\".");
}

void PUtilFiles::GetFilesRecursion(const std::string& pathname, std::vector<std::string>& list) {
    engine::CheckScriptsPath(pathname, false);
    NeedFolder(pathname);
    // The results begin with the path as the caller gave it, joined by exactly one added slash
    // where it had none.
    const std::string folder = pathname.ends_with('/') ? pathname : pathname + "/";
    for (const std::string& file : engine::ListFiles(folder, false))
        if (!engine::FolderExists(folder + file))
            list.push_back(folder + file);  // a link to a folder is none of its files
    // Following links could lead back to a folder above and never end.
    for (const std::string& below : engine::ListFolders(folder))
        if (!std::filesystem::is_symlink(folder + below)) GetFilesRecursion(folder + below, list);
}

std::vector<std::string> PUtilFiles::GetTestPicAllName() {
    const std::string folder = engine::TheFolders().package + "/bundles/gui/images/test_pic/";
    NeedFolder(folder);
    std::vector<std::string> names;
    // Names are cut at their first dot, and those with "meta" anywhere are left out: "a.png" and
    // "a.png.meta" give one "a", but "a.png" and "a.jpg" give two.
    for (const std::string& file : engine::ListFiles(folder, false))
        if (file.find("meta") == std::string::npos) names.push_back(file.substr(0, file.find('.')));
    return names;
}

int32_t PUtilFiles::GetAssetType(const std::string& key) {
    auto holds = [&](std::string_view part) { return key.find(part) != std::string::npos; };
    // The interface is tested first, so "level/gui/x" is 2. The parts may stand anywhere in the
    // key.
    return holds("gui/") || holds("effect/prefabs/ui") ? 2 : holds("level/") ? 1 : 0;
}

/// Scripts pass the list that the files are appended to, and get it back.
static engine::LuaTable AppendFiles(const std::string& pathname, engine::LuaTable list) {
    if (!list) throw engine::ScriptError("GetFilesRecursion: the list is missing");
    // Collected apart from the table, so that an exception on the way leaves the script's list
    // unchanged.
    std::vector<std::string> files;
    PUtil::GetFilesRecursion(pathname, files);
    // Lua counts from 1: a list of two entries goes on at 3.
    int64_t last = int64_t(list.Length());
    for (const std::string& file : files) list.Set(++last, file);
    return list;
}

DESCRIBE(PUtil) {
    type.Statics<&PUtil::GetLuaRootPath, &PUtil::CheckFileExit, &PUtil::CheckDirectory, &PUtil::GetExactPathName,
                 &PUtil::LoadStringFromFile, &PUtil::SaveBytesToFile, &PUtil::SaveStringToFile,
                 &PUtil::AppendStringToFile, &PUtil::GetFileSize, &PUtil::ChangePath, &PUtil::RestorePath,
                 &PUtil::GetFileName>();
    // Bound through the wrapper under the original's name, since the C++ function fills a vector
    // instead of a table.
    type.Static<&AppendFiles>("GetFilesRecursion");
    type.Statics<&PUtil::GetTestPicAllName, &PUtil::GetAssetType>();
}

}  // namespace ZQ::Utility

#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Files and folders by whole paths, in UTF-8. A leading "file://" is stripped everywhere.
/// Threads: any. Errors: a value; nothing here logs or throws. After a failure `errno` tells the reason.
/// Example:
///     if (auto text = ReadFile(TheFolders().package + "/version.json")) ...
///     if (auto path = SafeJoin(TheFolders().data, nameFromServer)) WriteFile(*path, bytes);
namespace engine {

/// None when the file is missing, unreadable or a folder; an empty file is an empty text.
std::optional<std::string> ReadFile(const std::string& path);

/// Replaces the file as a whole: after a crash or a full disk either the old or the new content is there. Makes the
/// folders above it. False means that the old content stands. Without `flush` it survives the program's end but not the
/// machine's, and is much faster: for thousands of files, or every frame.
bool WriteFile(const std::string& path, std::string_view data, bool flush = true);
/// The same for what is too large to hold: `next` makes the text the following piece, an empty one at the end. False from
/// it leaves the old file as it is.
bool WriteFileInPieces(const std::string& path, const std::function<bool(std::string& piece)>& next, bool flush = true);
/// Appends, and makes the file and the folders above it. False when not all of it was written; what was is taken back.
bool AppendFile(const std::string& path, std::string_view data);

bool FileExists(const std::string& path);  // a file, or a link to one
bool FolderExists(const std::string& path);
int64_t FileSize(const std::string& path);  // 0 when it is missing

/// Names below the folder, with '/' between the parts, sorted. Links to folders are listed and not followed. A missing
/// folder has none.
std::vector<std::string> ListFiles(const std::string& folder, bool recursive = true);
std::vector<std::string> ListFolders(const std::string& folder, bool recursive = false);

bool MakeFolders(const std::string& path);                      // true when it is there afterwards
bool Delete(const std::string& path);                           // a file, or a folder with all in it; true when gone
bool CopyFile(const std::string& from, const std::string& to);  // replaces `to` as `WriteFile` does
bool MoveFile(const std::string& from, const std::string& to);  // the same; files also across disks
int64_t FreeSpace(const std::string& path);                     // in bytes; `path` needn't exist yet; -1 when unknown

/// "a/b.txt" below `folder`, for names that came from outside. None for an absolute or empty name, for a part "..", and
/// for a NUL. Repeated slashes and "." parts are left out.
std::optional<std::string> SafeJoin(std::string_view folder, std::string_view name);

std::string FolderOf(std::string_view path);     // "a/b" of "a/b/c.txt", "" of "c.txt"
std::string NameOf(std::string_view path);       // "c.txt"
std::string ExtensionOf(std::string_view path);  // ".txt", "" when there is none

/// Where the program's files lie, without a slash at the end. Set once at the start, before other threads read it.
struct Folders {
    std::string package;  // as shipped, never written
    std::string data;     // outlives updates
    std::string cache;    // may vanish between two starts
};
Folders& TheFolders();
}  // namespace engine

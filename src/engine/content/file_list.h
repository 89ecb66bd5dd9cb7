#pragma once
#include <cstdint>
#include <map>
#include <string>

/// Lists of files with MD5 and size: {"ui/icons.bundle":{"md5":"…","size":123}}.
namespace engine {

struct ListedFile {
    std::string md5;
    uint64_t size = 0;
    bool operator==(const ListedFile&) const = default;
};
using FileList = std::map<std::string, ListedFile>;

/// Compact, by name.
std::string WriteFileList(const FileList& list);
/// A missing file is an empty list. False with a reason when the file is no list.
bool ReadFileList(const std::string& path, FileList& list, std::string& error);
/// False when the file can't be read.
bool ReadWhole(const std::string& path, std::string& content);
}  // namespace engine

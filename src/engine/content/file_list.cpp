#include "engine/content/file_list.h"

#include <cstdio>
#include <filesystem>

#include "engine/base/json.h"
#include "engine/base/text.h"

namespace engine {

std::string WriteFileList(const FileList& list) {
    Json json = Json::Object();
    for (auto& [name, file] : list) {
        Json& entry = json.Set(name, Json::Object());
        entry.Set("md5", file.md5);
        entry.Set("size", file.size);
    }
    return json.Compact();
}

bool ReadFileList(const std::string& path, FileList& list, std::string& error) {
    list.clear();
    std::string content;
    if (!ReadWhole(path, content)) return true;
    Json json;
    try {
        json = Json::Parse(content, path);
    } catch (const JsonError&) {
    }
    bool sound = json.IsObject();
    for (auto& [name, entry] : json.Members()) {
        sound = sound && entry["md5"].IsText() && entry["size"].IsInteger() && entry["size"].Int(-1) >= 0;
        list[name] = {entry["md5"].Text(), entry["size"].UInt()};
    }
    if (!sound) list.clear(), error = Print("{} is no list of files; make the package again", path);
    return sound;
}

bool ReadWhole(const std::string& path, std::string& content) {
    std::error_code code;
    if (!std::filesystem::is_regular_file(path, code)) return false;
    auto* file = std::fopen(path.c_str(), "rb");
    if (!file) return false;
    content.resize(std::filesystem::file_size(path, code));
    content.resize(std::fread(content.data(), 1, content.size(), file));
    bool sound = !std::ferror(file);
    std::fclose(file);
    return sound;
}
}  // namespace engine

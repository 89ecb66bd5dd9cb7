#include "engine/content/file_list.h"

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <cstdio>
#include <filesystem>

#include "engine/base/text.h"

namespace engine {

std::string WriteFileList(const FileList& list) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer<rapidjson::StringBuffer> json(buffer);
    auto text = [&](const std::string& value) {
        json.String(value.data(), static_cast<rapidjson::SizeType>(value.size()));
    };
    json.StartObject();
    for (auto& [name, file] : list) {
        text(name);
        json.StartObject();
        json.Key("md5"), text(file.md5);
        json.Key("size"), json.Uint64(file.size);
        json.EndObject();
    }
    json.EndObject();
    return {buffer.GetString(), buffer.GetSize()};
}

bool ReadFileList(const std::string& path, FileList& list, std::string& error) {
    list.clear();
    std::string content;
    if (!ReadWhole(path, content)) return true;
    rapidjson::Document json;
    json.Parse<rapidjson::kParseIterativeFlag>(content.data(), content.size());
    auto fault = [&] {
        return list.clear(), error = Print("{} is no list of files; make the package again", path), false;
    };
    if (json.HasParseError() || !json.IsObject()) return fault();
    for (auto& member : json.GetObject()) {
        auto& entry = member.value;
        if (!entry.IsObject() || !entry.HasMember("md5") || !entry["md5"].IsString() || !entry.HasMember("size") ||
            !entry["size"].IsUint64())
            return fault();
        list[member.name.GetString()] = {entry["md5"].GetString(), entry["size"].GetUint64()};
    }
    return true;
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

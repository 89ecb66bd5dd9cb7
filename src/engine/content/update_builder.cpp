#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <filesystem>
#include <map>

#include "engine/base/codec.h"
#include "engine/base/text.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/bundle_file.h"
#include "engine/content/file_list.h"
#include "engine/content/script_archive.h"

namespace engine {
namespace {
namespace fs = std::filesystem;

struct PackageFiles {
    std::string folder;
    FileList shipped, later;
    std::map<std::string, ListedFile> all;  // the md5 without a sub-package

    bool Read(const std::string& from, std::string& error) {
        folder = from;
        if (!fs::exists(from + "/res_files.json"))
            return error = Print("{} is no package: it has no res_files.json", from), false;
        if (!ReadFileList(from + "/res_files.json", shipped, error) ||
            !ReadFileList(from + "/res_files_diff_info.json", later, error))
            return false;
        all.insert(shipped.begin(), shipped.end());
        for (auto& [name, file] : later) all[name] = {file.md5.substr(0, file.md5.find('|')), file.size};
        return true;
    }
    std::string PathOf(const std::string& name) const {
        return folder + (later.count(name) ? "/.build/later/" : "/bundles/") + name;
    }
};

bool LinkFile(const std::string& from, const std::string& to, std::string& error) {
    std::error_code code;
    fs::create_directories(fs::path(to).parent_path(), code);
    fs::remove(to, code);
    fs::create_hard_link(from, to, code);
    if (code) fs::copy_file(from, to, fs::copy_options::overwrite_existing, code);
    if (code) error = Print("{} can't be written: {}", to, code.message());
    return !code;
}
}  // namespace

bool BuildUpdate(const std::string& before, const std::string& now, const std::string& out,
                 const UpdateOptions& options, std::string& error) {
    PackageFiles older, newer;
    if (!older.Read(before, error) || !newer.Read(now, error)) return false;

    // The list is whole, not only what differs from `before`: a client may come from an older package still, and it
    // leaves out by itself what it has.
    auto info = out + "/patchinfo/";
    FileList list = newer.shipped;
    std::map<size_t, FileList> packages;
    for (auto& [name, file] : newer.later) {
        list[name] = file;
        int32_t number = 0;
        Parse(std::string_view(file.md5).substr(file.md5.find('|') + 1), number);
        packages[static_cast<size_t>(std::max(number, 1))][name] = newer.all[name];
    }
    for (auto& [name, file] : newer.all) {
        std::string content;
        if (!ReadWhole(newer.PathOf(name), content) || Md5Hex(content) != file.md5)
            return error = Print("{} doesn't match the package's list; make the package again", newer.PathOf(name)),
                   false;
        if (!LinkFile(newer.PathOf(name), info + "SmallBundles/" + name, error)) return false;
    }
    for (size_t i = 1; !packages.empty() && i <= packages.rbegin()->first; ++i)
        if (!WriteWhole(Print("{}res_files_{}.json", info, i), WriteFileList(packages[i]), error)) return false;

    // A client with a base package asks for whole patches instead.
    std::string patches = "[]";
    if (!options.build.empty()) {
        FileList changes;
        uint64_t size = 0;
        auto folder = Print("{}res_{}/", info, options.build);
        for (auto& [name, file] : newer.all)
            if (auto old = older.all.find(name); old == older.all.end() || old->second.md5 != file.md5) {
                changes[name] = file, size += file.size;
                if (!LinkFile(newer.PathOf(name), folder + name, error)) return false;
            }
        for (auto& [name, file] : older.all)
            if (!newer.all.count(name)) changes[name] = {};
        if (!WriteWhole(folder + "diff_info.json", WriteFileList(changes), error)) return false;
        rapidjson::StringBuffer buffer;
        rapidjson::Writer<rapidjson::StringBuffer> json(buffer);
        json.StartArray();
        json.StartObject();
        json.Key("buildJob"), json.String("");
        json.Key("buildVer"), json.String(options.build.c_str());
        json.Key("size"), json.Uint64(size);
        json.Key("md5"), json.String("");
        json.Key("resVer"), json.Int(options.version);
        json.Key("restempVer"), json.Int(0);
        json.Key("buildResTemp"), json.Bool(false);
        json.Key("patchType"), json.Int(1);
        json.Key("updateType"), json.Int(2);
        json.EndObject();
        json.EndArray();
        patches = buffer.GetString();
    }
    // The lists come last: whoever asks before they are there finds no update instead of half of one.
    return WriteWhole(info + "patch_list.json", patches, error) && PublishScripts(now, out, error) &&
           WriteWhole(info + "res_files_diff_info.json", WriteFileList(list), error);
}
}  // namespace engine

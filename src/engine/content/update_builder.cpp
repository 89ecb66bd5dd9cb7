#include <filesystem>
#include <map>

#include "engine/base/codec.h"
#include "engine/base/json.h"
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
        Json patch;
        patch.Set("buildJob", "");
        patch.Set("buildVer", options.build);
        patch.Set("size", size);
        patch.Set("md5", "");
        patch.Set("resVer", options.version);
        patch.Set("restempVer", 0);
        patch.Set("buildResTemp", false);
        patch.Set("patchType", 1);
        patch.Set("updateType", 2);
        patches = Json(Json::Array{patch}).Compact();
    }
    // The lists come last: a client that asks before they are there finds no update instead of half of one.
    return WriteWhole(info + "patch_list.json", patches, error) && PublishScripts(before, now, out, error) &&
           WriteWhole(info + "res_files_diff_info.json", WriteFileList(list), error);
}

bool PublishUpdate(const std::string& package, const std::string& now, const std::string& server,
                   const std::string& address, std::string& error) {
    auto read = [&](const std::string& file) {
        std::string text;
        ReadWhole(file, text);
        return text;
    };
    auto json = [&](const std::string& file) {
        const std::string text = read(file);
        return text.empty() ? Json() : Json::Parse(text, file);
    };
    try {
        const std::string build = json(package + "/version.json")["buildVer"].Text();
        if (build.empty()) return error = package + "/version.json names no buildVer", false;
        Json published = json(server + "/published.json");
        bool changed = published["build"].Text() != build;
        if (changed) {  // another package was shipped: no client asks for the last one's files
            published = Json::Object();
            std::error_code code;
            fs::remove_all(server + "/res", code);
        }
        changed |= published["address"].Text() != address;
        published.Set("build", build), published.Set("address", address);
        const std::pair<const char*, std::string> parts[] = {
            {"scripts", Md5Hex(read(now + "/lua64.zip"))},
            {"bundles", Md5Hex(read(now + "/res_files.json") + read(now + "/res_files_diff_info.json"))}};
        const std::pair<const char*, std::string> shipped[] = {
            {"scripts", Md5Hex(read(package + "/lua64.zip"))},
            {"bundles", Md5Hex(read(package + "/res_files.json") + read(package + "/res_files_diff_info.json"))}};
        for (size_t i = 0; i < 2; ++i) {
            const auto& [part, digest] = parts[i];
            Json last = published[part];  // the package itself is version 1
            if (last.IsNull()) last.Set("digest", shipped[i].second), last.Set("version", 1);
            if (last["digest"].Text() != digest) {
                last.Set("digest", digest), last.Set("version", last["version"].Int() + 1);
                changed = true;
            }
            published.Set(part, last);
        }
        if (!changed) return true;
        if (!BuildUpdate(package, now, server + "/res/STAB/" + build, {}, error)) return false;

        int packages = 0;
        while (fs::exists(Print("{}/res/STAB/{}/patchinfo/res_files_{}.json", server, build, packages + 1))) ++packages;
        Json config;
        config.Set("enableUpdater", true);
        config.Set("appVersion", build);
        config.Set("luaVersion", published["scripts"]["version"]);
        config.Set("resVersion", published["bundles"]["version"]);
        config.Set("androidMainUrl", address + "/res/");
        config.Set("serverListSwitch", 1);
        config.Set("serverListURL", address + "/servers/list.json");
        config.Set("getipUrl", address + "/ip");
        config.Set("configUrl", address + "/switch.txt");
        config.Set("smallPkgCount", packages);
        config.Set("preUpdateLua", Json::Array{""});  // an empty piece is in every name: all comes before the start
        config.Set("preUpdateRes", Json::Array{""});
        const std::string folder = server + "/cfg/update_android/";
        // Written by the game's maker: a newer package of the client.
        const Json before = json(folder + "stab.json");
        for (const char* own : {"apkVersion", "apkDownloadUrl", "apkSize"})
            if (before.Has(own)) config.Set(own, before[own]);
        Json choice;
        choice.Set("default_folder", "STAB");
        choice.Set("version_folder", "");
        return WriteWhole(folder + "vercfg.json", choice.Pretty(), error) &&
               WriteWhole(folder + "stab.json", config.Pretty(), error) &&
               WriteWhole(server + "/published.json", published.Pretty(), error);
    } catch (const JsonError& fault) {
        return error = fault.what(), false;
    }
}
}  // namespace engine

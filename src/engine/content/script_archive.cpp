/*
 * Gathers Lua scripts by name, checks that they parse, packs them into two zip archives with a
 * list of hashes and sizes, and lays such archives out as loose files for an update server. The
 * steps meet on disk: publishing reads the archives back and doesn't need the gathered texts.
 * Gathering notes faults and goes on, whereas writing and publishing stop at the first one.
 */
#include "engine/content/script_archive.h"

#include <zip.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <lua.hpp>
#include <memory>

#include "engine/base/codec.h"
#include "engine/base/text.h"
#include "engine/content/bundle_file.h"
#include "engine/content/file_list.h"
#include "engine/content/script_schema.h"

namespace engine {
namespace {
namespace fs = std::filesystem;

// The archive's file name, the list at its root, and the folder below patchlua that its scripts
// are served from.
struct ScriptSet {
    const char *archive, *list, *served;
};
constexpr ScriptSet scriptSets[] = {{"lua64.zip", "lua64_files.json", "lua64patch"},
                                    {"lua.zip", "lua_files.json", "luapatch"}};

// Writes beside the target and renames at the end, so a failure leaves the former archive as it
// was. The zip library doesn't copy the contents: `files` must stay unchanged until `zip_close`
// has read them.
bool WriteArchive(const std::string& path, const std::vector<std::pair<std::string, std::string>>& files,
                  std::string& error) {
    int code = 0;
    auto beside = path + ".new";
    auto* archive = zip_open(beside.c_str(), ZIP_CREATE | ZIP_TRUNCATE, &code);
    bool sound = archive != nullptr;
    for (auto& [name, content] : files) {
        if (!sound) break;
        auto* source = zip_source_buffer(archive, content.data(), content.size(), 0);
        auto at = source ? zip_file_add(archive, name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
        // A source belongs to the archive once it is added; it is freed here just when adding
        // failed.
        if (at < 0 && source) zip_source_free(source);
        // Equal scripts give equal bytes: 1980 is the first year that a zip file knows.
        sound = at >= 0 && zip_file_set_dostime(archive, static_cast<zip_uint64_t>(at), 0, 0x21, 0) == 0;
    }
    if (archive && !sound) zip_discard(archive);
    // A failed close leaves the archive open, so it still has to be discarded.
    if (sound && zip_close(archive) != 0) zip_discard(archive), sound = false;
    if (sound && std::rename(beside.c_str(), path.c_str()) == 0) return true;
    std::remove(beside.c_str());
    return error = Print("{} can't be written", path), false;
}
}  // namespace

/// What keeps a script from being loaded: "12: unexpected symbol near '}'"; empty when nothing does.
static std::string FaultIn(const std::string& script, lua_State* L) {
    // Loading parses the script without running it. The chunk name "=s" makes messages begin with
    // "s:", which is cut off below so that the line number comes first. The stack is emptied
    // because one state serves all the files.
    if (luaL_loadbuffer(L, script.data(), script.size(), "=s") == 0) return lua_settop(L, 0), std::string();
    std::string fault = lua_tostring(L, -1);
    lua_settop(L, 0);
    return fault.starts_with("s:") ? fault.substr(2) : " " + fault;
}

std::vector<std::string> ReadScripts(const std::vector<std::string>& folders, Scripts& scripts) {
    std::vector<std::string> errors;
    const std::unique_ptr<lua_State, void (*)(lua_State*)> lua(luaL_newstate(), lua_close);
    for (auto& folder : folders) {
        std::error_code code;
        // A missing folder sets `code`, and the loop is skipped.
        for (fs::recursive_directory_iterator at(folder, code), end; !code && at != end; at.increment(code)) {
            const bool schema = at->path().extension() == ".proto";
            if ((at->path().extension() != ".lua" && !schema) || !at->is_regular_file(code)) continue;
            // A schema takes a Lua name, "proto/world.proto" becoming "proto/world.lua", so it and
            // a script of that name replace each other.
            const std::string path = at->path().lexically_relative(folder).generic_string(),
                              name = fs::path(path).replace_extension(".lua").generic_string(),
                              told = fs::path(folder).filename().string() + "/" + path;
            std::string script, error;
            if (!ReadWhole(at->path().string(), script)) {
                errors.push_back(told + ": can't be read");
            } else if (script.empty() && scripts.erase(name)) {
                // Reached when an earlier file had this name. Without one, an empty ".lua" file is
                // kept as an empty script.
                continue;
            } else if (schema) {
                // Reads the file again by its path and replaces the text in `script` with the
                // module.
                if (!CompileSchema(at->path().string(), script, error)) errors.push_back(error);
            } else if (const std::string fault = FaultIn(script, lua.get()); !fault.empty()) {
                errors.push_back(told + ":" + fault);
            }
            // Scripts with faults are stored as well, so callers have to look at the errors.
            scripts[name] = std::move(script);
        }
    }
    return errors;
}

bool WriteScriptArchives(const Scripts& scripts, const std::string& package, std::string& error) {
    // Archives of an earlier run must go, or the package would keep its old scripts. That none
    // exist is no error.
    if (scripts.empty()) {
        std::error_code code;
        for (auto& set : scriptSets) fs::remove(package + "/" + set.archive, code);
        return true;
    }
    FileList list;
    for (auto& [name, text] : scripts) list[name] = {Md5Hex(text), text.size()};
    std::vector<std::pair<std::string, std::string>> files(scripts.begin(), scripts.end());
    for (auto& set : scriptSets) {
        // The list joins the files for one archive and is taken off again, as the other archive
        // names its list differently. It doesn't list itself.
        files.emplace_back(set.list, WriteFileList(list));
        if (!WriteArchive(package + "/" + set.archive, files, error)) return false;
        files.pop_back();
    }
    return true;
}

bool PublishScripts(const std::string& shipped, const std::string& package, const std::string& out,
                    std::string& error) {
    for (auto& set : scriptSets) {
        auto path = package + "/" + set.archive;
        if (std::error_code code; !fs::exists(path, code)) continue;
        int fault = 0;
        auto* archive = zip_open(path.c_str(), ZIP_RDONLY, &fault);
        if (!archive) return error = Print("{} is no sound zip file; make the package again", path), false;
        const auto served = Print("{}/patchlua/{}/", out, set.served), listed = Print("{}/patchlua/{}", out, set.list);
        FileList list;
        bool sound = true;
        for (zip_int64_t i = 0; sound && i < zip_get_num_entries(archive, 0); ++i) {
            zip_stat_t status;
            sound = zip_stat_index(archive, static_cast<zip_uint64_t>(i), 0, &status) == 0;
            if (!sound) break;
            std::string name = status.name, content(status.size, '\0');
            auto* file = zip_fopen_index(archive, static_cast<zip_uint64_t>(i), 0);
            sound = file && zip_fread(file, content.data(), content.size()) == static_cast<zip_int64_t>(content.size());
            if (file) zip_fclose(file);
            auto normal = fs::path(name).lexically_normal().generic_string();
            // A name must be relative and in its normal form: "a/../b.lua" differs from "b.lua"
            // and fails. "../b.lua" is normal already, hence the separate test.
            if (!sound || normal != name || name.starts_with("/") || name.starts_with("..")) {
                sound = false;
                break;
            }
            if (name == set.list) continue;
            list[name] = {Md5Hex(content), content.size()};
            if (!WriteWhole(served + name, content, error)) return zip_discard(archive), false;
        }
        zip_discard(archive);
        if (!sound) return error = Print("{} is damaged; make the package again", path), false;

        // Clients go on running scripts that the list doesn't name: what is gone becomes an empty one.
        FileList known;
        // Names from the last published list count too, so a script taken out earlier stays listed
        // as an empty one.
        if (!ReadFileList(listed, known, error)) return false;
        if (auto* old = zip_open((shipped + "/" + set.archive).c_str(), ZIP_RDONLY, &fault)) {
            for (zip_int64_t i = 0; i < zip_get_num_entries(old, 0); ++i)
                if (const char* name = zip_get_name(old, static_cast<zip_uint64_t>(i), 0)) known[name];
            zip_discard(old);
        }
        known.erase(set.list);
        const std::string empty = "-- taken out of the game\n";
        for (auto& [name, file] : known) {
            // `emplace` fails for names that the package has. With a.lua and b.lua known and just
            // a.lua packed, b.lua alone gets the empty text.
            if (!list.emplace(name, ListedFile{Md5Hex(empty), empty.size()}).second) continue;
            if (!WriteWhole(served + name, empty, error)) return false;
        }
        // Comes last, when the files that it names have been written.
        if (!WriteWhole(listed, WriteFileList(list), error)) return false;
    }
    return true;
}
}  // namespace engine

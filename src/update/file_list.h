#pragma once
#include <cstdint>
#include <optional>
#include <shared_mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/json.h"
#include "engine/script/convert.h"

/// Lists of files as updates know them: {"ui/icons.bundle":{"md5":"…","size":123}}, in the order of the text.
/// Threads: any, one operation at a time; `Snapshot` to walk one that others change.
/// Example:
///     FileList list = FileList::Parse(text, "res_files.json");       // throws JsonError
///     if (auto info = list.Find("ui/icons.bundle")) ...
namespace ZQ::Mgr {

struct ResFilesInfo {
    ResFilesInfo() = default;
    ResFilesInfo(std::optional<std::string> md5, int32_t size) : md5(std::move(md5)), size(size) {}
    std::optional<std::string> md5;  // absent or empty in a list of differences: the file goes
    int32_t size = 0;
    bool operator==(const ResFilesInfo&) const = default;
};

class FileList {
public:
    using Entry = std::pair<std::string, ResFilesInfo>;

    FileList() = default;
    FileList(const FileList& other) { *this = other; }
    FileList& operator=(const FileList& other);

    bool Has(const std::string& name) const;
    std::optional<ResFilesInfo> Find(const std::string& name) const;
    /// Replaces the entry in its place, or appends one.
    void Set(const std::string& name, ResFilesInfo info);
    /// False when the name is there already.
    bool Add(const std::string& name, ResFilesInfo info);
    bool Remove(const std::string& name);
    void Clear();
    size_t Count() const;
    std::vector<Entry> Snapshot() const;

    static FileList Parse(std::string_view text, std::string_view sourceName);
    static FileList FromJson(const engine::Json& json);
    engine::Json ToJson() const;
    /// Compact, as the client writes it.
    std::string Text() const { return ToJson().Compact(); }

private:
    mutable std::shared_mutex lock_;
    std::vector<std::optional<Entry>> entries_;  // a removed one leaves a hole
    std::unordered_map<std::string, size_t> places_;
};
}  // namespace ZQ::Mgr

/// Scripts see a table {name = {md5 =, size =}}.
template <>
struct engine::Convert<ZQ::Mgr::FileList> {
    static const char* Name() { return "file list"; }
    static void Push(lua_State* L, const ZQ::Mgr::FileList& value);
    static ZQ::Mgr::FileList Read(lua_State* L, int index);
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
    static Json ToJson(const ZQ::Mgr::FileList& value, References&) { return value.ToJson(); }
    static void FromJson(const Json& json, ZQ::Mgr::FileList& value, References&) {
        value = ZQ::Mgr::FileList::FromJson(json);
    }
};

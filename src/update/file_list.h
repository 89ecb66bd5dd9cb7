#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <shared_mutex>
#include <string>
#include <vector>

#include "engine/base/json.h"
#include "engine/script/convert.h"

/// Lists of files as updates know them: {"ui/icons.bundle":{"md5":"…","size":123}}, in the order of the text.
/// Reading one of 100,000 files takes hardly longer than reading its text.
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
    /// The digest when it is an MD5, else empty: lists may hold other marks in its place.
    std::string Md5ToCheck() const;
    bool operator==(const ResFilesInfo&) const = default;
};

/// Whether a name from outside may become a file below a folder: relative, in plain parts, without "..", backslashes,
/// quotes and control characters.
bool IsSafeFileName(std::string_view name);

class FileList {
public:
    using Entry = std::pair<std::string, ResFilesInfo>;
    /// An entry as it is kept, for the length of a call.
    struct View {
        std::string_view name;
        std::optional<std::string_view> md5;
        int32_t size;
        ResFilesInfo Info() const { return {md5 ? std::optional<std::string>(*md5) : std::nullopt, size}; }
    };

    FileList() = default;
    FileList(const FileList& other) { *this = other; }
    FileList(FileList&& other) noexcept { *this = std::move(other); }
    FileList& operator=(const FileList& other);
    FileList& operator=(FileList&& other) noexcept;

    bool Has(std::string_view name) const;
    /// Whether the name is listed with exactly this digest.
    bool Has(std::string_view name, std::string_view md5) const;
    std::optional<ResFilesInfo> Find(std::string_view name) const;
    /// Replaces the entry in its place, or appends one.
    void Set(std::string_view name, const ResFilesInfo& info);
    /// False when the name is there already.
    bool Add(std::string_view name, const ResFilesInfo& info);
    bool Remove(std::string_view name);
    void Clear();
    size_t Count() const;
    std::vector<Entry> Snapshot() const;
    /// Visits all entries in order. The visitor must not touch this list.
    template <class F>
    void Each(F&& visit) const {
        std::shared_lock guard(lock_);
        for (auto& kept : entries_)
            if (!kept.removed) visit(kept.Get());
    }

    static FileList Parse(std::string_view text, std::string_view sourceName);
    static FileList FromJson(const engine::Json& json);
    engine::Json ToJson() const;
    /// Compact, as the client writes it.
    std::string Text() const;
    /// One that a server sent: names that lead out of their folder, or break the records, are left out with a warning.
    static FileList FromServer(std::string_view text, std::string_view sourceName);

private:
    // Names and digests are views into blocks of text that live as long as the list: one block for a parsed file.
    struct Kept {
        const char *name, *md5;
        uint32_t nameLength, hash;
        int32_t md5Length;  // -1: absent
        int32_t size;
        bool removed;  // leaves a hole
        std::string_view Name() const { return {name, nameLength}; }
        View Get() const {
            return {Name(), md5Length < 0 ? std::nullopt : std::optional(std::string_view(md5, size_t(md5Length))),
                    size};
        }
    };
    static uint32_t Hash(std::string_view name);
    /// The place in the table of the entry, or of the free slot where it belongs.
    size_t Slot(std::string_view name, uint32_t hash) const;
    const Kept* FindKept(std::string_view name) const;
    void Put(std::string_view name, std::optional<std::string_view> md5, int32_t size, bool replace);
    std::string_view Keep(std::string_view text);
    void Grow(size_t entries);
    /// False for what isn't written as plainly as the client and its tools write lists.
    bool ParsePlain(std::string_view text);

    mutable std::shared_mutex lock_;
    std::vector<Kept> entries_;
    std::vector<uint32_t> table_;  // place in `entries_` + 1, 0: free; a power of two long
    size_t removed_ = 0;
    std::vector<std::unique_ptr<char[]>> blocks_;
    size_t blockUsed_ = 0, blockSize_ = 0;  // of the last one
};
}  // namespace ZQ::Mgr

/// Scripts see a table {name, {md5 =, size =}}.
template <>
struct engine::Convert<ZQ::Mgr::FileList::Entry> {
    static const char* Name() { return "entry of a file list"; }
    static void Push(lua_State* L, const ZQ::Mgr::FileList::Entry& value);
    static ZQ::Mgr::FileList::Entry Read(lua_State* L, int index);
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
};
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

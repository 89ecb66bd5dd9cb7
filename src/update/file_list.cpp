#include "update/file_list.h"

#include <mutex>

#include "engine/script/describe.h"

namespace ZQ::Mgr {

FileList& FileList::operator=(const FileList& other) {
    if (this == &other) return *this;
    auto entries = other.Snapshot();
    std::unique_lock guard(lock_);
    entries_.assign(std::make_move_iterator(entries.begin()), std::make_move_iterator(entries.end()));
    places_.clear();
    for (size_t i = 0; i < entries_.size(); ++i) places_.emplace(entries_[i]->first, i);
    return *this;
}

bool FileList::Has(const std::string& name) const {
    std::shared_lock guard(lock_);
    return places_.count(name) != 0;
}
std::optional<ResFilesInfo> FileList::Find(const std::string& name) const {
    std::shared_lock guard(lock_);
    auto found = places_.find(name);
    return found == places_.end() ? std::nullopt : std::optional(entries_[found->second]->second);
}
void FileList::Set(const std::string& name, ResFilesInfo info) {
    std::unique_lock guard(lock_);
    auto [place, added] = places_.try_emplace(name, entries_.size());
    if (added)
        entries_.emplace_back(Entry(name, std::move(info)));
    else
        entries_[place->second]->second = std::move(info);
}
bool FileList::Add(const std::string& name, ResFilesInfo info) {
    std::unique_lock guard(lock_);
    if (!places_.try_emplace(name, entries_.size()).second) return false;
    entries_.emplace_back(Entry(name, std::move(info)));
    return true;
}
bool FileList::Remove(const std::string& name) {
    std::unique_lock guard(lock_);
    auto found = places_.find(name);
    if (found == places_.end()) return false;
    entries_[found->second].reset();
    places_.erase(found);
    return true;
}
void FileList::Clear() {
    std::unique_lock guard(lock_);
    entries_.clear();
    places_.clear();
}
size_t FileList::Count() const {
    std::shared_lock guard(lock_);
    return places_.size();
}
std::vector<FileList::Entry> FileList::Snapshot() const {
    std::shared_lock guard(lock_);
    std::vector<Entry> all;
    all.reserve(places_.size());
    for (auto& entry : entries_)
        if (entry) all.push_back(*entry);
    return all;
}

FileList FileList::Parse(std::string_view text, std::string_view sourceName) {
    engine::Json json = engine::Json::Parse(text, sourceName);
    if (!json.IsObject() && !json.IsNull())
        throw engine::JsonError(engine::Print("{}:1:1: a file list is an object, not {}", sourceName, json.KindName()));
    return FromJson(json);
}
FileList FileList::FromJson(const engine::Json& json) {
    FileList list;
    for (auto& [name, written] : json.Members()) {
        ResFilesInfo info;
        if (written["md5"].IsText()) info.md5 = written["md5"].Text();
        info.size = int32_t(written["size"].Int());
        list.Set(name, std::move(info));
    }
    return list;
}
engine::Json FileList::ToJson() const {
    engine::Json json = engine::Json::Object();
    for (auto& [name, info] : Snapshot()) {
        engine::Json written = engine::Json::Object();
        written.Set("md5", info.md5 ? engine::Json(*info.md5) : engine::Json());
        written.Set("size", info.size);
        json.Set(name, std::move(written));
    }
    return json;
}

DESCRIBE(ResFilesInfo) {
    type.Fields<&ResFilesInfo::md5, &ResFilesInfo::size>();
}
}  // namespace ZQ::Mgr

void engine::Convert<ZQ::Mgr::FileList>::Push(lua_State* L, const ZQ::Mgr::FileList& value) {
    lua_newtable(L);
    for (auto& [name, info] : value.Snapshot()) {
        lua_pushlstring(L, name.data(), name.size());
        Convert<ZQ::Mgr::ResFilesInfo>::Push(L, info);
        lua_rawset(L, -3);
    }
}
ZQ::Mgr::FileList engine::Convert<ZQ::Mgr::FileList>::Read(lua_State* L, int index) {
    ZQ::Mgr::FileList list;
    LuaTable table = Convert<LuaTable>::Read(L, index);
    if (!table) return list;
    table.ForEach([&](lua_State* L, int key, int value) {
        if (lua_type(L, key) == LUA_TSTRING)
            list.Set(lua_tostring(L, key), Convert<ZQ::Mgr::ResFilesInfo>::Read(L, value));
    });
    return list;
}

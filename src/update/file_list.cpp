/*
 * Stores file names with their md5 and size in little memory and turns such lists into JSON text,
 * JSON values and Lua tables and back. The texts lie in blocks that never move, the entries point
 * into them, and a hash table of positions finds an entry by name. Reading tries a quick parser
 * for the usual form first and falls back to the full JSON parser. The public questions and
 * changes take the list's lock; Put, Keep, Grow, Slot and FindKept take none, so their callers
 * must hold it or own a list that nobody else sees yet.
 */
#include "update/file_list.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "engine/base/codec.h"
#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

// Gives the digest in lower case if it is 32 hex digits, else an empty text. An md5 of "ABC" is
// too short and gives "".
std::string ResFilesInfo::Md5ToCheck() const {
    const bool whole = md5 && md5->size() == 32 && engine::HexDecode(*md5);
    return whole ? engine::ToLower(*md5) : "";
}

// Accepts relative paths that can't climb out of their folder: "ui/a.ab" passes, while "/a",
// "a//b" and "../a" fail on an empty or dotted part. The cast to uint8_t keeps UTF-8 bytes above
// 0x7F from looking like negative control characters.
bool IsSafeFileName(std::string_view name) {
    if (name.size() > 1000) return false;
    for (char c : name)
        if (uint8_t(c) < 0x20 || c == 0x7F || c == '\\' || c == '"') return false;
    for (const std::string& part : engine::Split(name, '/'))
        if (part.empty() || part == "." || part == "..") return false;
    return !name.empty();
}

// Builds a packed copy first and moves it in at the end. Every text goes through copy.Keep, since
// views into the other list's blocks would dangle once that list is gone. Removed entries are not
// taken along.
FileList& FileList::operator=(const FileList& other) {
    if (this == &other) return *this;
    FileList copy;
    copy.Grow(other.Count());
    other.Each([&](const View& entry) {
        const auto md5 = entry.md5 ? std::optional(copy.Keep(*entry.md5)) : std::nullopt;
        copy.Put(copy.Keep(entry.name), md5, entry.size, true);
    });
    return *this = std::move(copy);
}
FileList& FileList::operator=(FileList&& other) noexcept {
    if (this == &other) return *this;
    // scoped_lock takes both locks without a deadlock, even if another thread assigns the other
    // way round. Moving the blocks leaves their characters where they are, so the pointers in the
    // entries stay valid.
    std::scoped_lock guard(lock_, other.lock_);
    entries_ = std::exchange(other.entries_, {});
    table_ = std::exchange(other.table_, {});
    removed_ = std::exchange(other.removed_, 0);
    blocks_ = std::exchange(other.blocks_, {});
    blockUsed_ = std::exchange(other.blockUsed_, 0);
    // With no blocks and both sizes at zero the emptied list can be used again: the next Keep
    // starts a new block.
    blockSize_ = std::exchange(other.blockSize_, 0);
    return *this;
}

// --- the table ------------------------------------------------------------------------------------------------------

uint32_t FileList::Hash(std::string_view name) {
    // The length goes in first because the last piece is padded with zero bytes: "a" and "a"
    // followed by a zero byte would otherwise hash alike. The result depends on the machine's byte
    // order, so it is fit for memory only, not for a file.
    uint64_t hash = name.size() * 0x9E3779B97F4A7C15u;
    const char* at = name.data();
    size_t left = name.size();
    for (; left >= 8; at += 8, left -= 8) {
        uint64_t piece;
        std::memcpy(&piece, at, 8);
        hash = (hash ^ piece) * 0x9E3779B97F4A7C15u;
        hash ^= hash >> 32;
    }
    uint64_t piece = 0;
    std::memcpy(&piece, at, left);
    hash = (hash ^ piece) * 0x9E3779B97F4A7C15u;
    return uint32_t(hash >> 32);
}
// Returns the slot that holds the name, or the free slot where it belongs. The mask needs a table
// size that is a power of two, and the search ends only because at least half of the slots stay
// free. An empty table must not get here.
size_t FileList::Slot(std::string_view name, uint32_t hash) const {
    const size_t mask = table_.size() - 1;
    for (size_t slot = hash & mask;; slot = (slot + 1) & mask) {
        // Zero means free, so positions are stored plus one: the first entry is 1 in the table and
        // entries_[0] in the vector.
        const uint32_t place = table_[slot];
        if (!place) return slot;
        const Kept& kept = entries_[place - 1];
        if (kept.hash == hash && kept.Name() == name) return slot;
    }
}
const FileList::Kept* FileList::FindKept(std::string_view name) const {
    if (table_.empty()) return nullptr;
    const uint32_t place = table_[Slot(name, Hash(name))];
    return place && !entries_[place - 1].removed ? &entries_[place - 1] : nullptr;
}
void FileList::Grow(size_t entries) {
    // Starting at 16 and doubling keeps the size a power of two with room for twice the entries.
    // For 20 entries it goes 16, 32, 64.
    size_t size = std::max<size_t>(16, table_.size());
    while (size < entries * 2) size *= 2;
    if (size == table_.size()) return;
    table_.assign(size, 0);
    entries_.reserve(entries);
    for (size_t i = 0; i < entries_.size(); ++i) {
        // The stored hash is enough to place an entry again. No names are compared, as each name
        // occurs once in entries_; removed ones are placed too.
        size_t slot = entries_[i].hash & (size - 1);
        while (table_[slot]) slot = (slot + 1) & (size - 1);
        table_[slot] = uint32_t(i + 1);
    }
}
std::string_view FileList::Keep(std::string_view text) {
    // A text that doesn't fit starts a new block, and the rest of the old one stays unused: with
    // 4000 of 4096 bytes taken, 200 more go to a new block. A text above 4096 bytes gets a block
    // of its own size.
    if (blockSize_ - blockUsed_ < text.size() || blocks_.empty()) {
        blockSize_ = std::max<size_t>(text.size(), 4096);
        blocks_.push_back(std::make_unique_for_overwrite<char[]>(blockSize_));
        blockUsed_ = 0;
    }
    char* place = blocks_.back().get() + blockUsed_;
    std::memcpy(place, text.data(), text.size());
    blockUsed_ += text.size();
    return {place, text.size()};
}
/// The texts are kept as they are: they lie in a block.
void FileList::Put(std::string_view name, std::optional<std::string_view> md5, int32_t size, bool replace) {
    // The table has to grow before the slot is looked up, because Grow assigns it anew and the
    // reference held in place would dangle.
    if (table_.size() < (entries_.size() + 1) * 2) Grow(std::max<size_t>(16, entries_.size() * 2));
    const uint32_t hash = Hash(name);
    uint32_t& place = table_[Slot(name, hash)];
    const auto digest = md5.value_or(std::string_view());
    if (!place) {
        // A length of -1 marks a missing md5, which keeps it apart from an empty one with length
        // 0.
        entries_.push_back(
            {name.data(), digest.data(), uint32_t(name.size()), hash, md5 ? int32_t(digest.size()) : -1, size, false});
        place = uint32_t(entries_.size());
        return;
    }
    Kept& kept = entries_[place - 1];
    if (!replace) return;
    // A name that was removed still has its entry, so putting it again revives that entry and
    // corrects the count.
    if (kept.removed) --removed_;
    kept.removed = false;
    kept.md5 = digest.data(), kept.md5Length = md5 ? int32_t(digest.size()) : -1, kept.size = size;
}

bool FileList::Has(std::string_view name) const {
    std::shared_lock guard(lock_);
    return FindKept(name) != nullptr;
}
bool FileList::Has(std::string_view name, std::string_view md5) const {
    std::shared_lock guard(lock_);
    const Kept* kept = FindKept(name);
    return kept && kept->Get().md5 == md5;
}
// The result owns its texts, so it stays valid when the list changes or goes away.
std::optional<ResFilesInfo> FileList::Find(std::string_view name) const {
    std::shared_lock guard(lock_);
    const Kept* kept = FindKept(name);
    return kept ? std::optional(kept->Get().Info()) : std::nullopt;
}
void FileList::Set(std::string_view name, const ResFilesInfo& info) {
    std::unique_lock guard(lock_);
    const Kept* kept = FindKept(name);
    // With the same md5 only the size can differ, so no text is stored again. Otherwise each
    // repeated Set would use up more of the blocks, which give nothing back until the list is
    // replaced.
    if (kept && kept->Get().md5 == info.md5) {
        entries_[size_t(kept - entries_.data())].size = info.size;
        return;
    }
    // A known name is reused from its block. That view stays good even if Put moves the entries to
    // grow them.
    Put(kept ? kept->Name() : Keep(name), info.md5 ? std::optional(Keep(*info.md5)) : std::nullopt, info.size, true);
}
// A removed name counts as missing, so it can be added again.
bool FileList::Add(std::string_view name, const ResFilesInfo& info) {
    if (Has(name)) return false;
    Set(name, info);
    return true;
}
bool FileList::Remove(std::string_view name) {
    std::unique_lock guard(lock_);
    const Kept* kept = FindKept(name);
    if (!kept) return false;
    // The entry is only marked and its slot stays taken. A freed slot would end the search in Slot
    // too early for names that were placed behind it.
    entries_[size_t(kept - entries_.data())].removed = true;
    ++removed_;
    return true;
}
void FileList::Clear() {
    *this = FileList();
}
size_t FileList::Count() const {
    std::shared_lock guard(lock_);
    return entries_.size() - removed_;
}
// Gives copies, so the caller can change the list while looping over them.
std::vector<FileList::Entry> FileList::Snapshot() const {
    std::vector<Entry> all;
    all.reserve(Count());
    Each([&](const View& entry) { all.emplace_back(entry.name, entry.Info()); });
    return all;
}

// --- texts ----------------------------------------------------------------------------------------------------------

namespace {
/// Reads the few forms that lists are written in. Whatever else it meets, it gives up.
struct PlainReader {
    // The next character to read, and the place just behind the last one.
    const char *at, *end;

    void Blank() {
        while (at < end && (*at == ' ' || *at == '\n' || *at == '\r' || *at == '\t')) ++at;
    }
    bool Take(char wanted) {
        Blank();
        if (at == end || *at != wanted) return false;
        ++at;
        return true;
    }
    /// Texts without escapes, in ASCII.
    bool Text(std::string_view& text) {
        if (!Take('"')) return false;
        const char* start = at;
        while (at < end && *at != '"' && *at != '\\' && *at >= 0x20) ++at;
        if (at == end || *at != '"') return false;
        text = {start, size_t(at - start)};
        ++at;
        return true;
    }
    // Takes whole numbers from 0 to 2147483647. The limit of 11 digits keeps value far from
    // overflowing, 2147483648 and 007 are refused, and a separator must follow, so 12.5 is left to
    // the full parser.
    bool Number(int32_t& number) {
        Blank();
        const char* start = at;
        int64_t value = 0;
        while (at < end && *at >= '0' && *at <= '9' && at - start < 11) value = value * 10 + (*at++ - '0');
        if (at == start || value > INT32_MAX || (*start == '0' && at - start > 1)) return false;
        number = int32_t(value);
        return at < end && (*at == ',' || *at == '}' || *at == ' ' || *at == '\n' || *at == '\r' || *at == '\t');
    }
};
}  // namespace

bool FileList::ParsePlain(std::string_view text) {
    // The whole text is kept once, and names and digests are then views into it, which saves a
    // copy for each entry.
    const std::string_view kept = Keep(text);
    PlainReader reader{kept.data(), kept.data() + kept.size()};
    // Only an estimate to avoid repeated growing; 8500 bytes make room for 116 entries, and Put
    // grows the table further if needed.
    Grow(text.size() / 85 + 16);
    if (!reader.Take('{')) return false;
    for (bool first = true; !reader.Take('}'); first = false) {
        std::string_view name, key, md5;
        int32_t size = 0;
        bool hasMd5 = false;
        if ((!first && !reader.Take(',')) || !reader.Text(name) || !reader.Take(':') || !reader.Take('{')) return false;
        for (bool firstMember = true; !reader.Take('}'); firstMember = false) {
            if ((!firstMember && !reader.Take(',')) || !reader.Text(key) || !reader.Take(':')) return false;
            // An md5 of null fails in Text and then in the check for "size", so such a list goes
            // to the full parser. So does one with an unknown key.
            if (key == "md5" && reader.Text(md5))
                hasMd5 = true;
            else if (key != "size" || !reader.Number(size))
                return false;
        }
        Put(name, hasMd5 ? std::optional(md5) : std::nullopt, size, true);
    }
    reader.Blank();
    return reader.at == reader.end;
}

FileList FileList::Parse(std::string_view text, std::string_view sourceName) {
    FileList plain;
    // On failure the half-filled list is dropped and the same text is read from the beginning by
    // the JSON parser, which throws a JsonError if the text is broken.
    if (plain.ParsePlain(text)) return plain;
    engine::Json json = engine::Json::Parse(text, sourceName);
    if (!json.IsObject() && !json.IsNull())
        throw engine::JsonError(engine::Print("{}:1:1: a file list is an object, not {}", sourceName, json.KindName()));
    return FromJson(json);
}
FileList FileList::FromServer(std::string_view text, std::string_view sourceName) {
    FileList list = Parse(text, sourceName);
    // The names are gathered first and removed afterwards, as Remove changes the list that Each is
    // walking through.
    std::vector<std::string> unsafe;
    list.Each([&](const View& entry) {
        if (!IsSafeFileName(entry.name) || entry.size < 0) unsafe.emplace_back(entry.name);
    });
    for (auto& name : unsafe) {
        engine::Warn("{}: \"{}\" is no name for a file here, or has no size; it is left out", sourceName, name);
        list.Remove(name);
    }
    return list;
}
// Writes compact JSON that ParsePlain can mostly read back, such as {"a":{"md5":"0f","size":3}}. A
// missing md5 becomes null and is still missing after reading.
std::string FileList::Text() const {
    std::string text = "{";
    auto quote = [&](std::string_view part) {
        const bool plain = std::ranges::all_of(part, [](char c) { return c >= 0x20 && c != '"' && c != '\\'; });
        if (plain)
            text.append("\"").append(part).append("\"");
        else
            text += engine::Json(part).Compact();
    };
    Each([&](const View& entry) {
        // Only the opening brace makes a length of 1, so the comma is left out before the first
        // entry.
        if (text.size() > 1) text += ',';
        quote(entry.name);
        text += ":{\"md5\":";
        if (entry.md5)
            quote(*entry.md5);
        else
            text += "null";
        text.append(",\"size\":").append(std::to_string(entry.size)).append("}");
    });
    return text += '}';
}
FileList FileList::FromJson(const engine::Json& json) {
    FileList list;
    for (auto& [name, written] : json.Members()) {
        ResFilesInfo info;
        // Anything but a text, null included, leaves the md5 unset.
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

/// A name that a script gives for a file in a list.
static std::string SafeName(const std::string& name) {
    if (!ZQ::Mgr::IsSafeFileName(name))
        throw engine::ScriptError(engine::Print("\"{}\" is no name for a file in a list", name));
    return name;
}
// Pushes a Lua array with the name at 1 and the info at 2. Each lua_rawseti pops the value it
// stores, which leaves the table on top again.
void engine::Convert<ZQ::Mgr::FileList::Entry>::Push(lua_State* L, const ZQ::Mgr::FileList::Entry& value) {
    lua_createtable(L, 2, 0);
    lua_pushlstring(L, value.first.data(), value.first.size());
    lua_rawseti(L, -2, 1);
    Convert<ZQ::Mgr::ResFilesInfo>::Push(L, value.second);
    lua_rawseti(L, -2, 2);
}
ZQ::Mgr::FileList::Entry engine::Convert<ZQ::Mgr::FileList::Entry>::Read(lua_State* L, int index) {
    const LuaTable entry = Convert<LuaTable>::Read(L, index);
    if (!entry) return {};
    return {SafeName(entry.Get<std::string>(1)), entry.Get<ZQ::Mgr::ResFilesInfo>(2)};
}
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
        // The type is checked before lua_tostring, which would turn a number key into a string in
        // place and so upset a running lua_next loop.
        if (lua_type(L, key) != LUA_TSTRING) return;
        list.Set(SafeName(lua_tostring(L, key)), Convert<ZQ::Mgr::ResFilesInfo>::Read(L, value));
    });
    return list;
}

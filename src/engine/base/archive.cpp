/*
 * Reads zip archives through libzip and writes new ones. Opening ends in `Adopt`, which lists the
 * entries; from then on one index means the same entry in `entries_`, in `targets_` and in libzip.
 * `Read` unpacks an entry into memory, `PrepareExtract` and then `Extract` put entries on the
 * disk, and both ways pull their data through `EntryPieces`, which counts the real bytes against a
 * limit. Failures go through `Fail`, which keeps the message for `Error`. `WriteZip` stands apart
 * and shares no state with the reader.
 */
#include "engine/base/archive.h"

#include <sys/stat.h>
#include <zip.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "engine/base/files.h"
#include "engine/base/text.h"

namespace engine {

// The destructor's body runs before the members go, so libzip lets go of the archive while `data`
// still exists.
struct ZipReader::Archive {
    zip_t* zip = nullptr;
    std::string data;  // of an archive in memory: libzip reads it while it is open
    ~Archive() {
        if (zip) zip_discard(zip);
    }
};

namespace {
std::string ZipErrorText(int code) {
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    std::string text = zip_error_strerror(&error);
    zip_error_fini(&error);
    return text;
}
}  // namespace

ZipReader::ZipReader() = default;
ZipReader::~ZipReader() = default;

// Always answers false, so that callers can return it directly. `name_` has to be set before, as
// it opens the message.
bool ZipReader::Fail(std::string_view what) {
    error_ = Print("{}: {}", name_, what);
    return false;
}

// Leaves `name_` and `error_` alone: `Adopt` closes first and reports afterwards.
void ZipReader::Close() {
    archive_.reset();
    entries_.clear();
    targets_.clear();
}

bool ZipReader::OpenFile(const std::string& path, std::string_view password) {
    Close();
    name_ = path;
    archive_ = std::make_unique<Archive>();
    int code = 0;
    archive_->zip = zip_open(path.c_str() + (path.starts_with("file://") ? 7 : 0), ZIP_RDONLY, &code);
    if (!archive_->zip) return Fail(ZipErrorText(code));
    return Adopt(password);
}

bool ZipReader::OpenMemory(std::string_view data, std::string_view newName, std::string_view password) {
    Close();
    name_ = newName;
    archive_ = std::make_unique<Archive>();
    // The copy has to be in place before the source is made: libzip gets a bare pointer into it
    // and, with the 0 below, doesn't free it.
    archive_->data = data;
    zip_error_t fault;
    zip_error_init(&fault);
    zip_source_t* source = zip_source_buffer_create(archive_->data.data(), archive_->data.size(), 0, &fault);
    if (source) {
        archive_->zip = zip_open_from_source(source, ZIP_RDONLY, &fault);
        // libzip takes over the source only when opening succeeds; after a failure it is still
        // ours to free.
        if (!archive_->zip) zip_source_free(source);
    }
    // The text may belong to `fault`, so it is copied into the message before `zip_error_fini`.
    if (!archive_->zip) Fail(zip_error_strerror(&fault));
    zip_error_fini(&fault);
    return archive_->zip && Adopt(password);
}

// Lists the entries in libzip's order and skips none, which keeps the indices equal. A size that
// the archive doesn't tell is listed as 0, so `size` can't be relied on as a bound.
bool ZipReader::Adopt(std::string_view password) {
    if (!password.empty()) zip_set_default_password(archive_->zip, std::string(password).c_str());
    for (zip_int64_t i = 0, count = zip_get_num_entries(archive_->zip, 0); i < count; ++i) {
        zip_stat_t info;
        if (zip_stat_index(archive_->zip, zip_uint64_t(i), 0, &info) != 0 || !(info.valid & ZIP_STAT_NAME)) {
            Close();
            return Fail(Print("entry {} has no name", i));
        }
        std::string entry = info.name;
        bool isFolder = entry.ends_with('/');
        entries_.push_back({std::move(entry), info.valid & ZIP_STAT_SIZE ? info.size : 0, isFolder});
    }
    error_.clear();
    return true;
}

// Compares exactly, upper and lower case included, and answers the first of several entries with
// the same name.
int ZipReader::Find(std::string_view wanted) const {
    auto found = std::find_if(entries_.begin(), entries_.end(), [&](auto& entry) { return entry.name == wanted; });
    return found == entries_.end() ? -1 : int(found - entries_.begin());
}

namespace {
/// Unpacks one entry piece by piece; what it holds is known to be sound only after the last one.
class EntryPieces {
public:
    EntryPieces(zip_t* zip, size_t entry, uint64_t limit)
        : limit_(limit), left_(limit), file_(zip_fopen_index(zip, entry, 0)) {
        if (!file_) fault_ = zip_strerror(zip);
    }
    ~EntryPieces() {
        if (file_) zip_fclose(file_);
    }
    EntryPieces(const EntryPieces&) = delete;
    /// An empty piece at the end; false when the entry is damaged or too long.
    bool Next(std::string& piece) {
        piece.clear();
        // After the end the file is closed already; further calls give empty pieces and repeat the
        // verdict.
        if (!file_) return fault_.empty();
        piece.resize(1 << 16);
        zip_int64_t count = zip_fread(file_, piece.data(), piece.size());
        piece.resize(size_t(std::max<zip_int64_t>(count, 0)));
        // With a limit of 100000, a first piece of 65536 bytes leaves 34464; a second one may fill
        // that exactly, but one byte more is a fault.
        if (piece.size() > left_) fault_ = Print("unpacks to more than {} bytes", limit_);
        // A failed read also leaves the piece empty, so the block below closes the file; the text
        // is fetched while it is open.
        if (count < 0) fault_ = zip_error_strerror(zip_file_get_error(file_));
        left_ -= std::min<uint64_t>(left_, piece.size());
        if (piece.empty())  // the checksum is looked at by then
            if (int code = zip_fclose(std::exchange(file_, nullptr)); code != 0 && fault_.empty())
                fault_ = ZipErrorText(code);
        return fault_.empty();
    }
    uint64_t Left() const { return left_; }
    const std::string& Fault() const { return fault_; }

private:
    uint64_t limit_, left_;
    zip_file_t* file_;
    std::string fault_;
};
}  // namespace

// The limit counts twice: against the claimed size, before anything is unpacked, and in
// `EntryPieces` against what really comes out.
bool ZipReader::Read(size_t entry, std::string& data, uint64_t limit) {
    data.clear();
    if (!archive_ || !archive_->zip || entry >= entries_.size()) return Fail(Print("no entry {}", entry));
    const std::string& label = entries_[entry].name;
    if (entries_[entry].size > limit) return Fail(Print("\"{}\" unpacks to more than {} bytes", label, limit));
    // The claimed size is only a hint: a damaged one must not reserve gigabytes.
    data.reserve(size_t(std::min<uint64_t>(entries_[entry].size, 1 << 26)));
    EntryPieces pieces(archive_->zip, entry, limit);
    std::string piece;
    while (pieces.Next(piece)) {
        if (piece.empty()) return true;
        data += piece;
    }
    // The pieces so far may be damaged, so a failure hands out none of them.
    data.clear();
    return Fail(Print("\"{}\": {}", label, pieces.Fault()));
}

bool ZipReader::ExtractAll(const std::string& folder, const ZipLimits& limits) {
    if (!PrepareExtract(folder, limits)) return false;
    for (size_t i = 0; i < entries_.size(); ++i)
        if (!Extract(i)) return false;
    return true;
}

// Looks at all entries and writes nothing, so that a refused archive leaves the folder untouched.
// The targets are worked out here once, and `Extract` uses them as they are.
bool ZipReader::PrepareExtract(const std::string& folder, const ZipLimits& limits) {
    if (!archive_ || !archive_->zip) return Fail("not open");
    if (entries_.size() > limits.entries) return Fail(Print("more than {} entries", limits.entries));
    targets_.clear();
    uint64_t claimed = 0;
    for (size_t i = 0; i < entries_.size(); ++i) {
        std::string entry = Replace(entries_[i].name, "\\", "/");  // some Windows tools write those
        auto path = SafeJoin(folder, entry);
        // "./" is the folder itself and may have no joined path; its target becomes `folder`
        // below.
        if (!path && entry != "./") return Fail(Print("\"{}\" leads outside the folder", entries_[i].name));
        zip_uint8_t system = 0;
        zip_uint32_t attributes = 0;
        zip_file_get_external_attributes(archive_->zip, i, 0, &system, &attributes);
        // Archives made on Unix keep the file mode in the upper 16 bits of the attributes.
        if (system == ZIP_OPSYS_UNIX && S_ISLNK(attributes >> 16))
            return Fail(Print("\"{}\" is a link", entries_[i].name));
        // The cut keeps the sum from wrapping. With a limit of 100 and 60 claimed so far, an entry
        // claiming 2^64 - 1 adds 101 and is refused; uncut, the sum would wrap to 59 and pass.
        claimed += std::min(entries_[i].size, limits.bytes + 1);
        if (claimed > limits.bytes) return Fail(Print("unpacks to more than {} bytes", limits.bytes));
        targets_.push_back(path.value_or(folder));
    }
    // Claimed sizes can be false, so `Extract` counts again: this budget is shared by all its
    // calls and shrinks by what each really unpacks.
    bytesLeft_ = limits.bytes;
    return true;
}

bool ZipReader::Extract(size_t entry) {
    if (entry >= targets_.size()) return Fail("extraction isn't prepared");
    const std::string& path = targets_[entry];
    // `isFolder` knows only '/', so names that end with a backslash are tested here.
    if (entries_[entry].isFolder || entries_[entry].name.ends_with('\\'))
        return MakeFolders(path) || Fail(Print("can't make the folder {}", path));
    EntryPieces pieces(archive_->zip, entry, bytesLeft_);
    bool written = WriteFileInPieces(
        path, [&](std::string& piece) { return pieces.Next(piece); }, false);
    bytesLeft_ = pieces.Left();
    // The entry's own fault comes first: it also stops the writing, and `errno` would then say
    // nothing useful.
    if (!pieces.Fault().empty()) return Fail(Print("\"{}\": {}", entries_[entry].name, pieces.Fault()));
    return written || Fail(Print("can't write {}: {}", path, std::strerror(errno)));
}

// Builds the archive beside the target and moves it there once it is complete, so a failure on the
// way doesn't touch the older one.
bool WriteZip(const std::string& path, const std::vector<ZipSource>& entries, std::string_view password) {
    std::string secret(password), beside = path + ".new";
    Delete(beside);
    if (std::string folder = FolderOf(path); !folder.empty() && !MakeFolders(folder)) return false;
    zip_t* zip = zip_open(beside.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
    if (!zip) return false;
    bool good = true;
    for (auto& entry : entries) {
        // libzip doesn't copy the data; it reads it in `zip_close`, so `entries` must stay
        // unchanged until then.
        zip_source_t* source = zip_source_buffer(zip, entry.data.data(), entry.data.size(), 0);
        zip_int64_t index = source ? zip_file_add(zip, entry.name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
        if (index < 0) {
            if (source) zip_source_free(source);
            good = false;
            break;
        }
        // A fixed time keeps the clock out of the bytes. 0x21 is day 1 in the low five bits and
        // month 1 above them; year 0 counts from 1980.
        zip_file_set_dostime(zip, zip_uint64_t(index), 0, 0x21, 0);  // 1 January 1980
        if (!secret.empty())
            good = zip_file_set_encryption(zip, zip_uint64_t(index), ZIP_EM_AES_256, secret.c_str()) == 0 && good;
    }
    if (entries.empty()) {  // libzip leaves an empty archive out; it is its end record alone
        zip_discard(zip);
        // The end record is 22 bytes: the signature of 4 and 18 zeros, for no entries and no
        // comment.
        return WriteFile(path, std::string("PK\5\6", 4) + std::string(18, '\0'));
    }
    // A failed `zip_close` leaves the archive open, so it has to be discarded just like one that
    // was never closed.
    if (!good || zip_close(zip) != 0) {
        zip_discard(zip);
        Delete(beside);
        return false;
    }
    return MoveFile(beside, path);
}
}  // namespace engine

#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Zip archives, read from a file or from memory, and written.
/// Threads: one at a time for each object. Errors: false, and `Error` says what is wrong with which archive and entry.
/// Example:
///     ZipReader zip;
///     if (!zip.OpenFile(path, password) || !zip.ExtractAll(folder)) Warn("{}", zip.Error());
namespace engine {

struct ZipEntry {
    std::string name;   // as stored; folders end with '/'
    uint64_t size = 0;  // unpacked, as the archive claims
    bool isFolder = false;
};

struct ZipLimits {
    uint64_t bytes = uint64_t(4) << 30;  // unpacked, all entries together
    size_t entries = 1000000;
};

class ZipReader {
public:
    ZipReader();
    ~ZipReader();
    bool OpenFile(const std::string& path, std::string_view password = {});
    /// `data` is copied; `name` stands in messages.
    bool OpenMemory(std::string_view data, std::string_view name, std::string_view password = {});
    void Close();

    const std::vector<ZipEntry>& Entries() const { return entries_; }  // in the archive's order
    int Find(std::string_view name) const;                             // -1 when there is none
    /// The entry's bytes, checked against its checksum. False also when it has more than `limit` bytes.
    bool Read(size_t entry, std::string& data, uint64_t limit = uint64_t(1) << 30);

    /// Writes every entry below the folder, over files that are there. Refuses the archive before the first write when
    /// an entry's name leads outside, an entry is a link, or a limit is passed.
    bool ExtractAll(const std::string& folder, const ZipLimits& limits = {});
    /// The same entry by entry, for who does something else in between: first what `ExtractAll` refuses, then each.
    bool PrepareExtract(const std::string& folder, const ZipLimits& limits = {});
    bool Extract(size_t entry);
    const std::string& Error() const { return error_; }

private:
    struct Archive;
    bool Adopt(std::string_view password);
    bool Fail(std::string_view what);
    std::unique_ptr<Archive> archive_;
    std::vector<ZipEntry> entries_;
    std::vector<std::string> targets_;  // of the entries, once extraction is prepared
    uint64_t bytesLeft_ = 0;
    std::string name_, error_;
};

struct ZipSource {
    std::string name, data;
};

/// Writes an archive with the entries in this order. The same entries give the same bytes, unless there is a password
/// (AES-256). False when it can't be written; an older archive then stays.
bool WriteZip(const std::string& path, const std::vector<ZipSource>& entries, std::string_view password = {});
}  // namespace engine

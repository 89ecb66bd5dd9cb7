#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/bytes.h"

/// Bundles: packs of assets in one read-only file.
///
/// `BundleFile` opens one, tells what is inside and reads the assets' bytes; it knows nothing of engine objects.
/// It never changes after opening: any number of threads may ask and read at once. It holds the file open, so a
/// file that is replaced (written beside, then renamed) goes on serving its old content until the last holder
/// lets go. Texts and assets are views into it and live as long as it does.
/// Failures come back as a text that names the file, the fault and the cure; damaged or hostile files cost at most
/// the memory that their checked sizes declare.
/// Example:
///     std::string error;
///     auto bundle = BundleFile::Open("bundles/ui/icons.bundle", error);
///     if (!bundle) return Warn("{}", error);
///     if (auto* bag = bundle->Find("bag", "texture")) bytes = bundle->Read(*bag, error);
///
/// The file, all numbers little-endian:
///     magic (8 bytes), format u32, header size u32, file size u64, CRC-32 of the header u32, 0 u32, digest 16 bytes
///     header: text count, asset count, reference count, dependency count (u32 each)
///             texts: the end of each in the characters (u32 each), the characters
///             assets: name, source, kind (texts, u32), packing u32, Adler-32 of a stored blob u32,
///                     first reference u32, reference count u32, offset u64, packed size u64, full size u64
///             references: bundle, name, kind (texts, u32); dependencies: text u32
///     blobs: zlib streams, or the bytes as they are when packing doesn't make them smaller
namespace engine {

constexpr uint32_t bundleFormat = 1;

/// An asset that another one needs; `bundle` is empty for the same bundle, `kind` for any.
struct AssetReference {
    std::string_view bundle, name, kind;
    bool operator==(const AssetReference&) const = default;
};

struct BundleAsset {
    std::string_view name;    // short: no folder, no extension
    std::string_view source;  // the path of the file it was made from, lower-case
    std::string_view kind;    // "texture", "text", "mesh"...
    std::span<const AssetReference> references;
    uint64_t offset = 0, packedSize = 0, fullSize = 0;
    uint32_t checksum = 0;  // of a stored blob; a zlib stream carries its own
    bool packed = false;
};

/// How far a read is, and the wish to end it; shared by the reader and the thread that watches it.
struct ReadProgress {
    std::atomic<uint64_t> done = 0, total = 0;  // bytes
    std::atomic<bool> stop = false;
    std::atomic<bool> hurry = false;  // the game waits: leave out what can wait
};

class BundleFile {
public:
    static std::shared_ptr<const BundleFile> Open(const std::string& path, std::string& error);
    ~BundleFile();
    BundleFile(const BundleFile&) = delete;

    const std::string& Path() const { return path_; }
    std::span<const BundleAsset> Assets() const { return assets_; }  // in the order of writing
    const BundleAsset* MainAsset() const { return assets_.empty() ? nullptr : &assets_.front(); }
    /// The assets of kind "scene", which become loadable by name while the bundle is open.
    const std::vector<const BundleAsset*>& Scenes() const { return scenes_; }
    std::span<const std::string_view> Dependencies() const { return dependencies_; }
    /// Tells contents apart: equal for equal bundles, 32 hexadecimal digits.
    const std::string& Digest() const { return digest_; }

    /// The first asset of that short name, or source path, without regard to case; an empty kind takes any.
    const BundleAsset* Find(std::string_view name, std::string_view kind = {}) const;
    const BundleAsset* FindSource(std::string_view path, std::string_view kind = {}) const;

    /// Reads an asset's bytes into `out`, which has its full size. False with a reason when the file is damaged,
    /// or when `progress` asks to stop.
    bool Read(const BundleAsset& asset, std::span<uint8_t> out, std::string& error,
              ReadProgress* progress = nullptr) const;
    /// The same into new memory; empty on failure, with `error` set.
    Bytes Read(const BundleAsset& asset, std::string& error, ReadProgress* progress = nullptr) const;

    /// Whether a damaged one has been read since somebody last looked.
    static inline std::atomic<bool> metDamage = false;

    /// Reads the whole file once and compares it with its digest.
    bool Verify(std::string& error) const;
    /// Reads the file once, so that later reads find it in the system's memory.
    void ReadAhead(ReadProgress& progress) const;

private:
    BundleFile() = default;
    bool ReadHeader(std::string& error);
    bool ReadAt(uint64_t offset, std::span<uint8_t> out, std::string& error) const;

    std::string path_;
    int file_ = -1;
    uint64_t fileSize_ = 0;
    uint32_t headerSize_ = 0;
    Bytes header_;
    std::string digest_;
    std::vector<std::string_view> texts_, dependencies_;
    std::vector<AssetReference> references_;
    std::vector<BundleAsset> assets_;
    std::vector<const BundleAsset*> scenes_;
    std::vector<uint32_t> byName_, bySource_;  // positions in `assets`, sorted without regard to case
};

/// Makes a bundle file. Equal content gives equal bytes. Not for several threads at once.
/// Example: BundleWriter writer; writer.Add("bag", "ui/bag.png", "texture", pixels); writer.Write(path, error);
class BundleWriter {
public:
    /// Packs the bytes at once and keeps only the packed form.
    void Add(std::string_view name, std::string_view source, std::string_view kind, std::span<const uint8_t> bytes,
             std::vector<AssetReference> references = {});
    void AddDependency(std::string_view bundle);

    /// The whole file.
    std::string Finish() const;
    /// Writes it beside `path` and renames it, so that no reader ever sees half a file. Makes missing folders.
    bool Write(const std::string& path, std::string& error) const;

private:
    struct Entry {
        uint32_t name, source, kind, packing, checksum, firstReference, references;
        uint64_t fullSize;
        std::string blob;
    };
    uint32_t TextId(std::string_view text);

    std::vector<std::string> texts_;
    std::map<std::string, uint32_t, std::less<>> textIds_;
    std::vector<Entry> entries_;
    std::vector<std::array<uint32_t, 3>> references_;
    std::vector<uint32_t> dependencies_;
};

/// Writes a file beside its place and renames it. Makes missing folders.
bool WriteWhole(const std::string& path, std::string_view content, std::string& error);

/// "UI/Icons/Sword.png" gives "Sword": no folder, no last extension, case kept.
std::string_view ShortName(std::string_view path);
}  // namespace engine

/*
 * Reads and writes bundles: one file holding many assets, each as a zlib stream or as plain bytes,
 * behind a preamble and a header of texts, assets, references and dependencies. The writer gathers
 * entries in memory through Add and AddDependency, and Finish lays them out in the order in which
 * ReadHeader takes them apart, so the two must change together. Open checks the header's bounds,
 * so that Find, FindSource and Read can rely on its offsets and sizes. An asset's bytes are
 * checked when they are read, and the digest over everything behind the preamble only in Verify.
 * Reads use absolute positions and buffers of their own thread.
 */
#include "engine/content/bundle_file.h"

#include <fcntl.h>
#include <libdeflate.h>
#include <openssl/evp.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <numeric>

#include "engine/base/text.h"

namespace engine {
namespace {

constexpr char bundleMagic[8] = {'\x93', 'b', 'u', 'n', 'd', 'l', 'e', '\n'};
constexpr size_t bundlePreamble = 48;
// Bytes that one entry takes in the header. An asset has seven 32-bit and three 64-bit numbers, 28
// + 24 = 52; a reference has three text ids, 12. ReadHeader bounds the counts with these and
// Finish computes offsets from them, so a new field must be counted here.
constexpr size_t bundleTextBytes = 4, bundleAssetBytes = 52, bundleReferenceBytes = 12, bundleDependencyBytes = 4;
constexpr size_t readChunk = 256 * 1024;
// Up to this packed size a blob is unpacked in one go, at twice zlib's speed; longer ones show their progress.
constexpr size_t oneGo = 2 * 1024 * 1024;
// A zlib stream grows by at most this factor, so a larger declared size is a lie.
constexpr uint64_t largestGrowth = 1032;
// 2 GiB. ReadHeader refuses larger assets before anyone makes room for them.
constexpr uint64_t largestAsset = uint64_t(1) << 31;

// Read from the file and filled by Finish as raw memory, so the order of the fields is the format
// itself. The digest and the header's checksum cover only what follows the preamble.
struct BundlePreamble {
    char magic[8];
    uint32_t format, headerSize;
    uint64_t fileSize;
    uint32_t headerChecksum, zero;
    uint8_t digest[16];
};
// Padding or a new field would shift the header, which begins right behind these bytes.
static_assert(sizeof(BundlePreamble) == bundlePreamble);

// Changes ASCII letters only, whatever the locale, so the sorted order is the same on every
// machine.
char LowerOf(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}

// Gives -1, 0 or 1. Bytes compare as unsigned, and a text that is the beginning of another comes
// first: "ab" against "ABC" gives -1. SortedBy and FindSorted both depend on this one order.
int CompareNoCase(std::string_view a, std::string_view b) {
    for (size_t i = 0, n = std::min(a.size(), b.size()); i < n; ++i) {
        auto x = static_cast<uint8_t>(LowerOf(a[i])), y = static_cast<uint8_t>(LowerOf(b[i]));
        if (x != y) return x < y ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

// The high half of a byte comes first: 0xa7 becomes "a7".
std::string HexOf(std::span<const uint8_t> bytes) {
    std::string out;
    for (auto byte : bytes) out += "0123456789abcdef"[byte >> 4], out += "0123456789abcdef"[byte & 15];
    return out;
}

class Md5Sum {
public:
    Md5Sum() : context_(EVP_MD_CTX_new()) { EVP_DigestInit_ex(context_, EVP_md5(), nullptr); }
    ~Md5Sum() { EVP_MD_CTX_free(context_); }
    // The context belongs to one object; a copy would free it twice.
    Md5Sum(const Md5Sum&) = delete;
    void Add(std::span<const uint8_t> bytes) { EVP_DigestUpdate(context_, bytes.data(), bytes.size()); }
    // Ends the sum: nothing can be added afterwards.
    std::array<uint8_t, 16> Finish() {
        std::array<uint8_t, 16> out{};
        EVP_DigestFinal_ex(context_, out.data(), nullptr);
        return out;
    }

private:
    EVP_MD_CTX* context_;
};

/// Unpackers and a buffer for each thread: making them anew costs more than a small asset.
struct BundleInflater {
    z_stream stream{};
    libdeflate_decompressor* quick = libdeflate_alloc_decompressor();
    Bytes buffer{readChunk};
    // Must stay behind stream and quick: members are initialised in the order of their
    // declaration, and this one needs both.
    bool ready = inflateInit(&stream) == Z_OK && quick;
    ~BundleInflater() {
        inflateEnd(&stream);
        libdeflate_free_decompressor(quick);
    }
    // Grows and never shrinks, so it holds at least readChunk bytes, which the piecewise path in
    // Read counts on. Growing drops the old content, and the next call on the same thread reuses
    // the memory.
    std::span<uint8_t> Buffer(size_t size) {
        if (buffer.size() < size) buffer = Bytes(size);
        return buffer.Span().first(size);
    }
};

// Returns a negative number with errno set when it fails. Only a process that has used up its
// descriptors gets a second try, after its soft limit was raised to the hard one; that happens
// once, and threads arriving meanwhile wait for it.
int OpenForReading(const std::string& path) {
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file >= 0 || errno != EMFILE) return file;
    // Many bundles may be open at once: take what the system allows this process beyond its first limit.
    static std::once_flag raised;
    std::call_once(raised, [] {
        rlimit limit{};
        if (getrlimit(RLIMIT_NOFILE, &limit) == 0) limit.rlim_cur = limit.rlim_max, setrlimit(RLIMIT_NOFILE, &limit);
    });
    return open(path.c_str(), O_RDONLY | O_CLOEXEC);
}

// Sorts indices instead of the assets, so the same list can be ordered by name and by source. The
// sort is stable: assets with equal keys stay in the order of the file, which decides the one
// FindSorted meets first.
template <class Key>
std::vector<uint32_t> SortedBy(const std::vector<BundleAsset>& assets, Key key) {
    std::vector<uint32_t> order(assets.size());
    std::iota(order.begin(), order.end(), 0u);
    std::stable_sort(order.begin(), order.end(),
                     [&](uint32_t a, uint32_t b) { return CompareNoCase(assets[a].*key, assets[b].*key) < 0; });
    return order;
}

// The order must come from SortedBy with the same key, or the binary search misses. From the first
// match it walks through all equal keys until the kind fits; an empty kind takes the first. The
// kind itself is compared with case. The result points into the given list.
template <class Key>
const BundleAsset* FindSorted(const std::vector<BundleAsset>& assets, const std::vector<uint32_t>& order, Key key,
                              std::string_view text, std::string_view kind) {
    auto at = std::lower_bound(order.begin(), order.end(), text, [&](uint32_t i, std::string_view wanted) {
        return CompareNoCase(assets[i].*key, wanted) < 0;
    });
    for (; at != order.end() && CompareNoCase(assets[*at].*key, text) == 0; ++at)
        if (kind.empty() || assets[*at].kind == kind) return &assets[*at];
    return nullptr;
}
}  // namespace

std::shared_ptr<const BundleFile> BundleFile::Open(const std::string& path, std::string& error) {
    std::shared_ptr<BundleFile> bundle(new BundleFile);
    bundle->path_ = path;
    bundle->file_ = OpenForReading(path);
    if (bundle->file_ < 0) {
        error = Print("{} can't be opened: {}", path, std::strerror(errno));
        return nullptr;
    }
    if (bundle->ReadHeader(error)) return bundle;
    // Set for whatever fails after the opening, another format included; a file that can't be
    // opened doesn't count as damage.
    metDamage = true;
    return nullptr;
}

BundleFile::~BundleFile() {
    if (file_ >= 0) close(file_);
}

// Checks from the outside in: kind of file, length, format, size, checksum, then each entry. Each
// step relies on the ones before it, so their order matters.
bool BundleFile::ReadHeader(std::string& error) {
    constexpr auto cure = "build the content again, or download the file again";
    struct stat status {};
    if (fstat(file_, &status) != 0 || !S_ISREG(status.st_mode)) return error = Print("{} is not a file", path_), false;
    fileSize_ = static_cast<uint64_t>(status.st_size);
    BundlePreamble start{};
    size_t present = std::min<uint64_t>(fileSize_, bundlePreamble);
    if (!ReadAt(0, {reinterpret_cast<uint8_t*>(&start), present}, error)) return false;
    // Compares only the bytes that are there, so a short file of another kind is told apart from a
    // bundle that was cut off. An empty file passes here and is reported as cut off after 0 bytes.
    if (std::memcmp(start.magic, bundleMagic, std::min(present, sizeof bundleMagic)) != 0)
        return error = Print("{} is no bundle: it begins like another kind of file; {}", path_, cure), false;
    if (present < bundlePreamble)
        return error = Print("{} is cut off after {} bytes; {}", path_, fileSize_, cure), false;
    if (start.format != bundleFormat)
        return error = Print("{} has format {}, this client reads {}: build the content again", path_, start.format,
                             bundleFormat),
               false;
    if (start.fileSize != fileSize_)
        return error = Print("{} has {} bytes instead of {}; {}", path_, fileSize_, start.fileSize, cure), false;
    auto damaged = [&](std::string_view what) {
        return error = Print("{} is damaged ({}); {}", path_, what, cure), false;
    };
    // The subtraction can't wrap, as the file has at least the preamble's 48 bytes here.
    if (start.headerSize > fileSize_ - bundlePreamble) return damaged("the header is longer than the file");
    headerSize_ = start.headerSize;
    digest_ = HexOf(start.digest);
    header_ = Bytes(headerSize_);
    if (!ReadAt(bundlePreamble, header_.Span(), error)) return false;
    if (crc32(0, header_.data(), headerSize_) != start.headerChecksum) return damaged("the header's checksum is wrong");

    ByteReader in(header_.Span());
    auto textCount = in.Number<uint32_t>(), assetCount = in.Number<uint32_t>();
    auto referenceCount = in.Number<uint32_t>(), dependencyCount = in.Number<uint32_t>();
    // Comes before anything is resized, so a false count can't ask for gigabytes. The sums are in
    // 64 bits, since a 32-bit count times 52 can exceed 32 bits.
    if (uint64_t(textCount) * bundleTextBytes + uint64_t(assetCount) * bundleAssetBytes +
            uint64_t(referenceCount) * bundleReferenceBytes + uint64_t(dependencyCount) * bundleDependencyBytes >
        in.Left())
        return damaged("more entries than the header can hold");
    auto ends = in.Raw(uint64_t(textCount) * bundleTextBytes);
    texts_.resize(textCount);
    uint32_t charactersSize = 0;
    // Ends are running totals, so the last one is the length of all characters together. For "ui"
    // and "hero" the ends are 2 and 6, and the second text takes 4 characters from position 2.
    if (textCount) std::memcpy(&charactersSize, ends.data() + ends.size() - 4, 4);
    auto characters = in.Raw(charactersSize);
    if (in.Failed()) return damaged("a text's length");
    for (uint32_t i = 0, begin = 0, end; i < textCount; begin = end, ++i) {
        std::memcpy(&end, ends.data() + i * 4, 4);
        // Ends may repeat, which makes an empty text, but never fall: the unsigned length would
        // wrap.
        if (end < begin || end > characters.size()) return damaged("a text's length");
        texts_[i] = {reinterpret_cast<const char*>(characters.data()) + begin, end - begin};
    }
    // A wrong text id yields an empty text and is only noted here, so the entries can be read in
    // one run; the check behind the dependencies then refuses the file.
    bool textsFit = true;
    auto text = [&]() -> std::string_view {
        auto id = in.Number<uint32_t>();
        if (id < textCount) return texts_[id];
        textsFit = false;
        return {};
    };
    assets_.resize(assetCount);
    // Needs its final size before the assets are read: they keep spans into it, which a later
    // resize would leave dangling. The references are filled in afterwards, as they follow all
    // assets in the file.
    references_.resize(referenceCount);
    for (auto& asset : assets_) {
        asset.name = text(), asset.source = text(), asset.kind = text();
        asset.packed = in.Number<uint32_t>() != 0;
        asset.checksum = in.Number<uint32_t>();
        auto first = in.Number<uint32_t>(), count = in.Number<uint32_t>();
        asset.offset = in.Number<uint64_t>(), asset.packedSize = in.Number<uint64_t>(),
        asset.fullSize = in.Number<uint64_t>();
        // Tests first on its own, then count against what is left, so no sum can overflow. With 5
        // references, first 3 and count 3 is refused, because only 2 remain.
        if (first > referenceCount || count > referenceCount - first) return damaged("a list of references");
        asset.references = std::span(references_).subspan(first, count);
        // A blob must begin behind the header and end within the file. The end is tested by
        // subtraction, since offset plus size could wrap.
        bool inside = asset.offset >= bundlePreamble + headerSize_ && asset.offset <= fileSize_ &&
                      asset.packedSize <= fileSize_ - asset.offset;
        // The division avoids an overflow: 10 packed bytes allow up to 11351 unpacked ones. A
        // plain asset has the same size twice.
        bool sizes =
            asset.packed ? asset.fullSize / largestGrowth <= asset.packedSize : asset.fullSize == asset.packedSize;
        if (!inside || !sizes || asset.fullSize > largestAsset)
            return damaged(Print("the size of asset \"{}\"", asset.name));
    }
    for (auto& reference : references_) reference.bundle = text(), reference.name = text(), reference.kind = text();
    dependencies_.resize(dependencyCount);
    for (auto& dependency : dependencies_) dependency = text();
    // Bytes left over count as damage too: the counts must describe the header exactly.
    if (in.Failed() || in.Left() || !textsFit) return damaged("the header's entries");

    byName_ = SortedBy(assets_, &BundleAsset::name);
    bySource_ = SortedBy(assets_, &BundleAsset::source);
    // Keeps pointers into assets_, which must not be resized from here on.
    for (auto& asset : assets_)
        if (asset.kind == "scene") scenes_.push_back(&asset);
    return true;
}

const BundleAsset* BundleFile::Find(std::string_view name, std::string_view kind) const {
    return FindSorted(assets_, byName_, &BundleAsset::name, name, kind);
}

const BundleAsset* BundleFile::FindSource(std::string_view source, std::string_view kind) const {
    return FindSorted(assets_, bySource_, &BundleAsset::source, source, kind);
}

// Fills the whole span or fails, going on after short reads and signals. pread leaves the file's
// position alone, so threads can read one bundle at the same time. An end of file means that it
// shrank, as callers stay within the size found at opening.
bool BundleFile::ReadAt(uint64_t offset, std::span<uint8_t> out, std::string& error) const {
    while (!out.empty()) {
        auto got = pread(file_, out.data(), out.size(), static_cast<off_t>(offset));
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return error = Print("{} can't be read: {}", path_, std::strerror(errno)), false;
        if (got == 0) return error = Print("{} was cut off while it was open: start the client again", path_), false;
        offset += static_cast<uint64_t>(got), out = out.subspan(static_cast<size_t>(got));
    }
    return true;
}

// Needs a buffer of exactly fullSize bytes and an asset of this bundle. There are three ways:
// plain bytes, small zlib streams in one go, and longer ones piece by piece. After a failure the
// buffer may be partly filled. Only bad content sets metDamage, not a failed or dropped read.
bool BundleFile::Read(const BundleAsset& asset, std::span<uint8_t> out, std::string& error,
                      ReadProgress* progress) const {
    auto damaged = [&] {
        metDamage = true;
        return error = Print("{}: asset \"{}\" is damaged; build the content again, or download the file again", path_,
                             asset.name),
               false;
    };
    auto stopped = [&] {
        return progress && progress->stop && (error = Print("{}: the read was dropped", path_), true);
    };
    if (out.size() != asset.fullSize)
        return error = Print("{}: asset \"{}\" needs {} bytes, not {}", path_, asset.name, asset.fullSize, out.size()),
               false;
    if (progress) progress->total = asset.packedSize;

    if (!asset.packed) {
        // Only plain assets use the header's checksum; a zlib stream ends with an Adler-32 of its
        // own, which the unpackers check. The sum runs on over the pieces and equals the one that
        // Add made in a single call.
        auto sum = adler32(0, nullptr, 0);
        for (size_t at = 0; at < out.size(); at += readChunk) {
            if (stopped()) return false;
            auto piece = out.subspan(at, std::min(readChunk, out.size() - at));
            if (!ReadAt(asset.offset + at, piece, error)) return false;
            sum = adler32(sum, piece.data(), static_cast<uInt>(piece.size()));
            if (progress) progress->done = at + piece.size();
        }
        return sum == asset.checksum || damaged();
    }

    thread_local BundleInflater inflater;
    auto& stream = inflater.stream;
    if (!inflater.ready || inflateReset(&stream) != Z_OK)
        return error = Print("{}: no memory to unpack \"{}\"", path_, asset.name), false;
    if (asset.packedSize <= oneGo) {
        if (stopped()) return false;
        auto packed = inflater.Buffer(asset.packedSize);
        if (!ReadAt(asset.offset, packed, error)) return false;
        // Gives the unpacker a valid address when the asset is empty and the span may have none.
        uint8_t none = 0;
        size_t used = 0, made = 0;
        auto state = libdeflate_zlib_decompress_ex(inflater.quick, packed.data(), packed.size(),
                                                   out.empty() ? &none : out.data(), out.size(), &used, &made);
        if (progress) progress->done = asset.packedSize;
        // Success alone isn't enough: given a place for the size made, libdeflate also accepts a
        // shorter output, and bytes behind the stream would go unnoticed without the test of used.
        return (state == LIBDEFLATE_SUCCESS && used == packed.size() && made == out.size()) || damaged();
    }
    // zlib counts in 32 bits; a larger asset is handed over in pieces.
    size_t written = 0;
    // inflateReset leaves these two as they were. Input remaining from a failed read on this
    // thread would otherwise be taken for the beginning of this asset.
    stream.avail_out = 0, stream.avail_in = 0;
    uint8_t none = 0;
    for (uint64_t at = 0;;) {
        if (stream.avail_in == 0 && at < asset.packedSize) {
            if (stopped()) return false;
            auto piece = inflater.buffer.Span().first(std::min<uint64_t>(readChunk, asset.packedSize - at));
            if (!ReadAt(asset.offset + at, piece, error)) return false;
            // Set before at moves on, so the piece just read doesn't count until it has been
            // unpacked.
            if (progress) progress->done = at;
            at += piece.size();
            stream.next_in = piece.data(), stream.avail_in = static_cast<uInt>(piece.size());
        }
        // At most 1 GiB a turn, to fit zlib's 32-bit counter. With 1.5 GiB to fill, the limit
        // holds until no more than 1 GiB is left; from then on room is the exact rest. It can
        // reach 0 while the stream's trailer is still unread, and the loop then goes on with no
        // room.
        auto room = static_cast<uInt>(std::min<size_t>(out.size() - written, 1u << 30));
        stream.next_out = room ? out.data() + written : &none, stream.avail_out = room;
        // True once all input is handed over and all remaining output is on offer. The stream must
        // end in this call, so any other answer is damage, and a truncated stream can't keep the
        // loop running.
        bool whole = at == asset.packedSize && room == out.size() - written;
        int state = inflate(&stream, whole ? Z_FINISH : Z_NO_FLUSH);
        written += room - stream.avail_out;
        if (state == Z_STREAM_END) {
            if (progress) progress->done = at;
            return (written == out.size() && stream.avail_in == 0 && at == asset.packedSize) || damaged();
        }
        if (state != Z_OK || whole) return damaged();
    }
}

// Returns empty bytes on failure, but also for an empty asset; the error, cleared at the start,
// tells the two apart.
Bytes BundleFile::Read(const BundleAsset& asset, std::string& error, ReadProgress* progress) const {
    error.clear();
    try {
        Bytes out(asset.fullSize);
        if (Read(asset, out.Span(), error, progress)) return out;
    } catch (const std::bad_alloc&) {
        error = Print("{}: no memory for the {} bytes of asset \"{}\"", path_, asset.fullSize, asset.name);
    }
    return {};
}

// Reads the whole file behind the preamble, packed as it is, in the order in which Finish summed
// it. Costly for big bundles, but it finds damage in every asset without unpacking any.
bool BundleFile::Verify(std::string& error) const {
    Md5Sum sum;
    Bytes buffer(readChunk);
    for (uint64_t at = bundlePreamble; at < fileSize_;) {
        auto piece = buffer.Span().first(std::min<uint64_t>(readChunk, fileSize_ - at));
        if (!ReadAt(at, piece, error)) return false;
        sum.Add(piece);
        at += piece.size();
    }
    if (HexOf(sum.Finish()) == digest_) return true;
    return error = Print(
               "{} is damaged (its content doesn't match its digest); build the content again, or download the file "
               "again",
               path_),
           false;
}

// Throws the bytes away; what remains is the system's file cache, from which later reads are
// served faster. A failure just ends it, since the real read will report the error. Both stop and
// hurry are looked at before each piece.
void BundleFile::ReadAhead(ReadProgress& progress) const {
    progress.total = fileSize_;
    Bytes buffer(readChunk);
    std::string error;
    for (uint64_t at = 0; at < fileSize_ && !progress.stop && !progress.hurry;) {
        auto piece = buffer.Span().first(std::min<uint64_t>(readChunk, fileSize_ - at));
        if (!ReadAt(at, piece, error)) return;
        progress.done = at += piece.size();
    }
}

// Stores each text once. The id is its index in texts_, taken before the text is appended, and
// ReadHeader finds the text by that same index.
uint32_t BundleWriter::TextId(std::string_view text) {
    if (auto at = textIds_.find(text); at != textIds_.end()) return at->second;
    auto id = static_cast<uint32_t>(texts_.size());
    textIds_.emplace(text, id);
    texts_.emplace_back(text);
    return id;
}

// Packs at once and keeps the result in memory until Finish. The references of one asset lie next
// to each other in references_, so the entry needs only the first index and a count.
void BundleWriter::Add(std::string_view name, std::string_view source, std::string_view kind,
                       std::span<const uint8_t> bytes, std::vector<AssetReference> wanted) {
    Entry entry{.name = TextId(name), .source = TextId(source), .kind = TextId(kind), .fullSize = bytes.size()};
    entry.firstReference = static_cast<uint32_t>(references_.size());
    entry.references = static_cast<uint32_t>(wanted.size());
    for (auto& reference : wanted)
        references_.push_back({TextId(reference.bundle), TextId(reference.name), TextId(reference.kind)});

    // There is no room for more than what pays: sounds and pictures that are packed already stay as they are.
    std::string blob(bytes.empty() ? 0 : bytes.size() - 1 - bytes.size() / 32, '\0');
    thread_local const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> packer(
        libdeflate_alloc_compressor(8), libdeflate_free_compressor);
    // The compressor returns 0 when the result doesn't fit, which leaves the blob empty and means
    // "store it plain". For 3200 bytes the room is 3200 - 1 - 100 = 3099, so packing must save
    // more than a thirty-second.
    blob.resize(libdeflate_zlib_compress(packer.get(), bytes.data(), bytes.size(), blob.data(), blob.size()));
    entry.packing = !blob.empty();
    if (!entry.packing) {
        blob.assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        entry.checksum = static_cast<uint32_t>(adler32_z(adler32(0, nullptr, 0), bytes.data(), bytes.size()));
    }
    entry.blob = std::move(blob);
    entries_.push_back(std::move(entry));
}

void BundleWriter::AddDependency(std::string_view bundle) {
    dependencies_.push_back(TextId(bundle));
}

// Puts the file together in memory: preamble, header, then the blobs in the order of Add. It
// changes nothing in the writer.
std::string BundleWriter::Finish() const {
    ByteWriter header;
    for (size_t count : {texts_.size(), entries_.size(), references_.size(), dependencies_.size()})
        header.Number(static_cast<uint32_t>(count));
    uint32_t end = 0;
    for (auto& text : texts_) header.Number(end += static_cast<uint32_t>(text.size()));
    for (auto& text : texts_) header.Raw(BytesOf(text));
    // Has to be known before the first asset is written, because offsets count from the start of
    // the file. Two assets and one reference add 2 * 52 + 12 = 116 bytes to what the header holds
    // so far.
    uint64_t headerSize = header.out.size() + entries_.size() * bundleAssetBytes +
                          references_.size() * bundleReferenceBytes + dependencies_.size() * bundleDependencyBytes;
    uint64_t offset = bundlePreamble + headerSize;
    for (auto& entry : entries_) {
        for (auto number : {entry.name, entry.source, entry.kind, entry.packing, entry.checksum, entry.firstReference,
                            entry.references})
            header.Number(number);
        for (uint64_t number : {offset, uint64_t(entry.blob.size()), entry.fullSize}) header.Number(number);
        // With a header of 200 bytes the first blob lies at 248; if it has 100 bytes, the next
        // lies at 348. After the last one, offset is the size of the file, which the preamble
        // stores.
        offset += entry.blob.size();
    }
    for (auto& reference : references_)
        for (auto text : reference) header.Number(text);
    for (auto text : dependencies_) header.Number(text);

    Md5Sum sum;
    sum.Add(BytesOf(header.out));
    for (auto& entry : entries_) sum.Add(BytesOf(entry.blob));
    BundlePreamble start{.format = bundleFormat, .headerSize = static_cast<uint32_t>(headerSize), .fileSize = offset};
    std::memcpy(start.magic, bundleMagic, sizeof bundleMagic);
    start.headerChecksum = static_cast<uint32_t>(crc32_z(0, BytesOf(header.out).data(), header.out.size()));
    auto digest = sum.Finish();
    std::memcpy(start.digest, digest.data(), digest.size());

    ByteWriter out;
    out.out.reserve(offset);
    out.Number(start);
    out.out += header.out;
    for (auto& entry : entries_) out.out += entry.blob;
    // A member isn't moved by a plain return, so without this the whole file would be copied.
    return std::move(out.out);
}

bool BundleWriter::Write(const std::string& path, std::string& error) const {
    return WriteWhole(path, Finish(), error);
}

// Writes beside the target and then renames, so readers see the old file or the whole new one, and
// a bundle that is open keeps its old content. On failure the target stays as it was. A folder
// that can't be made shows when the file is opened.
bool WriteWhole(const std::string& path, std::string_view content, std::string& error) {
    std::error_code code;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), code);
    auto beside = path + ".new";
    auto* out = std::fopen(beside.c_str(), "wb");
    bool written = out && std::fwrite(content.data(), 1, content.size(), out) == content.size();
    // Buffered bytes may reach the disk only on closing, so a full disk can show up here first.
    if (out && std::fclose(out) != 0) written = false;
    if (written && std::rename(beside.c_str(), path.c_str()) == 0) return true;
    error = Print("{} can't be written: {}", path, std::strerror(errno));
    if (out) std::remove(beside.c_str());
    return false;
}

// Gives "hero" for "menda/hero.glb" and "hero.patch" for "hero.patch.bytes". Without a slash,
// rfind's npos plus 1 wraps to 0 and the whole path is kept; without a dot nothing is cut off. The
// result points into the given path.
std::string_view ShortName(std::string_view path) {
    path = path.substr(path.rfind('/') + 1);
    return path.substr(0, path.rfind('.'));
}
}  // namespace engine

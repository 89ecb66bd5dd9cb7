#include "engine/content/manifest.h"

#include <algorithm>
#include <bit>
#include <numeric>
#include <unordered_map>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/content/bundle_file.h"

namespace engine {
namespace {
constexpr uint32_t hashStart = 2166136261u;

char PathLower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
uint32_t PathStep(uint32_t hash, char c) {
    return (hash ^ static_cast<uint8_t>(PathLower(c))) * 16777619u;
}
// The low bits of the plain sum choose badly among names that differ at their end.
uint32_t PathMix(uint32_t hash) {
    return (hash ^ hash >> 15) * 0x2c1b3c6du;
}
uint32_t PathHash(std::string_view text) {
    uint32_t hash = hashStart;
    for (char c : text) hash = PathStep(hash, c);
    return PathMix(hash);
}
size_t TableSize(size_t entries) {
    return std::bit_ceil(entries * 2 + 1);
}
}  // namespace

std::shared_ptr<const Manifest> Manifest::Read(Bytes bytes, std::string& error) {
    auto manifest = std::make_shared<Manifest>();
    manifest->memory_ = std::move(bytes);
    ByteReader in(manifest->memory_.Span());
    auto damaged = [&] { return error = "the manifest of the bundles is damaged; build the content again", nullptr; };
    auto count = in.Count(8);
    auto& names = manifest->names_;
    names.resize(count);
    manifest->ends_.resize(size_t(count) + 1);
    std::vector<uint32_t> nameEnds;
    in.Array(nameEnds);
    for (uint32_t i = 0, total = 0; i < count; ++i) manifest->ends_[i + 1] = total += in.Number<uint32_t>();
    in.Array(manifest->dependencies_);
    in.Array(manifest->byName_);
    auto characters = in.Text();
    if (in.Failed() || in.Left() || nameEnds.size() != count || manifest->byName_.size() != count) return damaged();
    for (uint32_t i = 0, begin = 0; i < count; begin = nameEnds[i++]) {
        if (nameEnds[i] < begin || nameEnds[i] > characters.size() || manifest->ends_[i + 1] < manifest->ends_[i])
            return damaged();
        names[i] = characters.substr(begin, nameEnds[i] - begin);
    }
    if (manifest->ends_[count] != manifest->dependencies_.size()) return damaged();
    for (auto* list : {&manifest->dependencies_, &manifest->byName_})
        for (auto bundle : *list)
            if (bundle >= count) return damaged();
    return manifest;
}

std::shared_ptr<const Manifest> Manifest::Load(const std::string& path, std::string& error) {
    auto bundle = BundleFile::Open(path, error);
    if (!bundle) return nullptr;
    auto* asset = bundle->Find(manifestAsset, manifestKind);
    if (!asset) return error = Print("{} holds no \"{}\"; build the content again", path, manifestAsset), nullptr;
    auto bytes = bundle->Read(*asset, error);
    if (!error.empty()) return nullptr;
    return Read(std::move(bytes), error);
}

std::optional<size_t> Manifest::Find(std::string_view bundle) const {
    auto at = std::ranges::lower_bound(byName_, bundle, {}, [&](uint32_t i) { return names_[i]; });
    if (at == byName_.end() || names_[*at] != bundle) return {};
    return *at;
}
std::vector<std::string_view> Manifest::Dependencies(std::string_view bundle) const {
    std::vector<std::string_view> out;
    if (auto at = Find(bundle))
        for (auto dependency : Dependencies(*at)) out.push_back(names_[dependency]);
    return out;
}

std::string WriteManifest(const std::vector<std::pair<std::string, std::vector<std::string>>>& bundles) {
    std::unordered_map<std::string_view, uint32_t> positions;
    for (auto& bundle : bundles) positions.emplace(bundle.first, static_cast<uint32_t>(positions.size()));
    std::vector<uint32_t> nameEnds, counts, dependencies;
    std::string characters;
    for (auto& [name, needs] : bundles) {
        characters += name;
        nameEnds.push_back(static_cast<uint32_t>(characters.size()));
        auto before = dependencies.size();
        for (auto& need : needs)
            if (auto found = positions.find(need); found != positions.end()) dependencies.push_back(found->second);
        counts.push_back(static_cast<uint32_t>(dependencies.size() - before));
    }
    ByteWriter out;
    out.Number(static_cast<uint32_t>(bundles.size()));
    out.Array(nameEnds);
    for (auto count : counts) out.Number(count);
    out.Array(dependencies);
    std::vector<uint32_t> byName(bundles.size());
    std::iota(byName.begin(), byName.end(), 0u);
    std::ranges::sort(byName, {}, [&](uint32_t i) { return std::string_view(bundles[i].first); });
    out.Array(byName);
    out.Text(characters);
    return std::move(out.out);
}

BundleIndex::BundleIndex(std::shared_ptr<const Manifest> from, std::string_view ending)
    : manifest_(std::move(from)), extension_(ending), slots_(TableSize(manifest_->Bundles().size())) {
    for (uint32_t i = 0; i < manifest_->Bundles().size(); ++i) {
        auto name = manifest_->Bundles()[i];
        if (name.size() < extension_.size()) {
            Warn("the manifest lists \"{}\", which is shorter than \"{}\"; left out", name, extension_);
            continue;
        }
        auto hash = PathHash(name.substr(0, name.size() - extension_.size()));
        size_t at = hash & (slots_.size() - 1);
        while (slots_[at].bundle) at = (at + 1) & (slots_.size() - 1);
        slots_[at] = {hash, i + 1};
    }
}

const BundleIndex::Slot* BundleIndex::Probe(std::string_view path, uint32_t hash) const {
    for (size_t at = hash & (slots_.size() - 1); slots_[at].bundle; at = (at + 1) & (slots_.size() - 1)) {
        if (slots_[at].hash != hash) continue;
        auto name = manifest_->Bundles()[slots_[at].bundle - 1];
        if (name.size() - extension_.size() != path.size()) continue;
        // Names are lower-case: one with capitals is never found, as on a case-sensitive disk.
        size_t i = 0;
        while (i < path.size() && PathLower(path[i]) == name[i]) ++i;
        if (i == path.size()) return &slots_[at];
    }
    return nullptr;
}

std::string_view BundleIndex::Find(std::string_view path) const {
    if (path.size() >= extension_.size() && !extension_.empty() &&
        EqualNoCase(path.substr(path.size() - extension_.size()), extension_))
        path.remove_suffix(extension_.size());
    // One walk gives the hashes of all folders; the few beyond the last place are worked out when they are due.
    struct {
        size_t length;
        uint32_t hash;
    } folders[24];
    size_t count = 0;
    uint32_t hash = hashStart;
    for (size_t i = 0; i < path.size(); ++i) {
        if (path[i] == '/' && count < std::size(folders)) folders[count++] = {i, PathMix(hash)};
        hash = PathStep(hash, path[i]);
    }
    if (path.empty()) return {};
    if (auto* slot = Probe(path, PathMix(hash))) return manifest_->Bundles()[slot->bundle - 1];
    size_t known = count ? folders[count - 1].length : 0;
    for (size_t slash; (slash = path.rfind('/')) != path.npos && slash > 0;) {
        path = path.substr(0, slash);
        if (slash <= known) --count;
        if (auto* slot = Probe(path, slash <= known ? folders[count].hash : PathHash(path)))
            return manifest_->Bundles()[slot->bundle - 1];
    }
    return {};
}

AssetPath SplitAssetPath(std::string_view path) {
    if (auto colon = path.find(':'); colon != path.npos) return {path.substr(0, colon), path.substr(colon + 1)};
    return {path, ShortName(path)};
}
}  // namespace engine

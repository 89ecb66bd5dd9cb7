#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"

/// The manifest: which bundles exist and what each needs; and the index that finds an asset's bundle by its path.
/// Neither changes after it was made: any number of threads may ask.
/// It travels as the only asset, `manifestAsset`, of a bundle named "bundles", which it doesn't list.
/// Example:
///     auto manifest = Manifest::Read(std::move(bytes), error);
///     BundleIndex index(manifest);
///     index.Find("UI/Icons/Sword.png")   -->  "ui/icons.bundle"
namespace engine {

constexpr std::string_view manifestBundle = "bundles", manifestAsset = "AssetBundleManifest", manifestKind = "manifest";
constexpr std::string_view bundleExtension = ".bundle";

class Manifest {
public:
    /// None with a reason when the bytes are damaged.
    static std::shared_ptr<const Manifest> Read(Bytes bytes, std::string& error);
    /// Opens the bundle at `path` and reads the manifest in it.
    static std::shared_ptr<const Manifest> Load(const std::string& path, std::string& error);

    std::span<const std::string_view> Bundles() const { return names_; }
    /// A bundle's position in `Bundles`; none when it isn't listed.
    std::optional<size_t> Find(std::string_view bundle) const;
    /// Direct dependencies in their order, as positions in `Bundles`. Bundles may need each other in a circle.
    std::span<const uint32_t> Dependencies(size_t bundle) const {
        return std::span(dependencies_).subspan(ends_[bundle], ends_[bundle + 1] - ends_[bundle]);
    }
    /// The same by name; empty for a bundle that isn't listed.
    std::vector<std::string_view> Dependencies(std::string_view bundle) const;

private:
    Bytes memory_;
    std::vector<std::string_view> names_;
    std::vector<uint32_t> ends_, dependencies_;  // the dependencies of i lie from ends[i] to ends[i + 1]
    std::vector<uint32_t> byName_;               // positions, sorted by name
};

/// The bytes of a manifest asset. `bundles`: name and direct dependencies; dependencies that aren't listed are left
/// out.
std::string WriteManifest(const std::vector<std::pair<std::string, std::vector<std::string>>>& bundles);

/// Finds the bundle of an asset path: the bundle whose name without its extension is the path itself, else its folder,
/// else that one's folder, and so on. Case doesn't matter. Looking up allocates nothing.
class BundleIndex {
public:
    explicit BundleIndex(std::shared_ptr<const Manifest> manifest, std::string_view extension = bundleExtension);

    /// The bundle's name, or an empty text. A path that ends with the extension names a bundle.
    std::string_view Find(std::string_view path) const;
    const Manifest& Of() const { return *manifest_; }

private:
    struct Slot {
        uint32_t hash, bundle;
    };  // bundle: position + 1
    const Slot* Probe(std::string_view path, uint32_t hash) const;

    std::shared_ptr<const Manifest> manifest_;
    std::string extension_;
    std::vector<Slot> slots_;
};

/// "ui/icons:sword" names the asset "sword" in the bundle of "ui/icons"; "ui/icons/sword.png" the asset "sword" in the
/// bundle of that path. The asset's name keeps its case.
struct AssetPath {
    std::string_view bundle, name;
};
AssetPath SplitAssetPath(std::string_view path);
}  // namespace engine

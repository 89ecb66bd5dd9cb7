#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/content/asset_reader.h"
#include "engine/content/read_queue.h"
#include "engine/scene/asset.h"
#include "engine/scene/routine.h"
#include "engine/scene/world.h"

/// Open bundles and the engine objects read from them.
///
///     Bundle* icons = Bundle::Open(folder + "/ui/icons.bundle");        // none, with an error in the log
///     auto* bag = icons->Load<Sprite>("bag");                           // none when it has no such asset of that type
///     auto load = icons->LoadAsync("bag", TypeFor<Texture>());          // co_await load; ... load->GetAsset()
///     icons->Unload(true);                                              // `bag` reads as missing from here on
///
/// An asset is made once and lives until its bundle is unloaded with all. Names are short ("bag") and match without
/// regard to case; a source path ("ui/icons/bag.png") is fine, too. Opening a file twice gives two bundles with assets
/// of their own. A replaced file is seen by the next opening.
/// References between assets are found in the own bundle, then in all open ones, then in the built-in resources; what
/// an asset refers to is read with it. A reference into a closed bundle reads as missing. Scenes inside are loadable by
/// name (World::LoadScene) while the bundle is open. Asynchronous reads run on threads; what they read is made into
/// objects a few milliseconds a frame. Threads: main thread.
namespace engine {

class AssetLoad;
class BundleOpening;

class Bundle final : public NamedObject {
public:
    /// None when the file is missing or damaged; the log says why.
    static Bundle* Open(const std::string& path);
    /// The same beside the game.
    static Ptr<BundleOpening> OpenAsync(const std::string& path);

    const std::string& Path() const { return path_; }
    std::string Describe() const override { return path_; }
    /// In the order of building; several kinds may share a name.
    std::vector<std::string> AssetNames() const;
    std::vector<std::string> SceneNames() const;
    /// The first asset's name, or an empty text.
    std::string MainAsset() const;
    bool Has(std::string_view name, const Type& type) const;

    /// `TypeFor<Asset>()` takes any kind; a scene object's type takes templates. A damaged asset gives its stand-in.
    Asset* Load(std::string_view name, const Type& type);
    template <class T>
    T* Load(std::string_view name) {
        return static_cast<T*>(Load(name, TypeFor<T>()));
    }
    Ptr<AssetLoad> LoadAsync(std::string_view name, const Type& type);
    /// Every asset of the type, in order.
    std::vector<Asset*> LoadAll(const Type& type);

    /// Closes it; with `all` it takes every object that came from it along, else those live on until they are
    /// destroyed.
    void Unload(bool all);
    const BundleFile& File() const { return *file_; }

protected:
    void BeDestroyed(bool later) override;

private:
    friend class AssetLoad;
    friend class Bundles;
    friend class BundleOpening;
    /// What a thread made of an asset's bytes.
    struct Prepared {
        AssetRead read;
        std::string error;
    };
    struct Entry {
        Ref<Asset> object;
        std::shared_ptr<Pending<Prepared>> read;  // while it is on its way
        bool making = false;                      // a reference to itself on the way down finds none
    };
    explicit Bundle(std::shared_ptr<const BundleFile> file);
    int FindEntry(std::string_view name, const Type& type) const;
    int FindBySource(std::string_view source, const Type& type) const;
    static void Prepare(const BundleFile& file, const BundleAsset& asset, Prepared& out, ReadProgress* progress);
    void StartRead(int entry);
    Asset* Make(int entry);

    std::shared_ptr<const BundleFile> file_;
    std::string path_;
    std::vector<Entry> entries_;  // one for each asset of the file
};

/// A bundle being opened. Dropped unread, it closes its file.
class BundleOpening : public Steppable {
public:
    bool Done() const override { return taken_ || read_.Done(); }
    bool Step() override { return !Done(); }
    bool Over() override { return Done(); }
    bool StepByHand() override;
    float Progress() const { return taken_ ? 1 : read_.Progress(); }
    /// None when it failed. Read early, it finishes at once.
    Bundle* GetBundle();

private:
    friend class Bundle;
    std::string path_;
    Pending<std::shared_ptr<const BundleFile>> read_;
    bool taken_ = false;
    Ref<Bundle> bundle_;
};

/// An asset on its way, with all that it refers to. It goes on without being held.
class AssetLoad : public Steppable {
public:
    bool Done() const override { return done_; }
    bool Step() override { return !done_; }
    bool Over() override { return done_; }
    bool StepByHand() override;
    /// 0 to 1; 1 only when done.
    float Progress() const;
    /// None when there is no such asset, or when its bundle was unloaded meanwhile. Read early, it finishes at once.
    Asset* GetAsset();

private:
    friend class Bundle;
    friend class Bundles;
    struct Item {
        Ref<Bundle> bundle;
        int entry;
    };
    static std::vector<Item> NeedsOf(Bundle& bundle, int entry);
    void Add(Bundle& bundle, int entry);  // with its references, those first
    /// Makes what has been read; true when all is made. Without `wait` it stops when `late` says so.
    bool Advance(bool wait, const std::function<bool()>& late);

    std::vector<Item> items_;  // the wanted one last
    size_t made_ = 0;
    uint64_t size_ = 0;
    bool done_ = false;
    const Type* type_ = nullptr;
    Ref<Asset> asset_;
};

/// All open bundles of a world, and the door to assets by path (World::findAsset).
class Bundles {
public:
    explicit Bundles(World& world);
    ~Bundles();
    static Bundles& Current() { return World::Current().Get<Bundles>(); }

    const std::vector<Bundle*>& All() const { return open_; }  // in the order of opening
    /// "ui/icons/bag.png", "menda/hero.glb:Sword" or "ui/icons:bag", in any open bundle (the latest first), then among
    /// the built-in resources. None when there is none.
    Asset* Find(const std::string& path, const Type& type);
    /// Time a frame may take for making objects of what was read.
    double secondsAFrame = 0.004;
    ReadQueue& Queue() { return queue_; }

private:
    friend class Bundle;
    friend class AssetLoad;
    friend class BundleOpening;
    struct Place {
        Ref<Bundle> bundle;
        int entry = -1;
    };
    Bundle* FindOpen(std::string_view fileName) const;  // "ui/icons.bundle"
    Place FindPlace(const std::string& path, const Type& type, Bundle* from);
    void Arrivals();
    void Changed() { places_.clear(); }

    World& world_;
    ReadQueue queue_;
    std::vector<Bundle*> open_;
    std::vector<Bundle*> making_;  // whose assets are being made, the innermost last
    std::vector<Ptr<AssetLoad>> loads_;
    std::unordered_map<std::string, Place> places_;  // found before; until a bundle opens or closes
};

/// Assets that come with the program, outside of all bundles: the sources below `resources/` of the package, as people
/// write them. Loaded at first use, at once, and kept.
/// Example: auto* text = Resources::Load<TextAsset>("Data/updaterLanguage");
class Resources {
public:
    explicit Resources(World& world);
    ~Resources();
    /// The path below the folder, with or without its extension, without regard to case. None when there is none.
    static Asset* Load(const std::string& path, const Type& type);
    template <class T>
    static T* Load(const std::string& path) {
        return static_cast<T*>(Load(path, TypeFor<T>()));
    }

    /// Where to look; the package's folder at first.
    std::string folder;

private:
    friend class Bundles;
    struct Made {
        std::string kind, name, bytes;
        Ref<Asset> object;
        bool broken = false, making = false;
    };
    Asset* Get(const std::string& path, const Type& type);
    std::vector<Made>* Read(const std::string& path);

    World& world_;
    std::unordered_map<std::string, std::vector<std::string>> files_;  // by lower-case path, with and without extension
    std::string listed_;                                               // the folder that `files_` tells of
    std::unordered_map<std::string, std::vector<Made>> made_;          // by file
};
}  // namespace engine

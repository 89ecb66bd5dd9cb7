/*
 * Turns entries of open bundle files, and loose files of the resources folder, into engine
 * objects. A request is matched by name or source path to an entry; its bytes are read and
 * prepared, at once or on the queue, and the object is then made and remembered until it is
 * destroyed. References met while making come back through World::findAsset, so making is
 * recursive and guarded against loops and long chains. Asynchronous loads list an asset's needs
 * before the asset itself, and Arrivals makes them piece by piece within a time limit for the
 * frame.
 */
#include "engine/content/bundle.h"

#include <algorithm>
#include <chrono>
#include <unordered_set>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/converters.h"
#include "engine/content/manifest.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

/// A scene's text, read as assets are; it goes when the scene stands.
class SceneText : public Asset {
public:
    Json json;
};
constexpr std::string_view sceneKind = "scene";
/// Each of a chain of assets is made inside the one before, on the same stack.
constexpr size_t deepestNeed = 64;

const AssetReader* ReaderOf(std::string_view kind) {
    for (auto* reader = AssetReader::first; reader; reader = reader->next)
        if (reader->kind == kind) return reader;
    return nullptr;
}

/// The kinds whose assets may be of the type.
const std::vector<const char*>& KindsFor(const Type& type) {
    // Worked out when a type is first asked for and kept from then on, so a reader registered
    // later would not show up for that type. There is no lock: call it from the main thread.
    static std::unordered_map<const Type*, std::vector<const char*>> known;
    auto [found, added] = known.try_emplace(&type);
    if (added) {
        for (auto* reader = AssetReader::first; reader; reader = reader->next) {
            // A scene's text is no asset for users, so a request for anything, such as LoadAll of
            // Asset, passes scenes by.
            if (reader->kind == sceneKind && &type != &TypeFor<SceneText>()) continue;
            const Type& made = reader->type();
            // Records are of the class that they name, and only reading tells.
            if (made.IsA(type) || (&made == &TypeFor<Asset>() && type.IsA(made))) found->second.push_back(reader->kind);
        }
    }
    return found->second;
}
// A request for a scene object is answered with a Template. The type checks after making must go
// through this as well, or they would turn down the template that the search has just found.
const Type& AssetTypeFor(const Type& wanted) {
    return &wanted == &TypeFor<SceneObject>() ? TypeFor<Template>() : wanted;
}

// The first preparer of the kind does the work. Without one nothing happens, and the reader gets
// the bare bytes. Faults pass through to the caller, which turns them into text.
void PrepareAsset(AssetRead& read) {
    for (auto* preparer = AssetPreparer::first; preparer; preparer = preparer->next)
        if (preparer->kind == read.kind) return preparer->prepare(read);
}

/// The object, or the kind's stand-in after a warning. Never none for a kind that has a reader.
Asset* MakeAsset(AssetRead& read, std::string error, const std::string& where) {
    const AssetReader* reader = ReaderOf(read.kind);
    if (!reader) return nullptr;
    CallScope scope;
    Asset* made = nullptr;
    // An error from reading or preparing skips the reader, which may rely on prepared data that
    // was never set.
    if (error.empty()) {
        try {
            made = reader->read(read);
            if (!made) error = "its reader made nothing of it";
        } catch (const std::exception& fault) {
            error = fault.what();
        }
    }
    if (!error.empty()) {
        Warn("{} in {}: {}; a stand-in takes its place until the content is built again", read.path, where, error);
        for (auto* fallback = AssetFallback::first; fallback && !made; fallback = fallback->next)
            if (fallback->kind == read.kind) made = fallback->make();
        if (!made && reader->type().make) made = static_cast<Asset*>(reader->type().make());
        if (!made) return nullptr;
        made->path = read.path;
        made->name = read.name;
    }
    if (made->path.empty()) made->path = read.path;
    if (made->name.empty()) made->name = read.name;
    return made;
}

/// Whether a file is the bundle of that name, wherever bundles lie: "…/ui/icons.bundle" may be "icons.bundle" or
/// "ui/icons.bundle", and the sources of its assets say which.
bool IsBundle(const BundleFile& file, std::string_view name) {
    std::string_view path = file.Path();
    if (!path.ends_with(name) || (path.size() > name.size() && path[path.size() - name.size() - 1] != '/'))
        return false;
    // The main asset's source shows how many folders belong to the bundle's name. Take
    // "/data/ui/icons.bundle", asked for as "icons.bundle": the loop widens the name to
    // "ui/icons", and a source "ui/icons/bag.png" begins with that, so the full name is
    // "ui/icons.bundle" and the short one is refused.
    std::string_view source = file.MainAsset() ? file.MainAsset()->source : std::string_view();
    for (size_t at = path.size() - name.size(); at > 1;) {
        // The slash before the current part is at `at - 1`, so the search for the next one starts
        // at `at - 2`. The loop's condition keeps that from falling below zero.
        at = path.rfind('/', at - 2) + 1;  // 0 when there is no other
        std::string_view longer =
            path.substr(at, path.size() - at - std::min(path.size() - at, bundleExtension.size()));
        if (source.starts_with(longer) && (source.size() == longer.size() || source[longer.size()] == '/'))
            return false;
    }
    return true;
}

// An asset that bears its file's name goes by the source alone: "ui/icons/bag.png" for "bag".
// Others of the same file get their name after a colon, "units/orc.fbx:Walk", which is the form
// that FindPlace takes apart again.
std::string PathOfAsset(std::string_view source, std::string_view name) {
    return EqualNoCase(ShortName(source), name) || source.empty() ? std::string(source) : Print("{}:{}", source, name);
}
}  // namespace

// On a thread that prepares there is no world, so nothing is found there. Look up other assets in
// the reader.
Asset* AssetRead::FindAny(const std::string& other, const Type& wanted) {
    return world && world->findAsset ? static_cast<Asset*>(world->findAsset(other, wanted)) : nullptr;
}

void ReadJsonAsset(const AssetRead& read, Json& json) {
    json = Json::Parse(read.bytes.Text(), read.path, JsonRules::Written);
}

ASSET_PREPARER("scene", Json) {
    ReadJsonAsset(read, data);
}
// The JSON was parsed by the preparer, perhaps on a thread; here the finished tree only moves into
// the object.
ASSET_READER("scene", SceneText) {
    auto* scene = new SceneText;
    scene->json = std::move(read.Prepared<Json>());
    return scene;
}
DESCRIBE(SceneText) {
    type.Base<Asset>();
    type.Name("engine.SceneText");
}

// --- one bundle -----------------------------------------------------------------------------------------------------

Bundle::Bundle(std::shared_ptr<const BundleFile> file)
    : file_(std::move(file)), path_(file_->Path()), entries_(file_->Assets().size()) {
    name = ShortName(path_);
    // The registry searches open_ from the back, so a bundle opened later hides equal names in
    // earlier ones. Changed() has to follow a change of open_, since remembered places hold for
    // one set of open bundles.
    auto& all = Bundles::Current();
    all.open_.push_back(this);
    all.Changed();
}

Bundle* Bundle::Open(const std::string& path) {
    std::string error;
    auto file = BundleFile::Open(path, error);
    if (file) return new Bundle(std::move(file));
    Error("{}", error);
    return nullptr;
}

// Only the file is read in the background. The Bundle object comes into being when GetBundle is
// first called.
Ptr<BundleOpening> Bundle::OpenAsync(const std::string& path) {
    auto opening = engine::Make<BundleOpening>();
    opening->path_ = path;
    opening->read_ = Bundles::Current().Queue().Open(path);
    return opening;
}

bool BundleOpening::StepByHand() {
    GetBundle();
    return false;
}

// Takes the result of the read a single time. Since taken_ is set before the outcome is looked at,
// a failed opening is logged once, and later calls just return none.
Bundle* BundleOpening::GetBundle() {
    if (taken_) return bundle_.Get();
    auto file = read_.Value();
    taken_ = true;
    if (file)
        bundle_ = new Bundle(std::move(file));
    else
        Error("{}", read_.Error().empty() ? Print("{} can't be opened", path_) : read_.Error());
    read_ = {};
    return bundle_.Get();
}

std::vector<std::string> Bundle::AssetNames() const {
    std::vector<std::string> names;
    // Entries may share a name, as a sprite and its texture do. Only neighbours are compared, so a
    // name comes once as long as its entries lie side by side.
    for (auto& asset : file_->Assets())
        if (names.empty() || names.back() != asset.name) names.emplace_back(asset.name);
    return names;
}
std::vector<std::string> Bundle::SceneNames() const {
    std::vector<std::string> names;
    for (auto* scene : file_->Scenes()) names.emplace_back(scene->name);
    return names;
}
std::string Bundle::MainAsset() const {
    return std::string(file_->MainAsset() ? file_->MainAsset()->name : std::string_view());
}

/// The first of several that fit. A record may be of any class, so it only counts when nothing else fits, or anything
/// does.
static const BundleAsset* EarlierOf(const BundleAsset* first, const BundleAsset* found, const Type& type) {
    if (!first || !found) return first ? first : found;
    bool anything = &type == &TypeFor<Asset>();
    bool firstIsRecord = !anything && first->kind == "data", foundIsRecord = !anything && found->kind == "data";
    if (firstIsRecord != foundIsRecord) return firstIsRecord ? found : first;
    // Both point into the asset list of one file, so the lower address is the earlier entry.
    return found < first ? found : first;
}

// A slash marks a source path; anything else is taken for an asset's name. The result is an index
// into the file's assets and equally into entries_, or -1.
int Bundle::FindEntry(std::string_view wanted, const Type& type) const {
    if (wanted.find('/') != wanted.npos) return FindBySource(wanted, type);
    const BundleAsset* first = nullptr;
    for (auto* kind : KindsFor(AssetTypeFor(type))) first = EarlierOf(first, file_->Find(wanted, kind), type);
    return first ? int(first - file_->Assets().data()) : -1;
}
int Bundle::FindBySource(std::string_view source, const Type& type) const {
    const BundleAsset* first = nullptr;
    // For "units/orc.fbx" the first mesh of that source may be "Arm". If the bundle also has a
    // mesh "orc" from the same source, that one is taken instead.
    auto whole = ShortName(source);
    for (auto* kind : KindsFor(AssetTypeFor(type))) {
        auto* found = file_->FindSource(source, kind);
        // Of a model's many meshes the one that bears the file's name stands for it.
        if (found && !EqualNoCase(found->name, whole))
            if (auto* named = file_->Find(whole, kind); named && EqualNoCase(named->source, source)) found = named;
        first = EarlierOf(first, found, type);
    }
    return first ? int(first - file_->Assets().data()) : -1;
}
bool Bundle::Has(std::string_view wanted, const Type& type) const {
    return FindEntry(wanted, type) >= 0;
}

void Bundle::Prepare(const BundleFile& file, const BundleAsset& asset, Prepared& out, ReadProgress* progress) {
    out.read.name = asset.name;
    out.read.path = PathOfAsset(asset.source, asset.name);
    out.read.kind = asset.kind;
    out.read.bytes = file.Read(asset, out.error, progress);
    // Bytes that lie unpacked can also be reached in the file itself, so the reader is told where.
    // For packed ones `file` stays empty.
    if (!asset.packed) out.read.file = file.Path(), out.read.offset = asset.offset;
    if (!out.error.empty()) return;
    try {
        PrepareAsset(out.read);
    } catch (const std::exception& fault) {
        out.error = fault.what();
    }
}

void Bundle::StartRead(int index) {
    Entry& entry = entries_[size_t(index)];
    // Harmless to call again: a read under way or an object that stands is left as it is.
    if (entry.read || entry.object) return;
    const BundleAsset& asset = file_->Assets()[size_t(index)];
    entry.read = std::make_shared<Pending<Prepared>>(Bundles::Current().Queue().Start<Prepared>(
        [file = file_, &asset](Prepared& out, ReadJob& job) { Prepare(*file, asset, out, &job.progress); }));
}

// Hands out the object that stands, or makes it from the read that was started, or reads on the
// spot when there was none. Once the object has been destroyed, the next call reads and makes it
// anew.
Asset* Bundle::Make(int index) {
    Entry& entry = entries_[size_t(index)];
    if (Asset* made = entry.object.Get()) return made;
    const BundleAsset& asset = file_->Assets()[size_t(index)];
    // If A needs B and B needs A, making B asks for A while A is still unfinished. That inner
    // request gets none, which ends the circle.
    if (entry.making) {
        Warn("{} refers to itself on the way through other assets; left out there", asset.source);
        return nullptr;
    }
    auto& bundles = Bundles::Current();
    // making_ is shared by all bundles, so the limit holds for a chain that runs across several.
    // With 64 assets in the making, the 65th is refused before it can use up the stack.
    if (bundles.making_.size() >= deepestNeed) {
        Warn("{} is the last of {} assets that need one another in a row; left out there", asset.source,
             deepestNeed + 1);
        return nullptr;
    }
    entry.making = true;
    Prepared here;
    // The read is taken out of the entry but held here until the end, because `prepared` below
    // refers into it.
    auto pending = std::exchange(entry.read, nullptr);
    Prepared& prepared = pending ? pending->Value() : here;
    if (!pending)
        Prepare(*file_, asset, here, nullptr);
    else if (prepared.error.empty())
        prepared.error = pending->Error();
    prepared.read.bundle = this;
    prepared.read.world = &bundles.world_;
    // While its reader runs, this bundle is on top of the stack, and Bundles::Find searches it
    // before the others. The pop must match, so that an outer asset's references go to its own
    // bundle again.
    bundles.making_.push_back(this);
    Asset* made = MakeAsset(prepared.read, prepared.error, path_);
    bundles.making_.pop_back();
    entry.making = false;
    entry.object = made;
    return made;
}

Asset* Bundle::Load(std::string_view wanted, const Type& type) {
    int entry = FindEntry(wanted, type);
    Asset* made = entry < 0 ? nullptr : Make(entry);
    // The kind alone doesn't settle the class: a record can turn out to be of another. Such an
    // object stays in its entry, but this caller gets none.
    return made && TypeOf(*made).IsA(AssetTypeFor(type)) ? made : nullptr;
}

std::vector<Asset*> Bundle::LoadAll(const Type& type) {
    std::vector<Asset*> all;
    auto& kinds = KindsFor(AssetTypeFor(type));
    for (size_t i = 0; i < entries_.size(); ++i) {
        if (std::ranges::find(kinds, file_->Assets()[i].kind) == kinds.end()) continue;
        // Everything of a fitting kind is made here, without spreading it over frames, even what
        // the type check then leaves out.
        Asset* made = Make(int(i));
        if (made && TypeOf(*made).IsA(AssetTypeFor(type))) all.push_back(made);
    }
    return all;
}

// The load is never null. When nothing is found, or the object already stands, it is done at once
// and doesn't join the loads that Arrivals advances.
Ptr<AssetLoad> Bundle::LoadAsync(std::string_view wanted, const Type& type) {
    auto load = engine::Make<AssetLoad>();
    load->type_ = &AssetTypeFor(type);
    int entry = FindEntry(wanted, type);
    if (entry >= 0) {
        Asset* made = entries_[size_t(entry)].object.Get();
        if (!made)
            load->Add(*this, entry);
        else if (TypeOf(*made).IsA(*load->type_))
            load->asset_ = made;
    }
    load->done_ = load->items_.empty();
    if (!load->done_) Bundles::Current().loads_.push_back(load);
    return load;
}

void Bundle::Unload(bool all) {
    // Asks for the registry without insisting on it; the bundle is unloaded either way.
    auto* bundles = World::Current().Made<Bundles>();
    if (bundles) {
        std::erase(bundles->open_, this);
        bundles->Changed();
    }
    // The entries are taken out before End(). If that leads to BeDestroyed and back here, there is
    // nothing left to destroy, so with `all` false the assets live on.
    auto entries = std::exchange(entries_, {});
    End();
    if (!all) return;
    CallScope scope;
    for (auto& entry : entries) DestroyNow(entry.object.Get());
}
void Bundle::BeDestroyed(bool) {
    Unload(true);
}

// --- assets on their way --------------------------------------------------------------------------------------------

std::vector<AssetLoad::Item> AssetLoad::NeedsOf(Bundle& bundle, int index) {
    std::vector<Item> needs;
    const BundleAsset& asset = bundle.file_->Assets()[size_t(index)];
    auto addAll = [&](Bundle& from, std::string_view name, std::string_view kind) {
        for (auto* reader = AssetReader::first; reader; reader = reader->next) {
            // A reference without a kind stands for all assets of that name, a sprite and its
            // texture alike; one with a kind for just that. Scenes are never counted as needs.
            if (reader->kind == sceneKind || (!kind.empty() && reader->kind != kind)) continue;
            if (auto* found = from.file_->Find(name, reader->kind))
                needs.push_back({&from, int(found - from.file_->Assets().data())});
        }
    };
    for (auto& reference : asset.references) {
        // A reference into a bundle that isn't open is passed over here, so it doesn't hold up the
        // load.
        Bundle* from = reference.bundle.empty() ? &bundle : Bundles::Current().FindOpen(reference.bundle);
        if (from) addAll(*from, reference.name, reference.kind);
    }
    if (asset.kind == "sprite") addAll(bundle, asset.name, "texture");  // the picture that it shows
    return needs;
}

// Starts the reads of an asset and of all it needs, and lists them so that needs come first. If A
// needs B and C, and B needs C, items_ becomes C, B, A. The wanted asset is always last, which
// Advance relies on.
void AssetLoad::Add(Bundle& wanted, int index) {
    // No recursion: a damaged bundle may hold a chain of any length.
    struct Visit {
        Item item;
        std::vector<Item> needs;
        size_t next = 0;
    };
    std::vector<Visit> way;
    std::unordered_set<uint64_t> seen;
    auto enter = [&](Bundle& bundle, int entry) {
        // Bundle slot and entry index share one 64-bit key, so the same index in two bundles stays
        // apart. What was seen before is skipped, which also ends circles; what already stands is
        // skipped together with its needs.
        if (!seen.insert(uint64_t(bundle.Slot()) << 32 | uint32_t(entry)).second ||
            bundle.entries_[size_t(entry)].object)
            return;
        bundle.StartRead(entry);
        way.push_back({{&bundle, entry}, NeedsOf(bundle, entry)});
    };
    enter(wanted, index);
    while (!way.empty()) {
        Visit& last = way.back();
        if (last.next < last.needs.size()) {
            // Copied, because enter() may grow `way` and leave `last` dangling. For the same
            // reason the loop starts over right after.
            Item need = last.needs[last.next++];
            enter(*need.bundle, need.entry);
            continue;
        }
        // The extra 1 lets empty assets count as well and keeps size_ above zero, by which
        // Progress divides.
        size_ += last.item.bundle->file_->Assets()[size_t(last.item.entry)].packedSize + 1;
        items_.push_back(last.item);
        way.pop_back();
    }
}

// Makes the items in order and returns true when the load is over. Without `wait` it stops at the
// first read that isn't finished, or when `late` says so, and goes on from made_ next time. With
// `wait` it never asks `late`, which may then be empty.
bool AssetLoad::Advance(bool wait, const std::function<bool()>& late) {
    while (made_ < items_.size()) {
        auto& item = items_[made_];
        if (Bundle* bundle = item.bundle.Get()) {
            auto& entry = bundle->entries_[size_t(item.entry)];
            if (!wait && entry.read && !entry.read->Done()) return false;
            // Something may have made and destroyed it meanwhile; only the wanted one is worth a second read.
            if (entry.read || made_ + 1 == items_.size()) asset_ = bundle->Make(item.entry);
        } else {
            // The bundle was unloaded meanwhile. If this was the last item, the load ends with
            // none.
            asset_ = nullptr;
        }
        ++made_;
        // Time is checked after an item, not before, so a load whose next read is ready gets at
        // least one further in a call. After the last item there is no stop, and the load finishes
        // in the same call.
        if (!wait && made_ < items_.size() && late()) return false;
    }
    if (Asset* made = asset_.Get(); made && !TypeOf(*made).IsA(*type_)) asset_ = nullptr;
    items_.clear();
    made_ = 0;
    return done_ = true;
}

float AssetLoad::Progress() const {
    if (done_) return 1;
    // Reading counts for most of it, making for the rest.
    double there = 0;
    for (size_t i = 0; i < items_.size(); ++i) {
        Bundle* bundle = items_[i].bundle.Get();
        if (!bundle) continue;
        double size = double(bundle->file_->Assets()[size_t(items_[i].entry)].packedSize + 1);
        auto& read = bundle->entries_[size_t(items_[i].entry)].read;
        // An item that is made counts in full, one that is read for 0.8. With sizes 100 and 300,
        // the first made and the second half read, that is 100 + 300 * 0.4 = 220 of 400, or 0.55.
        there += size * (i < made_ ? 1.0 : 0.8 * double(read ? read->Progress() : 1.0f));
    }
    // Stays below 1 until the load is really done, so that 1 can be taken as the sign for it.
    return std::min(0.999f, float(there / double(size_)));
}

// Asking before the load is done finishes it on the spot, waiting for its reads.
Asset* AssetLoad::GetAsset() {
    if (!done_) {
        CallScope scope;
        // loads_ may hold the last reference to this load; without this one, the erase below could
        // destroy it in the middle of the call.
        Ptr<AssetLoad> alive(this);
        Advance(true, {});
        std::erase(Bundles::Current().loads_, alive);
    }
    return asset_.Get();
}
bool AssetLoad::StepByHand() {
    GetAsset();
    return false;
}

// --- all bundles ----------------------------------------------------------------------------------------------------

/// The scenes of all open bundles.
class BundleScenes : public SceneSource {
public:
    explicit BundleScenes(Bundles& bundles) : bundles_(bundles) {}
    bool Has(const std::string& name) override { return FindBundle(name) != nullptr; }
    Ptr<SceneRead> Read(const std::string& name) override {
        Bundle* bundle = FindBundle(name);
        if (!bundle) return nullptr;
        return Ptr<SceneRead>(
            new Reading(bundle->LoadAsync(name, TypeFor<SceneText>()), bundle->Path(), ToLower(name)));
    }

private:
    class Reading : public SceneRead {
    public:
        Reading(Ptr<AssetLoad> load, std::string path, std::string name)
            : load_(std::move(load)), path_(std::move(path)), name_(std::move(name)) {
            all_.push_back(this);
        }
        ~Reading() override {
            std::erase(all_, this);
            // An unfinished load is not asked, since GetAsset would wait for it.
            Asset* text = load_->Done() ? load_->GetAsset() : nullptr;
            // The same scene may be on its way a second time: the last one takes the text along.
            if (text && std::ranges::none_of(
                            all_, [this](auto* other) { return other->path_ == path_ && other->name_ == name_; }))
                DestroyNow(text);
        }
        // No work is done here: Bundles::Arrivals moves the load on, and this just tells whether
        // it is still on its way.
        bool Step() override { return !Done(); }
        bool Over() override { return Done(); }
        bool Done() const override { return load_->Done(); }
        float Progress() const override { return load_->Progress(); }
        // The JSON belongs to the scene's text, which the last Reading of that scene destroys.
        // Don't keep the pointer longer than this object.
        const Json* Result(std::string& error) override {
            auto* text = static_cast<SceneText*>(load_->GetAsset());
            if (text && text->json.IsObject()) return &text->json;
            error = Print("the scene in {} can't be read; build the content again", path_);
            return nullptr;
        }

    private:
        static inline std::vector<const Reading*> all_;
        Ptr<AssetLoad> load_;
        std::string path_, name_;  // the bundle's file, and the scene in lower case
    };
    Bundle* FindBundle(const std::string& name) const {
        auto& all = bundles_.All();
        // From the back, so that of two bundles with a scene of that name the one opened last
        // wins, as it does for assets.
        for (size_t i = all.size(); i-- > 0;)
            for (auto* scene : all[i]->File().Scenes())
                if (EqualNoCase(scene->name, name)) return all[i];
        return nullptr;
    }
    Bundles& bundles_;
};

Bundles::Bundles(World& world) : world_(world) {
    world.AddSceneSource(std::make_shared<BundleScenes>(*this));
    // This is the way back from AssetRead::Find: references in any asset arrive at Find below.
    world.findAsset = [this](const std::string& path, const Type& type) -> Object* { return Find(path, type); };
    world.At(Stage::Arrivals, [this] { Arrivals(); });
    world.AddBusy([this] { return !loads_.empty() || queue_.Unfinished() > 0; });
}
Bundles::~Bundles() {
    loads_.clear();
    // The list is emptied first, because a bundle that goes may erase itself from open_ in Unload,
    // which would upset a loop over it.
    for (Bundle* bundle : std::exchange(open_, {})) DestroyNow(bundle);
}

void Bundles::Arrivals() {
    queue_.Collect();
    if (loads_.empty()) return;
    using Clock = std::chrono::steady_clock;
    // All loads share this one span. Those that it doesn't reach wait for the next frame, and the
    // older ones come first.
    auto end = Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(secondsAFrame));
    auto late = [end] { return Clock::now() >= end; };
    // Making an asset may call LoadAsync, which appends to loads_ and could move it under the
    // loop.
    auto now = loads_;  // what is made may start others
    for (auto& load : now) {
        load->Advance(false, late);
        if (late()) break;
    }
    std::erase_if(loads_, [](auto& load) { return load->done_; });
}

Bundle* Bundles::FindOpen(std::string_view fileName) const {
    for (size_t i = open_.size(); i-- > 0;)
        if (IsBundle(*open_[i]->file_, fileName)) return open_[i];
    return nullptr;
}

// The bundle of the asset being made is asked first, and that answer isn't remembered, as it holds
// for that bundle alone. The search through all open bundles is.
Bundles::Place Bundles::FindPlace(const std::string& path, const Type& type, Bundle* from) {
    auto split = SplitAssetPath(path);
    bool named = path.find(':') != path.npos;
    // "x:y" is the asset y of the model file x or of the bundle x.
    std::string file = named ? ToLower(split.bundle) + std::string(bundleExtension) : std::string();
    auto search = [&](Bundle& bundle) {
        if (!named) return bundle.FindBySource(path, type);
        int entry = bundle.FindEntry(split.name, type);
        if (entry < 0) return entry;
        // "units/orc.fbx:Walk" fits by the asset's source, "ui/icons:bag" by the bundle's file
        // name. An entry with the right name but neither of these is refused.
        if (EqualNoCase(bundle.file_->Assets()[size_t(entry)].source, split.bundle)) return entry;
        return IsBundle(*bundle.file_, file) ? entry : -1;
    };
    if (from)
        if (int entry = search(*from); entry >= 0) return {from, entry};
    std::string key = Print("{}\n{}", ToLower(path), type.name);
    if (auto known = places_.find(key); known != places_.end()) return known->second;
    Place place;
    for (size_t i = open_.size(); i-- > 0 && place.entry < 0;)
        if (int entry = search(*open_[i]); entry >= 0) place = {open_[i], entry};
    // Misses are remembered too, with an entry below zero, so a path that is in no bundle is
    // searched for once until the open bundles change.
    places_.emplace(std::move(key), place);
    return place;
}

Asset* Bundles::Find(const std::string& path, const Type& type) {
    if (path.empty()) return nullptr;
    auto place = FindPlace(path, type, making_.empty() ? nullptr : making_.back());
    // Bundles go before the built-in resources. An entry found there settles it: if its object is
    // of the wrong type, the answer is none and the resources aren't tried.
    if (Bundle* bundle = place.bundle.Get()) {
        Asset* made = bundle->Make(place.entry);
        return made && TypeOf(*made).IsA(AssetTypeFor(type)) ? made : nullptr;
    }
    return world_.Get<Resources>().Get(path, type);
}

// --- built-in resources ---------------------------------------------------------------------------------------------

Resources::Resources(World& world) : folder(TheFolders().package + "/resources"), world_(world) {}
Resources::~Resources() {
    for (auto& [file, list] : made_)
        for (auto& made : list) DestroyNow(made.object.Get());
}

Asset* Resources::Load(const std::string& path, const Type& type) {
    World::Current().Get<Bundles>();  // what it refers to is found through them
    return World::Current().Get<Resources>().Get(path, type);
}

// Converts a loose file into assets when it is first needed. The list is kept even when it stays
// empty, so a file that failed isn't tried, or warned about, again.
std::vector<Resources::Made>* Resources::Read(const std::string& file) {
    auto [found, added] = made_.try_emplace(file);
    if (!added) return &found->second;
    ConvertJob job;
    job.path = file;
    job.readFile = [this](const std::string& path, std::string& content) {
        auto text = ReadFile(folder + "/" + path);
        if (text) content = std::move(*text);
        return text.has_value();
    };
    auto bytes = ReadFile(folder + "/" + file);
    const Converter* converter = ConverterOf(file);
    if (bytes && converter && converter->convert) {
        job.bytes = std::move(*bytes);
        converter->convert(job);
    }
    for (auto& line : job.errors) Warn("resources: {}", line);
    for (auto& asset : job.assets) found->second.push_back({asset.kind, asset.name, std::move(asset.bytes), {}, false});
    if (!job.errors.empty() && converter && job.assets.empty())
        found->second.push_back({converter->kind, job.Name(), {}, {}, true});
    return &found->second;
}

Asset* Resources::Get(const std::string& path, const Type& wanted) {
    // The folder can be set from outside; a new one is listed at the next request.
    if (listed_ != folder) {
        listed_ = folder;
        files_.clear();
        for (auto& file : ListFiles(folder)) {
            auto* converter = ConverterOf(file);
            if (!converter || !converter->convert) continue;
            std::string lower = ToLower(file);
            // A picture's settings lie beside it.
            if (lower.ends_with(".json") && FileExists(folder + "/" + file.substr(0, file.size() - 5))) continue;
            files_[lower].push_back(file);
            // Listed under both names, so "icons/bag.png" and "icons/bag" find the same file.
            // Several files may share the short one, and the wanted type then decides.
            files_[lower.substr(0, lower.rfind('.'))].push_back(file);
        }
    }
    const Type& type = AssetTypeFor(wanted);
    std::string key = ToLower(path), name;
    // "ui/sheet.png:bag" asks for the asset "bag" of that file. Without a colon the name stays
    // empty, and the first asset of a fitting type is taken.
    if (auto colon = key.find(':'); colon != key.npos) name = key.substr(colon + 1), key.resize(colon);
    if (key.starts_with("resources/")) key.erase(0, 10);
    auto files = files_.find(key);
    if (files == files_.end()) return nullptr;
    auto& kinds = KindsFor(type);
    for (auto& file : files->second) {
        for (auto& made : *Read(file)) {
            if (std::ranges::find(kinds, made.kind) == kinds.end()) continue;
            if (!name.empty() && !EqualNoCase(made.name, name)) continue;
            if (made.making) {
                Warn("resources/{} refers to itself on the way through other assets; left out there", file);
                return nullptr;
            }
            if (!made.object) {
                made.making = true;
                AssetRead read;
                read.name = made.name, read.path = PathOfAsset(ToLower(file), made.name), read.kind = made.kind;
                // Copied rather than moved, so the asset can be made again after its object was
                // destroyed.
                read.bytes = Bytes(made.bytes.size());
                std::copy(made.bytes.begin(), made.bytes.end(), read.bytes.data());
                read.world = &world_;
                std::string error = made.broken ? "it can't be read" : "";
                try {
                    if (!made.broken) PrepareAsset(read);
                } catch (const std::exception& fault) {
                    error = fault.what();
                }
                made.object = MakeAsset(read, error, folder);
                made.making = false;
            }
            Asset* object = made.object.Get();
            // An object of the wrong class doesn't end the search; the next asset or file of that
            // name gets its turn.
            if (object && TypeOf(*object).IsA(type)) return object;
        }
    }
    return nullptr;
}

// --- for scripts ----------------------------------------------------------------------------------------------------

using OptionalType = std::optional<const Type*>;
// Both a type left out and a null one mean any asset.
static const Type& TypeOrAny(OptionalType type) {
    return type.value_or(nullptr) ? **type : TypeFor<Asset>();
}
static Asset* LoadFromBundle(Bundle& bundle, const std::string& name, OptionalType type) {
    return bundle.Load(name, TypeOrAny(type));
}
static Ptr<AssetLoad> LoadFromBundleAsync(Bundle& bundle, const std::string& name, OptionalType type) {
    return bundle.LoadAsync(name, TypeOrAny(type));
}
static std::vector<Asset*> LoadAllFromBundle(Bundle& bundle, OptionalType type) {
    return bundle.LoadAll(TypeOrAny(type));
}
DESCRIBE(Bundle) {
    type.Base<Object>();
    type.Summary("An open pack of assets.");
    type.Property<&Bundle::Path>("path");
    type.Property<&Bundle::MainAsset>("mainAsset");
    type.Statics<&Bundle::Open, &Bundle::OpenAsync>();
    type.Method<&Bundle::AssetNames>("GetAllAssetNames");
    type.Method<&Bundle::SceneNames>("GetAllSceneNames");
    type.Method<&LoadFromBundle>("LoadAsset");
    type.Method<&LoadFromBundleAsync>("LoadAssetAsync");
    type.Method<&LoadAllFromBundle>("LoadAllAssets");
    type.Methods<&Bundle::Unload>();
}
DESCRIBE(BundleOpening) {
    type.Base<Steppable>();
    type.Property<&BundleOpening::Done>("isDone");
    type.Property<&BundleOpening::Progress>("progress");
    type.Property<&BundleOpening::GetBundle>("bundle");
}
DESCRIBE(AssetLoad) {
    type.Base<Steppable>();
    type.Property<&AssetLoad::Done>("isDone");
    type.Property<&AssetLoad::Progress>("progress");
    // Scripts that read `asset` before `isDone` make the load finish at once, which holds up the
    // frame.
    type.Property<&AssetLoad::GetAsset>("asset");
}
static Asset* LoadResource(const std::string& path, OptionalType type) {
    return Resources::Load(path, TypeOrAny(type));
}
// Has no content; it gives scripts a type under the name engine.Resources with nothing but Load.
struct ScriptResources {};
DESCRIBE(ScriptResources) {
    type.Name("engine.Resources");
    type.Summary("Assets that come with the program, outside of all bundles.");
    type.Static<&LoadResource>("Load");
}
}  // namespace engine

GROWS(engine::Bundles::open_);
GROWS(engine::Bundles::making_);
GROWS(engine::Bundles::loads_);
GROWS(engine::Bundles::places_);
GROWS(engine::Resources::files_);
GROWS(engine::Resources::made_);

#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"
#include "engine/base/json.h"
#include "engine/scene/asset.h"
#include "engine/script/type.h"

/// How the assets in bundles become engine objects: one reader a kind, written wherever the class lives.
///
///     ASSET_READER("sound", Sound) {                   // main thread; `read` is an AssetRead&
///         auto* sound = new Sound;
///         sound->ogg = std::move(read.bytes);
///         return sound;                                // name and path are filled in by the caller
///     }
///
/// What takes long may be done before, on a thread that reads; it touches no engine object and no script:
///
///     ASSET_PREPARER("mesh", MeshData) {               // any thread; `read` and `data`, a MeshData&
///         if (!ReadMesh(read.bytes.Span(), data)) throw AssetFault("is no mesh");
///     }
///     ASSET_READER("mesh", Mesh) { return Mesh::Make(read.name, std::move(read.Prepared<MeshData>())); }
///
/// Both throw for damaged bytes. The fault is logged once with file and cure, and the kind's stand-in takes the place:
///
///     ASSET_STAND_IN("mesh", Mesh) { return MakeQuestionMark(); }     // without one: an empty object of the type
///
/// References to other assets: `read.Find<Texture>("ui/bag.png")`, and World::findAsset for files that name them. What
/// the builder noted as a reference has been read before.
namespace engine {

class Bundle;
class World;

struct AssetFault : std::runtime_error {
    using runtime_error::runtime_error;
};

struct AssetRead {
    std::string name;  // "bag"
    std::string path;  // of the source: "ui/icons/bag.png"
    std::string kind;
    Bytes bytes;       // may be moved out
    std::string file;  // where the same bytes lie on the disk; none when they are packed there
    uint64_t offset = 0;
    std::shared_ptr<void> prepared;
    Bundle* bundle = nullptr;  // none for what lies outside of bundles, and on threads
    World* world = nullptr;    // none on threads

    template <class T>
    T& Prepared() {
        return *static_cast<T*>(prepared.get());
    }
    /// None when it is missing.
    template <class T>
    T* Find(const std::string& other) {
        return static_cast<T*>(FindAny(other, TypeFor<T>()));
    }
    Asset* FindAny(const std::string& other, const Type& wanted);
};

struct AssetReader {
    AssetReader(const char* kind, const Type& (*type)(), Asset* (*read)(AssetRead&))
        : kind(kind), type(type), read(read), next(first) {
        first = this;
    }
    const char* kind;
    const Type& (*type)();
    Asset* (*read)(AssetRead&);
    AssetReader* next;
    static inline AssetReader* first = nullptr;
};
struct AssetPreparer {
    AssetPreparer(const char* kind, void (*prepare)(AssetRead&)) : kind(kind), prepare(prepare), next(first) {
        first = this;
    }
    const char* kind;
    void (*prepare)(AssetRead&);
    AssetPreparer* next;
    static inline AssetPreparer* first = nullptr;
};
struct AssetFallback {
    AssetFallback(const char* kind, Asset* (*make)()) : kind(kind), make(make), next(first) { first = this; }
    const char* kind;
    Asset* (*make)();
    AssetFallback* next;
    static inline AssetFallback* first = nullptr;
};

/// For preparers of kinds that are JSON.
void ReadJsonAsset(const AssetRead& read, Json& json);
}  // namespace engine

#define ASSET_JOIN2(a, b) a##b
#define ASSET_JOIN(a, b) ASSET_JOIN2(a, b)
#define ASSET_READER_NUMBERED(kind, Class, number)                                                  \
    static ::engine::Asset* ASSET_JOIN(ReadAsset_, number)(::engine::AssetRead & read);             \
    static ::engine::AssetReader ASSET_JOIN(assetReader_, number){kind, &::engine::TypeFor<Class>,  \
                                                                  &ASSET_JOIN(ReadAsset_, number)}; \
    static ::engine::Asset* ASSET_JOIN(ReadAsset_, number)([[maybe_unused]] ::engine::AssetRead & read)
#define ASSET_READER(kind, Class) ASSET_READER_NUMBERED(kind, Class, __COUNTER__)

#define ASSET_PREPARER_NUMBERED(kind, Data, number)                                                             \
    static void ASSET_JOIN(PrepareAsset_, number)(::engine::AssetRead & read, Data & data);                     \
    static ::engine::AssetPreparer ASSET_JOIN(assetPreparer_, number){kind, [](::engine::AssetRead& read) {     \
                                                                          auto data = std::make_shared<Data>(); \
                                                                          read.prepared = data;                 \
                                                                          ASSET_JOIN(PrepareAsset_, number)     \
                                                                          (read, *data);                        \
                                                                      }};                                       \
    static void ASSET_JOIN(PrepareAsset_, number)([[maybe_unused]] ::engine::AssetRead & read,                  \
                                                  [[maybe_unused]] Data & data)
#define ASSET_PREPARER(kind, Data) ASSET_PREPARER_NUMBERED(kind, Data, __COUNTER__)

#define ASSET_STAND_IN_NUMBERED(kind, Class, number)                                                             \
    static ::engine::Asset* ASSET_JOIN(MakeFallback_, number)();                                                 \
    static ::engine::AssetFallback ASSET_JOIN(assetFallback_, number){kind, &ASSET_JOIN(MakeFallback_, number)}; \
    static ::engine::Asset* ASSET_JOIN(MakeFallback_, number)()
#define ASSET_STAND_IN(kind, Class) ASSET_STAND_IN_NUMBERED(kind, Class, __COUNTER__)

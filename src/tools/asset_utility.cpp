/*
 * Finds a bundle's single text or texture, and copies a text out before the bundle is unloaded.
 * Without a bundle the operations answer false or null and change nothing.
 */
#include "tools/asset_utility.h"

#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/graphics/texture.h"
#include "engine/script/describe.h"

template <class T>
static T* OnlyAsset(engine::Bundle& bundle) {
    std::string main = bundle.MainAsset();
    // A main asset of another kind gives null in the cast, and the search goes on with the first
    // name.
    if (auto* asset = main.empty() ? nullptr : dynamic_cast<T*>(bundle.Load(main, engine::TypeFor<engine::Asset>())))
        return asset;
    auto names = bundle.AssetNames();
    return names.empty() || !bundle.Has(names[0], engine::TypeFor<T>()) ? nullptr : bundle.Load<T>(names[0]);
}

bool AssetUtility::LoadText(std::string& text, engine::Bundle* bundle) {
    if (!bundle) return false;
    auto* asset = OnlyAsset<engine::TextAsset>(*bundle);
    if (asset) text = asset->text;
    // Comes after the copy, since `asset` goes with the bundle; runs even when no text was found.
    bundle->Unload(true);
    return asset != nullptr;
}
bool AssetUtility::LoadBinText(std::vector<uint8_t>& bytes, engine::Bundle* bundle) {
    std::string text;
    if (!LoadText(text, bundle)) return false;
    bytes.assign(text.begin(), text.end());
    return true;
}
engine::Texture* AssetUtility::LoadTexture(engine::Bundle* bundle) {
    return bundle ? OnlyAsset<engine::Texture>(*bundle) : nullptr;
}

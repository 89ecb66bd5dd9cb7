#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace engine {
class Bundle;
class Texture;
class Type;
}  // namespace engine

/// Marks a field that refers to an asset, for editors of records.
struct AssetAttribute {
    const engine::Type* assetType;
};

/// The one text or picture of a bundle that holds just that: its main asset, or else its first one. The text operations
/// unload the bundle with all in it; a texture lives in its bundle, which the caller unloads.
struct AssetUtility {
    static bool LoadBinText(std::vector<uint8_t>& bytes, engine::Bundle* bundle);
    static bool LoadText(std::string& text, engine::Bundle* bundle);
    static engine::Texture* LoadTexture(engine::Bundle* bundle);
};

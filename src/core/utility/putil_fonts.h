#pragma once
#include <string>
#include <vector>

#include "engine/scene/asset.h"

/// Fonts whose common characters are drawn before the first text needs them.
/// Threads: main thread.

/// The asset "GUI/fonts/NAME.asset": at each size the characters at the same place of the other list.
class FontCharactersAssets : public engine::Asset {
public:
    std::string fontName;
    std::vector<int32_t> fontSizeSet;
    std::vector<std::string> charactersSet;
};

namespace ZQ::Utility {

class PUtilFonts {
public:
    /// The font stays loaded. One that is missing, or has no characters listed, is an error in the log.
    static void InitFontTexture(const std::string& fontName);
};

}  // namespace ZQ::Utility

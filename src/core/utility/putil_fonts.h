#pragma once
#include <string>
#include <vector>

#include "engine/scene/asset.h"

/// Fonts whose common characters are drawn before the first text needs them.
/// Threads: main thread.
namespace ZQ::Utility {

/// The asset "GUI/fonts/NAME.asset": at each size the characters at the same place of the other list.
class FontCharacters : public engine::Asset {
public:
    std::vector<int32_t> fontSizeSet;
    std::vector<std::string> charactersSet;
};

class PUtilFonts {
public:
    /// The font stays loaded. One that is missing, or has no characters listed, is an error in the log.
    static void InitFontTexture(const std::string& fontName);
};

}  // namespace ZQ::Utility

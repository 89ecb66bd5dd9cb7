/*
 * Draws a font's listed characters into its texture before any text asks for them, and describes
 * this function and the list's asset type to scripts. One name picks both the font and its list,
 * and the sizes and strings are walked in step.
 */
#include "core/utility/putil_fonts.h"

#include "assets/resource_manager.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "engine/script/describe.h"
#include "engine/ui/text.h"

namespace ZQ::Utility {

void PUtilFonts::InitFontTexture(const std::string& fontName) {
    auto load = [&]<class T>(const char* path, const char* complaint, T*& asset) {
        auto request = Framework::ResourceManager::LoadAsset(Format(path, fontName), &engine::TypeFor<T>());
        asset = request ? dynamic_cast<T*>(request->asset()) : nullptr;
        if (!asset) {
            GameLog::LogError(complaint + fontName);
            // Gives a failed load back at once, so callers may return on a null asset without
            // disposing its request.
            if (request) request->Dispose();
        }
        return request;
    };
    engine::Font* font;
    FontCharactersAssets* characters;
    load("GUI/fonts/{0}.otf", "找不到字体：", font);  // its request is never given back
    if (!font) return;
    auto listed = load("GUI/fonts/{0}.asset", "找不到文字数据：", characters);
    if (!characters) return;
    // Stops at the shorter list: three sizes and two strings make two requests.
    for (size_t i = 0; i < characters->fontSizeSet.size() && i < characters->charactersSet.size(); ++i)
        font->RequestCharacters(characters->charactersSet[i], characters->fontSizeSet[i]);
    listed->Dispose();
}

DESCRIBE(PUtil) {
    type.Statics<&PUtil::InitFontTexture>();
}

}  // namespace ZQ::Utility

DESCRIBE(FontCharactersAssets) {
    type.Base<engine::Asset>();
    type.Summary("The characters that a font's texture gets before the first text.");
    type.Fields<&FontCharactersAssets::fontName, &FontCharactersAssets::fontSizeSet,
                &FontCharactersAssets::charactersSet>();
}

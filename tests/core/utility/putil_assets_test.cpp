/*
 * Runs the helpers that work on built assets: preparing font characters, freeing memory and
 * filtering words. The first two tests write source files, build them and then load through the
 * ResourceManager, in that order. Warnings are read from the lines that the fixture collects.
 */
#include "assets/asset_world.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/script/interpreter.h"
#include "engine/ui/text.h"

namespace ZQ::Utility {
using testing::Contains;
using testing::HasSubstr;

class PUtilAssets : public Framework::AssetWorld {};

TEST_F(PUtilAssets, FontsGetTheirListedCharacters) {
    Write("gui/fonts/main.otf", engine::ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf").value());
    Write("gui/fonts/bare.otf", engine::ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf").value());
    // Sizes and character sets belong together by position: 20 with "ab" and 31 with "Z". The
    // third size has no partner and must do no harm.
    Write("gui/fonts/main.asset",
          R"({"type": "FontCharactersAssets", "fontSizeSet": [20, 31, 7], "charactersSet": ["ab", "Z"]})");
    Build();
    PUtil::InitFontTexture("main");
    EXPECT_THAT(lines, testing::IsEmpty());
    auto request = Framework::ResourceManager::LoadAsset("GUI/fonts/main.otf", &engine::TypeFor<engine::Font>());
    auto* font = dynamic_cast<engine::Font*>(request->asset());
    ASSERT_TRUE(font);
    EXPECT_TRUE(font->Glyphs().Get('b', 20).drawn);
    EXPECT_TRUE(font->Glyphs().Get('Z', 31).drawn);
    // Z was listed for 31 alone, so it must not be drawn at 20 as well.
    EXPECT_FALSE(font->Glyphs().Get('Z', 20).drawn);
    request->Dispose();
    // This font was built without a character list, whereas "none" below has no font at all. Each
    // case has its own message.
    PUtil::InitFontTexture("bare");
    EXPECT_THAT(lines, Contains(HasSubstr("找不到文字数据：bare")));
    PUtil::InitFontTexture("none");
    EXPECT_THAT(lines, Contains(HasSubstr("找不到字体：none")));
}

TEST_F(PUtilAssets, MemoryOfWhatNobodyHolds) {
    Write("ui/a.txt", "a");
    Build();
    auto request = Framework::ResourceManager::LoadAsset("ui/a.txt", nullptr, 600);
    // The Ref does not keep the asset alive. It turns false once the asset is destroyed, which
    // makes it a probe here.
    engine::Ref<engine::Object> asset = request->asset();
    ASSERT_TRUE(asset);
    PUtil::ClearMemory();
    EXPECT_TRUE(asset);
    // While the request is held, ClearMemory has to spare the asset. It must be disposed before
    // the forced clearing can take it.
    request->Dispose();
    PUtil::ForceClearAll();
    Frames(2);
    EXPECT_FALSE(asset);
}

/// Stands in for the game's own filter, which lives above.
TEST_F(PUtilAssets, WordFilterAnswersTheScripts) {
    engine::Interpreter lua;
    // The filter type may or may not be linked in. Without it the call must raise a script error,
    // with it each letter of a listed word becomes the given character.
    if (!engine::FindType("FilterHelper")) {
        EXPECT_THROW(lua.DoString("return ZQ.Utility.PUtil.FilterWithChar('abc', '*', 0, nil)"), engine::ScriptError);
    } else {
        EXPECT_EQ(lua.DoString("local u = ZQ.Utility.PUtil; u.InitSentiveWords({'bad'}); return u.FilterWithChar('a "
                               "bad one', '*', 0, nil)")[0],
                  engine::Value("a *** one"));
    }
    EXPECT_FALSE(PUtil::CheckSensitiveWord("bad"));
}

}  // namespace ZQ::Utility

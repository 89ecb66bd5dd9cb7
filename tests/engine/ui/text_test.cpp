/*
 * Checks text from markup to pixels: TextGenerator's quads, line breaks, alignment and caret, then
 * the DynamicFont atlas behind them and the triangle lists of UiMesh. The generator keeps four
 * vertices for each UTF-16 unit of the source, tags included, so the tests find a letter's quad by
 * its index in the text times four. ShownText reads the quads back into a string, which lets whole
 * layouts be compared as text. Quads hold texture coordinates into the font's atlas, so labels
 * must be laid again when a listener hears that it was rebuilt.
 */
#include "engine/base/text.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "engine/ui/text/text_generator.h"
#include "engine/ui/text_picture.h"

namespace engine {
namespace {

// Compares the opposite corners 0 and 2. A unit that shows nothing, such as part of a tag, still
// has its four vertices, but they span no width or no piece of the texture.
bool DrawsGlyph(std::span<const UiVertex> vertices, int i) {
    return vertices[4 * i].position.x < vertices[4 * i + 2].position.x && vertices[4 * i].uv != vertices[4 * i + 2].uv;
}

/// What a reader sees, line breaks as '|'.
std::string ShownText(const TextGenerator& text) {
    std::u16string out;
    auto lines = text.Lines();
    for (size_t line = 0; line < lines.size(); ++line) {
        // Lines store just their start, so a line ends where the next one starts and the last one
        // at CharacterCount.
        int end = line + 1 < lines.size() ? lines[line + 1].start : text.CharacterCount();
        if (line) out += u'|';
        for (int i = lines[line].start; i < end; ++i) {
            char16_t c = text.Text()[size_t(i)];
            // A space has no visible quad and is recognised by its advance instead. Tags and line
            // feeds pass neither test and drop out.
            if (DrawsGlyph(text.Vertices(), i) || (c == ' ' && text.Characters()[size_t(i)].advance > 0)) out += c;
        }
    }
    return FromUtf16(out);
}
}  // namespace

TEST(TextGenerator, EveryUtf16UnitOwnsAQuadAndPlaceholdersAreMarked) {
    auto font = ChineseFont();
    // The emoji is two UTF-16 units, so the counts below hold for units and not for characters.
    std::string source = "a 中😀<color=red>b</color>\n<quad name=face size=30 width=1.5 />c";
    TextGenerator text;
    text.Generate(source, {.font = font.get(), .fontSize = 20, .size = {400, 200}, .pivot = {0, 0}});
    auto units = ToUtf16(source);
    ASSERT_EQ(text.Vertices().size(), units.size() * 4);
    // The extra entry is the caret's place behind the last unit.
    ASSERT_EQ(text.Characters().size(), units.size() + 1);
    size_t tag = units.find(u"<quad");
    for (size_t i = 0; i < units.size(); ++i) {
        auto quad = text.Vertices().subspan(i * 4, 4);
        // Corner 1 at uv (1, 1) together with corner 3 at (0, 0) marks a placeholder.
        // TextPicture::Draw looks for the same pair, so no ordinary quad may have it.
        EXPECT_EQ(quad[1].uv == glm::vec2(1) && quad[3].uv == glm::vec2(0), i == tag) << i;
        EXPECT_LE(quad[0].position.x, quad[1].position.x);
        EXPECT_GE(quad[1].position.y, quad[2].position.y);
        EXPECT_EQ(quad[0].position.x, quad[3].position.x);
    }
    // Size 30 times width 1.5 gives 45 across and 30 up.
    EXPECT_EQ(text.Vertices()[tag * 4 + 1].position.x - text.Vertices()[tag * 4].position.x, 45);
    EXPECT_EQ(text.Vertices()[tag * 4].position.y - text.Vertices()[tag * 4 + 3].position.y, 30);
    // The first unit of the tag carries the whole advance and the ones after it none, so the caret
    // passes the placeholder in one step.
    EXPECT_EQ(text.Characters()[tag].advance, 45);
    EXPECT_EQ(text.Characters()[tag + 1].advance, 0);
    EXPECT_EQ(text.Characters()[units.size() - 1].x, 45);  // the letter behind the placeholder
    EXPECT_GT(text.Characters()[1].advance, 0);            // white space
    EXPECT_EQ(text.Vertices()[units.find(u'b') * 4].color, glm::u8vec4(255, 0, 0, 255));
    EXPECT_EQ(text.Vertices()[0].color, glm::u8vec4(255));
    EXPECT_GT(text.Lines()[1].height, text.Lines()[0].height);  // made higher by the placeholder
}

TEST(TextGenerator, MarkupThatIsNotClosedKnownOrNestedStaysVisible) {
    auto font = ChineseFont();
    struct Case {
        const char *source, *shown;
    };
    // In the crossed case the closing b finds its partner across the open i. The b pair then works
    // as markup, while both i tags stay as text.
    for (auto [source, shown] : std::initializer_list<Case>{
             {"<b>x</b><i>y</i><size=30>z</size>", "xyz"},
             {"<color=#FF8000>x</color><color=#F80>y</color><color=\"lime\">z</color>", "xyz"},
             {"<b>x", "<b>x"},
             {"x</b>", "x</b>"},
             {"<u>x</u>", "<u>x</u>"},
             {"<color=#GG0000>x</color>", "<color=#GG0000>x</color>"},
             {"<size=big>x</size>", "<size=big>x</size>"},
             {"<b><i>x</b></i>", "<i>x</i>"},
             {"1 < 2 <b>and</b> 3 > 2 <", "1 < 2 and 3 > 2 <"},
             {"<<b>x</b>>", "<x>"},
         }) {
        TextGenerator text;
        // Overflow keeps each source on one line; a wrap would put a '|' into the shown text.
        text.Generate(source, {.font = font.get(), .horizontal = HorizontalOverflow::Overflow});
        EXPECT_EQ(ShownText(text), shown) << source;
    }
    TextGenerator text;
    text.Generate("<b>x</b>", {.font = font.get(), .markup = false, .size = {300, 30}});
    EXPECT_EQ(ShownText(text), "<b>x</b>");
    // An outer look comes back after the inner one; the control's alpha fades coloured text too.
    text.Generate("<color=red>a<color=blue>b</color>c</color>d",
                  {.font = font.get(), .color = {9, 9, 9, 100}, .horizontal = HorizontalOverflow::Overflow});
    // The first tag is 11 units long, so the search starts at the text behind it and can't hit a
    // letter of the tag's own name.
    auto color = [&](char16_t c) { return text.Vertices()[text.Text().find(c, 11) * 4].color; };
    EXPECT_EQ(color('a'), glm::u8vec4(255, 0, 0, 100));
    // The search finds the '>' before the letter, and four vertices further on begins the quad of
    // the c itself.
    EXPECT_EQ(text.Vertices()[text.Text().find(u">c<") * 4 + 4].color, glm::u8vec4(255, 0, 0, 100));
    EXPECT_EQ(text.Vertices()[(text.Text().size() - 1) * 4].color, glm::u8vec4(9, 9, 9, 100));
}

TEST(TextGenerator, BreaksLinesBetweenWordsAndAroundChinesePunctuation) {
    auto font = ChineseFont();
    struct Case {
        const char* source;
        float ems;
        const char* shown;
    };
    // The width is given in ems: at font size 20, 4 ems are 80 units and hold four Chinese
    // characters. A comma may not begin a line, so it takes the character before it along; an
    // opening bracket may not end one and moves down alone. A space at a break stays on the upper
    // line, a word wider than the line is split between its letters, and even a width of 0 leaves
    // one character on each line.
    for (auto [source, ems, shown] : std::initializer_list<Case>{
             {"hello big world", 5, "hello big |world"},
             {"天地玄黄宇宙", 4, "天地玄黄|宇宙"},
             {"天地玄黄，宇宙", 4, "天地玄|黄，宇宙"},
             {"天地玄《黄宇》宙", 4, "天地玄|《黄宇》|宙"},
             {"天地hello玄黄", 3.2f, "天地|hello|玄黄"},
             {"WWWWWWWW", 3, "WWW|WWW|WW"},
             {"天地\n\n玄", 4, "天地||玄"},
             {"天<i>地玄</i>黄宇", 2, "天地|玄黄|宇"},
             {"天地", 0, "天|地"},
         }) {
        TextGenerator text;
        // The rectangle has no height, so the lines show just because the vertical overflow is
        // allowed.
        text.Generate(
            source,
            {.font = font.get(), .fontSize = 20, .vertical = VerticalOverflow::Overflow, .size = {ems * 20, 0}});
        EXPECT_EQ(ShownText(text), shown) << source;
    }
}

TEST(TextGenerator, ControlOfItsPreferredSizeShowsAllOfIt) {
    auto font = ChineseFont();
    for (float scale : {1.0f, 1.37f, 0.6f})
        for (const char* source : {"Hello big world", "天地玄黄，宇宙洪荒。", "two\nlines", "<size=40>A</size>b"}) {
            TextSettings settings{.font = font.get(), .fontSize = 20, .pixelsPerUnit = scale};
            settings.size.x = TextGenerator::PreferredWidth(source, settings);
            settings.size.y = TextGenerator::PreferredHeight(source, settings);
            TextGenerator text;
            text.Generate(source, settings);
            // The source that starts with 't' has a line feed of its own. For the others a second
            // line would mean that PreferredWidth came out too narrow for Generate, for instance
            // by rounding at a scale of 1.37.
            EXPECT_EQ(text.Lines().size(), source[0] == 't' ? 2 : 1) << source << " at " << scale;
            EXPECT_EQ(text.Characters().back().advance, 0);
            // At 0.6 of the width the text needs more lines. settings.size.y still holds the
            // height for the full width, so the new height has to exceed it by more than a fifth.
            settings.size.x *= 0.6f;
            EXPECT_GT(TextGenerator::PreferredHeight(source, settings), settings.size.y * 1.2f);
            // Best fit comes out smaller in the smaller rectangle, and everything is inside.
            settings.bestFit = true;
            settings.minSize = 1;
            settings.markup = false;
            text.Generate("天地玄黄", settings);
            EXPECT_LT(text.FontSize(), 30);
            for (const UiVertex& vertex : text.Vertices()) {
                // The rectangle is centred on the origin, so half its size bounds both directions.
                // 1 / scale is one pixel in units of the layout and leaves room for rounding.
                EXPECT_LE(std::abs(vertex.position.x), settings.size.x / 2 + 1 / scale);
                EXPECT_LE(std::abs(vertex.position.y), settings.size.y / 2 + 1 / scale);
            }
        }
}

TEST(TextGenerator, AlignsCutsAndFindsTheCaret) {
    auto font = ChineseFont();
    TextGenerator text;
    TextSettings settings{.font = font.get(), .fontSize = 20, .size = {200, 100}};
    for (int anchor = 0; anchor < 9; ++anchor) {
        settings.anchor = TextAnchor(anchor);
        text.Generate("天地", settings);  // 40 wide
        // The anchor's remainder by 3 is the column and its quotient the row. With 200 - 40 = 160
        // units free, a column moves the text by 80: x is -100, -20 or 60.
        EXPECT_EQ(text.Characters()[0].x, -100 + 80 * (anchor % 3)) << anchor;
        // A row moves the line down by half the free height; the tolerance allows rounding by half
        // a pixel.
        EXPECT_NEAR(text.Lines()[0].top, 50 - (100 - text.Lines()[0].height) / 2 * (anchor / 3), 0.51f) << anchor;
    }
    // Two characters fit across and two lines down, so the last four of the eight characters are
    // cut.
    settings = {.font = font.get(), .fontSize = 20, .size = {40, 60}};
    text.Generate("天地玄黄宇宙洪荒", settings);
    ASSERT_EQ(ShownText(text), "天地|玄黄");
    // Cut characters keep their quads: 8 units times 4, so indexing by unit still works.
    EXPECT_EQ(text.Vertices().size(), 32u);
    settings.vertical = VerticalOverflow::Overflow;
    text.Generate("天地玄黄宇宙洪荒", settings);
    EXPECT_EQ(text.Lines().size(), 4u);

    settings.size = {200, 60};
    text.Generate("ab\n天𐐨", settings);
    // A point halfway down the character's line, at the left edge of the character.
    auto caret = [&](int i) {
        auto& line = text.Lines()[size_t(text.LineOf(i))];
        return glm::vec2(text.Characters()[size_t(i)].x, line.top - line.height / 2);
    };
    // The last character takes units 4 and 5, and 6 is the end of the text. 5 is left out because
    // the caret can't stand inside a surrogate pair.
    for (int i : {0, 1, 2, 3, 4, 6}) EXPECT_EQ(text.CaretAt(caret(i) + glm::vec2(1, 0)), i);
    // Points outside the text go to the nearest end: far below to the right is the end, far above
    // to the left the beginning.
    EXPECT_EQ(text.CaretAt({1000, -1000}), 6);
    EXPECT_EQ(text.CaretAt({-1000, 1000}), 0);
}

TEST(TextGenerator, SurvivesBrokenText) {
    auto font = ChineseFont();
    TextGenerator text;
    // The last character lacks its third byte. Each of the two bytes left over becomes a
    // replacement character of its own, and both are drawn.
    text.Generate("a\xE4\xB8", {.font = font.get(), .size = {200, 60}});
    EXPECT_EQ(text.Text(), u"a\xFFFD\xFFFD");
    EXPECT_TRUE(DrawsGlyph(text.Vertices(), 1) && DrawsGlyph(text.Vertices(), 2));
    // A lone high half, a whole pair and a lone low half: all four units keep their quads.
    text.Generate(std::u16string_view(u"\xD83D\xD83D\xDE00\xDC00"), {.font = font.get(), .size = {200, 60}});
    EXPECT_EQ(text.Vertices().size(), 16u);
    // Without a font the seven units still get their 28 vertices, so callers can index them as
    // usual.
    text.Generate("no font", {.size = {200, 60}});
    EXPECT_EQ(text.Vertices().size(), 28u);
    EXPECT_EQ(DynamicFont::FromBytes("no font at all", "test"), nullptr);

    // The fixed seed gives the same sources in each run, so a failure can be repeated.
    std::mt19937 random(7);
    // The pieces can join into sizes that are huge or no number, such as <size=9e9>. The bound on
    // the vertices below fails for both, as a comparison with NaN is false.
    const char* pieces[] = {"<b>",    "</b>",     "<i>", "</i>", "<size=", "9e9>", "</size>", "<color=#",
                            "<quad ", "size=nan", "/>",  ">",    "\n",     "中",   "，",      " ",
                            "\t",     "\xF0",     "x",   "😀",    "=",      "\0"};
    for (int round = 0; round < 3000; ++round) {
        std::string source;
        for (int i = int(random() % 30); i > 0; --i) source += pieces[random() % std::size(pieces)];
        TextSettings settings{
            .font = font.get(), .fontSize = int(random() % 30), .size = {float(random() % 90), float(random() % 90)}};
        settings.anchor = TextAnchor(random() % 9);
        settings.bestFit = random() % 8 == 0;
        settings.horizontal = HorizontalOverflow(random() % 2);
        settings.vertical = VerticalOverflow(random() % 2);
        settings.lineSpacing = float(random() % 3);
        text.Generate(source, settings);
        ASSERT_EQ(text.Vertices().size(), ToUtf16(source).size() * 4);
        ASSERT_GE(text.Lines().size(), 1u);
        for (const UiVertex& vertex : text.Vertices()) ASSERT_LT(std::abs(vertex.position.x), 1e6f) << source;
    }
}

TEST(DynamicFont, LabelsLookTheSameAfterTheTextureWasRebuilt) {
    auto font = ChineseFont();
    // A small limit makes the atlas run full early, so that it has to drop glyphs and not just
    // grow.
    font->atlasLimit = 512;
    struct Label {
        std::string source;
        int size;
        TextGenerator text;
    } labels[] = {{"Hello <b>World</b>", 20, {}}, {"天地玄黄", 32, {}}, {"<i>slanted</i> 宇宙", 16, {}}};
    auto lay = [&](Label& label) {
        label.text.Generate(label.source, {.font = font.get(), .fontSize = label.size, .size = {200, 60}});
    };
    auto picture = [&](Label& label) {
        TextPicture picture{200, 60};
        picture.Draw(label.text.Vertices(), font->Atlas());
        return picture.rgb;
    };
    std::vector<std::vector<uint8_t>> before;
    for (Label& label : labels) {
        lay(label);
        before.push_back(picture(label));
        // An all-black picture would equal any later black one, and the comparison would prove
        // nothing.
        ASSERT_NE(before.back(), std::vector<uint8_t>(200 * 60 * 3));
    }
    int notices = 0, depth = 0, deepest = 0;
    // A rebuild moves the glyphs, so the old texture coordinates of the labels point at the wrong
    // texels until they are laid again. The first notice also requests large new glyphs while it
    // is still running. The depth counter shows whether a further notice arrives inside that one
    // or waits until it has returned.
    int id = DynamicFont::AddRebuiltListener([&](DynamicFont& which) {
        EXPECT_EQ(&which, font.get());
        deepest = std::max(deepest, ++depth);
        ++notices;
        for (Label& label : labels) lay(label);
        if (notices == 1) which.Request("a notice that grows the texture again: 甲乙丙丁戊己庚辛壬癸", 60);
        --depth;
    });
    int dropped = DynamicFont::AddRebuiltListener([](DynamicFont&) { FAIL() << "was removed"; });
    DynamicFont::RemoveRebuiltListener(dropped);
    TextGenerator other;
    int emptied = 0;
    // 200 rounds of 20 new characters at size 24: some 4000 * 24 * 24 = 2.3 million pixels against
    // 262144 in an atlas of 512 by 512, so it must be emptied again and again.
    for (char32_t c = 0x4E00; c < 0x4E00 + 4000; c += 20) {
        std::u32string part;
        for (char32_t i = 0; i < 20; ++i) part += c + i;
        int count = notices;
        other.Generate(Encode(part), {.font = font.get(), .fontSize = 24, .size = {500, 100}});
        // Counts the rounds with a notice and the atlas at its full size, where room can't come
        // from growing.
        emptied += notices > count && font->Atlas().width == 512 && font->Atlas().height == 512;
        // The listener lays the labels but not this text, so Generate itself must end with valid
        // quads even when it caused the rebuild.
        for (int i = 0; i < 20; ++i) ASSERT_TRUE(DrawsGlyph(other.Vertices(), i));
        for (size_t i = 0; i < std::size(labels); ++i) ASSERT_EQ(picture(labels[i]), before[i]) << labels[i].source;
    }
    // The listener refers to local variables and is registered for all fonts, so it has to go
    // before they do.
    DynamicFont::RemoveRebuiltListener(id);
    EXPECT_GT(emptied, 5);
    // Far fewer notices than the 200 rounds: one rebuild has to make room for several of them.
    EXPECT_LT(notices, 40);
    EXPECT_EQ(deepest, 1);
}

TEST(DynamicFont, FallbacksFillGapsAndMissingCharactersAreEmpty) {
    auto latin = DynamicFont::FromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
    ASSERT_TRUE(latin) << "install fonts-dejavu-core";
    // The result is true although this font lacks the Chinese character; the gap shows in Get, as
    // a glyph with no size and no advance.
    EXPECT_TRUE(latin->Request("a中", 20));
    EXPECT_EQ(latin->Get(U'中', 20).advance, 0);
    EXPECT_EQ(latin->Get(U'中', 20).TopRight(), glm::vec2(0));
    EXPECT_GT(latin->Get(U'a', 20).Height(), 5);
    latin->SetFallbacks({ChineseFont()});
    // The character was already found missing once. New fallbacks must override that answer, and
    // the text has to be requested again because Get loads nothing by itself.
    EXPECT_TRUE(latin->Request("a中", 20));
    EXPECT_EQ(latin->Get(U'中', 20).advance, 20);
    EXPECT_EQ(latin->Get(U'文', 20).advance, 0);  // never asked for
}

TEST(UiMesh, TrianglesGoOutAndComeBack) {
    UiMesh mesh;
    UiVertex quad[4];
    // x carries the number of the corner, so the exported order can be read as digits.
    for (int i = 0; i < 4; ++i) quad[i].position.x = float(i);
    mesh.AppendQuad(quad);
    mesh.AppendQuad(quad);
    std::vector<UiVertex> triangles;
    mesh.ExportTriangles(triangles);
    std::string order;
    for (const UiVertex& vertex : triangles) order += char('0' + int(vertex.position.x));
    // Each quad becomes the triangles 0 1 2 and 2 3 0, which share the diagonal.
    EXPECT_EQ(order, "012230012230");
    mesh.ImportTriangles(triangles);
    // Corners that triangles share aren't joined again: two quads with 8 vertices come back as 12,
    // with one index each.
    EXPECT_EQ(mesh.Count(), 12);
    EXPECT_EQ(mesh.Indices().size(), 12u);
    // Indices outside the mesh are accepted: Set(99) must not fail, and Get(-1) answers with a
    // vertex at 0.
    mesh.Set(99, {});
    EXPECT_EQ(mesh.Get(-1).position.x, 0);
}
}  // namespace engine

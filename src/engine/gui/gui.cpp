/*
 * Splits a text with simple tags into spans that each have one look. `SplitTags` walks from one
 * `<` to the next and lets `ReadTag` change a copy of the current look; what is no known tag stays
 * in the text. `PlainText` joins the spans again without their looks.
 */
#include "engine/gui/gui.h"

#include "engine/base/text.h"

namespace engine {

/// What a tag says about the text behind it; false for what is no tag.
static bool ReadTag(std::string_view tag, GuiSpan& span) {
    std::string word = ToLower(tag);
    if (word == "b" || word == "/b") {
        span.bold = word == "b";
        return true;
    }
    if (word == "/color") {
        span.colored = false;
        return true;
    }
    if (!word.starts_with("color=")) return false;
    std::string_view value = std::string_view(word).substr(6);
    static constexpr std::pair<std::string_view, Color> named[] = {{"yellow", {1, 0.92f, 0.016f, 1}},
                                                                   {"red", {1, 0, 0, 1}},
                                                                   {"green", {0, 1, 0, 1}},
                                                                   {"grey", {0.5f, 0.5f, 0.5f, 1}},
                                                                   {"white", {1, 1, 1, 1}}};
    for (auto& [name, color] : named)
        if (value == name) {
            span.color = color, span.colored = true;
            return true;
        }
    if (value.size() != 7 || value[0] != '#') return false;
    float parts[3];
    for (size_t i = 0; i < 3; ++i) {
        int high = HexDigit(value[1 + i * 2]), low = HexDigit(value[2 + i * 2]);
        if (high < 0 || low < 0) return false;
        // #ff8000 gives 1, about 0.502 and 0.
        parts[i] = float(high * 16 + low) / 255;
    }
    span.color = {parts[0], parts[1], parts[2], 1}, span.colored = true;
    return true;
}

// The spans are views into `text`, so its characters must outlive them. Looks don't nest: one
// closing tag ends bold or colour however often it was opened.
std::vector<GuiSpan> SplitTags(std::string_view text) {
    std::vector<GuiSpan> spans;
    GuiSpan now;
    size_t from = 0;
    // Ends the current span before `to`; empty ones, as between two adjacent tags, are left out.
    auto close = [&](size_t to) {
        now.text = text.substr(from, to - from);
        if (!now.text.empty()) spans.push_back(now);
    };
    for (size_t at = text.find('<'); at != std::string_view::npos; at = text.find('<', at + 1)) {
        size_t end = text.find('>', at);
        if (end == std::string_view::npos) break;
        GuiSpan next = now;
        // The search goes on right behind this `<`, not behind the `>`, so in "1 < 2 <b>x" the
        // real tag is still found.
        if (!ReadTag(text.substr(at + 1, end - at - 1), next)) continue;
        close(at);
        now = next, from = end + 1, at = end;
    }
    close(text.size());
    return spans;
}
std::string PlainText(std::string_view text) {
    std::string plain;
    for (const GuiSpan& span : SplitTags(text)) plain += span.text;
    return plain;
}
}  // namespace engine

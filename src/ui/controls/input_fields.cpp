/*
 * Filters what is typed into two kinds of text box, through the `onValidateInput` hook of the base
 * class: the hook gets the present text and the new character, and gives back the character or 0
 * to refuse it. The general box tests against regular expressions, which are translated and
 * compiled once for each pattern, and remembers the text that has already passed. The quantity box
 * allows digits and holds the number at its maximum; its two step methods work on the same text.
 */
#include "ui/controls/input_fields.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "engine/base/regex.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

/// The patterns speak of 16-bit units: \uXXXX is a character, and the surrogates of \p{Cs} are every character beyond
/// them.
static const engine::Regex& RefusedCharacters(const std::string& pattern) {
    // Shared by all boxes and keyed by the pattern as it was written. References into a map stay
    // valid when more is added, so the result may be handed out.
    static std::map<std::string, engine::Regex> known;
    auto found = known.find(pattern);
    if (found != known.end()) return found->second;
    std::string own = engine::Replace(pattern, "\\p{Cs}", "[\\x{10000}-\\x{10FFFF}]");
    for (size_t at = 0; (at = own.find("\\u", at)) != std::string::npos && at + 6 <= own.size(); at += 8)
        own = own.substr(0, at) + "\\x{" + own.substr(at + 2, 4) + "}" + own.substr(at + 6);
    return known.emplace(pattern, engine::Regex(own)).first->second;
}

bool UIInputField::BEmoji(const std::string& text) const {
    for (auto& pattern : patterns)
        if (RefusedCharacters(pattern).Matches(text)) return true;
    return false;
}
/// How many characters, in bytes, two texts have in common at their start.
static size_t SameStart(const std::string& a, const std::string& b) {
    size_t same = 0, least = std::min(a.size(), b.size());
    // Compares blocks and halves the block at a mismatch: 5000 equal bytes are found as 4096 + 512
    // + 256 + 128 + 8. The loop after it steps back out of the middle of a UTF-8 character, so
    // that the rest starts with a whole one.
    for (size_t step = 4096; step > 0;) {
        if (same + step <= least && std::memcmp(&a[same], &b[same], step) == 0)
            same += step;
        else
            step /= 2;
    }
    while (same > 0 && same < a.size() && (a[same] & 0xC0) == 0x80) --same;
    return same;
}
char32_t UIInputField::MyValidateInput(const std::string& text, int, char32_t addedChar) {
    // What was looked through at the last character is clean: a pasted page must not be read once for each of its
    // letters.
    size_t same = SameStart(text, clean_);
    // Leaving out the known start works because each pattern is for a single character; one that
    // spans several could be cut in two here.
    std::string rest = text.substr(same);
    engine::AppendCodePoint(rest, addedChar);
    if (BEmoji(rest)) return 0;
    // Now equal to `text`, without the typed character, which is looked at once more with the next
    // one. After a refusal the old value stays.
    clean_.replace(same, clean_.npos, text, same);
    return addedChar;
}
void UIInputField::OnSelect(engine::EventData& data) {
    InputField::OnSelect(data);
    actionSelect();
}
void UIInputField::OnDeselect(engine::EventData& data) {
    InputField::OnDeselect(data);
    actionDeselect();
}
void UIInputField::WhenStarted() {
    InputField::WhenStarted();
    // Added behind whatever is in the list already.
    patterns.push_back("\\p{Cs}");
    patterns.push_back("[\\u2702-\\u27B0]");
    onValidateInput = [this](const std::string& text, int at, char32_t typed) {
        return MyValidateInput(text, at, typed);
    };
}
void UIInputField::WhenDestroyed() {
    actionSelect = actionDeselect = nullptr;
    InputField::WhenDestroyed();
}

// --- quantities -----------------------------------------------------------------------------------------------------

void UIItemSplitField::WhenCreated() {
    InputField::WhenCreated();
    onValidateInput = [this](const std::string& text, int at, char32_t typed) {
        return ValidateInput(text, at, typed);
    };
}
char32_t UIItemSplitField::ValidateInput(const std::string& text, int, char32_t addedChar) {
    if (addedChar < '0' || addedChar > '9') return 0;
    int64_t value;
    // The digit is tried at the end of the text. What can't be read as a number refuses it.
    if (!engine::Parse(text + char(addedChar), value)) return 0;
    // With a maximum of 20, "1" and then 5 gives 15 and passes; "2" and then 5 would give 25, so
    // the text becomes "20" and the digit itself is refused, or it would be inserted as well.
    if (value > maxValue) {
        SetText(engine::Print("{}", maxValue));
        return 0;
    }
    // No quantity starts with a zero.
    return addedChar == '0' && text.empty() ? 0 : addedChar;
}
void UIItemSplitField::Add() {
    int64_t value;
    // A text that isn't a number stays untouched, as does one already at the maximum.
    if (engine::Parse(GetText(), value) && value < maxValue) SetText(engine::Print("{}", value + 1));
}
void UIItemSplitField::Minus() {
    int64_t value;
    if (engine::Parse(GetText(), value) && value > 1) SetText(engine::Print("{}", value - 1));
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(UIInputField) {
    type.Base<engine::InputField>();
    type.Summary("A text box that takes no emoji.");
    type.States<&UIInputField::actionSelect, &UIInputField::actionDeselect>();
    type.Property<&UIInputField::KeyBoardHeight>("keyBoardHeight");
    type.Methods<&UIInputField::MyValidateInput, &UIInputField::OnSelect, &UIInputField::OnDeselect>();
}
DESCRIBE(UIItemSplitField) {
    type.Base<engine::InputField>();
    type.Summary("A quantity from 1 to a largest one.");
    type.Fields<&UIItemSplitField::maxValue>();
    type.Methods<&UIItemSplitField::Add, &UIItemSplitField::Minus>();
}

GROWS(UIInputField::patterns);

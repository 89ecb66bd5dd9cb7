/*
 * Finds forbidden words and long runs of digits and puts masks or replacements in their place. A
 * filter call converts the text to UTF-16, lets FindHits search a folded copy, and cuts the
 * original at the positions found. This works because folding never changes the length. The words
 * lie in a tree of WordNode, folded in the same way, which has to be built by InitDictionary
 * before a text is searched.
 */
#include "platform/filter_helper.h"

#include "engine/base/text.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

namespace {
bool isNum(char16_t c) {
    return c >= u'0' && c <= u'9';
}
bool isCHS(char16_t c) {
    return c >= 0x4E00 && c <= 0x9FA5;
}
bool isAlphabet(char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}
// Whatever is no ASCII digit, ASCII letter or character of the range above is a symbol: blanks,
// punctuation, kana, and each half of a surrogate pair.
bool checkSpecialSym(char16_t c) {
    return !isNum(c) && !isCHS(c) && !isAlphabet(c);
}

/// Half width and lower case, unit for unit. Letters beyond ASCII count as symbols, so their case doesn't matter.
std::u16string ToDBC(std::u16string text) {
    // The wide blank 0x3000 lies outside the shifted range and needs its own case. Lowering comes
    // last, so that wide capitals are caught as well: 0xFF21 less 0xFEE0 is 0x41, "A", and 32 more
    // is "a".
    for (char16_t& c : text) {
        if (c == 0x3000)
            c = u' ';
        else if (c >= 0xFF01 && c <= 0xFF5E)
            c = char16_t(c - 0xFEE0);
        if (c >= u'A' && c <= u'Z') c = char16_t(c + 32);
    }
    return text;
}
}  // namespace

// "ab" makes a path of two nodes below this one and marks the second. Words with the same
// beginning share its nodes, and adding a word twice changes nothing.
void WordNode::Add(std::u16string_view word) {
    WordNode* at = this;
    for (char16_t c : word) {
        // The lookup creates an empty slot for a new character, and the reference lets the next
        // line fill it in place.
        auto& next = at->node[c];
        if (!next) next = std::make_unique<WordNode>();
        at = next.get();
    }
    at->isEnd = 1;
}

// Walks the tree and passes over symbols before each step. For the word "ab" and the text "a.b"
// from 0 it returns 2, the position of the last character and not the one behind it.
int32_t WordNode::checkAndGetEndIndex(std::u16string_view text, size_t cursor) const {
    const WordNode* at = this;
    for (;; ++cursor) {
        while (cursor < text.size() && checkSpecialSym(text[cursor])) ++cursor;
        if (cursor >= text.size()) return -1;
        auto next = at->node.find(text[cursor]);
        if (next == at->node.end()) return -1;
        at = next->second.get();
        // Stops at the first marked node: with "ab" and "abc" in the tree, "abc" is hit only up to
        // its "b".
        if (at->isEnd == 1) return int32_t(cursor);
    }
}

engine::Ptr<FilterHelper> FilterHelper::Instance() {
    // Made at the first call and shared by all callers, so the dictionary needs to be filled only
    // once.
    static engine::Ptr<FilterHelper> instance = engine::Make<FilterHelper>();
    return instance;
}

void FilterHelper::InitDictionary(const std::vector<std::string>& words) {
    // An empty list counts as a first call, too: the tree then exists without words, and filtering
    // runs without an error.
    if (wordNodes) return;
    wordNodes = std::make_unique<WordNode>();
    // Folded like the texts. A word kept as "AB" would never be met in a lowered text.
    for (const std::string& word : words)
        if (auto folded = ToDBC(engine::ToUtf16(word)); !folded.empty()) wordNodes->Add(folded);
}

// The hits come in rising order and never overlap, since i jumps to the end of each. Both filters
// rely on this when they copy what lies between.
std::vector<FilterHelper::RNode> FilterHelper::FindHits(std::u16string_view folded, int32_t filterNum) const {
    if (!wordNodes) throw engine::ScriptError("the word filter has no words yet: call InitDictionary first");
    std::vector<RNode> hits;
    size_t symbolsEnd = 0;  // a word behind a row of symbols is looked for once, at the first of them
    size_t digitsEnd = 0;   // of a run that was too short
    for (size_t i = 0; i < folded.size(); ++i) {
        // Digits are tried before words, so a run that is long enough goes as a whole even if a
        // word begins in it. digitsEnd spares measuring a short run again from each of its digits.
        if (filterNum > 0 && isNum(folded[i]) && i >= digitsEnd) {
            size_t end = i + 1;
            while (end < folded.size() && isNum(folded[end])) ++end;
            digitsEnd = end;
            // With a filterNum of 1, "7" stays and "77" is a hit. The cast is sound because
            // filterNum is above 0 here.
            if (end - i >= 2 && end - i >= size_t(filterNum)) {
                hits.push_back({i, end - i, 1});
                i = end - 1;
                continue;
            }
        }
        if (checkSpecialSym(folded[i])) {
            if (i < symbolsEnd) continue;
            // The lookup passes over the row by itself, so starting at a later symbol of it would
            // bring the same answer. The hit begins at the first symbol, which is thereby masked
            // with the word.
            for (symbolsEnd = i; symbolsEnd < folded.size() && checkSpecialSym(folded[symbolsEnd]);) ++symbolsEnd;
        }
        int32_t end = wordNodes->checkAndGetEndIndex(folded, i);
        if (end < 0) continue;
        // The end is the last character itself, hence the 1. For the word "ab" in "x A.b" the
        // lookup from 1 returns 4, which makes a hit of length 4 from position 1.
        hits.push_back({i, size_t(end) - i + 1, 0});
        i = size_t(end);
    }
    return hits;
}

// Tells a missing text, which is an error, from an empty one, which the filters return as it is.
// The reference points into the caller's argument.
static const std::string& TextToFilter(const FilterHelper::Text& text) {
    if (!text) throw engine::ScriptError("there is no text to filter");
    return *text;
}

std::string FilterHelper::FilterWithChar(const Text& sourceText, const engine::Value& replaceChar, int32_t filterNum,
                                         const Text& numReplace) {
    const std::string& source = TextToFilter(sourceText);
    // Returns before FindHits, so an empty text is fine even without a dictionary.
    if (source.empty()) return {};
    // The number 42 and the text "*" give the same mask. An empty mask is an error only once a hit
    // needs it.
    std::u16string mask =
        replaceChar.IsNumber() ? std::u16string(1, char16_t(replaceChar.Int())) : engine::ToUtf16(replaceChar.Text());
    const std::u16string text = engine::ToUtf16(source);
    std::u16string result;
    size_t done = 0;
    for (const RNode& hit : FindHits(ToDBC(text), filterNum)) {
        // done is the end of the previous hit in the original text; what lies between it and this
        // hit is copied with its case and width untouched.
        result.append(text, done, hit.start - done);
        done = hit.start + hit.len;
        if (hit.type == 1 && numReplace)
            result += engine::ToUtf16(*numReplace);
        else if (mask.empty())
            throw engine::ScriptError("there is no character to mask with");
        else
            result.append(hit.len, mask[0]);
    }
    // Adds the rest behind the last hit; without hits that is the whole text.
    return engine::FromUtf16(result.append(text, done));
}

std::string FilterHelper::FilterWithStr(const Text& sourceText, const Text& replaceStr, int32_t filterNum,
                                        const Text& numReplace) {
    const std::string& source = TextToFilter(sourceText);
    if (source.empty()) return {};
    const std::u16string text = engine::ToUtf16(source);
    std::u16string result;
    size_t done = 0;
    for (const RNode& hit : FindHits(ToDBC(text), filterNum)) {
        // A word prefers replaceStr and digits prefer numReplace; each falls back on the other.
        // Both may be missing as long as nothing is hit.
        const Text& replacement =
            hit.type == 0 ? (replaceStr ? replaceStr : numReplace) : (numReplace ? numReplace : replaceStr);
        if (!replacement) throw engine::ScriptError("there is no text to put in place of a hit");
        result.append(text, done, hit.start - done) += engine::ToUtf16(*replacement);
        done = hit.start + hit.len;
    }
    return engine::FromUtf16(result.append(text, done));
}

DESCRIBE(FilterHelper) {
    type.Base<engine::Counted>();
    type.Summary("Masks forbidden words.");
    type.StaticProperty<&FilterHelper::Instance>("Instance");
    type.Methods<&FilterHelper::InitDictionary, &FilterHelper::FilterWithChar, &FilterHelper::FilterWithStr>();
}

}  // namespace ZQ::Utility

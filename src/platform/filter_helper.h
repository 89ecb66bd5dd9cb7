#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/script/value.h"

/// Masks forbidden words, and long runs of digits, in what players write.
/// Words are found whatever their case or width, and with any symbols between their characters; the shortest one wins.
/// Everything else stays as it was typed. Positions and masks count UTF-16 units: a smiley within a word is two.
/// Threads: main thread.
/// Errors: filtering before `InitDictionary`, a missing text and a missing replacement throw.
/// Example:
///     FilterHelper::Instance()->InitDictionary({"ab"});
///     FilterHelper::Instance()->FilterWithChar("x A.b", '*', 0, {});      // "x***": the blank belongs to the word, too
namespace ZQ::Utility {

class WordNode {
public:
    std::unordered_map<char16_t, std::unique_ptr<WordNode>> node;
    int32_t isEnd = 0;

    void Add(std::u16string_view word);
    /// Where the word ends that begins at the cursor or behind symbols there; -1 when none does.
    int32_t checkAndGetEndIndex(std::u16string_view text, size_t cursor) const;
};

class FilterHelper final : public engine::Counted {
public:
    using Text = std::optional<std::string>;

    static engine::Ptr<FilterHelper> Instance();
    /// Only the first call counts.
    void InitDictionary(const std::vector<std::string>& words);

    /// With `filterNum` above 0, runs of at least so many digits (and at least two) are masked, too, or replaced by
    /// `numReplace` as a whole. `replaceChar`: a text's first character, or its number.
    std::string FilterWithChar(const Text& sourceText, const engine::Value& replaceChar, int32_t filterNum,
                               const Text& numReplace);
    /// Each hit is replaced as a whole; of two replacements the missing one is taken from the other.
    std::string FilterWithStr(const Text& sourceText, const Text& replaceStr, int32_t filterNum,
                              const Text& numReplace);

private:
    struct RNode {
        size_t start, len;
        int32_t type;  // 0 a word, 1 digits
    };
    std::vector<RNode> FindHits(std::u16string_view folded, int32_t filterNum) const;

    std::unique_ptr<WordNode> wordNodes;
};

}  // namespace ZQ::Utility

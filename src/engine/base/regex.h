#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Patterns over UTF-8 texts: lazy quantifiers, groups, \w and \d of all scripts, \p{..}; a dot also matches a line
/// break. A pattern that can't be read is complained of once and matches nothing. Threads: one object, one thread at a
/// time. Example:
///     static const Regex link("<a=([^>]+)>(.*?)</a>");
///     Regex::Match match;
///     for (size_t at = 0; link.Find(text, match, at); at = match.end) Use(match.groups[1]);
namespace engine {

class Regex {
public:
    struct Match {
        size_t begin = 0, end = 0;             // bytes
        std::vector<std::string_view> groups;  // 0 is all of it; those that took no part are empty. Views of the text.
    };

    explicit Regex(const std::string& pattern);
    ~Regex();
    Regex(Regex&&) noexcept;
    Regex& operator=(Regex&&) noexcept;

    /// The first match at or behind byte `from`.
    bool Find(std::string_view text, Match& match, size_t from = 0) const;
    bool Matches(std::string_view text) const;

private:
    struct Code;
    std::unique_ptr<Code> code_;
};
}  // namespace engine

/*
 * Wraps a PCRE2 pattern: the constructor compiles it once, and Find runs it and turns the
 * resulting byte offsets into views of the text. The match data is made once and overwritten by
 * each search, which is why even the const Find must not run on two threads for one object.
 */
#include "engine/base/regex.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include "engine/base/log.h"

namespace engine {

struct Regex::Code {
    pcre2_code* code = nullptr;
    pcre2_match_data* found = nullptr;
    ~Code() {
        pcre2_match_data_free(found);
        pcre2_code_free(code);
    }
};

Regex::Regex(const std::string& pattern) : code_(std::make_unique<Code>()) {
    int error;
    PCRE2_SIZE at;
    // With PCRE2_MATCH_INVALID_UTF, broken bytes in a text match nothing instead of making the
    // whole search fail.
    uint32_t options = PCRE2_UTF | PCRE2_UCP | PCRE2_DOTALL | PCRE2_MATCH_INVALID_UTF;
    code_->code =
        pcre2_compile(reinterpret_cast<PCRE2_SPTR>(pattern.data()), pattern.size(), options, &error, &at, nullptr);
    if (!code_->code) {
        PCRE2_UCHAR text[200];
        pcre2_get_error_message(error, text, sizeof text);
        Warn("the pattern \"{}\" can't be read at byte {}: {}", pattern, at, reinterpret_cast<const char*>(text));
        return;
    }
    // The result may be ignored: without JIT code pcre2_match interprets the pattern.
    pcre2_jit_compile(code_->code, PCRE2_JIT_COMPLETE);
    code_->found = pcre2_match_data_create_from_pattern(code_->code, nullptr);
}
Regex::~Regex() = default;
Regex::Regex(Regex&&) noexcept = default;
Regex& Regex::operator=(Regex&&) noexcept = default;

bool Regex::Find(std::string_view text, Match& match, size_t from) const {
    if (!code_->code || from > text.size()) return false;
    int count = pcre2_match(code_->code, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), from, 0, code_->found,
                            nullptr);
    if (count <= 0) return false;
    const PCRE2_SIZE* places = pcre2_get_ovector_pointer(code_->found);
    match.begin = places[0], match.end = places[1];
    // count ends at the last group that took part, so the list is sized by the pattern instead:
    // "(a)|(b)" on "a" gives a count of 2 but three groups, the last one empty.
    match.groups.assign(pcre2_get_ovector_count(code_->found), {});
    for (size_t i = 0; i < size_t(count); ++i)
        if (places[2 * i] != PCRE2_UNSET)
            match.groups[i] = text.substr(places[2 * i], places[2 * i + 1] - places[2 * i]);
    return true;
}
bool Regex::Matches(std::string_view text) const {
    Match match;
    return Find(text, match);
}
}  // namespace engine

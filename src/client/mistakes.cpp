#include "client/mistakes.h"

#include <cstdio>

Mistakes::Mistakes() {
    listener_ = engine::AddLogListener([this](const engine::LogLine& line) { Hear(line); });
}
void Mistakes::Hear(const engine::LogLine& line) {
    if (line.level == engine::LogLevel::Info || known_.size() > 1000 || !known_.insert(line.text).second) return;
    std::string text = line.text;
    // The script's own line, where the text doesn't have it.
    if (size_t end = line.trace.find('\n'); line.trace.starts_with("\tcalled from "))
        text += " (" + line.trace.substr(1, end == line.trace.npos ? end : end - 1) + ")";
    if (list_.size() < most) list_.push_back(std::move(text));
}
void Mistakes::Tell() const {
    if (list_.empty()) return;
    std::fprintf(stderr, "\nWhat went wrong in this run:\n");
    for (const std::string& text : list_) std::fprintf(stderr, "  %s\n", text.c_str());
    if (known_.size() > list_.size()) std::fprintf(stderr, "  and more, see above\n");
}

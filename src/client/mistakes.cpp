#include "client/mistakes.h"

#include <regex>

#include "engine/base/files.h"
#include "engine/base/log_terminal.h"
#include "engine/base/text.h"

Mistakes::Mistakes() {
    listener_ = engine::AddLogListener([this](const engine::LogLine& line) { Hear(line); });
}
/// Build and game tell a wrong name in a file each in their own words: "dusk:4 "sky.mat"" stands for both.
static std::string KeyOf(const std::string& text) {
    static const std::regex place(R"re(^(?:[^:]*/)?([^/.: ]+)[^/: ]*:(\d+): [^"]*("[^"]+"))re");
    const std::string head = text.substr(0, 500);  // a search goes as deep as the text is long
    std::smatch found;
    if (!std::regex_search(head, found, place)) return text;
    return found.str(1) + ":" + found.str(2) + " " + found.str(3);
}

void Mistakes::Hear(const engine::LogLine& line) {
    if (line.level == engine::LogLevel::Info || known_.size() > 1000) return;
    std::string text = line.text.substr(0, line.text.find("\nstack traceback:"));
    if (text.find(" not exist, path:") != text.npos) return;  // the line beside it names the cure, too
    // One mistake may go through several hands: "The game can't start: main.lua:6: ..."
    for (const std::string& told : known_)
        if (told.size() > 15 && text.find(told) != text.npos) return;
    if (!known_.insert(KeyOf(text)).second) return;
    known_.insert(text);
    // The script's own line, where the text doesn't have it.
    if (size_t end = line.trace.find('\n'); line.trace.starts_with("\tcalled from "))
        text += " (" + line.trace.substr(1, end == line.trace.npos ? end : end - 1) + ")";
    if (list_.size() < most)
        list_.push_back(std::move(text));
    else
        more_ = true;
}
void Mistakes::Read(const std::string& file) {
    auto text = engine::ReadFile(file);
    if (!text) return;
    for (const std::string& line : engine::Split(*text, '\n'))
        if (!line.empty()) Hear({.level = engine::LogLevel::Warning, .text = line, .mainThread = true});
}
void Mistakes::Tell() const {
    if (list_.empty()) return;
    std::string all = "\nWhat went wrong in this run:";
    for (const std::string& text : list_) all += "\n  " + text;
    if (more_) all += "\n  and more, see above";
    engine::TellTerminal(engine::LogLevel::Info, all);
}

#include <cstdio>
#include <cstdlib>

#include "diagnostics/frame_report.h"
#include "engine/base/files.h"

/// framereport FILE [COUNT]: the slowest frames of a recording (engine/base/frame_samples.h) and what they were spent
/// on, five of them unless told otherwise.
int main(int count, char** words) {
    auto text = count > 1 ? engine::ReadFile(words[1]) : std::nullopt;
    if (!text) {
        std::fprintf(stderr, count > 1 ? "can't read %s\n" : "framereport FILE [COUNT]\n", count > 1 ? words[1] : "");
        return 2;
    }
    try {
        auto frames = size_t(std::max(count > 2 ? std::atoi(words[2]) : 5, 1));
        std::fputs(FrameReport(engine::Json::Parse(*text, words[1]), frames).c_str(), stdout);
    } catch (const engine::JsonError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}

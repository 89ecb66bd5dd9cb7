/*
 * Prints the ten longest frames of a JSON recording, each with up to four of its longest pieces.
 * Events named "frame" are the frames, all others are pieces, matched to frames by their start
 * time alone.
 */
#include <algorithm>
#include <cstdio>
#include <vector>

#include "engine/base/files.h"
#include "engine/base/json.h"

/// Reads what the debug window recorded (Profiler, Summary, "Enable Binary Log"): the slowest frames, and what took
/// their time.
int main(int count, char** words) {
    auto text = count == 2 ? engine::ReadFile(words[1]) : std::nullopt;
    if (!text) {
        std::fprintf(stderr,
                     "framesamples FILE\n    the ten slowest frames of a recording, each with its longest pieces\n");
        return 2;
    }
    struct Piece {
        std::string name;
        double from, length;
    };
    std::vector<Piece> frames, pieces;
    try {
        for (const auto& event : engine::Json::Parse(*text, words[1])["traceEvents"]) {
            std::string name = event["name"].Text();
            (name == "frame" ? frames : pieces).push_back({name, event["ts"].Number(), event["dur"].Number()});
        }
    } catch (const engine::JsonError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    auto longer = [](const Piece& a, const Piece& b) { return a.length > b.length; };
    std::printf("%zu frames\n", frames.size());
    std::sort(frames.begin(), frames.end(), longer);
    std::sort(pieces.begin(), pieces.end(), longer);
    // Times are in microseconds: a length of 16700 prints as 16.70 ms, a start of 2500000 as 2.500
    // s.
    for (size_t i = 0; i < std::min<size_t>(frames.size(), 10); ++i) {
        const Piece& frame = frames[i];
        std::printf("%9.2f ms at %.3f s\n", frame.length / 1000, frame.from / 1e6);
        int shown = 0;
        // Pieces are sorted, so the first four that match are the longest. A frame from 1000 with
        // length 500 takes a start of 1499, but not 1500.
        for (const Piece& piece : pieces)
            if (piece.from >= frame.from && piece.from < frame.from + frame.length && shown++ < 4)
                std::printf("%15.2f ms  %s\n", piece.length / 1000, piece.name.c_str());
    }
    return 0;
}

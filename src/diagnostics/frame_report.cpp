/*
 * Turns a trace of timed samples into a plain text report. FrameReport sorts the samples by
 * thread, and Nest rebuilds from start times and lengths alone which sample ran inside which. The
 * outermost samples named "Frame" are ranked by length, and Tell prints the slowest with their
 * parts. A second table adds up the time by name over the samples of each thread, less what lies
 * directly inside them.
 */
#include "diagnostics/frame_report.h"

#include <algorithm>
#include <map>

#include "core/utility/format.h"

namespace {
struct Timed {
    std::string name, detail;
    double start, length;  // milliseconds
    // Nest fills this and parts; parts holds places in the sorted vector, so sorting it again
    // would break them.
    double inside = 0;     // spent in samples inside it
    std::vector<size_t> parts;
};

/// Samples of one thread, each with those that lie directly inside it; the answer are the outermost ones.
std::vector<size_t> Nest(std::vector<Timed>& samples) {
    // With equal starts the longer sample comes first, so that the outer one is already open when
    // the inner one arrives.
    std::stable_sort(samples.begin(), samples.end(), [](const Timed& a, const Timed& b) {
        return a.start != b.start ? a.start < b.start : a.length > b.length;
    });
    std::vector<size_t> tops, open;
    for (size_t i = 0; i < samples.size(); ++i) {
        // Whatever ended by this start is closed. With A from 0 to 10 and B from 2 to 5, a sample
        // starting at 5 closes B and becomes a part of A.
        while (!open.empty() && samples[open.back()].start + samples[open.back()].length <= samples[i].start)
            open.pop_back();
        if (open.empty()) {
            tops.push_back(i);
        } else {
            samples[open.back()].parts.push_back(i);
            samples[open.back()].inside += samples[i].length;
        }
        open.push_back(i);
    }
    return tops;
}

std::string LineOf(const Timed& sample) {
    return ZQ::Utility::Format("{0}{1}{2}: {3:0.00} ms\n", sample.name, sample.detail.empty() ? "" : " ", sample.detail,
                               sample.length);
}
void Tell(std::string& out, const std::vector<Timed>& samples, const Timed& sample, double least, int depth) {
    out += std::string(size_t(depth) * 2, ' ') + LineOf(sample);
    // The limit stays the same at each depth, and a part below it hides its own parts too.
    for (size_t part : sample.parts)
        if (samples[part].length >= least) Tell(out, samples, samples[part], least, depth + 1);
}
}  // namespace

std::string FrameReport(const engine::Json& trace, size_t frames) {
    std::map<int64_t, std::vector<Timed>> threads;
    // Times are divided by 1000 to get milliseconds: a "ts" of 2500 becomes 2.5.
    for (const engine::Json& event : trace["traceEvents"])
        if (event["ph"].Text() == "X")
            threads[event["tid"].Int()].push_back({event["name"].Text(), event["args"]["detail"].Text(),
                                                   event["ts"].Number() / 1000, event["dur"].Number() / 1000});
    struct Frame {
        // Points into the map, whose vectors must not change once Nest has run.
        const std::vector<Timed>* thread;
        size_t place;
        double length;
    };
    std::vector<Frame> all;
    std::map<std::string, std::pair<int, double>> names;  // how often, and how long by itself
    double whole = 0;
    for (auto& [id, samples] : threads) {
        for (size_t top : Nest(samples))
            if (samples[top].name == "Frame") {
                all.push_back({&samples, top, samples[top].length});
                whole += samples[top].length;
            }
        for (const Timed& sample : samples) {
            auto& sum = names[sample.name];
            ++sum.first, sum.second += sample.length - sample.inside;
        }
    }
    using ZQ::Utility::Format;
    if (all.empty()) return "There is no frame in it.\n";
    std::string out = Format("{0} frames, {1:0.00} ms on average, {2} threads\n", all.size(),
                             whole / double(all.size()), threads.size());
    if (trace["lost"].Int() > 0) out += Format("{0} samples found no room\n", trace["lost"].Int());
    std::stable_sort(all.begin(), all.end(), [](const Frame& a, const Frame& b) { return a.length > b.length; });
    out += "\nThe slowest:\n";
    // A frame of 20 ms shows the parts that took 2 ms or more.
    for (size_t i = 0; i < std::min(frames, all.size()); ++i)
        Tell(out, *all[i].thread, (*all[i].thread)[all[i].place], all[i].length / 10, 0);

    std::vector<std::pair<std::string, std::pair<int, double>>> sums(names.begin(), names.end());
    std::stable_sort(sums.begin(), sums.end(), [](auto& a, auto& b) { return a.second.second > b.second.second; });
    out += "\nBy name, without what lies inside:\n";
    for (size_t i = 0; i < std::min<size_t>(sums.size(), 20); ++i)
        out += Format("{0}: {1:0.00} ms in {2}\n", sums[i].first, sums[i].second.second, sums[i].second.first);
    return out;
}

#include "engine/base/log.h"

#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <vector>

#include "engine/base/log_caller.h"

namespace engine {
namespace {
struct Listener {
    int id;
    std::function<void(const LogLine&)> call;
};
struct Repeated {
    int count = 0;
    std::chrono::steady_clock::time_point last;
};
// Made at first use and never destroyed: lines are still logged while the program's other statics go.
struct Stream {
    std::recursive_mutex lock;
    std::vector<std::shared_ptr<Listener>> listeners;
    int lastId = 0;
    bool console = true;
    bool telling = false;
    std::thread::id mainThread;
    std::unordered_map<size_t, Repeated> said;  // by the hash of the text
};
Stream& TheStream() {
    static Stream* stream = new Stream;
    return *stream;
}
int CountEqual(Stream& stream, const std::string& text) {
    if (stream.said.size() > 1000) stream.said.clear();
    Repeated& same = stream.said[std::hash<std::string>()(text)];
    auto now = std::chrono::steady_clock::now();
    if (same.count > 0 && now - same.last > std::chrono::seconds(2)) same.count = 0;
    same.last = now;
    return ++same.count;
}
}  // namespace

bool LogLine::IsNews() const {
    int rest = times;
    while (rest % 10 == 0) rest /= 10;
    return rest == 1;
}
std::string LogLine::Shown() const {
    return times == 1 ? text : Print("{} ({} times by now)", text, times);
}

void LogWrite(LogLevel level, std::string text, std::string trace) {
    if (trace.empty() && scriptUnderWay && (level == LogLevel::Warning || level == LogLevel::Error))
        if (std::string line = scriptUnderWay(); !line.empty() && text.find(line) == text.npos)
            trace = "\tcalled from " + line;
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    const int times = CountEqual(stream, text);
    const LogLine line{level, std::move(text), std::move(trace), OnMainThread(), times};
    if ((stream.console || stream.telling) && (level == LogLevel::Info || line.IsNews())) {
        constexpr const char* marks[] = {"", "warning: ", "error: ", "assert: ", "exception: "};
        static const bool colours = isatty(STDERR_FILENO);  // among dozens of lines what went wrong stands out
        const char* colour = !colours || level == LogLevel::Info ? ""
                             : level == LogLevel::Warning        ? "\x1b[33m"
                                                                 : "\x1b[31m";
        std::fprintf(stderr, "%s%s%s%s\n", colour, marks[int(level)],
                     level == LogLevel::Info ? line.text.c_str() : line.Shown().c_str(), *colour ? "\x1b[0m" : "");
        if (!line.trace.empty()) std::fprintf(stderr, "%s\n", line.trace.c_str());
    }
    if (stream.telling) return;
    stream.telling = true;
    struct Done {
        bool& flag;
        ~Done() { flag = false; }
    } done{stream.telling};
    auto listeners = stream.listeners;
    for (auto& listener : listeners) listener->call(line);
}

int AddLogListener(std::function<void(const LogLine&)> listener) {
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    stream.listeners.push_back(std::make_shared<Listener>(Listener{++stream.lastId, std::move(listener)}));
    return stream.lastId;
}

void RemoveLogListener(int id) {
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    std::erase_if(stream.listeners, [&](auto& listener) { return listener->id == id; });
}

void LogToConsole(bool on) {
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    stream.console = on;
}

void MarkMainThread() {
    TheStream().mainThread = std::this_thread::get_id();
}
bool OnMainThread() {
    return TheStream().mainThread == std::this_thread::get_id();
}

void EnsureFailed(const char* file, int line, const char* condition, const std::string& text) {
    std::fprintf(stderr, "%s:%d: a mistake of the client's own: %s %s\n", file, line, condition, text.c_str());
    std::abort();
}
}  // namespace engine

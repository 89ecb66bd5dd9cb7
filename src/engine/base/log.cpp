/*
 * Carries each line through `Write`, which adds the running script's place, counts equal texts,
 * prints what is worth printing and then calls the listeners. One shared stream holds the
 * listeners, the counts and the console settings, and its lock is held from counting until the
 * last listener returns. `LogToFile` moves standard error to a file and keeps the terminal apart,
 * so that `Write` can still send it chosen lines.
 */
#include "engine/base/log.h"

#include <fcntl.h>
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
#include "engine/base/log_terminal.h"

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
    // Recursive, because a listener runs while it is held and may log, add or remove listeners
    // itself.
    std::recursive_mutex lock;
    std::vector<std::shared_ptr<Listener>> listeners;
    int lastId = 0;
    bool console = true;
    bool telling = false;
    std::thread::id mainThread;
    std::FILE* terminal = nullptr;              // where standard error is a file
    std::unordered_map<size_t, Repeated> said;  // by the hash of the text
};
Stream& TheStream() {
    static Stream* stream = new Stream;
    return *stream;
}
int CountEqual(Stream& stream, const std::string& text) {
    // Bounds the memory; the price is that counts begin again at 1 after a thousand different
    // texts.
    if (stream.said.size() > 1000) stream.said.clear();
    Repeated& same = stream.said[std::hash<std::string>()(text)];
    auto now = std::chrono::steady_clock::now();
    // The pause is measured from the last equal line, not the first: one that comes each second
    // counts on, one that comes after three seconds is number 1 again.
    if (same.count > 0 && now - same.last > std::chrono::seconds(2)) same.count = 0;
    same.last = now;
    return ++same.count;
}
void Show(std::FILE* out, const LogLine& line) {
    // In the order of `LogLevel`, whose value is the index.
    constexpr const char* marks[] = {"", "warning: ", "error: ", "assert: ", "exception: "};
    const bool colours = line.level != LogLevel::Info && isatty(fileno(out));  // among dozens of lines it stands out
    const char* colour = !colours ? "" : line.level == LogLevel::Warning ? "\x1b[33m" : "\x1b[31m";
    std::fprintf(out, "%s%s%s%s\n", colour, marks[int(line.level)],
                 line.level == LogLevel::Info ? line.text.c_str() : line.Shown().c_str(), *colour ? "\x1b[0m" : "");
    if (!line.trace.empty()) std::fprintf(out, "%s\n", line.trace.c_str());
}
}  // namespace

// Strips zeros from the end: 100 becomes 1 and is news, 20 becomes 2 and isn't. `times` must not
// be 0, which would loop for ever; `CountEqual` starts at 1.
bool LogLine::IsNews() const {
    int rest = times;
    while (rest % 10 == 0) rest /= 10;
    return rest == 1;
}
std::string LogLine::Shown() const {
    return times == 1 ? text : Print("{} ({} times by now)", text, times);
}

static void Write(LogLevel level, std::string text, std::string trace, bool told) {
    // Only a warning or an error without a trace gets the script's line, and only if its text
    // doesn't name that line already.
    if (trace.empty() && scriptUnderWay && (level == LogLevel::Warning || level == LogLevel::Error))
        if (std::string line = scriptUnderWay(); !line.empty() && text.find(line) == text.npos)
            trace = "\tcalled from " + line;
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    const int times = CountEqual(stream, text);
    const LogLine line{level, std::move(text), std::move(trace), OnMainThread(), times};
    // While listeners run, a line is printed even with the console off, since no listener will get
    // it.
    if ((stream.console || stream.telling) && (level == LogLevel::Info || line.IsNews())) {
        Show(stderr, line);
        if (stream.terminal && told) Show(stream.terminal, line);
    }
    if (stream.telling) return;
    stream.telling = true;
    // Clears the flag also when a listener throws; left set, it would keep later lines from the
    // listeners.
    struct Done {
        bool& flag;
        ~Done() { flag = false; }
    } done{stream.telling};
    // A copy, as a listener may change the list during its call. One removed meanwhile still gets
    // this line, one added hears from the next.
    auto listeners = stream.listeners;
    for (auto& listener : listeners) listener->call(line);
}

void LogWrite(LogLevel level, std::string text, std::string trace) {
    Write(level, std::move(text), std::move(trace), level != LogLevel::Info);
}
void TellTerminal(LogLevel level, std::string text) {
    Write(level, std::move(text), {}, true);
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

bool LogToFile(const std::string& file) {
    Stream& stream = TheStream();
    std::lock_guard guard(stream.lock);
    // Undoes an earlier redirection first, so that what is saved below is the terminal and not the
    // previous file.
    if (stream.terminal) {
        dup2(fileno(stream.terminal), STDERR_FILENO);
        std::fclose(stream.terminal);
        stream.terminal = nullptr;
    }
    if (file.empty()) return true;
    const int opened = open(file.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    if (opened < 0) return false;
    // The copy gets a number from 3 up, clear of the standard streams, and isn't passed on to
    // programs that are started.
    stream.terminal = fdopen(fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, 3), "w");
    if (stream.terminal) setvbuf(stream.terminal, nullptr, _IOLBF, 0), dup2(opened, STDERR_FILENO);
    close(opened);
    return stream.terminal;
}

void MarkMainThread() {
    // Until this is called `OnMainThread` is false everywhere, since a default id equals no
    // running thread's.
    TheStream().mainThread = std::this_thread::get_id();
}
bool OnMainThread() {
    return TheStream().mainThread == std::this_thread::get_id();
}

// Takes no lock and calls no listener, so it works even when the failure happens inside `Write`.
void EnsureFailed(const char* file, int line, const char* condition, const std::string& text) {
    for (std::FILE* out : {stderr, TheStream().terminal})
        if (out)
            std::fprintf(out, "%s:%d: a mistake of the client's own: %s %s\n", file, line, condition, text.c_str());
    std::abort();
}
}  // namespace engine

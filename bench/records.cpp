// What a line in the run's log file costs, beside one write() of the same text. Prints one run.
#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

#include "diagnostics/output_log_file.h"
#include "engine/base/files.h"
#include "engine/scene/world.h"
#include "measure.h"

int main() {
    // An array and not a pointer to the literal, since mkdtemp writes the name it chose over the
    // X's.
    char folder[] = "/tmp/records-XXXXXX";
    if (!mkdtemp(folder)) return 1;
    engine::MarkMainThread();
    engine::LogToConsole(false);
    engine::TheFolders() = {folder, folder, folder};
    {
        engine::World world;
        OutputLogFile::SetRecordLogFile(true);
        // Equal lines that follow one another would be left out.
        auto line = [](const char* file) {
            return engine::LogLine{engine::LogLevel::Info,
                                   std::string("热更记录 lua update success, file = features/") + file + ".lua, 72054",
                                   "", true};
        };
        // Two texts of equal length that take turns, so that none equals the one before it and one
        // `text` can stand for both in the plain writes.
        const engine::LogLine both[]{line("98_news"), line("12_talk")};
        const std::string text = "[01/01/2027 04:05:06] [Log] : " + both[0].text + "\n";
        const int file = open((std::string(folder) + "/plain.log").c_str(), O_WRONLY | O_APPEND | O_CREAT, 0644);
        constexpr int lines = 2000;
        // Both sides write `lines` lines a round; the division below gives the time of one.
        auto [ours, plain] = bench::Best(
            50,
            [&] {
                for (int i = 0; i < lines; ++i) OutputLogFile::OutputLog(both[i % 2]);
            },
            [&] {
                // Gives up the round at the first failed write.
                for (int i = 0; i < lines; ++i)
                    if (write(file, text.data(), text.size()) < 0) return;
            });
        close(file);
        std::printf("a line in the log file: %.0f ns; one write() of it %.0f ns\n", ours / lines * 1e9,
                    plain / lines * 1e9);
        bench::Verdict("a line in the log file", ours / plain, 1.3);
        // Recording stops and the world goes out of scope before the folder is removed.
        OutputLogFile::SetRecordLogFile(false);
    }
    std::filesystem::remove_all(folder);
}

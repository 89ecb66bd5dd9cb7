#pragma once
#include <string>

#include "engine/base/log.h"
#include "engine/scene/routine.h"

/// Copies the run's log into a text file, a line at a time: each is in the file when the logging call returns, so that
/// a killed game leaves all of it. The lines go into a temporary file until the scripts tell whether players' logs are
/// wanted (the message "enableLogUpload"); it becomes the day's current file then, and the one before it the last.
/// Only what the main thread logs is written, without warnings. Of a line that follows itself again and again the first
/// ten stand there, then the 100th, the 1,000th...
/// Uploads go to {"logs": {"address": "https://..."}} of the package's settings.
/// Threads: main thread. Errors: a file that can't be opened or written switches the recording off, with one log line.
/// Example:
///     OutputLogFile::SetRecordLogFile(true);
///     OutputLogFile::instance()->StartUploadFile(OutputLogFile::current);
class OutputLogFile final : public engine::Counted {
public:
    static constexpr int last = 1, current = 2;  // kinds of files

    static inline std::string playerGBID = "unknown";
    static inline std::string url;  // the settings' address when empty

    static engine::Ptr<OutputLogFile> instance();
    ~OutputLogFile() override { SetRecordLogFile(false); }

    static bool recordLogFile() { return isRecord; }
    static void SetRecordLogFile(bool record);
    /// The scripts have decided.
    static void TempToCurrent();
    static void OutputLog(const engine::LogLine& line);
    /// Empty for a kind that there isn't.
    static std::string GetName(int type);

    void StartUploadFile(int type);
    engine::Routine UploadFile(int type);

private:
    friend struct OutputLogFileTest;
    static bool Start();
    static void Stop();
    static inline bool isRecord = false, isTemp = true;
    static inline int file = -1, hook_ = 0;
    static inline std::string lastLine_;  // without its time
    static inline int times_ = 0;         // it followed itself so often
};

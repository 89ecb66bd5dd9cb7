#pragma once
#include <string>

/// What the system tells about the phone and the installed game: from the phone's file (see phone.h), else defaults.
/// With "installs": true in that file the device installs newer packages of the game, when a player wants them.
///     {"model": "linux-phone", "name": "phone", "system": "...", "id": "...", "platform": "android", "version":
///     "1.0.0"}
/// Threads: main thread.
namespace engine {

enum class Platform { Android, IPhone, Mac, Other };

struct Device {
    static std::string Model();
    static std::string Name();
    static std::string System();
    /// The same in every run: made at random once and kept in the preferences, unless the file gives one.
    static std::string Id();
    /// Keeps an id that was read before all preferences went.
    static void KeepId(const std::string& id);
    static engine::Platform Platform();
    /// Megabytes of memory: "memory" in the file, else the machine's.
    static int MemorySize();
    /// The version of the installed application: `packageVersion`, unless the file gives another.
    static std::string ApplicationVersion();
    static inline std::string packageVersion = "1.0.0";  // set at the start
    static bool CanInstall();
    /// What the system knows the application by: "com.example.town".
    static std::string ApplicationId();
};
}  // namespace engine

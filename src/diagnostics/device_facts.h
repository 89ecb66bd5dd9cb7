#pragma once
#include <string>
#include <vector>

namespace engine {
class World;
}

/// What the debug panels tell about the device and the game, beside what engine::Device knows.
/// What the system doesn't tell is an empty text or 0. Threads: main thread.
struct DeviceFacts {
    static constexpr const char* engineVersion = "1.0";
    /// {"product": {"name": "...", "company": "..."}} of the package's settings.
    static std::string ProductName();
    static std::string CompanyName();

    static const char* Kind();  // "Handheld" or "Desktop"
    static int ProcessorCount();
    /// What takes a question to the phone or the system: at most 5 seconds old.
    struct Answers {
        explicit Answers(engine::World&) {}
        std::string processor;
        int megahertz = 0;   // 0: not told
        float battery = -1;  // 0 to 1; -1: none
        bool mayLocate = false, locating = false;
        double time = -1;
    };
    static const Answers& Asked();
    static void AskAgain();  // after a change

    // --- graphics: the driver's own words ---
    static std::string GraphicsName();
    static std::string GraphicsVendor();
    static std::string GraphicsVersion();
    static std::string GraphicsType();  // "OpenGLES3"
    static int GraphicsLevel();         // 32 for version 3.2; 0 without a driver
    /// Megabytes: "graphicsMemory" in the phone's file, as no driver tells it.
    static int GraphicsMemory();
    static bool HasGraphicsExtension(const std::string& name);
    static int GraphicsLimit(unsigned what);  // by its number in OpenGL

    static std::string PlatformName();
    static int RefreshRate();  // of the display; 60 without a window
    /// What the display can show: "1920 x 1080 @ 60Hz; 1280 x 720 @ 60Hz". Nothing without a window.
    static std::string Resolutions();
    static std::string SleepTimeout();
    static bool IsCursorVisible();
    static const char* CursorLock();
    static int SwapInterval();  // frames of the display that a picture waits for at least
    static bool HasTouchScreen();
    static bool HasSoundCard();
    static bool IsWriting();   // the system's input method is on
    static float ScreenDpi();  // "dpi" in the phone's file
    /// Scenes that the package can start with, by name.
    static std::vector<std::string> SceneNames();
    /// A number of the phone's compass, accelerometer or gyroscope, see phone.h.
    static bool HasSensor(const char* name);
    static inline bool compassEnabled = false;
    static float Heading();  // degrees from the north
    static bool IsFullScreen();
    /// Nothing without a window.
    static void SetFullScreen(bool on);
};

/// Game time at which the newest scene was loaded. Made before the first one, so that it hears of each.
struct LevelClock {
    explicit LevelClock(engine::World& world);
    double loaded = 0;
};

/// The scripts' levels of picture quality (the table "zq.quality"), the lowest one first.
struct QualityLevels {
    static std::vector<std::string> Names();
    static int Current();  // -1: the game has none
    /// Nothing for one that there isn't, and for the present one.
    static void Set(int level, bool applyExpensiveChanges);
};

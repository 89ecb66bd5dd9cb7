#pragma once
#include <string>
#include <vector>

/// What the debug panels tell about the device and the game, beside what engine::Device knows.
/// What the system doesn't tell is an empty text or 0. Threads: main thread.
struct DeviceFacts {
    static constexpr const char* engineVersion = "1.0";
    /// {"product": {"name": "...", "company": "..."}} of the package's settings.
    static std::string ProductName();
    static std::string CompanyName();

    static std::string ProcessorType();
    static int ProcessorCount();

    // --- graphics: the driver's own words ---
    static std::string GraphicsName();
    static std::string GraphicsVendor();
    static std::string GraphicsVersion();
    /// Megabytes: "graphicsMemory" in the phone's file, as no driver tells it.
    static int GraphicsMemory();
    static bool HasGraphicsExtension(const std::string& name);
    static int GraphicsLimit(unsigned what);  // by its number in OpenGL

    static std::string PlatformName();
    static int RefreshRate();  // of the display; 60 without a window
    static float ScreenDpi();  // "dpi" in the phone's file
    /// Scenes that the package can start with.
    static int SceneCount();
    /// The phone's compass: "heading" in its file, in degrees from the north.
    static inline bool compassEnabled = false;
    static float Heading();
    static bool IsFullScreen();
    /// Nothing without a window.
    static void SetFullScreen(bool on);
};

/// The scripts' levels of picture quality (the table "zq.quality"), the lowest one first.
struct QualityLevels {
    static std::vector<std::string> Names();
    static int Current();  // -1: none was chosen yet
    /// Nothing for one that there isn't, and for the present one.
    static void Set(int level, bool applyExpensiveChanges);
};

#pragma once
#include <string>
#include <vector>

#include "engine/base/log.h"
#include "engine/gui/gui_layer.h"
#include "engine/scene/component.h"

/// A debugger in one window, for scenes that put it on an object: a log with filters, memory, the device, the screen,
/// the picture's quality, the program. Shrunk it shows the frame rate and the memory in use, yellow and red when
/// something is wrong. It needs nothing of the debug window (debug_tool.h).
/// While `AllowDebugging` is off nothing listens or draws. Threads: main thread.
/// Example: {"type": "DebuggerWin", "AllowDebugging": true} in a scene.
class DebuggerWin final : public engine::Component {
public:
    enum class DebugType { Console, Memory, System, Screen, Quality, Environment };
    struct LogData {
        std::string time, type, message, stackTrace;
    };

    bool AllowDebugging = false;
    int MaxShowCount = 20;  // of the log, the last ones
    bool Collapse = false;  // leaves out lines that repeat the one before

    void LogHandler(const engine::LogLine& line);
    void Draw(engine::Gui& gui);

    void WhenStarted() override { Attend(AllowDebugging); }
    void EachFrame(float seconds) override;
    void WhenDestroyed() override { Attend(false); }

private:
    void Attend(bool on);  // to the log and the screen
    void ExpansionGUIWindow(engine::Gui& gui);
    void ShrinkGUIWindow(engine::Gui& gui);
    void DrawConsole(engine::Gui& gui);
    void DrawMemory(engine::Gui& gui);
    void DrawSystem(engine::Gui& gui);
    void DrawScreen(engine::Gui& gui);
    void DrawQuality(engine::Gui& gui);
    void DrawEnvironment(engine::Gui& gui);
    void showLogInfo(engine::Gui& gui);
    void Clear();

    DebugType _debugType = DebugType::Console;
    std::vector<LogData> _logInformations;
    std::vector<size_t> _showLogInfoList;  // places in it: what the filters leave
    int _currentLogIndex = -1;             // a place in `_showLogInfoList`
    struct Kind {
        const char* type;
        int count = 0;
        bool shown = true;
    };
    Kind kinds_[4] = {{"Info"}, {"Warning"}, {"Error"}, {"Fatal"}};
    engine::vec2 _scrollLogView{0}, _scrollCurrentLogView{0}, _scrollSystemView{0};
    bool _expansion = false;
    engine::Rect _windowRect{20, 20, 320, 250};
    int _fps = 0, _midFps = 24, _lowFps = 18;
    engine::Color _fpsColor{1, 1, 1, 1}, _memColor{1, 1, 1, 1};
    int _frameNumber = 0;
    double _lastShowFPSTime = 0;
    float _luaMemory = 0, _cMemory = 0;  // megabytes
    int hook_ = 0, drawing_ = 0;
};

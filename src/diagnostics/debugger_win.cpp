/*
 * Collects log lines, frame rate and memory use for one component and draws them as a small or a
 * full-size window. EachFrame attaches or detaches the log listener and the drawing callback
 * through Attend, then refreshes the figures and colours. Log lines arrive through LogHandler, and
 * Draw shows either the shrunk view or the tab chosen in _debugType. The console tab rebuilds its
 * filtered list of indices into the log on each draw, and the selected line is a place in that
 * list, not in the log.
 */
#include "diagnostics/debugger_win.h"

#include <ctime>

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/format.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/device_facts.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/game_manager.h"

using engine::Color;
using engine::Gui;
using ZQ::Utility::Format;

static const Color plainText{1, 1, 1, 1}, yellowText{1, 0.92f, 0.016f, 1}, redText{1, 0, 0, 1},
    offText{0.5f, 0.5f, 0.5f, 1};

static Color ColorOfLog(const std::string& type) {
    return type == "Fatal" || type == "Error" ? redText : type == "Warning" ? yellowText : plainText;
}
// WallClock is divided by 1000 because time_t counts whole seconds. The text is eight characters
// and a terminator, as in "09:05:07", which fits the buffer.
static std::string TimeOfDay() {
    std::time_t now = std::time_t(engine::WallClock() / 1000);
    std::tm parts{};
    char text[16];
    std::strftime(text, sizeof text, "%H:%M:%S", localtime_r(&now, &parts));
    return text;
}

// hook_ doubles as the "attached" flag, so calling this every frame with the same value changes
// nothing. Both callbacks capture this, which is why they must be removed before the component
// goes away; WhenDestroyed does so.
void DebuggerWin::Attend(bool on) {
    if (on == (hook_ != 0)) return;
    if (on) {
        _lastShowFPSTime = GetWorld().clock.realTime;
        hook_ = engine::AddLogListener([this](const engine::LogLine& line) {
            // Lines from other threads are dropped, because LogHandler changes the log and the
            // counters without a lock while the main thread draws them.
            if (line.mainThread) LogHandler(line);
        });
        drawing_ = GetWorld().Get<engine::GuiLayer>().Add([this](Gui& gui) {
            if (ActiveAndEnabled()) Draw(gui);
        });
    } else {
        engine::RemoveLogListener(hook_);
        GetWorld().Get<engine::GuiLayer>().Remove(drawing_);
        hook_ = drawing_ = 0;
    }
}

void DebuggerWin::LogHandler(const engine::LogLine& line) {
    // Messages with this text are neither stored nor counted, so they don't change the memory
    // colour either. The text is lowered first, so the phrase to look for must be in lower case.
    if (engine::ToLower(line.text).find("sending message header failed") != std::string::npos) return;
    // Indexed by the log level's number, so its order must follow that enum. An exception has
    // level 4 and lands in kind 2, "Error"; an assertion has level 3 and lands in "Fatal".
    static constexpr int kindOf[] = {0, 1, 2, 3, 2};  // info, warning, error, assertion, exception
    Kind& kind = kinds_[kindOf[int(line.level)]];
    ++kind.count;
    _logInformations.push_back({TimeOfDay(), kind.type, line.text, line.trace});
    // Errors are tested after warnings so that red wins over yellow. The counts last until Clear,
    // and so does the colour.
    if (kinds_[1].count > 0) _memColor = yellowText;
    if (kinds_[2].count > 0) _memColor = redText;
}

void DebuggerWin::EachFrame(float) {
    // Asked each frame so that switching AllowDebugging while the scene runs takes effect without
    // a restart of the component.
    Attend(AllowDebugging);
    if (!AllowDebugging) return;
    ++_frameNumber;
    double now = GetWorld().clock.realTime, passed = now - _lastShowFPSTime;
    // The rate is an average over at least one second, which also keeps the divisor away from
    // zero: 45 frames in 1.5 seconds give 30. Until the first interval ends _fps is 0.
    if (passed >= 1) {
        _fps = int(_frameNumber / passed);
        _frameNumber = 0;
        _lastShowFPSTime = now;
    }
    auto* game = ZQ::AppFacade::gameManager();
    _luaMemory = game ? float(game->GetLuaMemory() / 1024) / 1024 : 0;
    _cMemory = float(DebugToolUtil::HeapUsed()) / 1e6f;
    // With the limits 18 and 24, a rate of 17 is red, 18 to 23 is yellow and 24 is plain. The
    // lower limit has to be tested first, since a rate below it is below the other one too.
    _fpsColor = _fps < _lowFps ? redText : _fps < _midFps ? yellowText : plainText;
}

void DebuggerWin::Draw(Gui& gui) {
    if (!AllowDebugging) return;
    auto window = gui.Window("DebuggerWin", _windowRect, "DEBUGGER");
    gui.DragStrip(20);
    _expansion ? ExpansionGUIWindow(gui) : ShrinkGUIWindow(gui);
}

static bool TintedButton(Gui& gui, Color color, const std::string& text, float height) {
    // The tint lasts as long as this local object, so it ends with the button and doesn't colour
    // what is drawn next.
    auto tint = gui.Tint(color);
    return gui.Button(text, height);
}
void DebuggerWin::ShrinkGUIWindow(Gui& gui) {
    auto size = gui.FontSize(35);
    {
        auto row = gui.Row({160});
        // Pressing it only sets the state for the next Draw; the rest of the shrunk view is still
        // drawn in this pass.
        if (TintedButton(gui, _fpsColor, Format("FPS:{0}", _fps), 60)) {
            _expansion = true;
            _windowRect.width = gui.Size().x, _windowRect.height = gui.Size().y;
        }
    }
    // These are buttons only for their looks: the result of pressing them is ignored.
    for (const std::string& text : {Format("LuaMem:{0}", _luaMemory), Format("ManagedMem:{0}", _cMemory)}) {
        auto row = gui.Row({300});
        TintedButton(gui, _memColor, text, 60);
    }
}

void DebuggerWin::ExpansionGUIWindow(Gui& gui) {
    static constexpr const char* tabs[] = {"Console", "Memory", "System", "Screen", "Quality", "Environment"};
    // Both tables are indexed by DebugType, so captions, methods and enum values must keep the
    // same order and number.
    static constexpr void (DebuggerWin::*draw[])(Gui&) = {&DebuggerWin::DrawConsole, &DebuggerWin::DrawMemory,
                                                          &DebuggerWin::DrawSystem,  &DebuggerWin::DrawScreen,
                                                          &DebuggerWin::DrawQuality, &DebuggerWin::DrawEnvironment};
    auto size = gui.FontSize(gui.Size().x < 1000 ? 20 : 35);  // seven captions side by side
    {
        // One column more than there are tabs, for the frame rate button that shrinks the window
        // again.
        auto row = gui.Row(std::vector<float>(std::size(tabs) + 1, Gui::rest));
        if (TintedButton(gui, _fpsColor, Format("FPS:{0}", _fps), 40)) {
            _expansion = false;
            // The same size as _windowRect has at the start; the position stays where the window
            // was dragged.
            _windowRect.width = 320, _windowRect.height = 250;
        }
        for (int i = 0; i < int(std::size(tabs)); ++i)
            if (TintedButton(gui, int(_debugType) == i ? plainText : offText, tabs[i], 40)) _debugType = DebugType(i);
    }
    // Picked after the tab buttons, so a tab pressed in this pass is drawn in this pass.
    const auto page = draw[int(_debugType)];
    (this->*page)(gui);
}

// --- the log --------------------------------------------------------------------------------------------------------

void DebuggerWin::Clear() {
    _logInformations.clear();
    _showLogInfoList.clear();
    for (Kind& kind : kinds_) kind.count = 0;
    // The place refers to the list just emptied, so it is reset with it.
    _currentLogIndex = -1;
    _fpsColor = _memColor = plainText;
}

void DebuggerWin::DrawConsole(Gui& gui) {
    auto size = gui.FontSize(16);  // as high as check boxes are
    {
        auto row = gui.Row(std::vector<float>(5, Gui::rest));
        if (gui.Button("Clear")) Clear();
        for (Kind& kind : kinds_) {
            auto tint = gui.Tint(kind.shown ? plainText : offText);
            kind.shown = gui.Toggle(Format("{0} [{1}]", kind.type, kind.count), kind.shown);
        }
    }
    // Rebuilt after the check boxes, so a changed filter counts at once. It keeps indices rather
    // than pointers, because the log may move its entries in memory as it grows.
    _showLogInfoList.clear();
    for (size_t i = 0; i < _logInformations.size(); ++i) {
        const LogData& entry = _logInformations[i];
        // Compares with the neighbour in the whole log, hidden or not, and by message only.
        // Messages A, A, B, A leave the places 0, 2 and 3.
        if (Collapse && i > 0 && entry.message == _logInformations[i - 1].message) continue;
        for (const Kind& kind : kinds_)
            if (kind.shown && entry.type == kind.type) _showLogInfoList.push_back(i);
    }
    {
        auto list = gui.Scroll("log", _scrollLogView, 280, true);
        showLogInfo(gui);
    }
    auto detail = gui.Scroll("entry", _scrollCurrentLogView, 160, true);
    // A changed filter can make the list shorter than the selected place, so the range is checked
    // on every draw before the entry is read.
    if (_currentLogIndex < 0 || size_t(_currentLogIndex) >= _showLogInfoList.size()) return;
    const LogData& entry = _logInformations[_showLogInfoList[size_t(_currentLogIndex)]];
    auto color = gui.TextColor(ColorOfLog(entry.type));
    gui.Label(entry.message + "\r\n\r\n" + entry.stackTrace);
}

void DebuggerWin::showLogInfo(Gui& gui) {
    const int count = int(_showLogInfoList.size());
    // Only the drawing is limited, not the log: with 50 entries left by the filters and
    // MaxShowCount 20, rows 30 to 49 are drawn.
    for (int i = std::max(0, count - MaxShowCount); i < count; ++i) {
        const LogData& entry = _logInformations[_showLogInfoList[size_t(i)]];
        auto row = gui.Row({30, 140, 150, Gui::rest});
        // Works like a radio button: ticking a row moves the selection there, and unticking the
        // selected row leaves it selected.
        if (gui.Toggle("", i == _currentLogIndex)) _currentLogIndex = i;
        auto color = gui.TextColor(ColorOfLog(entry.type));
        gui.Label("[" + entry.type + "] ");
        gui.Label("[" + entry.time + "] ");
        gui.Label(entry.message);
    }
}

// --- the other tabs -------------------------------------------------------------------------------------------------

void DebuggerWin::DrawMemory(Gui& gui) {
    gui.Label("Memory Information");
    const int64_t reserved = DebugToolUtil::HeapSize(), used = DebugToolUtil::HeapUsed();
    // Megabytes of 1000000 bytes, as in _cMemory, cut to whole numbers.
    auto whole = [](int64_t bytes) { return bytes / 1000000; };
    {
        auto box = gui.Box();
        gui.Label(Format("托管总内存：{0}MB", whole(reserved)));
        gui.Label(Format("托管已占用内存：{0}MB", _cMemory));
        gui.Label(Format("Lua已占用内存：{0}MB", _luaMemory));
        gui.Label(Format("空闲中内存：{0}MB", whole(reserved - used)));
        gui.Label(Format("总托管堆内存：{0}MB", whole(reserved)));
        gui.Label(Format("已占用托管堆内存：{0}MB", whole(used)));
    }
    if (gui.Button("卸载未使用的资源", 40)) Framework::ResourceManager::ClearMemory();
    if (gui.Button("使用GC垃圾回收", 40)) DebugToolUtil::TrimHeap();
}

void DebuggerWin::DrawSystem(Gui& gui) {
    using engine::Device;
    using Facts = DeviceFacts;
    gui.Label("System Information");
    auto list = gui.Scroll("system", _scrollSystemView, 0, true);
    gui.Label("操作系统：" + Device::System());
    gui.Label(Format("系统内存：{0}MB", Device::MemorySize()));
    gui.Label("处理器：" + Facts::Asked().processor);
    gui.Label(Format("处理器数量：{0}", Facts::ProcessorCount()));
    gui.Label("显卡：" + Facts::GraphicsName());
    gui.Label("显卡类型：" + Facts::GraphicsType());
    gui.Label(Format("显存：{0}MB", Facts::GraphicsMemory()));
    gui.Label("显卡标识：0");
    gui.Label("显卡供应商：" + Facts::GraphicsVendor());
    gui.Label("显卡供应商标识码：0");
    gui.Label("设备模式：" + Device::Model());
    gui.Label("设备名称：" + Device::Name());
    gui.Label(Format("设备类型：{0}", Facts::Kind()));
    gui.Label("设备标识：" + Device::Id());
}

void DebuggerWin::DrawScreen(Gui& gui) {
    gui.Label("Screen Information");
    {
        auto& graphics = engine::Graphics::Current();
        auto box = gui.Box();
        gui.Label(Format("DPI：{0}", DeviceFacts::ScreenDpi()));
        gui.Label(Format("分辨率：{0} x {1}", graphics.Width(), graphics.Height()));
    }
    if (gui.Button("全屏", 40)) DeviceFacts::SetFullScreen(!DeviceFacts::IsFullScreen());
}

void DebuggerWin::DrawQuality(Gui& gui) {
    gui.Label("Quality Information");
    const std::vector<std::string> names = QualityLevels::Names();
    const int level = QualityLevels::Current(), last = int(names.size()) - 1;
    {
        auto box = gui.Box();
        // The lowest level is tested first, so a single level is marked as lowest. A level of -1
        // means unknown and prints nothing.
        const char* end = level == 0 ? " [最低]" : level == last ? " [最高]" : "";
        gui.Label(Format("图形质量：{0}{1}", level < 0 ? "" : names[size_t(level)], level < 0 ? "" : end));
    }
    // An unknown level is treated as the finest. With four levels the buttons then ask for 2 or 4,
    // and QualityLevels::Set ignores 4 as out of range.
    const int from = level < 0 ? last : level;
    if (gui.Button("降低一级图形质量", 40)) QualityLevels::Set(from - 1, true);
    if (gui.Button("提升一级图形质量", 40)) QualityLevels::Set(from + 1, true);
}

void DebuggerWin::DrawEnvironment(Gui& gui) {
    gui.Label("Environment Information");
    {
        auto box = gui.Box();
        gui.Label("项目名称：" + DeviceFacts::ProductName());
        gui.Label("项目版本：" + engine::Device::ApplicationVersion());
        gui.Label(Format("引擎版本：{0}", DeviceFacts::engineVersion));
        gui.Label("公司名称：" + DeviceFacts::CompanyName());
    }
    if (gui.Button("退出程序", 40)) GetWorld().Quit();
}

DESCRIBE(DebuggerWin) {
    type.Base<engine::Component>();
    type.Summary("A debugger in one window: log, memory, device, screen, quality.");
    type.Fields<&DebuggerWin::AllowDebugging, &DebuggerWin::MaxShowCount, &DebuggerWin::Collapse>();
}

GROWS(DebuggerWin::_logInformations);
GROWS(DebuggerWin::_showLogInfoList);

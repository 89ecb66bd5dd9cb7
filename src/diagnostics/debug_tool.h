#pragma once
#include <memory>
#include <string>

#include "core/utility/component_singleton.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/player_prefs_value.h"
#include "engine/ui/event_system.h"

/// The developers' window over the running game: an icon with the frame rate, red or yellow after errors or warnings,
/// that opens into a tree of panels (debug_panel.h). It is there for who plays on a debug server, see
/// `UIManager::SetShowLog`. Open, it keeps the fingers for itself; as an icon, the game goes on under it.
/// Threads: main thread.
/// Example:
///     DebugTool::SetVisible(true);
///     DebugTool::instance()->SetMinimize(false);
class DebugConsolePanel;

/// Frames a second, counted over an interval.
class FPSCounter {
public:
    explicit FPSCounter(float interval) : m_Interval(interval) {}
    void Update(float seconds);
    float FPS() const { return m_FPS; }
    float minFPS() const { return m_MinFPS; }  // by the longest frame

private:
    float m_Interval, m_Time = 0;
    int m_Count = 0;
    float m_FPS = 0, m_MaxTime = 0, m_MinFPS = 0;
};

class DebugTool final : public Framework::ComponentSingleton<DebugTool> {
public:
    static constexpr float DEFAULT_ICON_X = 10, DEFAULT_ICON_Y = 10, ICON_LINE_HEIGHT = 20, WINDOW_HEIGHT = 720;
    static constexpr float DRAG_HEIGHT = 25;
    /// Whether it shows itself when it is made: `Auto` does so in debug builds only.
    enum class ShowType { Auto = 0, Show = 1, Hide = 2 };
    ShowType show = ShowType::Auto;

    DebugTool();
    ~DebugTool() override;

    static bool visible();
    static void SetVisible(bool visible);
    static bool isOpen();
    bool minimize() const { return m_Minimize; }
    void SetMinimize(bool minimize);
    DebugPanel* AddPanel(const std::string& path, std::unique_ptr<DebugPanel> panel);
    DebugPanelRoot& root() { return *m_Root; }

    /// In units of the window, of which the screen is 720 high.
    engine::Rect iconRect() const;
    void SetIconRect(const engine::Rect& rect);
    engine::Rect windowRect() const;
    float windowScale() const;
    float iconButtonHeight() const;
    std::string IconText() const;

    /// None until it was shown for the first time.
    struct Settings {
        PlayerPrefsFloat iconX{"DebugWindow.iconX", DEFAULT_ICON_X}, iconY{"DebugWindow.iconY", DEFAULT_ICON_Y};
        PlayerPrefsBool showFPS{"DebugWindow.showFPS", true}, showManaged{"DebugWindow.showManaged", false},
            showNative{"DebugWindow.showNative", false}, showLua{"DebugWindow.showLua", false};
    };
    Settings* settings() const { return settings_.get(); }

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;
    void Draw(engine::Gui& gui);

private:
    void Init();
    void InitPanels();
    void RefreshInput();
    void DrawIcon(engine::Gui& gui);

    std::unique_ptr<Settings> settings_;
    std::unique_ptr<DebugPanelRoot> m_Root;
    DebugConsolePanel* m_Console = nullptr;
    std::vector<engine::Ref<engine::EventSystem>> silenced_;  // while it is open
    FPSCounter m_FPSConter{1};
    bool m_Minimize = true, m_Inited = false;
    int drawing_ = 0;
    mutable int64_t native_ = 0;  // counted once a second
    mutable double nativeTime_ = -1;
};

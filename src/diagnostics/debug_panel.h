#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/gui/gui.h"

/// The panels of the debug window (debug_tool.h): a tree, whose groups have a toolbar and show one child at a time.
/// Hidden, none of a panel's code runs, but for what it asked to hear in `OnPanelEnable`.
/// A new panel has its line in `DebugTool::InitPanels`, and registers its class in its source file:
///
///     class DebugCounterPanel final : public DebugScrollPanel {
///         void DrawContent(engine::Gui& gui) override { DrawItem(gui, "Monsters", Print("{}", count)); }
///     };
///     static const DebugPanelClass<DebugCounterPanel> counterPanel("DebugCounterPanel");
///
/// Threads: main thread. What a panel throws is logged, and the window goes on with the next frame.
class DebugPanel {
public:
    static constexpr float TITLE_WIDTH = 240, BUTTON_WIDTH = 100;
    std::string panelName;  // in its group; also its caption

    virtual ~DebugPanel() = default;
    /// The window appears (also as an icon), and goes: told to all panels.
    virtual void OnPanelEnable() {}
    virtual void OnPanelDisable() {}
    /// It comes into sight, and leaves it.
    virtual void OnEnter() {}
    virtual void OnLeave() {}
    virtual void OnPanelGUI(engine::Gui& gui) {}

    // --- rows that look alike everywhere ---
    static void DrawItem(engine::Gui& gui, std::string_view title, std::string_view content, float width = TITLE_WIDTH);
    /// True when its button was pressed.
    static bool DrawItemButton(engine::Gui& gui, std::string_view title, std::string_view content,
                               std::string_view button, float width = TITLE_WIDTH, float buttonWidth = BUTTON_WIDTH);
    /// Answers the new state.
    static bool DrawToggle(engine::Gui& gui, std::string_view title, bool value);
    /// What is written into the field counts also outside the slider's range.
    static int IntSlider(engine::Gui& gui, std::string_view title, int value, int least, int most);

    /// Where the window's files go, with a "/" at its end; made when it is missing.
    static std::string debugDir();
    /// The local time as file names have it: "20260131_235959".
    static std::string TimeForFile();
    /// Writes a file in `debugDir` and says so in the log; throws when it can't. Answers its path.
    static std::string SaveFile(const std::string& name, std::string_view text);
};

class DebugScrollPanel : public DebugPanel {
public:
    engine::vec2 m_ScrollPosition{0};
    void OnPanelGUI(engine::Gui& gui) override;
    virtual void DrawContent(engine::Gui& gui) = 0;
};

class DebugPanelGroup : public DebugPanel {
public:
    void OnPanelEnable() override;
    void OnPanelDisable() override;
    void OnEnter() override;
    void OnLeave() override;
    void OnPanelGUI(engine::Gui& gui) override;
    virtual std::vector<std::string> CalcToolbarNames() const;
    virtual void OnToolbarIndex(int index);

    const std::vector<std::unique_ptr<DebugPanel>>& panels() const { return m_Panels; }
    const std::vector<std::string>& toolbarNames();
    DebugPanel* selectPanel() const;
    /// The first of this name; none without one.
    DebugPanel* GetPanelByName(std::string_view name) const;
    /// "Profiler/Memory/Texture"; an empty path is the group itself.
    DebugPanel* GetPanel(std::string_view path);
    /// Its parent must be there. Answers the panel, or none after an error in the log.
    DebugPanel* AddPanel(const std::string& path, std::unique_ptr<DebugPanel> panel);

protected:
    std::vector<std::unique_ptr<DebugPanel>> m_Panels;
    int m_SelectIndex = 0;
    std::vector<std::string> m_ToolbarNames;  // empty: to be made
};

/// Has "Close" behind its children, which leaves only the window's icon.
class DebugPanelRoot final : public DebugPanelGroup {
public:
    std::vector<std::string> CalcToolbarNames() const override;
    void OnToolbarIndex(int index) override;
};

/// The classes of panels by name, for the window's list.
using DebugPanelMaker = std::function<std::unique_ptr<DebugPanel>()>;
void AddDebugPanelClass(const char* name, DebugPanelMaker maker);
std::unique_ptr<DebugPanel> MakeDebugPanel(std::string_view name);
template <class T>
struct DebugPanelClass {
    explicit DebugPanelClass(const char* name) {
        AddDebugPanelClass(name, [] { return std::make_unique<T>(); });
    }
};

#pragma once
#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

#include "diagnostics/debug_panel.h"
#include "engine/base/log.h"

/// The run's log while the window is there, errors first of all, and a line for Lua that runs in the game's
/// interpreter. Equal entries are shown once with their number. What is shown is kept as a list of its own, so that a
/// long log costs no more to draw than a short one.
class DebugConsolePanel final : public DebugPanel {
public:
    static constexpr const char* STACK_TRACEBACK = "\nstack traceback:";
    static constexpr const char* INPUT_NAME = "DebugConsolePanel.Input";
    struct Node {
        engine::LogLevel type;
        std::string message, stackTrace;
        size_t first = 0;  // of the entries equal to it
        int count = 1;     // of those; counted at the first
    };

    ~DebugConsolePanel() override { DebugConsolePanel::OnPanelDisable(); }
    void OnPanelEnable() override;
    void OnPanelDisable() override;
    void OnPanelGUI(engine::Gui& gui) override;
    void OnLog(std::string message, std::string stackTrace, engine::LogLevel type);

    int warningCount() const { return m_WarningCount; }
    int errorCount() const { return m_ErrorCount; }
    void Clear();
    void Save();
    /// Runs the command line and empties it; throws the chunk's error and leaves it as it is.
    void Enter();
    bool CheckLogType(const Node& node) const;
    static std::string GetLogString(const Node& node);

private:
    bool Shown(size_t index) const;
    void Refill();

    bool m_Collapse = true, m_InfoFilter = false, m_WarningFilter = false, m_ErrorFilter = true;
    int m_InfoCount = 0, m_WarningCount = 0, m_ErrorCount = 0;
    engine::vec2 m_LogScrollPosition{0}, m_StackScrollPosition{0};
    std::string m_Input;
    std::deque<Node> m_Nodes;  // keeps its entries in place while it grows
    std::unordered_map<std::string, size_t> firsts_;
    std::vector<size_t> shown_;
    static constexpr size_t none = size_t(-1);
    size_t m_SelectNode = none;
    int listener_ = 0;
};

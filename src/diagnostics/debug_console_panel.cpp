/*
 * Collects the main thread's log lines, groups equal ones, and draws them with filters, a detail
 * view and an input line for Lua. OnLog appends to m_Nodes, while firsts_, shown_ and m_SelectNode
 * refer to entries by index; entries are therefore never removed singly, but all together in
 * Clear. shown_ follows the toggles: OnLog extends it by one, and Refill builds it again when a
 * toggle has changed.
 */
#include "diagnostics/debug_console_panel.h"

#include "core/utility/format.h"
#include "diagnostics/debug_tool.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/output_log_file.h"

using engine::Gui;
using engine::LogLevel;
using ZQ::Utility::Format;

static const DebugPanelClass<DebugConsolePanel> consolePanel("DebugConsolePanel");

void DebugConsolePanel::OnPanelEnable() {
    // A second listener would enter each line twice. A listener_ of 0 means that none is
    // registered.
    if (listener_) return;
    listener_ = engine::AddLogListener([this](const engine::LogLine& line) {
        // The lists have no lock, so lines logged on other threads are left out.
        if (line.mainThread) OnLog(line.text, line.trace, line.level);
    });
}
void DebugConsolePanel::OnPanelDisable() {
    // The listener holds this, so it has to go before the panel does. Setting the number to 0
    // makes a second call, such as the destructor's, do nothing.
    if (listener_) engine::RemoveLogListener(std::exchange(listener_, 0));
}

void DebugConsolePanel::OnLog(std::string message, std::string stackTrace, LogLevel type) {
    // Cuts off a traceback that is part of the message and takes it in place of the given trace.
    // "bad\nstack traceback:\nx" becomes the message "bad" and the trace "stack traceback:\nx";
    // the + 1 drops the line break.
    if (size_t at = message.find(STACK_TRACEBACK); at != std::string::npos) {
        stackTrace = message.substr(at + 1);
        message.resize(at);
    }
    size_t index = m_Nodes.size();
    // The zero character keeps message and trace apart: "ab" with "c" and "a" with "bc" would
    // otherwise give one key.
    std::string key = std::to_string(int(type)) + message + '\0' + stackTrace;
    // emplace leaves an existing index as it is. If entry 2 equals entry 0, first is 0, the count
    // of entry 0 rises to 2, and entry 2 is still stored with first = 0.
    size_t first = firsts_.emplace(std::move(key), index).first->second;
    if (first != index) ++m_Nodes[first].count;
    m_Nodes.push_back({type, std::move(message), std::move(stackTrace), first});
    ++(type == LogLevel::Info ? m_InfoCount : type == LogLevel::Warning ? m_WarningCount : m_ErrorCount);
    // Shown reads the entry at this index, so it must come after the push_back.
    if (Shown(index)) shown_.push_back(index);
}
bool DebugConsolePanel::CheckLogType(const Node& node) const {
    return node.type == LogLevel::Info      ? m_InfoFilter
           : node.type == LogLevel::Warning ? m_WarningFilter
                                            : m_ErrorFilter;
}
bool DebugConsolePanel::Shown(size_t index) const {
    return CheckLogType(m_Nodes[index]) && (!m_Collapse || m_Nodes[index].first == index);
}
void DebugConsolePanel::Refill() {
    shown_.clear();
    for (size_t i = 0; i < m_Nodes.size(); ++i)
        if (Shown(i)) shown_.push_back(i);
}
std::string DebugConsolePanel::GetLogString(const Node& node) {
    const char* color = node.type == LogLevel::Info      ? "#FFFFFF"
                        : node.type == LogLevel::Warning ? "#FFFF00"
                                                         : "#ec850f";
    return engine::Print("<color={}>{}</color>", color, node.message);
}

void DebugConsolePanel::Clear() {
    m_Nodes.clear(), firsts_.clear(), shown_.clear();
    m_SelectNode = none;
    m_InfoCount = m_WarningCount = m_ErrorCount = 0;
}
void DebugConsolePanel::Save() {
    std::string text;
    // Goes by the type filters alone: repeated entries are written each time, even while the list
    // is collapsed, and traces are left out.
    for (const Node& node : m_Nodes)
        if (CheckLogType(node)) text += node.message + "\n";
    SaveFile("Console_" + TimeForFile() + ".txt", text);
}
void DebugConsolePanel::Enter() {
    if (m_Input.empty()) return;
    DebugToolUtil::LuaDoString(m_Input);
    m_Input.clear();
}

void DebugConsolePanel::OnPanelGUI(Gui& gui) {
    {
        auto row = gui.Row({gui.rest, gui.rest, gui.rest, gui.rest, gui.rest, gui.rest, gui.rest});
        if (gui.Button("Clear All", 30)) Clear();
        if (gui.Button("Save", 30)) Save();
        if (gui.Button("CloseUI", 30)) {
            DebugTool::SetVisible(false);
            OutputLogFile::SetRecordLogFile(false);
        }
        bool before[] = {m_Collapse, m_InfoFilter, m_WarningFilter, m_ErrorFilter};
        m_Collapse = gui.Toggle("Collapse", m_Collapse, true);
        m_InfoFilter = gui.Toggle(Format("Info Filter({0})", m_InfoCount), m_InfoFilter, true);
        m_WarningFilter = gui.Toggle(Format("Warning Filter({0})", m_WarningCount), m_WarningFilter, true);
        m_ErrorFilter = gui.Toggle(Format("Error Filter({0})", m_ErrorCount), m_ErrorFilter, true);
        bool after[] = {m_Collapse, m_InfoFilter, m_WarningFilter, m_ErrorFilter};
        // Going through the whole log again is needed only when a toggle changed; new lines are
        // sorted in by OnLog.
        if (!std::equal(before, before + 4, after)) Refill();
    }
    {
        auto list = gui.Scroll("log", m_LogScrollPosition, -230, true);
        gui.Rows(shown_.size(), [&](size_t i) {
            if (i >= shown_.size()) return;  // a press cleared it
            size_t index = shown_[i];
            int count = m_Collapse ? m_Nodes[index].count : 1;
            auto row = gui.Row(count > 1 ? std::vector<float>{gui.rest, 60} : std::vector<float>{gui.rest});
            bool pressed;
            // The selection is the entry's index and not its row, so it stays on the same entry
            // when filters move the rows.
            if (index == m_SelectNode) {
                auto marked = gui.Marked();
                pressed = gui.RowButton(GetLogString(m_Nodes[index]));
            } else {
                pressed = gui.RowButton(GetLogString(m_Nodes[index]));
            }
            if (pressed) m_SelectNode = index;
            if (count > 1) gui.Label(std::to_string(count));
        });
    }
    {
        auto detail = gui.Scroll("stack", m_StackScrollPosition, 120, true);
        // Without a selection the index is the largest size_t, which is below no size, so this one
        // check covers that case too.
        if (m_SelectNode < m_Nodes.size()) {
            const Node& node = m_Nodes[m_SelectNode];
            {
                auto row = gui.Row({gui.rest, 60});
                gui.Label(GetLogString(node));
                if (gui.Button("COPY", 30)) gui.Copy(node.message + "\n\n" + node.stackTrace);
            }
            gui.Label(node.stackTrace);
        }
    }
    // Kept beyond the block so that the Lua chunk runs after the row has been closed.
    bool enter;
    {
        auto row = gui.Row({gui.rest, 100});
        gui.Field(INPUT_NAME, m_Input, 4);
        enter = gui.Button("Enter", 30);
    }
    if (enter) Enter();
    if (!gui.ReturnReleased()) return;
    // Return runs the line and leaves the field, or moves into the field when the focus is
    // elsewhere. If the button has just run the line, it is empty and Enter does nothing.
    if (gui.Focused() == INPUT_NAME) {
        Enter();
        gui.Focus("");
    } else {
        gui.Focus(INPUT_NAME);
    }
}

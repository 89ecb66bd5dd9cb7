#include "diagnostics/debug_panel.h"

#include <cmath>
#include <ctime>
#include <map>
#include <stdexcept>

#include "core/utility/format.h"
#include "diagnostics/debug_tool.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/clock.h"

using engine::Gui;
using ZQ::Utility::Format;

// --- rows ------------------------------------------------------------------------------------------------------------

void DebugPanel::DrawItem(Gui& gui, std::string_view title, std::string_view content, float width) {
    auto row = gui.Row({width, gui.rest});
    gui.Label(title);
    gui.Label(content);
}
bool DebugPanel::DrawItemButton(Gui& gui, std::string_view title, std::string_view content, std::string_view button,
                                float width, float buttonWidth) {
    auto row = gui.Row({width, gui.rest, buttonWidth});
    gui.Label(title);
    gui.Label(content);
    return gui.Button(button);
}
bool DebugPanel::DrawToggle(Gui& gui, std::string_view title, bool value) {
    auto row = gui.Row({TITLE_WIDTH, BUTTON_WIDTH});
    gui.Label(title);
    return gui.Button(value ? "True" : "False") ? !value : value;
}
int DebugPanel::IntSlider(Gui& gui, std::string_view title, int value, int least, int most) {
    auto row = gui.Row({TITLE_WIDTH, gui.rest, BUTTON_WIDTH});
    gui.Label(title);
    float slid = gui.Slider(std::string(title) + " slider", float(value), float(least), float(most));
    int result = slid == float(value) ? value : int(std::lround(slid));
    std::string text = std::to_string(result);
    int written = 0;
    if (gui.Field(std::string(title) + " field", text) && engine::Parse(text, written)) result = written;
    return result;
}

// --- files -----------------------------------------------------------------------------------------------------------

std::string DebugPanel::debugDir() {
    std::string folder = engine::TheFolders().data + "/DebugTool/";
    engine::MakeFolders(folder);
    return folder;
}
std::string DebugPanel::TimeForFile() {
    std::time_t now = engine::WallClock() / 1000;
    std::tm local{};
    localtime_r(&now, &local);
    char text[32];
    return {text, std::strftime(text, sizeof text, "%Y%m%d_%H%M%S", &local)};
}
std::string DebugPanel::SaveFile(const std::string& name, std::string_view text) {
    std::string path = debugDir() + name;
    if (!engine::WriteFile(path, text)) throw std::runtime_error("can't write " + path);
    engine::Log("Saved {}", path);
    return path;
}

// --- the tree --------------------------------------------------------------------------------------------------------

void DebugScrollPanel::OnPanelGUI(Gui& gui) {
    auto scroll = gui.Scroll(panelName, m_ScrollPosition);
    DrawContent(gui);
}

void DebugPanelGroup::OnPanelEnable() {
    for (size_t i = 0; i < m_Panels.size(); ++i) m_Panels[i]->OnPanelEnable();
}
void DebugPanelGroup::OnPanelDisable() {
    for (size_t i = 0; i < m_Panels.size(); ++i) m_Panels[i]->OnPanelDisable();
}
void DebugPanelGroup::OnEnter() {
    if (DebugPanel* panel = selectPanel()) panel->OnEnter();
}
void DebugPanelGroup::OnLeave() {
    if (DebugPanel* panel = selectPanel()) panel->OnLeave();
}
void DebugPanelGroup::OnPanelGUI(Gui& gui) {
    int index = gui.Toolbar(toolbarNames(), m_SelectIndex, 30);
    if (index != m_SelectIndex) OnToolbarIndex(index);
    if (DebugPanel* panel = selectPanel()) panel->OnPanelGUI(gui);
}
std::vector<std::string> DebugPanelGroup::CalcToolbarNames() const {
    std::vector<std::string> names;
    for (const auto& panel : m_Panels) names.push_back("<b>" + panel->panelName + "</b>");
    return names;
}
void DebugPanelGroup::OnToolbarIndex(int index) {
    OnLeave();
    m_SelectIndex = index;
    OnEnter();
}
const std::vector<std::string>& DebugPanelGroup::toolbarNames() {
    if (m_ToolbarNames.empty()) m_ToolbarNames = CalcToolbarNames();
    return m_ToolbarNames;
}
DebugPanel* DebugPanelGroup::selectPanel() const {
    return size_t(m_SelectIndex) < m_Panels.size() ? m_Panels[size_t(m_SelectIndex)].get() : nullptr;
}
DebugPanel* DebugPanelGroup::GetPanelByName(std::string_view name) const {
    for (const auto& panel : m_Panels)
        if (panel->panelName == name) return panel.get();
    return nullptr;
}
DebugPanel* DebugPanelGroup::GetPanel(std::string_view path) {
    DebugPanel* panel = this;
    while (panel && !path.empty()) {
        auto* group = dynamic_cast<DebugPanelGroup*>(panel);
        size_t slash = path.find('/');
        panel = group ? group->GetPanelByName(path.substr(0, slash)) : nullptr;
        path = slash == std::string_view::npos ? std::string_view() : path.substr(slash + 1);
    }
    return panel;
}
DebugPanel* DebugPanelGroup::AddPanel(const std::string& path, std::unique_ptr<DebugPanel> panel) {
    size_t slash = path.rfind('/');
    panel->panelName = path.substr(slash + 1);  // all of it without a slash
    auto* parent = slash == std::string::npos ? this : dynamic_cast<DebugPanelGroup*>(GetPanel(path.substr(0, slash)));
    if (!parent) {
        engine::Error("{}", Format("add panel {0} failed!", path));
        return nullptr;
    }
    parent->m_ToolbarNames.clear();
    return parent->m_Panels.emplace_back(std::move(panel)).get();
}

std::vector<std::string> DebugPanelRoot::CalcToolbarNames() const {
    auto names = DebugPanelGroup::CalcToolbarNames();
    names.push_back("<b>Close</b>");
    return names;
}
void DebugPanelRoot::OnToolbarIndex(int index) {
    if (size_t(index) == m_Panels.size())
        DebugTool::instance()->SetMinimize(true);
    else
        DebugPanelGroup::OnToolbarIndex(index);
}

// --- classes by name -------------------------------------------------------------------------------------------------

static std::map<std::string, DebugPanelMaker, std::less<>>& PanelClasses() {
    static std::map<std::string, DebugPanelMaker, std::less<>> classes;
    return classes;
}
void AddDebugPanelClass(const char* name, DebugPanelMaker maker) {
    PanelClasses()[name] = std::move(maker);
}
std::unique_ptr<DebugPanel> MakeDebugPanel(std::string_view name) {
    auto found = PanelClasses().find(name);
    ENSURE(found != PanelClasses().end(), "there is no panel {}", name);
    return found->second();
}

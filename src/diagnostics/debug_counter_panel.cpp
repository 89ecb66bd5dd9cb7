/*
 * Copies one group of Framework::Counter::counts at each draw, sorts the copy and shows it beside
 * the list of groups. Refresh runs before the drawing, so a group pressed in DrawGroups fills the
 * table from the next draw on. The counter's own data is only read.
 */
#include <algorithm>

#include "core/profiler.h"
#include "diagnostics/debug_panel.h"
#include "engine/base/text.h"

/// The debug window's "Profiler/Counter": `Framework::Counter::counts`, a group on the left, its entries by count.
namespace {
using Framework::Counter;

class DebugCounterPanel final : public DebugPanel {
public:
    void OnPanelGUI(engine::Gui& gui) override {
        Refresh();
        auto columns = gui.Row({250, gui.rest});
        DrawGroups(gui);
        DrawTable(gui);
    }

private:
    void Refresh() {
        m_Counts.clear();
        // Picks the first group as soon as there is one; later the chosen name stays, and the
        // table is empty while no group has it.
        if (m_Name.empty() && !Counter::counts.empty()) m_Name = Counter::counts.begin()->first;
        const Counter::Counts* group = Counter::counts.Find(m_Name);
        if (!group) return;
        m_Counts.assign(group->begin(), group->end());
        // Stable, so entries with equal counts keep the group's order and do not change places
        // from draw to draw.
        std::stable_sort(m_Counts.begin(), m_Counts.end(), [](auto& a, auto& b) { return a.second > b.second; });
    }
    void DrawGroups(engine::Gui& gui) {
        auto column = gui.Column();
        auto list = gui.Scroll("groups", m_ListPosition, 0, true);
        for (auto& [name, entries] : Counter::counts) {
            if (name == m_Name) {
                auto marked = gui.Marked();
                gui.RowButton(name);
            } else if (gui.RowButton(name)) {
                m_Name = name;
            }
        }
    }
    void DrawTable(engine::Gui& gui) {
        auto column = gui.Column();
        auto box = gui.Box();
        auto table = gui.Scroll("counts", m_ContentPosition);
        auto line = [&](std::string_view name, std::string_view count) {
            auto row = gui.Row({gui.rest, 100});
            gui.Label(name);
            gui.Label(count);
        };
        line("<b>Name</b>", "<b>Count</b>");
        // Shares the helper with the heading, so both have the same cell widths.
        gui.Rows(m_Counts.size(), [&](size_t i) { line(m_Counts[i].first, engine::Print("{}", m_Counts[i].second)); });
    }

    std::string m_Name;
    engine::vec2 m_ListPosition{0}, m_ContentPosition{0};
    std::vector<std::pair<std::string, int32_t>> m_Counts;
};
const DebugPanelClass<DebugCounterPanel> counterPanel("DebugCounterPanel");
}  // namespace

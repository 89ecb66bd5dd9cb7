/*
 * Shows the records of the function profiler for one chosen name as a table that can be searched,
 * sorted and saved as Markdown. Each draw starts with RefreshRecords, which lets GetRecords copy,
 * add up and sort the records into m_Records; DrawNames and DrawTable then change the name, the
 * filter or the order, and the next draw works with these. Times are kept in seconds and become
 * milliseconds as text.
 */
#include <algorithm>

#include "core/profiler.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "engine/base/text.h"

/// The debug window's "Profiler/Function": what the function profiler's samples took, by name and detail.
/// The search text picks details; all of them together are the row "Total", which is always there.
namespace {
using Framework::FunctionProfiler;
using ZQ::Utility::Format;

class DebugFunctionProfilerPanel final : public DebugPanel {
public:
    using Record = FunctionProfiler::Record;
    using Records = FunctionProfiler::Records;
    void OnPanelGUI(engine::Gui& gui) override;

private:
    // The row "Total" has a count of 0 when nothing matches the search, so the division is
    // guarded.
    static float Average(const Record& record) { return record.count ? record.totalTime / float(record.count) : 0; }
    static bool SortByCount(const Record& a, const Record& b) { return a.count > b.count; }
    static bool SortByTotalTime(const Record& a, const Record& b) { return a.totalTime > b.totalTime; }
    static bool SortByAvarageTime(const Record& a, const Record& b) { return Average(a) > Average(b); }
    static bool SortByMaxTime(const Record& a, const Record& b) { return a.maxTime > b.maxTime; }
    // Seconds become milliseconds with two decimals: 0.01234 is shown as 12.34.
    static std::string GetTimeText(float seconds) { return Format("{0:0.00}", seconds * 1000); }
    static bool CheckFilter(const Record& record, const std::string& filter) {
        // Upper and lower case count as equal. An empty search text is found at position 0 of any
        // text, so it lets every record through.
        return engine::ToLower(record.info).find(engine::ToLower(filter)) != std::string::npos;
    }

    void RefreshRecords();
    void GetRecords(const std::string& name, const Records& records, const std::string& filter,
                    std::vector<Record>& rows) const;
    void DrawNames(engine::Gui& gui);
    void DrawTable(engine::Gui& gui);
    void Save() const;
    void SaveAll() const;
    static void SaveRecords(std::string& out, const std::string& name, const std::string& filter,
                            const std::vector<Record>& rows);
    static void Write(const std::string& text) { SaveFile("FunctionProfiler_" + TimeForFile() + ".md", text); }

    std::string m_Name, m_Filter;
    engine::vec2 m_ListPosition{0}, m_ContentPosition{0};
    std::vector<Record> m_Records;  // copies: "Clear" ends the profiler's own while their rows are still shown
    bool (*m_CompareFunc)(const Record&, const Record&) = &SortByTotalTime;
};
const DebugPanelClass<DebugFunctionProfilerPanel> functionProfilerPanel("DebugFunctionProfilerPanel");

void DebugFunctionProfilerPanel::RefreshRecords() {
    auto& names = FunctionProfiler::name2Records();
    if (m_Name.empty() && !names.empty()) m_Name = names.begin()->first;
    // If the profiler has no records under the name, as after "Clear", m_Records is not touched
    // and the last rows stay on the screen.
    if (const Records* chosen = names.Find(m_Name)) GetRecords(m_Name, *chosen, m_Filter, m_Records);
}

void DebugFunctionProfilerPanel::GetRecords(const std::string& name, const Records& records, const std::string& filter,
                                            std::vector<Record>& rows) const {
    // Replaces whatever the vector held with the one row "Total", so the caller can use the same
    // vector for several names.
    rows.assign(1, {name, "Total"});
    for (auto& [info, record] : records) {
        if (!CheckFilter(record, filter)) continue;
        // A record without a detail has no row of its own but still counts in "Total".
        if (!info.empty()) rows.push_back(record);
        // Taken anew in each round and after the push_back, which may move the rows to other
        // memory and end an older reference.
        Record& total = rows.front();
        total.count += record.count;
        total.totalTime += record.totalTime;
        total.maxTime = std::max(total.maxTime, record.maxTime);
    }
    // "Total" is sorted like the others. With A at 4 calls and 8 ms and B at 1 call and 6 ms it
    // has 5 calls and 14 ms: first by total time, but by average its 2.8 ms stands between B with
    // 6 and A with 2.
    std::stable_sort(rows.begin(), rows.end(), m_CompareFunc);
}

void DebugFunctionProfilerPanel::OnPanelGUI(engine::Gui& gui) {
    RefreshRecords();
    auto columns = gui.Row({250, gui.rest});
    DrawNames(gui);
    DrawTable(gui);
}

void DebugFunctionProfilerPanel::DrawNames(engine::Gui& gui) {
    auto column = gui.Column();
    // Done before the loop below starts, so that no record is removed while the names are being
    // gone through.
    if (gui.Button("Clear", 30)) FunctionProfiler::ClearAll();
    auto list = gui.Scroll("names", m_ListPosition, 0, true);
    for (auto& [name, records] : FunctionProfiler::name2Records()) {
        if (name == m_Name) {
            auto marked = gui.Marked();
            gui.RowButton(name);
        } else if (gui.RowButton(name)) {
            m_Name = name;
        }
    }
}

void DebugFunctionProfilerPanel::DrawTable(engine::Gui& gui) {
    auto column = gui.Column();
    auto box = gui.Box();
    {
        auto row = gui.Row({60, 200, gui.rest, 120, 120});
        gui.Label("Search");
        gui.Field("search", m_Filter);
        gui.Label("");
        if (gui.Button("Save")) Save();
        if (gui.Button("Save All")) SaveAll();
    }
    // Seven widths for seven cells, used by the heading and the rows alike so that the columns
    // line up. The empty labels fill the narrow cells at both ends.
    const std::vector<float> cells{4, gui.rest, 120, 120, 120, 120, 20};
    {
        auto header = gui.Row(cells);
        gui.Label("");
        gui.Label("<b>Name</b>");
        if (gui.RowButton("<b>Count</b>")) m_CompareFunc = &SortByCount;
        if (gui.RowButton("<b>TotalTime ms</b>")) m_CompareFunc = &SortByTotalTime;
        if (gui.RowButton("<b>AvarageTime ms</b>")) m_CompareFunc = &SortByAvarageTime;
        if (gui.RowButton("<b>MaxTime ms</b>")) m_CompareFunc = &SortByMaxTime;
        gui.Label("");
    }
    auto table = gui.Scroll("table", m_ContentPosition);
    // At most 110 rows are drawn, taken after the sort, so they are the first in the chosen order.
    // Save still writes from all of m_Records.
    gui.Rows(std::min<size_t>(m_Records.size(), 110), [&](size_t i) {
        const Record& record = m_Records[i];
        auto row = gui.Row(cells);
        gui.Label("");
        gui.Label(record.info);
        gui.Label(Format("{0}", record.count));
        gui.Label(GetTimeText(record.totalTime));
        gui.Label(GetTimeText(Average(record)));
        gui.Label(GetTimeText(record.maxTime));
        gui.Label("");
    });
}

void DebugFunctionProfilerPanel::Save() const {
    std::string text;
    SaveRecords(text, m_Name, m_Filter, m_Records);
    Write(text);
}
void DebugFunctionProfilerPanel::SaveAll() const {
    std::string text;
    std::vector<Record> rows;
    for (auto& [name, records] : FunctionProfiler::name2Records()) {
        // Collects afresh for each name and with an empty filter, so the search text on the screen
        // has no effect here; the chosen order does.
        GetRecords(name, records, "", rows);
        SaveRecords(text, name, "", rows);
    }
    Write(text);
}
void DebugFunctionProfilerPanel::SaveRecords(std::string& out, const std::string& name, const std::string& filter,
                                             const std::vector<Record>& rows) {
    // Starts a Markdown section with a rule and a heading, so that the tables of several names can
    // follow one another in one text.
    out += "***\n## " + name;
    if (!filter.empty()) out += ", Filter:" + filter;
    out += "\n| Name | Count | TotalTime ms | AvarageTime ms | MaxTime ms |\n| - | - | - | - | - |\n";
    for (const Record& record : rows)
        if (CheckFilter(record, filter))
            out += Format("| {0} | {1} | {2} | {3} | {4} |\n", record.info, record.count, GetTimeText(record.totalTime),
                          GetTimeText(Average(record)), GetTimeText(record.maxTime));
}
}  // namespace

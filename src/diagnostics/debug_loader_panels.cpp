/*
 * Lists the loader's tasks in pages on the left and the details of the selected one on the right.
 * In each frame DebugLoaderPanel empties m_Taskes and calls Collect, in which the derived panel
 * hands its manager's tasks to Take, and Take keeps those that match the search. Header and list
 * then work on that one collection, so it must be filled before anything is drawn. Page, search
 * text, scroll position and selection last from frame to frame. The asset panel also reads the
 * bundle manager's tasks, to name the bundle that a path belongs to.
 */
#include <algorithm>

#include "assets/resource_manager.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "engine/scene/clock.h"
#include "engine/script/type.h"

/// What the loader holds: assets, bundles. The selected task stays in sight after it has left the loader; its memory is
/// kept for that, not what it loaded.
using engine::Color;
using engine::Gui;
using engine::Ptr;
using ZQ::Utility::Format;

// Task must offer path, refCount, isDone() and isError(), which the list uses. Whatever else a
// kind of task has is left to DrawDetails.
template <class Task>
class DebugLoaderPanel : public DebugPanel {
public:
    void OnPanelGUI(Gui& gui) override {
        m_Taskes.clear();
        Collect();
        auto columns = gui.Row({600, gui.rest});
        {
            // The inner block ends the list and the left column before the right column is opened.
            auto left = gui.Column();
            // Comes before the list because it brings m_Page back into range; the loop below
            // relies on that.
            DrawHeader(gui);
            auto list = gui.Scroll("tasks", m_ScrollPosition, 0, true);
            // With 250 tasks, page 2 runs from 200 to 250 rather than to 300. With none, the page
            // is 0 and the loop doesn't run.
            size_t end = std::min(m_Taskes.size(), size_t(m_Page) * 100 + 100);
            for (size_t i = size_t(m_Page) * 100; i < end; ++i) DrawTask(gui, m_Taskes[i]);
        }
        auto right = gui.Column();
        gui.Label("<b>Infomation</b>");
        auto box = gui.Box();
        // Doesn't depend on the list, so the details stay when the search or the page hides the
        // selected task.
        if (m_SelectedTask) DrawDetails(gui, *m_SelectedTask);
    }

protected:
    explicit DebugLoaderPanel(const char* title) : title_(title) {}
    virtual void Collect() = 0;
    virtual void DrawDetails(Gui& gui, Task& task) = 0;
    // Looks for the search text anywhere in the path, with upper and lower case kept apart. An
    // empty search matches every path.
    void Take(const Ptr<Task>& task) {
        if (task->path.find(m_Filter) != std::string::npos) m_Taskes.push_back(task);
    }
    static void DrawDetail(Gui& gui, std::string_view title, std::string_view content) {
        DrawItem(gui, title, content, 80);
    }

private:
    void DrawHeader(Gui& gui) {
        auto row = gui.Row({gui.rest, 55, 100, 60, 70, 60});
        // Counts what the search has let through, not all that the manager holds. Text typed in
        // the field below takes effect in the next frame, as the tasks are already collected.
        gui.Label(Format(title_, int64_t(m_Taskes.size())));
        gui.Label("Search");
        gui.Field("search", m_Filter);
        // Pages count from 0 inside and from 1 on the label: 250 tasks give 2 here, and the first
        // page reads "1/3".
        int last = int(m_Taskes.size() / 100);
        if (gui.Button("<") && m_Page >= 1) --m_Page;
        // The list may have shrunk since the last frame, through the search or because tasks left,
        // so the old page may lie behind the end.
        m_Page = std::clamp(m_Page, 0, last);
        gui.Label(Format("{0}/{1}", m_Page + 1, last + 1));
        if (gui.Button(">") && m_Page < last) ++m_Page;
    }
    void DrawTask(Gui& gui, const Ptr<Task>& task) {
        // The order decides: an unfinished task is yellow and a failed one red, whatever their
        // counts. Among the finished ones, green has a refCount of at least 2, and the others are
        // grey.
        Color state = !task->isDone()       ? Color{1, 0.92f, 0.016f, 1}
                      : task->isError()     ? Color{1, 0, 0, 1}
                      : task->refCount >= 2 ? Color{0, 1, 0, 1}
                                            : Color{0.5f, 0.5f, 0.5f, 1};
        auto color = gui.TextColor(state);
        // Shows one less than refCount, here and in the details. A refCount of 3 reads [2], and a
        // green task reads [1] or more.
        std::string text = Format("{0}[{1}]", task->path, task->refCount - 1);
        bool pressed;
        if (task == m_SelectedTask) {
            // The mark must be alive while the button is drawn, hence the same call in both
            // branches.
            auto marked = gui.Marked();
            pressed = gui.RowButton(text);
        } else {
            pressed = gui.RowButton(text);
        }
        // The details are drawn after the list, so a press shows there in the same frame.
        if (pressed) m_SelectedTask = task;
    }

    const char* title_;
    engine::vec2 m_ScrollPosition{0};
    Ptr<Task> m_SelectedTask;
    int m_Page = 0;
    std::string m_Filter;
    std::vector<Ptr<Task>> m_Taskes;
};

class DebugAssetPanel final : public DebugLoaderPanel<Framework::AssetTask> {
public:
    DebugAssetPanel() : DebugLoaderPanel("<b>Assets({0})</b>") {}

private:
    void Collect() override {
        for (auto& [key, task] : Framework::AssetMananger::Taskes()) Take(task);
    }
    void DrawDetails(Gui& gui, Framework::AssetTask& task) override {
        DrawDetail(gui, "Path", task.path);
        DrawDetail(gui, "Type", task.type ? task.type->name : "");
        // Shows the seconds gone by since the last use, not the moment of it: used at 117.5 and
        // seen at 120.0 gives 2.5.
        DrawDetail(gui, "LastUseTime", Format("{0:0.0}", engine::Clock::Current().realTime - task.lastUseTime));
        DrawDetail(gui, "CacheTime", Format("{0}", task.cacheTime));
        if (std::string bundle = BundleOf(task.path); !bundle.empty()) DrawDetail(gui, "Bundle", bundle);
        DrawDetail(gui, "Ref", Format("{0}", task.refCount - 1));
    }
    /// The open one with the longest name that the path begins with.
    static std::string BundleOf(std::string_view path) {
        std::string found;
        for (auto& [name, task] : Framework::BundleManager::Taskes()) {
            std::string_view stem(name.data(), name.size() - std::min(name.size(), ExtensionSize(name)));
            if (stem.size() > found.size() && path.starts_with(stem)) found = name;
        }
        return found;
    }
    // The length from the last dot to the end, with the dot: 3 for "icons.ab", 0 for a name
    // without a dot. BundleOf cuts that much off before it compares.
    static size_t ExtensionSize(const std::string& name) {
        size_t dot = name.rfind('.');
        return dot == std::string::npos ? 0 : name.size() - dot;
    }
};
static const DebugPanelClass<DebugAssetPanel> assetPanel("DebugAssetPanel");

class DebugBundlePanel final : public DebugLoaderPanel<Framework::BundleTask> {
public:
    DebugBundlePanel() : DebugLoaderPanel("<b>Bundles({0})</b>") {}

private:
    void Collect() override {
        for (auto& [name, task] : Framework::BundleManager::Taskes()) Take(task);
    }
    void DrawDetails(Gui& gui, Framework::BundleTask& task) override {
        DrawDetail(gui, "Path", task.path);
        DrawDetail(gui, "Ref", Format("{0}", task.refCount - 1));
        DrawDetail(gui, "Deps", "");
        // One row for each dependency, without a title, under the "Deps" row. An empty request
        // still gets its row, so the number of rows stays that of the dependencies.
        for (const auto& request : task.Dependencies()) DrawDetail(gui, "", request ? request->path() : "");
    }
};
static const DebugPanelClass<DebugBundlePanel> bundlePanel("DebugBundlePanel");

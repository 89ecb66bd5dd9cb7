#include <set>

#include "diagnostics/debug_panel.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"

/// The debug window's "Hierarchy": all loaded scenes and the persistent objects as a tree that opens and closes, with a
/// switch for each object's own activity. What is inactive, if only by a parent, is grey.
namespace {
class DebugHierarchyPanel final : public DebugScrollPanel {
public:
    void DrawContent(engine::Gui& gui) override;

private:
    using SceneObject = engine::SceneObject;
    void DrawScene(engine::Gui& gui, const std::string& name, const std::vector<SceneObject*>& roots);
    void DrawItem(engine::Gui& gui, SceneObject& item, int depth);

    std::set<int64_t> m_Expends;  // ids of the objects whose children are shown
};
const DebugPanelClass<DebugHierarchyPanel> hierarchyPanel("DebugHierarchyPanel");

void DebugHierarchyPanel::DrawContent(engine::Gui& gui) {
    engine::CallScope scope;  // what a switch destroys keeps its memory until the tree is drawn
    engine::World& world = engine::World::Current();
    std::vector<std::pair<std::string, std::vector<SceneObject*>>> scenes;  // copies: a switch may change the lists
    for (engine::Scene* scene : world.Scenes()) scenes.emplace_back(scene->name, scene->Roots());
    std::vector<SceneObject*> persistent;
    world.EachRoot([&](SceneObject& root) {
        if (root.IsPersistent()) persistent.push_back(&root);
        return false;
    });
    scenes.emplace_back("of persistent objects", std::move(persistent));
    for (auto& [name, roots] : scenes) DrawScene(gui, name, roots);
}

void DebugHierarchyPanel::DrawScene(engine::Gui& gui, const std::string& name, const std::vector<SceneObject*>& roots) {
    gui.Label(engine::Print("<b>Scene {}</b>", name));
    auto box = gui.Box();
    for (SceneObject* root : roots) DrawItem(gui, *root, 0);
}

void DebugHierarchyPanel::DrawItem(engine::Gui& gui, SceneObject& item, int depth) {
    if (!item.Alive()) return;
    const std::vector<SceneObject*> children = item.Children();
    const bool open = m_Expends.count(item.Id()) > 0;
    {
        std::vector<float> cells{30, gui.rest, 50};
        if (depth) cells.insert(cells.begin(), float(depth) * 20);
        auto row = gui.Row(std::move(cells));
        if (depth) gui.Label("");
        if (children.empty())
            gui.Label("");
        else if (gui.Button(open ? "-" : "+"))
            open ? void(m_Expends.erase(item.Id())) : void(m_Expends.insert(item.Id()));
        {
            auto color = gui.TextColor(item.Active() ? engine::Color{1, 1, 1, 1} : engine::Color{0.5f, 0.5f, 0.5f, 1});
            gui.Label(item.name);
        }
        if (gui.Button(item.ActiveSelf() ? "√" : "×")) item.SetActive(!item.ActiveSelf());
    }
    if (open)
        for (SceneObject* child : children) DrawItem(gui, *child, depth + 1);
}
}  // namespace

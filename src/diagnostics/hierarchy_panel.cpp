/*
 * Shows one level of the scene tree as rows that can be switched on and off or entered.
 * RefreshPanel puts the old rows aside, then lays out one for each child of curParent, or for each
 * root if there is none. Rows are copies of a template and are used again through cacheList. A
 * NodeItem on each row passes clicks on to its object, and to enter one it sets curParent on the
 * shared instance and has the panel refresh.
 */
#include "diagnostics/hierarchy_panel.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/ui/selectable.h"

using engine::SceneObject;
using engine::Transform;

template <class T>
static T* ControlOf(const SceneObject& parent, const char* child) {
    SceneObject* found = parent.Find(child);
    return found ? found->GetComponent<T>() : nullptr;
}

// --- the browser ----------------------------------------------------------------------------------------------------

void HierarchyPanel::WhenStarted() {
    UIView::WhenStarted();
    instance = this;
    auto* resources = ZQ::AppFacade::resManager();
    auto request = resources ? resources->LoadAsset(ROW_TEMPLATE, &engine::TypeFor<engine::Template>()) : nullptr;
    auto* row = request ? dynamic_cast<engine::Template*>(request->res()) : nullptr;
    // Holds the request for as long as the panel lives; WhenDestroyed lets it go.
    template_ = request;
    noteItem = row ? row->Root() : nullptr;
    if (!noteItem) ZQ::Utility::GameLog::LogError("HierarchyPanel", engine::Print("there is no {}", ROW_TEMPLATE));
    // Put on the template itself, so that each copy brings the NodeItem by which ClearPanel tells
    // rows from the title and the buttons.
    if (noteItem) noteItem->GetOrAddComponent<NodeItem>();
    titleText = ControlOf<engine::Text>(Owner(), "Title");
    btnBack = ControlOf<engine::Button>(Owner(), "BackBtn");
    btnClose = ControlOf<engine::Button>(Owner(), "CloseBtn");
    if (btnBack) btnBack->onClick.Add(engine::While(this, [this] { BackToParent(); }));
    if (btnClose) btnClose->onClick.Add(engine::While(this, [this] { ClosePanel(); }));
    RefreshPanel();
}
void HierarchyPanel::WhenDestroyed() {
    template_ = nullptr;
}

void HierarchyPanel::RefreshPanel() {
    ClearPanel();
    if (titleText) titleText->SetText(curParent ? curParent->Owner().name : "Root");
    if (curParent) {
        const std::vector<SceneObject*> children = curParent->Owner().Children();
        for (SceneObject* child : children) AppendTransformItem(child->GetTransform());
        return;
    }
    // The roots are gathered once, and only the active ones. One that is switched off here later
    // thus stays listed and can be switched on again, while roots made afterwards don't appear.
    if (!rootItemList) {
        rootItemList.emplace();
        GetWorld().EachRoot([&](SceneObject& root) {
            if (root.Active()) rootItemList->push_back(&root.GetTransform());
            return false;
        });
    }
    for (auto& root : *rootItemList)
        if (root) AppendTransformItem(*root);
}

void HierarchyPanel::ClosePanel() {
    Destroy(&Owner());
}
void HierarchyPanel::BackToParent() {
    // From a root this gives null, which RefreshPanel takes as the top level.
    curParent = curParent ? curParent->Parent() : nullptr;
    RefreshPanel();
}
void HierarchyPanel::ClearPanel() {
    envItemNum = 0;
    for (SceneObject* child : std::vector(Owner().Children())) {
        // Rows already switched off are in cacheList, so skipping them keeps a row from being put
        // there twice.
        if (!child->ActiveSelf() || !child->GetComponent<NodeItem>()) continue;
        child->SetActive(false);
        cacheList.push_back(child);
    }
}
SceneObject* HierarchyPanel::AllocEnvItem() {
    // Takes the row put aside first and drops entries whose object has gone.
    while (!cacheList.empty()) {
        auto row = cacheList.front();
        cacheList.erase(cacheList.begin());
        if (row) return row.Get();
    }
    return noteItem ? Instantiate(*noteItem) : nullptr;
}
void HierarchyPanel::AppendTransformItem(Transform& t) {
    SceneObject* row = AllocEnvItem();
    if (!row) return;
    row->SetParent(&Owner(), false);
    // At least 1, as it divides below. Cells fill downwards: with 5 rows, item 7 lands in column
    // 1, row 2, both counted from 0.
    int rows = std::max(int(itemLayoutNum.y), 1);
    engine::vec2 cell(float(envItemNum / rows), float(envItemNum % rows));
    if (engine::RectTransform* rectangle = row->Rectangle()) {
        rectangle->SetAnchorMin(cell * itemSizeInPercent);
        rectangle->SetAnchorMax((cell + engine::vec2(1)) * itemSizeInPercent);
    }
    row->SetActive(true);
    if (auto* item = row->GetComponent<NodeItem>()) item->RefreshInfo(&t);
    ++envItemNum;
}

// --- its rows -------------------------------------------------------------------------------------------------------

void NodeItem::WhenCreated() {
    activeToggle = ControlOf<engine::Toggle>(Owner(), "ActiveToggle");
    enterBtn = ControlOf<engine::Button>(Owner(), "EnterItem");
    if (activeToggle) activeToggle->onValueChanged.Add(engine::While(this, [this](bool) { OnValueChanged(); }));
    if (enterBtn) enterBtn->onClick.Add(engine::While(this, [this] { EnterDetail(); }));
}
void NodeItem::SetLabel(const std::string& text) {
    // Looked up at first use and kept from then on.
    if (!labelText && activeToggle) labelText = ControlOf<engine::Text>(activeToggle->Owner(), "Label");
    if (labelText) labelText->SetText(text);
}
void NodeItem::SetBtnLabel(const std::string& text) {
    if (!btnLabelText && enterBtn) btnLabelText = ControlOf<engine::Text>(enterBtn->Owner(), "Text");
    if (btnLabelText) btnLabelText->SetText(text);
}
void NodeItem::RefreshInfo(Transform* t) {
    // Must come before SetOn: a change of the toggle runs OnValueChanged, which would otherwise
    // switch the object that this row showed before.
    refTrans = t;
    if (!refTrans || !activeToggle || !enterBtn) return;
    SetLabel(t->Owner().name);
    activeToggle->SetOn(t->Owner().Active());  // what that changes comes back to here, and ends
    // Only an object that is on and has children can be entered.
    enterBtn->SetInteractable(activeToggle->IsOn() && refTrans && refTrans->ChildCount() > 0);
    SetBtnLabel(enterBtn->Interactable() ? ">>" : "||");
}
void NodeItem::OnValueChanged() {
    if (!refTrans) return;
    refTrans->Owner().SetActive(activeToggle->IsOn());
    // Reads the state back from the object, so the row shows what really came of the click.
    RefreshInfo(refTrans.Get());
}
void NodeItem::EnterDetail() {
    if (!HierarchyPanel::instance) return;
    HierarchyPanel::instance->curParent = refTrans;
    // Rows lie directly under the panel's object, so the parent is the browser. The refresh may
    // hand this very row to another object.
    if (SceneObject* browser = Owner().Parent()) browser->Tell("RefreshPanel");
}

DESCRIBE(HierarchyPanel) {
    using Self = HierarchyPanel;
    type.Base<ZQ::Core::UIView>();
    type.Summary("Browses the scene tree one level at a time, and switches objects on and off.");
    type.Statics<&Self::instance>();
    // EnterDetail calls RefreshPanel by its name as text, so a new name has to be changed there
    // too.
    type.Methods<&Self::RefreshPanel, &Self::ClosePanel, &Self::BackToParent, &Self::ClearPanel,
                 &Self::AppendTransformItem>();
}
DESCRIBE(NodeItem) {
    type.Base<engine::Component>();
}

GROWS(HierarchyPanel::cacheList);

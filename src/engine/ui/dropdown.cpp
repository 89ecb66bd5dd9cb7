/*
 * Keeps the chosen option of a dropdown, its caption and the list that opens. A click or submit
 * leads to Show, which copies the template, makes a row for each option and puts a blocker on the
 * root canvas. A row leads to Choose, which sets the value and closes; the blocker's button only
 * closes. `list_` tells whether the list is open, and Hide destroys and clears both objects.
 */
#include "engine/ui/dropdown.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/scroll_view.h"

namespace engine {

void Dropdown::SetValue(int value) {
    // With three options 7 becomes 2 and -1 becomes 0; an empty list gives 0.
    value = options.empty() ? 0 : std::clamp(value, 0, int(options.size()) - 1);
    // The same choice brings neither a refresh nor an event, but the stored number is still
    // brought into range.
    if (value == Value()) return void(value_ = value);
    value_ = value;
    RefreshShownValue();
    // Comes last, so listeners find the new value and caption in place.
    onValueChanged(value);
}
void Dropdown::AddOption(const DropdownOption& option) {
    options.push_back(option);
    RefreshShownValue();
}
void Dropdown::AddOptions(const std::vector<std::string>& texts) {
    for (auto& text : texts) options.push_back({text, nullptr});
    RefreshShownValue();
}
void Dropdown::ClearOptions() {
    options.clear();
    // Set directly and not through SetValue, so clearing calls no listeners.
    value_ = 0;
    RefreshShownValue();
}
void Dropdown::RefreshShownValue() {
    // Stands in when there are no options, which empties the caption; it must outlive the
    // reference below.
    DropdownOption none;
    const DropdownOption& shown = options.empty() ? none : options[size_t(Value())];
    if (captionText) captionText->SetText(shown.text);
    if (captionImage) {
        captionImage->SetSprite(shown.image.Get());
        captionImage->SetEnabled(bool(shown.image));
    }
}
void Dropdown::WhenStarted() {
    // The template is only a model; Show switches its copy on.
    if (itemTemplate) itemTemplate->Owner().SetActive(false);
    RefreshShownValue();
}

/// The object at the same place below a copy.
static SceneObject* TwinOf(const SceneObject& part, const SceneObject& original, SceneObject& copy) {
    // Climbs from the part to the original, then comes back down the copy by sibling index: child
    // 1 of child 0 gives child 1 of child 0 there. Null if the part isn't below the original or
    // the copy lacks that place.
    if (&part == &original) return &copy;
    SceneObject* parent = part.Parent() ? TwinOf(*part.Parent(), original, copy) : nullptr;
    size_t index = size_t(part.SiblingIndex());
    return parent && index < parent->Children().size() ? parent->Children()[index] : nullptr;
}

SceneObject* Dropdown::CreateBlocker(Canvas& rootCanvas) {
    SceneObject* blocker = GetWorld().NewObject("Blocker", &rootCanvas.Owner(), true);
    blocker->SetLayer(Owner().Layer());
    blocker->Rectangle()->Stretch();
    auto* canvas = blocker->AddComponent<Canvas>();
    canvas->SetOverrideSorting(true);
    // One below the 30000 of the list, so the list lies in front of the blocker.
    canvas->SetSortingOrder(29999);
    blocker->AddComponent<Image>()->SetColor({0, 0, 0, 0});
    blocker->AddComponent<Button>();
    return blocker;
}

void Dropdown::Show() {
    if (list_ || !ActiveAndEnabled() || !IsInteractable()) return;
    Canvas* canvas = Owner().GetComponentAbove<Canvas>();
    Toggle* item = itemTemplate ? itemTemplate->Owner().GetComponentBelow<Toggle>(true) : nullptr;
    // The Toggle must lie below the template and not on it, because its parent holds the rows.
    // That check comes before Parent() is used.
    if (!canvas || !item || &item->Owner() == &itemTemplate->Owner() || !item->Owner().Rectangle() ||
        !item->Owner().Parent()->Rectangle())
        return Warn("{}: its template needs an object with a Toggle for the options", Describe());
    SceneObject& model = itemTemplate->Owner();
    SceneObject* list = Instantiate(model, &Owner());
    list->name = "Dropdown List";
    list_ = list;
    auto* own = list->GetOrAddComponent<Canvas>();
    own->SetOverrideSorting(true);
    own->SetSortingOrder(30000);
    list->GetOrAddComponent<GraphicRaycaster>();

    // The twins are looked up before rows are added, while the copy still has the order of the
    // model.
    SceneObject* sample = TwinOf(item->Owner(), model, *list);
    RectTransform* holder = sample->Parent()->Rectangle();
    SceneObject* text = itemText ? TwinOf(itemText->Owner(), model, *list) : nullptr;
    SceneObject* image = itemImage ? TwinOf(itemImage->Owner(), model, *list) : nullptr;
    float height = sample->Rectangle()->Size().y;
    float around = holder->Size().y - height;  // what the sample leaves free
    for (size_t i = 0; i < options.size(); ++i) {
        SceneObject* row = Instantiate(*sample, sample->Parent());
        row->name = Print("Item {}: {}", i, options[i].text);
        RectTransform& rect = *row->Rectangle();
        // Both vertical anchors go to the same edge, so the rows neither stretch nor shift when
        // the holder is resized later.
        rect.SetAnchorMin({rect.AnchorMin().x, 1}), rect.SetAnchorMax({rect.AnchorMax().x, 1});
        rect.SetSizeDelta({rect.SizeDelta().x, height});
        // With a sample 20 high in a holder of 28, `around` is 8. At a pivot of 0.5, row 0 sits at
        // -4 - 20 * 0.5 = -14 and row 1 at -34.
        rect.SetAnchoredPosition({rect.AnchoredPosition().x, -around / 2 - height * (float(i) + 1 - rect.Pivot().y)});
        if (text)
            if (SceneObject* label = TwinOf(*text, *sample, *row))
                label->GetComponent<Text>()->SetText(options[i].text);
        if (image)
            if (SceneObject* picture = TwinOf(*image, *sample, *row)) {
                picture->GetComponent<Image>()->SetSprite(options[i].image.Get());
                picture->GetComponent<Image>()->SetEnabled(bool(options[i].image));
            }
        Toggle* toggle = row->GetComponent<Toggle>();
        toggle->SetOnSilently(int(i) == Value());
        // The new state is ignored: a row that is switched off was clicked too, so picking the
        // current option again also closes the list.
        toggle->onValueChanged.Add(While(this, [this, i](bool) { Choose(int(i)); }));
        row->SetActive(true);
    }
    sample->SetActive(false);
    float wanted = around + height * float(options.size());
    RectTransform& frame = *list->Rectangle();
    float spare = frame.Size().y - holder->Size().y;  // borders of the list round its content
    holder->SetSize({holder->Size().x, wanted});
    if (frame.Size().y > wanted + std::max(spare, 0.0f))
        frame.SetSize({frame.Size().x, wanted + std::max(spare, 0.0f)});
    list->SetActive(true);

    blocker_ = CreateBlocker(*canvas->Root());
    if (Button* button = blocker_ ? blocker_->GetComponent<Button>() : nullptr)
        button->onClick.Add(While(this, [this] { Hide(); }));
}
void Dropdown::Choose(int index) {
    // Once the list is closed, a late change of a toggle does nothing.
    if (!list_) return;
    SetValue(index);
    Hide();
}
void Dropdown::Hide() {
    // Both are checked, so Hide may be called with nothing open.
    if (blocker_) Destroy(blocker_.Get());
    if (list_) Destroy(list_.Get());
    blocker_ = nullptr, list_ = nullptr;
}
void Dropdown::OnPointerClick(PointerEventData& data) {
    if (data.button == 0) Show();
}
void Dropdown::OnSubmit(EventData&) {
    Show();
}
void Dropdown::OnCancel(EventData&) {
    Hide();
}
void Dropdown::WhenDisabled() {
    // The blocker lies below the root canvas and not below this object, so it would stay behind if
    // it weren't removed here.
    Hide();
    Selectable::WhenDisabled();
}
}  // namespace engine

GROWS(engine::Dropdown::options);

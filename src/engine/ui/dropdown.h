#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "engine/ui/text.h"
#include "engine/ui/toggle.h"

/// A list that opens on a click and gives one of its options. `itemTemplate` is an inactive object below it with a
/// scroll view or plain content, in which one object carries a Toggle: that one is copied for every option.
/// While it is open, a blocker over the whole canvas catches clicks beside the list and closes it.
/// Example: dropdown->AddOptions({"低", "中", "高"}); dropdown->onValueChanged.Add([](int quality) { ... });
namespace engine {

struct DropdownOption {
    std::string text;
    Ref<Sprite> image;
};

class Dropdown : public Selectable, public IPointerClick, public ISubmit, public ICancel {
public:
    Ref<RectTransform> itemTemplate;
    Ref<Text> captionText, itemText;  // `itemText` and `itemImage` lie in the template
    Ref<Image> captionImage, itemImage;
    std::vector<DropdownOption> options;  // call RefreshShownValue after changing them by hand
    Event<int> onValueChanged;

    /// The last option where a list that was filled anew is too short for what was chosen.
    int Value() const { return std::min(value_, std::max(int(options.size()) - 1, 0)); }
    void SetValue(int value);
    void AddOption(const DropdownOption& option);
    void AddOptions(const std::vector<std::string>& texts);
    void ClearOptions();
    void RefreshShownValue();

    void Show();
    void Hide();
    bool IsOpen() const { return bool(list_); }

    void OnPointerClick(PointerEventData& data) override;
    void OnSubmit(EventData& data) override;
    void OnCancel(EventData& data) override;
    void WhenStarted() override;
    void WhenDisabled() override;

protected:
    /// What catches the clicks beside the list; it may carry a button, which closes the list.
    virtual SceneObject* CreateBlocker(Canvas& rootCanvas);

private:
    void Choose(int index);
    int value_ = 0;
    Ref<SceneObject> list_, blocker_;
};
}  // namespace engine

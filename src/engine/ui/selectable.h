#pragma once
#include "engine/script/callback.h"
#include "engine/ui/event_data.h"
#include "engine/ui/image.h"
#include "engine/ui/interface_part.h"

/// The ground of all controls: an interactable flag and a look for each state, by colour or by sprite.
/// Derived controls override the pointer and life-cycle steps and call the base first. States are shown whatever a
/// derived class does with the events. Example:
///     auto* close = object->AddComponent<Button>();
///     close->onClick.Add([panel] { Destroy(panel); });
namespace engine {

enum class Transition { None, ColorTint, SpriteSwap };
enum class SelectionState { Normal, Highlighted, Pressed, Selected, Disabled };

struct ColorBlock {
    Color normalColor{1, 1, 1, 1}, highlightedColor{0.96f, 0.96f, 0.96f, 1}, pressedColor{0.78f, 0.78f, 0.78f, 1},
        selectedColor{0.96f, 0.96f, 0.96f, 1}, disabledColor{0.78f, 0.78f, 0.78f, 0.5f};
    float strength = 1, fadeDuration = 0.1f;
};
struct SpriteState {
    Ref<Sprite> highlightedSprite, pressedSprite, selectedSprite, disabledSprite;  // none keeps the normal one
};

class Selectable : public Component,
                   public IPointerDown,
                   public IPointerUp,
                   public IPointerEnter,
                   public IPointerExit,
                   public ISelect,
                   public IDeselect,
                   public IMove {
public:
    bool Interactable() const { return interactable_; }
    void SetInteractable(bool interactable);
    /// Also by the canvas groups above.
    bool IsInteractable() const;

    Transition transition = Transition::ColorTint;
    ColorBlock colors;
    SpriteState spriteState;
    /// What shows the states; found on the same object when none is given.
    Graphic* TargetGraphic() const { return targetGraphic_.Get(); }
    void SetTargetGraphic(Graphic* graphic);
    Image* TargetImage() const { return dynamic_cast<Image*>(targetGraphic_.Get()); }

    SelectionState State() const;
    void Select();
    /// The nearest selectable in a direction, where the arrow keys go.
    Selectable* FindSelectable(vec3 direction) const;

    void OnPointerDown(PointerEventData& data) override;
    void OnPointerUp(PointerEventData& data) override;
    void OnPointerEnter(PointerEventData& data) override;
    void OnPointerExit(PointerEventData& data) override;
    void OnSelect(EventData& data) override;
    void OnDeselect(EventData& data) override;
    void OnMove(AxisEventData& data) override;

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenFocused(bool focused) override;

protected:
    /// Shows a state; `instant` without fading.
    virtual void ShowState(SelectionState state, bool instant);
    void UpdateState(bool instant = false);

private:
    friend class UiSystem;
    bool GroupsAllow() const;
    Ref<Graphic> targetGraphic_;
    bool interactable_ = true, pressed_ = false, inside_ = false, selected_ = false, shown_ = false;
    SelectionState shownState_ = SelectionState::Normal;
};

class Button : public Selectable, public IPointerClick, public ISubmit {
public:
    Event<> onClick;
    void OnPointerClick(PointerEventData& data) override;
    void OnSubmit(EventData& data) override;

private:
    void Press();
};
}  // namespace engine

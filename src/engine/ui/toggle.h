#pragma once
#include <vector>

#include "engine/ui/selectable.h"

/// Switches, alone or in groups in which one at a time is on.
/// Example: toggle->onValueChanged.Add([](bool on) { SetMusic(on); });
namespace engine {

class Toggle;

class ToggleGroup : public Component {
public:
    /// A click on the one that is on switches it off.
    bool allowSwitchOff = false;
    const std::vector<Ref<Toggle>>& Members() const { return members_; }
    bool AnyOn() const;
    std::vector<Toggle*> ActiveToggles() const;
    void SetAllOff();

private:
    friend class Toggle;
    void Join(Toggle& toggle);
    void Leave(Toggle& toggle);
    void TurnedOn(Toggle& toggle);
    std::vector<Ref<Toggle>> members_;
};

class Toggle : public Selectable, public IPointerClick, public ISubmit {
public:
    Ref<Graphic> graphic;  // the mark, seen while it is on
    bool IsOn() const { return isOn_; }
    /// Tells a real change. In a group, switching the last one off needs `allowSwitchOff`.
    void SetOn(bool on) { Set(on, true); }
    void SetOnSilently(bool on) { Set(on, false); }
    ToggleGroup* Group() const { return group_.Get(); }
    void SetGroup(ToggleGroup* group);
    Event<bool> onValueChanged;

    void OnPointerClick(PointerEventData& data) override;
    void OnSubmit(EventData& data) override;
    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend class ToggleGroup;
    void Set(bool on, bool tell);
    void Flip();
    void ShowMark(bool instant);
    bool isOn_ = false;
    Ref<ToggleGroup> group_;
};
}  // namespace engine

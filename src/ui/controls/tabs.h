#pragma once
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/ui/selectable.h"

/// Tabs that switch pages, and on/off switches of the panels. Both show and hide lists of objects by their state; a
/// page is hidden by its scale and stays active.
/// Example:
///     bag->SetGroup(pages), bag->content = {bagPage};
///     bag->actionClick = [] { FillBag(); };
class UISelectable : public engine::Selectable {
public:
    using Objects = std::vector<engine::Ref<engine::SceneObject>>;
    Objects brightObject, darkObject;  // active while on, while off
    Objects content;                   // the page: full scale while on, none while off
    void NotifyObject(bool isOn);
};

class UITabGroup;

class UITab : public UISelectable, public engine::IPointerClick {
public:
    using Callback = engine::Callback<void()>;
    Callback actionPublic, actionClick;  // turned on, told in this order
    Callback actionSelectedClick;        // clicked while it is on
    Callback actionDisableClick;         // clicked while `isEnable` is false
    engine::Ref<UITabGroup> group;
    bool isEnable = true;  // a click may turn it on
    bool _isOn = false;    // as authored; `Set` changes it

    bool IsOn() const { return _isOn; }
    void Set(bool value);
    void SetGroup(UITabGroup* group);
    void RegisterTabGroup();
    void UnRegisterTabGroup();
    void AddContent(engine::SceneObject* obj);
    void ClearContent() { content.clear(); }

    void OnPointerClick(engine::PointerEventData& data) override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
};

/// At most one of its tabs is on. Tabs join when they are enabled and leave when they are disabled. When the group
/// starts without a tab that is on, it turns on the first. A tab that was hidden while another one was chosen is off
/// when it joins again, which is not told.
class UITabGroup : public engine::Component {
public:
    std::vector<engine::Ref<UITab>> tabList;  // in order of joining
    void RegisterTab(UITab* tab);
    void UnRegisterTab(UITab* tab);
    /// Turns the others off.
    void NotifyUITabOn(UITab* tab);
    void Choose(UITab* tab) {
        if (begun_) chosen_ = tab;  // before, those that are on in the file are equal
    }
    void WhenStarted() override;

private:
    engine::Ref<UITab> chosen_;  // last, hidden or not
    bool begun_ = false;
};

class UIToggle : public UISelectable, public engine::IPointerClick {
public:
    engine::Callback<void(bool)> actionChange;
    bool _isOn = false;  // as authored; `Set` changes it
    bool IsOn() const { return _isOn; }
    void Set(bool value);

    void OnPointerClick(engine::PointerEventData& data) override { Set(!_isOn); }
    void WhenCreated() override;
    void WhenDestroyed() override { actionChange = nullptr; }
};

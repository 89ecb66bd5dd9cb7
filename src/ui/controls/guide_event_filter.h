#pragma once
#include "engine/script/callback.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_data.h"

/// Lies over the whole screen while a lesson points at one control: whatever the player does anywhere goes to that
/// control, and then to the lesson.
///
///     filter:SetGuideTarget(bagButton)
///     filter.actionClick = function() nextStep() end
///
/// Threads: main thread.
class GuideEventFilter : public engine::Component,
                         public engine::IPointerClick,
                         public engine::IPointerDown,
                         public engine::IPointerUp,
                         public engine::IDrag,
                         public engine::IBeginDrag,
                         public engine::IEndDrag,
                         public engine::IPointerEnter,
                         public engine::IPointerExit,
                         public engine::ISelect,
                         public engine::IDeselect,
                         public engine::IMove {
public:
    using Action = engine::Callback<void()>;
    using Pointer = engine::PointerEventData;
    Action actionClick;  // not for what ended a drag
    Action actionPointDown, actionPointUp, actionDrag, actionBeginDrag, actionEndDrag, actionPointEnter,
        actionPointExit, actionSelect, actionDeselect, actionMove;
    engine::Ref<engine::SceneObject> go;  // the control

    void SetGuideTarget(engine::SceneObject* object);
    void ReleaseGuideTarget();
    /// As if the player had done it.
    void InvokePointDown();
    void InvokePointUp();
    void InvokePointClick();
    /// Clicks a button or a tab that needn't be the target; anything else gets a release.
    void TriggerBtnEvent(engine::SceneObject* object);

    engine::Canvas* uiRootCanvas();
    /// The panel that the filter is on.
    engine::Transform* guideRoot();
    /// The panel that an object is on.
    engine::Transform* GetUIRoot(engine::Transform* transform);
    /// The first other panel under the filter's own place.
    engine::Transform* GetCastUIRoot();

    void OnPointerClick(Pointer& data) override;
    void OnPointerDown(Pointer& data) override;
    void OnPointerUp(Pointer& data) override;
    void OnDrag(Pointer& data) override;
    void OnBeginDrag(Pointer& data) override;
    void OnEndDrag(Pointer& data) override;
    void OnPointerEnter(Pointer& data) override;
    void OnPointerExit(Pointer& data) override;
    void OnSelect(engine::EventData& data) override;
    void OnDeselect(engine::EventData& data) override;
    void OnMove(engine::AxisEventData& data) override;

private:
    engine::Ref<engine::Transform> _guideRoot;
    engine::Ref<engine::Canvas> rootCanvas;
};

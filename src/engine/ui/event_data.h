#pragma once
#include <vector>

#include "engine/base/maths.h"
#include "engine/scene/scene_object.h"

/// What handlers of the interface are told, and the interfaces that make a component a handler.
/// A pointer (finger or mouse button) has one PointerEventData from the first touch on; the same object arrives with
/// every event up to the release, and scripts may keep it. A component handles a kind of event by implementing its
/// interface:
///     class HotSpot : public Component, public IPointerClick {
///         void OnPointerClick(PointerEventData& data) override { ... }
///     };
/// Order of a tap: enter, down, up, click, exit (fingers). Of a drag: enter, down, drag begin, drag..., up, click
/// (unless another object took the drag), drag end, exit. `dragging` is still set during up and click.
namespace engine {

class Camera;
class Canvas;
class EventSystem;

class EventData : public Counted {
public:
    bool used = false;  // a handler may mark it; the event system ignores the mark
};

/// One thing of the interface under a point.
struct UiHit {
    Ref<SceneObject> object;
    Ref<Canvas> canvas;
    vec3 worldPosition{0};
    vec2 screenPosition{0};
    float distance = 0;  // along the camera's ray; 0 without a camera
    int sortingOrder = 0;
    int depth = 0;  // place in the drawing order of its canvas
    explicit operator bool() const { return bool(object); }
};

class PointerEventData : public EventData {
public:
    int pointerId = -1;  // the finger's number; -1, -2, -3: left, right, middle mouse button
    int button = 0;      // 0 left or finger, 1 right, 2 middle
    vec2 position{0};    // pixels on the screen, y up
    vec2 delta{0};       // since the last frame
    vec2 pressPosition{0};
    vec2 scrollDelta{0};
    int clickCount = 0;  // 2 for the second press of a quick pair on the same object
    double clickTime = 0;
    bool dragging = false;
    bool useDragThreshold = true;
    bool eligibleForClick = false;
    UiHit currentRaycast;                   // what lies under the pointer
    UiHit pressRaycast;                     // what lay there when it went down
    Ref<SceneObject> pointerEnter;          // the deepest object that was entered
    Ref<SceneObject> pointerPress;          // who took the press, or will take the click
    Ref<SceneObject> rawPointerPress;       // what was hit by the press, handler or not
    Ref<SceneObject> pointerDrag;           // who takes the drag
    Ref<SceneObject> lastPress;             // who took the press before, for counting clicks
    std::vector<Ref<SceneObject>> hovered;  // entered objects, the deepest first

    /// Of the canvas that was pressed; none for one drawn straight onto the screen.
    Camera* PressCamera() const;
};

enum class MoveDirection { Left, Up, Right, Down, None };
class AxisEventData : public EventData {
public:
    vec2 moveVector{0};
    MoveDirection moveDirection = MoveDirection::None;
};

struct IPointerEnter {
    virtual ~IPointerEnter() = default;
    virtual void OnPointerEnter(PointerEventData& data) = 0;
};
struct IPointerExit {
    virtual ~IPointerExit() = default;
    virtual void OnPointerExit(PointerEventData& data) = 0;
};
struct IPointerDown {
    virtual ~IPointerDown() = default;
    virtual void OnPointerDown(PointerEventData& data) = 0;
};
struct IPointerUp {
    virtual ~IPointerUp() = default;
    virtual void OnPointerUp(PointerEventData& data) = 0;
};
struct IPointerClick {
    virtual ~IPointerClick() = default;
    virtual void OnPointerClick(PointerEventData& data) = 0;
};
/// Told to the future taker of a drag with the press: it may switch the threshold off.
struct IPotentialDrag {
    virtual ~IPotentialDrag() = default;
    virtual void OnPotentialDrag(PointerEventData& data) = 0;
};
struct IBeginDrag {
    virtual ~IBeginDrag() = default;
    virtual void OnBeginDrag(PointerEventData& data) = 0;
};
/// Only objects with this one are dragged.
struct IDrag {
    virtual ~IDrag() = default;
    virtual void OnDrag(PointerEventData& data) = 0;
};
struct IEndDrag {
    virtual ~IEndDrag() = default;
    virtual void OnEndDrag(PointerEventData& data) = 0;
};
struct IDrop {
    virtual ~IDrop() = default;
    virtual void OnDrop(PointerEventData& data) = 0;
};
struct IScroll {
    virtual ~IScroll() = default;
    virtual void OnScroll(PointerEventData& data) = 0;
};
struct ISelect {
    virtual ~ISelect() = default;
    virtual void OnSelect(EventData& data) = 0;
};
struct IDeselect {
    virtual ~IDeselect() = default;
    virtual void OnDeselect(EventData& data) = 0;
};
/// Each frame while its object is selected.
struct IUpdateSelected {
    virtual ~IUpdateSelected() = default;
    virtual void OnUpdateSelected(EventData& data) = 0;
};
struct IMove {
    virtual ~IMove() = default;
    virtual void OnMove(AxisEventData& data) = 0;
};
struct ISubmit {
    virtual ~ISubmit() = default;
    virtual void OnSubmit(EventData& data) = 0;
};
struct ICancel {
    virtual ~ICancel() = default;
    virtual void OnCancel(EventData& data) = 0;
};

enum class UiEvent {
    PointerEnter,
    PointerExit,
    PointerDown,
    PointerUp,
    PointerClick,
    PotentialDrag,
    BeginDrag,
    Drag,
    EndDrag,
    Drop,
    Scroll,
    Select,
    Deselect,
    UpdateSelected,
    Move,
    Submit,
    Cancel
};
}  // namespace engine

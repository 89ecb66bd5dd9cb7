#pragma once
#include <optional>
#include <vector>

#include "engine/scene/component.h"
#include "engine/ui/event_data.h"

/// Turns the player's input into events of the interface. A component, as on "UICanvas/EventSystem": without an active
/// one nothing on the interface reacts; of several the first counts.
/// An event goes to the top object under the pointer or its nearest ancestor that handles this kind; disabled
/// components get none. A drag stays with the object on which it began. Example:
///     std::vector<UiHit> hits;
///     EventSystem::Current()->RaycastAll(data, hits);                  // front-most first, covered ones too
///     EventSystem::Execute(target, UiEvent::PointerClick, data);       // to all handlers of that object
namespace engine {

class EventSystem : public Component {
public:
    /// The active one of the current world, or none.
    static EventSystem* Current();

    int pixelDragThreshold = 10;
    bool sendNavigationEvents = true;  // moves by the arrow keys, submit by return, cancel by escape
    Ref<SceneObject> firstSelected;    // selected at the start

    void RaycastAll(const PointerEventData& data, std::vector<UiHit>& hits) const;
    /// A new, empty event of no pointer.
    Ptr<PointerEventData> NewEvent() const { return Make<PointerEventData>(); }
    /// Whether a pointer is over something of the interface. Without a number: any finger or the mouse.
    bool IsPointerOverObject(std::optional<int> pointerId = {}) const;

    SceneObject* Selected() const { return selected_.Get(); }
    /// Deselects the old one first. None is fine.
    void SetSelected(SceneObject* object);

    /// Calls every component of the object that handles the kind, in their order; false when there was none. Nothing
    /// happens for a missing or inactive object. Raises an error where handlers pass an event on in a circle.
    static bool Execute(SceneObject* object, UiEvent kind, EventData& data);
    /// The object or its nearest ancestor that handles the kind; none when there is none.
    static SceneObject* HandlerOf(SceneObject* object, UiEvent kind);
    /// Execute on HandlerOf; answers who got it.
    static SceneObject* ExecuteAbove(SceneObject* object, UiEvent kind, EventData& data);

    void WhenStarted() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenFocused(bool focused) override;
    /// One step; the frame calls it for the current one.
    void Process();

private:
    PointerEventData& PointerOf(int pointerId);
    void ProcessPointers();
    void Move(PointerEventData& data, vec2 position, vec2 delta);
    void Press(PointerEventData& data);
    void Release(PointerEventData& data);
    void Drag(PointerEventData& data);
    void Hover(PointerEventData& data, SceneObject* target);
    void Cancel(PointerEventData& data);
    void ProcessKeys();

    std::vector<Ptr<PointerEventData>> pointers_;
    Ref<SceneObject> selected_;
    bool selecting_ = false;
    double nextMove_ = 0;
    MoveDirection lastMove_ = MoveDirection::None;
    std::vector<UiHit> hits_;
    Ptr<EventData> update_;
};
}  // namespace engine

/*
 * Turns fingers, mouse buttons and keys into calls of handler methods on scene objects. Process
 * does one step: it tells the selected object, works through the input's moments, then looks at
 * the keys. For a pointer, Move stores the position and what lies beneath it; Press, Hover, Drag
 * and Release compare that with what its PointerEventData remembers and send events through
 * Execute, while HandlerOf climbs to the object that takes them. Move has to come first, as the
 * others work on what it stored. Handlers may disable this component during a call, so activity is
 * checked again between steps.
 */
#include "engine/ui/event_system.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/input/input.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/ui_system.h"

namespace engine {

// Goes by the canvas of the press, not the one now under the pointer, so the answer stays the same
// while a drag wanders over other canvases.
Camera* PointerEventData::PressCamera() const {
    return pressRaycast.canvas ? pressRaycast.canvas->WorldCamera() : nullptr;
}

// --- handlers -------------------------------------------------------------------------------------------------------

/// Calls `visit` with the component as the interface of the kind.
template <class I, class D>
static bool Tell(Component& component, void (I::*call)(D&), EventData* data) {
    // A cast across: the interfaces don't derive from Component, so the real class of the
    // component decides whether it handles the kind.
    I* handler = dynamic_cast<I*>(&component);
    if (!handler) return false;
    // This cast is unchecked; it relies on Execute having compared the data's class with the kind.
    if (data) (handler->*call)(static_cast<D&>(*data));
    return true;
}
/// Without data only whether it would.
static bool Handle(Component& c, UiEvent kind, EventData* data) {
    // A kind added to UiEvent needs a case here as well: without one it ends at the `false` below,
    // and no component counts as its handler.
    switch (kind) {
        case UiEvent::PointerEnter:
            return Tell(c, &IPointerEnter::OnPointerEnter, data);
        case UiEvent::PointerExit:
            return Tell(c, &IPointerExit::OnPointerExit, data);
        case UiEvent::PointerDown:
            return Tell(c, &IPointerDown::OnPointerDown, data);
        case UiEvent::PointerUp:
            return Tell(c, &IPointerUp::OnPointerUp, data);
        case UiEvent::PointerClick:
            return Tell(c, &IPointerClick::OnPointerClick, data);
        case UiEvent::PotentialDrag:
            return Tell(c, &IPotentialDrag::OnPotentialDrag, data);
        case UiEvent::BeginDrag:
            return Tell(c, &IBeginDrag::OnBeginDrag, data);
        case UiEvent::Drag:
            return Tell(c, &IDrag::OnDrag, data);
        case UiEvent::EndDrag:
            return Tell(c, &IEndDrag::OnEndDrag, data);
        case UiEvent::Drop:
            return Tell(c, &IDrop::OnDrop, data);
        case UiEvent::Scroll:
            return Tell(c, &IScroll::OnScroll, data);
        case UiEvent::Select:
            return Tell(c, &ISelect::OnSelect, data);
        case UiEvent::Deselect:
            return Tell(c, &IDeselect::OnDeselect, data);
        case UiEvent::UpdateSelected:
            return Tell(c, &IUpdateSelected::OnUpdateSelected, data);
        case UiEvent::Move:
            return Tell(c, &IMove::OnMove, data);
        case UiEvent::Submit:
            return Tell(c, &ISubmit::OnSubmit, data);
        case UiEvent::Cancel:
            return Tell(c, &ICancel::OnCancel, data);
    }
    return false;
}
static bool WantsPointerData(UiEvent kind) {
    // Rests on the order of UiEvent: the kinds up to Scroll carry pointer data, those from Select
    // on don't. A new pointer kind has to stand before Scroll.
    return kind <= UiEvent::Scroll;
}

bool EventSystem::Execute(SceneObject* object, UiEvent kind, EventData& data) {
    if (!object || !object->Active()) return false;
    // Move needs an AxisEventData, the other kinds after Scroll take any EventData. Checked here
    // because Tell casts without a test.
    bool fits = WantsPointerData(kind) ? dynamic_cast<PointerEventData*>(&data) != nullptr
                                       : kind != UiEvent::Move || dynamic_cast<AxisEventData*>(&data) != nullptr;
    if (!fits) throw ScriptError("this kind of event wants other event data");
    // Handlers pass events on; where they do so in a circle, the innermost one gets an error, and nothing more is passed
    // on until the outermost one ends: several handlers at each level would be millions of calls.
    static int depth = 0;
    static bool circle = false;
    struct Level {
        Level() { ++depth; }
        ~Level() {
            if (--depth == 0) circle = false;
        }
    };
    if (circle) return false;
    // With 20 calls already nested, the next one throws. It does so before `level` exists, so the
    // refused call isn't counted, and `circle` stays set until the depth is back at 0.
    circle = depth >= 20;
    if (circle) throw ScriptError(Print("{} passes an event on in a circle", object->Describe()));
    const Level level;
    CallScope scope;
    // Holds the event until the last handler has run, even if a handler makes the pointer list
    // drop it.
    Ptr<EventData> keep(&data);
    bool handled = false;
    // By index: handlers may add and remove components.
    for (size_t i = 0, count = object->Components().size(); i < count && i < object->Components().size(); ++i) {
        // `count` was taken before the first call, so components that handlers append meanwhile
        // don't get this event; the second bound guards against a list that has shrunk.
        Component* component = object->Components()[i];
        if (!component->ActiveAndEnabled() || !Handle(*component, kind, nullptr)) continue;
        // Set before the call: a handler that throws still counts as having handled the event, and
        // the components after it are still told.
        handled = true;
        try {
            Handle(*component, kind, &data);
        } catch (const std::exception& error) {
            LogException(error, component->Describe());
        }
    }
    return handled;
}
SceneObject* EventSystem::HandlerOf(SceneObject* object, UiEvent kind) {
    for (; object; object = object->Parent()) {
        // An inactive object is passed over, but the climb goes on to its parents. Passing no data
        // to Handle makes it a mere question, so nothing is called here.
        if (!object->Active()) continue;
        for (Component* component : object->Components())
            if (component->ActiveAndEnabled() && Handle(*component, kind, nullptr)) return object;
    }
    return nullptr;
}
SceneObject* EventSystem::ExecuteAbove(SceneObject* object, UiEvent kind, EventData& data) {
    SceneObject* handler = HandlerOf(object, kind);
    if (handler) Execute(handler, kind, data);
    return handler;
}

// --- which one ------------------------------------------------------------------------------------------------------

namespace {
// One list per world, in the order of enabling. Current takes the front: with A and B enabled A
// counts; once A is disabled and enabled again it stands at the back, and B counts.
struct ActiveEventSystems {
    explicit ActiveEventSystems(World&) {}
    std::vector<EventSystem*> all;
};
}  // namespace

EventSystem* EventSystem::Current() {
    if (!World::Exists()) return nullptr;
    auto* systems = World::Current().Made<ActiveEventSystems>();
    return systems && !systems->all.empty() ? systems->all.front() : nullptr;
}
void EventSystem::WhenEnabled() {
    GetWorld().Get<UiSystem>();
    GetWorld().Get<Input>();
    GetWorld().Get<ActiveEventSystems>().all.push_back(this);
}
void EventSystem::WhenDisabled() {
    // Out of the list first, so handlers told below already find another system, or none, through
    // Current.
    std::erase(GetWorld().Get<ActiveEventSystems>().all, this);
    if (Dying()) return;
    // Walks a copy, because the handlers that Cancel calls may change `pointers_`. The pressed
    // objects get their release and the entered ones their exit before the list is emptied.
    for (auto& pointer : std::vector(pointers_)) Cancel(*pointer);
    pointers_.clear();
    SetSelected(nullptr);
}
/// Who holds a button down and goes to another window hasn't clicked.
void EventSystem::WhenFocused(bool focused) {
    if (focused) return;
    for (auto& pointer : std::vector(pointers_)) Cancel(*pointer);
}
void EventSystem::WhenStarted() {
    // Leaves a selection alone that a script made before the start.
    if (firstSelected && !selected_) SetSelected(firstSelected.Get());
}

// --- pointers -------------------------------------------------------------------------------------------------------

void EventSystem::RaycastAll(const PointerEventData& data, std::vector<UiHit>& hits) const {
    GetWorld().Get<UiSystem>().RaycastAll(data.position, hits);
}

PointerEventData& EventSystem::PointerOf(int pointerId) {
    for (auto& pointer : pointers_)
        if (pointer->pointerId == pointerId) return *pointer;
    pointers_.push_back(Make<PointerEventData>());
    pointers_.back()->pointerId = pointerId;
    // Mouse ids count down from -1: -1 gives button 0, -2 gives 1, -3 gives 2. Fingers have ids
    // from 0 on and act as button 0.
    pointers_.back()->button = pointerId < 0 ? -pointerId - 1 : 0;
    return *pointers_.back();
}
bool EventSystem::IsPointerOverObject(std::optional<int> pointerId) const {
    for (auto& pointer : pointers_)
        if ((!pointerId || pointer->pointerId == *pointerId) && pointer->pointerEnter) return true;
    return false;
}

void EventSystem::Move(PointerEventData& data, vec2 position, vec2 delta) {
    data.position = position;
    data.delta = delta;
    RaycastAll(data, hits_);
    // With nothing hit an empty UiHit replaces the old one; otherwise the last object would still
    // count as lying under the pointer.
    data.currentRaycast = hits_.empty() ? UiHit() : hits_.front();
}

void EventSystem::Hover(PointerEventData& data, SceneObject* target) {
    // Compares the parent chain of the target with the remembered one without building a list.
    // They are equal only if both end together; then there is nothing to send, the usual case for
    // a resting pointer.
    size_t same = 0;
    SceneObject* above = target;
    while (above && same < data.hovered.size() && data.hovered[same] == above) above = above->Parent(), ++same;
    if (!above && same == data.hovered.size()) return;
    std::vector<Ref<SceneObject>> now;
    for (SceneObject* object = target; object; object = object->Parent()) now.push_back(object);
    // The new state is stored before anything is sent, so handlers see it. Exits go first, then
    // enters, and objects in both chains get neither: from button A to button B in one panel, A is
    // left, B is entered and the panel hears nothing.
    auto before = std::exchange(data.hovered, now);
    data.pointerEnter = target;
    for (auto& object : before)
        if (object && std::find(now.begin(), now.end(), object) == now.end())
            Execute(object.Get(), UiEvent::PointerExit, data);
    for (auto& object : now)
        if (object && std::find(before.begin(), before.end(), object) == before.end())
            Execute(object.Get(), UiEvent::PointerEnter, data);
}

void EventSystem::Press(PointerEventData& data) {
    const auto lead = GetWorld().Get<Input>().BeginLead();
    SceneObject* hit = data.currentRaycast.object.Get();
    data.eligibleForClick = true;
    data.dragging = false;
    data.useDragThreshold = true;
    data.pressPosition = data.position;
    data.pressRaycast = data.currentRaycast;
    // Happens before PointerDown, so a handler of the press can select its own object afterwards
    // without losing it again. A press on a child of the selected object keeps the selection, as
    // HandlerOf climbs to it.
    if (selected_ && HandlerOf(hit, UiEvent::Select) != selected_) SetSelected(nullptr);
    Hover(data, hit);

    SceneObject* pressed = ExecuteAbove(hit, UiEvent::PointerDown, data);
    // An object that handles clicks but not presses is remembered too, since Release clicks only
    // what stands in `pointerPress`.
    if (!pressed) pressed = HandlerOf(hit, UiEvent::PointerClick);
    double now = GetWorld().clock.realTime;
    // The time runs from the press before, not from the first: presses on one object at 1.0, 1.2
    // and 1.4 seconds count 1, 2, 3, and another at 1.8 starts again at 1.
    bool quick = pressed && data.lastPress == pressed && now - data.clickTime < 0.3;
    data.clickCount = quick ? data.clickCount + 1 : 1;
    data.clickTime = now;
    data.pointerPress = data.lastPress = pressed;
    data.rawPointerPress = hit;
    data.pointerDrag = HandlerOf(hit, UiEvent::Drag);
    // Comes after `useDragThreshold` was reset above, so what the handler sets there holds for
    // this press.
    if (data.pointerDrag) Execute(data.pointerDrag.Get(), UiEvent::PotentialDrag, data);
}

void EventSystem::Drag(PointerEventData& data) {
    if (!data.pointerDrag || data.delta == vec2(0)) return;
    if (!data.dragging) {
        // Measured from the place of the press, not from the last frame. With a threshold of 10, a
        // press at (100, 100) moved to (106, 107) is about 9.2 pixels away and waits; at (106,
        // 108) it is exactly 10 and begins.
        if (data.useDragThreshold && glm::distance(data.position, data.pressPosition) < float(pixelDragThreshold))
            return;
        data.dragging = true;
        Execute(data.pointerDrag.Get(), UiEvent::BeginDrag, data);
    }
    if (data.pointerPress && data.pointerPress != data.pointerDrag) {
        // Another object took the drag: the pressed one gets its release now, and no click.
        Execute(data.pointerPress.Get(), UiEvent::PointerUp, data);
        data.eligibleForClick = false;
        data.pointerPress = nullptr;
        data.rawPointerPress = nullptr;
    }
    // Also reached in the call that began the drag, so BeginDrag is followed at once by a first
    // Drag.
    Execute(data.pointerDrag.Get(), UiEvent::Drag, data);
}

void EventSystem::Release(PointerEventData& data) {
    const auto lead = GetWorld().Get<Input>().BeginLead();
    SceneObject* hit = data.currentRaycast.object.Get();
    Ref<SceneObject> pressed = data.pointerPress;
    Execute(pressed.Get(), UiEvent::PointerUp, data);
    // The click needs the same object at both ends: what lies under the pointer now must lead to
    // the object that was pressed. Dragging alone doesn't prevent it, if that object also takes
    // the drag. A drop is tried only where no click was sent.
    if (pressed && data.eligibleForClick && HandlerOf(hit, UiEvent::PointerClick) == pressed)
        Execute(pressed.Get(), UiEvent::PointerClick, data);
    else if (data.pointerDrag && data.dragging)
        ExecuteAbove(hit, UiEvent::Drop, data);
    data.eligibleForClick = false;
    data.pointerPress = nullptr;
    data.rawPointerPress = nullptr;
    // EndDrag follows the drop, and `dragging` and `pointerDrag` are cleared after it, so handlers
    // of up, click and drop can still read them.
    if (data.pointerDrag && data.dragging) Execute(data.pointerDrag.Get(), UiEvent::EndDrag, data);
    data.dragging = false;
    data.pointerDrag = nullptr;
}

void EventSystem::Cancel(PointerEventData& data) {
    if (data.pointerPress || data.dragging) {
        data.currentRaycast = {};  // over nothing: no click
        Release(data);
    }
    Hover(data, nullptr);
}

void EventSystem::Process() {
    World& world = GetWorld();
    Input& input = world.Get<Input>();
    CallScope scope;
    if (SceneObject* selected = selected_.Get()) {
        if (!update_ || update_->Holders() > 1) update_ = Make<EventData>();  // a handler kept the last one
        Execute(selected, UiEvent::UpdateSelected, *update_);
    }
    bool first = true;
    input.EachMoment([&] {
        if (!ActiveAndEnabled()) return;
        // The first moment needs no preparation. Before later ones, objects marked for destruction
        // are removed and the interface is updated, or a second press in the same frame could hit
        // something the first one closed.
        if (!std::exchange(first, false)) {  // the next press meets what the one before has left
            world.DestroyMarked();
            world.Get<UiSystem>().UpdateNow();
        }
        ProcessPointers();
    });
    // Keys are looked at once per step, after the moments, and not at all if a handler has
    // disabled this component.
    if (ActiveAndEnabled()) ProcessKeys();
}

void EventSystem::ProcessPointers() {
    Input& input = GetWorld().Get<Input>();
    bool touched = false;
    auto touches = input.Touches();  // handlers may wait for the next frame inside a call
    for (const Touch& touch : touches) {
        touched = true;
        if (touch.phase == TouchPhase::Began) {  // a new press is a new event; quick ones go on counting
            for (size_t i = 0; i < pointers_.size(); ++i) {
                if (pointers_[i]->pointerId != touch.fingerId) continue;
                // Scripts may have kept the old event, so it isn't overwritten. The click count,
                // time and last object move over, because Press reads them to recognise a quick
                // pair.
                auto fresh = Make<PointerEventData>();
                fresh->pointerId = touch.fingerId;
                fresh->clickCount = pointers_[i]->clickCount, fresh->clickTime = pointers_[i]->clickTime,
                fresh->lastPress = pointers_[i]->lastPress;
                pointers_[i] = fresh;
            }
        }
        // Holds the event during the handlers: WhenDisabled, which they may trigger, empties
        // `pointers_`.
        Ptr<PointerEventData> data(&PointerOf(touch.fingerId));
        Move(*data, touch.position, touch.delta);
        if (touch.phase == TouchPhase::Began) {
            Press(*data);
        } else if (touch.phase != TouchPhase::Canceled) {
            Hover(*data, data->currentRaycast.object.Get());
            Drag(*data);
        }
        // A lifted finger has first had its hover and drag at the final position above. Then it
        // leaves what it was over, as a finger, unlike the mouse, doesn't rest anywhere after the
        // release.
        if (touch.phase == TouchPhase::Ended) Release(*data), Hover(*data, nullptr);
        if (touch.phase == TouchPhase::Canceled) Cancel(*data);
        if (!ActiveAndEnabled()) return;
    }

    if (!touched && input.HasMouse()) {
        for (int button = 0; button < 3; ++button) {
            bool down = input.ButtonDown(button), up = input.ButtonUp(button);
            // The right and middle buttons are skipped while idle; the left one goes on, because
            // its event also carries the hovering and the wheel.
            if (button > 0 && !down && !up && !input.Button(button)) continue;
            if (down) {
                for (size_t i = 0; i < pointers_.size(); ++i) {
                    if (pointers_[i]->pointerId != -1 - button) continue;
                    auto fresh = Make<PointerEventData>();
                    const PointerEventData& old = *pointers_[i];
                    fresh->pointerId = old.pointerId, fresh->button = old.button;
                    fresh->clickCount = old.clickCount, fresh->clickTime = old.clickTime,
                    fresh->lastPress = old.lastPress;
                    // Unlike a finger, the mouse is already over something when it goes down.
                    // Without the copied chain, Hover would send those objects a second enter.
                    fresh->pointerEnter = old.pointerEnter, fresh->hovered = old.hovered;
                    pointers_[i] = fresh;
                }
            }
            Ptr<PointerEventData> data(&PointerOf(-1 - button));
            Move(*data, input.MousePosition(), input.MouseDelta());
            if (down)
                Press(*data);
            else if (button == 0)
                Hover(*data, data->currentRaycast.object.Get());
            // Tied to the left button's event, so one turn of the wheel isn't sent once per
            // button. The delta is cleared afterwards, as the event lives on.
            if (button == 0 && input.Wheel() != vec2(0)) {
                data->scrollDelta = input.Wheel();
                ExecuteAbove(data->currentRaycast.object.Get(), UiEvent::Scroll, *data);
                data->scrollDelta = vec2(0);
            }
            if (!down) Drag(*data);
            if (up) Release(*data);
            if (!ActiveAndEnabled()) return;
        }
    }
}

// --- selection and keys ---------------------------------------------------------------------------------------------

void EventSystem::SetSelected(SceneObject* object) {
    // While Deselect and Select are being sent, further calls from their handlers are ignored;
    // otherwise two handlers could select each other's objects without end. During Deselect,
    // `selected_` is still the old object.
    if (selecting_ || selected_ == object) return;
    selecting_ = true;
    auto data = Make<EventData>();
    Ref<SceneObject> next = object;
    Execute(selected_.Get(), UiEvent::Deselect, *data);
    selected_ = next;
    Execute(selected_.Get(), UiEvent::Select, *data);
    selecting_ = false;
}

void EventSystem::ProcessKeys() {
    if (!sendNavigationEvents || !selected_) return;
    World& world = GetWorld();
    Input& input = world.Get<Input>();
    if (input.KeyDown("return") || input.KeyDown("keypad enter")) {
        auto data = Make<EventData>();
        Execute(selected_.Get(), UiEvent::Submit, *data);
    }
    if (input.KeyDown("escape")) {
        auto data = Make<EventData>();
        // Reads the selection anew: the Submit above may have changed it, and Execute does nothing
        // if none is left.
        Execute(selected_.Get(), UiEvent::Cancel, *data);
    }
    struct Arrow {
        const char* key;
        MoveDirection direction;
        vec2 way;
    };
    static const Arrow arrows[] = {{"left", MoveDirection::Left, {-1, 0}},
                                   {"right", MoveDirection::Right, {1, 0}},
                                   {"up", MoveDirection::Up, {0, 1}},
                                   {"down", MoveDirection::Down, {0, -1}}};
    const Arrow* held = nullptr;
    // The loop doesn't stop at the first hit, so of several held arrows the last in the table
    // wins: down before up, up before right, right before left.
    for (auto& arrow : arrows)
        if (input.Key(arrow.key)) held = &arrow;
    MoveDirection direction = held ? held->direction : MoveDirection::None;
    double now = world.clock.realTime;
    bool fresh = direction != lastMove_;
    if (held && (fresh || now >= nextMove_)) {
        // A new direction moves at once and waits half a second, then repeats every tenth: held
        // from 2.0, it moves at about 2.0, 2.5 and 2.6. Since the wait counts from now, a slow
        // frame gives one move, not several to catch up.
        nextMove_ = now + (fresh ? 0.5 : 0.1);
        auto data = Make<AxisEventData>();
        data->moveDirection = direction, data->moveVector = held->way;
        Execute(selected_.Get(), UiEvent::Move, *data);
    }
    // Stored also when nothing is held, so the same arrow pressed again counts as new and moves
    // without waiting.
    lastMove_ = direction;
}
}  // namespace engine

GROWS(engine::EventSystem::pointers_);
GROWS(engine::EventSystem::hits_);

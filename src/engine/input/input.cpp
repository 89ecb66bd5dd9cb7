/*
 * Turns the touches, mouse events, keys and text fed in between frames into a state that holds for
 * a whole frame, and offers it to scripts. The `Feed...` calls put events and typing in line, and
 * `BeginFrame` takes them. An event that would hide a change just made is held back, so a frame
 * can fall into several moments, which `frame_` sums up and `EachMoment` shows one by one. Typing
 * takes a path of its own through `typing_`, `ahead_` and `typed_`, so that what is typed while a
 * text field is about to open can still reach it.
 */
#include "engine/input/input.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/base/text.h"
#include "engine/input/sdl_input.h"
#include "engine/phone/phone.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"

namespace engine {

Input::Input(World& world) : world_(world) {
    // The world keeps a call that holds `this`, so the input must stay at its address for as long
    // as that call can run.
    world.At(
        Stage::Input, [this] { BeginFrame(); }, 100);  // after the window was asked
}
Input& Input::Current() {
    return World::Current().Get<Input>();
}

static vec3 Measured(const Json& sensor) {
    vec3 value(0);
    References references;
    Convert<vec3>::FromJson(sensor, value, references);
    return value;
}
void Input::BeginFrame() {
    // Leaves just the `held` bit. This has to come before `TakeEvents`, since `Press` refuses to
    // change a key that still bears a mark of having gone down or up.
    for (auto& key : keys_) key.second &= held;
    TakeTyped();
    if (Phone* phone = world_.Made<Phone>()) {
        const Json& sensors = phone->Settings()["sensors"];
        // A sensor that the settings don't name keeps its last value.
        if (sensors.Has("acceleration")) acceleration_ = Measured(sensors["acceleration"]);
        if (sensors.Has("attitude")) attitude_ = FromEuler(Measured(sensors["attitude"]));
    }
    TakeEvents();
}

// Besides handing over what was typed since the last frame, this gathers in `ahead_` what a field
// that opens soon should get. After a press, the typing that followed it goes to `ahead_` alone;
// then, for five seconds or while a lead is held, new typing goes to both lists.
void Input::TakeTyped() {
    constexpr double soon = 5;  // seconds in which a finger may go up again and open a field
    const double now = world_.clock.realTime;
    typed_ = std::exchange(typing_, {});
    if (tapAt_) {
        // With two entries typed before the press and one after it, `tapAt_` is 2: the first two
        // stay in `typed_`, the third moves to `ahead_`.
        ahead_.assign(typed_.begin() + ptrdiff_t(*tapAt_), typed_.end());
        typed_.resize(*tapAt_);
        tapAt_.reset();
        tapTime_ = now;
    } else if (editing_) {
        // The field gets the earlier typing first, in the order it was typed, and once only.
        typed_.insert(typed_.begin(), ahead_.begin(), ahead_.end());
        ahead_.clear();
    } else if (now < tapTime_ + soon || !lead_.expired()) {
        ahead_.insert(ahead_.end(), typed_.begin(), typed_.end());
    } else {
        ahead_.clear();
    }
    // Entries without text are bare keys. Of these only backspace matters to a field that isn't
    // open yet, as it corrects the text before it.
    if (!editing_)
        std::erase_if(ahead_, [](const Typed& typed) { return typed.text.empty() && typed.key != "backspace"; });
    text_.clear();
    for (const Typed& typed : typed_) text_ += typed.text;
}

// --- moments --------------------------------------------------------------------------------------------------------

std::vector<Touch>::iterator Input::Moment::Find(int finger) {
    return std::ranges::find(touches, finger, &Touch::fingerId);
}
// Makes the next moment out of the last one: what is down stays down, while ended touches,
// movements and marks of change go.
void Input::Moment::GoOn() {
    std::erase_if(touches, [](const Touch& touch) { return touch.phase >= TouchPhase::Ended; });
    for (Touch& touch : touches) touch.phase = TouchPhase::Stationary, touch.delta = vec2(0);
    for (uint8_t& button : buttons) button &= held;
    mouseDelta = wheel = vec2(0);
}
// Sums up two moments of one frame. Touches that ended in the earlier one and are gone from
// `later` stay in the sum, so their end is still seen.
void Input::Moment::Add(const Moment& later) {
    for (Touch touch : later.touches) {
        auto before = Find(touch.fingerId);
        if (before != touches.end() && touch.phase != TouchPhase::Began) {
            touch.delta += before->delta;
            // A finger that began and then moved or rested within the frame still counts as begun;
            // an end replaces any earlier phase.
            if (touch.phase == TouchPhase::Stationary ||
                (touch.phase == TouchPhase::Moved && before->phase == TouchPhase::Began))
                touch.phase = before->phase;
            *before = touch;
            continue;
        }
        if (before != touches.end()) touches.erase(before);  // up, and down again
        touches.push_back(touch);
    }
    mouse = later.mouse, mouseDelta += later.mouseDelta, wheel += later.wheel;
    // The marks of both moments are kept, but `held` comes from the later one. A button that went
    // down and then up has both marks and isn't held.
    for (size_t i = 0; i < std::size(buttons); ++i) buttons[i] = uint8_t((buttons[i] & ~held) | later.buttons[i]);
}

void Input::EachMoment(const std::function<void()>& visit) {
    const auto moments = moments_;  // a handler may run the next frame
    struct Visit {
        const Moment*& now;
        // Also runs when `visit` throws, so that `visited_` never outlives the copied moments it
        // points into.
        ~Visit() { now = nullptr; }
    } visiting{visited_};
    for (const Moment& moment : moments) {
        visited_ = &moment;
        visit();
    }
}

// Tells whether this event must stay in line behind an earlier one that was held back. Everything
// from `Mouse` to `Wheel` is one line, so a click can't overtake the movement before it.
bool Input::Event::WaitsFor(const Event& earlier) const {
    auto mouse = [](const Event& event) { return event.kind >= Mouse && event.kind <= Wheel; };
    // Presses and releases keep their order, whichever fingers they are of.
    auto turn = [](const Event& event) {
        return event.kind == Touch && (event.phase == TouchPhase::Began || event.phase >= TouchPhase::Ended);
    };
    return mouse(*this) ? mouse(earlier)
                        : (kind == earlier.kind && number == earlier.number && key == earlier.key) ||
                              (turn(*this) && turn(earlier));
}
void Input::TakeEvents() {
    // Cleared first, as it could otherwise point at a moment of a frame that is over.
    visited_ = nullptr;
    moments_.clear();
    // Down, up and down again of one button need three passes: each takes one change, and `GoOn`
    // then clears its mark. Keys get no such relief, their marks last until `BeginFrame`, so
    // `IsPress` must not hold for a key event or the loop could run for ever.
    do {
        now_.GoOn();
        size_t later = 0;
        for (size_t i = 0; i < waiting_.size(); ++i) {
            Event event = std::move(waiting_[i]);
            // The events held back in this pass are moved to the front, so the first `later`
            // places are just those that came earlier and still wait.
            bool waits = std::any_of(waiting_.begin(), waiting_.begin() + ptrdiff_t(later),
                                     [&](const Event& earlier) { return event.WaitsFor(earlier); });
            if (waits || !Take(event)) waiting_[later++] = std::move(event);
        }
        waiting_.resize(later);
        moments_.push_back(now_);
    } while (std::ranges::any_of(waiting_, &Event::IsPress));
    frame_ = moments_.front();
    for (size_t i = 1; i < moments_.size(); ++i) frame_.Add(moments_[i]);
}

void Input::FeedTouch(int finger, TouchPhase phase, vec2 position) {
    // Remembers how much had been typed before the press; with several presses in a frame the last
    // one counts.
    if (phase == TouchPhase::Began) tapAt_ = typing_.size();
    Feed({Event::Touch, position, finger, phase});
}
void Input::FeedButton(int button, bool down) {
    if (down) tapAt_ = typing_.size();
    Feed({.kind = Event::Button, .number = button, .down = down});
}

static bool WritesText(const std::string& key) {
    return Decode(key).size() == 1 || key == "space" || (key.starts_with("keypad ") && key != "keypad enter");
}
// Opens a text field at `place`, or closes it when `place` is null. What was typed ahead survives
// the opening only while the lead from `BeginLead` is still held.
void Input::EditText(const Rect* place) {
    editing_ = place != nullptr;
    if (editing_ && lead_.expired()) ahead_.clear();  // it has steered the hero
    if (editing_) {                                   // what is held down was meant for the game
        walked_ = down_;
        std::erase_if(waiting_, [](const Event& event) { return event.down && WritesText(event.key); });
        // The game sees these keys go up now. Their real release later finds them up already and
        // changes nothing.
        for (auto& [key, state] : keys_)
            if (state & held && WritesText(key)) state = wentUp;
    }
    if (editText) editText(place);
}
// The lead lasts as long as the caller keeps the returned pointer. A new one takes the place of
// the last, which then no longer counts.
Input::Lead Input::BeginLead() {
    auto lead = std::make_shared<char>();
    lead_ = lead;
    return lead;
}

void Input::FeedKey(const std::string& key, bool down) {
    static constexpr const char* modifiers[] = {"left shift", "right shift", "left ctrl", "right ctrl"};
    // Bits 1 and 2 are the shift keys, 4 and 8 the ctrl keys; hence the masks 3 and 12 below.
    for (int i = 0; i < 4; ++i)
        if (key == modifiers[i]) modifiers_ = uint8_t(down ? modifiers_ | 1 << i : modifiers_ & ~(1 << i));
    const bool control = (modifiers_ & 12) != 0;
    if (down)
        down_.insert(key);
    else
        down_.erase(key), walked_.erase(key);
    // A key held since before the field opened goes on repeating; `FeedText` drops its text until
    // the key is released, which takes it out of `walked_`.
    repeats_ = editing_ && walked_.contains(key);
    if (down) typing_.push_back({key, "", (modifiers_ & 3) != 0, control});
    // Letters meant for the field don't reach the game as keys, but with ctrl they do. Releases
    // are fed in either case.
    if (down && editing_ && !control && WritesText(key)) return;
    Feed({.kind = Event::Key, .down = down, .key = key});
}
void Input::FeedText(const std::string& text) {
    if (repeats_) return;
    std::string clean;
    // Drops control characters. The cast keeps the bytes of UTF-8 beyond ASCII, which would be
    // negative where `char` is signed.
    for (char c : text)
        if (static_cast<unsigned char>(c) >= 32 && c != 127) clean += c;
    if (!clean.empty()) typing_.push_back({"", std::move(clean), (modifiers_ & 3) != 0, (modifiers_ & 12) != 0});
}

// Lets go by feeding ordinary releases, so the game sees them as changes when the events are next
// taken.
void Input::LetGo() {
    auto fed = waiting_;
    // Touches still waiting to begin aren't in `now_` yet, so they are canceled from the line.
    for (const Event& event : fed)
        if (event.kind == Event::Touch && event.phase == TouchPhase::Began)
            FeedTouch(event.number, TouchPhase::Canceled, event.place);
    for (const Touch& touch : now_.touches) FeedTouch(touch.fingerId, TouchPhase::Canceled, touch.position);
    for (int button = 0; button < int(std::size(now_.buttons)); ++button) FeedButton(button, false);
    for (auto& key : keys_) FeedKey(key.first, false);
}

// Returns whether the event is used up. One that changes nothing, such as the repeat of a held
// key, is; a second change is refused while the mark of the first is there, and has to wait.
bool Input::Press(uint8_t& state, bool down) {
    if (bool(state & held) == down) return true;
    if (state & (wentDown | wentUp)) return false;
    state = down ? held | wentDown : wentUp;
    return true;
}

bool Input::TakeTouch(Event& event) {
    auto& touches = now_.touches;
    auto touch = now_.Find(event.number);
    if (event.phase == TouchPhase::Began) {
        if (touch != touches.end()) {
            // The finger's end has to be seen for a moment before the same finger can begin anew.
            if (touch->phase >= TouchPhase::Ended) return false;
            return true;  // it is down already
        }
        // Three touches 0.2 seconds apart in one place count 1, 2, 3, whichever fingers they are
        // of; a longer pause or a distance of 30 or more starts again at 1.
        bool quick = world_.clock.realTime - lastTap_.time < 0.3 && glm::distance(lastTap_.position, event.place) < 30;
        lastTap_ = {event.place, world_.clock.realTime, quick ? lastTap_.count + 1 : 1};
        touches.push_back({event.number, event.place, vec2(0), TouchPhase::Began, lastTap_.count});
        return true;
    }
    if (touch == touches.end() || touch->phase >= TouchPhase::Ended) return true;
    // Movement and end wait a moment, so that the beginning is seen at its own place.
    if (touch->phase == TouchPhase::Began) return false;
    // Several movements add up within a moment: from 10 to 13 to 18 gives a delta of 8.
    touch->delta += event.place - touch->position;
    touch->position = event.place;
    if (event.phase >= TouchPhase::Ended)
        touch->phase = event.phase;
    else if (touch->delta != vec2(0))
        touch->phase = TouchPhase::Moved;
    return true;
}
bool Input::TakeMouse(Event& event) {
    // Where a button went down or up is the place of this frame.
    for (uint8_t button : now_.buttons)
        if (button & (wentDown | wentUp) && event.place != now_.mouse) return false;
    // Without an earlier place there is nothing to measure from, and the first one would look like
    // a jump.
    if (hasMouse_) now_.mouseDelta += event.place - now_.mouse;
    now_.mouse = event.place;
    hasMouse_ = true;
    return true;
}
bool Input::Take(Event& event) {
    switch (event.kind) {
        case Event::Touch:
            return TakeTouch(event);
        case Event::Mouse:
            return TakeMouse(event);
        case Event::Button:
            hasMouse_ |= event.down;  // `LetGo` lifts all of them, on a phone, too
            // Numbers outside 0 to 7 are used up without effect, or they would wait for ever.
            return event.number < 0 || event.number >= 8 || Press(now_.buttons[event.number], event.down);
        case Event::Wheel:
            now_.wheel += event.place;
            return true;
        case Event::Key:
            return Press(keys_[event.key], event.down);
    }
    return true;
}

// The name asked for is lowered here, so `keys_` must hold lower-case names for a key to be found.
bool Input::Has(const std::string& key, State state) const {
    auto found = keys_.find(ToLower(key));
    return found != keys_.end() && found->second & state;
}
bool Input::AnyKeyDown() const {
    for (auto& key : keys_)
        if (key.second & wentDown) return true;
    return ButtonDown(0) || ButtonDown(1) || ButtonDown(2);
}
bool Input::AnyKey() const {
    return std::ranges::any_of(keys_, [](auto& key) { return key.second & held; }) ||
           std::ranges::any_of(Seen().buttons, [](uint8_t button) { return button & held; });
}

float Input::Axis(const std::string& axis) const {
    auto fed = axes_.find(axis);
    float value = fed == axes_.end() ? 0 : fed->second;
    auto keys = [&](const char* less, const char* less2, const char* more, const char* more2) {
        // Two keys for the same side count once, and opposite ones cancel out. A fed 0.5 with
        // "right" and "d" held makes 1.5, which is cut to 1.
        value += float(Key(more) || Key(more2)) - float(Key(less) || Key(less2));
    };
    if (axis == "Horizontal")
        keys("left", "a", "right", "d");
    else if (axis == "Vertical")
        keys("down", "s", "up", "w");
    return std::clamp(value, -1.0f, 1.0f);
}

void Input::SetClipboard(const std::string& text) {
    clipboard_ = text;
    if (writeClipboard) writeClipboard(text);
}

// --- scripts: engine.Input.KeyDown("escape") ------------------------------------------------------------------------

/// A member of the current world's input as a function of its own.
template <auto member>
struct OfCurrent;
// Fits const methods only, and looks up the current world at each call. Fields and methods that
// change something need functions of their own, like those below.
template <class R, class... A, R (Input::*member)(A...) const>
struct OfCurrent<member> {
    static R Call(A... arguments) { return (Input::Current().*member)(arguments...); }
};
/// A key whose name is misspelt would never be pressed, without a word.
template <auto member>
static bool AskKey(const std::string& key) {
    const std::string name = ToLower(key);
    const std::vector<std::string>& names = KeyNames();
    // Any single character passes as a key; longer names must be in the list. An unknown one is
    // still asked for after the warning.
    if (Decode(name).size() != 1 && std::ranges::find(names, name) == names.end()) {
        static std::unordered_map<std::string, std::string> near;  // looking takes a while, and games ask in each frame
        auto [hint, isNew] = near.try_emplace(name);
        if (isNew) hint->second = DidYouMean(name, names);
        WarnScript(Print("there is no key \"{}\"{}", key, hint->second));
    }
    return OfCurrent<member>::Call(key);
}
// An index out of range gives an empty result instead of reading past the end.
static std::optional<Touch> TouchAt(int index) {  // counted from 0
    auto& touches = Input::Current().Touches();
    return index >= 0 && index < int(touches.size()) ? std::optional(touches[size_t(index)]) : std::nullopt;
}
static bool GyroscopeOn() {
    return Input::Current().gyroscopeEnabled;
}
static void SwitchGyroscope(bool on) {
    Input::Current().gyroscopeEnabled = on;
}
static void PutIntoClipboard(const std::string& text) {
    Input::Current().SetClipboard(text);
}

DESCRIBE(TouchPhase) {
    type.Value("Began", TouchPhase::Began);
    type.Value("Moved", TouchPhase::Moved);
    type.Value("Stationary", TouchPhase::Stationary);
    type.Value("Ended", TouchPhase::Ended);
    type.Value("Canceled", TouchPhase::Canceled);
}
DESCRIBE(Touch) {
    type.Fields<&Touch::fingerId, &Touch::position, &Touch::delta, &Touch::phase, &Touch::tapCount>();
}
DESCRIBE(Input) {
    type.Summary("What the player does: fingers, mouse, keys and the device's sensors.");
    type.StaticProperty<&OfCurrent<&Input::TouchCount>::Call>("touchCount");
    type.StaticProperty<&OfCurrent<&Input::MousePosition>::Call>("mousePosition");
    type.StaticProperty<&OfCurrent<&Input::Wheel>::Call>("wheel");
    type.StaticProperty<&OfCurrent<&Input::Acceleration>::Call>("acceleration");
    type.StaticProperty<&OfCurrent<&Input::Attitude>::Call>("attitude");
    type.StaticProperty<&GyroscopeOn, &SwitchGyroscope>("gyroscopeEnabled");
    type.StaticProperty<&OfCurrent<&Input::Clipboard>::Call, &PutIntoClipboard>("clipboard");
    type.Static<&TouchAt>("GetTouch");
    type.Static<&OfCurrent<&Input::Button>::Call>("GetButton");
    type.Static<&OfCurrent<&Input::ButtonDown>::Call>("GetButtonDown");
    type.Static<&OfCurrent<&Input::ButtonUp>::Call>("GetButtonUp");
    // Keys go through `AskKey` for its warning, while button numbers are passed on unchecked.
    type.Static<&AskKey<&Input::Key>>("GetKey");
    type.Static<&AskKey<&Input::KeyDown>>("GetKeyDown");
    type.Static<&AskKey<&Input::KeyUp>>("GetKeyUp");
    type.Static<&OfCurrent<&Input::Axis>::Call>("GetAxis");
}
}  // namespace engine

GROWS(engine::Input::waiting_);
GROWS(engine::Input::moments_);
GROWS(engine::Input::keys_);
GROWS(engine::Input::axes_);
GROWS(engine::Input::typed_);
GROWS(engine::Input::typing_);
GROWS(engine::Input::ahead_);
GROWS(engine::Input::down_);
GROWS(engine::Input::walked_);

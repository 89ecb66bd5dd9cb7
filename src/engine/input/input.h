#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/maths.h"
#include "engine/base/object.h"

/// What the player does with fingers, mouse, keys and the device itself.
/// Everything comes through the `Feed` calls, whether a window, a test or a replay sends it, and is seen from the next
/// frame's input stage on. Of what would hide each other (down and up of one key) one frame shows one; the rest waits,
/// and with it only what came later from the same key. Fingers and mouse never wait for long: a frame takes all up to
/// their last press, which it shows, and the next one the rest. What is typed doesn't wait at all.
/// Positions are pixels from the bottom left corner, y up. Keys have lower-case names: "a", "1", "space", "escape",
/// "return", "backspace", "left", "left shift", "f1".
/// Threads: main thread.
/// Example:
///     Input& input = world.Get<Input>();
///     input.FeedTouch(0, TouchPhase::Began, {200, 100});
///     if (input.KeyDown("escape")) GoBack();
namespace engine {

class World;

enum class TouchPhase { Began, Moved, Stationary, Ended, Canceled };

struct Touch {
    int fingerId = 0;
    vec2 position{0}, delta{0};
    TouchPhase phase = TouchPhase::Began;
    int tapCount = 1;  // 2 for the second of two quick taps in one place, and so on
};

class Input : public Instance {
public:
    explicit Input(World& world);
    static Input& Current();

    void FeedTouch(int finger, TouchPhase phase, vec2 position);
    void FeedMouse(vec2 position) { Feed({Event::Mouse, position}); }
    /// 0 left, 1 right, 2 middle.
    void FeedButton(int button, bool down);
    void FeedWheel(vec2 lines) { Feed({Event::Wheel, lines}); }
    /// Downs that follow one another are repeats of a key that is held.
    void FeedKey(const std::string& key, bool down);
    void FeedText(const std::string& text);
    /// The player has gone elsewhere: all that is held goes up, as nobody may tell of it any more.
    void LetGo();
    /// From -1 to 1, held until it is fed again; the arrow keys and W, A, S, D come on top.
    void FeedAxis(const std::string& axis, float value) { axes_[axis] = value; }
    void FeedAttitude(const quat& attitude) { attitude_ = attitude; }

    /// Fingers that are down, and those that went up in this frame, in order of touching.
    const std::vector<Touch>& Touches() const { return Seen().touches; }
    int TouchCount() const { return int(Touches().size()); }

    vec2 MousePosition() const { return Seen().mouse; }
    vec2 MouseDelta() const { return Seen().mouseDelta; }
    bool HasMouse() const { return hasMouse_; }  // something was fed from one
    bool Button(int button) const { return Has(button, held); }
    bool ButtonDown(int button) const { return Has(button, wentDown); }
    bool ButtonUp(int button) const { return Has(button, wentUp); }
    vec2 Wheel() const { return Seen().wheel; }
    /// With few frames, one has several presses of a finger or button: `visit` runs for each moment between them, and
    /// is answered here as of then. Others see the frame as a whole: its last press, and the whole way of a drag.
    void EachMoment(const std::function<void()>& visit);

    bool Key(const std::string& key) const { return Has(key, held); }
    bool KeyDown(const std::string& key) const { return Has(key, wentDown); }
    bool KeyUp(const std::string& key) const { return Has(key, wentUp); }
    bool AnyKeyDown() const;  // or button
    bool AnyKey() const;      // held
    /// Components that look for this press later in the frame find none.
    void TakeKeyDown(const std::string& key) {
        if (auto found = keys_.find(key); found != keys_.end()) found->second &= uint8_t(~wentDown);
    }
    /// Typed in this frame, as UTF-8 and without control characters.
    const std::string& Text() const { return text_; }

    /// Key presses, repeats included, and text in the order in which they came: for who edits text. What comes after a tap
    /// waits for the field that the tap opens, for some seconds.
    struct Typed {
        std::string key, text;                // one of them is empty
        bool shift = false, control = false;  // were down then
    };
    const std::vector<Typed>& TypedNow() const { return typed_; }
    /// A tap and what it leads to, as long as somebody holds it: the interface while it tells of the tap, and who opens a
    /// panel then, until it is open. A field that opens without one gets nothing of what was typed before.
    using Lead = std::shared_ptr<const void>;
    Lead BeginLead();
    Lead CurrentLead() const { return lead_.lock(); }

    /// "Horizontal" and "Vertical", -1 to 1; 0 for others.
    float Axis(const std::string& axis) const;

    vec3 Acceleration() const { return acceleration_; }
    bool gyroscopeEnabled = false;
    /// No turn while the gyroscope is off.
    quat Attitude() const { return gyroscopeEnabled ? attitude_ : identity; }

    std::string Clipboard() const { return readClipboard ? readClipboard() : clipboard_; }
    void SetClipboard(const std::string& text);
    std::function<std::string()> readClipboard;  // installed by the window
    std::function<void(const std::string&)> writeClipboard;
    /// Somebody edits a text at this place, in pixels; with none it ends. Meanwhile letters are text only: they press no
    /// keys.
    void EditText(const Rect* place);
    /// Told the same. Installed by the window: only meanwhile do input methods (Chinese, say) get the keys.
    std::function<void(const Rect* place)> editText;

private:
    struct Event {
        enum Kind : uint8_t { Touch, Mouse, Button, Wheel, Key } kind;
        vec2 place{0};   // or the wheel's lines
        int number = 0;  // of the finger or button
        TouchPhase phase = TouchPhase::Began;
        bool down = false;
        std::string key;
        bool IsPress() const { return kind == Touch ? phase == TouchPhase::Began : kind == Button && down; }
        bool WaitsFor(const Event& earlier) const;
    };
    enum State : uint8_t { held = 1, wentDown = 2, wentUp = 4 };
    /// Fingers and mouse, and what they did since the moment before.
    struct Moment {
        std::vector<Touch> touches;
        vec2 mouse{0}, mouseDelta{0}, wheel{0};
        uint8_t buttons[8] = {};
        void GoOn();
        void Add(const Moment& later);
        std::vector<Touch>::iterator Find(int finger);
    };

    const Moment& Seen() const { return visited_ ? *visited_ : frame_; }
    void Feed(Event event) { waiting_.push_back(std::move(event)); }
    void BeginFrame();
    void TakeTyped();
    void TakeEvents();
    bool Take(Event& event);  // false: not in this frame any more
    bool TakeTouch(Event& event);
    bool TakeMouse(Event& event);
    static bool Press(uint8_t& state, bool down);
    bool Has(int button, State state) const { return button >= 0 && button < 8 && Seen().buttons[button] & state; }
    bool Has(const std::string& key, State state) const;

    World& world_;
    std::vector<Event> waiting_;
    Moment now_, frame_;           // the newest one; all of this frame's as one
    std::vector<Moment> moments_;  // of this frame
    const Moment* visited_ = nullptr;
    struct Tap {
        vec2 position{0};
        double time = -10;
        int count = 0;
    };
    Tap lastTap_;
    bool hasMouse_ = false;
    std::unordered_map<std::string, uint8_t> keys_;
    std::unordered_map<std::string, float> axes_;
    std::string text_, clipboard_;
    std::vector<Typed> typed_, typing_;  // in this frame; since it began
    std::vector<Typed> ahead_;           // since the last tap, while no field was there to take it
    std::optional<size_t> tapAt_;        // how much of `typing_` came before a tap
    double tapTime_ = -10;
    std::weak_ptr<const void> lead_;
    bool editing_ = false;
    std::set<std::string> down_, walked_;  // keys that are held; those that were when the editing began
    bool repeats_ = false;                 // one of the latter: it writes nothing
    uint8_t modifiers_ = 0;                // that are down: shift and control, left and right
    vec3 acceleration_{0};
    quat attitude_ = identity;
};
}  // namespace engine

/*
 * Gives play scripts global functions that feed touches, keys and text into `Input` and read back
 * what the interface shows. Calls that take a place build a `Touching`, which keeps two numbers as
 * pixels or sends a name through `PlaceOf`; that gathers candidates and raycasts the middle of
 * each until one can be reached. `lastTouch` remembers where each finger was, so that a release
 * needs no place. The script at the end is built on these calls and puts frames between the steps.
 */
#include "engine/scene/play_calls.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/ui/event_system.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_system.h"

/// The player's fingers and keys for play files: `press`, `move`, `release`, `tap`, `key`, `write`, `place`, `texts`.
/// A place is x, y in pixels, or the path or the visible text of something on the interface. What is hidden or covered
/// can't be touched: that is an error, as a player would see it.
namespace engine {
namespace {

// The rectangle is measured from its pivot, so the middle has to be worked out: x = -20 and width
// 100 give 30.
vec2 MiddleOf(const RectTransform& rect, Camera* camera) {
    Rect area = rect.Rectangle();
    return WorldToScreen(camera, rect.PointToWorld({area.x + area.width / 2, area.y + area.height / 2, 0}));
}

/// None when the finger would reach it in its middle, else what is in the way.
std::string InTheWay(SceneObject& object, vec2 at) {
    auto& ui = World::Current().Get<UiSystem>();
    vec2 screen = ui.ScreenSize();
    // The far edges are already outside: on a screen 100 wide, 99.5 passes and 100 doesn't.
    if (at.x < 0 || at.y < 0 || at.x >= screen.x || at.y >= screen.y) return "it lies outside of the screen";
    std::vector<UiHit> hits;
    ui.RaycastAll(at, hits);
    if (hits.empty() || !hits[0].object) return "nothing there can be touched";
    SceneObject *top = hits[0].object.Get(), *taker = EventSystem::HandlerOf(top, UiEvent::PointerClick);
    // The topmost hit counts as the object's own when it lies below the object, like the label of
    // a named button, or when the object lies below whatever takes the click, like a label looked
    // up by its text.
    bool mine = top->GetTransform().IsChildOf(&object.GetTransform()) ||
                (taker && object.GetTransform().IsChildOf(&taker->GetTransform()));
    return mine ? std::string() : "it is covered by " + top->Describe();
}

Camera* CameraOf(SceneObject& object) {
    // The search starts at the object itself. The camera may be null, which `WorldToScreen` takes
    // as a canvas drawn straight onto the screen.
    for (SceneObject* above = &object; above; above = above->Parent())
        if (auto* canvas = above->GetComponent<Canvas>()) return canvas->WorldCamera();
    throw ScriptError(object.Describe() + " lies on no canvas");
}

vec2 PlaceOf(const std::string& what) {
    World& world = World::Current();
    world.Get<UiSystem>().UpdateNow();
    std::string reason = "there is no such thing on the interface";
    std::vector<SceneObject*> all;
    // A path is tried before the texts; a named object without a rectangle is passed over, since
    // it has no middle to touch.
    if (SceneObject* named = world.Find(what); named && named->Rectangle()) all.push_back(named);
    world.EachRoot([&](SceneObject& root) {
        for (Text* text : root.GetComponentsBelow<Text>())
            if (text->ActiveAndEnabled() && text->GetText() == what) all.push_back(&text->Owner());
        return false;
    });
    // The first candidate that can be reached wins: with two texts "OK" and the first one covered,
    // the second is touched. If none can, the error tells the reason of the last one tried.
    for (SceneObject* object : all) {
        vec2 at = MiddleOf(*object->Rectangle(), CameraOf(*object));
        reason = InTheWay(*object, at);
        if (reason.empty()) return at;
        reason = object->Describe() + ": " + reason;
    }
    throw ScriptError(Print("\"{}\" can't be touched: {}", what, reason));
}

/// (x, y[, finger]) or (what[, finger]).
struct Touching {
    vec2 place;
    int finger;
    explicit Touching(const Rest& rest) {
        auto at = [&](size_t i) { return i < rest.values.size() ? rest.values[i] : Value(); };
        bool numbers = at(0).IsNumber();
        place = numbers ? vec2(float(at(0).Number()), float(at(1).Number())) : PlaceOf(at(0).Text());
        // The finger comes after the place: third in (10, 20, 1), second in ("Play", 1).
        finger = int(at(numbers ? 2 : 1).Int());
    }
};
vec2 lastTouch[10];
void Feed(TouchPhase phase, const Touching& touch) {
    // The clamp keeps the index within the ten slots; `Input` still gets the finger as it was
    // given.
    lastTouch[std::clamp(touch.finger, 0, 9)] = touch.place;
    Input::Current().FeedTouch(touch.finger, phase, touch.place);
}

// Lua takes a plain function pointer, so the inner lambda can't capture anything. The callable
// therefore travels as the type F alone and is made anew by `F()`, which works only for lambdas
// without captures.
template <class F>
void BindPlayCall(lua_State* L, const char* name, F) {
    lua_pushcfunction(L, [](lua_State* L) {
        return detail::Guarded(L, [L] { return detail::PushResult(L, F()(Read<Rest>(L, 1))); });
    });
    lua_setglobal(L, name);
}
}  // namespace

PLAY_CALLS(lua, world) {
    lua_State* L = lua.State();
    // Goes through the same checks as a press but feeds no touch.
    BindPlayCall(L, "place", [](const Rest& rest) {
        Touching touch(rest);
        return Rest{{touch.place.x, touch.place.y}};
    });
    BindPlayCall(L, "press", [](const Rest& rest) { return Feed(TouchPhase::Began, Touching(rest)), Rest(); });
    BindPlayCall(L, "move", [](const Rest& rest) { return Feed(TouchPhase::Moved, Touching(rest)), Rest(); });
    // Ends the touch where the finger was last pressed or moved; without arguments it is finger 0.
    BindPlayCall(L, "release", [](const Rest& rest) {
        int finger = rest.values.empty() ? 0 : int(rest.values[0].Int());
        Input::Current().FeedTouch(finger, TouchPhase::Ended, lastTouch[std::clamp(finger, 0, 9)]);
        return Rest();
    });
    // `at` throws when an argument is missing; there is no fallback as in `release`.
    BindPlayCall(L, "feedKey", [](const Rest& rest) {
        return Input::Current().FeedKey(rest.values.at(0).Text(), rest.values.at(1).Bool()), Rest();
    });
    BindPlayCall(L, "feedText",
                 [](const Rest& rest) { return Input::Current().FeedText(rest.values.at(0).Text()), Rest(); });
    BindPlayCall(L, "shownTexts", [](const Rest&) {
        std::vector<std::string> all;
        World::Current().EachRoot([&](SceneObject& root) {
            for (Text* text : root.GetComponentsBelow<Text>())
                if (text->ActiveAndEnabled() && !text->GetText().empty() &&
                    text->GetTransform().WorldScale() != vec3(0))
                    all.push_back(text->GetText());
            return false;
        });
        Rest result;
        for (auto& text : all) result.values.push_back(text);
        return result;
    });
    // The frames between press and release let the game see both states. After a named place the
    // finger is the second argument, so `tap("Play", 1)` ends with `release(1)`, and `tap(10, 20,
    // 1)` takes it from the third.
    lua.DoString(R"(
function tap(a, b, c)
    press(a, b, c) frames(1)
    if type(a) == "number" then release(c) else release(b) end
    frames(2)
end
function texts() return { shownTexts() } end
function key(name, n) feedKey(name, true) frames(n or 1) feedKey(name, false) frames(1) end
function write(text) feedText(text) frames(2) end
)",
                 "play");
}
}  // namespace engine

/*
 * Advances the enabled players once a frame, in a stage that the world calls, and lets each write
 * its current clip into the objects below it. A player knows its clips by name in a list that is
 * filled on first use; what plays and what follows are kept as names, so they stay valid when that
 * list grows. A frame moves the time, collects the events passed, writes the moment, goes on to
 * the next clip if this one ended, and only then sends the events. Playing a clip writes nothing
 * by itself; that happens at the next advance or sample.
 */
#include "engine/animation/clip_player.h"

#include <algorithm>
#include <cmath>

#include "engine/graphics/renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

/// The players that are switched on, in order; a hole for each that went during a walk.
struct ClipStage {
    explicit ClipStage(World& world) : world(world) {
        stage = world.At(Stage::Clips, [this] { Run(); });
    }
    ~ClipStage() { world.RemoveAt(stage); }
    void Run() {
        // By index, as a player may switch others on or off while it advances: new ones are
        // appended and still get their turn in this frame.
        for (size_t i = 0; i < players.size(); ++i)
            if (players[i]) players[i]->Advance(world.clock.delta);
        // Closes the holes and tells each player its new place: of A, hole, C the last moves from
        // 2 to 1. `WhenDisabled` relies on these numbers.
        size_t kept = 0;
        for (ClipPlayer* player : players)
            if (player) player->place_ = int(kept), players[kept++] = player;
        players.resize(kept);
    }
    World& world;
    int stage;
    std::vector<ClipPlayer*> players;
};

void ClipPlayer::WhenEnabled() {
    auto& players = GetWorld().Get<ClipStage>().players;
    place_ = int(players.size());
    players.push_back(this);
    if (playAutomatically && clip && now_.empty()) Play();
}
void ClipPlayer::WhenDisabled() {
    // Only a hole is left, since `Run` may be walking the list right now; erasing would shift the
    // players behind it.
    GetWorld().Get<ClipStage>().players[size_t(place_)] = nullptr;
    now_.clear(), next_.clear();  // it begins anew when it is switched on again
}

// --- the list of clips ----------------------------------------------------------------------------------------------

/// Those from the file, each by its own name.
void ClipPlayer::TakeClips() {
    // Happens once, so later changes to `clip` or `clips` don't reach the list; `AddClip` does. Of
    // two with one name the first stays, and the default clip comes first.
    if (std::exchange(taken_, true)) return;
    auto take = [this](ClipAsset* one) {
        if (one && std::ranges::find(states_, one->name, &State::name) == states_.end())
            states_.push_back({one->name, one, 1, {}});
    };
    take(clip.Get());
    for (auto& one : clips) take(one.Get());
}
ClipPlayer::State* ClipPlayer::Find(const std::string& name) {
    TakeClips();
    // The pointer that is returned goes into the list and holds only until the list changes.
    auto found = std::ranges::find(states_, name.empty() && clip ? clip->name : name, &State::name);
    if (found != states_.end()) return found->clip ? &*found : nullptr;
    // A model's only clip has the file's name and its own: the list may have the other one.
    auto& findAsset = GetWorld().findAsset;
    for (State& state : states_) {
        if (!findAsset || !state.clip || name.empty()) continue;
        const std::string& path = state.clip->path;
        auto* same =
            static_cast<ClipAsset*>(findAsset(path.substr(0, path.find(':')) + ":" + name, TypeFor<ClipAsset>()));
        // Another clip of the same file counts only if its written form is equal. It is then
        // listed under the asked name with the same speed, so the next search finds it at once.
        // The loop has to be left here, as adding moves the states.
        if (!same || WriteClip(same->clip) != WriteClip(state.clip->clip)) continue;
        states_.push_back({name, same, state.speed, {}});
        return &states_.back();
    }
    return nullptr;
}
void ClipPlayer::AddClip(ClipAsset* added, const std::string& name) {
    if (!added) return;
    // This also takes the file's clips in first, so that one of them with this name gives way. If
    // it was playing, it stops.
    RemoveClip(name);
    states_.push_back({name, added, 1, {}});
}
void ClipPlayer::RemoveClip(const std::string& name) {
    TakeClips();
    std::erase_if(states_, [&](State& state) { return state.name == name; });
    if (now_ == name) Stop();
    if (next_ == name) next_.clear();
}
ClipAsset* ClipPlayer::GetClip(const std::string& name) {
    State* state = Find(name);
    return state ? state->clip.Get() : nullptr;
}
std::vector<std::string> ClipPlayer::ClipNames() {
    TakeClips();
    std::vector<std::string> names;
    for (State& state : states_)
        if (state.clip) names.push_back(state.name);
    return names;
}

// --- playing --------------------------------------------------------------------------------------------------------

bool ClipPlayer::Play(const std::string& name) {
    State* state = Find(name);
    if (!state) return false;
    now_ = state->name;
    next_.clear();
    // A clip with negative speed begins at its end and runs towards 0.
    time_ = state->speed < 0 ? double(state->clip->Length()) : 0;
    return true;
}
bool ClipPlayer::PlayNext(const std::string& name) {
    if (now_.empty()) return Play(name);
    State* state = Find(name);
    // One place only: a later call replaces the waiting clip, an unknown name leaves it. Behind a
    // looping clip it waits until that is stopped or replaced, and both of these forget it.
    if (state) next_ = state->name;
    return state != nullptr;
}
void ClipPlayer::Stop() {
    now_.clear(), next_.clear();
}
bool ClipPlayer::IsPlaying(const std::string& name) const {
    return !now_.empty() && (name.empty() || name == now_);
}
void ClipPlayer::SetSpeed(float speed, const std::string& name) {
    TakeClips();
    for (State& state : states_)
        if (name.empty() || state.name == name) state.speed = speed;
}
float ClipPlayer::Speed(const std::string& name) {
    State* state = Find(name);
    return state ? state->speed : 1;
}

static double InLoop(const ClipData& clip, double time) {
    // Also keeps a length of 0 from the division below. In a loop of 2 seconds, 5 becomes 1 and
    // -0.5 becomes 1.5.
    if (!clip.loop || clip.length <= 0) return std::clamp(time, 0.0, double(clip.length));
    return time - std::floor(time / double(clip.length)) * double(clip.length);
}
void ClipPlayer::Sample() {
    State* state = now_.empty() ? nullptr : Find(now_);
    if (!state) return;
    const ClipData& data = state->clip->clip;
    if (!state->binding.Bound(data)) state->binding.Bind(Owner(), data);
    state->binding.Write(float(InLoop(data, time_)));
}

void ClipPlayer::Advance(float seconds) {
    State* state = now_.empty() ? nullptr : Find(now_);
    if (!state) return;
    if (onlyWhenSeen) {
        bool seen = false;
        for (Renderer* renderer : Owner().GetComponentsBelow<Renderer>()) seen |= renderer->Visible();
        if (!seen) return;
    }
    const ClipData& data = state->clip->clip;
    double length = double(data.length), from = time_;
    double step = double(seconds * state->speed);
    // A step that isn't finite would spoil the time for good, so the clip stands still for this
    // frame instead.
    if (std::isfinite(step)) time_ += step;
    std::vector<const ClipEvent*> events;
    bool ended = false;
    if (state->speed > 0) {
        ended = !data.loop && time_ >= length;
        if (length <= 0) {
            // `EachLoop` divides by the length, so a clip without one is handled apart: started at
            // 0, it tells its events and, unless it loops, ends in the same frame.
            if (from == 0 || ended) EventsBetween(data, 0, 0, true, events);
        } else {
            // Each loop that the frame reaches; the last moment counts to the loop that it ends.
            EachLoop(from, time_, length, [&](double start) {
                // With length 1, from 0.75 to 2.25: the loop at 0 gives events from 0.75 to its
                // end, the one at 1 gives all, the one at 2 those before 0.25.
                EventsBetween(data, from - start, time_ - start, time_ - start >= length, events);
                return data.loop && events.size() < 1000;
            });
        }
    } else if (state->speed < 0) {
        // Backwards no events are collected.
        ended = !data.loop && time_ <= 0;
    }
    if (data.loop) time_ = InLoop(data, time_);
    // Has to come before `now_` is cleared, or the last moment of an ending clip would never be
    // written.
    Sample();
    if (ended) {
        std::string next = std::exchange(next_, {});
        now_.clear();
        if (!next.empty()) Play(next);
    }
    // Events go last, so that a clip which an operation plays isn't replaced by the waiting one.
    // An operation may also end this player.
    Ref<ClipPlayer> alive = this;
    for (const ClipEvent* event : events)
        if (alive) SendClipEvent(Owner(), ClipEvent(*event));  // which may unload the clip
}

static bool PlayClipFor(ClipPlayer& player, std::optional<std::string> name) {
    if (player.Play(name.value_or(""))) return true;
    // Only a name that was given is worth a warning; a player without a default clip just answers
    // false.
    if (name) WarnOnce(player, Print("there is no clip \"{}\"{}", *name, DidYouMean(*name, player.ClipNames())));
    return false;
}
static bool IsPlayingFor(ClipPlayer& player, std::optional<std::string> name) {
    return player.IsPlaying(name.value_or(""));
}
static void SetSpeedFor(ClipPlayer& player, float speed, std::optional<std::string> name) {
    player.SetSpeed(speed, name.value_or(""));
}
DESCRIBE(ClipPlayer) {
    type.Base<Component>();
    type.Summary("Plays single clips on an object and what lies below it.");
    type.Fields<&ClipPlayer::clip, &ClipPlayer::clips, &ClipPlayer::playAutomatically, &ClipPlayer::onlyWhenSeen>();
    type.Methods<&ClipPlayer::AddClip, &ClipPlayer::RemoveClip, &ClipPlayer::GetClip, &ClipPlayer::ClipNames,
                 &ClipPlayer::PlayNext, &ClipPlayer::Stop, &ClipPlayer::Sample>();
    type.Method<&PlayClipFor>("Play");
    type.Method<&IsPlayingFor>("IsPlaying");
    type.Method<&SetSpeedFor>("SetSpeed");
    type.Property<&ClipPlayer::Time, &ClipPlayer::SetTime>("time");
}
}  // namespace engine

GROWS(engine::ClipPlayer::clips);
GROWS(engine::ClipPlayer::states_);

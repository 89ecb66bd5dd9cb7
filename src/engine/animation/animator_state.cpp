/*
 * Carries one figure's layers through a frame. Advance moves time, takes transitions, and gathers
 * root motion and a list of notices; Tell hands those notices to the game; Pose mixes the clips
 * and places the bones. They share the parameter values, the plays of each layer (oldest first,
 * newest last) and the notices. Pose only looks up clips that are already made, so whatever begins
 * a state must call Length on it first, as the constructor and Play do.
 */
#include "engine/animation/animator_state.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/animation/clip_binding.h"
#include "engine/base/log.h"
#include "engine/scene/scene_object.h"
#include "engine/script/convert.h"

namespace engine {

using Test = ControllerData::Condition::Test;

AnimatorState::AnimatorState(Animator& animator, AnimatorController& controller)
    : animator(animator), controller(&controller), rig(Rig::For(animator.Owner(), controller, nodes)) {
    // Values keep the order of the controller's parameters: conditions, blends and speeds find
    // theirs by that index.
    for (auto& parameter : Data().parameters) values.push_back(parameter.value);
    for (size_t i = 0; i < Data().layers.size(); ++i) {
        AnimatorLayer& layer = layers.emplace_back();
        layer.weight = Data().layers[i].weight;
        layer.Begin({Data().layers[i].start, 0, 0, 0});
        // Only queued here: nobody hears of the start states until Tell runs.
        notices.push_back({AnimatorNotice::Entered, int16_t(i), Data().layers[i].start, nullptr});
        Length(StateOf(int(i), layer.Newest()));  // has its clips made, which `Pose` can't
    }
}
AnimatorState::~AnimatorState() = default;

// Puts a play on top as the newest. Without a fade nothing older could be seen, so the older ones
// go at once.
void AnimatorLayer::Begin(const PlayedState& play) {
    if (play.fade <= 0) count = 0;
    // When the layer is full, the oldest play is given up, even if it is still partly visible.
    if (count == most) std::move(plays.begin() + 1, plays.end(), plays.begin()), --count;
    plays[size_t(count++)] = play;
}
// Looks from the newest down for a play whose fade is complete; it hides all below it and becomes
// the new bottom. With three plays of which the middle one is done, the middle and newest move to
// places 0 and 1 and the count becomes 2. Place 0 isn't tested, as nothing lies under it.
void AnimatorLayer::DropCovered() {
    for (int i = count - 1; i > 0; --i)
        if (plays[size_t(i)].faded >= plays[size_t(i)].fade) {
            std::move(plays.begin() + i, plays.begin() + count, plays.begin());
            count -= i;
            return;
        }
}

// --- mixtures -------------------------------------------------------------------------------------------------------

void AnimatorState::Mix(const ControllerData::State& state, float* weights) const {
    // Gives each piece its part, with a sum of 1. Callers pass room for `mostPieces`: a mixture
    // along one axis writes weights[0] even when it has no pieces.
    size_t count = state.pieces.size();
    if (count == 1 || state.blendX < 0) {
        std::fill_n(weights, count, 0.0f);
        if (count) weights[0] = 1;
        return;
    }
    vec2 at(values[size_t(state.blendX)], state.blendY < 0 ? 0 : values[size_t(state.blendY)]);
    if (state.around) at = Around(at);
    std::fill_n(weights, count, 0.0f);
    if (state.blendY < 0) {  // between its two neighbours
        // Needs the pieces in rising order of x. Pieces at 0, 2 and 6 with a value of 3 give next
        // = 2, so the last gets (3 - 2) / (6 - 2) = 0.25 and the middle one 0.75.
        size_t next = 0;
        while (next < count && state.pieces[next].at.x < at.x) ++next;
        // Outside the range the piece at that end plays alone. Past this line from < at.x <= to
        // holds, so the division below can't be by zero, even with two pieces at one place.
        if (next == 0 || next == count) return void(weights[next ? count - 1 : 0] = 1);
        float from = state.pieces[next - 1].at.x, to = state.pieces[next].at.x;
        weights[next] = (at.x - from) / (to - from);
        weights[next - 1] = 1 - weights[next];
        return;
    }
    // Each piece counts from 1 at its own place down to 0 where the next one is reached.
    float sum = 0;
    for (size_t i = 0; i < count; ++i) {
        vec2 away = at - state.pieces[i].at;
        float weight = 1;
        // Measures how far the point has gone along the way to each other piece, and the strictest
        // one counts. With pieces at (0,0) and (1,0) and the point at (0.25,0), the first gets 1 -
        // 0.25 = 0.75 and the second 0.25. Pieces at the same place skip each other, or the
        // division would be by zero; they end with equal parts.
        for (size_t k = 0; k < count; ++k) {
            vec2 way = state.pieces[k].at - state.pieces[i].at;
            float square = glm::dot(way, way);
            if (k != i && square > 0) weight = std::min(weight, 1 - glm::dot(away, way) / square);
        }
        sum += weights[i] = std::max(weight, 0.0f);
    }
    // Brings the sum to 1; if there is nothing to divide by, the first piece plays alone.
    for (size_t i = 0; i < count; ++i) weights[i] = sum > 0 ? weights[i] / sum : i == 0;
}

// In seconds, before the state's own speed. It asks the rig for the clips of all pieces, also
// those with weight 0 now, because parameters may bring them in later, when Pose can't make them.
float AnimatorState::Length(const ControllerData::State& state) {
    if (state.pieces.size() == 1) {
        const BakedClip* clip = rig->Clip(state.pieces[0].clip);
        return clip ? clip->length : 1;
    }
    float weights[ControllerData::mostPieces], length = 0, sum = 0;
    Mix(state, weights);
    // Clips that are missing are left out of both sums, so they don't shorten the result: lengths
    // 1 and 2 at weights 0.75 and 0.25 give 1.25, and without the second clip 1. The lower bound
    // on the speed keeps the division away from zero.
    for (size_t i = 0; i < state.pieces.size(); ++i)
        if (const BakedClip* clip = rig->Clip(state.pieces[i].clip))
            length += weights[i] * clip->length / std::max(std::abs(state.pieces[i].speed), 0.001f), sum += weights[i];
    // Never 0 for want of clips: a state without any lasts one second, so its time still passes
    // and timed transitions still come.
    return sum > 0 ? length / sum : 1;
}
// May be 0 or negative, as a parameter can multiply it; those who divide by it or look ahead with
// it must allow for that.
float AnimatorState::Speed(const ControllerData::State& state) const {
    return state.speed * (state.speedFrom < 0 ? 1 : values[size_t(state.speedFrom)]);
}

// --- time -----------------------------------------------------------------------------------------------------------

bool AnimatorState::Met(const ControllerData::Transition& transition) const {
    // All conditions must hold, and a transition without conditions is always met.
    for (const auto& condition : transition.when) {
        float value = values[size_t(condition.parameter)];
        // A trigger that this layer has used in this frame counts as unset, though `values` still
        // holds it for the layers after it. So one trigger can't carry a layer through two
        // transitions in a frame.
        if (Data().parameters[size_t(condition.parameter)].kind == AnimatorParameter::Kind::Trigger &&
            std::ranges::find(used_, condition.parameter) != used_.end())
            value = 0;
        // Compares exactly, which suits whole numbers and switches better than computed fractions.
        bool met = condition.test == Test::Above   ? value > condition.value
                   : condition.test == Test::Below ? value < condition.value
                   : condition.test == Test::Equal ? value == condition.value
                                                   : value != condition.value;
        if (!met) return false;
    }
    return true;
}

void AnimatorState::Advance(float seconds, bool withWay) {
    // Cleared before the early return, or a frame without time would repeat the last frame's way.
    way = vec3(0), wayTurn = identity;
    // No time: no events, no transitions, and triggers wait. A speed that is no number gives none.
    if (!(seconds > 0) || std::isinf(seconds)) return;
    usedUp_.clear();
    for (size_t i = 0; i < layers.size(); ++i) {
        used_.clear();
        // Root motion comes from the lowest layer alone.
        Advance(int(i), seconds, withWay && i == 0);
        usedUp_.insert(usedUp_.end(), used_.begin(), used_.end());
    }
    for (int16_t trigger : usedUp_) values[size_t(trigger)] = 0;  // each layer has seen it
}

/// Cuts the frame at the moments of transitions, so that it doesn't matter how long frames are.
void AnimatorState::Advance(int number, float seconds, bool withWay) {
    AnimatorLayer& layer = layers[size_t(number)];
    const ControllerData::Layer& data = Data().layers[size_t(number)];
    constexpr int mostTransitions = 8;  // else empty states in a circle would hang
    // Each round looks for the earliest transition in the time that remains, steps to its moment,
    // takes it and goes on with the rest in the new state.
    for (int taken = 0; taken < mostTransitions; ++taken) {
        const PlayedState& now = layer.Newest();
        const ControllerData::State& state = StateOf(number, now);
        const ControllerData::Transition* next = nullptr;
        float moment = seconds;
        if (!data.any.empty() || !state.to.empty()) {
            float rate = -1;  // parts of its length a second; found when it is asked for
            // Keeps a transition if it is due earlier than the best so far. The first may fall on
            // the very end of the frame; later ones must be strictly earlier, so on a tie the
            // first in the order of asking wins: those from any state before the state's own.
            auto consider = [&](const ControllerData::Transition& transition) {
                float when = 0;
                if (transition.at >= 0) {
                    // A state that stands or plays backwards has rate 0, and its timed transitions
                    // lie too far off to be reached.
                    if (rate < 0) rate = std::max(Speed(state), 0.0f) / std::max(Length(state), 1e-6f);
                    // At 0.75 with time 2.5, 0.25 of the length is left; at length 2 and speed 1
                    // that is 0.5 seconds. With time 2.8 the moment is passed and 0.95 is left, so
                    // a condition that comes true too late waits for the next loop.
                    double left = transition.at - (now.time - std::floor(now.time));
                    if (left <= 1e-9) left += 1;  // a moment that is passed, in each loop
                    when = rate > 0 ? float(left / double(rate)) : 1e30f;
                }
                if ((next ? when < moment : when <= moment) && Met(transition)) next = &transition, moment = when;
            };
            // A transition from any state back into the current one needs a trigger. With a
            // lasting condition, such as a bool, it would start the state anew again and again.
            for (auto& transition : data.any)
                if (transition.to != now.state || std::ranges::any_of(transition.when, [&](auto& condition) {
                        return Data().parameters[size_t(condition.parameter)].kind == AnimatorParameter::Kind::Trigger;
                    }))
                    consider(transition);
            for (auto& transition : state.to) consider(transition);
        }
        // The old state runs up to the moment first, so its events before that are queued ahead of
        // its exit.
        Step(number, moment, withWay);
        seconds -= moment;
        if (!next) return;
        for (auto& condition : next->when)
            if (Data().parameters[size_t(condition.parameter)].kind == AnimatorParameter::Kind::Trigger)
                used_.push_back(condition.parameter);
        // Asked for anew, because the step may have moved the plays and `now` with them. With
        // `phase` the new state takes over the place in the loop: 3.4 becomes 0.4.
        double time = layer.Newest().time;
        Play(number, next->to, next->phase ? time - std::floor(time) : 0, next->fade);
    }
    // Reached only after the last allowed transition: the rest of the time passes without looking
    // for more.
    Step(number, seconds, withWay);
}

// Moves all plays of a layer, those fading out too, so that they don't freeze under the new one.
// Only the newest gives events and root motion.
void AnimatorState::Step(int number, float seconds, bool withWay) {
    if (seconds <= 0) return;
    AnimatorLayer& layer = layers[size_t(number)];
    for (int i = 0; i < layer.count; ++i) {
        PlayedState& play = layer.plays[size_t(i)];
        const ControllerData::State& state = StateOf(number, play);
        double from = play.time;
        // Time counts in lengths: half a second at speed 2 in a state of 4 seconds adds 0.25. A
        // step that isn't finite is dropped, as it would spoil the time for good.
        double step = double(seconds * Speed(state) / std::max(Length(state), 1e-6f));
        if (std::isfinite(step)) play.time += step;
        play.faded += seconds;
        // Standing still or playing backwards gives neither events nor way, though the fade goes
        // on.
        if (i + 1 < layer.count || state.pieces.empty() || play.time <= from) continue;  // what fades out is silent
        // In a mixture one clip speaks for all, else each footstep would be heard once per piece.
        // On a tie the first one wins.
        size_t heaviest = 0;
        if (state.pieces.size() > 1) {
            float weights[ControllerData::mostPieces];
            Mix(state, weights);
            heaviest = size_t(std::max_element(weights, weights + state.pieces.size()) - weights);
        }
        const BakedClip* clip = rig->Clip(state.pieces[heaviest].clip);
        if (!clip) continue;
        if (withWay && clip->way) AddWay(*clip, from, play.time);
        if (clip->source->events.empty()) continue;
        std::vector<const ClipEvent*> events;
        double length = double(clip->length);
        // Turns the stretch into seconds within each loop. From 0.9 to 1.2 in a clip of 2 seconds,
        // the loop from 0 is asked for 1.8 to 2.4 and the loop from 1 for -0.2 to 0.4. The limit
        // keeps a huge step from flooding the list; it is tested after a loop, not within one.
        EachLoop(from, play.time, 1, [&](double start) {
            if (start > 0 && (!clip->loop || length <= 0)) return false;
            EventsBetween(*clip->source, (from - start) * length, (play.time - start) * length, play.time >= start + 1,
                          events);
            return events.size() < 1000;
        });
        for (const ClipEvent* event : events)
            notices.push_back({AnimatorNotice::Event, int16_t(number), play.state, event});
    }
    // After the loop, since it shifts the plays that the loop counts through.
    layer.DropCovered();
}

/// The way of the figure itself, in its own space, turned as it turns on the way.
void AnimatorState::AddWay(const BakedClip& clip, double from, double to) {
    auto at = [&](double time, vec3& place, quat& turn) {
        float value[4];
        float seconds = float(time) * clip.length;
        clip.way->Sample(seconds, value);
        place = {value[0], value[1], value[2]};
        turn = identity;
        if (!clip.wayTurn) return;
        clip.wayTurn->Sample(seconds, value);
        // The curve holds x, y, z, w, but the constructor wants w first.
        turn = quat(value[3], value[0], value[1], value[2]);
    };
    auto add = [&](double a, double b) {
        vec3 placeA, placeB;
        quat turnA, turnB;
        at(a, placeA, turnA), at(b, placeB, turnB);
        // The move is taken relative to how the figure faced at `a`, then turned by what it has
        // turned before in this frame. The turn is added afterwards: the other order would bend
        // this piece by its own turn.
        way += wayTurn * (glm::inverse(turnA) * (placeB - placeA));
        wayTurn = wayTurn * (glm::inverse(turnA) * turnB);
    };
    // Past its end a clip that doesn't loop stands at 1, so both ends are the same and add
    // nothing.
    if (!clip.loop) return add(std::min(from, 1.0), std::min(to, 1.0));
    EachLoop(from, to, 1, [&](double start) {
        // From 0.9 to 1.2 adds 0.9 to 1 and then 0 to 0.2. A single difference would include the
        // jump from the clip's end back to its start.
        add(std::max(from - start, 0.0), std::min(to - start, 1.0));
        return true;
    });
}

void AnimatorState::Play(int number, int16_t state, double time, float fade) {
    AnimatorLayer& layer = layers[size_t(number)];
    // Before Begin, which replaces the newest play that is read here. A state played again from
    // itself is left and entered as well.
    notices.push_back({AnimatorNotice::Left, int16_t(number), layer.Newest().state, nullptr});
    layer.Begin({state, time, fade, 0});
    Length(StateOf(number, layer.Newest()));
    notices.push_back({AnimatorNotice::Entered, int16_t(number), state, nullptr});
}

// --- what is told ---------------------------------------------------------------------------------------------------

std::vector<Ptr<StateBehaviour>>& AnimatorState::BehavioursOf(int16_t layer, int16_t state) {
    // Behaviours are made when their state is first told of, then kept, so what they remember
    // lasts from one entry to the next.
    for (Behaved& behaved : behaved_)
        if (behaved.layer == layer && behaved.state == state) return behaved.behaviours;
    // Stored before any is made, so a type that can't be found is warned of once and not at each
    // entry.
    Behaved& made = behaved_.emplace_back(Behaved{layer, state, {}});
    for (const auto& written : Data().layers[size_t(layer)].states[size_t(state)].behaviours) {
        const Type* type = FindType(written.type);
        if (!type || !type->make || !type->IsA(TypeFor<StateBehaviour>())) {
            std::vector<std::string> names;
            for (const Type* known : AllTypes())
                if (known->make && known->IsA(TypeFor<StateBehaviour>())) names.push_back(known->name);
            Warn("{}: there is no state behaviour \"{}\"{}; left out", controller->Describe(), written.type,
                 DidYouMean(written.type, names));
            continue;
        }
        auto* behaviour = static_cast<StateBehaviour*>(type->make());
        made.behaviours.push_back(behaviour);
        // Faults in the written fields become warnings with the controller's name and line.
        struct Lines : References {
            std::string path;
            void Complain(int line, const std::string& text) override { Warn("{}:{}: {}", path, line, text); }
        } lines;
        lines.path = controller->Describe();
        FieldsFromJson(*type, written.fields, static_cast<Instance*>(behaviour), lines);
    }
    return made.behaviours;
}

void AnimatorState::Tell() {
    if (notices.empty()) return;
    Animator& owner = animator;
    Ref<Animator> alive = &owner;
    // Or it has another controller now, or none.
    auto ended = [&, self = this] { return !alive || owner.state_.get() != self || !self->controller; };
    std::vector<AnimatorNotice> now;
    // Taken out first: a called function may play another state, and those new notices wait for
    // the next Tell instead of growing the list under the loop.
    now.swap(notices);
    std::vector<ClipEvent> events;  // copies: a called function may unload the clip
    for (auto& notice : now)
        if (notice.event) events.push_back(*notice.event);
    size_t event = 0;
    SceneObject& object = owner.Owner();
    for (auto& notice : now) {
        // A failure ends only the current notice; those after it are still told.
        try {
            if (notice.kind == AnimatorNotice::Event) {
                // Counts on in step with the copies, which were made in the same order.
                SendClipEvent(object, events[event++]);
            } else if (const auto& state = Data().layers[size_t(notice.layer)].states[size_t(notice.state)];
                       !state.behaviours.empty()) {
                StateMoment moment{state.name, Length(state)};
                // A copy of the list, as a behaviour may replace the controller and so destroy
                // this object, with the list in it, during the loop.
                auto behaviours = BehavioursOf(notice.layer, notice.state);
                for (auto& behaviour : behaviours) {
                    if (notice.kind == AnimatorNotice::Entered)
                        behaviour->WhenEntered(owner, moment);
                    else
                        behaviour->WhenLeft(owner, moment);
                    if (ended()) return;
                }
            }
        } catch (const std::exception& error) {
            LogException(error, object.Describe());
        }
        // Past this point members are used again, so it must be asked after each notice.
        if (ended()) return;
    }
}

// --- the pose -------------------------------------------------------------------------------------------------------

namespace {
// Two neighbouring rows of a baked clip, how far the pose lies between them, and how much the clip
// counts in its layer.
struct Part {  // of a clip in a pose
    const Four *a, *b;
    const f4* touched;
    float between, weight;
};
using Parts = std::array<Part, AnimatorLayer::most * ControllerData::mostPieces>;

/// 3x4 matrices as columns.
struct Columns {
    // The order matters: the whole is copied byte for byte from and into a mat4, whose columns lie
    // in this order.
    f4 x, y, z, at;
};
// Turns and scales only; for a place the caller adds `at`.
f4 Transformed(const Columns& m, float x, float y, float z) {
    return m.x * x + m.y * y + m.z * z;
}

/// The clips that a layer shows now, the newest state's first; how many.
int PartsOf(const AnimatorState& figure, int number, Parts& parts) {
    const AnimatorLayer& layer = figure.layers[size_t(number)];
    int count = 0;
    float left = 1;  // not covered by newer states yet
    for (int i = layer.count - 1; i >= 0 && left > 0; --i) {
        const PlayedState& play = layer.plays[size_t(i)];
        const ControllerData::State& state = figure.StateOf(number, play);
        // The bottom play takes all that is left, whatever its own fade says, so the shares add up
        // to 1.
        float share = i > 0 && play.fade > 0 ? std::min(play.faded / play.fade, 1.0f) : 1;
        // Softens the fade's start and end: a quarter of the way gives 0.0625 * 2.5 = 0.156, half
        // gives 0.5. What newer plays leave over goes to the older ones.
        share = share * share * (3 - 2 * share) * left;
        left -= share;
        float weights[ControllerData::mostPieces];
        figure.Mix(state, weights);
        for (size_t piece = 0; piece < state.pieces.size(); ++piece) {
            const BakedClip* clip = figure.rig->Baked(state.pieces[piece].clip);
            if (!clip || weights[piece] * share <= 0.001f) continue;
            // A loop keeps only its fraction, also below zero: -0.25 becomes 0.75. Other clips
            // hold their first or last row.
            double time = clip->loop ? play.time - std::floor(play.time) : std::clamp(play.time, 0.0, 1.0);
            float row = float(time) * float(clip->rows - 1);
            // Stops one short of the last row so that `first + 1` exists. With 31 rows, time 1
            // gives row 30, first 29 and `between` 1. Needs at least two rows.
            int first = std::min(int(row), clip->rows - 2);
            parts[size_t(count++)] = {clip->Row(first), clip->Row(first + 1), clip->touched.data(), row - float(first),
                                      weights[piece] * share};
        }
    }
    return count;
}

/// Four bones as the parts show them together. `covered` says how far they do: the lowest layer's clips also place what
/// they don't touch.
inline Four Mixed(const Parts& parts, int count, size_t i, bool lowest, f4& covered) {
    auto weightOf = [&](const Part& part) { return lowest ? Broadcast(part.weight) : part.touched[i] * part.weight; };
    Four mixed;
    covered = weightOf(parts[0]);
    Between(parts[0].a[i], parts[0].b[i], Broadcast(parts[0].between), mixed);
    // A running average: weights 0.5, 0.3 and 0.2 give shares 0.3 / 0.8 = 0.375 and then 0.2 / 1,
    // which leaves the first with 0.625 * 0.8 = 0.5. If the earlier parts don't touch a bone, the
    // next one that does takes it over whole.
    for (size_t part = 1; part < size_t(count); ++part) {
        Four other;
        Between(parts[part].a[i], parts[part].b[i], Broadcast(parts[part].between), other);
        f4 weight = weightOf(parts[part]);
        covered += weight;
        f4 share = weight / (covered + 1e-9f);
        // A rotation and its negative are the same turn; without matching signs the two could
        // cancel out.
        f4 side = Dot(mixed.rotation, other.rotation);
        for (int k = 0; k < 3; ++k) mixed.position[k] += (other.position[k] - mixed.position[k]) * share;
        for (int k = 0; k < 4; ++k)
            mixed.rotation[k] += (WithSign(other.rotation[k], side) - mixed.rotation[k]) * share;
        for (int k = 0; k < 3; ++k) mixed.scale[k] += (other.scale[k] - mixed.scale[k]) * share;
    }
    // Mixing the four numbers one by one shortens the rotation, so its length is restored once at
    // the end.
    NormalizeTurn(mixed.rotation);
    return mixed;
}

/// Adds what a clip changes in the figure at rest.
inline void AddChange(Four& pose, const Four& rest, const Four& mixed, f4 weight) {
    // The inverse of the rest's rotation, so `turn` becomes the change from rest to clip.
    f4 back[4] = {-rest.rotation[0], -rest.rotation[1], -rest.rotation[2], rest.rotation[3]}, turn[4];
    Turned(back, mixed.rotation, turn);
    f4 side = turn[3];
    // Goes from no turn (0, 0, 0, 1) towards the change by the weight, the sign chosen for the
    // shorter way round.
    for (int k = 0; k < 3; ++k) turn[k] = WithSign(turn[k], side) * weight;
    turn[3] = 1 + (WithSign(turn[3], side) - 1) * weight;
    NormalizeTurn(turn);
    f4 turned[4];
    Turned(pose.rotation, turn, turned);
    for (int k = 0; k < 4; ++k) pose.rotation[k] = turned[k];
    for (int k = 0; k < 3; ++k) {
        pose.position[k] += (mixed.position[k] - rest.position[k]) * weight;
        // Scale changes by ratio: rest 2 and clip 3 at weight 0.5 multiply by 1.25.
        pose.scale[k] *= 1 + (mixed.scale[k] / rest.scale[k] - 1) * weight;
    }
}

/// Matrices, four at a time as far as they don't depend on one another.
void PlaceNodes(const AnimatorState& figure, const std::vector<Four>& pose) {
    // Kept from call to call to save allocations, one for each thread so that figures computed
    // side by side don't share it.
    static thread_local std::vector<Columns> matrices;
    const Rig& rig = *figure.rig;
    matrices.resize(pose.size() * 4 + 1);
    // One place behind the bones holds the figure's own matrix. The reference is taken after the
    // resize, which could have moved it.
    Columns& top = matrices[pose.size() * 4];
    std::memcpy(&top, &figure.toWorld, sizeof top);
    for (size_t i = 0; i < pose.size(); ++i) {
        const Four& p = pose[i];
        const f4 &x = p.rotation[0], &y = p.rotation[1], &z = p.rotation[2], &w = p.rotation[3];
        // The three axes of the rotation, each stretched by its own scale, as the bone's parent
        // sees them.
        f4 axes[9] = {(1 - 2 * (y * y + z * z)) * p.scale[0], 2 * (x * y + w * z) * p.scale[0],
                      2 * (x * z - w * y) * p.scale[0],       2 * (x * y - w * z) * p.scale[1],
                      (1 - 2 * (x * x + z * z)) * p.scale[1], 2 * (y * z + w * x) * p.scale[1],
                      2 * (x * z + w * y) * p.scale[2],       2 * (y * z - w * x) * p.scale[2],
                      (1 - 2 * (x * x + y * y)) * p.scale[2]};
        for (int k = 0; k < 4; ++k) {
            size_t bone = i * 4 + size_t(k);
            // The last four may be partly filled: 10 bones take three fours, and two places stay
            // unused.
            if (bone >= rig.Bones()) break;
            int parent = rig.Parent(bone);
            // Parents must come before their children in the rig, or this reads a matrix that
            // isn't computed yet. A parent may sit in the same four, which is why this part goes
            // bone by bone.
            const Columns& above = parent < 0 ? top : matrices[size_t(parent)];
            Columns& made = matrices[bone];
            made.x = Transformed(above, axes[0][k], axes[1][k], axes[2][k]);
            made.y = Transformed(above, axes[3][k], axes[4][k], axes[5][k]);
            made.z = Transformed(above, axes[6][k], axes[7][k], axes[8][k]);
            made.at = above.at + Transformed(above, p.position[0][k], p.position[1][k], p.position[2][k]);
            Transform* node = figure.nodes[bone].Get();
            // Only after the matrix is made: children of a bone without a node still need it.
            if (!node) continue;
            mat4 world;
            std::memcpy(static_cast<void*>(&world), &made, sizeof world);
            node->SetPose({p.position[0][k], p.position[1][k], p.position[2][k]}, quat(w[k], x[k], y[k], z[k]),
                          {p.scale[0][k], p.scale[1][k], p.scale[2][k]}, world);
        }
    }
}
}  // namespace

void AnimatorState::Pose() {
    static thread_local std::vector<Four> pose;
    if (rig->Fours() == 0) return;
    // Begins from rest each time, so what no layer touches returns to rest and nothing adds up
    // over frames.
    pose.assign(rig->Rest().begin(), rig->Rest().end());
    for (size_t number = 0; number < layers.size(); ++number) {
        const float shown = layers[number].weight;
        if (shown <= 0) continue;
        Parts parts;
        const int count = PartsOf(*this, int(number), parts);
        if (count == 0) continue;
        const bool lowest = number == 0, additive = Data().layers[number].additive;
        const std::vector<f4>& mask = rig->Mask(int(number));
        // The common case of one clip at full weight: the mixture is the pose, so blending it over
        // the rest is spared. During a fade or with a mask it doesn't apply.
        const bool alone = lowest && mask.empty() && shown >= 1 && !additive && count == 1 && parts[0].weight >= 1;
        for (size_t i = 0; i < pose.size(); ++i) {
            f4 weight;
            const Four mixed = Mixed(parts, count, i, lowest, weight);
            if (alone) {
                pose[i] = mixed;
                continue;
            }
            // What the clips cover, times the layer's weight, times the mask for each bone; an
            // empty mask lets all bones through.
            weight *= shown;
            if (!mask.empty()) weight *= mask[i];
            if (additive)
                AddChange(pose[i], rig->Rest()[i], mixed, weight);
            else
                Towards(pose[i], mixed, weight);
        }
    }
    PlaceNodes(*this, pose);
}

void AnimatorState::Posed(bool posed) {
    for (auto& node : nodes)
        if (node) node->SetPosed(posed);
}
void AnimatorState::Restore() {
    for (size_t i = 0; i < nodes.size(); ++i) {
        Transform* node = nodes[i].Get();
        if (!node) continue;
        // Nodes are in the order of the bones, four to an entry: bone 6 is entry 1, place 2.
        const Four& rest = rig->Rest()[i / 4];
        int k = int(i % 4);
        node->SetLocal({rest.position[0][k], rest.position[1][k], rest.position[2][k]},
                       quat(rest.rotation[3][k], rest.rotation[0][k], rest.rotation[1][k], rest.rotation[2][k]),
                       {rest.scale[0][k], rest.scale[1][k], rest.scale[2][k]});
    }
}
}  // namespace engine

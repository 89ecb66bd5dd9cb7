#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"
#include "engine/base/maths.h"
#include "engine/content/asset_kinds.h"

/// What an animator can do, as written in a .controller file:
///
///     {"from": "models/people/moves.glb",                 // clips without a path lie there
///      "bools": ["moving"], "triggers": ["skill_break", "hit"], "floats": {"skillSpeed": 1}, "ints": {"step": 0},
///      "layers": [
///        {"name": "Base", "start": "idle",
///         "states": {
///           "idle": {"clip": "idle", "to": [{"state": "run", "when": ["moving"], "fade": 0.15}]},
///           "run":  {"clip": "run", "to": [{"state": "idle", "when": ["!moving"]}]}},
///         "any": [{"state": "hit", "when": ["hit"]}]},                        // from whatever state
///        {"name": "SkillLayer", "start": "empty",
///         "states": {
///           "empty": {},                                                      // shows the layers below
///           "skill1": {"clip": "attack1", "speedFrom": "skillSpeed",
///                      "to": [{"state": "empty", "at": 0.9, "fade": 0.2}, {"state": "empty", "when": ["skill_break"]}],
///                      "behaviours": [{"type": "ZQ.FwGame.AnimStateEvent", "enterFunc": "OnHideSkinMeshes"}]}}},
///        {"name": "LookAtLayer", "additive": true, "mask": ["Bip001 Neck"], "weight": 1, "start": "look",
///         "states": {"look": {"blend": ["lookAt_x", "lookAt_y"],              // a mixture by one or two floats
///                             "clips": [{"clip": "look_left", "at": [-90, 0]},
///                                       {"clip": "look_right", "at": [90, 0]}]}}}]}
///
/// A transition waits for all of "when" ("name", "!name", "name > 2", also <, = and !=), and for the moment "at", in
/// parts of the state's length, in each of its loops. "fade" is in seconds. With "phase" the next state begins at the
/// same part of its loop, as steps do. A mask names bones; all below them count, and {"bone": 0.5} counts half.
/// A node "RootMotion" in a clip is the figure's own way and no bone.
namespace engine {

class Animator;

constexpr int32_t ParameterHash(std::string_view name) {
    uint32_t hash = 2166136261u;
    for (char c : name) hash = (hash ^ uint8_t(c)) * 16777619u;
    return int32_t(hash);
}

struct AnimatorParameter {
    enum class Kind : uint8_t { Bool, Trigger, Int, Float };
    std::string name;
    Kind kind = Kind::Bool;
    float value = 0;  // at first
    int32_t hash = 0;
};

/// Of a state that begins or ends.
struct StateMoment {
    const std::string& name;
    float length;  // seconds
};

/// Code at a state of a controller: a described class, made anew for each animator, its fields filled from the file.
class StateBehaviour : public Counted {
public:
    virtual void WhenEntered(Animator& animator, const StateMoment& state) {}
    virtual void WhenLeft(Animator& animator, const StateMoment& state) {}
};

struct ControllerData {
    static constexpr size_t mostPieces = 16;
    struct Condition {
        enum class Test : uint8_t { Above, Below, Equal, Differs };
        int16_t parameter = 0;
        Test test = Test::Differs;
        float value = 0;
    };
    struct Transition {
        int16_t to = 0;
        float at = -1;  // in parts of the state's length; below 0: at any time
        float fade = 0.15f;
        bool phase = false;
        std::vector<Condition> when;
    };
    struct Piece {
        int16_t clip = -1;
        vec2 at{0};
        float speed = 1;
    };
    struct Behaviour {
        std::string type;
        Json fields;
    };
    struct State {
        std::string name;
        std::vector<Piece> pieces;         // none: shows the layers below
        int16_t blendX = -1, blendY = -1;  // parameters
        bool around = false;               // they are an angle and a distance, see `Around`
        float speed = 1;
        int16_t speedFrom = -1;
        std::vector<Transition> to;
        std::vector<Behaviour> behaviours;
    };
    struct Masked {
        std::string bone;
        float weight;
    };
    struct Layer {
        std::string name;
        float weight = 1;
        bool additive = false;
        std::vector<Masked> mask;  // none: all bones
        int16_t start = 0;
        std::vector<State> states;
        std::vector<Transition> any;
    };
    std::vector<AnimatorParameter> parameters;
    std::vector<std::string> clips;  // paths
    std::vector<Layer> layers;
};

/// The point on a circle that begins straight down, at an angle in degrees and a distance.
vec2 Around(vec2 angleAndDistance);

/// False when it can't be used at all. `complain` hears of every fault, with its line; what is sound is kept.
bool ReadController(const Json& json, ControllerData& data,
                    const std::function<void(int line, const std::string& text)>& complain);

class AnimatorController final : public Asset {
public:
    ControllerData data;
    std::vector<Ref<ClipAsset>> clips;  // in the order of `data.clips`; none for a missing one
    static AnimatorController* FromJson(const Json& json, const std::string& path);
};
}  // namespace engine

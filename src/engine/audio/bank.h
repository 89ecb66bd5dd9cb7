#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/audio/audio.h"
#include "engine/audio/sound_data.h"

/// Sound banks, files "*.bank": what plays under the path of an event.
///
///     {"buses": {"bus:/Music": 0.8, "bus:/Effects": 1},
///      "events": {
///        "event:/Fx/Door": {"sounds": ["sounds/door_1.ogg", "sounds/door_2.ogg"],     // one by chance
///                           "bus": "bus:/Effects", "3D": [2, 30],  // full until 2 m, silent from 30 m on
///                           "volume": 0.8, "pitch": [0.95, 1.05]},
///        "event:/Fx/Steps": {"by": "Surface",
///                            "sounds": {"0": ["sounds/step_grass.ogg"], "1": ["sounds/step_stone.ogg"]}},
///        "event:/Music/Town": {"sounds": ["sounds/town.ogg"], "bus": "bus:/Music", "loop": true, "fade": 2,
///                              "parameters": {"height": {"volume": [[0, 1], [30, 0.2]]}}},
///        "event:/Mix/Tavern": {"snapshot": {"bus:/Effects": 0.4}, "fade": 1}}}
///
/// "loop" may be [from, to] in seconds, "id" an identifier that stays when the path changes. "bus:/" stands above all.
namespace engine {

class BankEvent : public EventDescription {
public:
    struct Choice {
        float value;  // of the parameter `by`
        std::vector<std::shared_ptr<const SoundData>> sounds;
    };
    struct Change {
        std::string parameter;
        bool pitch;  // else the volume
        std::vector<vec2> points;
    };
    std::string bus = "bus:/", by;
    std::vector<Choice> choices;
    std::vector<Change> changes;
    std::map<std::string, float> snapshot;  // factors of buses
    float volume = 1, lowPitch = 1, highPitch = 1, fade = 0.3f, near = 2, far = 40;
    bool loops = false;
    float loopFrom = 0, loopTo = 0;  // seconds; to 0: the end
    uint64_t begun = 0;              // how often it has played
};

class BankAsset : public Asset {
public:
    std::map<std::string, float> buses;
    std::vector<Ptr<BankEvent>> events;
};
}  // namespace engine

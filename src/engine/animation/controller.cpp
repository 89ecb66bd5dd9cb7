/*
 * Turns the JSON of a controller into the tables that an animator runs on: parameters, layers,
 * states, transitions and a list of clip paths. Names become indices while reading, so the reader
 * takes parameters before layers, and the names of a layer's states before the states themselves.
 * A mistake is reported with its line and as a rule costs only the piece that holds it. The same
 * reader serves twice: the converter runs it to warn at build time and to learn which clips are
 * referenced, the asset reader runs it again at load time and then looks up the clips.
 */
#include "engine/animation/controller.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/content/asset_reader.h"
#include "engine/content/converters.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

using Data = ControllerData;
using Complain = std::function<void(int line, const std::string& text)>;

// Lives for one call and keeps references to the caller's data and complaint function. `names_`
// belongs to the layer that is being read and is refilled for the next one.
class ControllerReader {
public:
    ControllerReader(Data& data, const Complain& complain) : data_(data), complain_(complain) {}

    bool Read(const Json& json) {
        if (!json.IsObject()) return complain_(json.line, "a controller is an object with \"layers\""), false;
        Known(json, "the controller", {"from", "bools", "triggers", "ints", "floats", "layers"});
        // Needed before the layers: clip names without a path are completed with it.
        from_ = json["from"].Text();
        Parameters(json["bools"], AnimatorParameter::Kind::Bool);
        Parameters(json["triggers"], AnimatorParameter::Kind::Trigger);
        Parameters(json["ints"], AnimatorParameter::Kind::Int);
        Parameters(json["floats"], AnimatorParameter::Kind::Float);
        for (const Json& layer : json["layers"]) Layer(layer);
        if (data_.layers.empty()) complain_(json.line, "the controller has no layers; nothing will move");
        return !data_.layers.empty();
    }

private:
    // Only reports; a key that isn't listed is simply never asked for. The list of keys has to
    // grow with each new key that is read, or files that use it get a warning.
    void Known(const Json& json, const std::string& what, const std::vector<std::string>& keys) {
        for (const auto& [key, value] : json.Members())
            if (std::ranges::find(keys, key) == keys.end())
                complain_(value.line, Print("{} has no \"{}\"{}; left out", what, key, DidYouMean(key, keys)));
    }

    /// A list of names, or an object with their first values.
    void Parameters(const Json& json, AnimatorParameter::Kind kind) {
        auto add = [&](const std::string& name, float value, int line) {
            // All kinds share one set of names, because conditions and blends name a parameter
            // without its kind.
            if (std::ranges::find(data_.parameters, name, &AnimatorParameter::name) != data_.parameters.end())
                return complain_(line, Print("there are two parameters \"{}\"; the first one counts", name));
            data_.parameters.push_back({name, kind, value, ParameterHash(name)});
        };
        // Names in a list begin at 0; in an object true becomes 1 and a number stays as it is.
        if (json.IsArray())
            for (const Json& name : json) add(name.Text(), 0, name.line);
        for (const auto& [name, value] : json.Members())
            add(name, value.IsBool() ? value.Bool() : value.Float(), value.line);
    }
    int16_t Parameter(const std::string& name, int line) {
        std::vector<std::string> names;
        for (auto& parameter : data_.parameters) {
            // The index comes from the element's place in the vector, so parameters must keep
            // their order once a layer refers to them.
            if (parameter.name == name) return int16_t(&parameter - data_.parameters.data());
            names.push_back(parameter.name);
        }
        complain_(line, Print("there is no parameter \"{}\"{}", name, DidYouMean(name, names)));
        return -1;
    }

    void Layer(const Json& json) {
        Known(json, "a layer", {"name", "weight", "additive", "mask", "start", "states", "any"});
        Data::Layer layer;
        layer.name = json["name"].Text(Print("layer{}", data_.layers.size()));
        layer.weight = json["weight"].Float(1);
        layer.additive = json["additive"].Bool();
        if (json["mask"].IsArray())
            for (const Json& bone : json["mask"]) layer.mask.push_back({bone.Text(), 1});
        for (const auto& [bone, weight] : json["mask"].Members()) layer.mask.push_back({bone, weight.Float(1)});
        // All names are gathered first, so that a transition can lead to a state that stands
        // further down. `names_` and `layer.states` have the same order, which makes a place in
        // one an index into the other.
        names_.clear();
        for (const auto& [name, state] : json["states"].Members()) names_.push_back(name);
        // A layer that is left out takes no number: the next one gets its index.
        if (names_.empty()) return complain_(json.line, Print("layer \"{}\" has no states; left out", layer.name));
        for (const auto& [name, state] : json["states"].Members()) layer.states.push_back(State(name, state));
        // An unknown start gives -1 and falls back to the first state, after the complaint.
        if (json.Has("start")) layer.start = std::max<int16_t>(StateNumber(json["start"]), 0);
        layer.any = Transitions(json["any"], -1);
        data_.layers.push_back(std::move(layer));
    }

    int16_t StateNumber(const Json& json) {
        std::string name = json.Text();
        auto found = std::ranges::find(names_, name);
        if (found != names_.end()) return int16_t(found - names_.begin());
        complain_(json.line, Print("this layer has no state \"{}\"{}", name, DidYouMean(name, names_)));
        return -1;
    }

    int16_t Clip(const Json& json) {
        std::string path = json.Text();
        if (path.empty()) return -1;
        // With "from" as "models/fox", "Run" becomes "models/fox:Run"; a text with a slash is
        // taken as a whole path.
        if (path.find('/') == path.npos) {
            if (from_.empty())
                complain_(json.line, Print("\"{}\": write the clip's path, or the file in \"from\"", path));
            path = from_ + ":" + path;
        }
        // A clip that several states use is listed once, and they share its index.
        auto found = std::ranges::find(data_.clips, path);
        if (found != data_.clips.end()) return int16_t(found - data_.clips.begin());
        data_.clips.push_back(path);
        return int16_t(data_.clips.size() - 1);
    }

    Data::State State(const std::string& name, const Json& json) {
        Known(json, Print("state \"{}\"", name),
              {"clip", "clips", "blend", "around", "speed", "speedFrom", "to", "behaviours"});
        Data::State state;
        state.name = name;
        state.speed = json["speed"].Float(1);
        if (json.Has("speedFrom")) state.speedFrom = Parameter(json["speedFrom"].Text(), json["speedFrom"].line);
        if (json.Has("clip")) state.pieces.push_back({Clip(json["clip"])});
        const Json& blend = json["blend"];
        // One name mixes along a line, two over a plane. A name that isn't known leaves -1, as if
        // it weren't written.
        if (blend.size() > 0) state.blendX = Parameter(blend[size_t(0)].Text(), blend.line);
        if (blend.size() > 1) state.blendY = Parameter(blend[1].Text(), blend.line);
        state.around = json["around"].Bool();
        for (const Json& piece : json["clips"]) {
            Known(piece, "a clip of a mixture", {"clip", "at", "speed"});
            const Json& at = piece["at"];
            // A single number lies on the x axis. With "around" the pair is an angle and a
            // distance, which `Around` turns into a place.
            vec2 place = at.IsArray() ? vec2(at[size_t(0)].Float(), at[1].Float()) : vec2(at.Float(), 0);
            state.pieces.push_back(
                {Clip(piece["clip"]), state.around ? Around(place) : place, piece["speed"].Float(1)});
        }
        if (state.pieces.size() > Data::mostPieces) {
            complain_(json.line,
                      Print("state \"{}\" mixes more than {} clips; the others are left out", name, Data::mostPieces));
            // Cut before the sorting below, so the file's order decides which clips stay, not
            // their places.
            state.pieces.resize(Data::mostPieces);
        }
        if (state.pieces.size() > 1 && state.blendX < 0)
            complain_(json.line,
                      Print("state \"{}\" has several clips: name the floats that mix them in \"blend\"", name));
        // Along a line the pieces are put in order of x; equal places keep the file's order. Over
        // a plane there is no such order, and they stay as written.
        if (state.blendX >= 0 && state.blendY < 0)
            std::ranges::stable_sort(state.pieces, {}, [](auto& p) { return p.at.x; });
        state.to = Transitions(json["to"], int16_t(std::ranges::find(names_, name) - names_.begin()));
        for (const Json& written : json["behaviours"]) {
            // The type is kept apart and the other keys are passed on unchecked, as they are
            // fields of the behaviour and not of the controller.
            Data::Behaviour behaviour{written["type"].Text(), Json::Object()};
            for (const auto& [key, value] : written.Members())
                if (key != "type") behaviour.fields.Set(key, value);
            state.behaviours.push_back(std::move(behaviour));
        }
        return state;
    }

    std::vector<Data::Transition> Transitions(const Json& json, int16_t from) {
        std::vector<Data::Transition> all;
        for (const Json& written : json) {
            Known(written, "a transition", {"state", "when", "at", "fade", "phase"});
            Data::Transition transition;
            transition.to = StateNumber(written["state"]);
            // Below 0 means that no moment is set. A negative fade is raised to 0, which is a
            // change at once.
            transition.at = written["at"].Float(-1);
            transition.fade = std::max(written["fade"].Float(0.15f), 0.0f);
            transition.phase = written["phase"].Bool();
            bool sound = transition.to >= 0;
            // `&=` doesn't stop at the first failure, so mistakes in later conditions are reported
            // too. One bad condition drops the whole transition: without it, the rest could let
            // the change happen too early.
            for (const Json& condition : written["when"]) sound &= Condition(condition, transition);
            // `sound` is asked as well because a failed condition also leaves `when` empty and has
            // been reported already, and because the text below needs a valid state index.
            if (transition.when.empty() && transition.at < 0 && sound) {
                complain_(written.line,
                          Print("the way to \"{}\" waits for nothing: give it \"when\" or \"at\"; left out",
                                names_[size_t(transition.to)]));
                sound = false;
            }
            if (sound) all.push_back(std::move(transition));
        }
        return all;
    }

    /// "moving", "!moving", "speed > 2"
    bool Condition(const Json& json, Data::Transition& transition) {
        using Test = Data::Condition::Test;
        std::string text = json.Text();
        Data::Condition condition;
        // The search starts at the second character, so that the "!" of "!moving" isn't taken for
        // a comparison. In "speed > 2" it stops at 6; the name before it loses its trailing blank.
        auto place = text.find_first_of("<>=!", 1);
        std::string name = text.substr(0, place);
        while (name.ends_with(' ')) name.pop_back();
        if (place == text.npos) {
            bool negated = name.starts_with('!');
            // The negated form compares for Equal with the value that a condition starts with.
            if (negated) name.erase(0, 1), condition.test = Test::Equal;
        } else {
            condition.test = text[place] == '<'   ? Test::Below
                             : text[place] == '>' ? Test::Above
                             : text[place] == '!' ? Test::Differs
                                                  : Test::Equal;
            // Skips the rest of the comparison and blanks, so "==" and "!=" work though only their
            // first character chose the test. A minus sign isn't skipped and stays with the
            // number.
            auto number = text.find_first_not_of("<>=! ", place);
            if (number == text.npos || !Parse(std::string_view(text).substr(number), condition.value))
                return complain_(json.line,
                                 Print("\"{}\": write a condition as \"name\", \"!name\" or \"name > 2\"", text)),
                       false;
        }
        condition.parameter = Parameter(name, json.line);
        if (condition.parameter < 0) return false;
        transition.when.push_back(condition);
        return true;
    }

    Data& data_;
    const Complain& complain_;
    std::string from_;
    std::vector<std::string> names_;  // of the layer's states
};
}  // namespace

// The angle is in degrees, counted from negative y towards positive x: 0 with distance 1 gives (0,
// -1), 90 with distance 2 gives (2, 0).
vec2 Around(vec2 angleAndDistance) {
    float angle = angleAndDistance.x * pi / 180;
    return vec2(std::sin(angle), -std::cos(angle)) * angleAndDistance.y;
}

bool ReadController(const Json& json, ControllerData& data, const Complain& complain) {
    return ControllerReader(data, complain).Read(json);
}

// Gives a controller even when the reading fails; it then has no layers. Mistakes go to the log
// with path and line.
AnimatorController* AnimatorController::FromJson(const Json& json, const std::string& path) {
    auto* controller = new AnimatorController;
    controller->path = path;
    ReadController(json, controller->data,
                   [&](int line, const std::string& text) { Warn("{}:{}: {}", path, line, text); });
    // One empty place for each path, at the same index. Whoever calls this has to fill them, as
    // the asset reader below does.
    controller->clips.resize(controller->data.clips.size());
    return controller;
}

ASSET_PREPARER("controller", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("controller", AnimatorController) {
    auto* controller = AnimatorController::FromJson(read.Prepared<Json>(), read.path);
    for (size_t i = 0; i < controller->clips.size(); ++i) {
        const std::string& path = controller->data.clips[i];
        controller->clips[i] = read.Find<ClipAsset>(path);
        // The empty place stays in the list: states refer to clips by index, and removing one
        // would shift the others.
        if (!controller->clips[i]) Warn("{}: there is no clip \"{}\"; its states stand still", read.path, path);
    }
    return controller;
}

/// The builder says what is wrong, so that it needn't be looked for in the game.
static void ConvertController(ConvertJob& job) {
    int line = 0;
    std::string error;
    // Broken JSON is an error and ends the conversion, while the reader's complaints are warnings
    // and let the asset through.
    if (!CheckJson(job.bytes, line, error)) return job.Error(line, error);
    ControllerData data;
    ReadController(Json::Parse(job.bytes, job.path, JsonRules::Written), data,
                   [&](int line, const std::string& text) { job.Warning(line, text); });
    // The file's own bytes become the asset, so they are moved only after the parsing. Of what was
    // read just the clip paths are used, as references to other assets.
    ConvertedAsset asset{job.Name(), "controller", std::move(job.bytes), {}};
    for (const std::string& clip : data.clips) asset.references.push_back({clip, "clip"});
    job.Add(std::move(asset));
}
// The variable exists for its initialiser, which registers the converter when the program starts.
static const bool controllerConverter = AddConverter({".controller", "controller", ConvertController});

DESCRIBE(StateBehaviour) {
    type.Base<Counted>();
}
DESCRIBE(AnimatorController) {
    type.Base<Asset>();
    type.Summary("The states of an animator, from a .controller file.");
}
}  // namespace engine

#include "engine/audio/bank.h"

#include <algorithm>

#include "engine/base/codec.h"
#include "engine/base/log.h"
#include "engine/content/asset_reader.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

std::vector<std::shared_ptr<const SoundData>> ReadSounds(AssetRead& read, const Json& list) {
    std::vector<std::shared_ptr<const SoundData>> sounds;
    for (const Json& path : list) {
        auto* sound = read.Find<SoundAsset>(path.Text());
        if (sound && sound->data)
            sounds.push_back(sound->data);
        else if (!sound)
            Warn("{}:{}: there is no sound \"{}\"; it stays silent", read.path, path.line, path.Text());
    }
    return sounds;
}

void CheckLoudness(const Json& event, const Json& buses, const std::string& file) {
    if (const double volume = event["volume"].Number(1); volume < 0 || volume > 10)
        Warn("{}:{}: a volume of {}; 1 is as loud as the sound itself", file, event["volume"].line, volume);
    const std::string bus = event["bus"].Text("bus:/");
    std::vector<std::string> known;
    for (auto& [path, volume] : buses.Members()) known.push_back(path);
    if (!bus.starts_with("bus:/"))
        Warn("{}:{}: the bus \"{}\" should begin with \"bus:/\"", file, event["bus"].line, bus);
    else if (std::string meant = DidYouMean(bus, known); !buses.Has(bus) && !meant.empty())  // else another bank's
        Warn("{}:{}: no bus is called \"{}\"{}", file, event["bus"].line, bus, meant);
}

Ptr<BankEvent> ReadEvent(AssetRead& read, const std::string& path, const Json& json, const Json& buses) {
    static const std::vector<std::string> known{"sounds", "by",   "bus",        "3D",       "volume", "pitch",
                                                "loop",   "fade", "parameters", "snapshot", "id",     "comment"};
    for (auto& [key, value] : json.Members())
        if (std::ranges::find(known, key) == known.end())
            Warn("{}:{}: a sound event has no \"{}\"{}", read.path, value.line, key, DidYouMean(key, known));
    json.Expect("a number", {"volume", "fade"}, read.path);
    json.Expect("a text", {"by", "bus", "id"}, read.path);
    json.Expect("a list", {"3D"}, read.path);
    if (!json["sounds"].IsObject()) json.Expect("a list", {"sounds"}, read.path);
    auto event = Make<BankEvent>();
    event->path = path;
    event->id = json["id"].Text(Md5Hex(path));
    event->bus = json["bus"].Text("bus:/");
    CheckLoudness(json, buses, read.path);
    event->by = json["by"].Text();
    event->is3D = json.Has("3D");
    if (event->is3D) event->near = json["3D"][size_t(0)].Float(2), event->far = json["3D"][1].Float(40);
    event->volume = json["volume"].Float(1);
    event->fade = std::max(0.01f, json["fade"].Float(0.3f));
    const Json& pitch = json["pitch"];
    event->lowPitch = pitch.IsArray() ? pitch[size_t(0)].Float(1) : pitch.Float(1);
    event->highPitch = pitch.IsArray() ? pitch[1].Float(1) : event->lowPitch;
    event->loops = json["loop"].IsArray() || json["loop"].Bool();
    event->loopFrom = json["loop"][size_t(0)].Float(), event->loopTo = json["loop"][1].Float();
    if (json["sounds"].IsObject()) {
        for (auto& [value, list] : json["sounds"].Members()) {
            float number = 0;
            Parse(value, number);
            event->choices.push_back({number, ReadSounds(read, list)});
        }
    } else if (json.Has("sounds")) {
        event->choices.push_back({0, ReadSounds(read, json["sounds"])});
    }
    for (auto& choice : event->choices)
        for (auto& sound : choice.sounds) event->length = std::max(event->length, sound->Length());
    if (!event->by.empty()) event->parameters.push_back(event->by);
    for (auto& [parameter, changes] : json["parameters"].Members()) {
        event->parameters.push_back(parameter);
        for (auto& [target, points] : changes.Members()) {
            BankEvent::Change change{parameter, target == "pitch", {}};
            for (const Json& point : points) change.points.push_back({point[size_t(0)].Float(), point[1].Float()});
            if (!change.points.empty()) event->changes.push_back(std::move(change));
        }
    }
    for (auto& [bus, factor] : json["snapshot"].Members()) event->snapshot[bus] = factor.Float(1);
    event->isSnapshot = !event->snapshot.empty();
    return event;
}
}  // namespace

ASSET_PREPARER("bank", Json) {
    ReadJsonAsset(read, data);
}
ASSET_READER("bank", BankAsset) {
    auto* bank = new BankAsset;
    const Json& json = read.Prepared<Json>();
    for (auto& [path, volume] : json["buses"].Members()) bank->buses[path] = volume.Float(1);
    for (auto& [path, event] : json["events"].Members())
        bank->events.push_back(ReadEvent(read, path, event, json["buses"]));
    return bank;
}
DESCRIBE(BankAsset) {
    type.Base<Asset>();
    type.Name("engine.SoundBank");
    type.Summary("Sound events and buses.");
}
DESCRIBE(EventDescription) {
    type.Base<Counted>();
    type.Name("engine.SoundEvent");
    type.Summary("What a bank says of a sound event.");
    type.Fields<&EventDescription::path, &EventDescription::id, &EventDescription::is3D, &EventDescription::isSnapshot,
                &EventDescription::length, &EventDescription::parameters>();
}
DESCRIBE(BankEvent) {
    type.Base<EventDescription>();
    type.Name("engine.BankEvent");
}
}  // namespace engine

#include "engine/content/converters.h"

#include <algorithm>

#include "engine/base/json.h"
#include "engine/base/text.h"
#include "engine/content/bundle_file.h"
#include "engine/content/clip_data.h"
#include "engine/content/picture_data.h"
#include "engine/scene/template_check.h"

namespace engine {
namespace {

/// The texts in it that may be paths of assets.
void FindReferences(const Json& json, std::vector<SourceReference>& references) {
    for (auto& item : json) FindReferences(item, references);
    for (auto& [name, member] : json.Members()) FindReferences(member, references);
    if (!json.IsText()) return;
    const std::string text = json.Text();
    if (text.find('/') != text.npos && text.find_first_of("{\n") == text.npos && text.find("://") == text.npos)
        references.push_back({text, "", json.line});
}

auto JsonKeeper(std::string kind, bool withReferences) {
    return [kind = std::move(kind), withReferences](ConvertJob& job) {
        ConvertedAsset asset{job.Name(), kind, std::move(job.bytes), {}};
        int line = 0;
        std::string error;
        if (!CheckJson(asset.bytes, line, error, withReferences ? &asset.references : nullptr))
            return job.Error(line, error);
        if (kind == "template" || kind == "scene") {
            Json written = Json::Parse(asset.bytes, job.path, JsonRules::Written);
            std::lock_guard lock(MainThreadsPlace());
            CheckSpelling(written, [&](int at, const std::string& text) { job.Warning(at, text); });
        }
        job.Add(std::move(asset));
    };
}

auto PlainKeeper(std::string kind, std::vector<std::string> beginnings = {}) {
    return [kind = std::move(kind), beginnings = std::move(beginnings)](ConvertJob& job) {
        if (!beginnings.empty() &&
            std::ranges::none_of(beginnings, [&](auto& begin) { return job.bytes.starts_with(begin); }))
            return job.Error(0, Print("is no {} file: it begins like another kind", kind));
        job.Add({job.Name(), kind, std::move(job.bytes), {}});
    };
}

/// The folder's slices.json holds the borders of many pictures: {"panel": [left, top, right, bottom]}.
std::string BorderFromFolder(ConvertJob& job) {
    std::string path = job.path.substr(0, job.path.rfind('/') + 1) + "slices.json", text;
    if (!job.ReadOther(path, text)) return {};
    try {
        Json border = Json::Parse(text, path, JsonRules::Written)[job.Name()];
        if (border.size() != 4) return {};
        Json settings;
        settings.Set("border", Json::Array{border[size_t(0)], border[3], border[2], border[1]});
        return settings.Compact();
    } catch (const JsonError& error) {
        job.Error(0, error.what());
        return {};
    }
}

/// A misspelt key or a text for a number would change nothing, without a word.
void CheckPictureSettings(ConvertJob& job, const Json& settings) {
    constexpr int flag = -1, text = 0;  // else so many numbers
    static const std::vector<std::pair<std::string, int>> known{
        {"linear", flag}, {"cube", flag}, {"mipmaps", flag},    {"filter", text}, {"wrap", text},
        {"pivot", 2},     {"border", 4},  {"pixelsPerUnit", 1}, {"area", 4},      {"comment", text}};
    std::vector<std::string> names;
    for (auto& entry : known) names.push_back(entry.first);
    for (auto& [key, value] : settings.Members()) {
        auto place = Print("its settings {}.json:{}:", job.path, value.line);
        auto found = std::ranges::find(names, key);
        if (found == names.end()) {
            job.Warning(0, Print("{} a picture has no \"{}\"{}", place, key, DidYouMean(key, names)));
            continue;
        }
        int takes = known[size_t(found - names.begin())].second;
        if (takes == flag && !value.IsBool())
            job.Warning(0, Print("{} \"{}\" is true or false", place, key));
        else if (takes == 1 && !value.IsNumber())
            job.Warning(0, Print("{} \"{}\" is a number", place, key));
        else if (takes > 1 && (value.size() != size_t(takes) ||
                               !std::ranges::all_of(value, [](auto& each) { return each.IsNumber(); })))
            job.Warning(0, Print("{} \"{}\" is a list of {} numbers", place, key, takes));
    }
}

void ConvertPicture(ConvertJob& job) {
    image::PictureFile picture;
    std::string error, settings;
    if (!image::ReadPictureFile(BytesOf(job.bytes), picture, error)) return job.Error(0, error);
    int line = 0;
    if (job.ReadOther(job.path + ".json", settings) && !CheckJson(settings, line, error))
        return job.Error(0, Print("its settings {}.json:{}: {}", job.path, line, error));
    if (!settings.empty()) CheckPictureSettings(job, Json::Parse(settings, job.path + ".json", JsonRules::Written));
    if (settings.empty()) settings = BorderFromFolder(job);
    job.Add({job.Name(), "texture", WritePicture(picture, settings), {}});
    job.Add({job.Name(), "sprite", settings.empty() ? "{}" : settings, {}});
}

std::vector<Converter> StandardConverters() {
    std::vector<Converter> out;
    auto add = [&](std::initializer_list<const char*> extensions, const char* kind,
                   std::function<void(ConvertJob&)> convert) {
        for (auto* extension : extensions) out.push_back({extension, kind, convert});
    };
    add({".png", ".jpg", ".jpeg"}, "texture", ConvertPicture);
    add({".glb", ".gltf"}, "model", ConvertGltf);
    add({".anim"}, "clip", ConvertClip);
    for (auto [extension, kind] : {std::pair(".lvl", "scene"),
                                   {".prefab", "template"},
                                   {".mat", "material"},
                                   {".svc", "variants"},
                                   {".bank", "bank"},
                                   {".asset", "data"}})
        add({extension}, kind, JsonKeeper(kind, true));
    add({".json"}, "text", JsonKeeper("text", false));
    add({".txt", ".xml", ".csv", ".lua", ".bytes", ".pb"}, "text", PlainKeeper("text"));
    add({".shader"}, "shader", ConvertShader);
    add({".glsl", ".part"}, "", nullptr);
    add({".ttf", ".otf", ".ttc"}, "font", PlainKeeper("font", {std::string("\0\1\0\0", 4), "OTTO", "ttcf", "true"}));
    return out;
}

std::vector<Converter>& AllConverters() {
    static std::vector<Converter> converters = StandardConverters();
    return converters;
}
}  // namespace

std::string ConvertJob::Name() const {
    return std::string(ShortName(path));
}

bool ConvertJob::ReadOther(const std::string& other, std::string& content) {
    others.push_back(other);
    return readFile && readFile(other, content);
}

void ConvertJob::Error(int line, std::string_view text) {
    errors.push_back(line > 0 ? Print("{}:{}: {}", path, line, text) : Print("{}: {}", path, text));
}

void ConvertJob::Warning(int line, std::string_view text) {
    warnings.push_back(line > 0 ? Print("{}:{}: {}", path, line, text) : Print("{}: {}", path, text));
}

std::recursive_mutex& MainThreadsPlace() {
    static std::recursive_mutex place;
    return place;
}

bool AddConverter(Converter converter) {
    auto& all = AllConverters();
    std::erase_if(all, [&](auto& other) { return other.extension == converter.extension; });
    all.push_back(std::move(converter));
    return true;
}

const Converter* ConverterOf(std::string_view path) {
    auto name = path.substr(path.rfind('/') + 1);
    auto dot = name.rfind('.');
    if (dot == name.npos) return nullptr;
    for (auto& converter : AllConverters())
        if (EqualNoCase(name.substr(dot), converter.extension)) return &converter;
    return nullptr;
}

bool CheckJson(std::string_view text, int& line, std::string& error, std::vector<SourceReference>* references) {
    try {
        if (!IsUtf8(text)) {
            for (line = 1; IsUtf8(text.substr(0, text.find('\n'))); ++line) text.remove_prefix(text.find('\n') + 1);
            return error = "some letters here aren't UTF-8: save the file in that encoding", false;
        }
        const Json json = Json::Parse(text, "", JsonRules::Written);
        if (references) FindReferences(json, *references);
        return true;
    } catch (const JsonError& fault) {
        std::string_view what = fault.what();  // ":line:column: what is wrong"
        size_t end = what.find(':', 1);
        Parse(what.substr(1, end - 1), line);
        error = what.substr(what.find(' ', end) + 1);
        return false;
    }
}

void ConvertClip(ConvertJob& job) {
    int line = 0;
    std::string error;
    if (!CheckJson(job.bytes, line, error)) return job.Error(line, error);
    const Json json = Json::Parse(job.bytes, job.path, JsonRules::Written);
    auto fault = [&](std::string_view text) { job.Error(0, text); };
    if (!json.IsObject()) return fault("a clip is an object with curves and events");
    ClipData clip;
    clip.loop = json["loop"].Bool();
    float last = 0;
    if (json.Has("curves")) {
        if (!json["curves"].IsArray()) return fault("\"curves\" is a list");
        for (auto& entry : json["curves"]) {
            if (!entry["keys"].IsArray() || entry["keys"].empty())
                return fault("a curve is an object with \"path\", \"property\" and \"keys\"");
            ClipCurve curve;
            curve.path = entry["path"].Text(), curve.property = entry["property"].Text();
            curve.width = 0;
            for (auto& key : entry["keys"]) {
                const bool sound =
                    key.IsArray() && std::ranges::all_of(key, [](auto& value) { return value.IsNumber(); });
                const auto numbers = sound ? uint32_t(key.size()) : 0;
                if (curve.width == 0) curve.width = numbers - 1;
                if (numbers < 2 || numbers > 5 || numbers - 1 != curve.width)
                    return fault(Print(
                        "a key of \"{}\" is a list: the time, then one to four numbers, as many as in the other keys",
                        curve.property));
                const float time = key[size_t(0)].Float();
                if (!curve.times.empty() && time < curve.times.back())
                    return fault(Print("the keys of \"{}\" aren't ordered by time", curve.property));
                curve.times.push_back(time);
                for (size_t i = 1; i < numbers; ++i) curve.values.push_back(key[i].Float());
            }
            if (entry["hold"].Bool()) {
                curve.arrivals.assign(curve.values.size(), 0);
                curve.departures.assign(curve.values.size(), std::numeric_limits<float>::infinity());
            } else if (curve.property != "localRotation" && entry["smooth"].Bool(true)) {
                // A smooth way through the keys, level at both ends.
                curve.arrivals.assign(curve.values.size(), 0);
                for (size_t key = 1; key + 1 < curve.times.size(); ++key)
                    for (size_t i = 0; i < curve.width; ++i) {
                        float span = curve.times[key + 1] - curve.times[key - 1];
                        if (span > 0)
                            curve.arrivals[key * curve.width + i] = (curve.values[(key + 1) * curve.width + i] -
                                                                     curve.values[(key - 1) * curve.width + i]) /
                                                                    span;
                    }
                curve.departures = curve.arrivals;
            }
            last = std::max(last, curve.times.back());
            clip.curves.push_back(std::move(curve));
        }
    }
    for (auto& entry : json["events"]) {
        if (entry["function"].Text().empty()) return fault("an event is an object with \"time\" and \"function\"");
        clip.events.push_back(
            {entry["time"].Float(), entry["function"].Text(), entry["text"].Text(), entry["number"].Float()});
        last = std::max(last, clip.events.back().time);
    }
    std::ranges::stable_sort(clip.events, {}, &ClipEvent::time);
    clip.length = json["length"].Float(last);
    job.Add({job.Name(), "clip", WriteClip(clip), {}});
}
}  // namespace engine

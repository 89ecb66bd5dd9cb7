#include "engine/content/bundle_builder.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <thread>

#include "engine/base/codec.h"
#include "engine/base/json.h"
#include "engine/base/text.h"
#include "engine/content/bundle_file.h"
#include "engine/content/converters.h"
#include "engine/content/file_list.h"
#include "engine/content/manifest.h"
#include "engine/content/script_archive.h"

namespace engine {
namespace {
namespace fs = std::filesystem;

/// Raise it when a converter writes other bytes for the same source, or more is kept of a bundle: all are made again.
constexpr int convertersVersion = 15;

struct BundleRule {
    std::string pattern, bundle;
};

struct ContentSource {
    std::string path, lower;  // from the root
    uint64_t size = 0;
    int64_t changed = 0;  // nanoseconds; 0 when the content has to be compared
    std::string md5, file;
};

struct ContentFolder {
    std::string path, scripts = "scripts";
};

/// What is kept of a bundle for the next time.
struct BundleRecord {
    std::string key;  // of everything it was made from
    ListedFile file;
    std::vector<std::string> others;          // further files that its converters read
    std::vector<SourceReference> references;  // as written, each once; `line` counts in `places`
    std::vector<std::string> places;          // "file:line" of each reference
    std::vector<std::string> assets;          // "name\nkind", lower-case name
    std::vector<std::string> dependencies;
    std::vector<std::string> guesses;   // texts that would be references if there were a bundle for them
    std::vector<std::string> warnings;  // said again as long as the bundle stays
    int64_t written = 0;                // the file's time, in nanoseconds
};

int64_t Nanoseconds(const timespec& time) {
    return time.tv_sec * 1'000'000'000ll + time.tv_nsec;
}

Json ListOf(const std::vector<std::string>& texts) {
    return Json::Array(texts.begin(), texts.end());
}
std::vector<std::string> TextsOf(const Json& list) {
    std::vector<std::string> out;
    for (auto& text : list)
        if (text.IsText()) out.push_back(text.Text());
    return out;
}

class PackageBuilder {
public:
    PackageBuilder(const std::string& contentFolder, const std::string& packageFolder, const BuildOptions& given)
        : package_(packageFolder), options_(given) {
        for (auto& folder : given.below) folders_.push_back({folder});
        folders_.push_back({contentFolder});
    }
    BuildReport Build();

private:
    bool ReadRules(ContentFolder& folder);
    void ReadRecords();
    void WriteRecords() const;
    void FindSources(const ContentFolder& folder);
    void Assign();
    std::string BundleOf(const ContentSource& source) const;
    size_t PackageOf(const std::string& bundle) const;
    std::string FileOf(const std::string& bundle) const;
    bool IsWhole(const std::string& bundle, BundleRecord& record) const;

    std::string KeyOf(const std::string& bundle, const BundleRecord& record) const;
    AssetReference Resolve(const SourceReference& reference) const;
    std::optional<BundleRecord> Make(const std::string& bundle);
    void MakeAll();
    void CheckReferences();
    void WriteLists();
    void RemoveOld();
    void Error(std::string text) {
        std::lock_guard lock(mutex_);
        report_.errors.push_back(std::move(text));
    }

    std::vector<ContentFolder> folders_;  // what lies in a later one counts
    std::string package_;
    const BuildOptions& options_;
    BuildReport report_;
    std::mutex mutex_;

    std::vector<BundleRule> rules_;
    std::vector<std::vector<std::string>> laterPatterns_;
    Scripts scripts_;
    std::map<std::string, ContentSource> sources_;                      // by lower-case path
    std::map<std::string, std::vector<const ContentSource*>> bundles_;  // by name
    std::shared_ptr<const BundleIndex> index_;
    std::map<std::string, BundleRecord> records_;
    std::map<std::string, ContentSource> known_;  // as they were the last time
};

/// Those of the folders above have been read, and go before.
bool PackageBuilder::ReadRules(ContentFolder& folder) {
    std::string text;
    if (!ReadWhole(folder.path + "/bundles.json", text)) return true;
    int line = 0;
    std::string error;
    if (!CheckJson(text, line, error)) return Error(Print("bundles.json:{}: {}", line, error)), false;
    const Json json = Json::Parse(text, "bundles.json", JsonRules::Written);
    auto fault = [&](std::string_view what) { return Error(Print("bundles.json: {}", what)), false; };
    if (!json.IsObject()) return fault("is an object with \"rules\", \"packages\" and \"scripts\"");
    for (auto& [name, value] : json.Members()) {
        if (name == "scripts") {
            if (!value.IsText()) return fault("\"scripts\" is the name of a folder");
            folder.scripts = value.Text();
        } else if (name == "rules") {
            if (!value.IsArray()) return fault("\"rules\" is a list");
            for (auto& rule : value) {
                if (!rule["pattern"].IsText() || !rule["bundle"].IsText())
                    return fault("a rule is an object with \"pattern\" and \"bundle\"");
                rules_.push_back({ToLower(rule["pattern"].Text()), ToLower(rule["bundle"].Text())});
            }
        } else if (name == "packages") {
            if (!value.IsArray()) return fault("\"packages\" is a list of lists of patterns");
            if (!laterPatterns_.empty()) continue;
            for (auto& patterns : value) {
                if (!patterns.IsArray()) return fault("\"packages\" is a list of lists of patterns");
                auto& list = laterPatterns_.emplace_back();
                for (auto& pattern : TextsOf(patterns)) list.push_back(ToLower(pattern));
            }
        } else
            return fault(Print("has no \"{}\"; did you mean \"rules\", \"packages\" or \"scripts\"?", name));
    }
    return true;
}

void PackageBuilder::ReadRecords() {
    std::string text;
    if (!ReadWhole(package_ + "/.build/digests.json", text)) return;
    // Anything odd in it only means that more is made again.
    Json json;
    try {
        json = Json::Parse(text, "digests.json");
    } catch (const JsonError&) {
        return;
    }
    for (auto& [path, value] : json["files"].Members())
        if (value.size() == 3) known_[path] = {"", "", value[size_t(0)].UInt(), value[1].Int(), value[2].Text()};
    for (auto& [name, value] : json["bundles"].Members()) {
        BundleRecord record{value["key"].Text(), {value["md5"].Text(), value["size"].UInt()}};
        record.others = TextsOf(value["others"]), record.assets = TextsOf(value["assets"]);
        record.dependencies = TextsOf(value["dependencies"]), record.places = TextsOf(value["places"]);
        record.guesses = TextsOf(value["guesses"]), record.warnings = TextsOf(value["warnings"]);
        record.written = value["written"].Int();
        auto paths = TextsOf(value["references"]), kinds = TextsOf(value["kinds"]);
        if (paths.size() != kinds.size() || paths.size() != record.places.size()) continue;
        for (size_t i = 0; i < paths.size(); ++i) record.references.push_back({paths[i], kinds[i]});
        records_[name] = std::move(record);
    }
}

void PackageBuilder::WriteRecords() const {
    Json json, files = Json::Object(), bundles = Json::Object();
    for (auto& [lower, source] : sources_) files.Set(source.path, Json::Array{source.size, source.changed, source.md5});
    for (auto& [name, record] : records_) {
        std::vector<std::string> paths, kinds;
        for (auto& reference : record.references) paths.push_back(reference.path), kinds.push_back(reference.kind);
        Json& entry = bundles.Set(name, Json::Object());
        entry.Set("key", record.key), entry.Set("md5", record.file.md5), entry.Set("size", record.file.size);
        entry.Set("others", ListOf(record.others)), entry.Set("assets", ListOf(record.assets));
        entry.Set("dependencies", ListOf(record.dependencies));
        entry.Set("references", ListOf(paths)), entry.Set("kinds", ListOf(kinds));
        entry.Set("places", ListOf(record.places));
        entry.Set("guesses", ListOf(record.guesses)), entry.Set("warnings", ListOf(record.warnings));
        entry.Set("written", record.written);
    }
    json.Set("files", std::move(files)), json.Set("bundles", std::move(bundles));
    std::string error;
    WriteWhole(package_ + "/.build/digests.json", json.Compact(), error);
}

void PackageBuilder::FindSources(const ContentFolder& folder) {
    const std::string& root = folder.path;
    std::error_code code;
    timespec now{};
    clock_gettime(CLOCK_REALTIME, &now);
    for (fs::recursive_directory_iterator at(root, code), end; !code && at != end; at.increment(code)) {
        auto name = at->path().filename().string();
        if (name.starts_with(".") || name.ends_with("~")) {
            if (at->is_directory(code)) at.disable_recursion_pending();
            continue;
        }
        struct stat status {};
        if (stat(at->path().c_str(), &status) != 0 || !S_ISREG(status.st_mode)) continue;
        ContentSource source{at->path().lexically_relative(root).generic_string()};
        source.lower = ToLower(source.path);
        if (source.lower == "bundles.json" || source.lower.starts_with(ToLower(folder.scripts) + "/")) continue;
        source.size = static_cast<uint64_t>(status.st_size);
        source.file = at->path().string();
        auto below = sources_.find(source.lower);
        if (below != sources_.end() && !below->second.file.starts_with(root + "/")) {
            sources_.erase(below);
            if (source.size == 0) continue;  // takes it away
        }
        // When the file itself was touched: a file moved here, or unpacked with an old date, keeps its other time.
        source.changed = Nanoseconds(status.st_ctim);
        if (auto before = known_.find(source.path);
            before != known_.end() && before->second.size == source.size && before->second.changed == source.changed)
            source.md5 = before->second.md5;
        else {
            std::string content;
            if (!ReadWhole(source.file, content)) Error(Print("{}: can't be read", source.path));
            source.md5 = Md5Hex(content);
            // File times advance in steps: another change in this one would go unnoticed the next time.
            if (source.changed > Nanoseconds(now) - 20'000'000) source.changed = 0;
        }
        if (auto [other, added] = sources_.emplace(source.lower, source); !added)
            Error(Print("{} and {} differ in case only: rename one", std::min(other->second.path, source.path),
                        std::max(other->second.path, source.path)));
    }
    if (code) Error(Print("{} can't be read: {}", root, code.message()));
}

std::string PackageBuilder::BundleOf(const ContentSource& source) const {
    auto& path = source.lower;
    auto slash = path.rfind('/');
    std::string bundle =
        path.ends_with(".glb") || path.ends_with(".gltf") || path.ends_with(".patch.bytes") ? "asset" : "folder";
    for (auto& rule : rules_)
        if (FitsPattern(path, rule.pattern)) {
            bundle = rule.bundle;
            break;
        }
    if (bundle == "none") return {};
    if (bundle == "asset" || (bundle == "folder" && slash == path.npos)) return path + std::string(bundleExtension);
    if (bundle == "folder") return path.substr(0, slash) + std::string(bundleExtension);
    return bundle + std::string(bundleExtension);
}

size_t PackageBuilder::PackageOf(const std::string& bundle) const {
    auto path = std::string_view(bundle).substr(0, bundle.size() - bundleExtension.size());
    for (size_t i = 0; i < laterPatterns_.size(); ++i)
        for (auto& pattern : laterPatterns_[i])
            // "level/ice/**" takes the bundle of the folder itself too.
            if (FitsPattern(path, pattern) || FitsPattern(std::string(path) + "/", pattern)) return i + 1;
    return 0;
}

std::string PackageBuilder::FileOf(const std::string& bundle) const {
    return package_ + (PackageOf(bundle) ? "/.build/later/" : "/bundles/") + bundle;
}

void PackageBuilder::Assign() {
    for (auto& [lower, source] : sources_) {
        // The settings of a picture beside it are no asset.
        if (lower.ends_with(".json") && sources_.count(lower.substr(0, lower.size() - 5))) continue;
        auto bundle = BundleOf(source);
        auto* converter = ConverterOf(lower);
        if (bundle.empty() || !converter || !converter->convert) continue;
        if (lower.find(':') != lower.npos)
            Error(Print("{}: nobody can ask for it, as a \":\" in a path parts a bundle from a name in it: rename it",
                        source.path));
        bundles_[bundle].push_back(&source);
    }
    std::vector<std::pair<std::string, std::vector<std::string>>> names;
    for (auto& [name, files] : bundles_) names.emplace_back(name, std::vector<std::string>());
    auto text = WriteManifest(names);
    Bytes bytes(text.size());
    std::copy(text.begin(), text.end(), bytes.data());
    std::string error;
    index_ = std::make_shared<BundleIndex>(Manifest::Read(std::move(bytes), error));
    for (auto& [name, files] : bundles_)
        for (auto* file : files)
            if (auto found = index_->Find(file->path); found != name)
                Error(Print("{}: bundles.json puts it into {}, but the client looks for it in {}", file->path, name,
                            found.empty() ? "none" : found));
}

AssetReference PackageBuilder::Resolve(const SourceReference& reference) const {
    auto path = SplitAssetPath(reference.path);
    return {index_->Find(path.bundle), path.name, reference.kind};
}

std::string PackageBuilder::KeyOf(const std::string& bundle, const BundleRecord& record) const {
    std::string all = Print("{} {} {}\n", bundleFormat, convertersVersion, bundle);
    auto add = [&](const std::string& path) {
        auto source = sources_.find(ToLower(path));
        all += path + "\n" + (source == sources_.end() ? "-" : source->second.md5) + "\n";
    };
    for (auto* source : bundles_.at(bundle)) add(source->path);
    for (auto& other : record.others) add(other);
    for (auto& reference : record.references)
        all += reference.path + "\n" + std::string(Resolve(reference).bundle) + "\n";
    for (auto& guess : record.guesses) all += guess + "\n" + std::string(Resolve({guess, "", 0}).bundle) + "\n";
    return Md5Hex(all);
}

std::optional<BundleRecord> PackageBuilder::Make(const std::string& bundle) {
    BundleRecord record;
    BundleWriter writer;
    std::map<std::string, std::string> makers;  // of each name and kind
    std::vector<std::pair<const ContentSource*, ConvertedAsset>> spare;
    std::set<std::string> needs;
    bool sound = true;
    for (auto* source : bundles_.at(bundle)) {
        ConvertJob job;
        job.path = source->path;
        job.readFile = [&](const std::string& path, std::string& content) {
            auto found = sources_.find(ToLower(path));
            return found != sources_.end() && ReadWhole(found->second.file, content);
        };
        if (!ReadWhole(source->file, job.bytes))
            job.Error(0, "can't be read");
        else
            ConverterOf(source->lower)->convert(job);
        for (auto& asset : job.assets) {
            if (asset.spare) {
                spare.emplace_back(source, std::move(asset));
                continue;
            }
            auto id = ToLower(asset.name) + "\n" + asset.kind;
            if (auto [other, added] = makers.emplace(id, source->path); !added)
                job.Error(0, Print("gives a second {} \"{}\" to {}, beside {}: rename one, or give it a bundle of its "
                                   "own in bundles.json",
                                   asset.kind, asset.name, bundle, other->second));
            record.assets.push_back(id);
            std::vector<AssetReference> references;
            for (auto& reference : asset.references) {
                auto resolved = Resolve(reference);
                // A text with a slash need not be a path.
                if (resolved.bundle.empty() && !ConverterOf(SplitAssetPath(reference.path).bundle)) {
                    record.guesses.push_back(reference.path);
                    continue;
                }
                record.references.push_back(reference);
                record.places.push_back(reference.line ? Print("{}:{}", source->path, reference.line) : source->path);
                if (resolved.bundle.empty()) continue;
                if (resolved.bundle == bundle)
                    resolved.bundle = {};
                else if (needs.emplace(resolved.bundle).second)
                    record.dependencies.emplace_back(resolved.bundle);
                if (std::ranges::find(references, resolved) == references.end()) references.push_back(resolved);
            }
            writer.Add(asset.name, source->lower, asset.kind, BytesOf(asset.bytes), std::move(references));
            asset.bytes = {};
        }
        sound &= job.errors.empty();
        record.others.insert(record.others.end(), job.others.begin(), job.others.end());
        record.warnings.insert(record.warnings.end(), job.warnings.begin(), job.warnings.end());
        std::lock_guard lock(mutex_);
        report_.errors.insert(report_.errors.end(), job.errors.begin(), job.errors.end());
    }
    if (!sound) return std::nullopt;
    for (auto& [source, asset] : spare) {
        auto id = ToLower(asset.name) + "\n" + asset.kind;
        if (!makers.emplace(id, source->path).second) continue;
        record.assets.push_back(id);
        writer.Add(asset.name, source->lower, asset.kind, BytesOf(asset.bytes));
    }
    for (auto& dependency : record.dependencies) writer.AddDependency(dependency);
    auto content = writer.Finish();
    std::string error;
    if (!WriteWhole(FileOf(bundle), content, error)) return Error(error), std::nullopt;
    record.file = {Md5Hex(content), content.size()};
    struct stat status {};
    if (stat(FileOf(bundle).c_str(), &status) == 0) record.written = Nanoseconds(status.st_mtim);
    record.key = KeyOf(bundle, record);
    return record;
}

/// Whether the bundle's file is still what was written for the record; a build that was cut off may have replaced it.
bool PackageBuilder::IsWhole(const std::string& bundle, BundleRecord& record) const {
    struct stat status {};
    if (stat(FileOf(bundle).c_str(), &status) != 0 || uint64_t(status.st_size) != record.file.size) return false;
    if (Nanoseconds(status.st_mtim) == record.written) return true;
    std::string content;
    record.written = Nanoseconds(status.st_mtim);
    return ReadWhole(FileOf(bundle), content) && Md5Hex(content) == record.file.md5;
}

void PackageBuilder::MakeAll() {
    std::vector<std::string> due;
    for (auto& [name, files] : bundles_) {
        auto record = records_.find(name);
        if (record == records_.end() || record->second.key != KeyOf(name, record->second) ||
            !IsWhole(name, record->second))
            due.push_back(name);
    }
    std::erase_if(records_, [&](auto& record) { return !bundles_.count(record.first); });
    std::atomic<size_t> next = 0;
    size_t done = 0;
    auto work = [&] {
        for (size_t i; (i = next++) < due.size();) {
            auto record = Make(due[i]);
            std::lock_guard lock(mutex_);
            if (record)
                records_[due[i]] = std::move(*record), ++report_.made;
            else
                records_.erase(due[i]);
            if (options_.progress) options_.progress(++done, due.size(), due[i]);
        }
    };
    size_t jobs =
        std::min<size_t>(options_.jobs ? options_.jobs : std::max(1u, std::thread::hardware_concurrency()), due.size());
    std::vector<std::thread> threads;
    for (size_t i = 1; i < jobs; ++i) threads.emplace_back(work);
    work();
    for (auto& thread : threads) thread.join();
    report_.bundles = bundles_.size();
}

void PackageBuilder::CheckReferences() {
    std::map<std::string_view, std::set<std::string_view>> names;  // of the assets in each bundle
    for (auto& [bundle, record] : records_)
        for (auto& asset : record.assets) names[bundle].insert(std::string_view(asset).substr(0, asset.find('\n')));
    std::vector<std::string> paths;
    for (auto& [lower, source] : sources_) paths.push_back(source.path);
    for (auto& [bundle, record] : records_) {
        report_.warnings.insert(report_.warnings.end(), record.warnings.begin(), record.warnings.end());
        for (size_t i = 0; i < record.references.size(); ++i) {
            auto& reference = record.references[i];
            auto resolved = Resolve(reference);
            auto target = names.find(resolved.bundle);
            if (!resolved.bundle.empty() && (target == names.end() || target->second.count(ToLower(resolved.name))))
                continue;
            // Its bundle may hold a namesake of another folder, so this finds what is surely missing.
            if (resolved.bundle.empty() || ConverterOf(SplitAssetPath(reference.path).bundle) ||
                reference.path.find(':') != std::string::npos) {
                // Another name in the model that is meant, or another file.
                std::vector<std::string> inside;
                std::string_view file = SplitAssetPath(reference.path).bundle;
                if (auto model = records_.find(ToLower(file) + std::string(bundleExtension)); model != records_.end())
                    for (auto& asset : model->second.assets)
                        if (reference.kind.empty() || asset.ends_with("\n" + reference.kind))
                            inside.push_back(Print("{}:{}", file, asset.substr(0, asset.find('\n'))));
                auto near = Nearest(reference.path, inside.empty() ? paths : inside);
                report_.warnings.push_back(Print("{}: there is no asset \"{}\"{}", record.places[i], reference.path,
                                                 near.empty() ? "" : Print("; did you mean \"{}\"?", near)));
            }
        }
    }
}

/// What other tools write, and what is read.
static std::string InsteadOf(const std::string& extension) {
    for (auto& [read, others] : {std::pair(".ogg", " .wav .mp3 .flac .aif .aiff .opus .m4a "),
                                 {".png", " .tga .bmp .gif .webp .tif .tiff .psd .svg "},
                                 {".glb", " .fbx .obj .blend .dae .stl "}})
        if (std::string_view(others).find(" " + extension + " ") != std::string_view::npos)
            return Print(", use {}", read);
    return {};
}

void PackageBuilder::WriteLists() {
    std::vector<std::pair<std::string, std::vector<std::string>>> names;
    for (auto& [name, record] : records_) names.emplace_back(name, record.dependencies);
    BundleWriter writer;
    writer.Add(manifestAsset, "", manifestKind, BytesOf(WriteManifest(names)));
    auto content = writer.Finish();
    FileList shipped{{std::string(manifestBundle), {Md5Hex(content), content.size()}}}, later;
    for (auto& [name, record] : records_) {
        auto number = PackageOf(name);
        if (number)
            later[name] = {Print("{}|{}", record.file.md5, number), record.file.size};
        else
            shipped[name] = record.file;
    }
    std::string error;
    if (!WriteWhole(package_ + "/bundles/" + std::string(manifestBundle), content, error) ||
        !WriteWhole(package_ + "/res_files.json", WriteFileList(shipped), error) ||
        !WriteWhole(package_ + "/res_files_diff_info.json", WriteFileList(later), error) ||
        !WriteScriptArchives(scripts_, package_, error))
        Error(error);
}

void PackageBuilder::RemoveOld() {
    for (auto* folder : {"/bundles", "/.build/later"}) {
        std::vector<fs::path> old;
        std::error_code code;
        for (fs::recursive_directory_iterator at(package_ + folder, code), end; !code && at != end;
             at.increment(code)) {
            if (!at->is_regular_file(code)) continue;
            auto name = at->path().lexically_relative(package_ + folder).generic_string();
            bool wanted = (name == manifestBundle && folder == std::string_view("/bundles")) ||
                          (bundles_.count(name) && FileOf(name) == package_ + folder + "/" + name);
            if (!wanted) old.push_back(at->path());
        }
        for (auto& path : old) {
            report_.removed += fs::remove(path, code);
            for (auto above = path.parent_path(); above != package_ + folder && fs::is_empty(above, code) && !code;
                 above = above.parent_path())
                fs::remove(above, code);
        }
    }
}

BuildReport PackageBuilder::Build() {
    for (size_t i = folders_.size(); i-- > 0;) {
        if (std::error_code code; !fs::is_directory(folders_[i].path, code))
            return Error(Print("there is no folder {}", folders_[i].path)), report_;
        if (!ReadRules(folders_[i])) return report_;
    }
    ReadRecords();
    for (auto& folder : folders_) FindSources(folder);
    if (report_.errors.empty()) Assign();
    if (!report_.errors.empty()) return report_;
    std::vector<std::string> scriptFolders;
    for (auto& folder : folders_) scriptFolders.push_back(folder.path + "/" + folder.scripts);
    report_.errors = ReadScripts(scriptFolders, scripts_);
    if (!options_.firstScript.empty() && !scripts_.empty() && !scripts_.count(options_.firstScript))
        Error(Print("{}/{}: there is no such file, and the scripts begin with it", scriptFolders.back(),
                    options_.firstScript));
    MakeAll();
    CheckReferences();
    WriteRecords();
    std::set<std::string> read;
    for (auto& [name, record] : records_)
        for (auto& other : record.others) read.insert(ToLower(other));
    std::map<std::string, std::vector<std::string>> unread;  // by extension
    for (auto& [lower, source] : sources_)
        if (!ConverterOf(lower) && !read.count(lower) && !BundleOf(source).empty())
            unread[fs::path(lower).extension().string()].push_back(source.path);
    for (auto& [extension, files] : unread)
        report_.warnings.push_back(Print(
            "{}{}: nothing reads \"{}\" files{}; left out (a rule with \"none\" in bundles.json ends this warning)",
            files[0], files.size() > 1 ? Print(" and {} more", files.size() - 1) : "", extension,
            InsteadOf(extension)));
    std::ranges::sort(report_.errors);
    std::ranges::sort(report_.warnings);
    if (!report_.errors.empty()) return report_;
    WriteLists();
    RemoveOld();
    return report_;
}
}  // namespace

BuildReport BuildPackage(const std::string& content, const std::string& package, const BuildOptions& options) {
    return PackageBuilder(content, package, options).Build();
}

bool FitsPattern(std::string_view path, std::string_view pattern) {
    // The way back to the last star of each kind is enough: a later one never needs an earlier one to move.
    size_t p = 0, s = 0, star = pattern.npos, starAt = 0, wide = pattern.npos, wideAt = 0;
    auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
    while (true) {
        if (s < pattern.size() && pattern[s] == '*') {
            bool two = s + 1 < pattern.size() && pattern[s + 1] == '*';
            s += two ? 2 : 1;
            if (two)
                wide = s, wideAt = p, star = pattern.npos;
            else
                star = s, starAt = p;
        } else if (p < path.size() && s < pattern.size() && lower(pattern[s]) == lower(path[p]))
            ++p, ++s;
        else if (p == path.size() && s == pattern.size())
            return true;
        else if (star != pattern.npos && starAt < path.size() && path[starAt] != '/')
            p = ++starAt, s = star;
        else if (wide != pattern.npos && wideAt < path.size())
            p = ++wideAt, s = wide, star = pattern.npos;
        else
            return false;
    }
}
}  // namespace engine

/*
 * Brings script patches for the client's spare methods from the bundles into the data folder and
 * loads them at a later start. HotfixRestart copies the patch files and then their list, and holds
 * the game at a message asking for a restart. On the next run PreFix reads that list from the same
 * folder and passes each patch to Load, which checks its signature and fills the methods. Both
 * halves agree on the paths through Stored, which depends on the version type in the preferences,
 * and both do nothing when the settings turn patches off.
 */
#include "update/hotfix_manager.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/settings.h"
#include "core/utility/spare_methods.h"
#include "core/utility/utils.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/preferences.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/http/http.h"
#include "engine/phone/device.h"
#include "engine/scene/convert_routine.h"
#include "engine/script/describe.h"
#include "launch/init_scene_entry.h"
#include "update/file_list.h"

using Framework::ResourceManager;
using ZQ::Utility::Format;
using ZQ::Utility::GameLog;

static constexpr const char* dataVersion = "1.0.0";  // of the package line

// With data folder D and no "VersionType" preference, "Patches.txt" becomes
// D/STAB/menda/Patches.txt. Reading and writing both go through here, so a change of the layout
// stays consistent.
static std::string Stored(const std::string& file) {
    return Format("{0}/{1}/menda/{2}", engine::TheFolders().data, HotfixManager::getResourceVersionType(), file);
}
std::string HotfixManager::getResourceVersionType() {
    return engine::ThePreferences().Text("VersionType", "STAB");
}

/// Names that may stand in a list of modules.
static std::vector<std::string> Modules(const std::string& list) {
    // Carriage returns go first, so a list with Windows line ends gives the same names.
    // "Core\r\n\nx/y" leaves just "Core": the blank line and the name with a slash are dropped,
    // since each name becomes part of a file path.
    std::vector<std::string> names = engine::Split(engine::Replace(list, "\r", ""), '\n');
    std::erase_if(names, [](const std::string& name) {
        return name.empty() || name.find('/') != name.npos || !ZQ::Mgr::IsSafeFileName(name);
    });
    return names;
}

// With patches turned off it returns before the version check too, so downloads and preferences of
// another package line then stay.
engine::Routine HotfixManager::PreFix() {
    if (!HotfixSettingsCore::instance()->hotfixEnabled()) co_return;
    const std::string list = Stored("Patches.txt");
    auto& preferences = engine::ThePreferences();
    // The wipe covers the folders of both version types, because the preference that tells which
    // one was in use is deleted as well.
    if (preferences.Text("store_apkVersion") != dataVersion) {
        GameLog::Log("检测到船新资源版本,删本地资源信息!!!!!!!!!!!!!!!!");
        for (const char* folder : {"/STAB", "/BETA"})
            ZQ::Utility::Utils::DeletePath(engine::TheFolders().data + folder);
        const std::string device = engine::Device::Id();  // whose it is doesn't change with the package
        preferences.DeleteAll();
        engine::Device::KeepId(device);
        GameLog::Log("设置数据 已清理！");
    }
    // Must follow DeleteAll, which would erase it; the next start would then find a difference
    // again and wipe everything once more.
    preferences.Set("store_apkVersion", dataVersion);
    GameLog::Log("PreFix sTxtPath=" + list);
    if (!engine::FileExists(list)) co_return;
    auto read = engine::Http::Send(engine::HttpRequest("file:///" + list));
    auto listArrival = engine::Http::Arrival(read);
    co_await listArrival;
    if (!read->Error().empty()) {
        GameLog::Log("no menda/Patches.txt,no dll hotfix");
        co_return;
    }
    GameLog::Log("PreFix wwwUpdateStream.text=" + read->Body());
    for (auto& module : Modules(read->Body())) {
        const std::string file = Stored(module + ".patch.bytes");
        // A listed module without a file is passed over and the rest still load.
        if (!engine::FileExists(file)) continue;
        auto patch = engine::Http::Send(engine::HttpRequest("file:///" + file));
        auto patchArrival = engine::Http::Arrival(patch);
        co_await patchArrival;
        GameLog::Log("PreFix assembly=" + module);
        // Caught for each module by itself, so one rejected patch doesn't keep the following ones
        // from loading.
        try {
            Load(patch->Body(), file);
        } catch (const std::exception& error) {
            GameLog::LogError(std::string(error.what()) + "; the patch is left out");
        }
    }
}

// The file is JSON holding a second JSON as a string. The signature covers that string exactly as
// it stands, so it is checked before the inner text is parsed; parsing and writing it anew could
// change bytes and break the match.
void HotfixManager::Load(const std::string& bytes, const std::string& name) {
    const engine::Json file = engine::Json::Parse(bytes, name);
    const std::string text = file["patch"].Text();
    const std::string key = ZQ::Utility::ClientSettings::Get().all["patchKey"].Text();
    if (!engine::IsSignedBy(text, engine::Base64Decode(file["signature"].Text()).value_or(""), key))
        throw std::runtime_error(name + " isn't signed with this client's key");
    const engine::Json patch = engine::Json::Parse(text, name);
    // A pass of its own ahead of the filling: if the third of three entries names an unknown
    // method, the first two aren't filled either.
    for (auto& [method, body] : patch.Members())
        if (!ZQ::Utility::SpareMethods::Exists(method) || !body.IsText())
            throw std::runtime_error(Format("{0}: the client has no spare method {1}", name, method));
    for (auto& [method, body] : patch.Members()) ZQ::Utility::SpareMethods::Current().Fill(method, body.Text());
}

// --- patches that an update has brought -----------------------------------------------------------------------------

/// The text of an asset in the bundles; none when there is no such asset.
static std::optional<std::string> ShippedText(const std::string& path, float cacheTime) {
    // A missing asset and one of another type both end as null after the cast, hence as no text.
    // The text is taken before Dispose, so the result doesn't lean on the request.
    auto request = ResourceManager::LoadAsset(path, &engine::TypeFor<engine::TextAsset>(), cacheTime);
    auto* asset = dynamic_cast<engine::TextAsset*>(request->asset());
    auto text = asset ? std::optional(asset->text) : std::nullopt;
    request->Dispose();
    return text;
}

// Ends at once when the bundles hold no list. Otherwise it doesn't finish, so a routine that
// awaits it goes no further in this run.
engine::Routine HotfixManager::HotfixRestart() {
    if (!HotfixSettingsCore::instance()->hotfixEnabled()) co_return;
    const auto list = ShippedText("Menda/Patches.txt", -1);
    if (!list) co_return;
    // The modules first: a list never names one that didn't arrive.
    for (auto& module : Modules(*list)) RecordPatch("Menda/" + module + ".patch.bytes", module);
    // PreFix finds patches only through this list. If it can't be written, a restart would bring
    // nothing new, so none is asked for.
    if (!engine::WriteFile(Stored("Patches.txt"), *list)) {
        GameLog::LogError(Stored("Patches.txt") + " can't be written");
        co_return;
    }
    ZQ::SceneEntry::InitSceneEntry::ShowUpDllMessageBox("提示", "检测到重要更新,需要重启后再进行游戏");
    // waitRestart returns false every time, so this wait lasts until the player closes the game.
    co_await engine::Until(&HotfixManager::waitRestart);
}

// The path is the asset's place in the bundles, the assembly the file's name in the data folder:
// "Core" is written as Core.patch.bytes under Stored. Nothing is verified here; Load does that
// when PreFix reads the file.
void HotfixManager::RecordPatch(const std::string& path, const std::string& assembly) {
    const auto bytes = ShippedText(path, 0);
    if (!bytes) return;
    GameLog::Log("LoadPatch:" + path);
    const std::string file = Stored(assembly + ".patch.bytes");
    if (!engine::WriteFile(file, *bytes)) GameLog::LogError(file + " can't be written");
}

// --- settings -------------------------------------------------------------------------------------------------------

HotfixSettingsCore* HotfixSettingsCore::instance() {
    // Loaded at the first call and kept for the run. Without the asset a default object serves,
    // whose mode is On, so a missing "MendaSettings" leaves patches enabled.
    static engine::Ref<HotfixSettingsCore> settings;
    if (!settings) settings = engine::Resources::Load<HotfixSettings>("MendaSettings");
    if (!settings) settings = new HotfixSettings;
    return settings.Get();
}
// The first entry that lists the name wins. With an entry E for {A, B}, "B" gives "E", while "C",
// listed nowhere, gives "C" itself.
std::string HotfixSettingsCore::GetEditorAssembly(const std::string& name) const {
    for (auto& entry : editorAssemblys)
        if (std::ranges::find(entry.assemblys, name) != entry.assemblys.end()) return entry.editorAssembly;
    return name;
}

DESCRIBE(HotfixManager) {
    type.Summary("Patches of the client's spare methods.");
    // Load isn't among the described methods; in this code it is reached through PreFix.
    type.Statics<&HotfixManager::PreFix, &HotfixManager::HotfixRestart, &HotfixManager::RecordPatch,
                 &HotfixManager::getResourceVersionType, &HotfixManager::waitRestart>();
}
DESCRIBE(HotfixMode) {
    type.Value("On", HotfixMode::On);
    type.Value("Off", HotfixMode::Off);
    // Counts as enabled in the client, since hotfixEnabled tests only for Off.
    type.Value("EditorOn", HotfixMode::EditorOn);
}
DESCRIBE(EditorAssembly) {
    type.Fields<&EditorAssembly::editorAssembly, &EditorAssembly::assemblys>();
}
DESCRIBE(HotfixSettingsCore) {
    using S = HotfixSettingsCore;
    type.Base<engine::Asset>();
    type.StaticProperty<&S::instance>();
    type.Fields<&S::hotfixMode, &S::injectAssemblys, &S::editorAssemblys, &S::dontInjectNamespaces, &S::dontInjectTypes,
                &S::dontInjectMethods, &S::dontInjectAttributes>();
    type.Properties<&S::hotfixEnabled>();
    type.Methods<&S::GetEditorAssembly>();
}
DESCRIBE(HotfixSettings) {
    type.Base<HotfixSettingsCore>();
}

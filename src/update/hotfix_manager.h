#pragma once
#include <string>
#include <vector>

#include "engine/scene/asset.h"
#include "engine/scene/routine.h"

/// Patches of the client's own spare methods (core/utility/spare_methods.h).
///
///     a bundle "menda/NAME.patch.bytes"  →  an update brings it  →  HotfixRestart: into the data folder, restart
///                                        →  PreFix, at each start before anything else: checked and loaded
///
/// A patch is {"patch": TEXT, "signature": BASE64}, where TEXT is {"ZQ.Mgr.GameManager.SpareFuncA": "print('hello')"};
/// `patchmake` writes it. It counts only when the key that the package's settings name as "patchKey" has signed it.
/// PreFix also lets an installation of another package line begin anew: without downloads and preferences.
/// Threads: main thread. Errors: a damaged or unsigned patch is told of and left out; the game goes on.
class HotfixManager {
public:
    static engine::Routine PreFix();
    static engine::Routine HotfixRestart();
    static void RecordPatch(const std::string& path, const std::string& assembly);
    static std::string getResourceVersionType();
    static bool waitRestart() { return false; }

    /// Fills the spare methods. Throws what is wrong with the patch.
    static void Load(const std::string& bytes, const std::string& name);
};

enum class HotfixMode { On, Off, EditorOn };
struct EditorAssembly {
    std::string editorAssembly;
    std::vector<std::string> assemblys;
};

/// "MendaSettings" in the package's resources. Only the mode is read by the client; the rest is for making patches.
class HotfixSettingsCore : public engine::Asset {
public:
    static HotfixSettingsCore* instance();
    HotfixMode hotfixMode = HotfixMode::On;
    std::vector<std::string> injectAssemblys{"Assembly-Game"};
    std::vector<EditorAssembly> editorAssemblys;
    std::vector<std::string> dontInjectNamespaces, dontInjectTypes, dontInjectMethods, dontInjectAttributes;

    bool hotfixEnabled() const { return hotfixMode != HotfixMode::Off; }
    std::string GetEditorAssembly(const std::string& name) const;
};
class HotfixSettings final : public HotfixSettingsCore {};

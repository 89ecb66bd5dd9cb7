/*
 * Answers questions about the phone and the installed game, and offers some of them to scripts.
 * Most answers go through `FromPhoneFile`, which prefers the phone's settings to a default given
 * by the caller. The id is the exception that lasts: once found or made, it is kept in the
 * preferences. The descriptions at the end bind these functions to the names that scripts use.
 */
#include "engine/phone/device.h"

#include <sys/sysinfo.h>
#include <sys/utsname.h>

#include <algorithm>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/preferences.h"
#include "engine/base/text.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

// Before there is a world the settings can't be reached, so the fallback answers; a value read
// that early may differ from a later one.
static std::string FromPhoneFile(const char* member, std::string_view fallback) {
    return World::Exists() ? Phone::Current().Settings()[member].Text(fallback) : std::string(fallback);
}

std::string Device::Model() {
    return FromPhoneFile("model", "linux-phone");
}
std::string Device::Name() {
    return FromPhoneFile("name", "phone");
}
std::string Device::System() {
    utsname system{};
    std::string fallback = uname(&system) == 0 ? Print("{} {}", system.sysname, system.release) : "Linux";
    return FromPhoneFile("system", fallback);
}
static const std::string deviceIdKey = std::string(Preferences::ownKeys) + "deviceId";

// Looks in the phone's settings, then under the engine's key, then under the game's old one, and
// makes a new id last. One from the settings isn't stored, so without it the kept id returns.
std::string Device::Id() {
    if (std::string id = FromPhoneFile("id", ""); !id.empty()) return id;
    // Under a key of the engine's own: "deviceId" belongs to the game. Until it had one, the id stood there.
    auto& preferences = ThePreferences();
    std::string id = preferences.Text(deviceIdKey);
    if (!id.empty()) return id;
    id = preferences.Text("deviceId");
    // Only 32 hex digits are taken over, the form that 16 random bytes give; anything else under
    // the game's key is left there unused.
    if (id.size() != 32 || !std::ranges::all_of(id, [](char c) { return HexDigit(c) >= 0; }))
        id = HexEncode(RandomBytes(16));
    preferences.Set(deviceIdKey, id);
    return id;
}
void Device::KeepId(const std::string& id) {
    ThePreferences().Set(deviceIdKey, id);
}
// No entry means Android, but an entry with an unknown word means Other.
engine::Platform Device::Platform() {
    std::string kind = FromPhoneFile("platform", "android");
    if (kind == "android") return engine::Platform::Android;
    return kind == "iphone" ? engine::Platform::IPhone
           : kind == "mac"  ? engine::Platform::Mac
                            : engine::Platform::Other;
}
int Device::MemorySize() {
    struct sysinfo machine {};
    // Widened to 64 bits before multiplying, so large memories don't overflow: 2097152 units of
    // 4096 bytes give 8192 megabytes. If the system call fails it is 0.
    int megabytes = sysinfo(&machine) == 0 ? int(uint64_t(machine.totalram) * machine.mem_unit >> 20) : 0;
    return World::Exists() ? int(Phone::Current().Settings()["memory"].Int(megabytes)) : megabytes;
}
std::string Device::ApplicationVersion() {
    return FromPhoneFile("version", packageVersion);
}
// Unlike the answers above, this one needs a world.
bool Device::CanInstall() {
    return Phone::Current().hasActivity && Phone::Current().Settings()["installs"].Bool();
}
std::string Device::ApplicationId() {
    return FromPhoneFile("application", "client.sample");
}

DESCRIBE(Platform) {
    type.Value("Android", Platform::Android);
    type.Value("IPhone", Platform::IPhone);
    type.Value("Mac", Platform::Mac);
    type.Value("Other", Platform::Other);
}

/// Scripts reach the running program as engine.Application.
struct ScriptApplication {
    static std::string PackageFolder() { return TheFolders().package; }
    static std::string DataFolder() { return TheFolders().data; }
    static std::string CacheFolder() { return TheFolders().cache; }
    static int Reachability() { return Phone::Current().reachability; }
    static void Quit() { World::Current().Quit(); }
};
DESCRIBE(ScriptApplication) {
    type.Name("engine.Application");
    type.Summary(
        "The running program. Its folders: as shipped, for good, and for what may vanish between two starts. The "
        "internet is reached not at all (0), over the mobile network (1), over the local one (2).");
    type.StaticProperty<&Device::ApplicationVersion>("version");
    type.StaticProperty<&Device::Platform>("platform");
    type.StaticProperty<&ScriptApplication::PackageFolder>("packageFolder");
    type.StaticProperty<&ScriptApplication::DataFolder>("dataFolder");
    type.StaticProperty<&ScriptApplication::CacheFolder>("cacheFolder");
    type.StaticProperty<&ScriptApplication::Reachability>("reachability");
    type.Statics<&ScriptApplication::Quit>();
}
}  // namespace engine

/*
 * Answers questions about the device, driver, display and product for diagnostic views, and reads
 * and sets the quality level through the scripts. Slow device queries are kept in the world's
 * Answers for a few seconds. Driver questions go through DriverText and window questions through
 * TheWindow; both check for a graphics device first, so without one the callers fall back to empty
 * text, zero or a default. QualityLevels turns the scripts' order of levels round, so that here 0
 * is the lowest.
 */
#include "diagnostics/device_facts.h"

#include <GLES3/gl32.h>
#include <SDL.h>

#include <algorithm>
#include <cstdlib>
#include <thread>

#include "core/app_facade.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "platform/device_info.h"

static std::string ProductText(const char* member, const char* fallback) {
    return ZQ::Utility::ClientSettings::Get().all["product"][member].Text(fallback);
}
std::string DeviceFacts::ProductName() {
    return ProductText("name", "Client");
}
std::string DeviceFacts::CompanyName() {
    return ProductText("company", "");
}
const char* DeviceFacts::Kind() {
    // Relies on the order of the Platform enum: the values up to IPhone count as handheld.
    // HasTouchScreen builds on this answer.
    return engine::Device::Platform() <= engine::Platform::IPhone ? "Handheld" : "Desktop";
}
const DeviceFacts::Answers& DeviceFacts::Asked() {
    using ZQ::Utility::DeviceInfo;
    auto& answers = engine::World::Current().Get<Answers>();
    const double now = engine::Clock::Current().realTime;
    // Answers from second 12 are reused up to and including second 17. A negative time, as
    // AskAgain sets it, forces a new round. The reference leads to the shared object, so a later
    // call can change what an earlier caller holds.
    if (answers.time >= 0 && now - answers.time <= 5) return answers;
    answers.time = now;
    answers.processor = DeviceInfo::GetCpuName();
    answers.battery = DeviceInfo::GetBatteryLife();
    answers.mayLocate = DeviceInfo::IsGpsEnabled() && DeviceInfo::IsLocatePermissionAccess();
    // The calls are walked in order and the last start or stop decides. If there was neither,
    // locating keeps its former value.
    for (const engine::PhoneCall& call : engine::Phone::Current().Calls())
        if (call.method == "startGpsLocate" || call.method == "stopGpsLocate")
            answers.locating = call.method == "startGpsLocate";
    double megahertz = 0;
    const std::string machine = engine::ReadFile("/proc/cpuinfo").value_or("");
    // Takes the first processor listed: "cpu MHz : 2400.000" gives 2400, as atof skips the blank
    // after the colon. Where the entry is absent the figure is 0.
    if (size_t at = machine.find("cpu MHz"); at != machine.npos)
        megahertz = std::atof(machine.c_str() + machine.find(':', at) + 1);
    answers.megahertz = int(megahertz);
    return answers;
}
void DeviceFacts::AskAgain() {
    engine::World::Current().Get<Answers>().time = -1;
}
int DeviceFacts::ProcessorCount() {
    return int(std::thread::hardware_concurrency());
}

/// None when nothing was drawn yet, or without a driver.
static const char* DriverText(GLenum what) {
    auto* graphics = engine::Graphics::Existing();
    // glGetString needs a current context, hence the test for a device before it. Null becomes
    // empty text, so callers can build strings from it without a check.
    const GLubyte* text = graphics && graphics->HasDevice() ? glGetString(what) : nullptr;
    return text ? reinterpret_cast<const char*>(text) : "";
}
std::string DeviceFacts::GraphicsName() {
    return DriverText(GL_RENDERER);
}
std::string DeviceFacts::GraphicsVendor() {
    return DriverText(GL_VENDOR);
}
std::string DeviceFacts::GraphicsVersion() {
    return DriverText(GL_VERSION);
}
int DeviceFacts::GraphicsLevel() {
    // Version 3.2 gives 32, and GraphicsType divides by 10 to get the 3 back. Without a driver
    // both limits are 0, and the type is then empty.
    return GraphicsLimit(GL_MAJOR_VERSION) * 10 + GraphicsLimit(GL_MINOR_VERSION);
}
std::string DeviceFacts::GraphicsType() {
    return GraphicsLevel() ? engine::Print("OpenGLES{}", GraphicsLevel() / 10) : "";
}
int DeviceFacts::GraphicsMemory() {
    return int(engine::Phone::Current().Settings()["graphicsMemory"].Int(0));
}
bool DeviceFacts::HasGraphicsExtension(const std::string& name) {
    // Without a driver the count is 0, so the loop never reaches glGetStringi.
    int count = GraphicsLimit(GL_NUM_EXTENSIONS);
    for (int i = 0; i < count; ++i)
        if (name == reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(i)))) return true;
    return false;
}
int DeviceFacts::GraphicsLimit(unsigned what) {
    GLint value = 0;
    // A non-empty version text serves as the sign that the driver can be asked; otherwise value
    // stays 0.
    if (*DriverText(GL_VERSION)) glGetIntegerv(what, &value);
    return value;
}

std::string DeviceFacts::PlatformName() {
    return engine::TypeFor<engine::Platform>().ValueName(int64_t(engine::Device::Platform()));
}

static SDL_Window* TheWindow() {
    auto* graphics = engine::Graphics::Existing();
    return graphics && graphics->HasDevice() ? static_cast<SDL_Window*>(graphics->Device().Window()) : nullptr;
}
int DeviceFacts::RefreshRate() {
    SDL_Window* window = TheWindow();
    SDL_DisplayMode mode{};
    // SDL reports a rate of 0 when it is unspecified, so that case falls back to 60 just like a
    // missing window or a failed query.
    return window && SDL_GetWindowDisplayMode(window, &mode) == 0 && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}
std::string DeviceFacts::Resolutions() {
    SDL_Window* window = TheWindow();
    const int display = window ? SDL_GetWindowDisplayIndex(window) : -1;
    std::string all, last;
    // Without a window display is -1, and testing it first keeps SDL from being asked about that
    // index.
    for (int i = 0; display >= 0 && i < SDL_GetNumDisplayModes(display); ++i) {
        SDL_DisplayMode mode{};
        if (SDL_GetDisplayMode(display, i, &mode) != 0) continue;
        std::string text = engine::Print("{} x {} @ {}Hz", mode.w, mode.h, mode.refresh_rate);
        // Compares only with the mode just before, which is enough because SDL lists modes in
        // sorted order.
        if (text != last) all += (all.empty() ? "" : "; ") + text;  // some differ in their colours only
        last = std::move(text);
    }
    return all;
}
std::string DeviceFacts::SleepTimeout() {
    return TheWindow() && !SDL_IsScreenSaverEnabled() ? "Never Sleep" : "System Setting";
}
bool DeviceFacts::IsCursorVisible() {
    return TheWindow() && SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE;
}
const char* DeviceFacts::CursorLock() {
    SDL_Window* window = TheWindow();
    if (!window) return "None";
    // Relative mode is asked first, so a mouse that is both relative and grabbed counts as locked.
    return SDL_GetRelativeMouseMode() ? "Locked" : SDL_GetWindowGrab(window) ? "Confined" : "None";
}
int DeviceFacts::SwapInterval() {
    return TheWindow() ? SDL_GL_GetSwapInterval() : 0;
}
bool DeviceFacts::HasTouchScreen() {
    // The string_view makes this compare characters; two plain char pointers would compare
    // addresses.
    return Kind() == std::string_view("Handheld") || SDL_GetNumTouchDevices() > 0;
}
bool DeviceFacts::HasSoundCard() {
    // The argument 0 asks for playback devices. SDL may return -1 when it can't list them, so only
    // a positive count is a yes.
    return SDL_WasInit(SDL_INIT_AUDIO) && SDL_GetNumAudioDevices(0) > 0;
}
bool DeviceFacts::IsWriting() {
    return TheWindow() && SDL_IsTextInputActive();
}
float DeviceFacts::ScreenDpi() {
    return float(engine::Phone::Current().Settings()["dpi"].Number(96));
}
std::vector<std::string> DeviceFacts::SceneNames() {
    std::vector<std::string> names = engine::ListFiles(engine::TheFolders().package + "/scenes");
    // Cuts the extension: "town.json" becomes "town". Without a dot rfind returns npos, the
    // largest size, and min keeps the name whole.
    for (std::string& name : names) name.resize(std::min(name.size(), name.rfind('.')));
    std::sort(names.begin(), names.end());
    return names;
}
bool DeviceFacts::HasSensor(const char* name) {
    return engine::Phone::Current().Settings()["sensors"].Has(name);
}
float DeviceFacts::Heading() {
    return engine::Phone::Current().Settings()["sensors"]["heading"].Float();
}
bool DeviceFacts::IsFullScreen() {
    SDL_Window* window = TheWindow();
    // SDL_WINDOW_FULLSCREEN_DESKTOP contains this bit, so the test also recognises the mode that
    // SetFullScreen uses.
    return window && SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
}
void DeviceFacts::SetFullScreen(bool on) {
    if (SDL_Window* window = TheWindow()) SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

LevelClock::LevelClock(engine::World& world) {
    // The listener keeps the address of this object, so a LevelClock must stay in place for as
    // long as the world can load scenes.
    world.sceneLoaded.Add([this, &world](engine::Scene*) { loaded = world.clock.time; });
}

// --- quality --------------------------------------------------------------------------------------------------------

static engine::LuaTable ScriptQuality() {
    auto* lua = ZQ::AppFacade::luaManager();
    // Until the scripts' resources are initialized the table is empty. Callers test it before they
    // read from it.
    return lua && ZQ::Mgr::LuaResManager::initialized ? lua->GetLuaTable("zq.quality") : engine::LuaTable();
}
std::vector<std::string> QualityLevels::Names() {
    engine::LuaTable quality = ScriptQuality();
    auto levels = quality ? quality.Get<engine::LuaTable>("levels") : engine::LuaTable();
    auto names = levels ? levels.List<std::string>() : std::vector<std::string>();
    std::reverse(names.begin(), names.end());  // the scripts begin with the finest
    return names;
}
// Turns the scripts' number, where 1 is the finest, into an index from the lowest. Of four levels,
// number 1 gives 3 and number 4 gives 0; number 0 would give 4, which is out of range and becomes
// -1, the sign for unknown.
int QualityLevels::Current() {
    engine::LuaTable quality = ScriptQuality();
    auto number = quality ? quality.Get<engine::LuaFunction>("number") : engine::LuaFunction();
    if (!number) return -1;
    // Counted from the finest; it knows the level of a first start, too.
    const int levels = int(Names().size()), place = levels - number.CallLogged<int>(quality.Get("level", ""));
    return place >= 0 && place < levels ? place : -1;
}
void QualityLevels::Set(int level, bool applyExpensiveChanges) {
    auto names = Names();
    // Out-of-range levels are ignored, so callers may pass a neighbour of the current level
    // unchecked. Asking for the current level does nothing. The scripts get the level's name, so
    // the reversed numbering stays in here.
    if (level < 0 || size_t(level) >= names.size() || level == Current()) return;
    if (auto set = ScriptQuality().Get<engine::LuaFunction>("set"))
        set.CallLogged(names[size_t(level)], applyExpensiveChanges);
}

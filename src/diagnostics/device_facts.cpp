#include "diagnostics/device_facts.h"

#include <GLES3/gl32.h>
#include <SDL.h>

#include <algorithm>
#include <thread>

#include "core/app_facade.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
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
std::string DeviceFacts::ProcessorType() {
    return ZQ::Utility::DeviceInfo::GetCpuName();
}
int DeviceFacts::ProcessorCount() {
    return int(std::thread::hardware_concurrency());
}

/// None when nothing was drawn yet, or without a driver.
static const char* DriverText(GLenum what) {
    auto* graphics = engine::Graphics::Existing();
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
int DeviceFacts::GraphicsMemory() {
    return int(engine::Phone::Current().Settings()["graphicsMemory"].Int(0));
}
bool DeviceFacts::HasGraphicsExtension(const std::string& name) {
    int count = GraphicsLimit(GL_NUM_EXTENSIONS);
    for (int i = 0; i < count; ++i)
        if (name == reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(i)))) return true;
    return false;
}
int DeviceFacts::GraphicsLimit(unsigned what) {
    GLint value = 0;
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
    return window && SDL_GetWindowDisplayMode(window, &mode) == 0 && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}
float DeviceFacts::ScreenDpi() {
    return float(engine::Phone::Current().Settings()["dpi"].Number(96));
}
int DeviceFacts::SceneCount() {
    return int(engine::ListFiles(engine::TheFolders().package + "/scenes").size());
}
float DeviceFacts::Heading() {
    return float(engine::Phone::Current().Settings()["heading"].Number(0));
}
bool DeviceFacts::IsFullScreen() {
    SDL_Window* window = TheWindow();
    return window && SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
}
void DeviceFacts::SetFullScreen(bool on) {
    if (SDL_Window* window = TheWindow()) SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

// --- quality --------------------------------------------------------------------------------------------------------

static engine::LuaTable ScriptQuality() {
    auto* lua = ZQ::AppFacade::luaManager();
    return lua && ZQ::Mgr::LuaResManager::initialized ? lua->GetLuaTable("zq.quality") : engine::LuaTable();
}
std::vector<std::string> QualityLevels::Names() {
    engine::LuaTable quality = ScriptQuality();
    auto levels = quality ? quality.Get<engine::LuaTable>("levels") : engine::LuaTable();
    auto names = levels ? levels.List<std::string>() : std::vector<std::string>();
    std::reverse(names.begin(), names.end());  // the scripts begin with the finest
    return names;
}
int QualityLevels::Current() {
    engine::LuaTable quality = ScriptQuality();
    auto names = Names();
    auto found = quality ? std::find(names.begin(), names.end(), quality.Get("level", "")) : names.end();
    return found == names.end() ? -1 : int(found - names.begin());
}
void QualityLevels::Set(int level, bool applyExpensiveChanges) {
    auto names = Names();
    if (level < 0 || size_t(level) >= names.size() || level == Current()) return;
    if (auto set = ScriptQuality().Get<engine::LuaFunction>("set"))
        set.CallLogged(names[size_t(level)], applyExpensiveChanges);
}

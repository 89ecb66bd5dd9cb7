#include "core/frame_counter.h"

#include <unistd.h>

#include <fstream>

#include "core/app_facade.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Core {

static double ResidentMegabytes() {
    std::ifstream file("/proc/self/statm");
    double all = 0, resident = 0;
    file >> all >> resident;
    return resident * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

FrameCounter::Level FrameCounter::State() const {
    int rate = FramesPerSecond();
    return rate < criticalLevel ? Level::Critical : rate < warningLevel ? Level::Warning : Level::Good;
}

void FrameCounter::WhenEnabled() { frames_ = 0, since_ = 0, Renew(); }

void FrameCounter::EachFrame(float) {
    ++frames_;
    since_ += GetWorld().clock.realDelta;
    if (since_ < 0.5f) return;
    rate_ = float(frames_) / since_;
    frames_ = 0, since_ = 0;
    Renew();
}

void FrameCounter::Renew() {
    Mgr::LuaManager* lua = AppFacade::luaManager();
    text_ = engine::Print("FPS {}\nMEM {} MB, Lua {} MB", FramesPerSecond(), int(ResidentMegabytes()),
                          float(lua ? lua->LuaGC(3, 0) / 102 : 0) / 10);
    if (!showDevice) return;
    auto& graphics = GetWorld().Get<engine::Graphics>();
    std::string model;
    try {
        model = GetWorld().Get<engine::Phone>().Call("onGetModelInfo").Text();
    } catch (const std::exception&) {
    }
    text_ += engine::Print("\n{}\n{} x {}", model, graphics.Width(), graphics.Height());
}

DESCRIBE(FrameCounter) {
    type.Base<engine::Component>();
    type.Summary("Frames per second, memory and the device's data in the corner of the screen.");
    type.Field<&FrameCounter::warningLevel>("warningLevel");
    type.Field<&FrameCounter::criticalLevel>("criticalLevel");
    type.Field<&FrameCounter::showDevice>("showDevice");
    type.Property<&FrameCounter::FramesPerSecond>("framesPerSecond");
    type.Property<&FrameCounter::Text>("text");
}
}  // namespace ZQ::Core

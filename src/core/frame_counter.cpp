/*
 * Counts frames over half-second windows of real time and shows the rate with memory figures on a
 * label that it builds itself. Enabling makes or reveals the label and restarts the window; each
 * frame adds to it, and a full window sets rate_ and calls Renew. Renew composes text_, then
 * writes it to the label in the colour that State picks from the same rounded rate.
 */
#include "core/frame_counter.h"

#include <unistd.h>

#include <fstream>

#include "core/app_facade.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/device.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "ui/controls/text_effects.h"

namespace ZQ::Core {

static double ResidentMegabytes() {
    std::ifstream file("/proc/self/statm");
    double all = 0, resident = 0;
    file >> all >> resident;
    // statm counts pages, and its second number is the resident part: 51200 pages of 4096 bytes
    // give 200. When the file can't be read, the result is 0.
    return resident * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

FrameCounter::Level FrameCounter::State() const {
    int rate = FramesPerSecond();
    // The critical level is tested first, and each bound belongs to the better side: by default 20
    // is Warning and 50 is Good.
    return rate < criticalLevel ? Level::Critical : rate < warningLevel ? Level::Warning : Level::Good;
}

void FrameCounter::WhenEnabled() {
    if (!label_) {
        // Above everything else, and in the corner that is free in most games.
        label_ = GetWorld().NewObject("FrameCounterLabel", nullptr, true);
        label_->KeepAcrossScenes();
        label_->AddComponent<engine::Canvas>()->SetSortingOrder(32000);
        label_->AddComponent<engine::CanvasScaler>();
        engine::SceneObject* text = GetWorld().NewObject("Text", label_.Get(), true);
        text->Rectangle()->Stretch();
        auto* line = text->AddComponent<engine::Text>();
        line->raycastTarget = false;
        line->SetFontSize(20);
        line->SetStyle(engine::FontStyle::Bold);
        line->SetAlignment(engine::TextAnchor::LowerLeft);
        text->AddComponent<TextOutline>();  // readable on sky and snow
    }
    label_->SetActive(true);
    // rate_ is kept, so until the first window is full the label shows the earlier rate, or 0
    // after the first enabling.
    frames_ = 0, since_ = 0;
    Renew();
}
void FrameCounter::WhenDisabled() {
    if (!label_) return;
    // The label has no parent and survives scene changes, so it would outlast a dying counter if
    // it were just hidden.
    if (Dying())
        Destroy(label_.Get());
    else
        label_->SetActive(false);
}

void FrameCounter::EachFrame(float) {
    ++frames_;
    since_ += GetWorld().clock.realDelta;
    if (since_ < 0.5f) return;
    // 30 frames in 0.5 seconds give 60. Dividing by the measured time, not by 0.5, keeps a long
    // last frame from raising the rate.
    rate_ = float(frames_) / since_;
    frames_ = 0, since_ = 0;
    Renew();
}

void FrameCounter::Renew() {
    Mgr::LuaManager* lua = AppFacade::luaManager();
    text_ = engine::Print("FPS {}\nMEM {} MB, Lua {} MB", FramesPerSecond(), int(ResidentMegabytes()),
                          float(lua ? lua->LuaGC(3, 0) / 102 : 0) / 10);
    auto& graphics = GetWorld().Get<engine::Graphics>();
    if (showDevice)
        text_ += engine::Print("\n{}\n{}\n{} x {}", engine::Device::Model(), engine::Device::System(), graphics.Width(),
                               graphics.Height());
    if (!label_) return;
    auto* text = label_->GetComponentBelow<engine::Text>(true);
    if (!text) return;  // a script took it
    text->SetText(text_);
    text->SetColor(State() == Level::Good      ? engine::Color{0.4f, 1, 0.4f, 1}
                   : State() == Level::Warning ? engine::Color{1, 0.9f, 0.3f, 1}
                                               : engine::Color{1, 0.3f, 0.3f, 1});
}

DESCRIBE(FrameCounter) {
    type.Base<engine::Component>();
    type.Summary("Frames per second, memory and the device's data in the corner of the screen.");
    type.Fields<&FrameCounter::warningLevel, &FrameCounter::criticalLevel, &FrameCounter::showDevice>();
    type.Property<&FrameCounter::FramesPerSecond>("framesPerSecond");
    type.Property<&FrameCounter::Text>("text");
}
}  // namespace ZQ::Core

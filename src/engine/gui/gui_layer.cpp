/*
 * Keeps the list of drawing functions and runs it once a frame in the world's overlay stage, first
 * into the text back end if a test asked for it, then onto the screen. Both go through `Draw`, and
 * each back end is made when it is first needed.
 */
#include "engine/gui/gui_layer.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/gui/screen_gui.h"
#include "engine/gui/text_gui.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace engine {

GuiLayer::GuiLayer(World& world) : world_(world) {
    world.At(
        Stage::Overlays, [this] { Frame(); }, 100);  // above the game's own interface
}
GuiLayer::~GuiLayer() = default;

int GuiLayer::Add(std::function<void(Gui&)> draw) {
    calls_.push_back({++lastId_, std::make_shared<std::function<void(Gui&)>>(std::move(draw)), {}});
    return lastId_;
}
void GuiLayer::Remove(int id) {
    std::erase_if(calls_, [id](const Call& call) { return call.id == id; });
}
TextGui& GuiLayer::Text() {
    if (!text_) text_ = std::make_unique<TextGui>();
    return *text_;
}

void GuiLayer::Draw(Gui& gui) {
    // The copy shares ownership of the functions, so one that removes itself isn't destroyed while
    // it runs. One added meanwhile waits for the next pass.
    auto calls = calls_;  // they may come and go meanwhile
    for (const Call& call : calls) {
        std::string fault;
        try {
            (*call.draw)(gui);
        } catch (const std::exception& error) {
            fault = error.what();
        }
        // Looked up anew by id, because the call may have changed or emptied the list.
        auto kept = std::find_if(calls_.begin(), calls_.end(), [&](const Call& other) { return other.id == call.id; });
        if (!fault.empty() && fault != call.fault) LogWrite(LogLevel::Error, fault);  // once while it goes on
        // An empty fault is stored too, so the same error is logged again after a pass without
        // one.
        if (kept != calls_.end()) kept->fault = fault;
    }
}
void GuiLayer::Frame() {
    if (calls_.empty() && !text_) return;
    CallScope scope;
    if (text_) text_->Draw([this] { Draw(*text_); });
    // Asked again, since the text pass may have removed the last call.
    if (calls_.empty()) return;
    if (!screen_) screen_ = std::make_unique<ScreenGui>(world_);
    screen_->Frame([this] { Draw(*screen_); });
}
}  // namespace engine

GROWS(engine::GuiLayer::calls_);

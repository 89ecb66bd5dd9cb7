#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/object.h"
#include "engine/gui/gui.h"

/// Calls all functions that draw with a `Gui`, once a frame, onto the finished picture. Costs nothing without any.
/// What a call throws is logged, and the others are drawn.
/// Threads: main thread.
/// Example:
///     void WhenEnabled() override { drawing_ = GetWorld().Get<GuiLayer>().Add([this](Gui& gui) { Draw(gui); }); }
///     void WhenDisabled() override { GetWorld().Get<GuiLayer>().Remove(drawing_); }
namespace engine {

class ScreenGui;
class TextGui;
class World;

class GuiLayer {
public:
    explicit GuiLayer(World& world);
    ~GuiLayer();

    /// In order of adding, later ones on top.
    int Add(std::function<void(Gui&)> draw);
    void Remove(int id);
    /// From now on everything is drawn as text, too, and can be pressed there: for tests and play files.
    TextGui& Text();
    /// Everything, once: what a frame shows.
    void Draw(Gui& gui);

private:
    struct Call {
        int id;
        std::shared_ptr<std::function<void(Gui&)>> draw;
        std::string fault;  // of the last frame
    };
    void Frame();

    World& world_;
    std::vector<Call> calls_;
    int lastId_ = 0;
    std::unique_ptr<ScreenGui> screen_;
    std::unique_ptr<TextGui> text_;
};
}  // namespace engine

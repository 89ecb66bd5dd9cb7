#pragma once
#include <functional>
#include <memory>

#include "engine/gui/gui.h"

/// Draws developers' panels onto the screen, with Dear ImGui, which no other file includes. Fingers and the mouse press
/// things; a finger also scrolls by dragging. Characters of any language are drawn as they come up, from the package's
/// own font. Threads: main thread.
namespace engine {

class World;

class ScreenGui final : public Gui {
public:
    explicit ScreenGui(World& world);
    ~ScreenGui() override;
    void Frame(const std::function<void()>& draw);

    Scope Scale(float pixels) override;
    vec2 Size() const override;
    Scope Window(std::string_view id, Rect& place, std::string_view title) override;
    void DragStrip(float height) override;
    Scope Row(std::vector<float> cells, bool box) override;
    Scope Column() override;
    Scope Box() override;
    Scope Scroll(std::string_view id, vec2& position, float height, bool box) override;
    void Space(float height) override;
    void Rows(size_t count, const std::function<void(size_t)>& draw) override;
    float WidthOf(std::string_view text) override;
    Scope Tint(Color color) override;
    Scope TextColor(Color color) override;
    Scope Marked() override;
    Scope FontSize(float height) override;
    void Label(std::string_view text) override;
    bool Button(std::string_view text, float height) override;
    bool RowButton(std::string_view text) override;
    bool Toggle(std::string_view text, bool on, bool asButton) override;
    int Toolbar(const std::vector<std::string>& texts, int selected, float height) override;
    int Grid(const std::vector<std::string>& texts, int selected, int inRow) override;
    float Slider(std::string_view id, float value, float least, float most) override;
    bool Field(std::string_view id, std::string& text, int lines) override;
    std::string Focused() const override;
    void Focus(std::string_view id) override;
    bool ReturnReleased() const override;
    void Copy(std::string_view text) override;

private:
    struct State;
    void End(int what) override;
    std::unique_ptr<State> state_;
};
}  // namespace engine

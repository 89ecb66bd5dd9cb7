#pragma once
#include <string>
#include <vector>

#include "engine/gui/gui.h"

/// Panels as text: a line for each row, its cells with " | " between them. Buttons are in [brackets], row buttons in
/// (round ones), fields in "quotes". Bold isn't shown, colours are as tags.
/// Pressing, writing and sliding happen in the next drawing; they are found by what stands before them in their row.
/// Example:
///     TextGui gui;
///     gui.Press("GC Collect", "Lua Memory");             // the button in the row that has "Lua Memory"
///     std::string shown = gui.Draw([&] { panel.OnPanelGUI(gui); });
///     ASSERT(gui.missed.empty());
namespace engine {

class TextGui final : public Gui {
public:
    /// By its caption, or a part of it.
    void Press(std::string caption, std::string row = {}) { Do({Deed::Press, std::move(caption), std::move(row)}); }
    /// Into the field of this id, or in the row with this text.
    void Write(std::string field, std::string text) { Do({Deed::Write, std::move(text), std::move(field)}); }
    void Slide(std::string slider, float value) { Do({Deed::Slide, {}, std::move(slider), value}); }
    void Drag(std::string window, vec2 way) { Do({Deed::Drag, {}, std::move(window), 0, way}); }
    /// Lets go of the return key.
    void Return() { Do({Deed::Return}); }

    /// One frame; the answer is `text`.
    const std::string& Draw(const std::function<void()>& draw);
    std::string text;
    std::string missed;  // what should have been pressed in the last drawing and wasn't there
    std::string copied;  // the clipboard
    size_t lines = 100;  // that a list shows
    vec2 size{1334, 750};

    Scope Scale(float pixels) override;
    vec2 Size() const override { return size / scale_; }
    Scope Window(std::string_view id, Rect& place, std::string_view title) override;
    void DragStrip(float height) override;
    Scope Row(std::vector<float> cells, bool box) override;
    Scope Column() override;
    Scope Box() override { return Scope(*this, Nothing); }
    Scope Scroll(std::string_view id, vec2& position, float height, bool box) override;
    void Space(float height) override {}
    void Rows(size_t count, const std::function<void(size_t)>& draw) override;
    float WidthOf(std::string_view words) override { return float(PlainText(words).size()) * 8; }
    Scope Tint(Color color) override { return Scope(*this, Nothing); }
    Scope TextColor(Color color) override;
    Scope Marked() override;
    Scope FontSize(float height) override { return Scope(*this, Nothing); }
    void Label(std::string_view words) override;
    bool Button(std::string_view words, float height) override;
    bool RowButton(std::string_view words) override;
    bool Toggle(std::string_view words, bool on, bool asButton) override;
    int Toolbar(const std::vector<std::string>& texts, int selected, float height) override;
    int Grid(const std::vector<std::string>& texts, int selected, int inRow) override;
    float Slider(std::string_view id, float value, float least, float most) override;
    bool Field(std::string_view id, std::string& words, int lines) override;
    std::string Focused() const override { return focused_; }
    void Focus(std::string_view id) override { focused_ = id; }
    bool ReturnReleased() const override { return returned_; }
    void Copy(std::string_view words) override { copied = words; }

private:
    enum { Nothing, RowEnd, ColumnEnd, ScaleEnd, ColorEnd, MarkEnd, WindowEnd };
    struct Deed {
        enum Kind { Press, Write, Slide, Drag, Return } kind;
        std::string text, row;
        float value = 0;
        vec2 way{0};
    };
    void Do(Deed deed) { deeds_.push_back(std::move(deed)); }
    /// Takes the deed that is meant for this thing; false when there is none.
    bool Take(Deed::Kind kind, std::string_view caption, std::string_view id, Deed& taken);
    bool Pressed(std::string_view caption);
    void Cell(const std::string& words);
    void EndLine();
    void End(int what) override;

    std::vector<Deed> deeds_;
    std::string line_, focused_, color_;
    int rows_ = 0;  // open ones; inside a column they count anew
    std::vector<int> outer_;
    std::vector<float> scales_;
    std::vector<std::string> colors_;
    std::vector<std::pair<std::string, Rect*>> windows_;
    float scale_ = 1;
    int marked_ = 0;
    bool returned_ = false;
};
}  // namespace engine

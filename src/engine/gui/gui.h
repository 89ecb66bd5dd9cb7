#pragma once
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/maths.h"

/// What developers' panels are drawn with, anew in each frame: every call draws one thing and tells what was done to
/// it. Two back ends: onto the screen (screen_gui.h), and as text that a test reads and presses (text_gui.h).
///
/// Things follow each other downwards, each over the whole width; inside a `Row` they fill its cells from left to
/// right. Lengths are units of the `Scale` in force, pixels without one. Texts may have <b>, <color=#RRGGBB> and
/// <color=yellow>; everything else is printed as it is. What opens something answers a `Scope`, which closes it at its
/// end, also when something is thrown: keep it in a variable.
///
///     auto row = gui.Row({240, gui.rest, 100});       // one row of three cells
///     gui.Label("Lua Memory Size");
///     gui.Label("12.5 MB");
///     if (gui.Button("GC Collect")) Collect();
///
/// Threads: main thread, inside the frame's drawing (see gui_layer.h).
namespace engine {

class Gui {
public:
    static constexpr float rest = 0;  // a cell's width: what the others leave, shared by all such cells

    class [[nodiscard]] Scope {
    public:
        Scope(Gui& gui, int what) : gui_(&gui), what_(what) {}
        Scope(Scope&& other) noexcept : gui_(std::exchange(other.gui_, nullptr)), what_(other.what_) {}
        Scope& operator=(Scope&&) = delete;
        ~Scope() { Close(); }
        void Close() {
            if (Gui* gui = std::exchange(gui_, nullptr)) gui->End(what_);
        }

    private:
        Gui* gui_;
        int what_;
    };

    virtual ~Gui() = default;

    // --- where ---
    /// Pixels of one unit from here on. For windows: ask before opening one.
    virtual Scope Scale(float pixels) = 0;
    /// The screen, in units.
    virtual vec2 Size() const = 0;
    /// `place` from the top left corner; dragging moves it. It must outlive the scope. Windows are told apart by `id`.
    virtual Scope Window(std::string_view id, Rect& place, std::string_view title) = 0;
    /// The top of the window, over its whole width, that drags it.
    virtual void DragStrip(float height) = 0;

    // --- layout ---
    /// The next things go side by side into cells of these widths.
    virtual Scope Row(std::vector<float> cells, bool box = false) = 0;
    /// In a row: a cell with things below each other, down to the window's lower end.
    virtual Scope Column() = 0;
    /// A frame around what follows.
    virtual Scope Box() = 0;
    /// What follows scrolls up and down. A height of 0 takes all down to the lower end, one below 0 leaves that much.
    virtual Scope Scroll(std::string_view id, vec2& position, float height = 0, bool box = false) = 0;
    virtual void Space(float height) = 0;
    /// Many rows of one line: `draw(i)` is called for those that can be seen.
    virtual void Rows(size_t count, const std::function<void(size_t)>& draw) = 0;
    virtual float WidthOf(std::string_view text) = 0;

    // --- looks ---
    virtual Scope Tint(Color color) = 0;
    virtual Scope TextColor(Color color) = 0;
    /// A grey ground behind labels and row buttons: what is selected.
    virtual Scope Marked() = 0;
    /// In units; 16 at first.
    virtual Scope FontSize(float height) = 0;

    // --- things ---
    virtual void Label(std::string_view text) = 0;
    /// True in the frame in which it was pressed. A height of 0 is that of a line.
    virtual bool Button(std::string_view text, float height = 0) = 0;
    /// Looks like a label.
    virtual bool RowButton(std::string_view text) = 0;
    /// Answers the new state. As a button it stays pressed while it is on.
    virtual bool Toggle(std::string_view text, bool on, bool asButton = false) = 0;
    /// Answers the selected one's number.
    virtual int Toolbar(const std::vector<std::string>& texts, int selected, float height = 30) = 0;
    /// The same with check boxes, so many in a row.
    virtual int Grid(const std::vector<std::string>& texts, int selected, int inRow) = 0;
    /// Answers the value unchanged unless it is dragged, also outside the range.
    virtual float Slider(std::string_view id, float value, float least, float most) = 0;
    /// A text to edit, of one line or with so many. True when it changed.
    virtual bool Field(std::string_view id, std::string& text, int lines = 1) = 0;

    // --- keyboard and clipboard ---
    /// The `id` of the field that is being written in; empty for none.
    virtual std::string Focused() const = 0;
    /// An empty one takes the focus away.
    virtual void Focus(std::string_view id) = 0;
    /// The return key went up in this frame.
    virtual bool ReturnReleased() const = 0;
    virtual void Copy(std::string_view text) = 0;

protected:
    friend class Scope;
    virtual void End(int what) = 0;
};

/// A part of a text with tags.
struct GuiSpan {
    std::string_view text;
    bool bold = false, colored = false;
    Color color;
};
std::vector<GuiSpan> SplitTags(std::string_view text);
/// Without its tags.
std::string PlainText(std::string_view text);
}  // namespace engine

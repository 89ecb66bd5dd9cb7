/*
 * Plays a panel as text for tests. Press, Write, Slide, Drag and Return queue deeds; Draw then
 * runs the panel's code, and each widget asks Take whether a deed is meant for it before it prints
 * itself through Cell. Cell gathers the open row in line_, and EndLine moves it into text. Scopes
 * push the former state on small stacks, which End pops, so they have to close in the reverse
 * order of their opening. Deeds that no widget took are listed in missed.
 */
#include "engine/gui/text_gui.h"

#include <algorithm>
#include <cmath>

#include "engine/base/text.h"

namespace engine {

// Parts are clamped and rounded, and alpha is left out: (1, 0.5, 0) gives 255, 128, 0 and so
// "<color=#FF8000>".
static std::string ColorTag(Color color) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string tag = "<color=#";
    for (float part : {color.r, color.g, color.b}) {
        int value = int(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
        tag += digits[value / 16], tag += digits[value % 16];
    }
    return tag + ">";
}

/// The caption itself, or its beginning up to the end of a word: "Clear" isn't "Clearance".
static bool IsCaption(std::string_view caption, std::string_view wanted) {
    if (!caption.starts_with(wanted)) return false;
    return caption.size() == wanted.size() || !std::isalnum(static_cast<unsigned char>(caption[wanted.size()]));
}

const std::string& TextGui::Draw(const std::function<void()>& draw) {
    text.clear(), line_.clear(), missed.clear();
    // Return belongs to no widget, so it leaves the queue before drawing and holds as a flag for
    // this one frame.
    returned_ = std::erase_if(deeds_, [](const Deed& deed) { return deed.kind == Deed::Return; }) > 0;
    // A destructor does the closing work, so the last line and the missed deeds are written even
    // when draw throws, and no deed leaks into the next drawing.
    struct AtEnd {
        TextGui& gui;
        ~AtEnd() {
            gui.EndLine();
            for (const Deed& deed : gui.deeds_) gui.missed += Print("\"{}\" {}\n", deed.text, deed.row);
            gui.deeds_.clear();
            gui.returned_ = false;
        }
    } atEnd{*this};
    draw();
    return text;
}

// The oldest fitting deed wins and is used up, so two equal buttons need two presses. A deed fits
// by the exact id or when its row text stands in the line gathered so far; an empty row text is
// found in every line.
bool TextGui::Take(Deed::Kind kind, std::string_view caption, std::string_view id, Deed& taken) {
    for (size_t i = 0; i < deeds_.size(); ++i) {
        const Deed& deed = deeds_[i];
        if (deed.kind != kind) continue;
        if (kind == Deed::Press && !IsCaption(caption, deed.text)) continue;
        if (deed.row != id && PlainText(line_).find(deed.row) == std::string::npos) continue;
        taken = deed;
        deeds_.erase(deeds_.begin() + std::ptrdiff_t(i));
        return true;
    }
    return false;
}
bool TextGui::Pressed(std::string_view caption) {
    Deed taken;
    return Take(Deed::Press, PlainText(caption), "", taken);
}

// Outside a row each cell is a line of its own. The "> " of a marked scope is put only where a
// line begins.
void TextGui::Cell(const std::string& words) {
    if (line_.empty() && marked_)
        line_ = "> ";
    else if (!line_.empty())
        line_ += " | ";
    line_ += words;
    if (!rows_) EndLine();
}
void TextGui::EndLine() {
    if (!line_.empty()) text += line_ + "\n";
    line_.clear();
}

void TextGui::End(int what) {
    // Nested rows share one line; it ends with the outermost.
    if (what == RowEnd && --rows_ == 0) EndLine();
    if (what == ColumnEnd) {
        EndLine();
        rows_ = outer_.back(), outer_.pop_back();
    }
    if (what == ScaleEnd) scale_ = scales_.back(), scales_.pop_back();
    if (what == ColorEnd) color_ = colors_.back(), colors_.pop_back();
    if (what == MarkEnd) --marked_;
    if (what == WindowEnd) EndLine(), windows_.pop_back();
}

Gui::Scope TextGui::Scale(float pixels) {
    scales_.push_back(scale_);
    scale_ = pixels;
    return {*this, ScaleEnd};
}
Gui::Scope TextGui::Window(std::string_view id, Rect& place, std::string_view title) {
    // Keeps the address of place, which DragStrip moves, so the Rect must outlive the window's
    // scope.
    windows_.emplace_back(id, &place);
    text += "== " + PlainText(title) + "\n";
    return {*this, WindowEnd};
}
void TextGui::DragStrip(float) {
    Deed taken;
    if (windows_.empty() || !Take(Deed::Drag, {}, windows_.back().first, taken)) return;
    windows_.back().second->x += taken.way.x, windows_.back().second->y += taken.way.y;
}

Gui::Scope TextGui::Row(std::vector<float>, bool) {
    ++rows_;
    return {*this, RowEnd};
}
Gui::Scope TextGui::Column() {
    EndLine();
    // The count of open rows is put aside, so cells in the column get lines of their own although
    // a row is open around it.
    outer_.push_back(std::exchange(rows_, 0));
    return {*this, ColumnEnd};
}
Gui::Scope TextGui::Scroll(std::string_view, vec2&, float, bool) {
    return Column();
}
void TextGui::Rows(size_t count, const std::function<void(size_t)>& draw) {
    // With lines at 100 and 250 rows, 100 are drawn and "... 150 more" follows.
    for (size_t i = 0; i < std::min(count, lines); ++i) draw(i);
    if (count > lines) Cell(Print("... {} more", count - lines));
}

Gui::Scope TextGui::TextColor(Color color) {
    colors_.push_back(color_);
    color_ = color == Color() ? std::string() : ColorTag(color);
    return {*this, ColorEnd};
}
Gui::Scope TextGui::Marked() {
    ++marked_;
    return {*this, MarkEnd};
}

void TextGui::Label(std::string_view words) {
    std::string shown;
    for (const GuiSpan& span : SplitTags(words)) {
        // A span's own colour goes before the colour of the scope.
        std::string tag = span.colored ? ColorTag(span.color) : color_;
        shown += tag + std::string(span.text) + (tag.empty() ? "" : "</color>");
    }
    Cell(shown);
}
bool TextGui::Button(std::string_view words, float) {
    bool pressed = Pressed(words);
    Cell("[" + PlainText(words) + "]");
    return pressed;
}
bool TextGui::RowButton(std::string_view words) {
    bool pressed = Pressed(words);
    std::string tag = color_;
    for (const GuiSpan& span : SplitTags(words))
        if (span.colored) tag = ColorTag(span.color);
    Cell("(" + tag + PlainText(words) + (tag.empty() ? "" : "</color>") + ")");
    return pressed;
}
bool TextGui::Toggle(std::string_view words, bool on, bool) {
    bool pressed = Pressed(words);
    Cell((on ? "[x] " : "[ ] ") + PlainText(words));
    // A press flips the state: on and pressed gives false.
    return on != pressed;
}
int TextGui::Toolbar(const std::vector<std::string>& texts, int selected, float) {
    int chosen = selected;
    std::string all;
    for (size_t i = 0; i < texts.size(); ++i) {
        if (Pressed(texts[i])) chosen = int(i);
        // The star stays on the old selection in this frame; the new one goes back to the caller.
        all += (i ? " " : "") + std::string(int(i) == selected ? "[*" : "[") + PlainText(texts[i]) + "]";
    }
    Cell(all);
    return chosen;
}
int TextGui::Grid(const std::vector<std::string>& texts, int selected, int) {
    return Toolbar(texts, selected, 0);
}
float TextGui::Slider(std::string_view id, float value, float least, float most) {
    Deed taken;
    // The clamped value is printed in the same frame in which it is set.
    if (Take(Deed::Slide, {}, id, taken)) value = std::clamp(taken.value, least, most);
    Cell(Print("<{}>", value));
    return value;
}
bool TextGui::Field(std::string_view id, std::string& words, int) {
    Deed taken;
    bool written = Take(Deed::Write, {}, id, taken);
    // Writing replaces the whole text and also moves the focus here.
    if (written) words = taken.text, focused_ = id;
    Cell("\"" + words + "\"");
    return written;
}
}  // namespace engine

#include "engine/ui/input_field.h"

#include <algorithm>

#include "engine/base/text.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/rectangles.h"

namespace engine {

/// Draws caret and selection behind the text of its field.
class InputCaret : public Graphic {
public:
    Ref<InputField> field;
    TextGenerator generator;

protected:
    void FillMesh(UiMesh& mesh) override;
};
DESCRIBE(InputCaret) {
    type.Base<Graphic>();
}

constexpr size_t mostWritten = 1'000'000;  // some books

/// UTF-16 units before a character, as the text generator counts, and back.
static int UnitsBefore(const std::u32string& text, int character) {
    int units = 0;
    for (int i = 0; i < character && i < int(text.size()); ++i) units += text[size_t(i)] > 0xFFFF ? 2 : 1;
    return units;
}
static int CharacterAt(const std::u32string& text, int unit) {
    int character = 0;
    while (character < int(text.size()) && unit > 0) unit -= text[size_t(character++)] > 0xFFFF ? 2 : 1;
    return character;
}

void InputCaret::FillMesh(UiMesh& mesh) {
    InputField* owner = field.Get();
    Text* text = owner ? owner->textComponent.Get() : nullptr;
    if (!text || !owner->IsFocused()) return;
    std::u32string drawn = Decode(text->GetText());
    generator.Generate(text->GetText(), text->Settings(text->Rectangle().Size()));
    auto characters = generator.Characters();
    auto lines = generator.Lines();
    auto unitOf = [&](int character) {
        return std::clamp(UnitsBefore(drawn, character - owner->firstShown_), 0, int(characters.size()) - 1);
    };
    auto bar = [&](float left, float right, const TextLine& line, Color color) {
        AppendRectangle(mesh, {left, line.top - line.height, right - left, line.height}, {0, 0, 1, 1}, color);
    };
    if (owner->anchor_ == owner->caret_) {
        double time = GetWorld().clock.realTime - owner->blinkStart_;
        if (owner->readOnly || int64_t(time / 0.5) % 2 != 0) return;
        int unit = unitOf(owner->caret_);
        float x = characters[size_t(unit)].x;
        return bar(x, x + owner->caretWidth, lines[size_t(generator.LineOf(unit))], owner->caretColor);
    }
    int from = unitOf(std::min(owner->anchor_, owner->caret_)), to = unitOf(std::max(owner->anchor_, owner->caret_));
    for (size_t i = 0; i < lines.size(); ++i) {
        int begin = std::max(from, lines[i].start), end = i + 1 < lines.size() ? std::min(to, lines[i + 1].start) : to;
        if (begin >= end) continue;
        const TextCharacter& last = characters[size_t(end - 1)];
        bar(characters[size_t(begin)].x, last.x + last.advance, lines[i], owner->selectionColor);
    }
}

// --- text and caret -------------------------------------------------------------------------------------------------

std::string InputField::GetText() const {
    return Encode(text_);
}
void InputField::SetText(const std::string& text) {
    std::u32string now = Decode(Text::Shortened(text, mostWritten));
    if (characterLimit > 0 && int(now.size()) > characterLimit) now.resize(size_t(characterLimit));
    if (now == text_) return;
    bool atEnd = focused_ && caret_ >= int(text_.size());  // else a long one would be seen from behind
    text_ = std::move(now);
    ++edits_;
    caret_ = anchor_ = atEnd ? int(text_.size()) : std::min(caret_, int(text_.size()));
    Changed();
}
void InputField::SetSelection(int anchor, int caret) {
    anchor_ = std::clamp(anchor, 0, int(text_.size()));
    MoveCaret(caret, true);
}
void InputField::SetCaretPosition(int position) {
    MoveCaret(position, false);
}
std::string InputField::SelectedText() const {
    size_t from = size_t(std::min(anchor_, caret_)), to = size_t(std::max(anchor_, caret_));
    return Encode(text_.substr(from, to - from));
}
void InputField::MoveCaret(int to, bool select) {
    caret_ = std::clamp(to, 0, int(text_.size()));
    ++edits_;
    if (!select) anchor_ = caret_;
    if (OwnerOrNone()) blinkStart_ = GetWorld().clock.realTime;
    Show();
}
void InputField::Changed() {
    Show();
    onValueChanged(GetText());
}

std::u32string InputField::Shown() const {
    return contentType == ContentType::Password ? std::u32string(text_.size(), U'*') : text_;
}

void InputField::Show() {
    if (placeholder) placeholder->SetEnabled(text_.empty());
    Text* label = textComponent.Get();
    if (!label) return;
    std::u32string shown = Shown();
    if (lineType == LineType::SingleLine && label->OwnerOrNone() && label->GetFont()) {
        // Of a long line, the piece around the caret.
        TextSettings settings = label->Settings(label->Rectangle().Size());
        settings.horizontal = HorizontalOverflow::Overflow;
        settings.anchor = TextAnchor::UpperLeft;
        TextGenerator line;
        line.Generate(Encode(shown), settings);
        std::vector<float> places;  // before each character, and behind the last one
        places.reserve(shown.size() + 1);
        size_t unit = 0, units = size_t(line.CharacterCount());
        for (char32_t c : shown)
            places.push_back(line.Characters()[std::min(unit, units)].x), unit += c > 0xFFFF ? 2 : 1;
        places.push_back(line.Characters()[units].x);
        auto place = [&](int character) { return places[size_t(character)]; };
        float width = settings.size.x - caretWidth;
        int length = int(shown.size()), last = length;
        firstShown_ = std::clamp(firstShown_, 0, caret_);
        while (firstShown_ < caret_ && place(caret_) - place(firstShown_) > width) ++firstShown_;
        while (firstShown_ > 0 && place(length) - place(firstShown_ - 1) <= width) --firstShown_;
        while (last > caret_ && last > firstShown_ && place(last) - place(firstShown_) > width) --last;
        shown = shown.substr(size_t(firstShown_), size_t(last - firstShown_));
    } else {
        firstShown_ = 0;
    }
    label->SetText(Encode(shown));
    if (caretGraphic_) caretGraphic_->SetVerticesDirty();
}

char32_t InputField::Validate(char32_t typed) const {
    bool digit = typed >= '0' && typed <= '9';
    switch (contentType) {
        case ContentType::IntegerNumber:
        case ContentType::DecimalNumber:
            if (digit) return typed;
            if (typed == '-' && caret_ == 0 && (text_.empty() || text_[0] != '-')) return typed;
            return typed == '.' && contentType == ContentType::DecimalNumber && text_.find(U'.') == std::u32string::npos
                       ? typed
                       : 0;
        case ContentType::Alphanumeric:
            return digit || (typed >= 'a' && typed <= 'z') || (typed >= 'A' && typed <= 'Z') ? typed : 0;
        default:
            return typed;
    }
}
bool InputField::DeleteSelection() {
    if (anchor_ == caret_) return false;
    size_t from = size_t(std::min(anchor_, caret_)), to = size_t(std::max(anchor_, caret_));
    text_.erase(from, to - from);
    caret_ = anchor_ = int(from);
    return true;
}
void InputField::TypeText(const std::string& typed) {
    if (readOnly) return;
    bool changed = DeleteSelection();
    // The text as the hook gets it grows along with `text_`: a whole page may be pasted at once.
    std::string whole;
    size_t at = 0;
    uint32_t seen = edits_ - 1;
    const int most = characterLimit > 0 ? characterLimit : int(mostWritten);
    for (char32_t c : Decode(Text::Shortened(typed, mostWritten))) {
        if (c == '\r' || (c == '\n' && lineType == LineType::SingleLine)) continue;
        c = Validate(c);
        if (c && onValidateInput) {
            if (seen != edits_) whole = GetText(), at = Encode(text_.substr(0, size_t(caret_))).size(), seen = edits_;
            c = onValidateInput(whole, caret_, c);  // may change text and caret
        }
        if (!c || c > 0x10FFFF || int(text_.size()) >= most) continue;
        text_.insert(size_t(caret_), 1, c);
        anchor_ = ++caret_;
        changed = true;
        if (seen != edits_) continue;
        std::string added;
        AppendCodePoint(added, c);
        whole.insert(at, added);
        at += added.size();
    }
    if (changed) blinkStart_ = GetWorld().clock.realTime, Changed();
}

int InputField::LineUpOrDown(int way) const {
    Text* label = textComponent.Get();
    if (!label || lineType == LineType::SingleLine) return way < 0 ? 0 : int(text_.size());
    TextGenerator lines;
    lines.Generate(Encode(Shown()), label->Settings(label->Rectangle().Size()));
    int unit = std::min(UnitsBefore(text_, caret_), lines.CharacterCount()), line = lines.LineOf(unit) + way;
    if (line < 0) return 0;
    if (line >= int(lines.Lines().size())) return int(text_.size());
    const TextLine& target = lines.Lines()[size_t(line)];
    return CharacterAt(text_, lines.CaretAt({lines.Characters()[size_t(unit)].x, target.top - target.height / 2}));
}

void InputField::TypeKey(const std::string& key, bool shift, bool control) {
    Input& input = GetWorld().Get<Input>();
    int low = std::min(anchor_, caret_), high = std::max(anchor_, caret_), length = int(text_.size());
    bool selected = low != high;
    auto word = [&](int way) {  // to the next beginning of a word
        int at = caret_;
        auto space = [&](int i) { return text_[size_t(i)] == ' ' || text_[size_t(i)] == '\n'; };
        if (way < 0) {
            while (at > 0 && space(at - 1)) --at;
            while (at > 0 && !space(at - 1)) --at;
        } else {
            while (at < length && !space(at)) ++at;
            while (at < length && space(at)) ++at;
        }
        return at;
    };
    if (key == "left")
        MoveCaret(selected && !shift ? low : control ? word(-1) : caret_ - 1, shift);
    else if (key == "right")
        MoveCaret(selected && !shift ? high : control ? word(1) : caret_ + 1, shift);
    else if (key == "up")
        MoveCaret(LineUpOrDown(-1), shift);
    else if (key == "down")
        MoveCaret(LineUpOrDown(1), shift);
    else if (key == "home")
        MoveCaret(0, shift);
    else if (key == "end")
        MoveCaret(length, shift);
    else if (control && key == "a")
        anchor_ = 0, MoveCaret(length, true);
    else if (control && (key == "c" || key == "x")) {
        if (selected && contentType != ContentType::Password) input.SetClipboard(SelectedText());
        if (key == "x" && !readOnly && DeleteSelection()) Changed();
    } else if (control && key == "v") {
        TypeText(input.Clipboard());
    } else if (key == "escape") {
        DeactivateInputField();  // what is written stays
    } else if (key == "return" || key == "keypad enter") {
        if (lineType == LineType::MultiLineNewline) return TypeText("\n");
        const std::string written = GetText();  // who hears of the end may clear it
        DeactivateInputField();
        onSubmit(written);  // may begin anew
    } else if (!readOnly && (key == "backspace" || key == "delete")) {
        if (!selected)
            anchor_ = std::clamp(
                key == "backspace" ? (control ? word(-1) : caret_ - 1) : (control ? word(1) : caret_ + 1), 0, length);
        if (DeleteSelection()) Changed();
    }
}

// --- events ---------------------------------------------------------------------------------------------------------

void InputField::OnUpdateSelected(EventData&) {
    if (!focused_) return;
    Input& input = GetWorld().Get<Input>();
    auto typed = input.TypedNow();
    Ref<InputField> self = this;
    for (auto& event : typed) {
        if (!self || !focused_) return;
        // It ends the writing, and not the panel as well, unless there is nothing written.
        if (event.key == "escape" && !text_.empty()) input.TakeKeyDown(event.key);
        if (!event.key.empty())
            TypeKey(event.key, event.shift, event.control);
        else if (!event.control)
            TypeText(event.text);
    }
    double time = GetWorld().clock.realTime - blinkStart_, step = double(GetWorld().clock.realDelta);
    if (caretGraphic_ && int64_t(time / 0.5) != int64_t((time - step) / 0.5)) caretGraphic_->SetVerticesDirty();
}

int InputField::CaretAt(PointerEventData& data) const {
    Text* label = textComponent.Get();
    vec2 local;
    if (!label || !ScreenToLocal(label->Rectangle(), data.position, data.PressCamera(), local))
        return int(text_.size());
    TextGenerator drawn;
    drawn.Generate(label->GetText(), label->Settings(label->Rectangle().Size()));
    return firstShown_ + CharacterAt(Decode(label->GetText()), drawn.CaretAt(local));
}
void InputField::OnPointerDown(PointerEventData& data) {
    Selectable::OnPointerDown(data);
    if (data.button != 0 || !focused_) return;
    if (data.clickCount == 2 && !text_.empty())
        SetSelection(0, int(text_.size()));
    else
        MoveCaret(CaretAt(data), false);
}
void InputField::OnDrag(PointerEventData& data) {
    if (data.button == 0 && focused_) MoveCaret(CaretAt(data), true);
}
void InputField::OnSelect(EventData& data) {
    Selectable::OnSelect(data);
    if (!IsInteractable() || focused_) return;
    focused_ = true;
    Text* label = textComponent.Get();
    if (label && !caretGraphic_ && label->Owner().Parent()) {
        SceneObject* object = GetWorld().NewObject("Caret", label->Owner().Parent(), true);
        object->SetSiblingIndex(label->Owner().SiblingIndex());
        object->AddComponent<LayoutElement>()->ignoreLayout = true;
        auto* caret = object->AddComponent<InputCaret>();
        caret->field = this;
        caret->raycastTarget = false;
        caretGraphic_ = caret;
    }
    if (label && caretGraphic_) {  // over the text's rectangle, so that both count alike
        RectTransform &to = caretGraphic_->Rectangle(), &from = label->Rectangle();
        to.SetPivot(from.Pivot()), to.SetAnchorMin(from.AnchorMin()), to.SetAnchorMax(from.AnchorMax());
        to.SetSizeDelta(from.SizeDelta()), to.SetAnchoredPosition(from.AnchoredPosition());
    }
    MoveCaret(int(text_.size()), false);
    Input& input = GetWorld().Get<Input>();
    if (readOnly) return;
    vec3 corners[4];
    RectangleOf(*this).WorldCorners(corners);
    Canvas* canvas = Owner().GetComponentAbove<Canvas>();
    Camera* camera = canvas && canvas->Mode() != RenderMode::Overlay ? canvas->WorldCamera() : nullptr;
    vec2 low = WorldToScreen(camera, corners[0]), high = WorldToScreen(camera, corners[2]);
    Rect place{low.x, low.y, high.x - low.x, high.y - low.y};
    input.EditText(&place);
}
void InputField::EndEditing() {
    if (!std::exchange(focused_, false)) return;
    if (Input* input = GetWorld().Made<Input>()) input->EditText(nullptr);
}
void InputField::DeactivateInputField() {
    EventSystem* events = EventSystem::Current();
    if (events && events->Selected() == &Owner()) events->SetSelected(nullptr);
}
void InputField::OnDeselect(EventData& data) {
    Selectable::OnDeselect(data);
    if (!focused_) return;
    EndEditing();
    firstShown_ = 0;
    anchor_ = caret_ = 0;
    Show();
    onEndEdit(GetText());
}
void InputField::WhenEnabled() {
    Selectable::WhenEnabled();
    if (Text* label = textComponent.Get()) {
        label->SetSupportRichText(false);  // players' angle brackets are text
        if (text_.empty() && !label->GetText().empty()) text_ = Decode(label->GetText());
    }
    Show();
}
void InputField::WhenDisabled() {
    Selectable::WhenDisabled();
    EndEditing();
}
}  // namespace engine

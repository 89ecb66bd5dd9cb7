#pragma once
#include <string>

#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

/// A text that the player writes. It listens while it is selected; a click selects it and sets the caret.
/// Every typed character, also each one pasted, passes the validation hook, which may itself change the field's text.
/// Characters are code points, whatever their size in memory; the caret lies before the character of its number.
/// Example:
///     field->textComponent = label;
///     field->onValidateInput = [](const std::string& text, int caret, char32_t typed) { return typed == ' ' ? U'_' : typed; };
namespace engine {

class InputCaret;

class InputField : public Selectable,
                   public IPointerClick,
                   public IPotentialDrag,
                   public IBeginDrag,
                   public IDrag,
                   public IEndDrag,
                   public IUpdateSelected,
                   public ISubmit {
public:
    enum class LineType { SingleLine, MultiLineSubmit, MultiLineNewline };  // what return does
    enum class ContentType { Standard, IntegerNumber, DecimalNumber, Alphanumeric, Password };

    Ref<Text> textComponent;
    Ref<Graphic> placeholder;  // seen while there is no text
    int characterLimit = 0;    // 0: none
    LineType lineType = LineType::SingleLine;
    ContentType contentType = ContentType::Standard;
    bool readOnly = false;
    Color caretColor{0.2f, 0.2f, 0.2f, 1}, selectionColor{0.66f, 0.81f, 1, 0.75f};
    float caretWidth = 2;

    /// Gives the character to insert, or 0 to refuse it.
    Callback<char32_t(const std::string& text, int caret, char32_t typed)> onValidateInput;
    Event<std::string> onValueChanged;
    Event<std::string> onEndEdit;  // when it is deselected, or return or escape ends the input
    Event<std::string> onSubmit;

    std::string GetText() const;
    void SetText(const std::string& text);
    bool IsFocused() const { return focused_; }
    void ActivateInputField() { Select(); }
    void DeactivateInputField();

    int CaretPosition() const { return caret_; }
    void SetCaretPosition(int position);
    void SetSelection(int anchor, int caret);
    std::string SelectedText() const;

    void OnPointerDown(PointerEventData& data) override;
    void OnPointerClick(PointerEventData&) override {}
    void OnPotentialDrag(PointerEventData&) override {}
    void OnBeginDrag(PointerEventData&) override {}
    void OnDrag(PointerEventData& data) override;
    void OnEndDrag(PointerEventData&) override {}
    void OnSelect(EventData& data) override;
    void OnDeselect(EventData& data) override;
    void OnUpdateSelected(EventData& data) override;
    void OnSubmit(EventData&) override {}
    void OnMove(AxisEventData&) override {}  // the arrows move the caret
    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend class InputCaret;
    void TypeKey(const std::string& key, bool shift, bool control);
    void TypeText(const std::string& text);
    bool DeleteSelection();
    char32_t Validate(char32_t typed) const;
    void MoveCaret(int to, bool select);
    void Changed();
    void EndEditing();
    void Show();
    std::u32string Shown() const;  // dots for passwords
    int CaretAt(PointerEventData& data) const;
    int LineUpOrDown(int way) const;

    std::u32string text_;
    int caret_ = 0, anchor_ = 0, firstShown_ = 0;
    uint32_t edits_ = 0;  // by others than typing
    bool focused_ = false;
    double blinkStart_ = 0;
    Ref<Graphic> caretGraphic_;
};
}  // namespace engine

/*
 * Publishes scroll bars, scroll views, toggles, sliders, dropdowns and input fields to scripts and
 * files. A DESCRIBE block fills `type` with a base, bare members, properties and callable methods.
 * A bare member is given by its pointer alone, while a property names a getter and, where it can
 * be written, a setter, so that a write runs the control's own code. The small static functions
 * adapt the accessors of ScrollView to that scheme. Nothing here holds state of a control.
 */
#include "engine/script/describe.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/input_field.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/slider.h"
#include "engine/ui/toggle.h"

/// What scripts and template files see of scroll views and controls.
namespace engine {

// The strings are the names that scripts and files use, and they stand apart from the C++ ones. An
// enumerator can be renamed without harm as long as its string stays; a changed string breaks
// whatever already uses it.
DESCRIBE(ScrollBar::Direction) {
    type.Value("LeftToRight", ScrollBar::Direction::LeftToRight);
    type.Value("RightToLeft", ScrollBar::Direction::RightToLeft);
    type.Value("BottomToTop", ScrollBar::Direction::BottomToTop);
    type.Value("TopToBottom", ScrollBar::Direction::TopToBottom);
}
DESCRIBE(ScrollBar) {
    type.Base<Selectable>();
    type.Summary("Shows and changes how far a scroll view has gone.");
    type.Fields<&ScrollBar::handleRect, &ScrollBar::direction>();
    // Value and size go through setters, unlike handleRect and direction above, which are given as
    // bare members with no code run on a write.
    type.SavedProperty<&ScrollBar::Value, &ScrollBar::SetValue>("value");
    type.SavedProperty<&ScrollBar::Size, &ScrollBar::SetSize>("size");
    type.States<&ScrollBar::onValueChanged>();
}
DESCRIBE(MovementType) {
    type.Value("Unrestricted", MovementType::Unrestricted);
    type.Value("Elastic", MovementType::Elastic);
    type.Value("Clamped", MovementType::Clamped);
}
static vec2 ScrollPlace(ScrollView& view) {
    return view.NormalizedPosition();
}
// SetNormalizedPosition takes a vec2 here and a number with an axis further down. The bare address
// of an overloaded method can't be deduced as a template argument, so a function with one
// signature picks the form.
static void SetScrollPlace(ScrollView& view, vec2 place) {
    view.SetNormalizedPosition(place);
}
static float HorizontalPlace(ScrollView& view) {
    return view.NormalizedPosition().x;
}
static float VerticalPlace(ScrollView& view) {
    return view.NormalizedPosition().y;
}
// Axis 0 belongs to x, which HorizontalPlace reads. Only this axis is handed over, so the caller
// needn't read the other one first and write it back.
static void SetHorizontalPlace(ScrollView& view, float place) {
    view.SetNormalizedPosition(place, 0);
}
// Axis 1 belongs to y. The number has to agree with the component in VerticalPlace, or a script
// would read one direction and write the other.
static void SetVerticalPlace(ScrollView& view, float place) {
    view.SetNormalizedPosition(place, 1);
}
DESCRIBE(ScrollView) {
    type.Base<Component>();
    type.Summary("A window on larger content, moved by drags, the wheel and scroll bars.");
    type.Fields<&ScrollView::content, &ScrollView::viewport, &ScrollView::horizontalScrollbar,
                &ScrollView::verticalScrollbar, &ScrollView::horizontal, &ScrollView::vertical,
                &ScrollView::movementType, &ScrollView::elasticity, &ScrollView::inertia, &ScrollView::decelerationRate,
                &ScrollView::scrollSensitivity>();
    type.States<&ScrollView::velocity, &ScrollView::onValueChanged>();
    // The three places are views of one position: the first gives the pair, the next two its x and
    // y. They are plain properties, not saved ones.
    type.Property<&ScrollPlace, &SetScrollPlace>("normalizedPosition");
    type.Property<&HorizontalPlace, &SetHorizontalPlace>("horizontalNormalizedPosition");
    type.Property<&VerticalPlace, &SetVerticalPlace>("verticalNormalizedPosition");
    type.Methods<&ScrollView::StopMovement, &ScrollView::OnBeginDrag, &ScrollView::OnDrag, &ScrollView::OnEndDrag,
                 &ScrollView::OnScroll>();
}

DESCRIBE(ToggleGroup) {
    type.Base<Component>();
    type.Summary("Lets one of its toggles be on at a time.");
    type.Fields<&ToggleGroup::allowSwitchOff>();
    // Has no setter: whether a toggle is on is changed through the toggles or with SetAllOff.
    type.Property<&ToggleGroup::AnyOn>("anyOn");
    type.Methods<&ToggleGroup::ActiveToggles, &ToggleGroup::SetAllOff>();
}
DESCRIBE(Toggle) {
    type.Base<Selectable>();
    type.Summary("A switch.");
    type.Fields<&Toggle::graphic>();
    type.SavedProperty<&Toggle::Group, &Toggle::SetGroup>("group");
    // Writing isOn runs SetOn. SetOnSilently is a separate entry, which Dropdown::Show also uses
    // to mark the row of the current value.
    type.SavedProperty<&Toggle::IsOn, &Toggle::SetOn>("isOn");
    type.States<&Toggle::onValueChanged>();
    type.Methods<&Toggle::SetOnSilently>();
}
DESCRIBE(Slider) {
    type.Base<Selectable>();
    type.Summary("A value between two ends, chosen with a handle.");
    type.Fields<&Slider::fillRect, &Slider::handleRect, &Slider::direction>();
    type.SavedProperty<&Slider::MinValue, &Slider::SetMinValue>("minValue");
    type.SavedProperty<&Slider::MaxValue, &Slider::SetMaxValue>("maxValue");
    type.SavedProperty<&Slider::WholeNumbers, &Slider::SetWholeNumbers>("wholeNumbers");
    type.SavedProperty<&Slider::Value, &Slider::SetValue>("value");
    type.Property<&Slider::NormalizedValue, &Slider::SetNormalizedValue>("normalizedValue");
    type.States<&Slider::onValueChanged>();
}

DESCRIBE(DropdownOption) {
    type.Fields<&DropdownOption::text, &DropdownOption::image>();
}
DESCRIBE(Dropdown) {
    type.Base<Selectable>();
    type.Summary("A list that opens on a click and gives one of its options.");
    // `template` is a keyword in C++, so the member has another name and the public one is given
    // by hand. That is why it isn't in the list of Fields below.
    type.Field<&Dropdown::itemTemplate>("template");
    type.Fields<&Dropdown::captionText, &Dropdown::captionImage, &Dropdown::itemText, &Dropdown::itemImage,
                &Dropdown::options>();
    // SetValue clamps to the options there are at that moment: with three of them 5 becomes 2, and
    // with none any number becomes 0. Fill `options` before writing the value.
    type.SavedProperty<&Dropdown::Value, &Dropdown::SetValue>("value");
    type.States<&Dropdown::onValueChanged>();
    // A script that changes `options` directly runs no setter, so it has to call RefreshShownValue
    // to bring the caption up to date. AddOptions and ClearOptions do so themselves.
    type.Methods<&Dropdown::AddOptions, &Dropdown::ClearOptions, &Dropdown::RefreshShownValue, &Dropdown::Show,
                 &Dropdown::Hide>();
}

DESCRIBE(InputField::LineType) {
    type.Value("SingleLine", InputField::LineType::SingleLine);
    type.Value("MultiLineSubmit", InputField::LineType::MultiLineSubmit);
    type.Value("MultiLineNewline", InputField::LineType::MultiLineNewline);
}
DESCRIBE(InputField::ContentType) {
    type.Value("Standard", InputField::ContentType::Standard);
    type.Value("IntegerNumber", InputField::ContentType::IntegerNumber);
    type.Value("DecimalNumber", InputField::ContentType::DecimalNumber);
    type.Value("Alphanumeric", InputField::ContentType::Alphanumeric);
    type.Value("Password", InputField::ContentType::Password);
}
DESCRIBE(InputField) {
    type.Base<Selectable>();
    type.Summary("A text that the player writes.");
    type.Fields<&InputField::textComponent, &InputField::placeholder, &InputField::characterLimit,
                &InputField::lineType, &InputField::contentType, &InputField::readOnly, &InputField::caretColor,
                &InputField::selectionColor, &InputField::caretWidth>();
    type.SavedProperty<&InputField::GetText, &InputField::SetText>("text");
    // Read only; focus is moved with ActivateInputField and DeactivateInputField. In the same way
    // selectedText has no setter, and the selection is changed with SetSelection.
    type.Property<&InputField::IsFocused>("isFocused");
    type.Property<&InputField::CaretPosition, &InputField::SetCaretPosition>("caretPosition");
    type.Property<&InputField::SelectedText>("selectedText");
    type.States<&InputField::onValidateInput, &InputField::onValueChanged, &InputField::onEndEdit,
                &InputField::onSubmit>();
    type.Methods<&InputField::SetSelection, &InputField::ActivateInputField, &InputField::DeactivateInputField>();
}
}  // namespace engine

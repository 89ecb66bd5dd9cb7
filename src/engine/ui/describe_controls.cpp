#include "engine/script/describe.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/input_field.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/slider.h"
#include "engine/ui/toggle.h"

/// What scripts and template files see of scroll views and controls.
namespace engine {

DESCRIBE(ScrollBar::Direction) {
    type.Value("LeftToRight", ScrollBar::Direction::LeftToRight);
    type.Value("RightToLeft", ScrollBar::Direction::RightToLeft);
    type.Value("BottomToTop", ScrollBar::Direction::BottomToTop);
    type.Value("TopToBottom", ScrollBar::Direction::TopToBottom);
}
DESCRIBE(ScrollBar) {
    type.Base<Selectable>();
    type.Summary("Shows and changes how far a scroll view has gone.");
    type.Field<&ScrollBar::handleRect>("handleRect");
    type.Field<&ScrollBar::direction>("direction");
    type.SavedProperty<&ScrollBar::Value, &ScrollBar::SetValue>("value");
    type.SavedProperty<&ScrollBar::Size, &ScrollBar::SetSize>("size");
    type.State<&ScrollBar::onValueChanged>("onValueChanged");
}
DESCRIBE(MovementType) {
    type.Value("Unrestricted", MovementType::Unrestricted);
    type.Value("Elastic", MovementType::Elastic);
    type.Value("Clamped", MovementType::Clamped);
}
static vec2 ScrollPlace(ScrollView& view) {
    return view.NormalizedPosition();
}
static void SetScrollPlace(ScrollView& view, vec2 place) {
    view.SetNormalizedPosition(place);
}
static float HorizontalPlace(ScrollView& view) {
    return view.NormalizedPosition().x;
}
static float VerticalPlace(ScrollView& view) {
    return view.NormalizedPosition().y;
}
static void SetHorizontalPlace(ScrollView& view, float place) {
    view.SetNormalizedPosition(place, 0);
}
static void SetVerticalPlace(ScrollView& view, float place) {
    view.SetNormalizedPosition(place, 1);
}
DESCRIBE(ScrollView) {
    type.Base<Component>();
    type.Summary("A window on larger content, moved by drags, the wheel and scroll bars.");
    type.Field<&ScrollView::content>("content");
    type.Field<&ScrollView::viewport>("viewport");
    type.Field<&ScrollView::horizontalScrollbar>("horizontalScrollbar");
    type.Field<&ScrollView::verticalScrollbar>("verticalScrollbar");
    type.Field<&ScrollView::horizontal>("horizontal");
    type.Field<&ScrollView::vertical>("vertical");
    type.Field<&ScrollView::movementType>("movementType");
    type.Field<&ScrollView::elasticity>("elasticity");
    type.Field<&ScrollView::inertia>("inertia");
    type.Field<&ScrollView::decelerationRate>("decelerationRate");
    type.Field<&ScrollView::scrollSensitivity>("scrollSensitivity");
    type.State<&ScrollView::velocity>("velocity");
    type.State<&ScrollView::onValueChanged>("onValueChanged");
    type.Property<&ScrollPlace, &SetScrollPlace>("normalizedPosition");
    type.Property<&HorizontalPlace, &SetHorizontalPlace>("horizontalNormalizedPosition");
    type.Property<&VerticalPlace, &SetVerticalPlace>("verticalNormalizedPosition");
    type.Method<&ScrollView::StopMovement>("StopMovement");
    type.Method<&ScrollView::OnBeginDrag>("OnBeginDrag");
    type.Method<&ScrollView::OnDrag>("OnDrag");
    type.Method<&ScrollView::OnEndDrag>("OnEndDrag");
    type.Method<&ScrollView::OnScroll>("OnScroll");
}

DESCRIBE(ToggleGroup) {
    type.Base<Component>();
    type.Summary("Lets one of its toggles be on at a time.");
    type.Field<&ToggleGroup::allowSwitchOff>("allowSwitchOff");
    type.Property<&ToggleGroup::AnyOn>("anyOn");
    type.Method<&ToggleGroup::ActiveToggles>("ActiveToggles");
    type.Method<&ToggleGroup::SetAllOff>("SetAllOff");
}
DESCRIBE(Toggle) {
    type.Base<Selectable>();
    type.Summary("A switch.");
    type.Field<&Toggle::graphic>("graphic");
    type.SavedProperty<&Toggle::Group, &Toggle::SetGroup>("group");
    type.SavedProperty<&Toggle::IsOn, &Toggle::SetOn>("isOn");
    type.State<&Toggle::onValueChanged>("onValueChanged");
    type.Method<&Toggle::SetOnSilently>("SetOnSilently");
}
DESCRIBE(Slider) {
    type.Base<Selectable>();
    type.Summary("A value between two ends, chosen with a handle.");
    type.Field<&Slider::fillRect>("fillRect");
    type.Field<&Slider::handleRect>("handleRect");
    type.Field<&Slider::direction>("direction");
    type.SavedProperty<&Slider::MinValue, &Slider::SetMinValue>("minValue");
    type.SavedProperty<&Slider::MaxValue, &Slider::SetMaxValue>("maxValue");
    type.SavedProperty<&Slider::WholeNumbers, &Slider::SetWholeNumbers>("wholeNumbers");
    type.SavedProperty<&Slider::Value, &Slider::SetValue>("value");
    type.Property<&Slider::NormalizedValue, &Slider::SetNormalizedValue>("normalizedValue");
    type.State<&Slider::onValueChanged>("onValueChanged");
}

DESCRIBE(DropdownOption) {
    type.Field<&DropdownOption::text>("text");
    type.Field<&DropdownOption::image>("image");
}
DESCRIBE(Dropdown) {
    type.Base<Selectable>();
    type.Summary("A list that opens on a click and gives one of its options.");
    type.Field<&Dropdown::itemTemplate>("template");
    type.Field<&Dropdown::captionText>("captionText");
    type.Field<&Dropdown::captionImage>("captionImage");
    type.Field<&Dropdown::itemText>("itemText");
    type.Field<&Dropdown::itemImage>("itemImage");
    type.Field<&Dropdown::options>("options");
    type.SavedProperty<&Dropdown::Value, &Dropdown::SetValue>("value");
    type.State<&Dropdown::onValueChanged>("onValueChanged");
    type.Method<&Dropdown::AddOptions>("AddOptions");
    type.Method<&Dropdown::ClearOptions>("ClearOptions");
    type.Method<&Dropdown::RefreshShownValue>("RefreshShownValue");
    type.Method<&Dropdown::Show>("Show");
    type.Method<&Dropdown::Hide>("Hide");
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
    type.Field<&InputField::textComponent>("textComponent");
    type.Field<&InputField::placeholder>("placeholder");
    type.Field<&InputField::characterLimit>("characterLimit");
    type.Field<&InputField::lineType>("lineType");
    type.Field<&InputField::contentType>("contentType");
    type.Field<&InputField::readOnly>("readOnly");
    type.Field<&InputField::caretColor>("caretColor");
    type.Field<&InputField::selectionColor>("selectionColor");
    type.Field<&InputField::caretWidth>("caretWidth");
    type.SavedProperty<&InputField::GetText, &InputField::SetText>("text");
    type.Property<&InputField::IsFocused>("isFocused");
    type.Property<&InputField::CaretPosition, &InputField::SetCaretPosition>("caretPosition");
    type.Property<&InputField::SelectedText>("selectedText");
    type.State<&InputField::onValidateInput>("onValidateInput");
    type.State<&InputField::onValueChanged>("onValueChanged");
    type.State<&InputField::onEndEdit>("onEndEdit");
    type.State<&InputField::onSubmit>("onSubmit");
    type.Method<&InputField::SetSelection>("SetSelection");
    type.Method<&InputField::ActivateInputField>("ActivateInputField");
    type.Method<&InputField::DeactivateInputField>("DeactivateInputField");
}
}  // namespace engine

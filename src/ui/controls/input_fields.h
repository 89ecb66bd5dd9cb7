#pragma once
#include <string>
#include <vector>

#include "engine/ui/input_field.h"

/// The general text box of the panels: takes no emoji and no dingbats, and tells when it is selected.
/// The pattern test looks at the whole text with the typed character at its end: a text that scripts gave an emoji
/// takes nothing more.
class UIInputField : public engine::InputField {
public:
    using Callback = engine::Callback<void()>;
    Callback actionSelect, actionDeselect;
    std::vector<std::string> patterns;  // each of a refused character; two come with the start

    float KeyBoardHeight() const { return 0; }
    /// The character to insert, or 0.
    char32_t MyValidateInput(const std::string& text, int charIndex, char32_t addedChar);
    bool BEmoji(const std::string& text) const;

    void OnSelect(engine::EventData& data) override;
    void OnDeselect(engine::EventData& data) override;
    void WhenStarted() override;
    void WhenDestroyed() override;

private:
    std::string clean_;  // no pattern matched in it
};

/// The quantity box for splitting a stack: digits only, from 1 to `maxValue`.
/// Example: plus->actionClick = [field] { field->Add(); };
class UIItemSplitField : public engine::InputField {
public:
    int maxValue = 20;
    void Add();
    void Minus();
    char32_t ValidateInput(const std::string& text, int index, char32_t addedChar);
    void WhenCreated() override;
};

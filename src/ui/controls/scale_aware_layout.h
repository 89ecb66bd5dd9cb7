#pragma once
#include "engine/ui/layout.h"

/// Layout groups that close the gap of what a panel hides by a scale of exactly 0.
class ScaleAwareGridLayout : public engine::GridLayoutGroup {
public:
    void InputHorizontal() override;
};
class ScaleAwareHorizontalLayout : public engine::HorizontalLayoutGroup {
public:
    void InputHorizontal() override;
};
class ScaleAwareVerticalLayout : public engine::VerticalLayoutGroup {
public:
    void InputHorizontal() override;
};

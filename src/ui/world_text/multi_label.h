#pragma once
#include "ui/world_text/outline_label.h"

/// A text of several lines in the world: each is a copy of the template label, one below the other.
/// In files: {"type": "CSMultiLabel", "template": "Line", "mText": "Beware\nof the wolf", "SpaceY": 30}
class CSMultiLabel : public engine::Component {
public:
    engine::Ref<CSLabel> template_;  // "template" in files
    std::string mText;
    std::vector<std::string> mSplitText;
    int32_t anchorX = 0, SpaceX = 0;              // the labels' own
    int32_t anchorY = 0;                          // 0 around the origin, 1 downwards from it, else upwards
    int32_t SpaceY = 20;                          // between two lines
    std::vector<engine::Ref<CSLabel>> labelList;  // a copy brings its own along

    const std::string& Text() const { return mText; }
    void SetText(const std::string& text);
    void ForceText();
    void TryCreateLabel();
    CSLabel* AddLable();
    float GetDeltaY(int32_t index, int32_t count) const;

    void WhenCreated() override;
};

#pragma once
#include <string>

#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"

/// Texts that don't fit their box and move to be read.

/// Rolls the text on the content of the scroll view beside it: waits at the start, rolls to the end, waits, and begins
/// again. Call `SetContentFit` after a new text: it sizes the content, and only a content larger than the view rolls.
/// Example: notice->isAutoRoll = true; notice->SetContentFit(true);
class UIRollText : public engine::Component {
public:
    enum class DirType { Horizontal, Vertical };
    bool isAutoRoll = false;
    DirType dirType = DirType::Horizontal;
    float speed = 50;           // units a second
    float delayRollTime = 2;    // seconds at the start
    float refreshInterval = 2;  // seconds at the end
    bool isStop = false;        // the panel is hidden

    void SetContentFit(bool reset);
    void ResetContentFit();
    void SetSidePos(bool isStart);
    void EnableResetParams();
    void DisableResetParams();
    void ResetShow();
    void OnUILuaShow();
    void OnUILuaHide();

    void WhenCreated() override;
    void WhenEnabled() override { EnableResetParams(); }
    void WhenDisabled() override { DisableResetParams(); }
    void EachFrame(float seconds) override;

private:
    int Axis() const { return dirType == DirType::Vertical; }
    float Overflow() const { return textSize_[Axis()] - scrollRectSize_[Axis()]; }
    void MoveTo(engine::vec2 place);

    engine::Ref<engine::ScrollView> scrollRect;
    engine::Ref<engine::SizeFitter> contentSizeFitter;
    engine::Ref<engine::RectTransform> contentRect;
    engine::Ref<engine::Text> text;
    engine::vec2 scrollRectSize_{0}, textSize_{0}, startContentTextSize{0}, pos{0};
    engine::Color startTextColor, alphaTextColor;
    std::string lastText;  // fitted last
    float curValue = 0;    // rolled in this pass
    bool isStartDelayRefresh = false, isStartDelayRoll = true;
    float curDelayRefreshTime = 0, curDelayRollTime = 0;
    bool isAlter = false;  // the content was moved
};

/// Moves a one-line text that is wider than its control to its end and back, in a copy of `go` that lies over it. The
/// step is the same every frame, however long it is.
class UIScrollText : public engine::Component {
public:
    engine::Ref<engine::SceneObject> go;  // a scroll view with a text at "Viewport/Content/Text"
    float scrollSpeed = 0.4f;             // units a frame; from `curSpeed`
    float pauseTime = 1;
    int curSpeed = 3;
    static constexpr const char* scrollTextName = "common_scroll_text";

    void WhenStarted() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    void EachFrame(float seconds) override;

private:
    void UpdateVisibility();
    void Scroll();
    engine::Ref<engine::Text> parentText, childText;
    engine::Ref<engine::RectTransform> contentRectTransform, parentRectTransform;
    engine::Ref<engine::SceneObject> newGo;
    float childWidth = 0, scrollOffset = 0, pauseTimer = 0;
    bool isScrollingLeft = true, isPaused = false;
};

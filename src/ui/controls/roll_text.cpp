/*
 * Shows texts that are too long for their place by moving them. UIRollText rolls the content of a
 * scroll view one way, waits at the end and starts anew; UIScrollText keeps a scrolling copy of a
 * plain text and moves it to its end and back. In the first, SetContentFit gives the content its
 * full size, EachFrame measures what overhangs, and two wait flags choose what a frame does. In
 * the second, WhenStarted prepares the copy, UpdateVisibility picks which of the two texts is
 * shown, and Scroll moves the copy from one pause to the next.
 */
#include "ui/controls/roll_text.h"

#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "engine/ui/ui_system.h"

using engine::RectTransform;
using engine::vec2;
using engine::vec3;

void UIRollText::WhenCreated() {
    // A missing part ends this early and leaves the later fields unset, so the other methods test
    // for them.
    scrollRect = Owner().GetComponent<engine::ScrollView>();
    if (!scrollRect || !scrollRect->content) return;
    contentRect = scrollRect->content;
    text = contentRect->Owner().GetComponent<engine::Text>();
    contentSizeFitter = contentRect->Owner().GetComponent<engine::SizeFitter>();
    scrollRectSize_ = Owner().Rectangle()->Size();
    // The size before any fitting, which ResetContentFit puts back.
    startContentTextSize = contentRect->Size();
    if (!text) return;
    text->SetText("");
    startTextColor = alphaTextColor = text->GetColor();
    alphaTextColor.a = 0;
}
void UIRollText::MoveTo(vec2 place) {
    pos = place;
    if (contentRect) contentRect->SetAnchoredPosition(place);
}

void UIRollText::EnableResetParams() {
    curValue = curDelayRefreshTime = curDelayRollTime = 0;
    isStartDelayRefresh = isAlter = false;
    isStartDelayRoll = true;
}
void UIRollText::DisableResetParams() {
    if (isAlter) MoveTo(vec2(0));
}
void UIRollText::ResetShow() {
    // The order matters: EnableResetParams clears isAlter, by which DisableResetParams knows that
    // the content has moved and must go back.
    DisableResetParams();
    EnableResetParams();
}
void UIRollText::OnUILuaShow() {
    isStop = false;
    if (scrollRect) scrollRect->SetEnabled(true);
}
void UIRollText::OnUILuaHide() {
    isStop = true;
    if (scrollRect) scrollRect->SetEnabled(false);
    ResetShow();
}

void UIRollText::SetContentFit(bool reset) {
    if (reset) ResetShow();
    // EachFrame comes here in each frame in which the text overhangs; comparing with lastText
    // keeps the layout below to texts that changed.
    if (!text || !scrollRect || text->GetText().empty() || text->GetText() == lastText) return;
    lastText = text->GetText();
    if (reset) text->SetColor(alphaTextColor);  // until it has its size
    scrollRect->horizontal = dirType == DirType::Horizontal, scrollRect->vertical = dirType == DirType::Vertical;
    if (!contentSizeFitter) return;
    contentSizeFitter->SetEnabled(true);
    // Only the rolling direction follows the text's preferred size; the other one is left as it
    // is.
    contentSizeFitter->horizontalFit =
        scrollRect->horizontal ? engine::FitMode::PreferredSize : engine::FitMode::Unconstrained;
    contentSizeFitter->verticalFit =
        scrollRect->vertical ? engine::FitMode::PreferredSize : engine::FitMode::Unconstrained;
    contentSizeFitter->SetDirty();
    engine::UiSystem::Current().UpdateNow();  // the next step measures it, maybe still in this frame
}
void UIRollText::ResetContentFit() {
    if (contentSizeFitter) {
        contentSizeFitter->SetEnabled(true);
        // The fit is set free before the starting size is put back, so that the fitter doesn't
        // stretch the content to its text again.
        contentSizeFitter->horizontalFit = contentSizeFitter->verticalFit = engine::FitMode::Unconstrained;
        contentSizeFitter->SetDirty();
    }
    if (contentRect) contentRect->SetSize(startContentTextSize);
    if (scrollRect) scrollRect->horizontal = scrollRect->vertical = false;
}
void UIRollText::SetSidePos(bool isStart) {
    // Horizontal content rolls to the left and vertical content upwards, hence the signs: an
    // overflow of 100 ends at (-100, 0) or (0, 100).
    if (isStart)
        MoveTo(vec2(0));
    else
        MoveTo(dirType == DirType::Horizontal ? vec2(-Overflow(), 0) : vec2(0, Overflow()));
}

void UIRollText::EachFrame(float seconds) {
    if (isStop || !isAutoRoll || !contentRect || !text || text->GetText().empty()) {
        if (text) text->SetColor(startTextColor);
        return;
    }
    textSize_[Axis()] = contentRect->Size()[Axis()];
    // Also ends the transparency that SetContentFit(true) set, now that the content has been laid
    // out.
    text->SetColor(startTextColor);
    // A text that fits leaves here before SetContentFit, so a longer one that follows it has to be
    // fitted by a caller.
    if (Overflow() <= 0) return ResetContentFit();
    SetContentFit(false);
    // Holds the content at its end for refreshInterval, then puts it back and goes on into the
    // wait at the start, still in the same frame.
    if (isStartDelayRefresh) {
        SetSidePos(false);
        curDelayRefreshTime += seconds;
        if (curDelayRefreshTime < refreshInterval) return;
        isStartDelayRefresh = false, curDelayRefreshTime = 0;
        isStartDelayRoll = true, curDelayRollTime = 0;
        MoveTo(vec2(0));
    }
    if (isStartDelayRoll) {
        SetSidePos(true);
        curDelayRollTime += seconds;
        if (curDelayRollTime < delayRollTime) return;
        isStartDelayRoll = false, curDelayRollTime = 0;
    }
    isAlter = true;
    curValue += seconds * speed;
    // With a speed of 50 and an overflow of 100 one pass takes 2 seconds. The frame that gets
    // beyond the end doesn't move the content; the next one sets it exactly there through
    // SetSidePos(false).
    if (curValue > Overflow()) {
        isStartDelayRefresh = true;
        curValue = 0;
    } else {
        MoveTo(dirType == DirType::Horizontal ? vec2(-curValue, 0) : vec2(0, curValue));
    }
}

// --- there and back -------------------------------------------------------------------------------------------------

void UIScrollText::WhenStarted() {
    // The distance of one frame, as Scroll adds it without the seconds: a curSpeed of 15 gives 2.
    scrollSpeed = float(curSpeed) / 7.5f;
    parentText = Owner().GetComponent<engine::Text>();
    parentRectTransform = Owner().Rectangle();
    // A child that already has this name is used; otherwise go is copied and gets the name, so
    // that it can be found by it.
    newGo = Owner().Find(scrollTextName);
    if (!newGo && go) {
        newGo = engine::Instantiate(*go);
        newGo->SetParent(&Owner());
        newGo->name = scrollTextName;
        newGo->GetTransform().SetLocalScale(vec3(1));
        newGo->GetTransform().SetLocalPosition(vec3(0));
    }
    if (!newGo || !parentText) return;
    if (newGo->Rectangle()) newGo->Rectangle()->Stretch();
    engine::SceneObject *content = newGo->Find("Viewport/Content"), *child = newGo->Find("Viewport/Content/Text");
    childText = child ? child->GetComponent<engine::Text>() : nullptr;
    contentRectTransform = content ? content->Rectangle() : nullptr;
    if (!childText) return;
    childText->SetColor(parentText->GetColor());
    childText->SetFont(parentText->OwnFont());
    childText->SetFontSize(parentText->FontSize());
    childText->SetLineSpacing(parentText->LineSpacing());
    childText->SetAlignment(parentText->Alignment());
    UpdateVisibility();
}
void UIScrollText::UpdateVisibility() {
    // The copy must have the text, be enabled and be laid out before its preferred width is read,
    // even if it is switched off again below.
    childText->SetText(parentText->GetText());
    childText->SetEnabled(true);
    engine::UiSystem::Current().UpdateNow();
    childWidth = childText->PreferredWidth();
    if (contentRectTransform) contentRectTransform->SetAnchoredPosition(vec2(0));
    bool tooWide = childWidth > parentRectTransform->Size().x;
    // One of the two texts is enabled afterwards, never both. The disabled parentText still holds
    // the string that EachFrame compares.
    parentText->SetEnabled(!tooWide);
    childText->SetEnabled(tooWide);
    if (tooWide) scrollOffset = 0, isScrollingLeft = true;
}
void UIScrollText::EachFrame(float seconds) {
    if (!childText || !parentText || !parentRectTransform) return;
    if (childText->GetText() != parentText->GetText()) UpdateVisibility();
    if (!childText->Enabled()) return;
    if (!isPaused) return Scroll();
    pauseTimer += seconds;
    if (pauseTimer >= pauseTime) isPaused = false, pauseTimer = 0;
}
void UIScrollText::Scroll() {
    scrollOffset += isScrollingLeft ? -scrollSpeed : scrollSpeed;
    // For a copy 300 wide in a place of 200 and a step of 2, the offset runs from 0 to -100 in 50
    // frames, pauses, and takes 50 frames back to 0.
    if (isScrollingLeft ? scrollOffset <= -(childWidth - parentRectTransform->Size().x) : scrollOffset >= 0) {
        isScrollingLeft = !isScrollingLeft;
        isPaused = true;
    }
    if (contentRectTransform) contentRectTransform->SetAnchoredPosition({scrollOffset, 0});
}
void UIScrollText::WhenDisabled() {
    // Enabled again, the text begins at its start and moves left, without the rest of an old
    // pause.
    pauseTimer = scrollOffset = 0;
    isPaused = false, isScrollingLeft = true;
    if (contentRectTransform) contentRectTransform->SetAnchoredPosition(vec2(0));
}
void UIScrollText::WhenDestroyed() {
    // The child goes with this component, also when it was found and not made here.
    engine::Destroy(newGo.Get());
}

DESCRIBE(UIRollText::DirType) {
    type.Value("Horizontal", UIRollText::DirType::Horizontal);
    type.Value("Vertical", UIRollText::DirType::Vertical);
}
DESCRIBE(UIRollText) {
    type.Base<engine::Component>();
    type.Summary("Rolls a text that doesn't fit through its view.");
    type.Fields<&UIRollText::isAutoRoll, &UIRollText::dirType, &UIRollText::speed, &UIRollText::delayRollTime,
                &UIRollText::refreshInterval, &UIRollText::isStop>();
    type.Methods<&UIRollText::SetContentFit, &UIRollText::ResetContentFit, &UIRollText::SetSidePos,
                 &UIRollText::EnableResetParams, &UIRollText::DisableResetParams, &UIRollText::ResetShow,
                 &UIRollText::OnUILuaShow, &UIRollText::OnUILuaHide>();
}
DESCRIBE(UIScrollText) {
    type.Base<engine::Component>();
    type.Summary("Moves a text that is too wide to its end and back.");
    type.Fields<&UIScrollText::go, &UIScrollText::pauseTime, &UIScrollText::curSpeed>();
}

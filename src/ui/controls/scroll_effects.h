#pragma once
#include <optional>
#include <vector>

#include "engine/base/curve.h"
#include "engine/ui/canvas.h"
#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"

/// Lists that bend, settle on their items and fade them by their place.

/// A column whose items are shifted sideways by a curve of their distance below `startPosY`, like the rim of a wheel.
class AnnularLayoutGroup : public engine::VerticalLayoutGroup {
public:
    engine::Curve offsetCurve;
    float horizOffset = 100;  // at factor 1
    float height = 100;       // over which the curve runs
    float startPosY = 0;
    void SetLayoutHorizontal() override;
};

/// The scroll view around it: between drags the content glides to the nearest whole cell, and back there whatever moves
/// it.
class AnnularScroll : public engine::ScrollView {
public:
    int maxElementPerPage = 5;
    int cellHeight = 100;
    int offset = 0;       // of the first cell
    int smoothness = 10;  // the higher, the faster it glides

    void RecalEndPos();
    void SetPositionDirectly(engine::vec2 position);
    void SetPositionToEndPosDirectly() { SetPositionDirectly(endPos); }

    void OnBeginDrag(engine::PointerEventData& data) override;
    void OnEndDrag(engine::PointerEventData& data) override;
    void WhenEnabled() override;
    void EachLateFrame(float seconds) override;

private:
    engine::Ref<AnnularLayoutGroup> m_annularLayout;
    bool isDrag = false;
    int partCount = 0;  // cells that the content can scroll by
    float layoutPreferredHeight = 0;
    engine::vec2 endPos{0};
};

/// Brings the item nearest to the view's centre there when a drag ends. Stands beside the scroll view, which takes the
/// drags.
/// Example: wheel->onCenterFinshed = [](SceneObject* item) { Choose(*item); };
class CenterOnChild : public engine::Component, public engine::IEndDrag, public engine::IBeginDrag {
public:
    enum class CenterMode {
        centerOnChild,
        centerOnItem,       // to the first cell at the view's upper left corner instead
        centerOnChildDelay  // when the content has become slow
    };
    using ItemCallback = engine::Callback<void(engine::SceneObject*)>;
    ItemCallback onCenterCallBack, onCenterFinshed;  // it begins, it has arrived
    CenterMode centerMode = CenterMode::centerOnChild;
    float speed = 10, stopSpeed = 150;  // of the glide; units a second at which the delayed mode picks

    engine::SceneObject* CenteredObject() const { return centeredObject.Get(); }
    void reCenter(bool quickCenter);
    void CenterOn(engine::Transform* target, bool quickCenter);
    void CenterOn(engine::Transform* target, engine::vec3 centerPos, bool quickCenter);

    void OnEndDrag(engine::PointerEventData& data) override;
    void OnBeginDrag(engine::PointerEventData& data) override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    engine::vec3 PickingPoint() const;
    engine::Ref<engine::ScrollView> scroll;
    engine::Ref<engine::RectTransform> content;
    engine::Ref<engine::SceneObject> centeredObject;
    bool delayCentering = false, centering = false;
    std::optional<engine::vec2> lastFramePos;
    engine::vec3 targetPos{0};
};

/// A carousel: the part "Content" of each item fades, shifts and scales with its distance from the view's centre.
class ScrollViewEffect : public engine::Component {
public:
    float leftAalpha = 0, rightAlpha = 0.5f, middleAlpha = 1;
    engine::vec2 leftPos{0, 150}, rightPos{0, -120}, middlePos{0};
    engine::vec3 leftScale{0.8f, 0.8f, 0}, rightScale{0.8f, 0.8f, 0}, middleScale{1};
    bool hideOther = false;  // switches off the parts that have reached an end

    /// After items came or went.
    void CacheContents();
    void WhenCreated() override;

private:
    void Adjust();
    engine::Ref<engine::ScrollView> scroll;
    std::vector<engine::Ref<engine::CanvasGroup>> contents;
};

/// Fades its group by a curve of another object's horizontal scale.
class AdjustCanvasAlphaByScale : public engine::Component {
public:
    engine::Ref<engine::SceneObject> target;
    engine::Curve proportionCurve;
    void WhenStarted() override;
    void EachFrame(float seconds) override;

private:
    void Adjust();
    float lastScaleX = 0;
    engine::Ref<engine::CanvasGroup> canvasGroup;
};

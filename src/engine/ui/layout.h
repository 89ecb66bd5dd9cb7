#pragma once
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/ui/interface_part.h"
#include "engine/ui/text/text_generator.h"

/// Placement of children in rows, columns and grids, and rectangles that fit their content.
/// Layouts run before drawing when something in them changed: a child came, went, was (de)activated, re-ordered or
/// resized, or an element's or text's wishes changed. `UiSystem::UpdateNow` runs them at once. A pass over a tree of
/// layouts has four steps: horizontal input (children first), horizontal placement (parents first), then the same
/// vertically. Derived groups replace steps; the input steps gather `children`, which the placement uses. Example:
///     auto* column = object->AddComponent<VerticalLayoutGroup>();
///     column->spacing = 8;  column->SetDirty();
namespace engine {

/// What wishes a size. Negative values are no wish. The component with the highest priority counts; among equals the
/// largest wish.
struct ILayoutElement {
    virtual ~ILayoutElement() = default;
    virtual void InputHorizontal() {}
    virtual void InputVertical() {}
    virtual float MinWidth() const { return -1; }
    virtual float PreferredWidth() const { return -1; }
    virtual float FlexibleWidth() const { return -1; }
    virtual float MinHeight() const { return -1; }
    virtual float PreferredHeight() const { return -1; }
    virtual float FlexibleHeight() const { return -1; }
    virtual int LayoutPriority() const { return 0; }
};

/// Sizes wished by an object's enabled components; 0 without any. The preferred size is never below the minimum.
enum class LayoutSize { Min, Preferred, Flexible };
float PreferredSize(const SceneObject& object, int axis, LayoutSize which);

/// What places rectangles: groups their children, fitters themselves.
class LayoutController : public Component {
public:
    virtual void SetLayoutHorizontal() = 0;
    virtual void SetLayoutVertical() = 0;
    /// After a change of its settings from C++; scripts' changes call it.
    void SetDirty() { GetTransform().ShapeChanged(); }
    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend class UiSystem;
    uint32_t seenShape_ = 0, seenMoves_ = 0;
    vec2 seenSize_{-1};
    bool fresh_ = true;
};

class LayoutElement : public Component, public ILayoutElement {
public:
    bool ignoreLayout = false;
    float minWidth = -1, minHeight = -1, preferredWidth = -1, preferredHeight = -1, flexibleWidth = -1,
          flexibleHeight = -1;
    int layoutPriority = 1;
    float MinWidth() const override { return minWidth; }
    float PreferredWidth() const override { return preferredWidth; }
    float FlexibleWidth() const override { return flexibleWidth; }
    float MinHeight() const override { return minHeight; }
    float PreferredHeight() const override { return preferredHeight; }
    float FlexibleHeight() const override { return flexibleHeight; }
    int LayoutPriority() const override { return layoutPriority; }
    void SetDirty() { GetTransform().ShapeChanged(); }
    void WhenEnabled() override { SetDirty(); }
    void WhenDisabled() override { SetDirty(); }
};

struct Padding {
    int left = 0, right = 0, top = 0, bottom = 0;
    friend bool operator==(const Padding&, const Padding&) = default;
};

class LayoutGroup : public LayoutController, public ILayoutElement {
public:
    Padding padding;
    TextAnchor childAlignment = TextAnchor::UpperLeft;

    void InputHorizontal() override;  // gathers the children
    void InputVertical() override = 0;
    float MinWidth() const override { return wish_[0][0]; }
    float PreferredWidth() const override { return wish_[0][1]; }
    float FlexibleWidth() const override { return wish_[0][2]; }
    float MinHeight() const override { return wish_[1][0]; }
    float PreferredHeight() const override { return wish_[1][1]; }
    float FlexibleHeight() const override { return wish_[1][2]; }

protected:
    /// Those that are laid out: active, and not asking to be ignored. The placement steps use what the last input step
    /// left.
    std::vector<RectTransform*> laidOut_;

    RectTransform& Rectangle() const { return RectangleOf(*this); }
    float PaddingAlong(int axis) const {
        return axis == 0 ? float(padding.left) + float(padding.right) : float(padding.top) + float(padding.bottom);
    }
    float AlignmentOn(int axis) const {
        return 0.5f * float(axis == 0 ? int(childAlignment) % 3 : int(childAlignment) / 3);
    }
    /// Where the first child begins, counted from the left or the top, when the content needs `required` without
    /// padding.
    float StartOffset(int axis, float required) const;
    void SetLayoutInput(float min, float preferred, float flexible, int axis);
    /// `position` counts from the left or the top edge. Without a size it keeps its own.
    void SetChildAlongAxis(RectTransform& child, int axis, float position);
    void SetChildAlongAxis(RectTransform& child, int axis, float position, float size);

private:
    float wish_[2][3] = {};
};

class LinearLayoutGroup : public LayoutGroup {
public:
    float spacing = 0;
    /// Gives children their wished size; otherwise they keep their own.
    bool childControlWidth = false, childControlHeight = false;
    /// Shares out what is left over.
    bool childForceExpandWidth = false, childForceExpandHeight = false;
    bool reverseArrangement = false;

protected:
    void CalcAlongAxis(int axis, bool isVertical);
    void SetChildrenAlongAxis(int axis, bool isVertical);

private:
    void ChildSizes(RectTransform& child, int axis, bool control, bool expand, float& min, float& preferred,
                    float& flexible) const;
};

class HorizontalLayoutGroup : public LinearLayoutGroup {
public:
    void InputHorizontal() override { LayoutGroup::InputHorizontal(), CalcAlongAxis(0, false); }
    void InputVertical() override { CalcAlongAxis(1, false); }
    void SetLayoutHorizontal() override { SetChildrenAlongAxis(0, false); }
    void SetLayoutVertical() override { SetChildrenAlongAxis(1, false); }
};
class VerticalLayoutGroup : public LinearLayoutGroup {
public:
    void InputHorizontal() override { LayoutGroup::InputHorizontal(), CalcAlongAxis(0, true); }
    void InputVertical() override { CalcAlongAxis(1, true); }
    void SetLayoutHorizontal() override { SetChildrenAlongAxis(0, true); }
    void SetLayoutVertical() override { SetChildrenAlongAxis(1, true); }
};

enum class GridCorner { UpperLeft, UpperRight, LowerLeft, LowerRight };
enum class GridAxis { Horizontal, Vertical };
enum class GridConstraint { Flexible, FixedColumnCount, FixedRowCount };
class GridLayoutGroup : public LayoutGroup {
public:
    vec2 cellSize{100}, spacing{0};
    GridCorner startCorner = GridCorner::UpperLeft;
    GridAxis startAxis = GridAxis::Horizontal;
    GridConstraint constraint = GridConstraint::Flexible;
    int constraintCount = 2;

    void InputHorizontal() override;
    void InputVertical() override;
    void SetLayoutHorizontal() override;
    void SetLayoutVertical() override;

protected:
    /// The horizontal wish for the children gathered.
    void CalcWidth();

private:
    int Fitting(int axis) const;  // cells that find room, at least one
};

enum class FitMode { Unconstrained, MinSize, PreferredSize };
/// Gives its own rectangle the size that the components on its object wish.
class SizeFitter : public LayoutController {
public:
    FitMode horizontalFit = FitMode::Unconstrained, verticalFit = FitMode::Unconstrained;
    void SetLayoutHorizontal() override { Fit(0, horizontalFit); }
    void SetLayoutVertical() override { Fit(1, verticalFit); }

private:
    void Fit(int axis, FitMode mode);
};
}  // namespace engine

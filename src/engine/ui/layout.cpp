/*
 * Works out how large interface objects wish to be, then sizes and places rectangles to match.
 * Wishes travel upwards: a group's input step combines its children's sizes into its own wish,
 * which PreferredSize reads when the group is itself a child. Space travels downwards: the
 * placement steps divide the group's actual rectangle among its children. The horizontal input
 * step has to come first, since it gathers the list that a group's later steps share. Axis 0 is x
 * and axis 1 is y, so one body serves both directions.
 */
#include "engine/ui/layout.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/ui/ui_system.h"

namespace engine {

// The winner does not depend on component order: 80 at priority 0 and 50 at priority 1 give 50
// either way, while two of equal priority give the larger.
float PreferredSize(const SceneObject& object, int axis, LayoutSize which) {
    auto wish = [axis](const ILayoutElement& e, LayoutSize size) {
        switch (size) {
            case LayoutSize::Min:
                return axis == 0 ? e.MinWidth() : e.MinHeight();
            case LayoutSize::Preferred:
                return axis == 0 ? e.PreferredWidth() : e.PreferredHeight();
            default:
                return axis == 0 ? e.FlexibleWidth() : e.FlexibleHeight();
        }
    };
    auto best = [&](LayoutSize size) {
        float found = 0;
        int priority = INT32_MIN;
        for (Component* component : object.Components()) {
            if (!component->ActiveAndEnabled()) continue;
            auto* element = dynamic_cast<ILayoutElement*>(component);
            if (!element || element->LayoutPriority() < priority) continue;
            float value = wish(*element, size);
            // Skipped before the priority is raised, so an element that leaves this size unset
            // does not hide the wish of one with lower priority.
            if (value < 0) continue;
            found = element->LayoutPriority() > priority ? value : std::max(found, value);
            priority = element->LayoutPriority();
        }
        return found;
    };
    return which == LayoutSize::Preferred ? std::max(best(LayoutSize::Min), best(which)) : best(which);
}

void LayoutController::WhenEnabled() {
    fresh_ = true;
    GetWorld().Get<UiSystem>().Add(*this);
    SetDirty();
}
void LayoutController::WhenDisabled() {
    // The system may be absent here; then there is nothing to be removed from.
    if (UiSystem* system = GetWorld().Made<UiSystem>()) system->Remove(*this);
    SetDirty();
}

// --- groups ---------------------------------------------------------------------------------------------------------

void LayoutGroup::InputHorizontal() {
    // Rebuilt on each pass, because the list holds plain pointers to children that may have gone
    // since. One enabled element that asks to be ignored is enough to leave a child out.
    laidOut_.clear();
    for (SceneObject* child : Owner().Children()) {
        if (!child->Rectangle() || !child->Active()) continue;
        bool ignored = false;
        for (Component* component : child->Components())
            if (auto* element = dynamic_cast<LayoutElement*>(component))
                ignored |= element->ActiveAndEnabled() && element->ignoreLayout;
        if (!ignored) laidOut_.push_back(child->Rectangle());
    }
}
// Splits the free space by the alignment. With width 200, padding 10 on both sides and 100
// required, 80 is free, so centred content starts at 10 + 40 = 50. Content that is too large makes
// the free space negative and overflows by the same proportion.
float LayoutGroup::StartOffset(int axis, float required) const {
    float free = Rectangle().Size()[axis] - required - PaddingAlong(axis);
    return float(axis == 0 ? padding.left : padding.top) + free * AlignmentOn(axis);
}
void LayoutGroup::SetLayoutInput(float min, float preferred, float flexible, int axis) {
    wish_[axis][0] = min, wish_[axis][1] = preferred, wish_[axis][2] = flexible;
}
static void HoldToUpperLeft(RectTransform& child, int axis) {
    vec2 min = child.AnchorMin(), max = child.AnchorMax();
    // Anchors run from the bottom, so 0 is the left edge on x and 1 is the top edge on y.
    min[axis] = max[axis] = float(axis);
    if (min != child.AnchorMin() || max != child.AnchorMax()) {
        // Read before the anchors move, since moving them alters the size. Once both anchors meet,
        // the size delta is the size itself, so writing it back keeps the child as large as it
        // was.
        vec2 size = child.Size();
        child.SetAnchorMin(min), child.SetAnchorMax(max);
        vec2 delta = child.SizeDelta();
        delta[axis] = size[axis];
        child.SetSizeDelta(delta);
    }
}
void LayoutGroup::SetChildAlongAxis(RectTransform& child, int axis, float position) {
    // Has to precede the reading of the size delta, which for a stretched child is not yet its
    // size.
    HoldToUpperLeft(child, axis);
    SetChildAlongAxis(child, axis, position, child.SizeDelta()[axis]);
}
void LayoutGroup::SetChildAlongAxis(RectTransform& child, int axis, float position, float size) {
    HoldToUpperLeft(child, axis);
    vec2 delta = child.SizeDelta(), at = child.AnchoredPosition();
    delta[axis] = size;
    // The anchored position is that of the pivot, and y grows upwards. Position 10, size 40 and a
    // pivot of 0.5 give 30 on x and -30 on y.
    at[axis] = axis == 0 ? position + size * child.Pivot().x : -position - size * (1 - child.Pivot().y);
    child.SetSizeDelta(delta);
    child.SetAnchoredPosition(at);
}

// Gives min, preferred and flexible for one child, for measuring and placing alike, so both steps
// reckon with the same numbers. An uncontrolled child has equal min and preferred, so its slot
// never shrinks below its size.
void LinearLayoutGroup::ChildSizes(RectTransform& child, int axis, bool control, bool expand, float& min,
                                   float& preferred, float& flexible) const {
    if (control) {
        min = PreferredSize(child.Owner(), axis, LayoutSize::Min);
        preferred = PreferredSize(child.Owner(), axis, LayoutSize::Preferred);
        flexible = PreferredSize(child.Owner(), axis, LayoutSize::Flexible);
    } else {
        min = preferred = child.SizeDelta()[axis];
        // One that is stretched by its anchors is as large as it looks.
        if (child.AnchorMin()[axis] != child.AnchorMax()[axis]) min = preferred = child.Size()[axis];
        flexible = 0;
    }
    if (expand) flexible = std::max(flexible, 1.0f);
}

void LinearLayoutGroup::CalcAlongAxis(int axis, bool isVertical) {
    bool control = axis == 0 ? childControlWidth : childControlHeight,
         expand = axis == 0 ? childForceExpandWidth : childForceExpandHeight;
    // True when the axis runs across the row or column: there the largest child decides, while
    // along it the sizes add up.
    bool across = isVertical != (axis == 1);
    float around = PaddingAlong(axis), totalMin = around, totalPreferred = around, totalFlexible = 0;
    for (RectTransform* child : laidOut_) {
        float min, preferred, flexible;
        ChildSizes(*child, axis, control, expand, min, preferred, flexible);
        if (across) {
            totalMin = std::max(min + around, totalMin);
            totalPreferred = std::max(preferred + around, totalPreferred);
            totalFlexible = std::max(flexible, totalFlexible);
        } else {
            totalMin += min + spacing, totalPreferred += preferred + spacing, totalFlexible += flexible;
        }
    }
    // Each child added a spacing, but there is one gap fewer than children. Padding 10, spacing 5
    // and children of 30 and 40 give 10 + 35 + 45 - 5 = 85.
    if (!across && !laidOut_.empty()) totalMin -= spacing, totalPreferred -= spacing;
    SetLayoutInput(totalMin, std::max(totalMin, totalPreferred), totalFlexible, axis);
}

void LinearLayoutGroup::SetChildrenAlongAxis(int axis, bool isVertical) {
    bool control = axis == 0 ? childControlWidth : childControlHeight,
         expand = axis == 0 ? childForceExpandWidth : childForceExpandHeight;
    float size = Rectangle().Size()[axis];
    float min, preferred, flexible;
    if (isVertical != (axis == 1)) {
        float inner = size - PaddingAlong(axis);
        for (RectTransform* child : laidOut_) {
            ChildSizes(*child, axis, control, expand, min, preferred, flexible);
            // A flexible child fills the inner space, others stop at their preferred size, and
            // none goes below its minimum even if it then overflows. With inner 180, min 20 and
            // preferred 100 this is 100, or 180 when flexible. The inner max keeps the upper bound
            // from falling below the lower, which clamp requires.
            float required = std::clamp(inner, min, std::max(min, flexible > 0 ? size : preferred));
            float start = StartOffset(axis, required);
            if (control)
                SetChildAlongAxis(*child, axis, start, required);
            else
                SetChildAlongAxis(*child, axis, start + (required - child->Size()[axis]) * AlignmentOn(axis));
        }
        return;
    }
    // These are the totals left by the input step for this axis, padding included, so that step
    // must have run.
    float totalMin = axis == 0 ? MinWidth() : MinHeight(),
          totalPreferred = axis == 0 ? PreferredWidth() : PreferredHeight();
    float totalFlexible = axis == 0 ? FlexibleWidth() : FlexibleHeight();
    float position = float(axis == 0 ? padding.left : padding.top), share = 0, surplus = size - totalPreferred;
    if (surplus > 0) {
        // StartOffset subtracts the padding itself, so it is taken out of the total first.
        if (totalFlexible == 0)
            position = StartOffset(axis, totalPreferred - PaddingAlong(axis));
        else
            share = surplus / totalFlexible;
    }
    // How far all children grow from minimum to preferred. Totals of 100 and 200 in a size of 150
    // give 0.5, so a child of min 20 and preferred 60 gets 40. Equal totals would divide by zero,
    // and leave nothing to grow.
    float fill =
        totalMin != totalPreferred ? std::clamp((size - totalMin) / (totalPreferred - totalMin), 0.0f, 1.0f) : 0;
    size_t count = laidOut_.size();
    for (size_t i = 0; i < count; ++i) {
        RectTransform& child = *laidOut_[reverseArrangement ? count - 1 - i : i];
        ChildSizes(child, axis, control, expand, min, preferred, flexible);
        float childSize = min + (preferred - min) * fill + flexible * share;
        if (control)
            SetChildAlongAxis(child, axis, position, childSize);
        else
            SetChildAlongAxis(child, axis, position + (childSize - child.Size()[axis]) * AlignmentOn(axis));
        position += childSize + spacing;
    }
}

// --- grid -----------------------------------------------------------------------------------------------------------

void GridLayoutGroup::CalcWidth() {
    // Seven children in three fixed rows need ceil(2.33) = 3 columns. The 0.001 keeps rounding
    // error from adding a column to an exact quotient. Without a constraint the minimum is one
    // column and the preferred shape is about square.
    int count = int(laidOut_.size()), least = 1, wished = 1, fixed = std::max(1, constraintCount);
    if (constraint == GridConstraint::FixedColumnCount)
        least = wished = fixed;
    else if (constraint == GridConstraint::FixedRowCount)
        least = wished = int(std::ceil(float(count) / float(fixed) - 0.001f));
    else
        wished = int(std::ceil(std::sqrt(float(count))));
    auto width = [&](int columns) { return PaddingAlong(0) + (cellSize.x + spacing.x) * float(columns) - spacing.x; };
    SetLayoutInput(width(least), width(wished), -1, 0);
}
int GridLayoutGroup::Fitting(int axis) const {
    // One spacing is added because n cells have n - 1 gaps: 320 of room with cells of 100 and
    // spacing 10 gives 330 / 110 = 3.
    float room = Rectangle().Size()[axis] - PaddingAlong(axis) + spacing[axis] + 0.001f,
          step = cellSize[axis] + spacing[axis];
    // A step that is not positive cannot be divided by; all children then count as fitting on one
    // line. The cap below keeps the conversion to int in range.
    if (!(step > 0)) return std::max(1, int(laidOut_.size()));
    return room / step >= 1 ? int(std::min(room / step, 1e6f)) : 1;
}
void GridLayoutGroup::InputHorizontal() {
    LayoutGroup::InputHorizontal();
    CalcWidth();
}
void GridLayoutGroup::InputVertical() {
    int count = int(laidOut_.size()), fixed = std::max(1, constraintCount), rows = 0;
    if (constraint == GridConstraint::FixedColumnCount) {
        rows = int(std::ceil(float(count) / float(fixed) - 0.001f));
    } else if (constraint == GridConstraint::FixedRowCount) {
        rows = fixed;
    } else {
        // Depends on the actual width, so the horizontal placement has to be done before this
        // step.
        int columns = Fitting(0);
        rows = (count + columns - 1) / columns;
    }
    float height = PaddingAlong(1) + (cellSize.y + spacing.y) * float(rows) - spacing.y;
    SetLayoutInput(height, height, -1, 1);
}
void GridLayoutGroup::SetLayoutHorizontal() {
    for (RectTransform* child : laidOut_) {
        SetChildAlongAxis(*child, 0, 0, cellSize.x);  // places follow with the height
        SetChildAlongAxis(*child, 1, 0, cellSize.y);
    }
}
void GridLayoutGroup::SetLayoutVertical() {
    int count = int(laidOut_.size()), fixed = std::max(1, constraintCount);
    if (!count) return;
    vec2 step = cellSize + spacing;
    int columns = 1, rows = 1;
    if (constraint == GridConstraint::FixedColumnCount)
        columns = fixed, rows = (count - 1) / columns + 1;
    else if (constraint == GridConstraint::FixedRowCount)
        rows = fixed, columns = (count - 1) / rows + 1;
    else
        columns = Fitting(0), rows = Fitting(1);
    bool across = startAxis == GridAxis::Horizontal;
    int line = across ? columns : rows;
    // Counts the cells really occupied, so that alignment moves the filled block and not the empty
    // capacity. Five children across three columns and four rows use 3 by 2.
    int usedColumns = across ? std::min(columns, count) : std::min(columns, (count - 1) / line + 1);
    int usedRows = across ? std::min(rows, (count - 1) / line + 1) : std::min(rows, count);
    vec2 required(float(usedColumns) * step.x - spacing.x, float(usedRows) * step.y - spacing.y);
    vec2 start(StartOffset(0, required.x), StartOffset(1, required.y));
    bool fromRight = startCorner == GridCorner::UpperRight || startCorner == GridCorner::LowerRight;
    bool fromBottom = startCorner == GridCorner::LowerLeft || startCorner == GridCorner::LowerRight;
    for (int i = 0; i < count; ++i) {
        int x = across ? i % line : i / line, y = across ? i / line : i % line;
        // Mirrored within the occupied cells: with three used columns, column 0 becomes 2.
        if (fromRight) x = usedColumns - 1 - x;
        if (fromBottom) y = usedRows - 1 - y;
        SetChildAlongAxis(*laidOut_[size_t(i)], 0, start.x + step.x * float(x), cellSize.x);
        SetChildAlongAxis(*laidOut_[size_t(i)], 1, start.y + step.y * float(y), cellSize.y);
    }
}

// Wishes come from the components on the same object, such as a group or a text. If none has a
// wish, the fitted axis becomes 0. The other axis keeps its size, and an unchanged size is not
// written again.
void SizeFitter::Fit(int axis, FitMode mode) {
    RectTransform* rect = Owner().Rectangle();
    if (mode == FitMode::Unconstrained || !rect) return;
    vec2 size = rect->Size();
    float wished = PreferredSize(Owner(), axis, mode == FitMode::MinSize ? LayoutSize::Min : LayoutSize::Preferred);
    if (size[axis] == wished) return;
    size[axis] = wished;
    rect->SetSize(size);
}
}  // namespace engine

GROWS(engine::LayoutGroup::laidOut_);

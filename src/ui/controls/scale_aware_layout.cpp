/*
 * Before a layout group measures itself, its item list is replaced by the children that are active
 * and have a scale other than 0, so that hidden ones get no place. Grid and row do this before
 * they compute their width, the column only after it.
 */
#include "ui/controls/scale_aware_layout.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

/// The children that count; also those that ask to be ignored.
static void GatherScaled(const engine::SceneObject& group, std::vector<engine::RectTransform*>& laidOut) {
    // Only (0, 0, 0) drops a child: one at (0, 1, 1) keeps its place.
    laidOut.clear();
    for (engine::SceneObject* child : group.Children())
        if (child->Rectangle() && child->Active() && child->GetTransform().LocalScale() != engine::vec3(0))
            laidOut.push_back(child->Rectangle());
}

void ScaleAwareGridLayout::InputHorizontal() {
    GatherScaled(Owner(), laidOut_);
    CalcWidth();
}
void ScaleAwareHorizontalLayout::InputHorizontal() {
    GatherScaled(Owner(), laidOut_);
    CalcAlongAxis(0, false);
}
void ScaleAwareVerticalLayout::InputHorizontal() {
    VerticalLayoutGroup::InputHorizontal();  // as wide as with the hidden ones: nothing jumps sideways
    GatherScaled(Owner(), laidOut_);
}

DESCRIBE(ScaleAwareGridLayout) {
    type.Base<engine::GridLayoutGroup>();
    type.Summary("A grid without room for what has a scale of 0.");
}
DESCRIBE(ScaleAwareHorizontalLayout) {
    type.Base<engine::HorizontalLayoutGroup>();
    type.Summary("A row without room for what has a scale of 0.");
}
DESCRIBE(ScaleAwareVerticalLayout) {
    type.Base<engine::VerticalLayoutGroup>();
    type.Summary("A column without room for what has a scale of 0.");
}

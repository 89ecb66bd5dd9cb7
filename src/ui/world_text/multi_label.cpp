/*
 * Splits a text at line breaks and shows each line in a label of its own, copied from a template
 * and placed by index. Labels are made on demand and kept: a shorter text blanks the surplus ones,
 * and a longer one fills them again.
 */
#include "ui/world_text/multi_label.h"

#include "engine/base/text.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

void CSMultiLabel::SetText(const std::string& text) {
    if (mText == text) return;
    mText = text;
    ForceText();
}
// Lays out even when the text is unchanged, which SetText skips; needed after changing an anchor
// or a spacing. An empty text still counts as one line.
void CSMultiLabel::ForceText() {
    mSplitText = engine::Split(mText, '\n');
    if (mSplitText.empty()) mSplitText.emplace_back();
    TryCreateLabel();
}

void CSMultiLabel::TryCreateLabel() {
    const size_t count = mSplitText.size();
    if (labelList.size() < count) labelList.resize(count);
    for (size_t i = 0; i < labelList.size(); ++i) {
        if (i < count && !labelList[i]) labelList[i] = AddLable();
        CSLabel* label = labelList[i].Get();
        // Without a template the slot stays empty and is tried again at the next layout.
        if (!label) continue;
        if (i >= count) {
            label->SetText("");
            continue;
        }
        label->anchor = anchorX;
        label->SetSpaceX(float(SpaceX));
        label->SetText(mSplitText[i]);
        label->GetTransform().SetLocalPosition({0, GetDeltaY(int32_t(i), int32_t(count)), 0});
    }
}

CSLabel* CSMultiLabel::AddLable() {
    if (!template_) return nullptr;
    engine::SceneObject* copy = engine::Instantiate(template_->Owner(), &Owner());
    // The template was switched off in WhenCreated, so its copy has to be switched on.
    copy->SetActive(true);
    copy->GetTransform().SetLocal(engine::vec3(0), engine::identity, engine::vec3(1));
    auto* label = copy->GetComponent<CSLabel>();
    label->ClearShareMesh();
    return label;
}

float CSMultiLabel::GetDeltaY(int32_t index, int32_t count) const {
    if (anchorY == 1) return float(-SpaceY * index);
    if (anchorY != 0) return float(SpaceY * index);
    // Centres the lines around 0: with SpaceY 20, three stand at 20, 0 and -20, two at 10 and -10.
    // A single line is a case of its own and stands at 10.
    return count > 1 ? float(SpaceY * (count - 1)) * 0.5f - float(SpaceY * index) : float(SpaceY) * 0.5f;
}

void CSMultiLabel::WhenCreated() {
    if (template_) template_->Owner().SetActive(false);
    ForceText();
}

DESCRIBE(CSMultiLabel) {
    using Self = CSMultiLabel;
    type.Base<engine::Component>();
    type.Summary("A text of several lines in the world.");
    type.Field<&Self::template_>("template");
    type.Fields<&Self::mText, &Self::anchorX, &Self::SpaceX, &Self::anchorY, &Self::SpaceY, &Self::labelList>();
    type.Property<&Self::Text, &Self::SetText>("text");
    type.Methods<&Self::ForceText>();
}

GROWS(CSMultiLabel::mSplitText);
GROWS(CSMultiLabel::labelList);

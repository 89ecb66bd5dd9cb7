/*
 * Switches the graphics of a list between their normal colour and grey. ProcessChange empties
 * repeated entries, finds the graphic of the others and lets Init store its colour the first time.
 * SetGray afterwards picks between the two stored colours. A state set before ProcessChange is
 * kept in isGray and applied there.
 */
#include "ui/controls/gray_state.h"

#include "core/game_log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using ZQ::Utility::GameLog;

void SceneObjectGrayState::SceneObjectColor::Init() {
    color = graphic->GetColor();
    grayColor = {0.5f, 0.5f, 0.5f, 1};
    mStart = true;
}
void SceneObjectGrayState::SceneObjectColor::Clear() {
    *this = {};
}
void SceneObjectGrayState::SceneObjectColor::ChangeColor(bool gray) {
    if (graphic) graphic->SetColor(gray ? grayColor : color);
}
void SceneObjectGrayState::SceneObjectColor::ProcessGraphic(bool gray) {
    if (!go) return;
    graphic = go->GetComponent<engine::Graphic>();
    if (!graphic) {
        GameLog::LogWarning(go->name + " need a graphic");
        go = nullptr;
        return;
    }
    // Once per entry: if the list is processed again while grey, GetColor would return the grey
    // and the normal colour would be lost.
    if (!mStart) Init();
    ChangeColor(gray);
}

void SceneObjectGrayState::SetGray(bool gray) {
    if (gray == isGray) return;
    isGray = gray;
    for (auto& entry : goColorList) entry.ChangeColor(gray);
}
void SceneObjectGrayState::ProcessChange() {
    for (size_t i = 0; i < goColorList.size(); ++i) {
        if (!goColorList[i].go) continue;
        // The first of equal objects stays: {A, B, A} keeps slots 0 and 1. Clear empties the slot
        // without erasing it, so the indices stay valid.
        for (size_t j = goColorList.size() - 1; j > i; --j) {
            if (!(goColorList[j].go == goColorList[i].go)) continue;
            GameLog::LogWarning("sceneObject " + goColorList[j].go->name + " is already exist");
            goColorList[j].Clear();
        }
    }
    for (auto& entry : goColorList) entry.ProcessGraphic(isGray);
}

DESCRIBE(SceneObjectGrayState::SceneObjectColor) {
    using Entry = SceneObjectGrayState::SceneObjectColor;
    type.Fields<&Entry::go, &Entry::color, &Entry::grayColor, &Entry::graphic, &Entry::mStart>();
}
DESCRIBE(SceneObjectGrayState) {
    type.Base<engine::Component>();
    type.Summary("Greys the graphics of listed objects out and back.");
    type.Fields<&SceneObjectGrayState::goColorList, &SceneObjectGrayState::isGray>();
    type.Methods<&SceneObjectGrayState::SetGray, &SceneObjectGrayState::ProcessChange>();
}

GROWS(SceneObjectGrayState::goColorList);

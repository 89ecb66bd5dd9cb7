/*
 * Takes the base label's motion with its depth set to 0, and ends a play by giving the label's
 * object to the static Recycle callback or, if none is set, by switching the object off.
 */
#include "tools/trials/damage_label_test.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

engine::vec3 DamageLabelTest::Way(const CSDamageStyle& now, float time) const {
    const vec3 way = CSSpriteDamageLabel::Way(now, time);
    return {way.x, way.y, 0};
}
void DamageLabelTest::HandBack() {
    // Recycle comes last here, so nothing written afterwards can undo what its handler does to the
    // label.
    playing = false;
    if (Recycle)
        Recycle(&Owner());
    else
        Owner().SetActive(false);
}

DESCRIBE(DamageLabelTest) {
    using Self = DamageLabelTest;
    using vec3 = engine::vec3;
    type.Base<CSSpriteDamageLabel>();
    type.Summary("A damage number to try styles out with.");
    type.Statics<&Self::Recycle>();
    using Play = void (Self::*)(int32_t, const std::string&, vec3, float, float);
    using PlayFlat = void (Self::*)(int32_t, const std::string&, float, float, float, float, float);
    // Both overloads share one script name and differ in their arguments: five with a vector,
    // seven with x, y and z apart. The casts pick which is meant.
    type.Method<static_cast<Play>(&Self::StartPlay)>("StartPlay");
    type.Method<static_cast<PlayFlat>(&Self::StartPlay)>("StartPlay");
}

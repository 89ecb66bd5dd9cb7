/*
 * Samples a clip's curves at one moment and writes the values to the local places of the objects
 * found below a figure, which Pose does once, as it is enabled, so later changes of its fields
 * don't show until it is enabled again.
 */
#include "engine/animation/pose.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {

void ShowMoment(SceneObject& figure, const ClipData& clip, float seconds) {
    for (const ClipCurve& curve : clip.curves) {
        SceneObject* target = curve.path.empty() ? &figure : figure.Find(curve.path);
        if (!target) continue;
        float v[4] = {};
        curve.Sample(seconds, v);
        Transform& place = target->GetTransform();
        // The sampled turn is in the order x, y, z, w, while the constructor of quat takes w
        // first.
        if (curve.property == "localPosition")
            place.SetLocalPosition({v[0], v[1], v[2]});
        else if (curve.property == "localRotation")
            place.SetLocalRotation(quat(v[3], v[0], v[1], v[2]));
        else if (curve.property == "localScale")
            place.SetLocalScale({v[0], v[1], v[2]});
    }
}

void Pose::WhenEnabled() {
    if (clip) ShowMoment(Owner(), clip->clip, time);
}
DESCRIBE(Pose) {
    type.Base<Component>();
    type.Summary("Keeps a figure in one moment of a clip.");
    type.Fields<&Pose::clip, &Pose::time>();
}
}  // namespace engine

#include "scene/image_effects.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"
#include "render/pipeline/camera_post_process.h"

void MobileBloom::EachFrame(float) {
    if (auto* picture = Owner().GetComponent<CameraPostProcess>()) picture->placeBloom = {threshold, intensity};
}
void MobileBloom::WhenDisabled() {
    if (auto* picture = Owner().GetComponent<CameraPostProcess>()) picture->placeBloom.reset();
}

std::vector<OceanGrid*> Ocean::Grids() const {
    return Owner().GetComponentsBelow<OceanGrid>(true);
}

DESCRIBE(Bloom) {
    type.Base<engine::Component>();
    type.Summary("Settings of a camera's bloom.");
    type.Fields<&Bloom::quality, &Bloom::screenBlendMode, &Bloom::hdr, &Bloom::bloomBlurIterations>();
}
#define FIELD(name) type.Field<&MobileBloom::name>(#name)
DESCRIBE(MobileBloom) {
    type.Base<engine::Component>();
    type.Summary("Settings of a camera's bloom for phones.");
    FIELD(threshold), FIELD(intensity), FIELD(thresholdEF), FIELD(intensityEF), FIELD(thresholdBg), FIELD(intensityBg);
    FIELD(thresholdChar), FIELD(intensityChar), FIELD(alphaThreshold), FIELD(blurSize), FIELD(blurIterations),
        FIELD(blurType);
    FIELD(displayMode);
}
#undef FIELD
DESCRIBE(Ocean) {
    type.Base<engine::Component>();
    type.Summary("Settings of a scene's sea.");
    type.Fields<&Ocean::environmentBlendMode>();
}
DESCRIBE(OceanGrid) {
    type.Base<engine::Component>();
    type.Summary("Settings of a piece of the sea.");
    type.Fields<&OceanGrid::waveShaderMode, &OceanGrid::reflectionQuality>();
}

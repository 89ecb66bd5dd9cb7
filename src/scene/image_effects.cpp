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
DESCRIBE(MobileBloom) {
    type.Base<engine::Component>();
    type.Summary("Settings of a camera's bloom for phones.");
    type.Fields<&MobileBloom::threshold, &MobileBloom::intensity, &MobileBloom::thresholdEF, &MobileBloom::intensityEF,
                &MobileBloom::thresholdBg, &MobileBloom::intensityBg, &MobileBloom::thresholdChar,
                &MobileBloom::intensityChar, &MobileBloom::alphaThreshold, &MobileBloom::blurSize,
                &MobileBloom::blurIterations, &MobileBloom::blurType, &MobileBloom::displayMode>();
}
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

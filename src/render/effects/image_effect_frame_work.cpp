/*
 * Describes the stored fields of both types to the engine and has no logic of its own.
 */
#include "render/effects/image_effect_frame_work.h"

#include "engine/script/describe.h"

DESCRIBE(ConfigSpecialData) {
    type.Fields<&ConfigSpecialData::farclip, &ConfigSpecialData::fogstart, &ConfigSpecialData::fogend>();
}
DESCRIBE(GlobalImageEffectFrameWork) {
    using Self = GlobalImageEffectFrameWork;
    type.Base<engine::Component>();
    type.Fields<&Self::Config, &Self::data, &Self::GlobalImageEffect, &Self::ReverseDepth, &Self::shader,
                &Self::material, &Self::reverseMaterial, &Self::mainCamera, &Self::shadowMappingCamera,
                &Self::renderTarget, &Self::autoInit, &Self::useReverseDepth>();
    // renderToTexute changes while running: ScreenWave, and TAA outside the interface, set it when
    // enabled and clear it when disabled.
    type.States<&Self::renderToTexute, &Self::isStarted, &Self::reverseDepthBuffer>();
    type.Statics<&Self::Instance>();
}

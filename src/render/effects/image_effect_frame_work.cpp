#include "render/effects/image_effect_frame_work.h"

#include "engine/script/describe.h"

DESCRIBE(GlobalImageEffectFrameWork) {
    type.Base<engine::Component>();
    type.States<&GlobalImageEffectFrameWork::renderToTexute>();
}

#pragma once

/// Easing curves by number, as content and scripts store them.
/// Example: float eased = Evaluate(Ease::OutBack, 0.5f);
namespace engine {

enum class Ease {
    Default,  // the library's: OutQuad
    Linear,
    InSine,
    OutSine,
    InOutSine,
    InQuad,
    OutQuad,
    InOutQuad,
    InCubic,
    OutCubic,
    InOutCubic,
    InQuart,
    OutQuart,
    InOutQuart,
    InQuint,
    OutQuint,
    InOutQuint,
    InExpo,
    OutExpo,
    InOutExpo,
    InCirc,
    OutCirc,
    InOutCirc,
    InElastic,
    OutElastic,
    InOutElastic,
    InBack,
    OutBack,
    InOutBack,
    InBounce,
    OutBounce,
    InOutBounce
};

/// `t` runs from 0 to 1; the answer starts at exactly 0 and ends at exactly 1, and may leave that range between.
/// An unknown number stands for the default.
float Evaluate(Ease ease, float t);
}  // namespace engine

#pragma once
#include <vector>

#include "engine/scene/component.h"

/// Settings of effects, read when a camera or a scene is drawn. The components draw nothing themselves.
/// Threads: main thread.

/// On a camera: light that spills over bright edges, in full quality.
class Bloom : public engine::Component {
public:
    int quality = 1;          // 0 cheap, 1 high
    int screenBlendMode = 1;  // 0 screen, 1 add
    int hdr = 0;              // 0 automatic, 1 on, 2 off
    int bloomBlurIterations = 2;
};

/// On a camera: the same in a form for phones, with values of their own for effects, background and characters. While
/// it is enabled, the camera's picture glides to its threshold and intensity.
class MobileBloom : public engine::Component {
public:
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    float threshold = 0.25f, intensity = 0.75f;
    float thresholdEF = 0.25f, intensityEF = 0.75f;
    float thresholdBg = 0.25f, intensityBg = 0.75f;
    float thresholdChar = 0.25f, intensityChar = 0.75f;
    float alphaThreshold = 0.2f;
    float blurSize = 1;
    int blurIterations = 1, blurType = 0;
    /// 0 normal, 1 final alpha normal, 2 final alpha show type, 3 opaque normal, 4 opaque alpha normal, 5 opaque alpha
    /// show type.
    int displayMode = 0;
};

/// A scene's sea, with its grids on objects below it.
class Ocean : public engine::Component {
public:
    int environmentBlendMode = 0;  // 0 depth, 1 alpha, 2 none
    std::vector<class OceanGrid*> Grids() const;
};
class OceanGrid : public engine::Component {
public:
    int waveShaderMode = 0;     // 0 fast, 1 high
    int reflectionQuality = 0;  // 0 computed while the game runs, 1 cube map, 2 plain colour
};

#pragma once
#include "engine/base/curve.h"
#include "engine/graphics/texture.h"

/// Curves of the colour grading, each baked into a strip of 128 texels that the table's shader reads.
class TextureCurve {
public:
    TextureCurve() = default;
    TextureCurve(engine::Curve curve, float zeroValue, bool loop)
        : m_Curve(std::move(curve)), m_ZeroValue(zeroValue), m_Loop(loop) {}
    ~TextureCurve();
    TextureCurve(const TextureCurve& other) { *this = other; }
    TextureCurve& operator=(const TextureCurve& other);

    engine::Curve m_Curve;
    float m_ZeroValue = 0;  // of a curve without keys
    bool m_Loop = false;    // wraps around, for hues
    float m_Range = 1;
    int length = 0;  // number of keys when it was evaluated last

    float Evaluate(float time);
    /// Baked at the first call and after `SetDirty`.
    engine::Texture* GetTexture();
    void SetDirty() { curveDirty_ = textureDirty_ = true; }
    void Dispose() {}

private:
    engine::Curve loop_;
    engine::Ref<engine::Texture> texture_;
    bool curveDirty_ = true, textureDirty_ = true;
};

class ColorCurves {
public:
    ColorCurves();
    /// One bit a curve; without its bit a curve is neutral, whatever its keys are.
    enum Flag {
        kMaster = 1,
        kRed = 2,
        kGreen = 4,
        kBlue = 8,
        kHueVsHue = 16,
        kHueVsSat = 32,
        kSatVsSat = 64,
        kLumVsSat = 128
    };
    int activeFlag = 0;
    TextureCurve master, red, green, blue, hueVsHue, hueVsSat, satVsSat, lumVsSat;

    TextureCurve& Master() { return Choose(kMaster, master, 0); }
    TextureCurve& Red() { return Choose(kRed, red, 1); }
    TextureCurve& Green() { return Choose(kGreen, green, 2); }
    TextureCurve& Blue() { return Choose(kBlue, blue, 3); }
    TextureCurve& HueVsHue() { return Choose(kHueVsHue, hueVsHue, 4); }
    TextureCurve& HueVsSat() { return Choose(kHueVsSat, hueVsSat, 5); }
    TextureCurve& SatVsSat() { return Choose(kSatVsSat, satVsSat, 6); }
    TextureCurve& LumVsSat() { return Choose(kLumVsSat, lumVsSat, 7); }

private:
    TextureCurve& Choose(int flag, TextureCurve& edited, int neutral) {
        return activeFlag & flag ? edited : neutral_[neutral];
    }
    TextureCurve neutral_[8];
};

/// Colour formulas of the grading.
struct ColorUtils {
    static float Luminance(engine::vec4 c) { return 0.2126729f * c.x + 0.7151522f * c.y + 0.072175f * c.z; }
    static engine::vec4 SrgbToLinear(engine::vec4 c);
    static float StandardIlluminantY(float x) { return 2.87f * x - 3 * x * x - 0.27509508f; }
    static engine::vec3 CIExyToLMS(float x, float y);
    static engine::vec3 ColorBalanceToLMSCoeffs(float temperature, float tint);
    struct Three {
        engine::vec4 a, b, c;
    };
    static Three PrepareShadowsMidtonesHighlights(engine::vec4 shadows, engine::vec4 midtones, engine::vec4 highlights);
    static Three PrepareLiftGammaGain(engine::vec4 lift, engine::vec4 gamma, engine::vec4 gain);
    static Three PrepareSplitToning(engine::vec4 shadows, engine::vec4 highlights, float balance);  // `c` unused
    // Colours are linear here, all the way to the screen.
    static engine::vec4 ConvertLinearToActiveColorSpace(engine::vec4 c) { return c; }
    static engine::vec4 ConvertSRGBToActiveColorSpace(engine::vec4 c) { return SrgbToLinear(c); }
};

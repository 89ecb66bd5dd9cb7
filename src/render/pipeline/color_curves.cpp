/*
 * Evaluates the grading curves, bakes them into textures on demand, and turns grading settings
 * into shader-ready vectors. A curve keeps two dirty flags, one for its looped copy of the keys
 * and one for its texture, and `SetDirty` raises both. Baking samples the curve through
 * `Evaluate`, so both follow the same rules for empty and looping curves.
 */
#include "render/pipeline/color_curves.h"

#include <algorithm>
#include <glm/gtc/packing.hpp>

#include "engine/graphics/graphics.h"
#include "engine/script/describe.h"

using engine::vec3;
using engine::vec4;

TextureCurve::~TextureCurve() {
    Destroy(texture_.Get());
}
// The texture isn't shared, since each curve destroys its own in the destructor.
TextureCurve& TextureCurve::operator=(const TextureCurve& other) {
    m_Curve = other.m_Curve;
    m_ZeroValue = other.m_ZeroValue, m_Loop = other.m_Loop, m_Range = other.m_Range;
    SetDirty();  // it bakes a texture of its own
    return *this;
}

// Once a looping curve with two or more keys has been evaluated, edits to its keys or range show
// only after `SetDirty`.
float TextureCurve::Evaluate(float time) {
    if (curveDirty_) length = int(m_Curve.keys.size());
    if (length == 0) return m_ZeroValue;
    if (!m_Loop || length == 1) return m_Curve.Evaluate(time);
    if (curveDirty_) {
        // Adds the last key one range earlier and the first one range later, so that the curve
        // runs on smoothly across the ends: keys at 0.1 and 0.8 with range 1 gain neighbours at
        // -0.2 and 1.1.
        loop_ = m_Curve;
        auto last = m_Curve.keys.back(), first = m_Curve.keys.front();
        last.time -= m_Range, first.time += m_Range;
        loop_.keys.insert(loop_.keys.begin(), last);
        loop_.keys.push_back(first);
        curveDirty_ = false;
    }
    return loop_.Evaluate(time);
}

engine::Texture* TextureCurve::GetTexture() {
    using namespace engine::gpu;
    constexpr int kWidth = 128;
    if (!texture_) {
        Device& device = engine::Graphics::Current().Device();
        TextureDesc desc{.width = kWidth, .height = 1, .name = "CurveTexture"};
        // Half floats keep values outside 0 to 1; the two fallbacks clamp them.
        desc.format = device.Renderable(Format::R16F) ? Format::R16F
                      : device.Renderable(Format::R8) ? Format::R8
                                                      : Format::RGBA8;
        texture_ = engine::Texture::MakeTarget(desc);
        texture_->name = desc.name;
        textureDirty_ = true;
    }
    if (textureDirty_) {
        textureDirty_ = false;
        Device& device = engine::Graphics::Current().Device();
        TextureId id = texture_->Gpu();
        Format format = device.Describe(id) ? device.Describe(id)->format : Format::R16F;
        uint8_t bytes[kWidth * 4] = {};
        for (int i = 0; i < kWidth; ++i) {
            // Samples run from 0 to 127/128, so time 1 itself is never baked; on a loop of range 1
            // it equals time 0.
            float value = Evaluate(float(i) / kWidth);
            if (format == Format::R16F) {
                uint16_t half = glm::packHalf1x16(value);
                bytes[i * 2] = uint8_t(half), bytes[i * 2 + 1] = uint8_t(half >> 8);
            } else {
                // Only the first channel is filled. Rounds to nearest: 0.5 becomes 128.
                bytes[i * int(PixelSize(format))] = uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
            }
        }
        device.UpdateTexture(id, {{0, 0, kWidth, 1}}, bytes);
    }
    return texture_.Get();
}

ColorCurves::ColorCurves() {
    engine::Curve line;
    line.keys = {{0, 0, 1, 1}, {1, 1, 1, 1}};
    for (TextureCurve* curve : {&master, &red, &green, &blue}) *curve = TextureCurve(line, 0, false);
    for (TextureCurve* curve : {&hueVsHue, &hueVsSat}) *curve = TextureCurve({}, 0.5f, true);
    for (TextureCurve* curve : {&satVsSat, &lumVsSat}) *curve = TextureCurve({}, 0.5f, false);
    // Copied before anyone can edit the curves. The order must match the indices passed to
    // `Choose`: four straight lines, two looping hue curves, two saturation curves, the last four
    // at a constant 0.5.
    for (int i = 0; i < 8; ++i) neutral_[i] = i < 4 ? master : i < 6 ? hueVsHue : satVsSat;
}

// --- formulas --------------------------------------------------------------------------------------------------------

vec4 ColorUtils::SrgbToLinear(vec4 c) {
    using engine::gpu::SrgbToLinear;
    return {SrgbToLinear(c.x), SrgbToLinear(c.y), SrgbToLinear(c.z), c.w};
}
// Goes from chromaticity to XYZ at luminance 1, then to cone responses; `y` must not be 0.
vec3 ColorUtils::CIExyToLMS(float x, float y) {
    float X = x / y, Y = 1, Z = (1 - x - y) / y;
    return {0.7328f * X + 0.4296f * Y - 0.1624f * Z, -0.7036f * X + 1.6975f * Y + 0.0061f * Z,
            0.0030f * X + 0.0136f * Y + 0.9834f * Z};
}
vec3 ColorUtils::ColorBalanceToLMSCoeffs(float temperature, float tint) {
    float t1 = temperature / 65, t2 = tint / 65;
    // Negative temperatures move `x` twice as far: -65 adds 0.1, while 65 takes away 0.05. With
    // both settings at 0 this is the D65 white point, and the quotient below comes out at about 1
    // in each channel.
    float x = 0.31271f - t1 * (t1 < 0 ? 0.1f : 0.05f), y = StandardIlluminantY(x) + t2 * 0.05f;
    return vec3(0.949237f, 1.03542f, 1.08728f) / CIExyToLMS(x, y);
}
ColorUtils::Three ColorUtils::PrepareShadowsMidtonesHighlights(vec4 shadows, vec4 midtones, vec4 highlights) {
    auto prepare = [](vec4 v) {
        // Brightening counts four times as much as darkening: `w` 0.5 adds 2, -0.5 takes away 0.5.
        float weight = v.w * (v.w < 0 ? 1 : 4);
        vec4 c = SrgbToLinear(v);
        return vec4(std::max(c.x + weight, 0.0f), std::max(c.y + weight, 0.0f), std::max(c.z + weight, 0.0f), 0);
    };
    return {prepare(shadows), prepare(midtones), prepare(highlights)};
}
ColorUtils::Three ColorUtils::PrepareLiftGammaGain(vec4 lift, vec4 gamma, vec4 gain) {
    auto shift = [](vec4 v, float strength, float add) {
        vec4 c = SrgbToLinear(v) * strength;
        // Taking off the luminance leaves only the tint, so a white or grey colour with `w` 0
        // gives about 0 for lift and 1 for gamma and gain.
        return vec4(vec3(c) + (v.w + add - Luminance(c)), 0);
    };
    vec4 power = shift(gamma, 0.8f, 1);
    // Inverted into an exponent, so a gamma of 2 becomes 0.5; the floor prevents a division by
    // zero and caps the exponent at 1000.
    for (int i = 0; i < 3; ++i) power[i] = 1 / std::max(power[i], 0.001f);
    return {shift(lift, 0.15f, 0), power, shift(gain, 0.8f, 1)};
}
ColorUtils::Three ColorUtils::PrepareSplitToning(vec4 shadows, vec4 highlights, float balance) {
    // The balance travels in the shadows' `w`, scaled so that 50 becomes 0.5.
    return {vec4(vec3(shadows), balance / 100), vec4(vec3(highlights), 0), vec4(0)};
}

// Lists only the inputs; key count, looped copy and texture are derived from them.
DESCRIBE(TextureCurve) {
    type.Fields<&TextureCurve::m_Curve, &TextureCurve::m_ZeroValue, &TextureCurve::m_Loop, &TextureCurve::m_Range>();
}
DESCRIBE(ColorCurves) {
    type.Fields<&ColorCurves::activeFlag, &ColorCurves::master, &ColorCurves::red, &ColorCurves::green,
                &ColorCurves::blue, &ColorCurves::hueVsHue, &ColorCurves::hueVsSat, &ColorCurves::satVsSat,
                &ColorCurves::lumVsSat>();
}
